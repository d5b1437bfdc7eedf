import { mkdir, readdir, readFile, rename } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type PackageFile, readPluginTree } from '../../config/plugins/pluginTree.ts';

export const getPluginsFolder = (): string => join(homedir(), '.quorvelan', 'plugins');
export const getCustomizationsFolder = (): string => join(homedir(), '.quorvelan', 'custom');

export interface PluginPlace {
  readonly path: string;
  readonly package: PackageFile;
}

/** Every folder with a package file that can be read. Whatever else lies there is no plugin. */
export const findPlugins = async (folder = getPluginsFolder()): Promise<readonly PluginPlace[]> => {
  await mkdir(folder, { recursive: true }).catch(() => {});
  const names = await readdir(folder).catch((error: NodeJS.ErrnoException) => {
    // Nobody can make the folder here: then nothing is installed.
    if (error.code === 'ENOENT') return [];
    throw error;
  });
  return names.some((name) => isLost(name, names))
    ? changePlugins(folder, async (plugins) => plugins)
    : readPackages(folder, names);
};

const readPackages = async (folder: string, names: readonly string[]): Promise<readonly PluginPlace[]> => {
  const found = await Promise.all(
    names
      .filter((name) => !name.startsWith('.'))
      .map(async (name): Promise<readonly PluginPlace[]> => {
        const path = join(folder, name);
        const packageFile = await readPackageFile(path);
        return packageFile ? [{ path, package: packageFile }] : [];
      }),
  );
  return found.flat();
};

const readPackageFile = async (path: string): Promise<PackageFile | undefined> => {
  try {
    const text = await readFile(join(path, 'package.json'), 'utf8');
    const packageFile = readPluginTree([{ path: 'package.json', text }]).package as PackageFile | undefined;
    return typeof packageFile?.name === 'string' ? packageFile : undefined;
  } catch {
    return undefined;
  }
};

/** Several instances of the application share the folder: one changes it at a time, and hears what is there. */
export const changePlugins = async <Result>(
  folder: string,
  change: (plugins: readonly PluginPlace[]) => Promise<Result>,
): Promise<Result> => {
  const unlock = await lockFolder(folder);
  try {
    await restoreLost(folder);
    return await change(await readPackages(folder, await readdir(folder)));
  } finally {
    await unlock().catch(() => {});
  }
};

/** Only another instance is worth waiting for: a folder that can't be written stays so. */
const lockFolder = async (folder: string, attempts = 300): Promise<() => Promise<void>> => {
  const { lock } = await import('proper-lockfile');
  try {
    return await lock(folder, { lockfilePath: join(folder, '.lock'), stale: 10_000, onCompromised: () => {} });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ELOCKED' || attempts === 0) throw error;
    await wait(50);
    return lockFolder(folder, attempts - 1);
  }
};

/** While a plugin is replaced, its former version waits under this name. */
export const oldPrefix = '.old-';

const isLost = (name: string, names: readonly string[]): boolean =>
  name.startsWith(oldPrefix) && !names.includes(name.slice(oldPrefix.length));

/** The application ended between the two steps of a replacement: the former version comes back. */
const restoreLost = async (folder: string): Promise<void> => {
  const names = await readdir(folder);
  for (const name of names.filter((each) => isLost(each, names))) {
    await rename(join(folder, name), join(folder, name.slice(oldPrefix.length)));
  }
};
