import type {} from '../../common/channels/files.ts';
import type {} from '../../common/channels/links.ts';
import type {} from '../../common/channels/settings.ts';
import type { InstalledPlugin, PluginsOverview, RegisteredPlugin } from '../../common/channels/plugins.ts';
import { isCancellation } from '../../common/cancellation.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { link } from '../../config/texts/addresses.ts';
import { getText } from '../../config/texts/getText.ts';
import { defineDialog, openDialog } from '../frame/dialogs/dialogs.ts';
import { chooseFileToOpen } from '../frame/dialogs/files/chooseFiles.ts';
import { escapeHtml, showMessageBox } from '../frame/dialogs/messageBox.ts';
import { askForText } from '../frame/dialogs/textPrompt.ts';
import { showToast } from '../frame/toast/toast.ts';
import type { Thunk } from '../store/store.ts';
import { getCustomizationPlace, reloadPlugin } from './loadPackages.ts';

export type PluginManagerTab = 'installed' | 'available';

export const pluginManager = defineDialog<{ readonly tab: PluginManagerTab }>('pluginManager');

/** Where people see their plugins, get new ones and leave others. */
export const showPluginManager = (tab: PluginManagerTab = 'installed'): Thunk<Promise<void>> =>
  function showPluginManagerAction(dispatch) {
    return dispatch(openDialog(pluginManager, { tab }));
  };

export const getPluginsOverview: Thunk<Promise<PluginsOverview>> = function getPluginsOverviewAction(
  _dispatch,
  _getState,
  { host },
) {
  return host.main.request('plugins:list');
};

/** What the registry answers, or why it can't be asked. */
export interface Offer {
  readonly plugins: readonly RegisteredPlugin[];
  readonly problem?: string;
}

export const getOffer: Thunk<Promise<Offer>> = async function getOfferAction(_dispatch, _getState, { host }) {
  try {
    return { plugins: await host.main.request('plugins:listAvailable') };
  } catch (error) {
    host.main.push('log:write', { kind: 'error', title: 'Plugin registry', data: toPlainError(error) });
    return { plugins: [], problem: toPlainError(error).message };
  }
};

/** The targets that there are plugins for; those that are here, when the registry can't be asked. */
export const getAllPluginsNamesInQuorvelan: Thunk<Promise<readonly string[]>> = async function getAllPluginsNamesAction(
  dispatch,
  getState,
) {
  const { plugins } = await dispatch(getOffer);
  return plugins.length > 0
    ? plugins.map(({ name }) => name)
    : [...getState().targets.values()].map(({ target }) => target.name);
};

/** Shows the plugins where one of them has an update, or where nobody can tell. */
export const checkForPluginUpdates: Thunk<Promise<void>> = async function checkForPluginUpdatesAction(dispatch) {
  const { registryAddress, canCheckForUpdates } = await dispatch(getPluginsOverview);
  const { plugins, problem } = await dispatch(getOffer);
  if (!registryAddress || problem !== undefined) return dispatch(showPluginManager('available'));
  if (!canCheckForUpdates || plugins.some(({ isUpdate }) => isUpdate)) return dispatch(showPluginManager('installed'));

  await dispatch(
    showMessageBox({
      type: 'success',
      title: getText(undefined, 'MODAL_WINDOW___QUORVELAN_PLUGIN_UPDATES'),
      message: getText(undefined, 'MODAL_WINDOW___PLUGIN_LATEST_VERSION_MESSAGE'),
      buttons: { ok: getText(undefined, 'MODAL_WINDOW___OK') },
    }),
  );
};

/** Says at the start that there are newer versions. Nobody hears of it when there are none, or when nobody can tell. */
export const reportOutdatedPlugins: Thunk<Promise<void>> = async function reportOutdatedPluginsAction(
  dispatch,
  _getState,
  { host },
) {
  const { registryAddress, canCheckForUpdates, installed } = await dispatch(getPluginsOverview);
  if (!registryAddress || !canCheckForUpdates || installed.length === 0) return;

  const { plugins, problem } = await dispatch(getOffer);
  if (problem !== undefined) return;
  const outdated = plugins.filter(({ isUpdate }) => isUpdate);
  const lines = outdated.map(({ name, version }) => {
    const present = installed.find((plugin) => plugin.name === name);
    return `${name}: ${present?.version} -> ${version}`;
  });
  const data =
    lines.length > 0 ? ['the following plugins are outdated:', ...lines].join('\n\t') : 'no outdated plugins found';
  host.main.push('log:write', { kind: 'info', title: 'Outdated plugins', data });
  if (outdated.length === 0) return;

  const titles = outdated.map(({ title }) => title).join(', ');
  dispatch(showToast(`${getText(undefined, 'MODAL_WINDOW___AVAILABLE_PLUGIN_UPDATE')}: ${titles}`));
};

/** Nothing happens when the person chooses no file. Like the others, it settles when the plugin can be used. */
export const installPluginFromZip = ({ onStart }: { readonly onStart: () => void }): Thunk<Promise<void>> =>
  async function installPluginFromZipAction(dispatch, _getState, { host }) {
    const title = getText(undefined, 'MODAL_WINDOW___INSTALL_FROM_ZIP_FILE');
    const path = await dispatch(
      chooseFileToOpen({ title, category: 'models', filters: [{ name: '.zip', extensions: ['zip'] }] }),
    );
    if (path === undefined) return;
    onStart();
    await dispatch(change(() => host.main.request('plugins:installFile', { path })));
  };

export const installPlugin = (plugin: RegisteredPlugin): Thunk<Promise<void>> =>
  function installPluginAction(dispatch, _getState, { host }) {
    return dispatch(change(() => host.main.request('plugins:install', { plugin }), plugin.repository));
  };

/** What a person changed inside of a plugin's folder is lost with the old version. */
export const updatePlugin = (plugin: RegisteredPlugin): Thunk<Promise<void>> =>
  async function updatePluginAction(dispatch) {
    const isWanted = await dispatch(
      confirm({
        name: plugin.title,
        question: getText(undefined, 'MODAL_WINDOW___UPDATE_PLUGIN_MESSAGE'),
        action: 'MODAL_WINDOW___UPDATE',
      }),
    );
    if (isWanted) await dispatch(installPlugin(plugin));
  };

export const removePlugin = (plugin: InstalledPlugin): Thunk<Promise<void>> =>
  async function removePluginAction(dispatch, _getState, { host }) {
    if (await dispatch(isInUse(plugin))) return;
    const question = `${getText(undefined, 'MODAL_WINDOW___REMOVE_MESSAGE')} “${plugin.title}”?`;
    if (!(await dispatch(confirm({ name: plugin.title, question, action: 'MODAL_WINDOW___REMOVE' })))) return;
    await dispatch(
      change(async () => {
        await host.main.request('plugins:remove', { name: plugin.name });
        return plugin;
      }),
    );
  };

export const togglePlugin = (plugin: InstalledPlugin): Thunk<Promise<void>> =>
  async function togglePluginAction(dispatch, _getState, { host }) {
    const { name, isDisabled } = plugin;
    if (!isDisabled && (await dispatch(isInUse(plugin)))) return;
    await dispatch(
      change(async () => {
        await host.main.request('plugins:switch', { name, isDisabled: !isDisabled });
        return plugin;
      }),
    );
  };

/** Nobody is asked for plugins until an address is set. */
export const setRegistry = (current = ''): Thunk<Promise<void>> =>
  async function setRegistryAction(dispatch, _getState, { host }) {
    const listAddress = await dispatch(
      askForText({
        title: getText(undefined, 'PLUGIN_MANAGER___REGISTRY'),
        label: getText(undefined, 'PLUGIN_MANAGER___REGISTRY_ADDRESS'),
        action: getText(undefined, 'PLUGIN_MANAGER___SET_REGISTRY'),
        value: current,
        check: (text) =>
          /^https?:/.test(text) && URL.canParse(text)
            ? undefined
            : getText(undefined, 'PLUGIN_MANAGER___WRONG_ADDRESS'),
      }),
    );
    if (listAddress) await host.main.request('settings:set', { key: 'pluginRegistry', value: { listAddress } });
  };

/** Shows the folder in which a person adds properties to a target of their own. */
export const showCustomization = (target: string): Thunk<Promise<void>> =>
  async function showCustomizationAction(_dispatch, getState, { host }) {
    const request = { ...getCustomizationPlace(getState()), target };
    const path = await host.main.request('plugins:prepareCustomization', request);
    await host.main.request('links:openPath', { path });
  };

export const showPluginDirectory: Thunk<Promise<void>> = async function showPluginDirectoryAction(
  _dispatch,
  _getState,
  { host },
) {
  const { folder: path } = await host.main.request('plugins:list');
  await host.main.request('files:createFolder', { path });
  await host.main.request('links:openPath', { path });
};

/** Hears how far a download is; returns what ends the listening. */
export const watchDownload = (
  listener: (progress: { readonly received: number; readonly total?: number }) => void,
): Thunk<() => void> =>
  function watchDownloadAction(_dispatch, _getState, { host }) {
    return host.main.listen('plugins:downloading', listener);
  };

/** Whatever goes wrong, the installed plugins are as they were: a sentence is all that has to follow. */
const change = (work: () => Promise<{ readonly name: string }>, repository = ''): Thunk<Promise<void>> =>
  async function changePluginAction(dispatch, _getState, { host }) {
    try {
      const { name } = await work();
      await dispatch(reloadPlugin(name));
    } catch (error) {
      if (isCancellation(error)) return;
      const { message, code } = toPlainError(error);
      host.main.push('log:write', { kind: 'error', title: 'Plugin installation error', data: toPlainError(error) });
      const linkToGithub = link(escapeHtml(repository), 'GitHub');
      const advice =
        code === 'PLUGIN_DAMAGED'
          ? 'MODAL_WINDOW___PLUGIN_CORRUPTED'
          : repository
            ? 'MODAL_WINDOW___ERROR_DURING_INSTALLATION'
            : undefined;
      await dispatch(
        showMessageBox({
          type: 'warning',
          title: getText(undefined, 'MODAL_WINDOW___PLUGIN'),
          ...(advice ? { html: getText(undefined, advice, { linkToGithub }), details: message } : { message }),
          buttons: { ok: getText(undefined, 'MODAL_WINDOW___OK') },
        }),
      );
    }
  };

/** A model can't do without its target: as long as one is open, its plugin stays. */
const isInUse = ({ name, title }: InstalledPlugin): Thunk<Promise<boolean>> =>
  async function isInUseAction(dispatch, getState) {
    const { mainModel } = getState();
    if (mainModel.id === '' || mainModel.appTarget !== name.toUpperCase()) return false;
    await dispatch(
      showMessageBox({
        title,
        message: getText(undefined, 'PLUGIN_MANAGER___IN_USE', { title }),
        buttons: { ok: getText(undefined, 'MODAL_WINDOW___OK') },
      }),
    );
    return true;
  };

interface Question {
  readonly name: string;
  readonly question: string;
  readonly action: 'MODAL_WINDOW___UPDATE' | 'MODAL_WINDOW___REMOVE';
}

const confirm = ({ name, question, action }: Question): Thunk<Promise<boolean>> =>
  async function confirmAction(dispatch) {
    const buttons = { yes: getText(undefined, action), no: getText(undefined, 'MODAL_WINDOW___CANCEL') };
    return (
      (await dispatch(
        showMessageBox({ type: 'warning', title: name, message: question, buttons, isDestructive: true }),
      )) === 'yes'
    );
  };
