import type { FileDescription } from '../../../common/channels/files.ts';
import type { ModelSourceMeta } from '../../../common/git/modelSource.ts';
import type {} from '../../../common/channels/instances.ts';
import type {} from '../../../common/channels/log.ts';
import { toPlainError } from '../../../common/messages/plainError.ts';
import { explainSystemErrors } from '../../../common/systemErrors.ts';
import { withTimeLimit } from '../../../common/withTimeLimit.ts';
import { getText } from '../../../config/texts/getText.ts';
import { closeButton, showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { joinPath } from '../../frame/dialogs/files/paths.ts';
import { getDocument, isSameDocument } from '../../store/document.ts';
import type { Host } from '../../host/host.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { printModelInChunks, printModelAhead } from '../../../formats/modelFile/writeModelFile.ts';
import { backupChanged, backupMissed, isModelChanged, type OpenFileState } from '../../store/openFile.ts';
import { isAutoSaveOn } from '../../store/options.ts';
import { printToSave } from '../saving/printToSave.ts';

/**
 * Writes the open model to where the next start looks for it, unless it is there already or has no changes. Where that
 * isn't possible, the person is told once, and the next time tries again. Tells whether a shutdown would lose nothing.
 */
export const saveBackupToTempDirectory = ({ isSilent = false } = {}): Thunk<Promise<boolean>> =>
  async function saveBackupToTempDirectoryAction(dispatch, getState, { host }) {
    // One after the other: each takes the place of the one before.
    const writing = (lastWrites.get(host) ?? Promise.resolve()).then(() => dispatch(writeBackup()));
    lastWrites.set(
      host,
      writing.catch(() => {}),
    );
    try {
      await withTimeLimit(writing, patience, getText('MODAL_WINDOW___ERROR_DISK_SILENT'));
      return true;
    } catch (error) {
      const plain = toPlainError(error);
      host.main.push('log:write', { kind: 'warn', title: 'Writing a backup', data: plain });
      // After a minute without a backup, nobody's next one can be waited for.
      const mustTell = !isSilent || plain.code === 'ETIMEDOUT';
      if (mustTell && !getState().openFile.isBackupMissed) {
        dispatch(backupMissed());
        void dispatch(showMissedBackup(explainSystemErrors(plain.message)));
      }
      return false;
    }
  };

const lastWrites = new WeakMap<Host, Promise<void>>();

/** In milliseconds. */
const patience = 60_000;

const showMissedBackup = (reason: string): Thunk<Promise<void>> =>
  async function showMissedBackupAction(dispatch, _getState, { host }) {
    await host.beginUnasked?.();
    await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW___NO_BACKUP_TITLE'),
        message: getText('MODAL_WINDOW___NO_BACKUP', { reason }),
        buttons: closeButton,
      }),
    );
  };

/**
 * Never asks the disk of the model itself: that may be a server which doesn't answer, and the next backup would wait, too.
 */
const writeBackup = (): Thunk<Promise<void>> =>
  async function writeBackupAction(dispatch, getState, { host }) {
    // All may be undone since the last backup.
    if (!isModelChanged(getState())) return dispatch(removeBackup());
    await printModelAhead(getState().mainModel, getTarget(getState()));

    const folder = await dispatch(getBackupFolder());
    const instance = await host.main.request('instances:ownName');
    const { openFile } = getState();
    const { session, saveCount = 0, backup, fileId, path: filePath, changedAt, source } = openFile;
    const document = getDocument(getState());
    // A backup and the state of the file that it continues must never be mixed with those of another save.
    const path = joinPath(folder, `${session}-${saveCount}.json`, host.start.pathSeparator);
    if (backup?.path === path && isSameDocument(backup.document, document)) return;

    // With the id of its own file, a copy stays another model than its original when it is restored.
    const backedUp = { document, target: getTarget(getState()), applicationVersion: host.start.version, fileId };
    const text = printModelInChunks(backedUp);
    await host.main.request('files:createFolder', { path: folder, isPrivate: true });
    const isAutoSaveSuspended = !isAutoSaveOn(getState());
    await dispatch(writeOriginOfBackup(path, { path: filePath, changedAt, source, isAutoSaveSuspended, instance }));
    // Before the backup: without it, a merge can't tell what somebody else has changed in the file since.
    if (filePath !== undefined && backup?.path !== path) await dispatch(keepBase(path, openFile));
    await host.main.request('files:writeText', { path, text, isPrivate: true, chosen: 'file' });

    // The model was saved or given up while the backup was written: nobody must be asked about it at the next start.
    const isStillNeeded = getState().openFile.session === session && isModelChanged(getState());
    if (!isStillNeeded) return dispatch(removeBackupFile(path));
    dispatch(backupChanged({ path, document }));
    if (backup && backup.path !== path) await dispatch(removeBackupFile(backup.path));
  };

/**
 * Puts what the open model was made of beside its backup: should others change the file, that tells who has changed
 * what.
 */
const keepBase = (backupPath: string, { saved, fileId }: OpenFileState): Thunk<Promise<void>> =>
  async function keepBaseAction(dispatch, _getState, { host }) {
    if (!saved) return;
    const text = dispatch(printToSave({ document: saved, fileId }));
    await host.main.request('files:writeText', {
      path: getBasePath(backupPath),
      text,
      isPrivate: true,
      chosen: 'file',
    });
  };

/** Removes the backup of a model that is saved, unchanged, or given up by the person. */
export const removeBackup = (): Thunk<Promise<void>> =>
  async function removeBackupAction(dispatch, getState) {
    const { backup } = getState().openFile;
    if (!backup) return;

    dispatch(backupChanged(undefined));
    await dispatch(removeBackupFile(backup.path));
  };

export const removeBackupFile = (path: string): Thunk<Promise<void>> =>
  async function removeBackupFileAction(_dispatch, _getState, { host }) {
    for (const each of [path, getOriginPath(path), getBasePath(path)]) {
      await host.main.request('files:remove', { path: each });
    }
  };

/** What the backup continues, and which instance has it. A model file has no words for that, so it lies beside it. */
interface BackupOrigin extends Pick<OpenFileState, 'path' | 'changedAt' | 'source' | 'isAutoSaveSuspended'> {
  readonly instance?: string;
}

const getOriginPath = (path: string): string => path.replace(/json$/, 'source');

export const getBasePath = (path: string): string => path.replace(/json$/, 'base');

export const readOriginOfBackup = (path: string): Thunk<Promise<BackupOrigin>> =>
  async function readOriginOfBackupAction(_dispatch, _getState, { host }) {
    const text = await host.main.request('files:readText', { path: getOriginPath(path) }).catch(() => '{}');
    const origin = JSON.parse(text) as BackupOrigin | ModelSourceMeta | { readonly formerPath: string };
    // Earlier versions wrote only the one or the other.
    if ('formerPath' in origin) return { path: origin.formerPath };
    return 'type' in origin ? { source: origin } : origin;
  };

export const writeOriginOfBackup = (path: string, origin: BackupOrigin): Thunk<Promise<void>> =>
  async function writeOriginOfBackupAction(_dispatch, _getState, { host }) {
    const text = JSON.stringify(origin);
    await host.main.request('files:writeText', { path: getOriginPath(path), text, isPrivate: true, chosen: 'file' });
  };

/** The newest first. */
export const listBackupFiles = (ending = 'json'): Thunk<Promise<readonly FileDescription[]>> =>
  async function listBackupFilesAction(dispatch, _getState, { host }) {
    const folder = await dispatch(getBackupFolder());
    if (!(await host.main.request('files:describe', { path: folder }))) return [];

    const files = await host.main.request('files:listFolder', { path: folder });
    const backups = files.filter(({ name, isFolder }) => !isFolder && name.endsWith(`.${ending}`));
    return backups.toSorted((left, right) => right.changedAt - left.changedAt);
  };

/**
 * Whether the window that wrote a backup may still be at work. One that this very run wrote may be from a page that
 * crashed. Earlier versions didn't say which instance they were.
 */
export const isInUse = ({ writer }: FileDescription, instance?: string): Thunk<Promise<boolean>> =>
  async function isInUseAction(_dispatch, _getState, { host }) {
    if (writer === 'thisWindow') return true;
    if (writer) return host.main.request('window:isOpenTwice');
    return instance === undefined
      ? host.main.request('instances:isAnotherRunning')
      : host.main.request('instances:isRunning', { name: instance });
  };

export const getBackupFolder = (): Thunk<Promise<string>> =>
  async function getBackupFolderAction(_dispatch, _getState, { host }) {
    return joinPath(await host.main.request('instances:ownFolder'), 'backups', host.start.pathSeparator);
  };
