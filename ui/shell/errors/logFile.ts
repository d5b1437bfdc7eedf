/*
 * Works out where the log file lies and asks the main process to open it.
 */
import type { StartRecord } from '../../../common/channels/windows.ts';
import type { Thunk } from '../../store/store.ts';

/** Where the main process writes what went wrong, on this machine. */
export const getLogPath = ({ homeFolder, pathSeparator }: Pick<StartRecord, 'homeFolder' | 'pathSeparator'>): string => {
  // The separator tells the platform: a backslash means Windows, and with a slash the home folder
  // /home/me leads to /home/me/Documents.
  const folders = pathSeparator === '\\' ? ['AppData', 'Roaming'] : ['Documents'];
  return [homeFolder, ...folders, 'QuorvelanLogs', 'Quorvelan.log'].join(pathSeparator);
};

export const openLogFile: Thunk = function openLogFileAction(_dispatch, _getState, { host }) {
  void host.main.request('links:openPath', { path: getLogPath(host.start) });
};
