import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join, relative } from 'node:path';
import { succeeds } from '../../common/succeeds.ts';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import { checkPluginTree, checkTypesAreComplete } from '../../config/plugins/checkPluginTree.ts';
import {
  listReadFile,
  type PackageFile,
  type PluginConfigTree,
  readPluginTree,
} from '../../config/plugins/pluginTree.ts';
import { builtInRegistry, getLinkOfName } from '../../config/registry/targetRegistry.ts';
import { getText } from '../../config/texts/getText.ts';
import { retryWhileInUse } from '../files/retryWhileInUse.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import { hasWriteAccess } from '../files/hasWriteAccess.ts';
import { writeLog } from '../log/writeLog.ts';
import { type DeploymentPolicy, getDeploymentPolicy } from '../settings/deploymentPolicy.ts';
import { isCompatible } from './compatibility.ts';
import { logStep } from './logStep.ts';
import { changePlugins, getPluginsFolder, oldPrefix, type PluginPlace } from './pluginFolders.ts';
import { unpackPlugin, type UnpackedFiles } from './unpackPlugin.ts';

interface Installation {
  /** Returns the plugin's files. It is only called if plugins may be installed. */
  readonly getContent: () => Promise<Uint8Array | UnpackedFiles>;
  readonly signal?: AbortSignal;
  readonly isUpdate?: boolean;
  /** It ships with the application, so nobody needs a right to install it. */
  readonly isIncluded?: boolean;
  /** The name of the requested plugin. Another plugin in the archive is refused. */
  readonly name?: string;
  readonly folder?: string;
  readonly policy?: DeploymentPolicy;
}

/**
 * Installs a plugin, or replaces its installed version. The new version is complete and checked before the old one is
 * removed, so after a failure the old one is still there.
 */
export const installPlugin = async ({
  getContent,
  signal,
  isUpdate,
  isIncluded = false,
  name: expectedName,
  folder = getPluginsFolder(),
  policy = getDeploymentPolicy(),
}: Installation): Promise<PluginPlace> => {
  if (!isIncluded && !policy.canInstallPlugin) throw refuse('PLUGIN_FORBIDDEN', getText('PLUGIN_MANAGER___FORBIDDEN'));
  if (isUpdate) {
    logStep('Updating', 'Start plugin update');
    logStep('Updating', 'Start installing the latest version of plugin');
  }
  logStep('Installing', `Start plugin installation process to ${folder}`);
  await checkAccess(folder);
  const content = await getContent();
  logStep('Installing', 'Start plugin unzipping');
  const files = content instanceof Uint8Array ? await unpackPlugin(content) : content;
  const { package: arrived } = checkPlugin(files, expectedName);

  const installed = await changePlugins(folder, async (plugins) => {
    const former = findPlugin(plugins, arrived.name);
    const packageFile = former?.package.disabled ? { ...arrived, disabled: true } : arrived;
    const path = former?.path ?? findFreePlace(plugins, join(folder, arrived.name));
    const unpacked = join(folder, `.new-${arrived.name}`);
    try {
      await rm(unpacked, { recursive: true, force: true });
      await writeFiles(unpacked, files);
      if (packageFile.disabled) await writePackageFile({ path: unpacked, package: packageFile });
      signal?.throwIfAborted();
      if (former)
        logStep(
          'Updating',
          `Remove current installed version of plugin: ${former.package.name} ${former.package.version}`,
        );
      await replaceFolder({ from: unpacked, to: path });
      return { path, package: packageFile };
    } finally {
      await rm(unpacked, { recursive: true, force: true });
    }
  });
  logStep('Installing', `The ${arrived.name} successfully unzipped`);
  return installed;
};

/** Reads a plugin's folder as if it were an archive. */
export const readPluginFolder = async (folder: string): Promise<UnpackedFiles> => {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const paths = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
  return new Map(
    await Promise.all(
      paths.map(async (path) => [relative(folder, path).replaceAll('\\', '/'), await readFile(path)] as const),
    ),
  );
};

export const readPluginArchive = async (archive: Uint8Array): Promise<PackageFile> =>
  checkPlugin(await unpackPlugin(archive)).package;

const checkAccess = async (folder: string): Promise<void> => {
  logStep('Installing', `Check folder ACLs for plugin installation to: ${folder}`);
  const isThere = await succeeds(mkdir(folder, { recursive: true }));
  if (!isThere || !(await hasWriteAccess(folder))) {
    const values = { pluginPath: folder };
    throw refuse('PLUGIN_FORBIDDEN', getText('MODAL_WINDOW___PLUGINS_INSTALLATION_FOLDER_CAN_NOT_BE_ACCESSED', values));
  }
  logStep('Installing', `Application has full access for installing plugins into: ${folder}`);
};

/** The codes let the window distinguish these errors from temporary ones. */
const refuse = (code: 'PLUGIN_FORBIDDEN' | 'PLUGIN_INCOMPATIBLE', message: string): Error =>
  Object.assign(new Error(message), { code });

/**
 * Finds an unused folder name. People copy a plugin's folder to start their own, so the folder with this name may
 * contain another plugin.
 */
const findFreePlace = (plugins: readonly PluginPlace[], wanted: string): string =>
  plugins.some(({ path }) => path.toUpperCase() === wanted.toUpperCase())
    ? findFreePlace(plugins, `${wanted}_`)
    : wanted;

export const removePlugin = async ({
  path,
  folder = getPluginsFolder(),
}: {
  path: string;
  folder?: string;
}): Promise<void> => {
  await changePlugins(folder, async (plugins) => {
    const plugin = plugins.find((each) => each.path === path);
    if (!plugin) return;
    const step = `Remove the ${plugin.package.name}-${plugin.package.version ?? ''} plugin`;
    logStep('Removing', step);
    // The folder is renamed first, since a partly deleted plugin would still be found.
    await rm(await setAside(plugin.path, '.removed-'), { recursive: true, force: true });
    logStep('Removing', `${step} successfully finished`);
  });
};

interface Switching {
  readonly path: string;
  readonly isDisabled: boolean;
  readonly folder?: string;
}

export const switchPlugin = ({ path, isDisabled, folder = getPluginsFolder() }: Switching): Promise<void> =>
  changePlugins(folder, async (plugins) => {
    const plugin = plugins.find((each) => each.path === path);
    if (!plugin) throw new Error(`The plugin “${basename(path)}” isn’t installed any more.`);
    await writePackageFile({ ...plugin, package: { ...plugin.package, disabled: isDisabled } });
  });

/** Finds an installed plugin. Names that only differ in letter case belong to the same target. */
const findPlugin = (plugins: readonly PluginPlace[], name: string): PluginPlace | undefined =>
  plugins.find((plugin) => plugin.package.name.toUpperCase() === name.toUpperCase());

const writePackageFile = ({ path, package: packageFile }: PluginPlace): Promise<void> =>
  writeWholeFile(join(path, 'package.json'), `${JSON.stringify(packageFile, null, 4)}\n`, { chosen: { folder: path } });

/** Throws if the plugin could be installed, but not loaded. */
const checkPlugin = (files: UnpackedFiles, expectedName?: string): PluginConfigTree => {
  const texts = [...files].flatMap(([path, content]) => listReadFile(path, () => new TextDecoder().decode(content)));
  const tree = readPluginTree(texts);
  const { name } = tree.package as Partial<PackageFile>;
  if (typeof name !== 'string' || !/^[\w-][\w.-]*$/.test(name))
    throw new Error(`“${name}” can’t be the name of a plugin.`);
  if (expectedName !== undefined && name !== expectedName) {
    throw new Error(`The archive holds the plugin “${name}”, not “${expectedName}”.`);
  }
  if (builtInRegistry.has(getLinkOfName(name)))
    throw new Error(`“${name}” is the name of a built-in target, which no plugin can replace.`);
  if (!isCompatible(tree.package))
    throw refuse('PLUGIN_INCOMPATIBLE', getText('MODAL_WINDOW___UPDATE_APP_BEFORE_UPDATE_PLUGIN'));
  checkPluginTree(tree, { files: texts });
  checkTypesAreComplete(tree);
  buildTarget(tree);
  return tree;
};

const writeFiles = async (folder: string, files: UnpackedFiles): Promise<void> => {
  for (const subfolder of new Set([...files.keys()].map(dirname)))
    await mkdir(join(folder, subfolder), { recursive: true });
  for (const [path, content] of files) await writeFile(join(folder, path), content);
};

const replaceFolder = async ({ from, to }: { readonly from: string; readonly to: string }): Promise<void> => {
  const fail = (cause: unknown): never => {
    const message = getText('MODAL_WINDOW___ERROR_WHEN_PLUGIN_DIRECTORY_IS_REPLACED');
    const error = new Error(message, { cause });
    writeLog({ kind: 'error', title: 'Installing plugin', data: error });
    throw error;
  };
  const old = await setAside(to).catch(fail);
  await retryWhileInUse(() => rename(from, to)).catch(async (cause: unknown) => {
    await rename(old, to).catch(ignoreMissing);
    fail(cause);
  });
  // The old version is out of the way. If another program still holds one of its files, the installation has succeeded
  // all the same.
  await rm(old, { recursive: true, force: true }).catch(() => {});
};

const setAside = async (path: string, prefix = oldPrefix): Promise<string> => {
  const old = join(dirname(path), prefix + basename(path));
  await rm(old, { recursive: true, force: true });
  await retryWhileInUse(() => rename(path, old)).catch(ignoreMissing);
  return old;
};

const ignoreMissing = (error: NodeJS.ErrnoException): void => {
  if (error.code !== 'ENOENT') throw error;
};
