/*
 * Defines the commands of the diagram page and joins them with those for display and graphs.
 * Commands that change the view reach the painted canvas through getCanvasInFront, while the
 * others dispatch operations on the store. Whether a command is enabled is judged from the state
 * alone, so the canvas is looked up separately when the command runs.
 */
import type { TextKey } from '../../../config/texts/getText.ts';
import { arrangeDiagram } from '../../editing/diagramViews/arrangeBoxes.ts';
import {
  canFoldRows,
  canUnfoldRows,
  collapseEntityRows,
  expandEntityRows,
  findFoldableRows,
} from '../../editing/diagramViews/collapseRows.ts';
import { findDiagramInFront } from '../../editing/diagramViews/diagramInFront.ts';
import { grabberToggled, isGrabbed } from '../../editing/diagramViews/sight.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { CommandId } from '../../frame/commands/commandId.ts';
import type { Command } from '../../frame/commands/commands.ts';
import { isFitToPaneEnabled } from '../../frame/commands/menuItemRules.ts';
import { isOnDiagram, isOnGraph } from '../../frame/commands/selectedContext.ts';
import { toCommands, type EditingCommand } from '../../frame/commands/toCommands.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getNextZoom } from '../../../diagrams/view.ts';
import { findDiagramView } from '../../../model/layoutLists.ts';
import { isDefinitionsDiagramShown, onShownDiagram } from '../../editing/diagramViews/onDefinitionsDiagram.ts';
import { arrangeDefinitions } from '../definitions/definitionBoxes.ts';
import { getCanvasInFront, type Canvas } from './canvasInFront.ts';
import { graphCommands } from '../graph/graphCommands.ts';
import { displayCommands } from './displayCommands.ts';
import { editDiagramView } from './editDiagramView.ts';
import { chooseNestedLayout } from './nestedLayoutCommand.ts';

const isOnStage = (_context: unknown, state: WindowState): boolean => findDiagramInFront(state) !== undefined;

/**
 * Makes a command that acts on the painted canvas and not on the store.
 */
const onCanvas = (text: TextKey, shortcut: string | undefined, change: (canvas: Canvas) => void): EditingCommand => ({
  text,
  ...(shortcut && { shortcut }),
  isOfPage: true,
  when: isOnStage,
  readOnly: [],
  run: function changeViewAction() {
    // The canvas lives outside the state, so isOnStage can't promise that one is there. Without a
    // canvas the command does nothing.
    const canvas = getCanvasInFront();
    if (canvas) change(canvas);
  },
});

/**
 * Turns a rule for the next zoom into a change of the canvas. The current zoom is read at the
 * press, so repeated steps build on each other; a rule that ignores it, such as () => 1, resets.
 */
const zoom =
  (getNext: (now: number) => number) =>
  ({ getView, zoomTo }: Canvas): void =>
    zoomTo(getNext(getView().zoom));

/**
 * The boxes come from one of three places: the definitions diagram, the diagram view that is
 * shown, or the model's diagram. A view or layout that isn't found counts as empty, which leaves
 * arrange disabled.
 */
const getBoxes = (state: WindowState) => {
  if (isDefinitionsDiagramShown(state)) return state.layout.erdDefinitions?.erd ?? [];
  const { diagramId } = getShownDiagram(state);
  return (diagramId ? findDiagramView(state.layout, diagramId)?.entities : state.layout.erd) ?? [];
};

/**
 * The promise is handed back so that a caller can wait for the arrangement to finish.
 */
const arrange: Thunk<Promise<void>> = function arrangeAction(dispatch, getState) {
  return dispatch(isDefinitionsDiagramShown(getState()) ? arrangeDefinitions : arrangeDiagram);
};

const onRows = (text: TextKey, operation: Thunk, canRun: (state: WindowState) => boolean): EditingCommand => ({
  text,
  readOnly: [],
  // Two questions are kept apart: whether there are foldable rows at all, and below, whether
  // folding would change something now.
  offeredWhen: (context, state) => isOnDiagram(context) && findFoldableRows(state).length > 0,
  // On the definitions diagram canRun isn't asked, so both commands stay enabled there.
  when: (_, state) => isDefinitionsDiagramShown(state) || canRun(state),
  run: onShownDiagram(operation),
});

const ownCommands = {
  zoomIn: {
    ...onCanvas(
      'MAIN_MENU___ZOOM_IN_',
      'Ctrl++',
      zoom((now) => getNextZoom(now, 'in')),
    ),
    isStep: true,
  },
  zoomOut: {
    ...onCanvas(
      'MAIN_MENU___ZOOM_OUT_',
      'Ctrl+-',
      zoom((now) => getNextZoom(now, 'out')),
    ),
    isStep: true,
  },
  resetZoom: onCanvas(
    'TOOLBAR___RESET_ZOOM',
    undefined,
    zoom(() => 1),
  ),
  fitToPane: {
    ...onCanvas('MAIN_MENU___FIT_TO_PANE', 'Ctrl+0', ({ fit }) => fit()),
    // This replaces the condition that came with the spread, so it has to repeat isOnStage and
    // must stand after it.
    when: (context, state) => isOnStage(context, state) && isFitToPaneEnabled(context),
  },
  toggleGrabber: {
    text: 'TOOLBAR___GRABBER',
    shortcut: 'Ctrl+Shift+H',
    readOnly: [],
    when: isOnStage,
    // An empty object stands in when no diagram is in front, here and in run, so both look up the
    // same entry.
    isTicked: (state) => isGrabbed(state, findDiagramInFront(state) ?? {}),
    run: function toggleGrabberAction(dispatch, getState) {
      dispatch(grabberToggled(findDiagramInFront(getState()) ?? {}));
    },
  },
  arrange: {
    text: 'TOOLBAR___ARRANGE',
    // One box alone has nothing to be arranged against: 1 > 1 is false, 2 > 1 is true.
    when: (context, state) => (isOnDiagram(context) || isOnGraph(context)) && getBoxes(state).length > 1,
    run: arrange,
  },
  expandAllCollectionNode: onRows('TOOLBAR___EXPAND_ALL', expandEntityRows, canUnfoldRows),
  collapseAllCollectionNode: onRows('TOOLBAR___COLLAPSE_ALL', collapseEntityRows, canFoldRows),
  chooseNestedLayout,
  editDiagramView,
} satisfies Partial<Record<CommandId, EditingCommand>>;

/**
 * Should two of these groups hold the same id, the later one wins.
 */
export const diagramCommands: Partial<Record<CommandId, Command>> = {
  ...toCommands(ownCommands),
  ...displayCommands,
  ...graphCommands,
};
