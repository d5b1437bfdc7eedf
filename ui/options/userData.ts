/*
 * Saves a person's options to a locked backup file and brings them back. Both actions first
 * collect a path and a password in the window, then leave the file to the main process, and end
 * with a toast or a problem box. Leaving any of the questions unanswered ends the action without a
 * message.
 */
import type {} from '../../common/channels/userData.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { chooseFileToOpen, chooseFileToSave } from '../frame/dialogs/files/chooseFiles.ts';
import { showMessageBox, showProblem } from '../frame/dialogs/messageBox.ts';
import { askForText } from '../frame/dialogs/textPrompt.ts';
import { showToast } from '../frame/toast/toast.ts';
import { readOptions } from '../store/options.ts';
import type { Thunk } from '../store/store.ts';
import { applyOptions } from './applyOptions.ts';
import { createDraft, getOptionGroups, type OptionsDraft } from './draft.ts';

/**
 * Saving and opening share this filter, so the open dialog offers the files that a backup has
 * written.
 */
const filters = [{ name: 'Backup', extensions: ['qzvbackup'] }];

/** The file holds the passwords of connections, so it is locked with one that the person chooses. */
export const backUpUserData = (draft: OptionsDraft): Thunk<Promise<void>> =>
  async function backUpUserDataAction(dispatch, _getState, { host }) {
    const title = getText('MODAL_WINDOW___OPTIONS_GENERAL_BACKUP');
    const path = await dispatch(chooseFileToSave({ title, action: title, filters, fileName: 'user-data' }));
    const label = getText('OPTIONS___NEW_BACKUP_PASSWORD');
    // Without a path the password isn't asked for, and an empty password counts as cancelling.
    const password = path && (await dispatch(askForText({ title, label, action: title, isSecret: true })));
    if (!path || !password) return;
    try {
      // Taken from the draft, so edits that aren't applied yet go into the backup, too.
      const preferences = { options: { ...getOptionGroups(draft) }, appearance: draft.appearance };
      await host.main.request('userData:backUp', { path, password, preferences });
      dispatch(showToast(getText('MODAL_WINDOW___OPTIONS_BACKUP_SUCCESSFULLY')));
    } catch (error) {
      await dispatch(showProblem(getText('MODAL_WINDOW___OPTIONS_BACKUP_ERROR'), toPlainError(error).message));
    }
  };

/** Restored options hold at once. Returns whether anything was restored. */
export const restoreUserData: Thunk<Promise<boolean>> = async function restoreUserDataAction(
  dispatch,
  getState,
  { host },
) {
  const title = getText('MODAL_WINDOW___OPTIONS_GENERAL_RESTORE');
  const message = getText('MODAL_WINDOW___OPTIONS_RESTIRE_QUESTION');
  const buttons = { restore: title, cancel: getText('MODAL_WINDOW___CANCEL') };
  // Any answer but restore, such as closing the box, leaves everything as it is.
  if ((await dispatch(showMessageBox({ type: 'warning', title, message, buttons }))) !== 'restore') return false;

  const path = await dispatch(chooseFileToOpen({ title, action: title, filters }));
  const label = getText('OPTIONS___BACKUP_PASSWORD');
  const password = path && (await dispatch(askForText({ title, label, action: title, isSecret: true })));
  if (!path || !password) return false;
  try {
    const restored = await host.main.request('userData:restore', { path, password });
    // Thrown inside the try, so a refused file ends in the same problem box as a failed request.
    if (!restored) throw new Error(getText('OPTIONS___WRONG_BACKUP'));

    // The merge goes one level deep: a group in the backup replaces the present one whole, and a
    // group that it lacks stays. With present groups A1 and B1 and a backup of A2, readOptions
    // gets A2 and B1.
    const draft = createDraft({ ...getState(), options: readOptions({ ...getState().options, ...restored.options }) });
    await dispatch(applyOptions({ ...draft, appearance: restored.appearance }));
    dispatch(showToast(getText('MODAL_WINDOW___OPTIONS_RESTORE_SUCCESSFULLY')));
    return true;
  } catch (error) {
    await dispatch(showProblem(getText('MODAL_WINDOW___OPTIONS_RESTORE_ERROR'), toPlainError(error).message));
    return false;
  }
};
