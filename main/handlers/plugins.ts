/*
 * Lists, reads, installs, switches and removes plugins for the windows. Installed plugins and
 * those that come with the application lie in separate folders and are searched separately, while
 * further ones come from a registry whose address is in the settings. Modules for installing, for
 * the registry and for built targets are loaded at the first request that needs them. An
 * installation can be cancelled by the window that started it.
 */
import { readFile } from 'node:fs/promises';
import { createCancellation } from '../../common/cancellation.ts';
import type { InstalledPlugin, PluginChannels, PluginRegistrySetting } from '../../common/channels/plugins.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import type { Progress } from '../http/download.ts';
import type { PackageFile } from '../../config/plugins/pluginTree.ts';
import type { HandlerContext } from '../mainProcess.ts';
import { prepareCustomization } from '../plugins/customization.ts';
import { findPlugins, getPluginsFolder, includedFolder, type PluginPlace } from '../plugins/pluginFolders.ts';
import { readPlugins } from '../plugins/readPlugins.ts';

/**
 * The excluded channel goes the other way: the main process pushes it to the window during a
 * download.
 */
type AnsweredHere = Exclude<keyof PluginChannels, 'plugins:downloading'>;

// Loaded only when needed: every command reads the plugins, but doesn't list or install them.
const loadInstaller = () => import('../plugins/installPlugin.ts');
const loadBuilt = () => import('../plugins/builtTargets.ts');
const loadRegistry = () => import('../plugins/pluginRegistry.ts');

export const createHandlers = ({ loadHttp, settings }: HandlerContext): Handlers<AnsweredHere> => {
  const getRegistry = () => settings.get('pluginRegistry') as PluginRegistrySetting | undefined;
  // The answer is kept by the content of the registry setting, so changing the address leads to a
  // new request at once.
  const findListings = reuseAnswer(async (registry: PluginRegistrySetting) =>
    (await loadRegistry()).getRegistryPlugins({ http: await loadHttp(), registry }),
  );

  const installations = new WeakMap<object, AbortController>();

  return {
    'plugins:read': async ({ isIncluded, buildId, ...request }) => {
      // Spreading false adds nothing, so without isIncluded the request carries no folder from
      // here.
      const content = await readPlugins({ ...request, ...(isIncluded && { folder: includedFolder }) });
      return buildId ? (await loadBuilt()).withBuiltTargets(content, buildId, settings.folder) : content;
    },
    'plugins:keepBuilt': async (target) => (await loadBuilt()).keepBuiltTarget(target, settings.folder),
    'plugins:forgetBuilt': async () => (await loadBuilt()).forgetBuiltTargets(settings.folder),
    'plugins:list': async () => {
      const policy = (await import('../settings/deploymentPolicy.ts')).getDeploymentPolicy();
      // The included plugins are described in comparison with the installed ones, which is why
      // both are needed before the answer is put together.
      const [installed, included] = await Promise.all([findPlugins(), findPlugins(includedFolder)]);
      const { describeIncluded } = await loadRegistry();
      return {
        folder: getPluginsFolder(),
        installed: (await Promise.all(installed.map(describePlace))).toSorted(byTitle),
        included: describeIncluded(included.map(getPackage), installed.map(getPackage)).toSorted(byTitle),
        registryAddress: getRegistry()?.listAddress ?? '',
        canInstall: policy.canInstallPlugin,
        canCheckForUpdates: policy.canCheckForPluginUpdates,
      };
    },
    'plugins:listAvailable': async () => {
      const registry = getRegistry();
      // Without an address there is nothing to ask, and the list is empty rather than an error.
      // Installing from the registry does throw in that case.
      if (!registry?.listAddress) return [];
      const listings = await findListings(registry);
      // Looked up anew for each request, unlike the listings, so a plugin installed a moment ago
      // is already taken into account.
      const installed = (await findPlugins()).map(getPackage);
      return (await loadRegistry()).compareWithInstalled(listings, installed).toSorted(byTitle);
    },
    'plugins:setRegistry': ({ listAddress }) => settings.set('pluginRegistry', { ...getRegistry(), listAddress }),
    'plugins:readArchive': async ({ path }) =>
      (await loadRegistry()).describePackage(await (await loadInstaller()).readPluginArchive(await readFile(path))),
    'plugins:install': async (source, asking) => {
      const controller = new AbortController();
      const { signal } = controller;
      // Stored before the first await, so that a cancel finds the controller even while the
      // installer is still loading. A further installation from the same window takes its place.
      installations.set(asking, controller);
      const { installPlugin, readPluginFolder } = await loadInstaller();
      if ('path' in source)
        return describePlace(await installPlugin({ getContent: () => readFile(source.path), signal }));

      const { plugin } = source;
      const { name, isUpdate } = plugin;
      // A plugin without an author is taken from the included folder, found by its package name.
      // Any other is downloaded.
      if (plugin.author === undefined) {
        const included = (await findPlugins(includedFolder)).find((place) => place.package.name === name);
        if (!included) throw new Error(`The application brings no plugin “${name}”.`);
        const getContent = () => readPluginFolder(included.path);
        return describePlace(await installPlugin({ getContent, signal, name, isUpdate, isIncluded: true }));
      }
      const registry = getRegistry();
      if (!registry?.listAddress) throw new Error('The address of a plugin registry isn’t set.');
      const { downloadPlugin } = await import('../plugins/downloadPlugin.ts');
      const onProgress = reportNowAndThen((progress) => asking.push('plugins:downloading', progress));
      // Nothing is downloaded yet: installPlugin gets a function and decides when to call it. The
      // same signal goes to the download and the installation, so one cancel reaches both.
      const getContent = async () => downloadPlugin({ http: await loadHttp(), registry, plugin, signal, onProgress });
      return describePlace(await installPlugin({ getContent, signal, name, isUpdate }));
    },
    'plugins:cancel': (_, asking) => installations.get(asking)?.abort(createCancellation()),
    'plugins:remove': async (request) => (await loadInstaller()).removePlugin(request),
    'plugins:switch': async (request) => (await loadInstaller()).switchPlugin(request),
    'plugins:prepareCustomization': (request) => prepareCustomization(request),
  };
};

const getPackage = (place: PluginPlace): PackageFile => place.package;

/**
 * Turns a found plugin into what windows show. The mark of an API target is left out unless the
 * package declares exactly true.
 */
const describePlace = async ({ path, package: packageFile }: PluginPlace): Promise<InstalledPlugin> => {
  const [{ describePackage }, { readLogo }] = await Promise.all([loadRegistry(), import('../plugins/logo.ts')]);
  return {
    ...describePackage(packageFile),
    path,
    icon_url: readLogo(path),
    isDisabled: packageFile.disabled === true,
    ...(packageFile.contributes?.features?.['apiTarget'] === true && { isApiTarget: true }),
  };
};

/**
 * Compares in lower case, so that “avro” and “Avro” sort alike.
 */
const byTitle = (left: { readonly title: string }, right: { readonly title: string }): number =>
  left.title.toLowerCase().localeCompare(right.title.toLowerCase());

/**
 * A registry needs a request for each plugin. The answer is used again for some minutes, for people who install several
 * plugins in a row.
 */
const reuseAnswer = <Asked, Found>(find: (asked: Asked) => Promise<Found>): ((asked: Asked) => Promise<Found>) => {
  // One answer is kept, not one for each registry. With the same setting, a request four minutes
  // later gets the kept answer and one after six minutes asks again. The time is taken before the
  // search starts. If the search fails nothing is stored, so the failure isn't repeated from
  // memory.
  let kept: { readonly key: string; readonly at: number; readonly found: Found } | undefined;
  return async (asked) => {
    const key = JSON.stringify(asked);
    if (kept?.key !== key || Date.now() - kept.at > 5 * 60_000)
      kept = { key, at: Date.now(), found: await find(asked) };
    return kept.found;
  };
};

/** Reports the progress at most ten times a second, since a fast download consists of thousands of pieces. */
const reportNowAndThen = (tell: (progress: Progress) => void): typeof tell => {
  let last = 0;
  return (progress) => {
    // The piece that completes the download is told regardless of the time, or the progress could
    // stop short of the end. For pieces at 0, 40 and 120 milliseconds, the first and the third are
    // told.
    if (Date.now() - last < 100 && progress.received !== progress.total) return;
    last = Date.now();
    tell(progress);
  };
};
