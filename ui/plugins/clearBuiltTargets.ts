/*
 * Throws away the targets kept from earlier starts, tells the person and offers to load the window
 * anew.
 */
import type {} from '../../common/channels/plugins.ts';
import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { leaveWindow } from '../lifecycle/closeModel.ts';
import type { Thunk } from '../store/store.ts';

export const clearBuiltTargets: Thunk<Promise<void>> = async function clearBuiltTargetsAction(
  dispatch,
  _getState,
  { host },
) {
  await host.main.request('plugins:forgetBuilt');
  const answer = await dispatch(
    showMessageBox({
      title: getText('MODAL_WINDOW___OPTIONS_CLEAR_CACHE'),
      message: getText('MODAL_WINDOW___OPTIONS_CACHE_CLEARED_SUCCESSFULLY'),
      buttons: { yes: getText('MODAL_WINDOW___YES'), no: getText('MODAL_WINDOW___NO') },
    }),
  );
  // The window is loaded anew only if leaving it was agreed to, and only where the host can do
  // that.
  if (answer === 'yes' && (await dispatch(leaveWindow))) host.reload?.();
};
