import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { PluginNeed } from '../lifecycle/hooks.ts';
import type { Thunk } from '../store/store.ts';
import { installIncluded } from './changePlugins.ts';
import { getPluginsOverview, showPluginManager, type PluginManagerTab } from './pluginManager.ts';

/** Whether the person changed what is installed: then the model may open now. */
export const offerPlugins = (reading: PluginNeed): Thunk<Promise<boolean>> =>
  async function offerPluginsAction(dispatch, getState) {
    if (await dispatch(installOwnPlugin(reading))) return true;
    const { targets } = getState();
    const { message, tab, pluginName } = await dispatch(findPluginProblem(reading));
    const buttons = {
      ok: getText('MODAL_WINDOW___OK'),
      cancel: getText('MODAL_WINDOW___CANCEL'),
    };
    const ofPlugin = pluginName && getText('MODAL_WINDOW___DIFFERENT_VERSION_PLUGIN_TITLE', { pluginName });
    const title = ofPlugin ?? getText('MODAL_WINDOW___ERROR_OPENING_FILE');
    const choice = await dispatch(showMessageBox({ type: 'error', title, message, buttons }));
    if (choice !== 'ok') return false;

    await dispatch(showPluginManager(tab, { endsWithNewTarget: true }));
    return getState().targets !== targets;
  };

/** What comes with the application is installed without a question, as for a new model. */
const installOwnPlugin = (reading: PluginNeed): Thunk<Promise<boolean>> =>
  async function installOwnPluginAction(dispatch) {
    if (reading.kind !== 'missingPlugin') return false;
    const { included } = await dispatch(getPluginsOverview);
    const plugin = included.find(({ name }) => name.toUpperCase() === reading.target);
    return plugin !== undefined && !plugin.isInstalled && (await dispatch(installIncluded(reading.target)));
  };

interface PluginProblem {
  readonly message: string;
  readonly tab: PluginManagerTab;
  /** The name of a plugin that is there, but too old. */
  readonly pluginName?: string;
}

/** A plugin that no target came from may be installed all the same: switched off, or made for another version. */
const findPluginProblem = (reading: PluginNeed): Thunk<Promise<PluginProblem>> =>
  async function findPluginProblemAction(dispatch) {
    if (reading.kind === 'oldPlugin') return { ...reading, tab: 'installed' };

    const { installed } = await dispatch(getPluginsOverview);
    const plugin = installed.find(({ name }) => name.toUpperCase() === reading.target);
    const { targetName } = reading;
    const missing = getText('MODAL_WINDOW___ERROR_PLUGIN_IS_NOT_INSTALLED', { targetName });
    const disabled = getText('MODAL_WINDOW___ERROR_PLUGIN_IS_DISABLED', { targetName });
    if (!plugin) return { message: missing, tab: 'available' };
    if (plugin.isCompatible) return { message: plugin.isDisabled ? disabled : missing, tab: 'installed' };
    const message = getText('MODAL_WINDOW___DIFFERENT_VERSION_PLUGIN_ENGINE');
    return { message, tab: 'installed', pluginName: plugin.title };
  };
