import { getText } from '../../config/texts/getText.ts';
import { hasConflictMarkers } from '../../formats/modelFile/parseModelFile.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';
import { outsideChangeIgnored } from '../store/openFile.ts';
import { openProject } from './opening/openModel.ts';
import { findOutsideChange } from './outsideChanges.ts';

/** Tells of changes that came into the open model's file from elsewhere, and shows them if the person wants to. */
export const offerToReload: Thunk<Promise<void>> = async function offerToReloadAction(dispatch, getState, { host }) {
  // Whoever answers another question is not to be asked two at once.
  if (getState().dialogs.length > 0) return;
  const changedAt = await dispatch(findOutsideChange);
  const { path, session, ignoredChange } = getState().openFile;
  if (changedAt === undefined || changedAt === ignoredChange || path === undefined) return;

  const text = await host.main.request('files:readText', { path }).catch(() => '');
  if (getState().openFile.session !== session || getState().dialogs.length > 0) return;
  // A merge elsewhere has stopped at it. There is nothing to show before that is solved, and then it changes again.
  if (hasConflictMarkers(text)) {
    dispatch(outsideChangeIgnored(changedAt));
    await dispatch(tellConflicts);
    return;
  }

  const choice = await dispatch(
    showMessageBox({
      type: 'warning',
      title: getText(undefined, 'WELCOME_PAGE___OPEN_MODEL'),
      message: getText(undefined, 'MODAL_WINDOW___UPDATE_FILE'),
      buttons: { yes: getText(undefined, 'MODAL_WINDOW___YES'), no: getText(undefined, 'MODAL_WINDOW___NO') },
    }),
  );
  if (getState().openFile.session !== session) return;
  if (choice === 'yes') await dispatch(openProject({ path }));
  if (choice === 'no') dispatch(outsideChangeIgnored(changedAt));
};

const tellConflicts = showMessageBox({
  type: 'warning',
  title: getText(undefined, 'MODAL_WINDOW___GIT_CONFLICTS_MARKERS_DETECTED_TITLE'),
  message: getText(undefined, 'MODAL_WINDOW___OPEN_FILE_IN_CONFLICT'),
  buttons: { close: getText(undefined, 'MODAL_WINDOW___CLOSE') },
});
