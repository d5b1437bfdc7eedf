import type { Host } from '../../host/host.ts';
import { getDocument, isSameDocument } from '../../store/document.ts';
import { isModelChanged } from '../../store/openFile.ts';
import type { WindowState } from '../../store/state.ts';
import type { WindowStore } from '../../store/store.ts';
import { saveBackupToTempDirectory } from '../backups/backupFiles.ts';
import { onceAtATime } from '../onceAtATime.ts';
import { autoSaveModel } from './autoSave.ts';

const second = 1000;

interface AutoSaveSettings {
  readonly host: Pick<Host, 'onInput'>;
  readonly store: Pick<WindowStore, 'dispatch' | 'getState' | 'subscribe'>;
}

/**
 * Saves by itself from time to time. A crash costs a minute of work at most, and never a whole import: the first backup
 * of a model, and each as long as writing it isn't felt, comes within seconds.
 */
export const startAutoSave = ({ host, store }: AutoSaveSettings): void => {
  let lastSave = performance.now();
  let lastAction = lastSave;
  let slowSession: string | undefined;
  const rememberAction = (): void => {
    lastAction = performance.now();
  };
  store.subscribe(rememberAction);
  // The store isn't told of everything during which saving would be felt: a diagram is moved and zoomed without it.
  host.onInput(rememberAction);

  const save = async () => {
    const begin = performance.now();
    const since = { sinceSave: begin - lastSave, sinceAction: begin - lastAction };
    const { session } = store.getState().openFile;
    if (isTimeToSave(since)) await store.dispatch(autoSaveModel());
    else if (session !== slowSession && isTimeForBackup(since) && mayLoseWork(store.getState())) {
      const isSafe = await store.dispatch(saveBackupToTempDirectory({ isSilent: true }));
      if (!isSafe || performance.now() - begin > mostForQuickBackup) slowSession = session;
    } else return;
    lastSave = performance.now();
  };
  setInterval(onceAtATime(save), second);
};

/** Writing a large model stops the window for a moment, so it waits until the person pauses; but not for ever. */
const isTimeToSave = ({ sinceSave, sinceAction }: Since): boolean =>
  sinceSave >= 60 * second || (sinceSave >= 20 * second && sinceAction >= 2 * second);

const isTimeForBackup = ({ sinceSave, sinceAction }: Since): boolean =>
  sinceSave >= 5 * second || sinceAction >= second;

type Since = Readonly<Record<'sinceSave' | 'sinceAction', number>>;

const mostForQuickBackup = 0.3 * second;

const mayLoseWork = (state: WindowState): boolean => {
  const { backup } = state.openFile;
  return isModelChanged(state) && !(backup && isSameDocument(backup.document, getDocument(state)));
};
