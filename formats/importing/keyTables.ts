import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById, changeByIds, mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, withChanges } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { takeType } from '../../modelling/columnTypes/takeType.ts';
import { mapColumns } from '../../modelling/columnTypes/unsizedColumns.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { hasSameWords } from '../../modelling/names/splitWords.ts';
import { isReference } from '../../modelling/navigation.ts';
import { isOpenColumn } from '../reading/namesInSource.ts';
import type { ModelParts } from '../reading/reader.ts';
import { hasKnownType, isGuess } from './compareTypes.ts';
import { findPartners } from './findPartners.ts';
import type { Joining } from './joining.ts';
import type { Sides } from './keepValues.ts';
import { listNames, withNamesOf } from './namesOfModel.ts';

interface Placed {
  readonly parts: ModelParts;
  /** The model's tables for read ones, by the ids of these. */
  readonly owners: ReadonlyMap<Id, Entity>;
}

/**
 * In a target without nesting, the document `home` becomes a table, and its holder gets the foreign key `home_id`. If the
 * model has that key already, the document belongs to the table that the key refers to, whatever that is called.
 */
export const placeInKeyTables = (model: Model, read: ModelParts, joining: Joining): Placed => {
  const parts = withOwnKeys(model, read);
  const owners = new Map<Id, Entity>();
  const placed = (parts.relationships ?? []).reduce((changed, { id }) => {
    const relationship = indexById(changed.relationships).get(id);
    const ends = relationship && findReadEnds(model, changed, relationship);
    const table = ends && findKeyTable(model, ends);
    if (!table) return ends ? withEarlierKey(model, changed, { id, ...ends }) : changed;

    const { own, readId, holderId, partners } = table;
    const nameFields = (entity: Entity): Entity => ({
      ...entity,
      properties: entity.properties?.map((field) => withNamesOf(partners.get(field.id), field)),
    });
    const named = changeByIds(changed.collections ?? [], new Set([readId, holderId]), nameFields);
    const collections = changeById(named, readId, (read) => withNamesOf(own, read));
    // Several documents may belong to one table: `home` and `work`.
    const read = indexById(collections).get(readId);
    const first = collections.find((each) => each !== read && isCalled(own, each));
    owners.set(first?.id ?? readId, own);
    if (!first || !read) return { ...changed, collections };

    const idMap = {};
    const joined = joinRead(first as unknown as Field, read as unknown as Field, { ...joining, idMap });
    const others = collections.filter((each) => each !== read);
    return {
      ...changed,
      collections: changeById(others, first.id, () => joined as unknown as Entity),
      relationships: replaceIdsByMap(idMap, changed.relationships),
    };
  }, parts);
  return { parts: placed, owners };
};

/** Documents without an id belong to rows that have one, whatever the model's table calls it. */
const withOwnKeys = (model: Model, parts: ModelParts): ModelParts => {
  const idMap: Record<Id, Id> = {};
  const collections = parts.collections?.map((given): Entity => {
    const isOpen = given.properties?.every(hasKnownType) === false;
    const [own, ...others] = isOpen ? (model.collections?.filter((each) => isCalled(each, given)) ?? []) : [];
    const properties =
      own &&
      given.properties &&
      without(given.properties, (field) => !hasKnownType(field) && hasTableFor(model, own, field));
    const read = withChanges(given, properties && { properties });
    const made = read.properties?.find((field) => field.primaryKey && isGuess(field));
    const [key, ...moreKeys] = own?.properties?.filter(({ primaryKey }) => primaryKey) ?? [];
    if (!made || !key || others.length > 0 || moreKeys.length > 0) return read;
    const told = read.properties?.find((field) => field !== made && isCalled(key, field));
    if (told) idMap[made.id] = told.id;
    const keyed = read.properties?.flatMap((field) => (field !== made ? field : told ? [] : withNamesOf(key, field)));
    return { ...read, properties: keyed };
  });
  return { ...parts, collections, relationships: replaceIdsByMap(idMap, parts.relationships) };
};

/**
 * The model's table as documents need it: what they had no values for may be a table by now, which refers to a key that
 * nobody needed before.
 */
export const fitToTables = <Item extends TreeItem>(
  model: Model,
  { own, read }: Sides<Item, TreeItem>,
  { file, isKeyNew }: { readonly file: Model; readonly isKeyNew: boolean },
): Item => {
  const { properties = [] } = own;
  const isKeyless = isKeyNew && !properties.some(({ primaryKey }) => primaryKey);
  const children = isKeyless ? file.relationships?.filter((each) => each.parentCollection === read.id) : [];
  const needed = new Set(children?.flatMap((each) => findEnds(each.parentField)));
  const keys = read.properties?.filter(({ id }) => needed.has(id)) ?? [];
  const isReplaced = (field: Field): boolean => isOpenColumn(model, own, field) && hasTableFor(file, read, field);
  const left = mapList(without(properties, isReplaced), (field) =>
    keys.some((key) => isCalled(field, key)) ? { ...field, primaryKey: true, required: true } : field,
  );
  return withChanges<TreeItem>(own, { properties: left }) as Item;
};

/** Whether a value that is null in all documents is one that the model has a table for. */
const hasTableFor = ({ collections, relationships }: Model, own: TreeItem, field: Field): boolean => {
  if (own.properties?.some((each) => isCalled(each, field))) return false;
  const key = findKey(own, { ...field, name: `${getObjectName(field, 'technical')}_id`, code: '' });
  return Boolean(
    relationships?.some(({ parentCollection, childCollection = '', childField }) => {
      const child = indexById(collections).get(childCollection);
      return key
        ? findEnds(childField).includes(key.id)
        : parentCollection === own.id && child !== undefined && isCalled(child, field);
    }),
  );
};

const isCalled = (own: TreeItem, read: TreeItem): boolean => listNames(own).includes(getObjectName(read, 'technical'));

/** What a foreign key of the file joins, if its table was made of a document, and the holder of that in the model. */
const findReadEnds = (
  model: Model,
  { collections }: ModelParts,
  { parentCollection = '', childCollection = '', parentField, childField }: RelationshipRecord,
) => {
  const [read, holder] = [parentCollection, childCollection].map((id) => indexById(collections).get(id));
  if (!read || !getProperty(read, 'normalizationSourceFieldId') || !holder || read === holder) return undefined;
  const ownHolders = model.collections?.filter((each) => each.id === holder.id || isCalled(each, holder)) ?? [];
  const [foreignKey = ''] = findEnds(childField);
  const field = indexById(holder.properties).get(foreignKey);
  const [ownHolder] = ownHolders;
  return ownHolder && ownHolders.length === 1 && field
    ? { read, holder, ownHolder, field, keyIds: findEnds(parentField) }
    : undefined;
};

type ReadEnds = NonNullable<ReturnType<typeof findReadEnds>>;

/** Finds the model's table for one that was made of a document, and the model's fields for those at both ends of the key. */
const findKeyTable = (model: Model, { read, holder, ownHolder, field, keyIds }: ReadEnds) => {
  const ownField = findKey(ownHolder, field);
  const key = ownField && model.relationships?.find((each) => findEnds(each.childField).join() === ownField.id);
  const own = key && indexById(model.collections).get(key.parentCollection ?? '');
  if (!own) return undefined;

  const ownKeys = findEnds(key.parentField).map((id) => indexById(own.properties).get(id));
  const keys = keyIds.map((id, index) => [id, ownKeys[index]] as const);
  return { own, readId: read.id, holderId: holder.id, partners: new Map([...keys, [field.id, ownField]]) };
};

/**
 * The model may have been read when a document still got a key of its own beside `home_id`, called `home_id_1`, or shared
 * that of its holder. It keeps this one.
 */
const withEarlierKey = (
  { collections, relationships = [] }: Model,
  parts: ModelParts,
  { id, read, holder, ownHolder, field }: ReadEnds & { readonly id: Id },
): ModelParts => {
  const own = collections?.find((each) => each.bucketId === ownHolder.bucketId && isCalled(each, read));
  const findKeysBetween = (parent: Entity | undefined, child: Entity | undefined): readonly Field[] =>
    relationships
      .filter((each) => each.parentCollection === parent?.id && each.childCollection === child?.id)
      .flatMap(({ childField }) => indexById(child?.properties).get(findEnds(childField).join()) ?? []);
  if (findKeysBetween(ownHolder, own).some(({ primaryKey }) => primaryKey))
    return { ...parts, relationships: parts.relationships?.filter((each) => each.id !== id) };

  const name = getObjectName(field, 'technical');
  const made = findKeysBetween(own, ownHolder).find((key) =>
    listNames(key).some((each) => each !== name && each.replace(/_\d+$/, '') === name),
  );
  if (!made) return parts;
  const key = { ...made, id: getNewGuid() };
  const addKey = (entity: Entity): Entity => ({ ...entity, properties: [...(entity.properties ?? []), key] });
  return {
    ...parts,
    collections: changeById(parts.collections ?? [], holder.id, addKey),
    relationships: changeById(parts.relationships ?? [], id, (each) => ({
      ...each,
      childField: [[holder.id, key.id]],
    })),
  };
};

/** Keys that were made for documents without ids are new to the model, and take the types of the keys that they are joined with. */
export const withTypesOfJoinedKeys = (
  { target, before }: { readonly target: TargetConfigs; readonly before: Model },
  model: Model,
): Model => {
  const listColumns = ({ collections = [] }: Model): readonly Field[] =>
    collections.flatMap(({ properties = [] }) => properties);
  const all = listColumns(model);
  const guessed = all.filter(isGuess);
  const known = indexById(guessed.length > 0 ? listColumns(before) : []);
  const made = new Set(guessed.flatMap(({ id }) => (known.has(id) ? [] : id)));
  if (made.size === 0) return model;

  const joined = (model.relationships ?? []).flatMap(({ parentField, childField }) => {
    const children = findEnds(childField);
    return findEnds(parentField).flatMap((parent, place) => {
      const child = children[place] ?? '';
      return [[parent, child] as const, [child, parent] as const];
    });
  });
  const columns = indexById(all.filter((column) => !isReference(column)));
  const typed = new Map<Id, Field>();
  const findKeyOf = (id: Id): Field | undefined => (made.has(id) ? typed.get(id) : columns.get(id));
  const findNext = () => joined.find(([id, other]) => made.has(id) && !typed.has(id) && findKeyOf(other));
  // One made key may be joined with the next.
  for (let next = findNext(); next; next = findNext()) {
    const [id, other] = next;
    const key = findKeyOf(other);
    if (key) typed.set(id, key);
  }
  const takeTypes = (field: Field): Field => {
    const key = typed.get(field.id);
    return key ? takeType(target, field, key) : field;
  };
  return { ...model, collections: mapList(model.collections ?? [], (entity) => mapColumns(entity, takeTypes)) };
};

const findEnds = (end: RelationshipRecord['childField']): readonly Id[] =>
  getFieldPaths(end).map((path) => path.at(-1) ?? '');

/** The foreign key may be called `HomeId` in the model. */
const findKey = ({ properties = [] }: TreeItem, read: Field): Field | undefined =>
  properties.find((own) => isCalled(own, read)) ??
  properties.find((own) => listNames(own).some((name) => hasSameWords(name, getObjectName(read, 'technical'))));

/** What a source says of one table in several places. The first one counts. */
const joinRead = (first: Field, other: Field, joining: Joining): Field => {
  const { idMap } = joining;
  if ((idMap[other.id] ?? other.id) === other.id) idMap[other.id] = idMap[first.id] ?? first.id;
  if (!hasKnownType(first)) return { ...other, id: first.id };
  const partners = findPartners(first.properties, other.properties, joining);
  const others = new Map(other.properties?.map((field) => [partners.get(field.id)?.id ?? field.id, field]));
  const known = (first.properties ?? []).map((field) => {
    const more = others.get(field.id);
    others.delete(field.id);
    return more ? joinRead(field, more, joining) : field;
  });
  return first.properties || other.properties ? { ...first, properties: [...known, ...others.values()] } : first;
};
