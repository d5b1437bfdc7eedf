import { getText } from '../../config/texts/getText.ts';
import { hasConflictMarkers } from '../../formats/modelFile/parseModelFile.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { listEntries } from '../frame/hook.ts';
import type { Thunk } from '../store/store.ts';
import { outsideChangeIgnored } from '../store/openFile.ts';
import { conflictSolving } from './hooks.ts';
import { openProject } from './opening/openModel.ts';
import { findOutsideChange } from './outsideChanges.ts';

/** Tells of changes that came into the open model's file from elsewhere, and shows them if the person wants to. */
export const offerToReload: Thunk<Promise<void>> = async function offerToReloadAction(dispatch, getState, { host }) {
  // Whoever answers another question is not to be asked two at once.
  if (getState().dialogs.length > 0) return;
  const changedAt = await dispatch(findOutsideChange);
  const { path, session, ignoredChange } = getState().openFile;
  if (changedAt === undefined || changedAt === ignoredChange || path === undefined) return;

  const isInConflict = async () =>
    hasConflictMarkers(await host.main.request('files:readText', { path }).catch(() => ''));
  const isStopped = await isInConflict();
  if (getState().openFile.session !== session || getState().dialogs.length > 0) return;
  // A merge elsewhere has stopped at it. There is nothing to show before that is solved, and then it changes again.
  if (isStopped) {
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
  if (choice === 'no') dispatch(outsideChangeIgnored(changedAt));
  if (choice !== 'yes') return;
  // It may have stopped while the question stood.
  if (await isInConflict()) await dispatch(offerToReload);
  else await dispatch(openProject({ path }));
};

const tellConflicts: Thunk<Promise<void>> = async function tellConflictsAction(dispatch, getState) {
  const [solve] = listEntries(conflictSolving).flatMap((find) => find(getState()) ?? []);
  const close = { close: getText(undefined, 'MODAL_WINDOW___CLOSE') };
  const buttons: Readonly<Record<string, string>> = solve
    ? { solve: getText(undefined, 'GIT_CONTEXT_MENU___SOLVE_CONFLICTS'), ...close }
    : close;
  const choice = await dispatch(
    showMessageBox({
      type: 'warning',
      title: getText(undefined, 'MODAL_WINDOW___GIT_CONFLICTS_MARKERS_DETECTED_TITLE'),
      message: getText(undefined, 'MODAL_WINDOW___OPEN_FILE_IN_CONFLICT'),
      buttons,
    }),
  );
  if (choice === 'solve' && solve) dispatch(solve);
};
