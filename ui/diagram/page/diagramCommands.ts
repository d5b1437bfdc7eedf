import { checkFeature, checkIfOneOfFeaturesEnabled } from '../../../config/features/features.ts';
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { TextKey } from '../../../config/texts/getText.ts';
import { moveArranged } from '../../editing/diagramViews/arrangeBoxes.ts';
import { grabberToggled, isGrabbed } from '../../editing/diagramViews/sight.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { CommandId } from '../../frame/commands/commandId.ts';
import type { Command } from '../../frame/commands/commands.ts';
import { isFitToPaneEnabled } from '../../frame/commands/menuItemRules.ts';
import { isOnDiagram } from '../../frame/commands/selectedContext.ts';
import { toCommands, type EditingCommand } from '../../frame/commands/toCommands.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { arrangeBoxes } from '../../../diagrams/arrange/arrange.ts';
import { getNextZoom } from '../../../diagrams/view.ts';
import { countOverlaps } from '../../../diagrams/geometry/rectangles.ts';
import { findDiagramView } from '../../../model/layoutLists.ts';
import { getCanvasInFront, type Canvas } from './canvasInFront.ts';
import { connectingCommands } from './connectingCommands.ts';
import { displayCommands } from './displayCommands.ts';

const onCanvas = (text: TextKey, shortcut: string | undefined, change: (canvas: Canvas) => void): EditingCommand => ({
  text,
  ...(shortcut && { shortcut }),
  when: isOnDiagram,
  run: function changeViewAction() {
    const canvas = getCanvasInFront();
    if (canvas) change(canvas);
  },
});

const zoom =
  (getNext: (now: number) => number) =>
  ({ getView, zoomTo }: Canvas): void =>
    zoomTo(getNext(getView().zoom));

const getBoxes = (state: WindowState) => {
  const { diagramId } = getShownDiagram(state);
  return (diagramId ? findDiagramView(state.layout, diagramId)?.entities : state.layout.erd) ?? [];
};

/** Places all boxes of the diagram anew, so that related ones stand together, and shows the result whole. */
const arrange: Thunk<Promise<void>> = async function arrangeAction(dispatch, getState) {
  const canvas = getCanvasInFront();
  if (!canvas) return;

  const { mainModel: model } = getState();
  const { diagramId } = getShownDiagram(getState());
  const target = getTarget(getState());
  const features = {
    graphDB: checkFeature(target, 'graphDB'),
    nestedCollections: checkIfOneOfFeaturesEnabled(target, 'nestedCollections'),
  };
  const { arrangeInLayers } = canvas;
  const boxes = await arrangeBoxes({
    boxes: getBoxes(getState()),
    model,
    features,
    measures: erdConfig,
    arrangeInLayers,
  });
  // By now the person may have opened another model, or look at another diagram.
  if (getState().mainModel.id !== model.id) return;
  dispatch(moveArranged(boxes, diagramId));
  if (getCanvasInFront() === canvas) canvas.fit();
};

/** Boxes with more in them may come to lie on others that a person put beside them. Only then all are arranged anew. */
const toggleDetails: Thunk<Promise<void>> = async function toggleDetailsAction(dispatch, getState) {
  const overlaps = countOverlaps(getBoxes(getState()));
  dispatch(displayCommands.toggleDetails.run);
  await getCanvasInFront()?.whenShown();
  if (countOverlaps(getBoxes(getState())) > overlaps) await dispatch(arrange);
};

const ownCommands = {
  zoomIn: onCanvas(
    'MAIN_MENU___ZOOM_IN_',
    'Ctrl+=',
    zoom((now) => getNextZoom(now, 'in')),
  ),
  zoomOut: onCanvas(
    'MAIN_MENU___ZOOM_OUT_',
    'Ctrl+-',
    zoom((now) => getNextZoom(now, 'out')),
  ),
  resetZoom: onCanvas(
    'TOOLBAR___RESET_ZOOM',
    undefined,
    zoom(() => 1),
  ),
  fitToPane: {
    ...onCanvas('MAIN_MENU___FIT_TO_PANE', 'Ctrl+0', ({ fit }) => fit()),
    when: (context) => isOnDiagram(context) && isFitToPaneEnabled(context),
  },
  toggleGrabber: {
    text: 'TOOLBAR___GRABBER',
    when: isOnDiagram,
    isTicked: (state) => isGrabbed(state, getShownDiagram(state).diagramId),
    run: function toggleGrabberAction(dispatch, getState) {
      dispatch(grabberToggled(getShownDiagram(getState())));
    },
  },
  arrange: {
    text: 'TOOLBAR___ARRANGE',
    when: (context, state) => isOnDiagram(context) && getBoxes(state).length > 1,
    run: arrange,
  },
} satisfies Partial<Record<CommandId, EditingCommand>>;

export const diagramCommands: Partial<Record<CommandId, Command>> = {
  ...toCommands(ownCommands),
  ...displayCommands,
  toggleDetails: { ...displayCommands.toggleDetails, run: toggleDetails },
  ...connectingCommands,
};
