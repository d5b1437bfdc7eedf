import { rememberLast } from '../../../common/memoize.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { CollapsedNodes } from '../../../diagrams/tree/collapsing.ts';
import type { NodeSelection } from '../../../diagrams/tree/selectNodes.ts';
import { createTree, findNode, type Tree } from '../../../diagrams/tree/tree.ts';
import { getTreeDisplay } from '../../../diagrams/tree/treeSource.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { findTreeInFront } from '../../editing/diagramViews/treeInFront.ts';
import { getSelectedItems } from '../../editing/selection/selectObjects.ts';
import { getOpenTabs } from '../../store/openTabs.ts';
import type { SelectionState } from '../../store/selection.ts';
import type { WindowState } from '../../store/state.ts';
import { getTarget } from '../../store/targets.ts';

/** The tree of the page in front. It stays the same object while only the selection or the view changes. */
export const getShownTree = (state: WindowState): Tree | undefined => {
  const path = findTreeInFront(state);
  return (
    path && growTree(getTarget(state), state.mainModel, state.options, getCollapsedNodes(state), JSON.stringify(path))
  );
};

const growTree = rememberLast(
  (
    target: TargetConfigs,
    model: Model,
    options: WindowState['options'],
    collapsedNodes: CollapsedNodes,
    pathKey: string,
  ) =>
    createTree({
      target,
      model,
      display: getTreeDisplay(options),
      collapsedNodes,
      path: JSON.parse(pathKey) as IdPath,
    }),
);

const noNodes: CollapsedNodes = [];

export const getCollapsedNodes = ({ layout }: WindowState): CollapsedNodes =>
  layout.dtDiagram?.collapsedNodes ?? noNodes;

/** What of the window's selection the tree shows. */
export const getNodeSelection = rememberLast((tree: Tree, selection: SelectionState): NodeSelection => {
  const { lastSelectedElement = selection.selectedObject } = selection;
  return {
    nodes: getSelectedItems(selection).flatMap(({ path }) => findNode(tree, path) ?? []),
    anchor: findNode(tree, lastSelectedElement.path),
    isOffered: selection.isOffered,
  };
});

/** The page of the model's definitions is offered once there are some. Opened before, it shows how to begin. */
export const hasModelDefinitions = (state: WindowState): boolean =>
  Boolean(state.mainModel.definitions?.properties?.length) || getOpenTabs(state).modelPage === 'modeldefinitions';

export const hasExternalDefinitions = ({ mainModel }: WindowState): boolean =>
  Boolean(mainModel.externalDefinitions?.properties?.length);

/** An entity has no row in the object browser where its first definition could be added, so it always has the page. */
export const canHaveInternalDefinitions = (state: WindowState): boolean =>
  !checkFeature(getTarget(state), 'disableDefinitions.internal');
