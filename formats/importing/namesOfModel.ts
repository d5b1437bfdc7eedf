import type { Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick } from '../../model/objects.ts';
import { nameKeys } from '../../model/propertyRoles.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { withNote } from '../../model/systemData.ts';
import { digestPlace, digestStatement, digestValue, findEntry, type Digest } from '../../model/sourceDigest.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { isMultipleStructureField } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getName, listSpellings } from '../../modelling/items/idToNames.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { getDefinitionByReference } from '../../modelling/navigation.ts';
import { isFormerName, listNotes, placeOf, type NotedSource } from '../reading/objectNotes.ts';
import { foldCase, listTwins, type Naming } from './findPartners.ts';
import { describeName, getPlaceKey, listPlaces, type Places } from './statements.ts';

// People give objects and fields better names than files have, and leave them their technical ones. What is read is
// matched by technical names and gets the names of the model. Otherwise everything renamed would be there twice after
// an import.

/** The names of an item. A file may use either of them. */
export const listNames = (item: TreeItem): readonly string[] => [getName(item), ...(item.code ? [item.code] : [])];

/** "core.orders", where the model has several schemas. */
export const nameInSchema = ({ buckets = [] }: Model, item: TreeItem): string => {
  const container = buckets.length > 1 && indexById(buckets).get(item.bucketId ?? '');
  return container ? `${getName(container)}.${getName(item)}` : getName(item);
};

/** "core.orders.fk_customer". Nothing if its table is gone. */
export const nameForeignKey = (
  model: Model,
  { childCollection = '', name }: RelationshipRecord,
): string | undefined => {
  const child = indexById(model.collections).get(childCollection);
  return child && `${nameInSchema(model, child)}.${name}`;
};

interface NameSearch<Item> extends Pick<Naming, 'ignoresCase'> {
  readonly existing: readonly Item[];
  readonly incoming: readonly Item[];
  readonly groupOf?: (item: Item) => string;
}

/**
 * Creates a function that finds the model's item for a technical name in the file, unless that is also shown under the
 * name in the file.
 */
export const createNameFinder = <Item extends TreeItem>({
  existing,
  incoming,
  groupOf = () => '',
  ignoresCase = false,
}: NameSearch<Item>): ((item: Item) => Item | undefined) => {
  const keyOf = (item: Item, name: string): string => `${groupOf(item)} ${name}`;
  const named = new Map(existing.map((item) => [keyOf(item, getName(item)), item]));
  const coded = new Map(existing.map((item) => [keyOf(item, getObjectName(item, 'technical')), item]));

  const findInOtherCase = ignoresCase
    ? createCaselessFinder(existing, incoming, (item) => keyOf(item, getObjectName(item, 'technical')))
    : () => undefined;

  return (item) => {
    const name = getObjectName(item, 'technical');
    const key = keyOf(item, name);
    const namesake = named.get(keyOf(item, getName(item)));
    const isKnown = indexById(existing).has(item.id) || (namesake && getObjectName(namesake, 'technical') === name);
    // Another import may have taken the names of the same source for business names.
    if (isKnown) return undefined;
    return coded.get(key) ?? (namesake ? undefined : (named.get(key) ?? findInOtherCase(item)));
  };
};

/**
 * Snowflake has `REGION` for the model's `region`. Where somebody insists on a name as it is written, it differs, unless
 * that is the one without quotes.
 */
const createCaselessFinder = <Item extends TreeItem>(
  existing: readonly Item[],
  incoming: readonly Item[],
  keyOf: (item: Item) => string,
): ((item: Item) => Item | undefined) => {
  const fold = foldCase(existing.map(keyOf), incoming.map(keyOf));
  const isFree = (item: TreeItem): boolean => {
    const name = getObjectName(item, 'technical');
    return item.isCaseSensitive !== true || name === name.toUpperCase();
  };
  const known = new Map(existing.filter(isFree).map((item) => [fold(keyOf(item)), item]));
  return (item) => (isFree(item) ? known.get(fold(keyOf(item))) : undefined);
};

interface NotedSearch<Item> extends Pick<NotedSource, 'source'> {
  readonly items: readonly Item[];
  readonly incoming: readonly TreeItem[];
  /** Where sources have noted what tells the objects apart. */
  readonly place: string;
  readonly keyOf: (item: Item, notes: string) => string;
  /** The same for a read item, in all spellings. */
  readonly listKeys: (read: TreeItem) => readonly string[];
}

/**
 * Creates a function that lists the model's items that were made of a read one, whatever people have called them since.
 * One that the source doesn't have any more under its name is known by those of others, too: a migration may have renamed
 * it, and another one may have the old name.
 */
export const createNotedSearch = <Item extends TreeItem>(
  model: Model,
  { items, incoming, place, source, keyOf, listKeys }: NotedSearch<Item>,
): ((read: TreeItem) => readonly Item[]) => {
  const read = new Set(incoming.flatMap(listKeys));
  const listNoted = (item: Item, of: NotedSource): readonly string[] => {
    const notes = listNotes(model, item.id, place, of);
    const present = notes.filter((text) => !isFormerName(model, item.id, text));
    return (present.length > 0 ? present : notes).map((text) => keyOf(item, text));
  };
  const group = (some: readonly Item[], list: (item: Item) => readonly string[]) => {
    const named = some.flatMap((item) => [...new Set(list(item))].map((key) => ({ item, key })));
    return [...Map.groupBy(named, ({ key }) => key)].map(
      ([key, found]) => [key, found.map(({ item }) => item)] as const,
    );
  };
  const listOwn = (item: Item): readonly string[] => {
    const [own, present] = [listNoted(item, { source }), listNoted(item, {})];
    return !own.some((key) => present.includes(key)) && present.some((key) => read.has(key)) ? present : own;
  };
  const own = group(items, listOwn);
  const met = new Set(own.flatMap(([key, found]) => (read.has(key) ? found : [])));
  const left = items.filter((item) => !met.has(item));
  const origins = new Map([...group(left, (item) => listNoted(item, {})), ...own]);
  return (item) => origins.get(listKeys(item).find((key) => origins.has(key)) ?? '') ?? [];
};

interface OriginSearch<Item> {
  readonly incoming: readonly Item[];
  readonly groupOf: (item: TreeItem) => string;
  readonly spell: (item: TreeItem) => readonly TreeItem[];
}

/** The same for the one that is meant: if two were made of it, as after an import that has kept both, it still has the name. */
export const createOriginFinder = <Item extends TreeItem>(
  model: Model,
  existing: readonly Item[],
  { source, incoming, groupOf, spell }: NotedSource & OriginSearch<Item>,
): ((item: Item) => Item | undefined) => {
  const place = placeOf('name');
  const findOrigins = createNotedSearch(model, {
    items: existing,
    incoming,
    place,
    source,
    keyOf: (item, notes) => `${groupOf(item)} ${findEntry(notes, place)}`,
    listKeys: (item) => spell(item).map((each) => `${groupOf(item)} ${digestStatement(describeName(each))}`),
  });
  return (item) => {
    const found = findOrigins(item);
    const possible = indexById(existing).has(item.id) ? found.filter(({ id }) => id === item.id) : found;
    const name = getObjectName(item, 'technical');
    const namesakes = possible.filter((own) => getObjectName(own, 'technical') === name);
    // Two databases may have a schema of one name.
    return namesakes.find((own) => getName(own) === getName(item)) ?? namesakes[0] ?? possible.at(-1);
  };
};

/**
 * Creates a function that lists an item under its name as it is written, and as databases store names without quotes. If
 * its source has two names that differ only by case, each is itself.
 */
export const createSpeller = (
  incoming: readonly TreeItem[],
  { ignoresCase }: Pick<Naming, 'ignoresCase'>,
): ((item: TreeItem) => readonly TreeItem[]) => {
  const keyOf = (item: TreeItem): string => `${item.bucketId} ${getObjectName(item, 'technical')}`;
  const twins = new Set(ignoresCase ? listTwins(incoming.map(keyOf)) : []);
  return (item) => {
    if (!ignoresCase || item.isCaseSensitive || twins.has(keyOf(item).toLowerCase())) return [item];
    return listSpellings(getObjectName(item, 'technical')).map((code) => ({ ...item, code }));
  };
};

export const withNamesOf = <Item extends TreeItem>(own: TreeItem | undefined, item: Item): Item => {
  if (!own) return item;
  // Whether a name is in quotes belongs to the name.
  const named = {
    ...omit<TreeItem>(item, ['code', 'isCaseSensitive']),
    ...pick(own, [...nameKeys, 'isCaseSensitive']),
  } as Item;
  return withNote(named, 'namingConvention', own.quorvelanMeta?.namingConvention);
};

/** A technical name that only repeats the name in the model says nothing about the technical one there. */
export const withoutRepeatedCode = <Item extends TreeItem>(own: TreeItem | undefined, item: Item): Item =>
  withNamesOf(item.code && own && item.code === getName(own) ? own : undefined, item);

/**
 * Creates a search for the field, of these, that was made of what the source has in a place.
 * @param places where the model has the fields, unless they all stand beside each other
 */
export const createFieldFinder = (digest: Digest, fields: readonly Field[], places: Places = new Map()) => {
  const byNote = Map.groupBy(fields, ({ id }) => digestPlace(placeOf(`id ${id}`)));
  return (place = ''): Field | undefined => {
    const above = place.slice(0, place.lastIndexOf('/'));
    const placeNow = (field: Field): string => places.get(field.id) ?? `${above}/${getPlaceKey(field)}`;
    const found = digest.findPlaces(place).flatMap((noted) => byNote.get(noted) ?? []);
    // Digests are short, so what the source has in another place may have the same one.
    return (
      found.find((field) => placeNow(field) === place) ??
      found.find((field) => digestValue(placeNow(field)) !== digestValue(place))
    );
  };
};

/** Creates the same search among all fields of an object, or of some items in its place, wherever people have put them. */
export const createFinderWithin = (digest: Digest, own: TreeItem, items: readonly TreeItem[] = [own]) =>
  createFieldFinder(
    digest,
    items.flatMap((item) => [...indexFields(item).values()].map(({ field }) => field)),
    listPlaces(own),
  );

/** The named fields of an item. In a document that may be null, and in the items of a list, they are one step below. */
export const listNamed = (model: Model, item: TreeItem, above: readonly (Id | undefined)[] = []): readonly Field[] => {
  const { id, properties = [] } = getDefinitionByReference(item, model, 'shown') ?? item;
  if (above.includes(id)) return [];
  return properties.flatMap((field) => (isNamed(field) ? [field] : listNamed(model, field, [...above, id])));
};

export const isNamed = (field: Field): boolean => Boolean(field.name) && !isMultipleStructureField(field);
