import type { Thunk } from '../../store/store.ts';

export const openLogFile: Thunk = function openLogFileAction(_dispatch, _getState, { host }) {
  void host.main.request('links:openPath', { path: host.start.logPath });
};
