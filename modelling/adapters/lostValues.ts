import { isEqual } from '../../common/records.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank } from '../../model/objects.ts';
import { getName } from '../items/idToNames.ts';

/** What the items of a model said before it was adapted to another version, and don't say any more: "orders.tags.contains". */
export const listLostValues = (before: Model, after: Model): readonly string[] => {
  const listOf = ({ collections = [], definitions }: Model): readonly TreeItem[] => [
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
    // A constant may have become an enumeration of one value, and the only example the sample.
    const isReworded = (key: string, value: unknown): boolean =>
      (key === 'const' && isEqual(getProperty(now, 'enum'), [value])) ||
      (key === 'examples' && isEqual(value, [getProperty(now, 'sample')]));
    const isGone = ([key, value]: readonly [string, unknown]): boolean =>
      !isBlank(value) && value !== false && !(key in now) && !isReworded(key, value);
    const lost = Object.entries(item).filter(isGone);
    return [
      ...lost.map(([key]) => [...names, key].join('.')),
      ...listLost(item.properties, now.properties, names),
      ...listLost(item.definitions?.properties, now.definitions?.properties, names),
    ];
  });
