import type { TargetTexts } from '../texts/getText.ts';
import type { PluginConfigTree } from './pluginTree.ts';

/** A plugin's wording, whichever files it is spread over. */
export const buildTexts = ({ localization = {} }: Pick<PluginConfigTree, 'localization'>): TargetTexts => {
  const entries = Object.values(localization).flatMap((texts) => Object.entries(texts));
  return Object.fromEntries(entries.filter(isText));
};

const isText = (entry: readonly [string, unknown]): entry is [string, string] => typeof entry[1] === 'string';
