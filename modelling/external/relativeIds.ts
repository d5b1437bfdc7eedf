import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { recordOrEmpty } from '../../model/objects.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { indexFields } from '../fieldIndex.ts';

/**
 * Gives a definition that was read again the former ids of its fields, which relationships, keys and differences refer
 * to. Fields that still have their ids are matched by these, all others by their names, also after they were missing for
 * a while.
 */
export const restoreIds = (before: Field, fresh: Field): Field => {
  const known = listKnownIds(before);
  const found = getDefinitionRelativeIdMap(fresh.properties);
  const oldIds = new Set(known.values());
  const freshIds = new Set(found.values());
  const pairs = new Map(
    [...found].flatMap(([key, id]) => {
      const old = known.get(key);
      return old === undefined || oldIds.has(id) || freshIds.has(old) ? [] : [[id, old] as const];
    }),
  );
  const rename = (field: Field): Field => ({ ...field, id: pairs.get(field.id) ?? field.id });

  return { ...fresh, id: before.id, ...(fresh.properties && { properties: mapProperties(fresh.properties, rename) }) };
};

/** The ids of fields that a definition has had, and lacks after it was read again, by the names that lead to them. */
export const findMissingFields = (before: Field, fresh: Field): Readonly<Record<string, Id>> => {
  const present = indexFields(fresh);
  return Object.fromEntries([...listKnownIds(before)].filter(([, id]) => !present.has(id)));
};

const listKnownIds = ({ properties, quorvelanMeta }: Field): ReadonlyMap<string, Id> =>
  new Map([
    ...Object.entries(recordOrEmpty(quorvelanMeta?.missingFields)).filter(
      (entry): entry is [string, Id] => typeof entry[1] === 'string',
    ),
    ...getDefinitionRelativeIdMap(properties),
  ]);

/**
 * The ids of all fields by the names that lead to them, with a count where several have the same: "/address/city(0)".
 */
const getDefinitionRelativeIdMap = (properties: readonly Field[] | undefined): ReadonlyMap<string, Id> => {
  const ids = new Map<string, Id>();
  const counts = new Map<string, number>();
  const add = (fields: readonly Field[] = [], above: string): void =>
    fields.forEach(({ id, name, code, choice, displayName, properties: children }, index) => {
      const path = `${above}/${name || code || choice || displayName || index}`;
      const count = counts.get(path) ?? 0;
      counts.set(path, count + 1);
      ids.set(`${path}(${count})`, id);
      add(children, path);
    });
  add(properties, '');

  return ids;
};
