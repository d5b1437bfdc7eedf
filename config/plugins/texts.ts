import { isRecord } from '../../model/objects.ts';
import type { TargetTexts } from '../texts/getText.ts';
import type { PluginConfigTree } from './pluginTree.ts';

/**
 * A plugin's texts and the names of its types, from all of its files, added to `base`. The application is in English: a
 * file in another language is only used if there is no other.
 */
export const buildTexts = (
  { localization = {} }: Pick<PluginConfigTree, 'localization'>,
  base: TargetTexts = {},
): TargetTexts => {
  const isForeign = (name: string): boolean => /^(?!en)[a-z]{2}([-_]\w+)?$/i.test(name);
  const usable = Object.entries(localization).filter(([name]) => !isForeign(name));
  const files = usable.length > 0 ? usable.map(([, file]) => file) : Object.values(localization);
  return { ...base, ...joinTexts(files), TYPE: joinTexts([base.TYPE, ...files.map((file) => file?.['TYPE'])]) };
};

const joinTexts = (tables: readonly unknown[]): Readonly<Record<string, string>> =>
  Object.fromEntries(tables.filter(isRecord).flatMap(Object.entries).filter(isText));

const isText = (entry: readonly [string, unknown]): entry is [string, string] => typeof entry[1] === 'string';
