/*
 * Shows the tree in front as a diagram on a stage, or a hint where there is none. The path leads
 * to a component that first sets which nodes are collapsed and only then reads the tree from the
 * store. The diagram gathers selection, colours and actions for the stage, and adds the zoom bar,
 * an open dropdown and, if the root has nothing to expand, the same hint with a button.
 */
import { useCallback, useLayoutEffect, useMemo, useState } from 'react';
import { shallowEqual } from 'react-redux';
import { findText, getTargetText } from '../../../config/texts/getText.ts';
import { getColorText } from '../../../diagrams/scene/sceneBoxes.ts';
import { getFirstView } from '../../../diagrams/tree/treeViews.ts';
import type { Tree } from '../../../diagrams/tree/tree.ts';
import { getTreeColor } from '../../../diagrams/tree/treeSource.ts';
import type { IdPath } from '../../../model/ids.ts';
import { addFieldOrImport } from '../../browser/menus/importFields.ts';
import { findView, isGrabbed } from '../../editing/diagramViews/sight.ts';
import { findTreeInFront } from '../../editing/diagramViews/treeInFront.ts';
import { useWindowDispatch, useWindowState, useWindowStore, useWording } from '../../frame/hooks.tsx';
import { isOnlyShown } from '../../frame/readOnlyMode.ts';
import { getDocument } from '../../store/document.ts';
import '../page/diagramPage.css';
import { useSight } from '../page/useSight.tsx';
import { ZoomBar } from '../page/ZoomBar.tsx';
import type { StageHandle } from '../stage/createStage.tsx';
import { Stage } from '../stage/Stage.tsx';
import { setInitialCollapsedNodes, unfoldToSelected } from './collapseNodes.ts';
import { Dropdown } from './Dropdown.tsx';
import { getNodeSelection, getShownTree } from './shownTree.ts';
import { createTreeActions, type NodeDropdown } from './treeActions.ts';
import { treeKind } from './treeKind.tsx';

/** The fields of the object whose tab is in front, its definitions, or those of the model. */
export const TreePage = () => {
  // A new array with the same ids counts as the same path here, and causes no render.
  const path = useWindowState(findTreeInFront, shallowEqual);
  return path ? (
    <TreeOf key={path.join()} path={path} />
  ) : (
    <div className="diagram-page">
      <EmptyTree />
    </div>
  );
};

/**
 * Its key is the path, so another tree gets a new component: isPrepared starts at false again, and
 * a dropdown left open is gone.
 */
const TreeOf = ({ path }: { readonly path: IdPath }) => {
  const dispatch = useWindowDispatch();
  const selectedObject = useWindowState(({ selection }) => selection.selectedObject);
  // Thousands of definitions are collapsed before their tree is first made.
  const [isPrepared, setPrepared] = useState(false);
  // A layout effect runs before the browser paints, so the first render, which shows nothing, is
  // never seen.
  useLayoutEffect(() => {
    dispatch(setInitialCollapsedNodes(path));
    setPrepared(true);
  }, [dispatch, path]);
  // This has to follow the effect above: it opens the way to the selected node in what was just
  // collapsed. It runs again when another object is selected.
  useLayoutEffect(() => dispatch(unfoldToSelected(path)), [dispatch, path, selectedObject]);

  const tree = useWindowState((state) => (isPrepared ? getShownTree(state) : undefined));
  return tree && <TreeDiagram tree={tree} />;
};

const TreeDiagram = ({ tree }: { readonly tree: Tree }) => {
  const store = useWindowStore();
  const wording = useWording();
  const { path } = tree.root;
  const diagramId = path.at(-1);
  // The function remembers its last result, so this selector gives the same object until the tree
  // or the selection changes. A new object each time would render the diagram at every change of
  // the state.
  const selection = useWindowState((state) => getNodeSelection(tree, state.selection));
  const color = useWindowState((state) => getTreeColor(getDocument(state), path));
  const groundColor = useWindowState(({ layout }) => getColorText(layout.erdBackgroundColor));
  const isHeld = useWindowState((state) => isGrabbed(state, { kind: 'tree', diagramId }));
  const [dropdown, setDropdown] = useState<NodeDropdown>();
  // React keeps setDropdown the same, so the actions are made once for a store.
  const actions = useMemo(() => createTreeActions(store, setDropdown), [store]);
  const { zoom, onReady, onView } = useSight({ kind: 'tree', diagramId });
  const selectedObject = useWindowState((state) => state.selection.selectedObject);
  // Reads the state from the store when the stage is ready, not from the render, so this callback
  // need not change with the tree or the selection. The first view is passed on before onReady.
  const getReady = useCallback(
    (handle: StageHandle) => {
      const state = store.getState();
      const shown = getShownTree(state);
      const storedView = findView(state.sight, { kind: 'tree', diagramId });
      const selected = shown && getNodeSelection(shown, state.selection).anchor;
      if (shown) onView(getFirstView(shown, { stored: storedView, selected, pane: handle.getSize() }));
      onReady(handle);
    },
    [store, diagramId, onReady, onView],
  );

  // calledFor is set only if the selection has an anchor in this tree and the selected object is
  // marked as sought or as coming from the object browser.
  const shown = {
    tree,
    selection,
    calledFor:
      selection.anchor && (selectedObject.isSought || selectedObject.objectBrowser) ? selectedObject : undefined,
    color,
    actions,
    isPointerMode: !isHeld,
    requiredText: getTargetText(wording, 'PROPERTIES_PANE___REQUIRED').toLowerCase(),
    describeFields: (count: number) => `${count} ${getTargetText(wording, 'DOCUMENTATION___FIELDS').toLowerCase()}`,
  };
  const texts = {
    diagram: getTargetText(wording, 'DOCUMENTATION___TREE_DIAGRAM'),
    name: getTargetText(wording, 'PROPERTIES_PANE___NAME'),
  };
  return (
    <div className="diagram-page">
      <Stage kind={treeKind} shown={shown} texts={texts} groundColor={groundColor} onView={onView} onReady={getReady} />
      {tree.root.isExpanded === undefined && <EmptyTree tree={tree} />}
      <ZoomBar zoom={zoom} />
      {dropdown && <Dropdown {...dropdown} onClose={() => setDropdown(undefined)} />}
    </div>
  );
};

/**
 * Without a tree there is no path, so the button is left out, and the text is the one for
 * definitions.
 */
const EmptyTree = ({ tree }: { readonly tree?: Tree }) => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const isLocked = useWindowState(isOnlyShown);
  const modelId = useWindowState(({ mainModel }) => mainModel.id);
  const { path, category = 'definitions' } = tree?.root ?? {};
  const isDefinitions = category === 'definitions';
  // A path that begins with the model's id leads to the model's definitions. One that begins
  // otherwise, such as ['customers'], leads to those of an entity.
  const isInternal = path !== undefined && path[0] !== modelId;
  return (
    <div className="empty-diagram">
      <p>
        {isDefinitions
          ? getTargetText(wording, isInternal ? 'DEFINITIONS___EMPTY_INTERNAL' : 'DEFINITIONS___EMPTY')
          : getTargetText(wording, 'CENTRAL_PANE___EMPTY_SCHEMA')}
      </p>
      {path && !isLocked && (
        <button type="button" className="button" onClick={() => dispatch(addFieldOrImport({ path, placing: 'add' }))}>
          {isDefinitions ? getTargetText(wording, 'DEFINITIONS___ADD') : findText(wording, 'MAIN_MENU___ADD_ATTRIBUTE')}
        </button>
      )}
    </div>
  );
};
