import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { PluginReading } from '../../common/channels/plugins.ts';
import { getCustomizationsFolder } from './pluginFolders.ts';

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
