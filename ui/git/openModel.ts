import type { ChainAnswer } from '../../common/git/records.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Document } from '../../model/document.ts';
import { getActivity, showActivity } from '../frame/activity.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { showToast } from '../frame/toast/toast.ts';
import { showNoModel } from '../lifecycle/closeModel.ts';
import { prepareToShow } from '../lifecycle/opening/openModel.ts';
import { listOffers, askToDropWork, offerToSave, replaceModel, type Replacement } from '../lifecycle/replaceModel.ts';
import { offerToReload } from '../lifecycle/reloadChangedFile.ts';
import { saveProject } from '../lifecycle/saving/saveModel.ts';
import { getDocument } from '../store/document.ts';
import { isModelChanged } from '../store/openFile.ts';
import { isAutoSaveOn } from '../store/options.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';

/** The path of the open model in the repository, with "/" between its steps; nothing where it lies elsewhere. */
export const findPathInRepository = ({
  openFile,
  gitContext: { repositoryFolderPath: folder },
}: Pick<WindowState, 'openFile' | 'gitContext'>): string | undefined => {
  const { path = '' } = openFile;
  const isInside =
    folder !== '' && foldPath(path).startsWith(foldPath(folder)) && /[\\/]/.test(path[folder.length] ?? '');
  return isInside ? path.slice(folder.length + 1).replaceAll('\\', '/') : undefined;
};

/** To Windows, "c:/Shop" is "C:\shop", and each program writes it in its own way. */
const foldPath = (path: string): string =>
  /^([a-z]:|\\\\)/i.test(path) ? path.toLowerCase().replaceAll('/', '\\') : path;

const discard = getText('MODAL_WINDOW___DISCARD_CHANGES');

/**
 * Runs work that writes, replaces or removes files of the repository. Unsaved changes of a model that is open from
 * there are saved first, or given up by the person, and afterwards the window shows the model as its file is then. If
 * the person cancels, nothing is done and undefined is returned.
 */
export const changeWorkTree = <Result extends ChainAnswer | void>(
  work: () => Promise<Result>,
  /**
   * `isDiscarded`: the file of the open model loses its changes, whatever these are. `isUndone`: conflicts in it go, and it
   * is again what the open model was read from.
   */
  { isDiscarded = false, isUndone = false } = {},
): Thunk<Promise<Result | undefined>> =>
  async function changeWorkTreeAction(dispatch, getState) {
    const path = findPathInRepository(getState());
    if (path === undefined) return work();
    if (isOpenModelInConflict(getState()) && !isDiscarded && (isUndone || isModelChanged(getState()))) {
      const result = await work();
      await dispatch(isUndone ? offerToReload : keepEdits);
      return result;
    }

    if (!(await dispatch(askToDropWork('model')))) return undefined;
    const earlier = listOffers();
    const canBeSaved = !isDiscarded && !isOpenModelInConflict(getState());
    const isSavedUnasked = canBeSaved && isAutoSaveOn(getState()) && isModelChanged(getState());
    if (isSavedUnasked && !(await dispatch(saveProject()))) return undefined;
    const released = await dispatch(canBeSaved ? offerToSave(discard) : askToDiscardChanges);
    if (!released) return undefined;

    // The window has to read the file again even if it hasn't changed: to drop the changes that were given up, or to
    // show what has come out of a conflict.
    const isStale = isModelChanged(getState()) || isOpenModelInConflict(getState());
    const changedAt = await dispatch(findChange);
    try {
      const result = await work();
      const isDone = !result?.error;
      await dispatch(
        checkIsModelShouldUpdate({
          earlier,
          changedAt: isDone && isStale ? undefined : changedAt,
          released: isDone ? released : undefined,
        }),
      );
      return result;
    } catch (error) {
      await dispatch(checkIsModelShouldUpdate({ earlier, changedAt }));
      throw error;
    }
  };

/**
 * What was edited while the file was in conflict stays as it is in the window. The next save merges it with the solved
 * file, like any change from outside.
 */
const keepEdits: Thunk<Promise<void>> = async function keepEditsAction(dispatch, getState) {
  const { session, changedAt: known } = getState().openFile;
  const changedAt = await dispatch(findChange);
  const isSolved = changedAt !== undefined && changedAt !== known && !isOpenModelInConflict(getState());
  if (isSolved && getState().openFile.session === session)
    dispatch(showToast(getText('GIT_CONTEXT_ACTIONS__EDITS_KEPT')));
};

/** With the marks of a conflict in it, the file is no model. */
const isOpenModelInConflict = (state: WindowState): boolean => {
  const path = findPathInRepository(state);
  return state.gitContext.mergeConflicts.some(({ filePath }) => filePath === path);
};

/**
 * Asks whether unsaved changes may be discarded. Saving them would be in vain, or overwrite the other side of a
 * conflict.
 */
const askToDiscardChanges: Thunk<Promise<Document | undefined>> = async function askToDiscardChangesAction(
  dispatch,
  getState,
) {
  if (!isModelChanged(getState())) return getDocument(getState());
  const choice = await dispatch(
    showMessageBox({
      type: 'warning',
      title: getText('MODAL_WINDOW___UNSAVED_CHANGES'),
      message: getText('GIT_CONTEXT_ACTIONS__UNSAVED_CHANGES_WILL_BE_LOST', {
        path: findPathInRepository(getState()) ?? '',
      }),
      buttons: { discard, cancel: getText('MODAL_WINDOW___CANCEL') },
      isDestructive: true,
    }),
  );
  return choice === 'discard' ? getDocument(getState()) : undefined;
};

/** When the file of the open model was written last; nothing where it is gone. */
const findChange: Thunk<Promise<number | undefined>> = async function findChangeAction(_dispatch, getState, { host }) {
  const { path = '' } = getState().openFile;
  return (await host.main.request('files:describe', { path }).catch(() => undefined))?.changedAt;
};

interface ShownModel extends Pick<Replacement, 'released' | 'earlier'> {
  /** How old the file was that the window shows; nothing where it shows none. */
  readonly changedAt: number | undefined;
}

/** Shows the open model as git has left its file, or closes it where there is none any more. */
const checkIsModelShouldUpdate = ({ changedAt, ...leave }: ShownModel): Thunk<Promise<void>> =>
  async function checkIsModelShouldUpdateAction(dispatch, getState) {
    const { path } = getState().openFile;
    if (path === undefined || isOpenModelInConflict(getState())) return;
    const now = await dispatch(findChange);
    if (now !== undefined && now === changedAt) return;

    const activity = getActivity(getState());
    const file = findPathInRepository(getState()) ?? path;
    const prepare = async (): Promise<Thunk | undefined> => {
      const show = now === undefined ? showNoModel : (await dispatch(prepareToShow(path)))?.show;
      return (
        show &&
        function showModelOfBranchAction(change) {
          change(show);
          change(showActivity(activity));
          if (now === undefined) change(showToast(getText('GIT_CONTEXT_ACTIONS__MODEL_CLOSED', { file })));
        }
      );
    };
    await dispatch(replaceModel({ discard, ...leave, prepare, getPath: () => path }));
  };
