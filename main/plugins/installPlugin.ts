import { mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import {
  isPluginFile,
  type PackageFile,
  type PluginConfigTree,
  readPluginTree,
} from '../../config/plugins/pluginTree.ts';
import { getText } from '../../config/texts/getText.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import { hasWriteAccess } from '../files/hasWriteAccess.ts';
import { writeLog } from '../log/writeLog.ts';
import { type DeploymentPolicy, getDeploymentPolicy } from '../settings/deploymentPolicy.ts';
import { isCompatible } from './compatibility.ts';
import { changePlugins, getPluginsFolder, oldPrefix, type PluginPlace } from './pluginFolders.ts';
import { unpackPlugin, type UnpackedFiles } from './unpackPlugin.ts';

interface Installation {
  readonly archive: Uint8Array;
  /** What was asked for: another plugin in its place is refused. */
  readonly name?: string;
  readonly folder?: string;
  readonly policy?: DeploymentPolicy;
}

/**
 * Installs a plugin, or replaces its installed version. The new one is complete and known to work before the old one
 * goes: after any failure, the old one is still there.
 */
export const installPlugin = async ({
  archive,
  name,
  folder = getPluginsFolder(),
  policy = getDeploymentPolicy(),
}: Installation): Promise<PluginPlace> => {
  await checkInstallation({ folder, policy });
  const files = await unpackPlugin(archive);
  const tree = checkPlugin(files, name);

  const installed = await changePlugins(folder, async (plugins) => {
    const former = findPlugin(plugins, tree.package.name);
    const packageFile = former?.package.disabled ? { ...tree.package, disabled: true } : tree.package;
    const place: PluginPlace = { path: former?.path ?? join(folder, packageFile.name), package: packageFile };
    const unpacked = join(folder, `.new-${packageFile.name}`);
    try {
      await rm(unpacked, { recursive: true, force: true });
      await writeFiles(unpacked, files);
      if (packageFile.disabled) await writePackageFile({ path: unpacked, package: packageFile });
      await replaceFolder({ from: unpacked, to: place.path });
      return place;
    } finally {
      await rm(unpacked, { recursive: true, force: true });
    }
  });
  writeLog({ kind: 'info', title: 'Installing plugin', data: `The ${tree.package.name} successfully unzipped` });
  return installed;
};

/** Asked before anything is fetched. */
export const checkInstallation = async ({
  folder = getPluginsFolder(),
  policy = getDeploymentPolicy(),
}: Pick<Installation, 'folder' | 'policy'> = {}): Promise<void> => {
  if (!policy.canInstallPlugin) throw new Error('Your organization doesn’t allow plugins to be installed.');
  const isThere = await mkdir(folder, { recursive: true }).then(
    () => true,
    () => false,
  );
  if (isThere && (await hasWriteAccess(folder))) return;
  throw new Error(
    getText(undefined, 'MODAL_WINDOW___PLUGINS_INSTALLATION_FOLDER_CAN_NOT_BE_ACCESSED', { pluginPath: folder }),
  );
};

export const removePlugin = async ({
  name,
  folder = getPluginsFolder(),
}: {
  name: string;
  folder?: string;
}): Promise<void> => {
  await changePlugins(folder, async (plugins) => {
    const plugin = findPlugin(plugins, name);
    // In one step out of sight: a plugin that is deleted by half would still be found.
    if (plugin) await rm(await setAside(plugin.path, '.removed-'), { recursive: true, force: true });
  });
  writeLog({ kind: 'info', title: 'Removing plugin', data: `Remove the ${name} plugin successfully finished` });
};

interface Switching {
  readonly name: string;
  readonly isDisabled: boolean;
  readonly folder?: string;
}

export const switchPlugin = ({ name, isDisabled, folder = getPluginsFolder() }: Switching): Promise<void> =>
  changePlugins(folder, async (plugins) => {
    const plugin = findPlugin(plugins, name);
    if (!plugin) throw new Error(`The plugin “${name}” isn’t installed any more.`);
    await writePackageFile({ ...plugin, package: { ...plugin.package, disabled: isDisabled } });
  });

const findPlugin = (plugins: readonly PluginPlace[], name: string): PluginPlace | undefined =>
  plugins.find((plugin) => plugin.package.name === name);

const writePackageFile = ({ path, package: packageFile }: PluginPlace): Promise<void> =>
  writeWholeFile(join(path, 'package.json'), `${JSON.stringify(packageFile, null, 4)}\n`);

/** Throws for what could be installed but never loaded. */
const checkPlugin = (files: UnpackedFiles, expectedName: string | undefined): PluginConfigTree => {
  const texts = [...files].flatMap(([path, content]) =>
    isPluginFile(path) ? { path, text: new TextDecoder().decode(content) } : [],
  );
  const tree = readPluginTree(texts);
  const { name } = tree.package as Partial<PackageFile>;
  if (typeof name !== 'string' || !/^[\w-][\w.-]*$/.test(name))
    throw new Error(`“${name}” can’t be the name of a plugin.`);
  if (expectedName !== undefined && name !== expectedName) {
    throw new Error(`The archive holds the plugin “${name}”, not “${expectedName}”.`);
  }
  if (!isCompatible(tree.package))
    throw new Error(getText(undefined, 'MODAL_WINDOW___UPDATE_APP_BEFORE_UPDATE_PLUGIN'));
  buildTarget(tree);
  return tree;
};

const writeFiles = async (folder: string, files: UnpackedFiles): Promise<void> => {
  for (const subfolder of new Set([...files.keys()].map(dirname)))
    await mkdir(join(folder, subfolder), { recursive: true });
  for (const [path, content] of files) await writeFile(join(folder, path), content);
};

const replaceFolder = async ({ from, to }: { readonly from: string; readonly to: string }): Promise<void> => {
  const old = await setAside(to);
  try {
    await retry(() => rename(from, to), 2);
  } catch (cause) {
    await rename(old, to).catch(ignoreMissing);
    throw new Error(getText(undefined, 'MODAL_WINDOW___ERROR_WHEN_PLUGIN_DIRECTORY_IS_REPLACED'), { cause });
  }
  // It is out of the way. What still holds a file of it is no reason to call the installation a failure.
  await rm(old, { recursive: true, force: true }).catch(() => {});
};

const setAside = async (path: string, prefix = oldPrefix): Promise<string> => {
  const old = join(dirname(path), prefix + basename(path));
  await rm(old, { recursive: true, force: true });
  await retry(() => rename(path, old).catch(ignoreMissing), 1);
  return old;
};

/** On Windows, a virus scanner holds new files for a moment. */
const retry = async (work: () => Promise<void>, times: number): Promise<void> => {
  try {
    await work();
  } catch (error) {
    if (times === 0) throw error;
    await wait(100);
    await retry(work, times - 1);
  }
};

const ignoreMissing = (error: NodeJS.ErrnoException): void => {
  if (error.code !== 'ENOENT') throw error;
};
