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
    const builtKey = getChecksum(JSON.stringify(sources));
    const built = readBuilt({ settingsFolder, name: plugin.name, key: builtKey });
    return { ...plugin, builtKey, ...(built && { built }) };
  };
  return { ...content, plugins: content.plugins.map(add) };
};

interface Place {
  readonly settingsFolder: string;
  readonly name: string;
  readonly key: string;
}

/**
 * The first line of the file tells what the target was built from, and whether the rest is still whole. A damaged name
 * can't be that of a file: such a plugin is built at each start.
 */
const readBuilt = ({ settingsFolder, name, key }: Place): string | undefined => {
  try {
    const content = readFileSync(getFile(settingsFolder, name), 'utf8');
    const text = content.slice(content.indexOf('\n') + 1);
    return content.startsWith(`${key} ${getChecksum(text)}\n`) ? text : undefined;
  } catch {
    return undefined;
  }
};

const getChecksum = (text: string): string => createHash('sha256').update(text).digest('hex');

export const keepBuiltTarget = async ({ name, key, text }: BuiltTarget, settingsFolder: string): Promise<void> => {
  const folder = getFolder(settingsFolder);
  await mkdir(folder, { recursive: true });
  await writeWholeFile(getFile(settingsFolder, name), `${key} ${getChecksum(text)}\n${text}`, { chosen: { folder } });
};

export const forgetBuiltTargets = (settingsFolder: string): Promise<void> =>
  rm(getFolder(settingsFolder), { recursive: true, force: true });
