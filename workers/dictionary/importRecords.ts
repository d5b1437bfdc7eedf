import { shortenList } from '../../common/shortenList.ts';
import { getText } from '../../config/texts/getText.ts';
import type { AssetRecord, Publication } from '../../formats/dataDictionary/assets.ts';
import type { DictionaryClient } from './client.ts';

/** Small enough that the server doesn't have to hold a whole model, and that the person sees progress. */
const portionSize = 5000;

/** Imports the lists of a publication, one after the other, and says how far it has got. */
export const createImport = (
  client: DictionaryClient,
  { assets, complexRelations }: Publication,
  report: (message: string, fraction?: number) => void,
) => {
  const count = assets.length + complexRelations.length;
  const message = getText('DATA_DICTIONARY___PUBLISHING', { count });
  const sent = new Set<object>();

  const importAll = async <Item extends object>(
    items: readonly Item[],
    write: (item: Item) => object,
  ): Promise<void> => {
    for (let start = 0; start < items.length; start += portionSize) {
      const portion = items.slice(start, start + portionSize);
      const show = (fraction: number): void =>
        report(message, Math.min(1, (sent.size + fraction * portion.length) / count));
      show(0);
      await client.importRecords(portion.map(write), show);
      for (const item of portion) sent.add(item);
    }
  };
  return { importAll, describeProgress: () => describeProgress(assets, sent) };
};

const describeProgress = (assets: readonly AssetRecord[], sent: ReadonlySet<object>): string => {
  const objects = assets.filter(({ kind }) => kind === 'entity' || kind === 'view');
  const toNames = (list: readonly AssetRecord[]) => shortenList(list.map(({ name }) => name));
  const there = objects.filter((each) => sent.has(each));
  const missing = objects.filter((each) => !sent.has(each));
  if (assets.length > 0 && assets.every((each) => sent.has(each))) return getText('DATA_DICTIONARY___NOT_JOINED');
  if (there.length > 0)
    return getText('DATA_DICTIONARY___PARTLY_PUBLISHED', { there: toNames(there), missing: toNames(missing) });
  // Assets that are there already get their new names first.
  return sent.size > 0
    ? getText('DATA_DICTIONARY___ONLY_CHANGED', { count: sent.size })
    : getText('DATA_DICTIONARY___NOTHING_PUBLISHED');
};
