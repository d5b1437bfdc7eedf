import { fromBase64 } from '../../../common/base64.ts';
import type { FileDescription } from '../../../common/channels/files.ts';
import { findModelName } from '../../../formats/modelFile/modelKinds.ts';
import { formatMoment } from '../../look/formatMoment.ts';
import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { readModel } from '../opening/readModel.ts';
import { showDocument } from '../opening/showDocument.ts';
import { listBackupFiles, readOriginOfBackup, removeBackupFile } from './backupFiles.ts';

/**
 * Offers the work of a run that ended without saving. While another instance runs, the backup may be its own; and a
 * model that is open already is what the person wants to see.
 */
export const handleBackupModelOnStartup = (): Thunk<Promise<void>> =>
  async function handleBackupModelOnStartupAction(dispatch, getState, { host }) {
    // Asked in any case: instances that start later only know of those that have asked, and leave their backups alone.
    const isAnotherRunning = await host.main.request('instances:isAnotherRunning');
    // A backup that this very run wrote is from a page that crashed, or from one that is still at work.
    const isOpenTwice = await host.main.request('window:isOpenTwice');
    const [backup, ...others] = (await dispatch(listBackupFiles())).filter(({ writer }) =>
      writer ? !isOpenTwice : !isAnotherRunning,
    );
    const details = backup && (await dispatch(describeBackup(backup)));
    const waiting = others.map(({ path }) => path).join('\n');
    const more = waiting && `\n\n${getText('MODAL_WINDOW___RESTORE_BACKUP_OTHERS')}\n${waiting}`;
    host.main.push('window:started');
    if (!backup || getState().mainModel.id !== '') return;

    const choice = await dispatch(
      showMessageBox({
        type: 'info',
        title: getText('MODAL_WINDOW___UNSAVED_CHANGES'),
        message: `${getText('MODAL_WINDOW___RESTORE_BACKUP_MODEL')}\n\n${details}${more}`,
        buttons: { yes: getText('MODAL_WINDOW___YES'), cancel: getText('MODAL_WINDOW___CANCEL') },
      }),
    );
    if (choice === 'cancel') await dispatch(removeBackupFile(backup.path));
    if (choice !== 'yes') return;

    const { document } = (await dispatch(readModel(backup.path))) ?? {};
    const origin = await dispatch(readOriginOfBackup(backup.path));
    // A model that was opened meanwhile stays; the backup is offered again at the next start.
    if (!document || getState().mainModel.id !== '') return;
    // No file holds it yet, so it counts as changed, and saving asks where to.
    dispatch(showDocument({ document, file: { ...origin, backup: { path: backup.path, document } } }));
  };

const describeBackup = ({ path, changedAt }: FileDescription): Thunk<Promise<string>> =>
  async function describeBackupAction(_dispatch, _getState, { host }) {
    const beginning = await host.main.request('files:readBytes', { path, length: 4096 }).catch(() => '');
    const name = findModelName(new TextDecoder().decode(fromBase64(beginning))) ?? '';
    return getText('MODAL_WINDOW___RESTORE_BACKUP_DETAILS', { name, moment: formatMoment(changedAt) });
  };
