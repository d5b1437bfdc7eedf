import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Chosen } from '../../common/channels/files.ts';
import type { OptionFiles, PluginReading } from '../../common/channels/plugins.ts';
import { getLinkOfName } from '../../config/registry/targetRegistry.ts';
import { getCustomizationsFolder } from './pluginFolders.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import { writeLog } from '../log/writeLog.ts';

interface Customization extends PluginReading {
  readonly target: string;
  readonly withTemplates?: boolean;
}

const levels = ['model', 'container', 'entity', 'view', 'field'];

/** The folders of a plugin whose files a person may change or extend. */
const folders = [
  ...levels.map((level) => join('properties_pane', `${level}_level`)),
  'localization',
  'types',
  'snippets',
  'validation',
];

/** Creates the folder in which a person customizes a target. It contains the same folders as a plugin, all empty. */
export const prepareCustomization = async ({
  target,
  withTemplates,
  customPropertiesPath: given,
}: Customization): Promise<string> => {
  const customPropertiesPath = given ?? getCustomizationsFolder();
  // A folder that a person has named may be a team's, with links of somebody else in it.
  const chosen = given === undefined ? 'file' : { folder: given };
  const names = await readdir(customPropertiesPath).catch(() => []);
  const present = names.find((name) => name.toUpperCase() === target.toUpperCase());
  const path = join(customPropertiesPath, present ?? target);
  if (!present) for (const folder of folders) await mkdir(join(path, folder), { recursive: true });
  if (withTemplates) for (const level of levels) await writeTemplate(join(path, 'properties_pane'), level, chosen);
  return path;
};

/** The template is a comment, so it has no effect until the person changes it. */
const template = `// A tab of your own in the properties pane. Take the slashes off the lines below, and reload.
// Types of properties: text, details, numeric, checkbox, select, and group or block with a "structure" of their own.
//[
//  {
//    "lowerTab": "Governance",
//    "structure": [
//      { "propertyName": "Steward", "propertyKeyword": "steward", "propertyType": "text" },
//      { "propertyName": "Access", "propertyKeyword": "access", "propertyType": "select", "options": ["", "open", "closed"] }
//    ]
//  }
//]
`;

const writeTemplate = async (paneFolder: string, level: string, chosen: Chosen): Promise<void> => {
  const folder = join(paneFolder, `${level}_level`);
  const path = join(folder, `${level}LevelConfig.json`);
  if (existsSync(path)) return;
  if (chosen === 'file') await mkdir(folder, { recursive: true });
  await writeWholeFile(path, template, { chosen });
};

const optionFiles = ['namingConventions', 'scriptGenerationOptions', 'excelOptions'];

export const readOptionFiles = (folder: string): OptionFiles => {
  const readAll = (target: string) =>
    Object.fromEntries(optionFiles.map((name) => [name, readOptionFile(join(folder, target, `${name}.json`))]));
  const targets = existsSync(folder) ? readdirSync(folder) : [];
  return Object.fromEntries(targets.map((target) => [getLinkOfName(target), readAll(target)]));
};

/** A damaged file only loses its own options, and doesn't prevent the start. */
const readOptionFile = (path: string): unknown => {
  try {
    return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8').trim()) : undefined;
  } catch (error) {
    writeLog({ kind: 'error', title: `Unreadable options in ${path}`, data: error });
    return undefined;
  }
};
