/*
 * Moves fields, either by one place among their siblings or by dropping them into another item. A
 * drop is first tried out on the model without storing anything, to learn which indexes, checks or
 * views would stay behind. Depending on the losses setting the person is then asked, told
 * afterwards or not told. The stored move repeats the same computation inside editFields, after
 * which the moved fields are selected under their new paths.
 */
import { shortenList } from '../../../common/shortenList.ts';
import { getText } from '../../../config/texts/getText.ts';
import { type MovedField, nameLeftBehind, takeKeysAlong } from '../../../formats/following/followMoves.ts';
import { followNames } from '../../../formats/following/followNames.ts';
import type { IdPath } from '../../../model/ids.ts';
import { move } from '../../../model/lists.ts';
import { nameLostConditions } from '../../../modelling/edits/lostConditions.ts';
import { moveWithSameFields } from '../../../modelling/edits/sameFields.ts';
import { beginsWith } from '../../../modelling/itemPaths.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import type { Thunk } from '../../store/store.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { showToast } from '../../frame/toast/toast.ts';
import { getTarget } from '../../store/targets.ts';
import { editFields, type FieldEditing } from './editFields.ts';
import { changeChildren, getChildren, getParentPath } from '../../../modelling/edits/fieldTree.ts';
import { selectFields } from './selectFields.ts';

export const moveUpField = ({ path }: { readonly path: IdPath }): Thunk => moveAmongSiblings(path, -1);
export const moveDownField = ({ path }: { readonly path: IdPath }): Thunk => moveAmongSiblings(path, 1);

const moveAmongSiblings = (path: IdPath, distance: -1 | 1): Thunk =>
  function moveFieldAmongSiblingsAction(dispatch, getState) {
    // The path may lead through a reference, so the field is moved where it is really stored.
    const ownPath = getReferenceRootPath(getState().mainModel, path);
    const parentPath = ownPath.slice(0, -1);
    dispatch(
      editFields([parentPath], ({ model }) =>
        changeChildren(model, parentPath, (children) => {
          // The first child has no neighbour at -1 and the last none after it, so both stay. The
          // check on from matters when the id isn't found: -1 + 1 would be 0, which is a child.
          const from = children.findIndex(({ id }) => id === ownPath.at(-1));
          return children[from + distance] && from >= 0 ? move(children, from, from + distance) : children;
        }),
      ),
    );
  };

export interface DroppedFields {
  /** The item that they were dropped into. */
  readonly targetPath: IdPath;
  /** The place among the parent's present children before which the fields go. Last without one. */
  readonly targetIndex?: number | undefined;
  /** In the order in which they are shown. */
  readonly paths: readonly IdPath[];
}

export interface MovedFields extends DroppedFields {
  /**
   * What happens where an index, a check or a view stays behind without them. The person is asked first, unless told
   * afterwards, or it is known already.
   */
  readonly losses?: 'ask' | 'tell' | 'known';
}

/** Moves the fields that were dragged into an item. Into one of themselves they can't go. */
export const cutPasteDroppedFields = (dropped: MovedFields): Thunk =>
  function cutPasteDroppedFieldsAction(dispatch, getState) {
    const { targetPath, paths, losses = 'ask' } = dropped;
    const { mainModel, options } = getState();
    // Paths that lead to the same place through references become comparable here, before nested
    // ones are dropped.
    const ownPaths = getOutermost(paths.map((path) => getReferenceRootPath(mainModel, path)));
    if (ownPaths.some((path) => beginsWith(targetPath, path))) return;

    const move = { ...dropped, paths: ownPaths };
    const editing = { target: getTarget(getState()), model: mainModel, options };
    const isInOwner = ownPaths.every(([ownerId]) => ownerId === targetPath[0]);
    // The trial run is skipped if the answer wouldn't be used, or if the fields stay in the same
    // entity.
    const names = losses === 'known' || isInOwner ? '' : shortenList(listLeft(editing, move)).join(', ');
    if (names && losses === 'ask') {
      // Nothing has changed yet. After consent the whole action runs again with the state of that
      // moment, this time without a question.
      void dispatch(askAboutLeft(names, cutPasteDroppedFields({ ...dropped, losses: 'known' })));
      return;
    }
    const parentPath = getParentPath(mainModel, targetPath);
    let moves: readonly MovedField[] = [];
    dispatch(
      editFields([...ownPaths.map((path) => path.slice(0, -1)), parentPath], (each) => {
        // The new paths are known only once the edit has run, so they are handed out of the
        // callback for the selection below.
        const moved = moveTogether(each, move);
        ({ moves } = moved);
        return moved.model;
      }),
    );
    dispatch(selectFields(moves.map(({ newPath }) => newPath)));
    // Conditions are found by comparing the model before and after the move, so this can't be done
    // earlier.
    const conditions = shortenList(nameLostConditions(mainModel, getState().mainModel, ownPaths)).join(', ');
    // When asking is on, names is empty at this point, as the action would have returned above. So
    // the first notice appears only for fields moved with losses told afterwards.
    const notices = [
      names && getText('MODAL_WINDOW___MOVED_FROM_OTHERS', { names }),
      conditions && getText('MODAL_WINDOW___MOVED_FROM_CONDITIONS', { names: conditions }),
    ].filter(Boolean);
    if (notices.length > 0) dispatch(showToast(notices.join('. ')));
  };

const moveTogether = (editing: FieldEditing, { targetPath, targetIndex, paths }: DroppedFields) => {
  const { model: before } = editing;
  const parentPath = getParentPath(before, targetPath);
  const dragged = new Set(paths.map((path) => path.at(-1)));
  // The place is held by a sibling that isn't dragged itself, since indexes shift as fields leave.
  // With a, b, c, d and b dropped at 1, that sibling is c, which has index 1 once b is left out.
  // Without a target index there is none, and the fields go last.
  const next = getChildren(before, targetPath)
    .slice(targetIndex ?? Infinity)
    .find(({ id }) => !dragged.has(id));
  const moves: MovedField[] = [];
  // Each field is moved in the model that the previous move returned. As all go before the same
  // sibling, they keep the order of the paths.
  const model = paths.reduce((changed, path) => {
    const others = getChildren(changed, parentPath).filter(({ id }) => id !== path.at(-1));
    const place = { parentPath, index: next && others.findIndex(({ id }) => id === next.id) };
    const moved = moveWithSameFields({ ...editing, model: changed }, path, place);
    moves.push({ oldPath: path, newPath: moved.path });
    return moved.model;
  }, before);
  // Keys follow once, after all moves. An index on city and zip can only go along if it is seen
  // that both have left.
  return { model: takeKeysAlong({ ...editing, model, before }, moves), moves };
};

/**
 * Carries out the move on a model that is thrown away, with names followed as well, and lists what
 * would be left behind. Nothing is dispatched.
 */
const listLeft = (editing: FieldEditing, move: DroppedFields): readonly string[] => {
  const { target, model: before } = editing;
  const { model, moves } = moveTogether(editing, move);
  return nameLeftBehind({ target, before, model: followNames({ target, model, before }) }, moves);
};

const askAboutLeft = (names: string, move: Thunk): Thunk<Promise<void>> =>
  async function askAboutLeftAction(dispatch) {
    const title = getText('MODAL_WINDOW___MOVE_FROM_INDEXES_TITLE');
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title,
        message: getText('MODAL_WINDOW___MOVE_FROM_OTHERS_MESSAGE', { names }),
        buttons: { move: title, cancel: getText('MODAL_WINDOW___CANCEL') },
        unattendedAnswer: 'move',
      }),
    );
    // Any other answer leaves the model as it was.
    if (choice === 'move') dispatch(move);
  };

/** Fields that are dragged together with the one that they stand in go along with that. */
export const getOutermost = (paths: readonly IdPath[]): readonly IdPath[] => {
  // Only real beginnings of a path are looked up, never the path itself, or every field would drop
  // out. With a,b and a,b,c dragged, the second is left out because a,b is in the set.
  const dragged = new Set(paths.map((path) => path.join()));

  return paths.filter((path) => !path.some((_id, length) => dragged.has(path.slice(0, length).join())));
};
