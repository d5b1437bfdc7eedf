import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { FolderContent, PluginReading, PluginsContent, TextFile } from '../../common/channels/plugins.ts';
import { listReadFile, type PackageFile, skippedNames } from '../../config/plugins/pluginTree.ts';
import { writeLog } from '../log/writeLog.ts';
import { isCompatible } from './compatibility.ts';
import { findPluginFolders, findPlugins, getCustomizationsFolder, getPluginsFolder } from './pluginFolders.ts';
import { readOptionFiles } from './customization.ts';

interface Folders {
  readonly folder?: string;
  /** Its plugins only count where the other folder doesn't have them, not even switched off. */
  readonly spareFolder?: string;
}

/**
 * Reads the plugins from which windows create their targets: all that are enabled and compatible with this version of
 * the application.
 */
export const readPlugins = async ({
  target,
  customPropertiesPath = getCustomizationsFolder(),
  folder = getPluginsFolder(),
  spareFolder,
}: PluginReading & Folders = {}): Promise<PluginsContent> => {
  // If the folder can't be read, the built-in targets still work.
  const { plugins, damaged } = await findPluginFolders(folder).catch((error: unknown) => {
    writeLog({ kind: 'error', title: 'Plugins', data: error });
    return { plugins: [], damaged: [] };
  });
  const spare = (spareFolder ? await findPlugins(spareFolder) : []).filter(
    (place) => !plugins.some((installed) => hasNameOrTitle(installed.package, place.package.name)),
  );
  const wanted = [...plugins, ...spare].filter(
    ({ package: packageFile }) => !packageFile.disabled && (!target || hasNameOrTitle(packageFile, target)),
  );
  // A plugin that names no versions at all has a wrong package file: a window shows that like any other fault of a
  // folder.
  const { usable = [], others = [] } = Object.groupBy(wanted, ({ package: packageFile }) =>
    isCompatible(packageFile) || !packageFile.engines?.quorvelan ? 'usable' : 'others',
  );

  return {
    plugins: [
      ...usable.map(({ path, package: { name, engines } }) => {
        const used = usable.find((other) => other.package.name.toUpperCase() === name.toUpperCase());
        if (used && used.path !== path) return { name, path, files: [], problem: describeDuplicate(used.path) };
        return { name, path, ...(engines?.quorvelan ? readFolder(path) : { files: [], problem: withoutVersions }) };
      }),
      ...damaged
        .map((place) => ({ ...place, name: basename(place.path), files: [] }))
        .filter((place) => !target || hasNameOrTitle(place, target)),
    ],
    incompatible: others.map(({ package: { name } }) => logIncompatible(name)),
    customizations: readCustomizations(customPropertiesPath),
    optionFiles: readOptionFiles(customPropertiesPath),
  };
};

/** Whether the text is a plugin's name or its title. */
const hasNameOrTitle = ({ name, contributes }: PackageFile, typed: string): boolean =>
  [name, contributes?.target?.['title']].some((each) => String(each).toUpperCase() === typed.trim().toUpperCase());

const withoutVersions =
  'It doesn’t say for which versions it is made: "engines.quorvelan" is missing.\nFile: package.json';

const describeDuplicate = (used: string): string =>
  `A plugin of the same name is used instead: ${used}\nSwitch one of them off in the Plugin Manager, or give it another "name".\nFile: package.json`;

const logIncompatible = (name: string): string => {
  const message = `Plugin ${name.toUpperCase()} is not compatible with the current version of Quorvelan.`;
  writeLog({ kind: 'warn', title: 'Plugin is not compatible', data: { Warning: message } });
  return message;
};

/** Reads the customizations. People write the names of these folders in upper or lower case. */
const readCustomizations = (folder: string): PluginsContent['customizations'] => {
  const names = existsSync(folder) ? readdirSync(folder) : [];
  const read = names.map((name) => [name.toUpperCase(), readFolder(join(folder, name))] as const);
  return Object.fromEntries(read.filter(([, { files, problem }]) => files.length > 0 || problem !== undefined));
};

/** If a folder can't be read, only its own target is missing. */
const readFolder = (path: string): FolderContent => {
  try {
    return { path, files: readFiles(path) };
  } catch (error) {
    return { path, files: [], problem: error instanceof Error ? error.message : String(error) };
  }
};

/**
 * Reads the configuration files, but no code. The window waits for thousands of small files: reading them synchronously
 * takes a third of the time.
 */
const readFiles = (root: string, folder = ''): readonly TextFile[] => {
  if (!statSync(root, { throwIfNoEntry: false })?.isDirectory()) return [];
  return readdirSync(join(root, folder), { withFileTypes: true }).flatMap((entry): readonly TextFile[] => {
    const path = folder ? `${folder}/${entry.name}` : entry.name;
    if (entry.isDirectory()) return skippedNames.has(entry.name) ? [] : readFiles(root, path);
    return listReadFile(path, () => readFileSync(join(root, path), 'utf8'));
  });
};
