import type { Chosen } from '../../common/channels/files.ts';
import { createBreather, inSlices } from '../../common/breathe.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { obfuscateModel } from '../../formats/obfuscation/obfuscate.ts';
import { chooseFileToSave } from '../frame/dialogs/files/chooseFiles.ts';
import { showProblem } from '../frame/dialogs/messageBox.ts';
import { showWritten } from '../frame/toast/toast.ts';
import { getModelExtension } from '../lifecycle/saving/modelExtension.ts';
import { saveProjectFromModel, wouldModelReplace } from '../lifecycle/saving/saveGivenModel.ts';
import { explainSavingFailure } from '../frame/dialogs/files/explainSavingFailure.ts';
import { getDocument } from '../store/document.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

export const saveObfuscatedAs: Thunk<Promise<void>> = async function saveObfuscatedAsAction(dispatch, getState) {
  // Dots at the end of the menu text are dropped for the title: `Hide...` would give `Hide`.
  const title = getText('MAIN_MENU___OBFUSCATE').replace(/\.+$/, '');
  const extension = getModelExtension(getState().options);
  const fileName = `${getText('OBFUSCATED')}.${extension}`;
  const filters = [{ name: 'JSON', extensions: [extension] }];
  const path = await dispatch(chooseFileToSave({ title, fileName, filters, category: 'models' }));
  // Without a path the choice was cancelled, and nothing is written or told.
  if (!path) return;
  try {
    const saved = await dispatch(saveObfuscated(path));
    dispatch(showWritten(getText('OBFUSCATION___SAVED', { path: saved }), saved));
  } catch (error) {
    await dispatch(showProblem(title, toPlainError(error).message));
  }
};

/** Writes a copy of the open model that can be shown to strangers. Tells where the file is. */
export const saveObfuscated = (path: string, chosen: Chosen = 'file'): Thunk<Promise<string>> =>
  async function saveObfuscatedAction(dispatch, getState) {
    // A copy must not replace the original, which couldn't be restored from it.
    const isOriginal = await dispatch(wouldModelReplace(path, [getState().openFile.path]));
    if (isOriginal) throw new Error(getText('OBFUSCATION___SAME_FILE'));

    // With other words in it, it would give no script any more.
    if (getState().mainModel.compMode) throw new Error(getText('OBFUSCATION___IS_DELTA'));
    // This is the work still to be done, not yet a document; `inSlices` carries it to its end.
    const hiding = obfuscateModel(getDocument(getState()), getTarget(getState()));
    const document = await inSlices(hiding, createBreather());
    try {
      return await dispatch(saveProjectFromModel({ document, path, chosen, name: document.model.modelName }));
    } catch (error) {
      // The path gets a line of its own in the message, and the first error stays available as the
      // cause.
      throw new Error(`${explainSavingFailure(error, path)}\n${path}`, { cause: error });
    }
  };
