/*
 * Makes the requests behind the health page: one asks how the folders are, the other clears the
 * settings. Clearing passes two gates before anything is touched: a changed model ends it with a
 * warning, and then the person has to confirm.
 */
import type { Health } from '../../common/channels/support.ts';
import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { isModelChanged } from '../store/openFile.ts';
import { restoreCustomPropertiesPath } from '../store/options.ts';
import type { Thunk } from '../store/store.ts';

export const checkHealth: Thunk<Promise<Health>> = function checkHealthAction(_dispatch, getState, { host }) {
  const { models, customPropertiesPath } = getState().options.paths;
  return host.main.request('support:checkHealth', { models, customProperties: customPropertiesPath });
};

/** The window begins anew afterwards, so it must hold no unsaved work. */
export const clearSettings: Thunk<Promise<void>> = async function clearSettingsAction(dispatch, getState, { host }) {
  const title = getText('HEALTH_CHECK__LOCAL_STORAGE_CLEAR');
  if (isModelChanged(getState())) {
    const message = getText('HEALTH_CHECK__LOCAL_STORAGE_UNSAVED_MODEL_WARNING');
    await dispatch(showMessageBox({ type: 'warning', title, message }));
    return;
  }
  const answer = await dispatch(
    showMessageBox({
      type: 'warning',
      title,
      message: getText('HEALTH_CHECK__LOCAL_STORAGE_CLEAR_WARNING'),
      advice: getText('HEALTH_CHECK__LOCAL_STORAGE_CLEAR_KEEPS'),
      isDestructive: true,
      buttons: {
        clear: title,
        cancel: getText('MODAL_WINDOW___CANCEL'),
      },
    }),
  );
  // Only the button that clears lets it go on; any other answer leaves the settings as they are.
  if (answer !== 'clear') return;

  // The order counts: the window begins anew with the settings as they are then, so clearing and
  // restoring the path must both be done before `reload`.
  await host.main.request('support:clearSettings');
  await dispatch(restoreCustomPropertiesPath);
  host.reload?.();
};
