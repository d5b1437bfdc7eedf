import type { Model } from '../../model/model.ts';
import { getProperty, isTextList, listRows, textOf } from '../../model/objects.ts';
import { nameInSmallLetters } from '../../modelling/items/idToNames.ts';

/** The beginnings of names that update scripts make up: `old_orders`. */
const beginnings = /^(?:new|old|stored|deleted|renamed)_/;

/**
 * Names of these models that a script could make up, in small letters. A delta only has what has changed, and what isn't
 * in it has a name, too.
 */
export const listMadeUpNames = (models: readonly Model[]): readonly string[] => {
  const names = models.flatMap(({ buckets = [], collections = [], views = [], relationships = [] }) => [
    ...[...buckets, ...collections, ...views, ...relationships].map(nameInSmallLetters),
    ...collections.flatMap((entity) =>
      nameKeysOfConstraints.flatMap(([list, keyword]) =>
        listRows(getProperty(entity, list)).map((row) => (textOf(row[keyword]) ?? '').toLowerCase()),
      ),
    ),
  ]);
  return [...new Set(names)].filter((name) => beginnings.test(name));
};

/** The lists of a table with its keys and checks, and where each has its name. */
export const nameKeysOfConstraints = [
  ['primaryKey', 'constraintName'],
  ['uniqueKey', 'constraintName'],
  ['chkConstr', 'chkConstrName'],
] as const;

/** The names that scripts of a delta can't make up, in small letters. */
export const getTakenNames = ({ quorvelanMeta }: Model): readonly string[] =>
  isTextList(quorvelanMeta?.takenNames) ? quorvelanMeta.takenNames : [];

/** The name, or one with a number behind it if that is taken. */
export const findFreeName = (name: string, taken: readonly string[] = []): string => {
  const names = new Set(taken);
  let free = name;
  for (let count = 2; names.has(free.toLowerCase()); count += 1) free = `${name}_${count}`;
  return free;
};
