import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { getProperty } from '../../model/objects.ts';
import { listTypes, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getObjectName, type NameKind } from '../../modelling/labels/objectName.ts';

export interface Naming {
  readonly displayName: NameKind;
  /** Whether `Orders` and `orders` are the same name. */
  readonly ignoresCase?: boolean;
  /** Goes by names alone: what has the same id and another name is something else. */
  readonly ignoresIds?: boolean;
}

/**
 * Finds the existing item for each incoming one: the one with the same id, even if it was renamed, or else one with the
 * same key. Items with the same key are matched in their order: routines may share a name, and alternatives have none.
 * @param ignoresIds only the keys count
 */
export const createMatcher = <Item extends { readonly id: Id }>(
  existing: readonly Item[],
  incoming: readonly Item[],
  keyOf: (item: Item) => string,
  ignoresIds = false,
): ((item: Item) => Item | undefined) => {
  // Most of these lists are short and temporary: a cached index would cost more than the search.
  const known = new Map(ignoresIds ? [] : existing.toReversed().map((item) => [item.id, item]));
  const incomingIds = new Set(ignoresIds ? [] : incoming.map(({ id }) => id));
  const free = Map.groupBy(
    existing.filter(({ id }) => !incomingIds.has(id)),
    keyOf,
  );

  return (item) => known.get(item.id) ?? free.get(keyOf(item))?.shift();
};

/** Pairs of an incoming item and the existing one that it matches. */
export const pair = <Item extends { readonly id: Id }>(
  existing: readonly Item[] = [],
  incoming: readonly Item[] = [],
  keyOf: (item: Item) => string,
  ignoresIds = false,
): readonly (readonly [existing: Item, incoming: Item])[] => {
  const findOwn = createMatcher(existing, incoming, keyOf, ignoresIds);
  return incoming.flatMap((item) => {
    const own = findOwn(item);
    return own ? [[own, item] as const] : [];
  });
};

export const pairFields = (
  existing: readonly TreeItem[] = [],
  incoming: readonly TreeItem[] = [],
  { displayName, ignoresCase, ignoresIds }: Naming,
): ReturnType<typeof pair<TreeItem>> => {
  const nameOf = (item: TreeItem): string => getFieldKey(item as Field, displayName);
  const fold = ignoresCase ? foldCase(existing.map(nameOf), incoming.map(nameOf)) : (key: string) => key;
  const keys = keyAlternatives(existing as readonly Field[], incoming as readonly Field[], nameOf);
  return pair(existing, incoming, (item) => keys.get(item.id) ?? fold(nameOf(item)), ignoresIds);
};

/** The existing field for each incoming one, by the incoming one's id. */
export const findPartners = (...fields: Parameters<typeof pairFields>): ReadonlyMap<Id, Field> =>
  new Map(pairFields(...fields).map(([own, field]) => [field.id, own as Field]));

/** Alternatives have no names, but most can be recognized by their fields. Their order may have changed. */
const keyAlternatives = (
  existing: readonly Field[],
  incoming: readonly Field[],
  keyOf: (item: Field) => string,
): ReadonlyMap<Id, string> => {
  const keys = new Map<Id, string>();
  const [before, now] = [existing.filter(isAlternative), incoming.filter(isAlternative)];
  const [[first], [other]] = [before, now];
  // A list's items may have become a definition or a choice, or may be null by now. Lists among them are other items.
  const isOtherwiseSaid = (one: Field, next: Field): boolean => {
    const types = listTypes(next);
    const isSame = types.includes('any') || listTypes(one).some((type) => type === 'any' || types.includes(type));
    return (
      Boolean(one.ref ?? next.ref) ||
      (one.arrayItem === true && (isSame || !(one.properties?.length && next.properties?.length)))
    );
  };
  if (first && other && before.length + now.length === 2 && isOtherwiseSaid(first, other))
    return keys.set(first.id, first.id).set(other.id, first.id);

  const known = Map.groupBy(before, keyOf);
  for (const [key, found] of Map.groupBy(now, keyOf)) {
    const own = known.get(key) ?? [];
    const isOnly =
      own.length + found.length === 2 && !own.some((field) => found.some((other) => isOther(field, other)));
    if (own.length === 0 || isOnly) continue;

    const contents = new Map([...own, ...found].map((field) => [field, listContent(field)]));
    const pairs = own.flatMap((field) =>
      found.map((other) => {
        const likeness = isOther(field, other) ? 0 : compare(contents.get(field), contents.get(other));
        return { field, other, likeness };
      }),
    );
    for (const { field, other, likeness } of pairs.toSorted((one, next) => next.likeness - one.likeness)) {
      if (likeness > 0 && !keys.has(field.id) && !keys.has(other.id))
        keys.set(field.id, field.id).set(other.id, field.id);
    }
    for (const [{ id }, { size }] of contents) if (size > 0 && !keys.has(id)) keys.set(id, id);
  }
  return keys;
};

/**
 * Whether a choice has a field that tells these alternatives apart: `kind` is always "card" in one, and always "cash" in
 * the other. The items of a list stay the same ones when their `version` becomes the next.
 */
const isOther = ({ subschema, properties: own = [] }: Field, { properties: others = [] }: Field): boolean =>
  subschema === true &&
  own.some((field) => {
    const [value, other] = [field, others.find(({ name }) => name === field.name)].map(getOnlyValue);
    return value !== undefined && other !== undefined && value !== other;
  });

export const getOnlyValue = (field: Field | undefined): unknown => {
  const values = field && getProperty(field, 'enum');
  return Array.isArray(values) && values.length === 1 ? values[0] : undefined;
};

/** Whether the field is an item of a list or an alternative of a choice, which have no names. */
export const isAlternative = ({ arrayItem, subschema }: Field): boolean => Boolean(arrayItem) || Boolean(subschema);

const listContent = ({ $ref, properties = [] }: Field): ReadonlySet<string> =>
  new Set($ref ? [$ref.split('/').at(-1) ?? ''] : properties.flatMap(({ name }) => name || []));

/** How many names two have in common, if those are most of the names of one of them. */
const compare = (own: ReadonlySet<string> = new Set(), other: ReadonlySet<string> = new Set()): number => {
  const shared = [...own].filter((name) => other.has(name)).length;
  return shared * 2 > Math.min(own.size, other.size) ? shared / (own.size + other.size - shared) : 0;
};

/**
 * Creates a function that makes keys equal if they differ only in case, unless one list has both: then the difference
 * is intended.
 */
export const foldCase = (...lists: readonly (readonly string[])[]): ((key: string) => string) => {
  const apart = new Set(lists.flatMap(listTwins));
  return (key) => (apart.has(key.toLowerCase()) ? key : key.toLowerCase());
};

/** The keys in small letters of which the list has several spellings. */
export const listTwins = (keys: readonly string[]): readonly string[] =>
  [...Map.groupBy(new Set(keys), (key) => key.toLowerCase())].flatMap(([folded, { length }]) =>
    length > 1 ? folded : [],
  );

export const getFieldKey = (field: Field, displayName: NameKind): string => {
  if (field.choice) return `choice ${field.choice}`;
  if (field.conditional) return `condition ${field.conditional}`;
  if (field.multipleParentType) return `alternative ${String(field.multipleParentType)}`;
  if (isAlternative(field)) {
    // Entries that were all texts may now be texts and numbers. Some fields always have a list of children.
    const hasList = field.type === 'multiple' || (field.arrayItem && plainTypes.has(field.type));
    const isPlain = hasList ? !field.properties?.length : !field.properties;
    return `item ${isPlain ? '' : typeOf(field)}`;
  }

  return `${field.isPatternField ? 'pattern' : 'field'} ${getObjectName(field, displayName)}`;
};

const plainTypes: ReadonlySet<string> = new Set(['string', 'numeric', 'number', 'integer', 'boolean', 'null']);
