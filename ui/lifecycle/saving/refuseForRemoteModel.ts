import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { closeButton, showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';

/**
 * For operations that need the files beside a model. Those of this computer aren't beside one that lives elsewhere, and
 * none of them is to get into it. Returns whether the open model is such a one, and then tells the person.
 */
export const refuseForRemoteModel = (reason: TextKey): Thunk<Promise<boolean>> =>
  async function refuseForRemoteModelAction(dispatch, getState) {
    const { openFile, mainModel } = getState();
    if (!openFile.source) return false;
    await dispatch(
      showMessageBox({
        title: mainModel.modelName,
        message: getText(reason),
        buttons: closeButton,
      }),
    );
    return true;
  };
