import { createSelector } from 'reselect';
import type { TargetConfigs } from '../../../config/target.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import type { DiagramType as LayoutType } from '../../../model/layout.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import type { SelectionState } from '../../store/selection.ts';
import { getOpenTabs, type OpenTabs } from '../../store/openTabs.ts';
import type { WindowState } from '../../store/state.ts';
import { findTarget } from '../../store/targets.ts';

/** On what page the person is: a diagram, the tree of one object ("dtd"), or another one. */
export type DiagramType = LayoutType | 'other';

/** What decides whether a command can run: the selected thing, its place in the model, and where it is looked at. */
export interface SelectedContext {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly category: ItemCategory;
  readonly path: IdPath;
  /** Nothing for the model itself, and for what isn't in the tree of fields. Of a reference, the reference itself. */
  readonly item: TreeItem | undefined;
  /** What is selected together with it; empty when it is alone. */
  readonly selectedPaths: readonly IdPath[];
  readonly diagramType: DiagramType;
  /** Whose tab is open; nothing on that of the model. */
  readonly shownId?: Id;
}

/** Nothing while no model is open. */
export const getSelectedContext: (state: WindowState) => SelectedContext | undefined = createSelector(
  [
    findTarget,
    ({ mainModel }: WindowState) => mainModel,
    ({ selection }: WindowState): SelectionState => selection,
    getOpenTabs,
  ],
  (target, model, { selectedObject: { category, path }, selectedObjects }, tabs) =>
    target && {
      target,
      model,
      category: getCommandCategory(model, { category, path }),
      path,
      item: path.length > 0 ? getItemByPath(model, getReferenceRootPath(model, path)) : undefined,
      selectedPaths: selectedObjects.map((selected) => selected.path),
      diagramType: getDiagramType(tabs),
      ...(tabs.shown && { shownId: tabs.shown.id }),
    },
);

/**
 * What commands take a selected thing for. A diagram selects the line of an edge, the browser the edge itself: with
 * either, the same can be done.
 */
export const getCommandCategory = (model: Model, { category, path: [id = ''] }: SelectedItem): ItemCategory =>
  category === 'relationship' && indexById(model.graphConnections).has(id) ? 'graphConnection' : category;

export const isOnDiagram = ({ diagramType }: SelectedContext): boolean =>
  diagramType === 'erd' || diagramType === 'erdDefinitions' || diagramType === 'diagramView';

export const isOnGraph = ({ diagramType }: SelectedContext): boolean =>
  diagramType === 'graph' || diagramType === 'graphDiagramView';

const getDiagramType = ({ shown, modelPage }: OpenTabs): DiagramType => {
  if (shown?.type === 'diagramView') return shown.page === 'graphdiagram' ? 'graphDiagramView' : 'diagramView';
  const page = shown?.page ?? modelPage;
  return diagramTypes[page] ?? 'other';
};

const diagramTypes: Readonly<Record<string, DiagramType>> = {
  diagram: 'erd',
  graphdiagram: 'graph',
  schema: 'dtd',
  definitionsdiagram: 'erdDefinitions',
  modeldefinitions: 'dtd',
  externaldefinitions: 'dtd',
  internaldefinitions: 'dtd',
};
