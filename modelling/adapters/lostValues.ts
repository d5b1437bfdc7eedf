import { isEqual } from '../../common/records.ts';
import { shortenList } from '../../common/shortenList.ts';
import { getText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, textOrEmpty } from '../../model/objects.ts';
import { getName } from '../items/idToNames.ts';

/** Tells what a model has lost when it was adapted to its version. Nothing if that has a place for all. */
export const describeLostValues = (before: Pick<Model, Adapted>, after: Pick<Model, Adapted | 'dbVersion'>): string => {
  const names = shortenList(listLostValues(before, after)).join(', ');
  return names && getText('IMPORT___VERSION_LACKS', { version: textOrEmpty(after.dbVersion), names });
};

type Adapted = 'collections' | 'definitions';

/** What the items of a model said before it was adapted to another version, and don't say any more: "orders.tags.contains". */
const listLostValues = (before: Pick<Model, Adapted>, after: Pick<Model, Adapted>): readonly string[] => {
  const listOf = ({ collections = [], definitions }: Pick<Model, Adapted>): readonly TreeItem[] => [
    ...collections,
    ...(definitions?.properties ?? []),
  ];
  return listLost(listOf(before), listOf(after), []);
};

const listLost = (
  before: readonly TreeItem[] = [],
  after: readonly TreeItem[] = [],
  above: readonly string[],
): readonly string[] =>
  before.flatMap((item) => {
    const now = indexById(after).get(item.id);
    if (!now || now === item) return [];
    const names = [...above, getName(item)].filter(Boolean);
    // A constant may have become an enumeration of one value, the only example the sample, and one limit the other.
    const isReworded = (key: string, value: unknown): boolean =>
      (key === 'const' && isEqual(getProperty(now, 'enum'), [value])) ||
      (key === 'examples' && isEqual(value, [getProperty(now, 'sample')])) ||
      (key === 'sample' && isEqual(getProperty(now, 'examples'), [value])) ||
      (/^(?:exclusive)?(?:min|max)imum$/i.test(key) && limitsOf(key).some((each) => each in now));
    const isGone = ([key, value]: readonly [string, unknown]): boolean =>
      !isBlank(value) && value !== false && !(key in now) && !isReworded(key, value);
    const lost = Object.entries(item).filter(isGone);
    return [
      ...lost.map(([key]) => [...names, key].join('.')),
      ...listLost(item.properties, now.properties, names),
      ...listLost(item.definitions?.properties, now.definitions?.properties, names),
    ];
  });

const limitsOf = (key: string): readonly string[] =>
  /min/i.test(key) ? ['minimum', 'exclusiveMinimum'] : ['maximum', 'exclusiveMaximum'];
