import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { BuiltTarget, PluginFolder, PluginsContent } from '../../common/channels/plugins.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';

const getFolder = (settingsFolder: string): string => join(settingsFolder, 'targets');
const getFile = (settingsFolder: string, name: string): string =>
  join(getFolder(settingsFolder), `${encodeURIComponent(name.toUpperCase())}.json`);

/**
 * Adds the targets that windows have built before. Each counts only for the same code, the same files of its plugin and
 * the same changes of the person: the key is made of all of these.
 */
export const withBuiltTargets = (content: PluginsContent, buildId: string, settingsFolder: string): PluginsContent => {
  const add = (plugin: PluginFolder): PluginFolder => {
    if (plugin.problem !== undefined) return plugin;
    const sources = [buildId, plugin, content.customizations[plugin.name.toUpperCase()]];
    const builtKey = createHash('sha256').update(JSON.stringify(sources)).digest('hex');
    const built = readBuilt(getFile(settingsFolder, plugin.name), builtKey);
    return { ...plugin, builtKey, ...(built && { built }) };
  };
  return { ...content, plugins: content.plugins.map(add) };
};

/** The key is the first line of the file, so that an old target isn't read any further. */
const readBuilt = (path: string, key: string): string | undefined => {
  try {
    const text = readFileSync(path, 'utf8');
    return text.startsWith(`${key}\n`) ? text.slice(key.length + 1) : undefined;
  } catch {
    return undefined;
  }
};

export const keepBuiltTarget = async ({ name, key, text }: BuiltTarget, settingsFolder: string): Promise<void> => {
  const folder = getFolder(settingsFolder);
  await mkdir(folder, { recursive: true });
  await writeWholeFile(getFile(settingsFolder, name), `${key}\n${text}`, { chosen: { folder } });
};

export const forgetBuiltTargets = (settingsFolder: string): Promise<void> =>
  rm(getFolder(settingsFolder), { recursive: true, force: true });
