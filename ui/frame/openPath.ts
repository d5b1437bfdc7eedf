import type {} from '../../common/channels/links.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Thunk } from '../store/store.ts';
import { closeButton, showMessageBox } from './dialogs/messageBox.ts';

/** Shows a folder or a file that the person has asked for. Where the system can't, they are told where it is. */
export const openPath = (path: string): Thunk<Promise<void>> =>
  async function openPathAction(dispatch, _getState, { host }) {
    if (!(await host.main.request('links:openPath', { path }))) await dispatch(showPath(path));
  };

export const openTerminal = (folder: string): Thunk<Promise<void>> =>
  async function openTerminalAction(dispatch, _getState, { host }) {
    if (!(await host.main.request('links:openTerminal', { folder }))) await dispatch(showPath(folder));
  };

const showPath = (path: string) =>
  showMessageBox({ title: getText('MODAL_WINDOW___NOT_OPENED'), message: path, buttons: closeButton });
