/*
 * Connects the canvas to the store: each handler turns a gesture into a dispatched operation, or
 * answers a question of the canvas from the current state. Handlers call getState at the moment of
 * the gesture, so one set of actions stays right while the state changes. The diagram id is fixed
 * when the actions are created and goes along with changes of position, size and line shape.
 * Handlers that would change fields or relationships by connecting, dropping or pressing a button
 * first ask whether the model is only shown.
 */
import type { Id } from '../../../model/ids.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { addFieldOrImport } from '../../browser/menus/importFields.ts';
import { getNameChoices, renameRow } from '../../browser/rowActions.ts';
import { toggleRow } from '../../editing/diagramViews/collapseRows.ts';
import { resizeToContent } from '../../editing/diagramViews/fitBoxes.ts';
import { reshapeLines } from '../../editing/diagramViews/lineShapes.ts';
import { moveBoxes, resizeBoxes } from '../../editing/diagramViews/moveBoxes.ts';
import { viewRested } from '../../editing/diagramViews/sight.ts';
import { canReferToOwnTable, connectFields } from '../../editing/relationships/connectFields.ts';
import { nameDrawnEnds } from '../../editing/relationships/drawnEnds.ts';
import {
  areBoxes,
  getSelectedItems,
  selectBoxes,
  setSelectedObject,
  setSelectedObjects,
} from '../../editing/selection/selectObjects.ts';
import { handleCtrlSelection, handleShiftSelection } from '../../editing/selection/severalObjects.ts';
import { openTab } from '../../editing/tabs/tabActions.ts';
import { isOnlyShown } from '../../frame/readOnlyMode.ts';
import { getCommandCategory } from '../../frame/commands/selectedContext.ts';
import { isSelectionInSight } from '../../frame/commands/selectionInSight.ts';
import { contextMenuOpened } from '../../frame/menus/contextMenu.ts';
import type { Dispatch, Thunk } from '../../store/store.ts';
import type { WindowState } from '../../store/state.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { DiagramActions, DiagramTarget } from '../../../diagrams/actions.ts';
import { moveOntoCanvas } from '../../../diagrams/layout/putPosition.ts';
import type { Point } from '../../../model/layout.ts';
import { dropFields, findDroppedFields, getDraggedFields } from './dropFields.ts';
import { findOutsideDrop } from './dropObjects.ts';
import { keepingView } from './selectedByHand.ts';
import { reportUnreadableEntity } from './unreadableEntity.ts';

interface Page {
  readonly dispatch: Dispatch;
  readonly getState: () => WindowState;
  /**
   * Undefined stands for the model's own diagram, an id for one of its diagram views.
   */
  readonly diagramId: Id | undefined;
  /** Chooses a colour near the place that was pressed. */
  readonly onPickColor: (target: DiagramTarget, place: { readonly x: number; readonly y: number }) => void;
}

/** Turns what a person does on the canvas into operations on the model. */
export const createDiagramActions = ({ getState, diagramId, onPickColor, ...page }: Page): DiagramActions => {
  // The rest of the page holds its plain dispatch, which is wrapped here. A new handler should use
  // this wrapped dispatch like the others, or it would bypass keepingView.
  const dispatch = keepingView({ ...page, getState });
  return {
    onSelect: (target, { isAdditive, rows }) => {
      // Rows come with a selection by range and win over isAdditive. The range is worked out from
      // the selection as it is before this press.
      if (rows) dispatch(setSelectedObjects(handleShiftSelection(getState().selection, target, rows)));
      else dispatch(isAdditive ? addToSelection(target) : setSelectedObject(target));
    },
    onSelectBoxes: (ids) => dispatch(selectBoxes(ids)),
    onOpen: (target) =>
      // A note has no tab: a double click edits its text.
      target.category === 'decorativeSymbol'
        ? dispatch(setSelectedObject({ ...target, focusNameField: true }))
        : dispatch(openTab({ id: target.path[0] ?? '' })),
    onContextMenu: (target, place, point) => dispatch(openContextMenu(target, place, point)),
    onMoveBoxes: (move) => dispatch(moveBoxes(move, diagramId)),
    onResizeBoxes: (changes) => dispatch(resizeBoxes(changes, diagramId)),
    onFitBoxes: (sizes) => dispatch(resizeToContent(sizes, diagramId)),
    onReshapeLine: (shape) => dispatch(reshapeLines([shape], diagramId)),
    // In read-only mode this yields false and dispatches nothing.
    onConnect: (connection) => !isOnlyShown(getState()) && dispatch(connectFields(connection)),
    nameEnds: (isAlternative) => nameDrawnEnds(getState(), isAlternative),
    canReferToOwnTable: (path, isAlternative) => canReferToOwnTable(getState(), path, isAlternative),
    // Once the path is taken out, the rest says where the fields would land. This check and
    // onDropField gather the dragged fields in the same way, so both judge the same set.
    canDropField: ({ path, ...place }) =>
      !isOnlyShown(getState()) &&
      findDroppedFields(getState(), getDraggedFields(getState(), path), place) !== undefined,
    onDropField: ({ path, isCopy, ...place }) =>
      !isOnlyShown(getState()) && dispatch(dropFields(getDraggedFields(getState(), path), place, isCopy)),
    onToggleRow: (key, isExpanded) => dispatch(toggleRow(key, isExpanded)),
    getNameChoices: (target) => getNameChoices(getState(), target),
    onRename: (target, name) => dispatch(renameRow(target, name)),
    // Opening a tab changes no content, so it comes before the read-only test. Adding a field and
    // choosing a colour come after it and must stay there.
    onPressButton: (button, target, place) => {
      if (button === 'open') dispatch(openTab({ id: target.path[0] ?? '' }));
      if (isOnlyShown(getState())) return;
      if (button === 'addField') dispatch(addFieldOrImport({ path: target.path, placing: 'add' }));
      if (button === 'color') onPickColor(target, place);
    },
    onFailure: (title, error) => void dispatch(reportUnreadableEntity(title, error)),
    onView: (view) => dispatch(viewRested({ diagramId, view })),
    // This answers while something is still being dragged as well as when it is let go. Only the
    // kind 'drop' runs the operation; the result goes back in both cases, and is undefined where
    // no drop was found.
    onDragFromOutside: (drag) => {
      const drop = findOutsideDrop(getState(), drag, diagramId);
      if (drop && drag.kind === 'drop') dispatch(drop.run);
      return drop?.result;
    },
  };
};

export const addToSelection = (target: DiagramTarget): Thunk =>
  function addToSelectionAction(dispatch, getState) {
    const { selection } = getState();
    // For a box, areBoxes goes along as the test of what may be selected with it. For other
    // targets no test is passed.
    const canBeTogether = areBoxes(target) ? areBoxes : undefined;
    dispatch(setSelectedObjects(handleCtrlSelection(selection, target, canBeTogether)));
  };

/** The commands work on the selection: what the pointer is on belongs to it, or becomes it. */
const openContextMenu = (target: DiagramTarget, { x, y }: Point, point: Point): Thunk =>
  function openContextMenuAction(dispatch, getState) {
    // Paths are compared by content, not by reference. With three boxes selected, a menu opened on
    // one of them keeps all three, while a menu on a fourth selects that one alone.
    const isSelected = getSelectedItems(getState().selection).some(({ path }) => isSamePath(path, target.path));
    if (!isSelected || !isSelectionInSight()) dispatch(setSelectedObject(target));
    const category = getCommandCategory(getState().mainModel, target);
    // On a graph the point is only rounded and may stay negative: -12.4 becomes -12. On other
    // diagrams moveOntoCanvas decides the place.
    const isGraph = getShownDiagram(getState()).isGraph;
    // A graph has no edge.
    const place = isGraph ? { x: Math.round(point.x), y: Math.round(point.y) } : moveOntoCanvas(point);
    // Two places travel together: x and y are for the menu itself, and the point is a position in
    // the diagram.
    dispatch(contextMenuOpened({ x, y, category, point: place }));
  };
