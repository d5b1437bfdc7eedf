/*
 * Defines the commands that act on the diagram in front. Zooming and fitting go straight to the
 * canvas that the page registered, and leave the model alone. The display switches instead change
 * the layout in the store and then have the boxes fitted. Arranging needs both: it computes places
 * from the state, stores them, and asks the canvas to show the result.
 */
import { checkFeature, checkIfOneOfFeaturesEnabled } from '../../../config/features/features.ts';
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { TextKey } from '../../../config/texts/getText.ts';
import { moveBoxes } from '../../editing/diagramViews/moveBoxes.ts';
import { autoExpandEntities } from '../../editing/diagramViews/fitBoxes.ts';
import { getShownDiagram } from '../../editing/tabs/openTabs.ts';
import { getActivity, isModelOpen } from '../../shell/activity.ts';
import type { CommandId } from '../../shell/commands/commandId.ts';
import type { Command } from '../../shell/commands/commands.ts';
import { changeLayout } from '../../store/layout.ts';
import { optionsChanged } from '../../store/options.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { arrangeBoxes } from '../arrange/arrange.ts';
import { zoomAt } from '../canvas/view.ts';
import { setDiagramDisplayOptions } from '../layout/displayOptions.ts';
import { findDiagramView } from '../layout/lists.ts';
import { getCanvasInFront, type Canvas } from './canvasInFront.ts';
import { getOptionsOfDiagram } from './diagramContent.ts';

const isOnDiagram = (state: WindowState): boolean => isModelOpen(state) && getActivity(state) === 'modelView';

/**
 * Looks the canvas up when the command runs, not when it is defined, because the canvas changes
 * with each page. With none in front the command does nothing.
 */
const onCanvas = (text: TextKey, shortcut: string | undefined, change: (canvas: Canvas) => void): Command => ({
  text,
  ...(shortcut && { shortcut }),
  isVisible: isOnDiagram,
  run: function changeViewAction() {
    const canvas = getCanvasInFront();
    if (canvas) change(canvas);
  },
});

/**
 * Keeps the middle of the pane as the fixed point of the zoom. The factors used below undo each
 * other: 1 × 1.25 = 1.25, and 1.25 × 0.8 = 1.
 */
const zoomBy =
  (factor: number) =>
  ({ getView, setView, getSize }: Canvas): void => {
    const { width, height } = getSize();
    const view = getView();
    setView(zoomAt(view, { x: width / 2, y: height / 2 }, view.zoom * factor));
  };

/** A switch of what the diagram in front shows. It is saved with the model. */
const displaySwitch = (option: string, text: TextKey): Command => ({
  text,
  isVisible: isOnDiagram,
  // An option that was never set counts as off, here and when it is toggled, so the first toggle
  // turns it on.
  isTicked: (state) => getOptionsOfDiagram(state.layout, getShownDiagram(state).diagramId)[option] === true,
  run: function toggleDisplayOptionAction(dispatch, getState) {
    const { diagramId } = getShownDiagram(getState());
    dispatch(
      changeLayout((layout) => {
        // Taken from the layout being changed, and spread in full below, since setting the options
        // replaces the whole set and would otherwise lose the other switches.
        const options = getOptionsOfDiagram(layout, diagramId);
        return setDiagramDisplayOptions(layout, {
          options: { ...options, [option]: options[option] !== true },
          diagramType: diagramId ? 'diagramView' : 'erd',
          ...(diagramId && { diagramId }),
        });
      }),
    );
    // Comes after the layout change, because hiding or showing fields alters the content that the
    // boxes have to fit. The state is read again for the same reason.
    dispatch(autoExpandEntities(getBoxes(getState()).map(({ id }) => id)));
  },
});

/**
 * Gives an empty list when the diagram view is not found or the model has no boxes yet, so callers
 * need no check.
 */
const getBoxes = (state: WindowState) => {
  const { diagramId } = getShownDiagram(state);
  return (diagramId ? findDiagramView(state.layout, diagramId)?.entities : state.layout.erd) ?? [];
};

/** Places all boxes of the diagram anew, so that related ones stand together, and shows the result whole. */
const arrange: Thunk<Promise<void>> = async function arrangeAction(dispatch, getState) {
  const canvas = getCanvasInFront();
  if (!canvas) return;

  const { mainModel: model } = getState();
  // Fixed before the wait below. If another diagram comes to the front meanwhile, the new places
  // still go to the diagram whose boxes were arranged.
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
  // Moving comes before fitting, as the fit has to take in the new places.
  dispatch(moveBoxes({ boxes, containers: [], lines: [] }, diagramId));
  canvas.fit();
};

export const diagramCommands: Partial<Record<CommandId, Command>> = {
  zoomIn: onCanvas('MAIN_MENU___ZOOM_IN_', 'Ctrl+=', zoomBy(1.25)),
  zoomOut: onCanvas('MAIN_MENU___ZOOM_OUT_', 'Ctrl+-', zoomBy(0.8)),
  resetZoom: onCanvas('TOOLBAR___RESET_ZOOM', undefined, ({ getView, setView, getSize }) => {
    // Sets the zoom to 1 outright instead of multiplying, again around the middle of the pane.
    const { width, height } = getSize();
    setView(zoomAt(getView(), { x: width / 2, y: height / 2 }, 1));
  }),
  fitToPane: onCanvas('MAIN_MENU___FIT_TO_PANE', 'Ctrl+0', ({ fit }) => fit()),
  arrange: {
    text: 'TOOLBAR___ARRANGE',
    isVisible: isOnDiagram,
    // A single box has nothing to be arranged against.
    isEnabled: (state) => getBoxes(state).length > 1,
    run: arrange,
  },

  toggleTechnicalNames: {
    text: 'MAIN_MENU___TECHNICAL_NAMES',
    isVisible: isOnDiagram,
    // This switch lives in the options, not in the layout of a diagram, so displaySwitch cannot
    // serve for it.
    isTicked: ({ options }) => options.namingConvention.displayName === 'technical',
    run: function toggleTechnicalNamesAction(dispatch, getState) {
      const { options } = getState();
      // Any value other than 'technical' switches to 'technical', so an unset name style is
      // handled as well.
      const displayName = options.namingConvention.displayName === 'technical' ? 'business' : 'technical';
      dispatch(optionsChanged({ ...options, namingConvention: { ...options.namingConvention, displayName } }));
    },
  },
  toggleAllFields: displaySwitch('hideFields', 'MAIN_MENU___HIDE_ALL_ATTRIBUTES'),
  toggleDataTypes: displaySwitch('hideDataTypes', 'MAIN_MENU___HIDE_DATA_TYPES'),
  toggleRequiredFieldsOnly: displaySwitch('isOnlyRequired', 'MAIN_MENU___HIDE_NON_REQUIRED_ATTRIBUTES'),
  togglePrimaryKeysOnly: displaySwitch('isOnlyPrimaryKeys', 'MAIN_MENU___HIDE_NON_PRIMARY_KEY_ATTRIBUTES'),
  sortPrimaryKeysToTop: displaySwitch('sortPrimaryKeysToTop', 'MAIN_MENU___SORT_PRIMARY_KEYS_TO_TOP'),
  toggleRelationshipNames: displaySwitch('showRelationshipNames', 'MAIN_MENU___VIEW_RELATIONSHIP_NAMES'),
  toggleForeignMaster: displaySwitch('hideForeignMaster', 'MAIN_MENU___FOREIGN_MASTER'),
  toggleAnnotations: displaySwitch('hideAnnotations', 'MAIN_MENU___HIDE_ANNOTATIONS'),
};
