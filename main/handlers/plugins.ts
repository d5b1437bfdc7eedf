import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { InstalledPlugin, PluginChannels, PluginRegistrySetting } from '../../common/channels/plugins.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import type { Progress } from '../http/download.ts';
import { writeLog } from '../log/writeLog.ts';
import type { HandlerContext } from '../mainProcess.ts';
import { prepareCustomization } from '../plugins/customization.ts';
import { readLogo } from '../plugins/logo.ts';
import { findPlugins, getPluginsFolder, type PluginPlace } from '../plugins/pluginFolders.ts';
import {
  compareWithInstalled,
  describePackage,
  getPluginDownloadUrl,
  getRegistryPlugins,
} from '../plugins/pluginRegistry.ts';
import { readPlugins } from '../plugins/readPlugins.ts';

type AnsweredHere = Exclude<keyof PluginChannels, 'plugins:downloading'>;

/** Every command reads the plugins, and none installs one. */
const loadInstaller = () => import('../plugins/installPlugin.ts');

export const createHandlers = ({ loadHttp, settings }: HandlerContext): Handlers<AnsweredHere> => {
  const getRegistry = () => settings.get('pluginRegistry') as PluginRegistrySetting | undefined;
  const findListings = keepForAWhile(async (registry: PluginRegistrySetting) =>
    getRegistryPlugins({ http: await loadHttp(), registry }),
  );

  return {
    'plugins:read': (request) => readPlugins(request),
    'plugins:list': async () => {
      const policy = (await import('../settings/deploymentPolicy.ts')).getDeploymentPolicy();
      return {
        folder: getPluginsFolder(),
        installed: (await findPlugins()).map(describePlace).toSorted(byTitle),
        registryAddress: getRegistry()?.listAddress ?? '',
        canInstall: policy.canInstallPlugin,
        canCheckForUpdates: policy.canCheckForPluginUpdates,
      };
    },
    'plugins:listAvailable': async () => {
      const registry = getRegistry();
      if (!registry?.listAddress) return [];
      const listings = await findListings(registry);
      const installed = (await findPlugins()).map((plugin) => plugin.package);
      return listings.map((listing) => compareWithInstalled(listing, installed)).toSorted(byTitle);
    },
    'plugins:installFile': async ({ path }) => {
      const { installPlugin } = await loadInstaller();
      return describePlace(await installPlugin({ archive: await readFile(path) }));
    },
    'plugins:install': async ({ plugin }, asking) => {
      const registry = getRegistry();
      if (!registry?.listAddress) throw new Error('The address of a plugin registry isn’t set.');
      const { checkInstallation, installPlugin } = await loadInstaller();
      await checkInstallation();
      const http = await loadHttp();
      const address = await getPluginDownloadUrl({ http, registry }, plugin);
      writeLog({ kind: 'info', title: 'Installing plugin', data: `Download URL: ${address}` });

      const folder = await mkdtemp(join(tmpdir(), 'quorvelan-plugin-'));
      try {
        const onProgress = tellNowAndThen((progress: Progress) => asking.push('plugins:downloading', progress));
        const { download } = await import('../http/download.ts');
        const path = await download({ http, address, folder, onProgress });
        return describePlace(await installPlugin({ archive: await readFile(path), name: plugin.name }));
      } finally {
        await rm(folder, { recursive: true, force: true });
      }
    },
    'plugins:remove': async (request) => (await loadInstaller()).removePlugin(request),
    'plugins:switch': async (request) => (await loadInstaller()).switchPlugin(request),
    'plugins:prepareCustomization': (request) => prepareCustomization(request),
  };
};

const describePlace = ({ path, package: packageFile }: PluginPlace): InstalledPlugin => ({
  ...describePackage(packageFile),
  path,
  icon_url: readLogo(path),
  isDisabled: packageFile.disabled === true,
  ...(packageFile.contributes?.features?.['apiTarget'] === true && { isApiTarget: true }),
});

const byTitle = (left: { readonly title: string }, right: { readonly title: string }): number =>
  left.title.toLowerCase().localeCompare(right.title.toLowerCase());

/** A registry takes a request a plugin. Who installs several plugins in a row needn't wait for it each time. */
const keepForAWhile = <Asked, Found>(find: (asked: Asked) => Promise<Found>): ((asked: Asked) => Promise<Found>) => {
  let kept: { readonly key: string; readonly at: number; readonly found: Found } | undefined;
  return async (asked) => {
    const key = JSON.stringify(asked);
    if (kept?.key !== key || Date.now() - kept.at > 5 * 60_000)
      kept = { key, at: Date.now(), found: await find(asked) };
    return kept.found;
  };
};

/** A fast download comes in thousands of pieces, and nobody reads that fast. */
const tellNowAndThen = <Told>(tell: (told: Told) => void): ((told: Told) => void) => {
  let last = 0;
  return (told) => {
    if (Date.now() - last < 100) return;
    last = Date.now();
    tell(told);
  };
};
