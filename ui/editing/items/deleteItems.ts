/*
 * Deletes or cuts what is selected, with a question first where the choice is between a view and
 * the model, or where more would go than was selected. `deleteItem` and `cutItem` decide what to
 * ask and hand over a thunk made by `deleteItems`, which does the removal itself without asking.
 * That thunk is made before the dialog opens and dispatched only after the answer, so it keeps the
 * items chosen at the start but reads the model when it runs. Fields go first, and everything else
 * follows as their continuation.
 */
import { shortenList } from '../../../common/shortenList.ts';
import { withoutChecks } from '../../../formats/deletion/withoutChecks.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { Id } from '../../../model/ids.ts';
import { objectCategories } from '../../../model/itemKinds.ts';
import type { Model } from '../../../model/model.ts';
import { getItemCategory } from '../../../modelling/itemCategory.ts';
import { isStructureType } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { withOrphans } from '../../../modelling/entities/membership.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { findSuperclassOfLine } from '../../../modelling/pane/diagramRelationships.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { getNameById } from '../../../modelling/names/getNameById.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { isInView } from '../fields/addFieldsToView.ts';
import { removeFieldsInSlices } from '../fields/removeFields.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { resetField } from '../fields/resetField.ts';
import { removeSubclassRelationships } from '../relationships/subclasses.ts';
import { getSelectedItems } from '../selection/selectObjects.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { findObjects } from '../diagramViews/members.ts';
import { itemsCut } from './clipboard.ts';
import { getMessageForFieldsDeleteModal } from './lossOfFields.ts';
import { canBeCopied, copyToClipboard, isLine } from './pasteItems.ts';
import { removeFromDiagramView, removeFromModelDiagram, removeObjects, selectWhatIsLeft } from './removeObjects.ts';

/**
 * Deletes what is selected. It asks only where more is lost than meets the eye, since everything else can be undone.
 * @param afterwards belongs to the step that deletes, whenever that comes
 */
export const deleteItem = (afterwards?: Thunk): Thunk =>
  function deleteItemAction(dispatch, getState) {
    const { mainModel, selection } = getState();
    const items = getSelectedItems(selection);
    const { diagramId } = getShownDiagram(getState());
    // A selection with a field in it skips this question, as a field has no box of its own that a
    // view could drop.
    if (diagramId && items.every(hasBox)) {
      const title = getTargetText(getTarget(getState()), 'MODAL_WINDOW___DELETE');
      void dispatch(askForDiagramViewOnly({ items, diagramId, title, removeFromModel: deleteItems(items) }));
      return;
    }
    const paths = items.map(({ path }) => getReferenceRootPath(mainModel, path));
    // Either message may be empty. Filtering keeps blank paragraphs out, and if both are empty the
    // joined text is falsy, so the deletion goes ahead at once.
    const loss = [
      getMessageForFieldsDeleteModal({ target: getTarget(getState()), model: mainModel }, paths),
      nameLostWith(getState(), items),
    ]
      .filter(Boolean)
      .join('\n\n');

    // Only built here, not run: the items are fixed now, whatever gets selected while the dialog
    // is open.
    const remove = deleteItems(items, afterwards);
    if (loss) void dispatch(askAboutLoss(loss, remove));
    else dispatch(remove);
  };

/**
 * Containers are named separately because this check has to accept them along with the object
 * categories.
 */
const hasBox = ({ category }: SelectedItem): boolean => category === 'bucket' || objectCategories.has(category);

/** Says what else would go, since it is nested in these items. Empty where nothing is. */
const nameLostWith = (state: WindowState, items: readonly SelectedItem[]): string => {
  const { mainModel } = state;
  // Only paths of one id count. A longer path points to a field, and deleting that takes no nested
  // entity with it here.
  const chosen = new Set(items.flatMap(({ path }) => (path.length === 1 ? path : [])));
  // `withOrphans` gives back the chosen ids along with those that depend on them, so the chosen
  // ones are taken out again. With 'a' chosen and 'b' nested in it, the set is a and b, and only b
  // is reported.
  const lost = [...withOrphans(mainModel, [...chosen])].filter((id) => !chosen.has(id));
  if (lost.length === 0) return '';
  const names = shortenList(lost.map((id) => getNameById(mainModel, id) ?? '')).join(', ');
  return getTargetText(getTarget(state), 'MODAL_WINDOW___REMOVE_NESTED_COLLECTIONS_MESSAGE', { names });
};

/**
 * What the dialog needs, along with the steps that wait for its answer.
 */
interface RemovalOnView {
  readonly items: readonly SelectedItem[];
  readonly diagramId: Id;
  /** What the person has asked for: "Delete" or "Cut". */
  readonly title: string;
  /**
   * Runs before either removal, and not at all when the person cancels.
   */
  readonly beforehand?: Thunk;
  readonly removeFromModel: Thunk;
}

/** On a diagram view, the person may mean only this view, or the model. */
const askForDiagramViewOnly = ({
  items,
  diagramId,
  title,
  beforehand,
  removeFromModel,
}: RemovalOnView): Thunk<Promise<void>> =>
  async function askForDiagramViewOnlyAction(dispatch, getState) {
    const target = getTarget(getState());
    // The first id of a path is enough, since the callers come here only with objects and
    // containers.
    const names = items.map(({ path: [id = ''] }) => getNameById(getState().mainModel, id));
    // The answer is the key of the chosen button. Anything but `fromView` and `fromModel` leaves
    // model, view and clipboard alone.
    const choice = await dispatch(
      showMessageBox({
        title,
        message: [
          getTargetText(target, 'MODAL_WINDOW___REMOVE_FROM_DIAGRAM_MESSAGE', { names: names.join(', ') }),
          nameLostWith(getState(), items),
        ]
          .filter(Boolean)
          .join('\n\n'),
        buttons: {
          fromView: getTargetText(target, 'MODAL_WINDOW___REMOVE_FROM_DIAGRAM'),
          fromModel: title,
          cancel: getTargetText(target, 'MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    // Has to precede the removal: for a cut this is the copy, which needs the items while they are
    // still there and selected.
    if (beforehand && (choice === 'fromView' || choice === 'fromModel')) dispatch(beforehand);
    if (choice === 'fromView') {
      const ids = items.flatMap(({ path }) => path);
      // A container would come back with what lies in it.
      dispatch(removeFromDiagramView([...ids, ...findObjects(getState().mainModel, ids)], diagramId));
    }
    // The thunk was prepared by the caller, so a cut and a plain deletion differ only in what they
    // pass in.
    if (choice === 'fromModel') dispatch(removeFromModel);
  };

/**
 * Dispatches the prepared removal on a clear yes only; with any other answer nothing happens.
 */
const askAboutLoss = (message: string, remove: Thunk): Thunk<Promise<void>> =>
  async function askAboutLossAction(dispatch, getState) {
    const target = getTarget(getState());
    const title = getTargetText(target, 'MODAL_WINDOW___DELETE');
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title,
        message,
        buttons: { remove: title, cancel: getTargetText(target, 'MODAL_WINDOW___CANCEL') },
      }),
    );
    if (choice === 'remove') dispatch(remove);
  };

/** Copies what is selected, and deletes it here. */
export const cutItem = (afterwards?: Thunk): Thunk =>
  function cutItemAction(dispatch, getState) {
    const { mainModel } = getState();
    // Items that can't be cut are left out without a message, and the others are still cut.
    const items = getSelectedItems(getState().selection).filter((item) => canBeCut(mainModel, item));
    // With nothing left, the clipboard keeps what it had.
    if (items.length === 0) return;

    // A container is copied with what lies in it.
    const containers = items.flatMap(({ category, path }) => (category === 'bucket' ? path : []));
    // The members are listed for the deletion only. The copy takes no list: `copyToClipboard` is
    // dispatched without arguments.
    const members = findObjects(mainModel, containers).map((id) => ({
      category: getItemCategory(mainModel, [id]),
      path: [id],
    }));
    const { diagramId } = getShownDiagram(getState());
    // Handed to `deleteItems` as its last step, so the selection it records is the one after the
    // removal and after `afterwards`. The diagram is the one that was in front when the cut began.
    const rememberCut: Thunk = function rememberCutAction() {
      if (afterwards) dispatch(afterwards);
      // `itemsCut` merely adds the cut to what the clipboard holds, so the copy has to be there
      // already.
      dispatch(itemsCut({ selection: getState().selection, diagramId }));
    };
    const removeFromModel = deleteItems([...items, ...members], rememberCut);
    if (diagramId && items.every(hasBox)) {
      const title = getTargetText(getTarget(getState()), 'MAIN_MENU___CUT');
      const cut = { items, diagramId, title, beforehand: copyToClipboard, removeFromModel };
      void dispatch(askForDiagramViewOnly(cut));
      return;
    }
    // Copying comes first, because the removal changes the selection and the model that the copy
    // is taken from.
    dispatch(copyToClipboard);
    dispatch(removeFromModel);
  };

/** Relationships, the fields of a view, and those that give an entity its structure, make sense only where they are. */
export const canBeCut = (model: Model, item: SelectedItem): boolean =>
  canBeCopied(model, item) &&
  !isLine(model, item) &&
  !isStructureType(getItemByPath(model, item.path)) &&
  !(item.path.length > 1 && isInView(model, item.path));

/**
 * Removes things of any kind, without any question. Fields may take long: all the rest waits for them, so that it is one
 * step, and whoever cancels it loses nothing.
 */
export const deleteItems = (items: readonly SelectedItem[], afterwards?: Thunk): Thunk =>
  function deleteItemsAction(dispatch, getState) {
    const { mainModel } = getState();
    // The length of the path tells the kinds apart: ['a'] is an object or a line, ['a', 'f'] a
    // field of 'a'.
    const fields = items.filter(({ path }) => path.length > 1);
    // `Object.groupBy` leaves out a group that got no items, hence the empty defaults. A line that
    // stands for a superclass counts as a line, while an ordinary relationship goes with the
    // objects.
    const { lines = [], objects = [] } = Object.groupBy(
      items.filter(({ path }) => path.length === 1),
      ({ category, path: [id = ''] }) =>
        category === 'relationship' && findSuperclassOfLine(mainModel, id) ? 'lines' : 'objects',
    );
    const paths = fields.map(({ path }) => getReferenceRootPath(mainModel, path));
    // Some fields have to be there: they begin anew.
    const { reset = [], removed = [] } = Object.groupBy(paths, (path) =>
      getItemByPath(mainModel, path)?.quorvelanMeta?.resetInsteadOfDelete ? 'reset' : 'removed',
    );

    // Collected in one thunk so that it can wait for the fields. It calls `getState()` anew, since
    // the model read above still has the fields that are gone by then.
    const removeOthers: Thunk = function removeOthersAction() {
      if (lines.length > 0) {
        dispatch(removeSubclassRelationships({ ids: lines.flatMap(({ path }) => path) }));
        // The subclass lines may have been selected, and unlike the objects below they are removed
        // without `removeObjects` or `removeFromModelDiagram`.
        dispatch(selectWhatIsLeft);
      }
      // All fields to reset are handled in one replacement before the first of them is reset.
      if (reset.length > 0) dispatch(modelReplaced({ model: withoutChecks(getState().mainModel, reset) }));
      for (const path of reset) dispatch(resetField({ path }));
      // Which function removes the objects depends on whether a diagram view or the model's own
      // diagram is in front at this moment.
      const removeBoxes = getShownDiagram(getState()).diagramId ? removeObjects : removeFromModelDiagram;
      if (objects.length > 0) dispatch(removeBoxes(objects.flatMap(({ path }) => path)));
      // Last of all, so the caller's step sees the state with everything removed.
      if (afterwards) dispatch(afterwards);
    };
    // Without fields to remove there is nothing to wait for, and the rest runs at once. Fields
    // that are only reset don't count here: they are part of the rest.
    if (removed.length > 0) void dispatch(removeFieldsInSlices({ paths: removed, afterwards: removeOthers }));
    else dispatch(removeOthers);
  };
