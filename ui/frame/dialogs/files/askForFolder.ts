/*
 * Prompts for a name, has the folder created and reports a problem in a message box, so that the
 * caller only has to tell a path from undefined.
 */
import { getText } from '../../../../config/texts/getText.ts';
import type { Thunk } from '../../../store/store.ts';
import { showMessageBox } from '../messageBox.ts';
import { askForText } from '../textPrompt.ts';
import { createFolder } from './folderRequests.ts';

/** Asks for the name of a new folder and creates it. Its path comes back, unless there is none. */
export const askForFolder = (folder: string): Thunk<Promise<string | undefined>> =>
  async function askForFolderAction(dispatch) {
    const title = getText('FILE_DIALOG___NEW_FOLDER');
    const name = await dispatch(
      askForText({
        title,
        label: getText('FILE_DIALOG___FOLDER_NAME'),
        action: getText('MODAL_WINDOW___CREATE'),
      }),
    );
    // An empty name ends here like a missing one, before any request is made.
    if (!name) return undefined;

    const outcome = await dispatch(createFolder({ folder, name }));
    if (outcome.kind === 'folder') return outcome.path;
    if (outcome.kind === 'problem') {
      const close = getText('MODAL_WINDOW___CLOSE');
      // Awaited, so the caller gets its undefined only after the box has been answered.
      await dispatch(showMessageBox({ type: 'error', title, message: outcome.message, buttons: { close } }));
    }
    return undefined;
  };
