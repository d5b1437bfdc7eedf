import type {} from '../../common/channels/settings.ts';
import type {} from '../../common/channels/windows.ts';
import type { Host } from '../host/host.ts';
import type { WindowStore } from '../store/store.ts';
import { handleBackupModelOnStartup } from './backups/restoreBackup.ts';
import { closeWindow } from './closeModel.ts';
import { isModelChanged } from './openFile.ts';
import { restoreRecentFiles } from './recent/recentFiles.ts';
import { autoSaveModel } from './saving/autoSave.ts';
import { restoreSavingOptions } from './saving/savingOptions.ts';
import { getWindowTitle } from './windowTitle.ts';

/** How much work a crash may cost at most. */
const savingInterval = 30_000;

/** Watches over the model of a window that a person works in: its title, its backups, and that it isn't closed unsaved. */
export const startLifecycle = ({ host, store }: { readonly host: Host; readonly store: WindowStore }): void => {
  const { dispatch, getState, subscribe } = store;
  dispatch(restoreSavingOptions);
  dispatch(restoreRecentFiles(host.start.settings['recentFiles']));
  host.main.listen('settings:changed', ({ key, value }) => {
    if (key === 'recentFiles') dispatch(restoreRecentFiles(value));
  });

  const showState = () => {
    host.setTitle(getWindowTitle(getState()));
    host.holdClosing(isModelChanged(getState()));
  };
  subscribe(showState);
  showState();
  host.main.listen('window:closeAttempted', onceAtATime(() => dispatch(closeWindow())));

  setInterval(onceAtATime(() => dispatch(autoSaveModel())), savingInterval);
  void dispatch(handleBackupModelOnStartup());
};

/** While the last run still waits, for a slow disk or for an answer, another one would only repeat it. */
const onceAtATime = (task: () => Promise<void>): (() => void) => {
  let isRunning = false;
  return () => {
    if (isRunning) return;
    isRunning = true;
    void task().finally(() => {
      isRunning = false;
    });
  };
};
