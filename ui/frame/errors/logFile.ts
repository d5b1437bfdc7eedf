/*
 * Leads the person to the logs through requests to the host: one log is located and opened, or the
 * logs are packed into a zip file at a path chosen beforehand.
 */
import type { EngineeringLogName } from '../../../common/channels/log.ts';
import { toPlainError } from '../../../common/messages/plainError.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Thunk } from '../../store/store.ts';
import { chooseFileToSave } from '../dialogs/files/chooseFiles.ts';
import { openPath } from '../openPath.ts';
import { showProblem } from '../dialogs/messageBox.ts';
import { showWritten } from '../toast/toast.ts';

/** The general log where no other is named. */
export const openLog = (log?: EngineeringLogName): Thunk<Promise<void>> =>
  async function openLogAction(dispatch, _getState, { host }) {
    // A failure to locate the log rejects the returned promise, whereas downloadLogs shows its
    // failures in a box.
    await dispatch(openPath(await host.main.request('log:locate', { log })));
  };

/** All logs in one file, to be sent to a developer who looks for a fault. */
export const downloadLogs: Thunk<Promise<void>> = async function downloadLogsAction(dispatch, _getState, { host }) {
  const title = getText('MAIN_MENU___DOWNLOAD_APPLICATION_LOGS');
  const filters = [{ name: 'Zip', extensions: ['zip'] }];
  const path = await dispatch(chooseFileToSave({ title, fileName: 'QuorvelanLogs.zip', filters }));
  // Without a path nothing is packed, and no message appears.
  if (path === undefined) return;

  // The file dialog comes before this block, so an error from it is passed to the caller.
  try {
    await host.main.request('log:pack', { path });
    dispatch(showWritten(getText('SUPPORT___LOGS_SAVED', { path }), path));
  } catch (error) {
    await dispatch(showProblem(title, toPlainError(error).message));
  }
};
