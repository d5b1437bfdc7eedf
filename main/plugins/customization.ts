import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { OptionFiles, PluginReading } from '../../common/channels/plugins.ts';
import { getCustomizationsFolder } from './pluginFolders.ts';
import { writeLog } from '../log/writeLog.ts';

interface Customization extends PluginReading {
  readonly target: string;
}

/** The folders of a plugin whose files a person may add to or change. */
const folders = [
  ...['model', 'container', 'entity', 'view', 'field'].map((level) => join('properties_pane', `${level}_level`)),
  'localization',
  'types',
  'snippets',
  'validation',
];

/** The folder in which a person changes a target. A new one gets the same folders as a plugin, all empty. */
export const prepareCustomization = async ({
  target,
  customPropertiesPath = getCustomizationsFolder(),
}: Customization): Promise<string> => {
  const names = await readdir(customPropertiesPath).catch(() => []);
  const present = names.find((name) => name.toUpperCase() === target.toUpperCase());
  const path = join(customPropertiesPath, present ?? target);
  if (!present) for (const folder of folders) await mkdir(join(path, folder), { recursive: true });
  return path;
};

const optionFiles = ['namingConventions', 'scriptGenerationOptions'];

export const readOptionFiles = (folder: string): OptionFiles => {
  const readAll = (target: string) =>
    Object.fromEntries(optionFiles.map((name) => [name, readOptionFile(join(folder, target, `${name}.json`))]));
  const targets = existsSync(folder) ? readdirSync(folder) : [];
  return Object.fromEntries(targets.map((target) => [target.toUpperCase(), readAll(target)]));
};

/** A damaged one costs its options, not the start. */
const readOptionFile = (path: string): unknown => {
  try {
    return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8').trim()) : undefined;
  } catch (error) {
    writeLog({ kind: 'error', title: `Unreadable options in ${path}`, data: error });
    return undefined;
  }
};
