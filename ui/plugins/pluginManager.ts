import { openPath } from '../frame/openPath.ts';
import type {} from '../../common/channels/files.ts';
import type {} from '../../common/channels/links.ts';
import type { AvailablePlugin, PluginsOverview, RegisteredPlugin } from '../../common/channels/plugins.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { defineDialog, openDialog } from '../frame/dialogs/dialogs.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { askForText } from '../frame/dialogs/textPrompt.ts';
import { showToast } from '../frame/toast/toast.ts';
import type { Thunk } from '../store/store.ts';
import { getCustomizationPlace } from './loadPackages.ts';

export type PluginManagerTab = 'installed' | 'available';

export interface PluginManagerRequest {
  readonly tab: PluginManagerTab;
  /** Closes as soon as there is a new target, for people who came to get one. */
  readonly endsWithNewTarget?: boolean;
}

export const pluginManager = defineDialog<PluginManagerRequest>('pluginManager');

/** Shows the installed plugins and those that can be had. */
export const showPluginManager = (
  tab: PluginManagerTab = 'installed',
  more: Omit<PluginManagerRequest, 'tab'> = {},
): Thunk<Promise<void>> =>
  function showPluginManagerAction(dispatch) {
    return dispatch(openDialog(pluginManager, { tab, ...more }));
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
    host.main.push('log:write', { kind: 'error', title: 'Error during plugins update', data: toPlainError(error) });
    return { plugins: [], problem: toPlainError(error).message };
  }
};

/** What comes with the application, and what the registry has. One that both have comes from the registry. */
export const listAvailable = ({ included }: PluginsOverview, offer: Offer | undefined): readonly AvailablePlugin[] => {
  const registered = offer?.plugins ?? [];
  const isRegistered = ({ name }: AvailablePlugin) =>
    registered.some((plugin) => plugin.name === name && plugin.isCompatible);
  return [...included.filter((plugin) => !isRegistered(plugin)), ...registered];
};

/**
 * Shows the plugins if one of them has an update, or if that can't be found out. Otherwise says that all are up to
 * date.
 */
export const checkForPluginUpdates: Thunk<Promise<void>> = async function checkForPluginUpdatesAction(dispatch) {
  const overview = await dispatch(getPluginsOverview);
  if (!overview.canCheckForUpdates) return dispatch(showPluginManager('installed'));
  const offer = await dispatch(getOffer);
  if (!overview.registryAddress || offer.problem !== undefined) return dispatch(showPluginManager('available'));
  if (listAvailable(overview, offer).some(({ isUpdate }) => isUpdate)) return dispatch(showPluginManager('installed'));

  await dispatch(
    showMessageBox({
      type: 'success',
      title: getText('MODAL_WINDOW___QUORVELAN_PLUGIN_UPDATES'),
      message: getText('MODAL_WINDOW___PLUGIN_LATEST_VERSION_MESSAGE'),
    }),
  );
};

/**
 * Says at the start that there are newer versions. Nothing is shown when there are none, or when that can't be found
 * out.
 */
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
  dispatch(showToast(`${getText('MODAL_WINDOW___AVAILABLE_PLUGIN_UPDATE')}: ${titles}`));
};

/** No registry is asked until an address is set. */
export const setRegistry = (current = ''): Thunk<Promise<void>> =>
  async function setRegistryAction(dispatch, _getState, { host }) {
    const listAddress = await dispatch(
      askForText({
        title: getText('PLUGIN_MANAGER___REGISTRY'),
        label: getText('PLUGIN_MANAGER___REGISTRY_ADDRESS'),
        action: getText('PLUGIN_MANAGER___SET_REGISTRY'),
        value: current,
        check: (text) =>
          /^https?:/.test(text) && URL.canParse(text) ? undefined : getText('PLUGIN_MANAGER___WRONG_ADDRESS'),
      }),
    );
    if (listAddress) await host.main.request('plugins:setRegistry', { listAddress });
  };

/** Shows the folder in which a person adds properties to a target of their own. */
export const showCustomization = (target: string): Thunk<Promise<void>> =>
  async function showCustomizationAction(dispatch, getState, { host }) {
    const request = { ...getCustomizationPlace(getState()), target };
    const path = await host.main.request('plugins:prepareCustomization', request);
    await dispatch(openPath(path));
  };

export const showPluginDirectory: Thunk<Promise<void>> = async function showPluginDirectoryAction(
  dispatch,
  _getState,
  { host },
) {
  const { folder: path } = await host.main.request('plugins:list');
  await host.main.request('files:createFolder', { path });
  await dispatch(openPath(path));
};
