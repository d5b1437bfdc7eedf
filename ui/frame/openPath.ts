import type {} from '../../common/channels/links.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Thunk } from '../store/store.ts';
import { closeButton, showMessageBox } from './dialogs/messageBox.ts';

/** Shows a folder or a file that the person has asked for. Where the system can't, they are told where it is. */
export const openPath = (path: string): Thunk<Promise<void>> =>
  async function openPathAction(dispatch, _getState, { host }) {
    if (await host.main.request('links:openPath', { path })) return;
    const title = getText(undefined, 'MODAL_WINDOW___NOT_OPENED');
    await dispatch(showMessageBox({ title, message: path, buttons: closeButton }));
  };
