import type {} from '../../common/channels/windows.ts';
import type { Host } from '../host/host.ts';
import { followSettings } from '../store/keptSettings.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk, WindowStore } from '../store/store.ts';
import { handleBackupModelOnStartup } from './backups/restoreBackup.ts';
import { closeWindow } from './closeModel.ts';
import { onceAtATime } from './onceAtATime.ts';
import { isModelChanged } from '../store/openFile.ts';
import { openProject } from './opening/openModel.ts';
import { restoreRecent, takeOverRecentFiles } from './recent/recentFiles.ts';
import { offerToReload } from './reloadChangedFile.ts';
import { startAutoSave } from './saving/startAutoSave.ts';
import { getWindowTitle } from './windowTitle.ts';

/**
 * Looks after the model of the window that a person works in: its title, its backups, and that nobody closes it
 * unsaved. Windows that only draw, or run a command, don't need it.
 */
export const startLifecycle = ({ host, store }: { readonly host: Host; readonly store: WindowStore }): void => {
  const { dispatch, getState, subscribe } = store;
  dispatch(restoreRecent(host.start.settings));
  dispatch(takeOverRecentFiles(host.start.settings));
  followSettings(host.main, (settings) => dispatch(restoreRecent(settings)));

  const follow = <Value>(select: (state: WindowState) => Value, show: (value: Value) => void) => {
    let shown = select(getState());
    show(shown);
    subscribe(() => {
      const value = select(getState());
      if (value !== shown) show((shown = value));
    });
  };
  follow(getWindowTitle, host.setTitle);
  follow(isModelChanged, host.holdClosing);
  host.main.listen(
    'window:closeAttempted',
    onceAtATime(() => dispatch(closeWindow())),
  );

  const offerChangedFile = onceAtATime(() => dispatch(offerToReload));
  host.onActivation((isActive) => isActive && offerChangedFile());
  startAutoSave({ host, store });
  void dispatch(openFirstModel);
};

/** The model that the application was started with, or else the work of a run that ended without saving. */
const openFirstModel: Thunk<Promise<void>> = async function openFirstModelAction(dispatch, _getState, { host }) {
  const { modelToOpen } = host.start;
  if (modelToOpen !== undefined) await dispatch(openProject({ path: modelToOpen }));
  await dispatch(handleBackupModelOnStartup());
};
