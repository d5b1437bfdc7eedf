import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { refuseForRemoteModel } from './refuseForRemoteModel.ts';
import { saveProject } from './saveModel.ts';

/** For paths that begin at the model's folder: asks to save a model that has none yet. Tells whether it has one now. */
export const ensureModelSaved = (
  reason: TextKey = 'MODAL_WINDOW___EXTERNAL_DEFINITIONS_RELATIVE_PATH_WARNING',
): Thunk<Promise<boolean>> =>
  async function ensureModelSavedAction(dispatch, getState) {
    if (getState().openFile.path !== undefined) return true;
    if (await dispatch(refuseForRemoteModel('MODAL_SOURCE_MANAGER__FEATURE_NOT_SUPPORTED'))) return false;

    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW___SAVE_MODEL'),
        message: getText(reason),
        buttons: {
          save: getText('MODAL_WINDOW___SAVE'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    return choice === 'save' && dispatch(saveProject());
  };
