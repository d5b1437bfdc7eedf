import { mkdir, readdir, readFile, rename } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';
import { toPlainError } from '../../common/messages/plainError.ts';
import { type PackageFile, readPluginTree } from '../../config/plugins/pluginTree.ts';
import { lockFolder } from '../files/lockFolder.ts';

export const getPluginsFolder = (): string => join(homedir(), '.quorvelan', 'plugins');
/** Where the plugins lie that come with the application. They are installed like others. */
export const includedFolder = join(import.meta.dirname, '../../examples');
export const getCustomizationsFolder = (): string => join(homedir(), '.quorvelan', 'custom');

export interface PluginPlace {
  readonly path: string;
  readonly package: PackageFile;
}

/** A folder whose package file says nothing that can be used, and why. */
export interface DamagedPlace {
  readonly path: string;
  readonly problem: string;
}

/** Every folder with a package file that can be read. Whatever else lies there is no plugin. */
export const findPlugins = async (folder?: string): Promise<readonly PluginPlace[]> =>
  (await findPluginFolders(folder)).plugins;

/** Beside the plugins those folders that are meant to be one: their authors look for them. */
export const findPluginFolders = async (folder = getPluginsFolder()): Promise<PluginFolders> => {
  await mkdir(folder, { recursive: true }).catch(() => {});
  const names = await readdir(folder).catch(listNothing);
  if (names.some((name) => isLost(name, names))) await changePlugins(folder, async () => {});
  return readPackages(folder);
};

/** If the folder can't be made here, nothing is installed. */
const listNothing = (error: NodeJS.ErrnoException): readonly string[] => {
  if (error.code === 'ENOENT') return [];
  throw error;
};

interface PluginFolders {
  readonly plugins: readonly PluginPlace[];
  readonly damaged: readonly DamagedPlace[];
}

const readPackages = async (folder: string): Promise<PluginFolders> => {
  const names = (await readdir(folder).catch(listNothing)).toSorted();
  const found = await Promise.all(
    names.filter((name) => !name.startsWith('.')).map((name) => readPackageFile(join(folder, name))),
  );
  const plugins = found.filter((place) => place !== undefined && 'package' in place);
  return {
    // Of several with one name, the first is used: people copy a plugin's folder, and give the copy another name.
    plugins: plugins.toSorted((left, right) => Number(hasOwnName(right)) - Number(hasOwnName(left))),
    damaged: found.filter((place) => place !== undefined && 'problem' in place),
  };
};

const hasOwnName = ({ path, package: { name } }: PluginPlace): boolean =>
  basename(path).toUpperCase() === name.toUpperCase();

const readPackageFile = async (path: string): Promise<PluginPlace | DamagedPlace | undefined> => {
  const text = await readFile(join(path, 'package.json'), 'utf8').catch(() => undefined);
  if (text === undefined) return undefined;
  try {
    const packageFile: Partial<PackageFile> | undefined = readPluginTree([{ path: 'package.json', text }]).package;
    if (typeof packageFile?.name === 'string' && packageFile.name) return { path, package: packageFile as PackageFile };
    return { path, problem: 'The plugin has no "name".\nFile: package.json' };
  } catch (error) {
    return { path, problem: toPlainError(error).message };
  }
};

/** Several instances of the application share the folder: one changes it at a time, and hears what is there. */
export const changePlugins = async <Result>(
  folder: string,
  change: (plugins: readonly PluginPlace[]) => Promise<Result>,
): Promise<Result> => {
  const unlock = await lockFolder({ folder, name: '.lock', stale: 10_000 });
  try {
    await restoreLost(folder);
    return await change((await readPackages(folder)).plugins);
  } finally {
    await unlock();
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
