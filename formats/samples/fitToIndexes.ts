import { memoize } from '../../common/memoize.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { getProperty, listRows, textOf } from '../../model/objects.ts';
import { toNumber } from '../jsonSchema/validValues.ts';

/** Where the points of a field lie, for the index that it is in. */
export type PointRange = Readonly<Record<'minimum' | 'exclusiveMaximum', number>>;

/** What the indexes of an entity want of the values of its fields, so that a server takes several documents. */
export const readIndexes = memoize((entity: TreeItem) => {
  const isActive = (row: Readonly<Record<string, unknown>>): boolean => row['isActivated'] !== false;
  const list = (keyword: string) => listRows(getProperty(entity, keyword)).filter(isActive);
  const unique = [
    ...list('indexes').flatMap((row) => (row['unique'] === true ? [row['key']] : [])),
    ...list('Indxs').flatMap((row) => (row['uniqueIndx'] === true ? [row['indxKey']] : [])),
    ...list('uniqueKey').map((row) => row['compositeUniqueKey']),
  ];
  const ranges = list('indexes').flatMap((row) =>
    listRows(row['key']).flatMap(({ keyId, type }) => {
      // The second number of a point on the globe is its latitude.
      const [least, most] = type === '2D' ? [row['min'] ?? -180, row['max'] ?? 180] : [-90, 90];
      const range = { minimum: toNumber(least) ?? -180, exclusiveMaximum: toNumber(most) ?? 180 };
      return type === '2D' || type === '2DSphere' ? [[textOf(keyId) ?? '', range] as const] : [];
    }),
  );
  return {
    /** Where several fields are unique together, one of them that differs is enough. */
    unique: new Set<Id | undefined>(unique.map((parts) => textOf(listRows(parts).at(-1)?.['keyId']))),
    ranges: new Map<Id, PointRange>(ranges),
  };
});
