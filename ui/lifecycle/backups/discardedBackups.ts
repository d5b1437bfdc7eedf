import type { FileDescription } from '../../../common/channels/files.ts';
import { cleanFileName } from '../../../common/fileName.ts';
import { joinPath } from '../../frame/dialogs/files/paths.ts';
import type { Thunk } from '../../store/store.ts';
import { getBackupFolder, removeBackupFile } from './backupFiles.ts';

// People take "Cancel" for "not now". So a backup that they give up can still be opened for a month, like any model.

/** In milliseconds. */
const month = 30 * 24 * 60 * 60 * 1000;

export const getDiscardedFolder = (): Thunk<Promise<string>> =>
  async function getDiscardedFolderAction(dispatch, _getState, { host }) {
    return joinPath(await dispatch(getBackupFolder()), 'discarded', host.start.pathSeparator);
  };

/** The name of its file tells the model and the time. */
export const discardBackup = ({ path, changedAt }: FileDescription, modelName: string): Thunk<Promise<void>> =>
  async function discardBackupAction(dispatch, _getState, { host }) {
    const folder = await dispatch(getDiscardedFolder());
    const [moment = ''] = new Date(changedAt).toISOString().split('.');
    const name = `${cleanFileName(modelName)} ${moment.replace('T', ' ').replaceAll(':', '.')}`;
    await host.main.request('files:createFolder', { path: folder, isPrivate: true });
    const place = (ending: string): string => joinPath(folder, `${name}${ending}.json`, host.start.pathSeparator);
    let kept = place('');
    // Two windows may have written theirs within the same second.
    for (let count = 2; await host.main.request('files:describe', { path: kept }); count++) kept = place(` (${count})`);
    await host.main.request('files:join', { path: kept, pieces: [path], chosen: 'file' });
    await dispatch(removeBackupFile(path));
  };

export const removeOldBackups: Thunk<Promise<void>> = async function removeOldBackupsAction(
  dispatch,
  _getState,
  { host },
) {
  const folder = await dispatch(getDiscardedFolder());
  const files = await host.main.request('files:listFolder', { path: folder }).catch(() => []);
  for (const { path, changedAt } of files)
    if (Date.now() - changedAt > month) await host.main.request('files:remove', { path });
};
