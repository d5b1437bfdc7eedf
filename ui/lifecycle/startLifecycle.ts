import type {} from '../../common/channels/windows.ts';
import { withTimeLimit } from '../../common/withTimeLimit.ts';
import { getText } from '../../config/texts/getText.ts';
import { showProblem } from '../frame/dialogs/messageBox.ts';
import { listEntries } from '../frame/hook.ts';
import type { Host } from '../host/host.ts';
import { watchSettings } from '../store/savedSettings.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk, WindowStore } from '../store/store.ts';
import { saveBackupToTempDirectory } from './backups/backupFiles.ts';
import { isWorkKept, keepWork, showLeftTexts } from './backups/keptWork.ts';
import { handleBackupModelOnStartup } from './backups/restoreBackup.ts';
import { closeWindow } from './closeModel.ts';
import { modelSources, unsavedWork, windowStarted } from './hooks.ts';
import { onceAtATime } from './onceAtATime.ts';
import { isModelChanged } from '../store/openFile.ts';
import { createNewProject } from './newModel/newModel.ts';
import { openProject } from './opening/openModel.ts';
import { restoreRecent, migrateRecentFiles } from './recent/recentFiles.ts';
import { noteLink } from './outsideChanges.ts';
import { offerToReload } from './reloadChangedFile.ts';
import { startAutoSave } from './saving/startAutoSave.ts';
import { keepUiSettings } from './uiSettings/keepUiSettings.ts';
import { getWindowTitle } from './windowTitle.ts';

/**
 * Looks after the model of the window that a person works in: its title, its backups, and that nobody closes it
 * unsaved. Windows that only draw, or run a command, don't need it.
 */
export const startLifecycle = ({ host, store }: { readonly host: Host; readonly store: WindowStore }): void => {
  const { dispatch, getState, subscribe } = store;
  dispatch(restoreRecent(host.start.settings));
  dispatch(migrateRecentFiles(host.start.settings));
  watchSettings(host.main, (settings) => dispatch(restoreRecent(settings)));

  const watch = <Value>(select: (state: WindowState) => Value, show: (value: Value) => void): (() => void) => {
    let shown = select(getState());
    show(shown);
    const update = () => {
      const value = select(getState());
      if (value !== shown) show((shown = value));
    };
    subscribe(update);
    return update;
  };
  watch(getWindowTitle, host.setTitle);
  const isShownAnew = keepUiSettings({ store, onKept: () => updateHold() });
  watch(
    ({ openFile: { session, path, saveCount } }) => [session, path, saveCount].join(),
    () => void dispatch(noteLink).catch(() => {}),
  );
  const hasUnsavedWork = (state: WindowState) => listEntries(unsavedWork).some(({ mayBeThere }) => mayBeThere(state));
  // Whether the file is still there is only known when somebody looks, and what was kept has to be removed.
  const mustFinish = (state: WindowState) =>
    host.isOwnWindow === true && (state.openFile.path !== undefined || isWorkKept(state));
  const mayLoseWork = (state: WindowState) =>
    mustFinish(state) || isModelChanged(state) || isShownAnew(state) || hasUnsavedWork(state);
  const updateHold = watch(mayLoseWork, host.holdClosing);
  host.main.listen(
    'window:closeAttempted',
    onceAtATime(() => dispatch(closeWindow())),
  );
  const writeBackup = async (): Promise<boolean> => {
    await host.endTyping?.();
    await dispatch(keepWork).catch(() => {});
    const isBackedUp = await dispatch(saveBackupToTempDirectory({ isSilent: true }));
    // What isn't in the model yet could only be shown again, not continued: the person is asked about it.
    return isBackedUp && !hasUnsavedWork(getState());
  };
  // The main process waits for eight seconds, and then takes a window that says nothing for a dead one.
  host.main.answer('window:writeBackup', () => withTimeLimit(writeBackup(), 7000).catch(() => false));
  host.main.onClose(async () => {
    await host.beginUnasked?.();
    await dispatch(showApplicationEnded);
  });

  const offerChangedFile = onceAtATime(async () => {
    await host.beginUnasked?.();
    await dispatch(offerToReload);
  });
  // A shutdown may end the browser before it can be asked for a backup. But the person leaves the window first, so the
  // backup is written then.
  host.onActivation((isActive) => {
    void (isActive ? offerChangedFile() : dispatch(saveBackupToTempDirectory()));
  });
  startAutoSave({ host, store });
  // A full disk is reported by the next backup.
  const keep = onceAtATime(() => dispatch(keepWork).catch(() => {}));
  setInterval(keep, 3000);
  // What was typed before a save is in the file now. A tab may be closed right after it.
  watch(({ openFile }) => openFile.saveCount, keep);
  void dispatch(openFirstModel);
};

/** In a browser of the person's own, the page outlives the application. */
const showApplicationEnded = showProblem(
  getText('MODAL_WINDOW___APPLICATION_ENDED_TITLE'),
  getText('MODAL_WINDOW___APPLICATION_ENDED'),
);

/** The model that the application was started with, or else the work of a run that ended without saving. */
const openFirstModel: Thunk<Promise<void>> = async function openFirstModelAction(dispatch, _getState, { host }) {
  const { modelToOpen, linkToOpen, updateReferences, isReadOnly, startsNewModel, isHidden } = host.start;
  if (modelToOpen !== undefined) await dispatch(openProject({ path: modelToOpen, updateReferences, isReadOnly }));
  const [sources] = listEntries(modelSources);
  if (linkToOpen !== undefined && sources) await dispatch(sources.openLink(linkToOpen));
  await dispatch(handleBackupModelOnStartup());
  await dispatch(showLeftTexts);
  if (startsNewModel) await dispatch(createNewProject());
  if (!isHidden) for (const entry of listEntries(windowStarted)) await dispatch(entry);
};
