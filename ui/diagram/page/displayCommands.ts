/*
 * Defines the commands that switch what diagrams show. Most switches are stored in the layout of
 * the diagram in front, while the ones for box sizes, views, tree details and sketchy zoom are
 * general options. Changes that can alter the content of boxes are followed by a refit, which must
 * come after the change because it measures what is then shown. Visibility depends on the page,
 * and for some switches also on a feature of the target.
 */
import type { FeaturePath } from '../../../config/features/featurePath.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { TextKey } from '../../../config/texts/getText.ts';
import { fitBoxes, fitShownBoxes } from '../../editing/diagramViews/fitShownBoxes.ts';
import { findDiagramInFront, hasBoxesInFront } from '../../editing/diagramViews/diagramInFront.ts';
import { withRoomForShown } from '../../editing/diagramViews/hiddenBoxes.ts';
import { isDefinitionsDiagramShown, onShownDiagram } from '../../editing/diagramViews/onDefinitionsDiagram.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { isModelShown } from '../../frame/activity.ts';
import type { Command } from '../../frame/commands/commands.ts';
import { changeLayout } from '../../store/layout.ts';
import { changeGeneralOptions } from '../../store/options.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { toLayout } from '../../../diagrams/definitions/asEntities.ts';
import {
  isSwitchedOn,
  setDiagramDisplayOptions,
  sketchyZooms,
  type DisplaySwitch,
} from '../../../diagrams/layout/displayOptions.ts';
import { getOptionsOfDiagram, getUsualDisplay } from '../../../diagrams/scene/diagramContent.ts';
import { toggleShownNames } from '../../editing/names/shownNames.ts';

/** On any other page, a switch would change what nobody sees. */
const areBoxesShown = (state: WindowState): boolean => isModelShown(state) && hasBoxesInFront(state);

/** A switch of what the diagram in front shows. It is saved with the model. */
const displaySwitch = (option: DisplaySwitch, text: TextKey, feature?: FeaturePath): Command => ({
  text,
  // Without a feature the switch is offered for each target.
  isVisible: (state) => areBoxesShown(state) && (!feature || checkFeature(getTarget(state), feature)),
  // The definitions diagram keeps its options in its own part of the layout, which toLayout brings
  // into the usual shape before the option is read. For run, this is left to onShownDiagram.
  isTicked: (state) =>
    isOn(isDefinitionsDiagramShown(state) ? { ...state, layout: toLayout(state.layout) } : state, option),
  run: onShownDiagram(function toggleDisplayOptionAction(dispatch, getState) {
    const { diagramId } = getShownDiagram(getState());
    // The new value is the opposite of what is in effect, not of what is stored. If a target hides
    // something by default and the diagram has stored nothing, this reads as on, and the press
    // stores an explicit false. Reversing the missing value would give true and change nothing.
    const isOnNow = isOn(getState(), option);
    dispatch(
      changeLayout((layout) =>
        setDiagramDisplayOptions(layout, {
          options: { ...getOptionsOfDiagram(layout, diagramId), [option]: !isOnNow },
          diagramType: diagramId ? 'diagramView' : 'erd',
          ...(diagramId && { diagramId }),
        }),
      ),
    );
    // The sizes depend on the option just stored, so fitting has to come second.
    dispatch(fitBoxes);
  }),
});

/**
 * The diagram's own options are spread last and so win over the usual display, which comes from
 * the general options and the target.
 */
const isOn = (state: WindowState, option: DisplaySwitch): boolean =>
  isSwitchedOn(
    {
      ...getUsualDisplay(state.options.general, getTarget(state)),
      ...getOptionsOfDiagram(state.layout, getShownDiagram(state).diagramId),
    },
    option,
  );

/** Whether boxes take the size of their content: in all models, and for each box that says nothing else. */
const sizeSwitch = (option: 'autoWidth' | 'autoHeight', text: TextKey): Command => ({
  text,
  isVisible: areBoxesShown,
  isTicked: ({ options }) => options.general[option],
  run: function toggleAutoSizeAction(dispatch, getState) {
    // The option is read again at the press, so each press reverses the latest value.
    dispatch(changeGeneralOptions({ [option]: !getState().options.general[option] }));
    dispatch(fitShownBoxes);
  },
});

/**
 * Only run is replaced; text, visibility and tick stay those of the given command. The cast is
 * needed because the type of a command's run is not narrow enough for withRoomForShown.
 */
const withRoom = ({ run, ...command }: Command): Command => ({ ...command, run: withRoomForShown(run as Thunk) });

/**
 * The type check keeps the exact names as keys, while still demanding that each value is a
 * command.
 */
export const displayCommands = {
  toggleTechnicalNames: {
    text: 'MAIN_MENU___TECHNICAL_NAMES',
    isVisible: isModelShown,
    isTicked: ({ options }) => options.namingConvention.displayName === 'technical',
    run: toggleShownNames,
  },
  toggleTreeDetails: {
    text: 'MODAL_WINDOW___OPTIONS_DISPLAY_DETAILS',
    // The details belong to the tree alone, so this switch is hidden on diagrams with boxes.
    isVisible: (state) => isModelShown(state) && findDiagramInFront(state)?.kind === 'tree',
    isTicked: ({ options }) => options.general.details,
    run: function toggleTreeDetailsAction(dispatch, getState) {
      dispatch(changeGeneralOptions({ details: !getState().options.general.details }));
    },
  },
  toggleModelViews: {
    text: 'MAIN_MENU___HIDE_DATABASE_VIEWS',
    // All three have to hold: boxes are in front, they aren't those of the definitions, and the
    // target knows views.
    isVisible: (state) =>
      areBoxesShown(state) && !isDefinitionsDiagramShown(state) && checkFeature(getTarget(state), 'views.enabled'),
    // The option says what is hidden, so a tick means that the views are not shown.
    isTicked: ({ options }) => options.general.hideModelViews,
    run: withRoomForShown(function toggleModelViewsAction(dispatch, getState) {
      // The option changes first and the boxes are fitted afterwards, both inside
      // withRoomForShown, which therefore surrounds the whole change.
      dispatch(changeGeneralOptions({ hideModelViews: !getState().options.general.hideModelViews }));
      dispatch(fitShownBoxes);
    }),
  },
  toggleDetails: displaySwitch('hideDetails', 'MAIN_MENU___HIDE_DETAILS', 'enableErdToggle'),
  toggleAllFields: displaySwitch('hideFields', 'MAIN_MENU___HIDE_ALL_ATTRIBUTES'),
  toggleDataTypes: displaySwitch('hideDataTypes', 'MAIN_MENU___HIDE_DATA_TYPES'),
  toggleRequiredFieldsOnly: displaySwitch('isOnlyRequired', 'MAIN_MENU___HIDE_NON_REQUIRED_ATTRIBUTES'),
  togglePrimaryKeysOnly: displaySwitch('isOnlyPrimaryKeys', 'MAIN_MENU___HIDE_NON_PRIMARY_KEY_ATTRIBUTES'),
  toggleNonNullableFields: displaySwitch('hideNonNullableAttributes', 'MAIN_MENU___HIDE_NON_NULLABLE_ATTRIBUTES'),
  sortPrimaryKeysToTop: displaySwitch('sortPrimaryKeysToTop', 'MAIN_MENU___SORT_PRIMARY_KEYS_TO_TOP'),
  toggleRelationshipNames: {
    ...displaySwitch('hideErdRelationshipsNames', 'MAIN_MENU___HIDE_ERD_RELATIONSHIPS_NAMES'),
    // Graphs have a switch of their own.
    isVisible: (state) => areBoxesShown(state) && !getShownDiagram(state).isGraph,
  },
  toggleForeignMaster: displaySwitch('hideForeignMaster', 'MAIN_MENU___FOREIGN_MASTER'),
  toggleDescriptions: displaySwitch('hideDescriptions', 'MAIN_MENU___HIDE_DESCRIPTIONS'),
  toggleAnnotations: withRoom(displaySwitch('hideAnnotations', 'MAIN_MENU___HIDE_ANNOTATIONS')),
  toggleRectangles: displaySwitch('hideRectangles', 'MAIN_MENU___HIDE_RECTANGLES'),
  toggleDragHandles: displaySwitch('hideDragHandles', 'MAIN_MENU___ERD_DND_HANDLES'),
  toggleAutoWidth: sizeSwitch('autoWidth', 'MODAL_WINDOW___OPTIONS_GENERAL_AUTO_WIDTH'),
  toggleAutoHeight: sizeSwitch('autoHeight', 'MODAL_WINDOW___OPTIONS_GENERAL_AUTO_HEIGHT'),
  chooseSketchyZoom: {
    text: 'MAIN_MENU___SKETCHY_ZOOM',
    isVisible: areBoxesShown,
    // One item for each zoom in the list: 0.25 would have the id '0.25' and read 25%. The tick
    // needs an exact match, so a stored value that isn't in the list leaves all items without one.
    getItems: ({ options }) =>
      sketchyZooms.map((zoom) => ({
        id: String(zoom),
        text: `${Math.round(zoom * 100)}%`,
        isEnabled: true,
        isTicked: options.general.sketchyErdZoomLevel === zoom,
        run: changeGeneralOptions({ sketchyErdZoomLevel: zoom }),
      })),
    // As with other lists of choices, the items carry the change and the command itself has
    // nothing to run.
    run: () => {},
  },
} as const satisfies Readonly<Record<string, Command>>;
