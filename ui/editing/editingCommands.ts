/*
 * Describes the editing commands as a table: the text and shortcut of each, the rules for when it
 * is available, and the thunk that it runs. Rules get the context of the selection and the state
 * of the window. Operations on boxes are wrapped in `onShownDiagram`, so that one thunk serves
 * both the model's diagram and that of its definitions. That translation lasts only while the
 * operation runs, so a rule that depends on the diagram in front has to ask for it itself.
 */
import { isInsideCopy } from '../../modelling/external/copies.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { isGround } from '../../diagrams/layout/units.ts';
import { isCalledByRole } from '../../modelling/names/ownNames.ts';
import {
  alignSelectedBoxes,
  distributeSelectedBoxes,
  fitBoxesToContent,
  findRectangleMove,
  moveRectangle,
} from './diagramViews/arrangeBoxes.ts';
import { createArrangedDiagramView } from './diagramViews/addDiagramView.ts';
import {
  getSelectionAmongDefinitions,
  isDefinitionsDiagramShown,
  onShownDiagram,
} from './diagramViews/onDefinitionsDiagram.ts';
import { hasBoxesInFront } from './diagramViews/diagramInFront.ts';
import { addEntityFromUi } from './entities/addEntity.ts';
import { addViewFromUi } from './entities/addView.ts';
import { addAnnotation } from './items/addAnnotation.ts';
import { canBeCut } from './items/deleteItems.ts';
import { canBeCopied, copyToClipboard, duplicateSelected, pasteLatestCopy } from './items/pasteItems.ts';
import { addRelationshipFromUi } from './relationships/addRelationshipFromUi.ts';
import { selectAllBoxes } from './selection/selectAll.ts';
import { getSelectedBoxIds, getSelectedItems, setSelectedObject } from './selection/selectObjects.ts';
import { openSelectedTabs } from './tabs/tabActions.ts';
import { createContainer } from './containers/containerForm.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import type { CommandId } from '../frame/commands/commandId.ts';
import { cutSelected, deleteSelected } from './items/deleteSelected.ts';
import {
  isEnableAlignBoxes,
  isEnableCopyItem,
  isEnableDeleteItem,
  isEnableDuplicate,
  isPasteAllowed,
} from '../frame/commands/menuItemRules.ts';
import { getSelectedContext, isOnDiagram, isOnGraph } from '../frame/commands/selectedContext.ts';
import { toCommands, type EditingCommand, type Rule } from '../frame/commands/toCommands.ts';
import { getOpenEntitiesInNewTabName, getOpenInNewTabName } from './tabs/tabTexts.ts';

const canCopy: Rule = (context) => isEnableCopyItem(context) && canBeCopied(context.model, context);
/**
 * Without a copied model there is nothing to paste. Beyond that, one of three conditions is
 * enough: another target, a selection that is still the very object that the cut left behind, or a
 * place that accepts the category of the first item. The other items aren't asked about. Selecting
 * anything else after a cut makes a new selection object, so the second condition no longer holds
 * and the ordinary rule decides.
 */
const canPaste: Rule = (context, { clipboard: { items, model, cut }, selection }) =>
  model !== undefined &&
  // From a model of another target nothing comes, and the person is told why.
  (model.appTarget !== context.model.appTarget ||
    // The last field of an entity leaves the model selected when it is cut. It can go back all the same.
    selection === cut?.selection ||
    isPasteAllowed(context, items[0]?.category));

const canAlign: Rule = (context) => isEnableAlignBoxes(context, 'align');
const canDistribute: Rule = (context) => isEnableAlignBoxes(context, 'distribute');
export const isRectangle: Rule = ({ model, path: [id = ''] }) => isGround(model, { id });

/**
 * Builds the rule for one direction. An index of -1 means that there is no position to move to.
 * The diagram of definitions is let through without that question, because a rule sees the state
 * before the definitions have been turned into entities.
 */
export const canMoveRectangle =
  (direction: 'forward' | 'backward'): Rule =>
  (_, state) =>
    isDefinitionsDiagramShown(state) || findRectangleMove(state, direction).newIndex !== -1;

/**
 * Selects the same object once more, now with the wish to focus its name field. The model stays
 * untouched, so the renaming itself is left to that field.
 */
const renameSelected: Thunk = function renameSelectedAction(dispatch, getState) {
  dispatch(setSelectedObject({ ...getState().selection.selectedObject, focusNameField: true }));
};

/**
 * `satisfies` checks the ids and the shape of each command while the table keeps its exact type.
 * `Partial` lets it leave out ids that are registered from other tables, such as those of the
 * window.
 */
const commands = {
  cut: {
    isOfSelection: true,
    text: 'MAIN_MENU___CUT',
    shortcut: 'Ctrl+X',
    // Cutting is copying and deleting in one, so it needs the permission for both, and `canBeCut`
    // on top.
    when: (context) => isEnableCopyItem(context) && isEnableDeleteItem(context) && canBeCut(context.model, context),
    run: cutSelected,
  },
  copy: {
    isOfSelection: true,
    text: 'MAIN_MENU___COPY',
    readOnly: [],
    shortcut: 'Ctrl+C',
    when: canCopy,
    run: copyToClipboard,
  },
  paste: { isOfSelection: true, text: 'MAIN_MENU___PASTE', shortcut: 'Ctrl+V', when: canPaste, run: pasteLatestCopy() },
  duplicate: {
    isOfSelection: true,
    text: 'MAIN_MENU___DUPLICATE',
    shortcut: 'Ctrl+D',
    when: isEnableDuplicate,
    run: duplicateSelected,
  },
  delete: {
    isOfSelection: true,
    // An item that must always exist is reset to its first content instead.
    text: (state) => {
      // Where nothing is selected the chain ends in undefined, and the command is called by the
      // text for deleting.
      const isReset = getSelectedContext(state)?.item?.quorvelanMeta?.resetInsteadOfDelete;
      return getTargetText(getTarget(state), isReset ? 'MAIN_MENU___RESET' : 'MAIN_MENU___DELETE');
    },
    shortcut: 'Delete',
    when: isEnableDeleteItem,
    run: deleteSelected,
  },
  rename: {
    isOfSelection: true,
    text: 'CONTEXT_MENU___RENAME',
    shortcut: 'F2',
    // A single item at most, as there is one name field to focus. Items within a copy and those
    // that are called by their role are excluded, too.
    when: ({ model, path, item, selectedPaths }) =>
      selectedPaths.length < 2 && !isInsideCopy(model, path) && !isCalledByRole(item),
    run: renameSelected,
  },
  selectAll: {
    text: 'MAIN_MENU___SELECT_ALL',
    readOnly: [],
    shortcut: 'Ctrl+A',
    when: (context) => isOnDiagram(context) || isOnGraph(context),
    run: onShownDiagram(selectAllBoxes),
  },

  addContainer: { text: 'MAIN_MENU___ADD_BUCKET', run: createContainer() },
  addEntity: { text: 'MAIN_MENU___ADD_COLLECTION', shortcut: 'Ctrl+Shift+A', run: addEntityFromUi() },
  addView: {
    text: 'MAIN_MENU___ADD_VIEW',
    // Depends on the target alone, whatever is selected.
    offeredWhen: ({ target }) => checkFeature(target, 'views.enabled'),
    run: addViewFromUi(),
  },
  addRelationship: { text: 'MAIN_MENU___ADD_RELATIONSHIP', run: addRelationshipFromUi },
  addDiagramView: { text: 'TOOLBAR___CREATE_DIAGRAM_VIEW', run: createArrangedDiagramView },
  addAnnotation: {
    text: 'DIAGRAM_OBJECTS_SECTION__ADD_ANNOTATION',
    // The context of the selection plays no part: a note can be added with nothing selected, as
    // long as there are boxes in front.
    when: (_, state) => hasBoxesInFront(state),
    run: onShownDiagram(addAnnotation({ type: 'annotation' })),
  },
  addRectangle: {
    text: 'DIAGRAM_OBJECTS_SECTION__ADD_RECTANGLE',
    when: (_, state) => hasBoxesInFront(state),
    run: onShownDiagram(addAnnotation({ type: 'rectangle' })),
  },

  alignLeft: { text: 'MAIN_MENU___ALIGN_LEFT', when: canAlign, run: onShownDiagram(alignSelectedBoxes('left')) },
  alignCenter: { text: 'MAIN_MENU___ALIGN_CENTER', when: canAlign, run: onShownDiagram(alignSelectedBoxes('center')) },
  alignRight: { text: 'MAIN_MENU___ALIGN_RIGHT', when: canAlign, run: onShownDiagram(alignSelectedBoxes('right')) },
  alignTop: { text: 'MAIN_MENU___ALIGN_TOP', when: canAlign, run: onShownDiagram(alignSelectedBoxes('top')) },
  alignMiddle: { text: 'MAIN_MENU___ALIGN_MIDDLE', when: canAlign, run: onShownDiagram(alignSelectedBoxes('middle')) },
  alignBottom: { text: 'MAIN_MENU___ALIGN_BOTTOM', when: canAlign, run: onShownDiagram(alignSelectedBoxes('bottom')) },
  distributeHorizontally: {
    text: 'MAIN_MENU___DISTRIBUTE_HORIZONTALLY',
    when: canDistribute,
    run: onShownDiagram(distributeSelectedBoxes('horizontally')),
  },
  distributeVertically: {
    text: 'MAIN_MENU___DISTRIBUTE_VERTICALLY',
    when: canDistribute,
    run: onShownDiagram(distributeSelectedBoxes('vertically')),
  },
  fitAllBoxes: {
    text: 'MAIN_MENU___RESIZE_ALL_ERD_BOXES',
    when: isOnDiagram,
    run: onShownDiagram(fitBoxesToContent('all')),
  },
  fitSelectedBoxes: {
    text: 'MAIN_MENU___RESIZE_SELECTED_ERD_BOXES',
    // Counts the boxes under the ids that the diagram in front uses. For definitions,
    // `onShownDiagram` puts the same translated selection into the state before the operation
    // runs, so the rule and the operation agree on what is selected. Asking `state.selection` in
    // both cases would look for boxes under the ids of the model.
    when: (context, state) =>
      isOnDiagram(context) &&
      getSelectedBoxIds(isDefinitionsDiagramShown(state) ? getSelectionAmongDefinitions(state) : state.selection)
        .length > 0,
    run: onShownDiagram(fitBoxesToContent('selected')),
  },
  bringForward: {
    text: 'CONTEXT_MENU___BRING_TO_FRONT',
    offeredWhen: isRectangle,
    when: canMoveRectangle('forward'),
    run: onShownDiagram(moveRectangle('forward')),
  },
  sendBackward: {
    text: 'CONTEXT_MENU___SEND_TO_BACK',
    offeredWhen: isRectangle,
    when: canMoveRectangle('backward'),
    run: onShownDiagram(moveRectangle('backward')),
  },

  openInNewTab: {
    // One selected item leaves `others` empty and gives the text for a single object; three leave
    // two there and give the text for several. The category is that of the first item, or that of
    // an entity if nothing is selected.
    text: (state) => {
      const [first, ...others] = getSelectedItems(state.selection);
      const getName = others.length > 0 ? getOpenEntitiesInNewTabName : getOpenInNewTabName;
      return getName(getTarget(state), first?.category ?? 'collection');
    },
    readOnly: [],
    // An empty path names no object that a tab could show.
    when: ({ path }) => path.length > 0,
    run: openSelectedTabs,
  },
} satisfies Partial<Record<CommandId, EditingCommand>>;

/**
 * The table itself stays private to this module; what `registerCommands` receives is this
 * converted form.
 */
export const editingCommands = toCommands(commands);
