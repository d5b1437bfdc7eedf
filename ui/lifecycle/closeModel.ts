import { succeeds } from '../../common/succeeds.ts';
import { withTimeLimit } from '../../common/withTimeLimit.ts';
import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { emptyLayout } from '../../model/layout.ts';
import { noModel } from '../store/mainModel.ts';
import type { Thunk } from '../store/store.ts';
import type { UnsavedWork } from './hooks.ts';
import { dropKeptWork } from './backups/keptWork.ts';
import { findOutsideChange } from './outsideChanges.ts';
import { showDocument } from './opening/showDocument.ts';
import { askToDropWork, replaceModel } from './replaceModel.ts';

export const showNoModel = showDocument({ document: { model: noModel, layout: emptyLayout } });

export const closeProject = (): Thunk<Promise<boolean>> =>
  replaceModel({
    discard: getText('MODAL_WINDOW___CLOSE_WITHOUT_SAVING'),
    prepare: async () => showNoModel,
  });

/** Ends the application, unless the person wants to stay with their model. */
export const closeWindow = (): Thunk<Promise<void>> =>
  async function closeWindowAction(dispatch, _getState, { host }) {
    if (!(await dispatch(leaveWindow))) return;

    host.holdClosing(false);
    // The window that asked is gone before the answer comes.
    await host.main.request('window:close').catch(() => {});
  };

/** Lets go of all that would be lost with the window. Returns false if the person wants to stay. */
export const leaveWindow: Thunk<Promise<boolean>> = async function leaveWindowAction(dispatch) {
  // Another program may have removed the file just now. A disk that doesn't answer holds nobody up.
  await succeeds(withTimeLimit(dispatch(findOutsideChange), 1000));
  if (!(await dispatch(askToDropWork('window'))) || !(await dispatch(closeProject()))) return false;

  await dispatch(dropKeptWork).catch(() => {});
  return true;
};

/** A long description, or a page of options, that was typed into a dialog which is still open. */
export const unappliedChanges: UnsavedWork = {
  goesWith: 'window',
  mayBeThere: ({ dialogs }) => dialogs.some(({ isChanged }) => isChanged),
  mayClose: async function mayCloseDialogsAction(dispatch) {
    const answer = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW___UNSAVED_CHANGES'),
        message: getText('PROPERTIES_PANE___TEXT_NOT_APPLIED'),
        buttons: {
          discard: getText('MODAL_WINDOW___DISCARD_CHANGES'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
        isDestructive: true,
      }),
    );
    return answer === 'discard';
  },
};
