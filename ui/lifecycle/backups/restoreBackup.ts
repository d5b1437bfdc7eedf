import { fromBase64 } from '../../../common/base64.ts';
import type { FileDescription } from '../../../common/channels/files.ts';
import { findModelName } from '../../../formats/modelFile/modelKinds.ts';
import type { Document } from '../../../model/document.ts';
import { formatMoment } from '../../look/formatMoment.ts';
import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { describeInTime } from '../describeInTime.ts';
import { readModel, tryToRead } from '../opening/readModel.ts';
import { areSavedAlike } from '../saving/printToSave.ts';
import { showDocument } from '../opening/showDocument.ts';
import {
  getBasePath,
  isInUse,
  listBackupFiles,
  readOriginOfBackup,
  saveBackupToTempDirectory,
  writeOriginOfBackup,
} from './backupFiles.ts';
import { discardBackup, getDiscardedFolder, removeOldBackups } from './discardedBackups.ts';

/** Offers the work of a run that ended without saving. A model that is open already is what the person wants to see. */
export const handleBackupModelOnStartup = (): Thunk<Promise<void>> =>
  async function handleBackupModelOnStartupAction(dispatch, getState, { host }) {
    await dispatch(removeOldBackups).catch(() => {});
    // In any case: instances that start later only know of those that have a name, and leave their backups alone.
    await host.main.request('instances:ownName');
    const backups = await dispatch(listFreeBackups());
    host.main.push('window:started');
    if (getState().mainModel.id !== '') return;
    const show = await dispatch(offerNewest(backups));
    // A model that was opened meanwhile stays; the backup is offered again at the next start.
    if (show && getState().mainModel.id === '') dispatch(show);
  };

/** The same for a file that is being opened: whoever goes on from there would do again what its backup has already. */
export const offerBackupOf = (path: string): Thunk<Promise<Thunk | undefined>> =>
  async function offerBackupOfAction(dispatch) {
    return dispatch(offerNewest(await dispatch(listFreeBackups(path))));
  };

/** Those that no window has: all, or only those of one file. */
const listFreeBackups = (path?: string): Thunk<Promise<readonly FileDescription[]>> =>
  async function listFreeBackupsAction(dispatch, getState, { host }) {
    const free: FileDescription[] = [];
    for (const backup of await dispatch(listBackupFiles())) {
      const { path: filePath = '', instance } = await dispatch(readOriginOfBackup(backup.path));
      const isSought = path === undefined || (await host.main.request('files:isAmong', { path, others: [filePath] }));
      const isOpen = backup.path === getState().openFile.backup?.path;
      if (isSought && !isOpen && !(await dispatch(isInUse(backup, instance)))) free.push(backup);
    }
    return free;
  };

/** What comes back shows the model of the first backup, if the person wants it. */
const offerNewest = ([backup, ...others]: readonly FileDescription[]): Thunk<Promise<Thunk | undefined>> =>
  async function offerNewestAction(dispatch, _getState, { host }) {
    if (!backup) return undefined;
    const origin = await dispatch(readOriginOfBackup(backup.path));
    const { path, changedAt, source, isAutoSaveSuspended = false } = origin;
    // While the question is open, another start offers the next one.
    const instance = await host.main.request('instances:ownName');
    await dispatch(writeOriginOfBackup(backup.path, { ...origin, instance })).catch(() => {});
    const { file } = (path !== undefined && (await dispatch(describeInTime(path)))) || {};
    const isFileNewer =
      file !== undefined && file.changedAt !== changedAt && (await dispatch(hasNews(file.path, backup.path)));
    const modelName = await dispatch(readModelName(backup));
    const waiting = [];
    for (const other of others) waiting.push((await dispatch(describeBackup(other))).replaceAll('\n', ', '));
    const choice = await dispatch(
      showMessageBox({
        type: 'info',
        title: getText('MODAL_WINDOW___UNSAVED_CHANGES'),
        message: [
          getText('MODAL_WINDOW___RESTORE_BACKUP_MODEL'),
          await dispatch(describeBackup(backup)),
          isFileNewer &&
            [
              getText('MODAL_WINDOW___RESTORE_BACKUP_OF_CHANGED_FILE'),
              getText('MODAL_WINDOW___FILE_SAVED_LAST', { moment: formatMoment(file.changedAt) }),
            ].join('\n'),
          getText('MODAL_WINDOW___RESTORE_BACKUP_KEPT', { folder: await dispatch(getDiscardedFolder()) }),
          waiting.length > 0 && [getText('MODAL_WINDOW___RESTORE_BACKUP_OTHERS'), ...waiting].join('\n'),
        ]
          .filter(Boolean)
          .join('\n\n'),
        buttons: { yes: getText('MODAL_WINDOW___YES'), cancel: getText('MODAL_WINDOW___CANCEL') },
      }),
    );
    if (choice === undefined) await dispatch(writeOriginOfBackup(backup.path, origin)).catch(() => {});
    if (choice === 'cancel') await dispatch(discardBackup(backup, modelName));
    const { document } = (choice === 'yes' && (await dispatch(readModel(backup.path)))) || {};
    if (choice === 'yes' && !document && (await dispatch(tryToRead(backup.path))).kind === 'problem') {
      // A damaged one must not hide a good one behind it.
      await dispatch(discardBackup(backup, modelName));
      return dispatch(offerNewest(others));
    }
    const saved = document && (await dispatch(readBase(backup.path)));
    return (
      document &&
      function showBackupAction(show) {
        // Saving still asks before it replaces what the file has got since.
        const ignoredChange = isFileNewer ? file.changedAt : undefined;
        const restored = { path, changedAt, source, ignoredChange, isAutoSaveSuspended, saved };
        show(showDocument({ document, file: { ...restored, backup: { path: backup.path, document } } }));
        // From now on, it is a backup of this run.
        void show(saveBackupToTempDirectory({ isSilent: true }));
      }
    );
  };

/**
 * Whether the file has anything that the backup wasn't made of. Git, too, writes a file anew when it switches to another
 * branch and back, and a full disk leaves an empty one.
 */
const hasNews = (path: string, backupPath: string): Thunk<Promise<boolean>> =>
  async function hasNewsAction(dispatch, _getState, { host }) {
    const text = await host.main.request('files:readText', { path }).catch(() => undefined);
    const file = text === undefined ? undefined : await dispatch(tryToRead({ name: path, text }));
    if (file?.kind !== 'document') return !(file?.kind === 'problem' && file.isBroken);
    const base = await dispatch(readBase(backupPath));
    return !base || !dispatch(areSavedAlike({ document: base }, file));
  };

const readBase = (backupPath: string): Thunk<Promise<Document | undefined>> =>
  async function readBaseAction(dispatch, _getState, { host }) {
    const path = getBasePath(backupPath);
    const text = await host.main.request('files:readText', { path }).catch(() => undefined);
    const base = text === undefined ? undefined : await dispatch(tryToRead({ name: path, text }));
    return base?.kind === 'document' ? base.document : undefined;
  };

const readModelName = ({ path }: FileDescription): Thunk<Promise<string>> =>
  async function readModelNameAction(_dispatch, _getState, { host }) {
    const beginning = await host.main.request('files:readBytes', { path, length: 4096 }).catch(() => '');
    return findModelName(new TextDecoder().decode(fromBase64(beginning))) ?? '';
  };

/** With its file, since a copy has the name of its original. */
const describeBackup = (backup: FileDescription): Thunk<Promise<string>> =>
  async function describeBackupAction(dispatch) {
    const name = await dispatch(readModelName(backup));
    const { path } = await dispatch(readOriginOfBackup(backup.path));
    return [
      getText('MODAL_WINDOW___RESTORE_BACKUP_DETAILS', { name, moment: formatMoment(backup.changedAt) }),
      ...(path === undefined ? [] : [getText('MODAL_WINDOW___RESTORE_BACKUP_FILE', { path })]),
    ].join('\n');
  };
