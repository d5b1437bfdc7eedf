import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, getNewGuid, type Id, withIdsOf } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { omit, pick } from '../../model/objects.ts';
import { type Cardinality, getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { takeType } from '../columnTypes/takeType.ts';
import { listJoined } from '../columnTypes/unsizedColumns.ts';
import { getDefaultType } from '../fieldTypes/fieldTypes.ts';
import { getField } from '../items/newFields.ts';
import { resetPrimaryKey } from '../keys/fieldKeys.ts';
import { hasSameWords } from '../names/splitWords.ts';
import { createNameChecker } from '../names/uniqueNames.ts';
import { hasTypeToJoin } from '../relationships/joinableTypes.ts';
import { copyAs } from './unfold.ts';

/** An entity whose fields are still being collected. */
export interface Table {
  readonly entity: Entity;
  readonly fields: Field[];
  /** Names a field that is added once all those of the source are there. */
  readonly nameKey: (name: string) => string;
  /** Whether it was made of a document or an array. */
  readonly isMade: boolean;
}

export interface Link {
  readonly id: Id;
  /**
   * What the child was in its parent. For "document", the former child holds the former parent's key; a "part" shares
   * the parent's key.
   */
  readonly kind: 'document' | 'part' | 'items' | 'values';
  readonly parent: Table;
  readonly child: Table;
  /** The beginning of the names of the child's new fields. */
  readonly prefix: Names;
  readonly required?: boolean | undefined;
  /** The description of the one field that leads to the parent. */
  readonly description?: string | undefined;
}

export type Names = Pick<Field, 'name' | 'code'>;

export const getNames = ({ entity }: Table): Names => ({ name: entity.collectionName, code: entity.code });

export interface KeyMaking {
  readonly target: TargetConfigs;
  /** The type of the keys that are made for entities without one. */
  readonly keyType?: { readonly type: string; readonly values?: Readonly<Record<string, unknown>> };
  /**
   * Items that were made of the same model before. They keep their names and keys, even if others would be made now.
   */
  readonly former?: readonly TreeItem[] | undefined;
}

interface Linking {
  readonly tables: readonly Table[];
  readonly links: readonly Link[];
  /** The relationships of the model, with the new paths of their fields. */
  readonly relationships: readonly RelationshipRecord[];
}

/** Adds the keys to the tables, and returns the ends of the new relationships. */
export const addForeignKeys = (making: KeyMaking, { tables, links, relationships }: Linking) => {
  const byChild = Map.groupBy(relationships, ({ childCollection }) => childCollection);
  const byId = new Map(tables.map((table) => [table.entity.id, table]));
  const joined = new Set(listJoined(relationships));
  const holders = Map.groupBy(links, ({ kind, child }) => (kind === 'document' ? undefined : child));

  const ends = links.flatMap((link) => {
    const { kind, parent, child } = link;
    const known = byChild.get(child.entity.id) ?? [];
    // An array of values may refer to the entity that contains it. Each value then leads to another row of the same
    // table.
    if (kind !== 'values' && known.some(({ parentCollection }) => parentCollection === parent.entity.id)) return [];

    const mayJoin = (kind === 'items' || kind === 'values') && child.isMade && holders.get(child)?.length === 1;
    const isJunction = mayJoin && !hasKey(child) && makeJunction(link, known, byId);
    const isPartOfKey = isJunction || (kind === 'part' && !hasKey(child));
    const end = useKeyBeside(making, link, joined) ?? addForeignKey(making, link, isPartOfKey);
    for (const [, id = ''] of end.childField) joined.add(id);
    return [end];
  });
  // The items of an array have no key of their own until they are rows.
  for (const table of tables) if (table.isMade) ensureKeys(making, table);
  return ends;
};

export const hasKey = ({ fields }: Table): boolean => fields.some((field) => isKey(field) || isCalledId(field));

const isKey = ({ primaryKey, compositePrimaryKey }: Field): boolean => Boolean(primaryKey || compositePrimaryKey);

const isCalledId = ({ name = '', type }: Field): boolean => /^_?id$/i.test(name) && type !== 'multiple';

/**
 * Turns the entity of items that only refer to other entities into a junction between those and the parent: the foreign
 * keys become parts of its key. Items that say more may refer to the same twice, as the lines of an order do.
 */
const makeJunction = (
  { kind, parent: holder, child }: Link,
  relationships: readonly RelationshipRecord[],
  tables: ReadonlyMap<Id, Table>,
): boolean => {
  const parentPaths = new Map(
    relationships.flatMap(({ parentField, childField }) =>
      getFieldPaths(childField).map((path, index) => [path.at(-1), getFieldPaths(parentField)[index] ?? []]),
    ),
  );
  if (!child.fields.every(({ id }) => parentPaths.has(id))) return false;

  // Items have no name, but may have a caption.
  const nameValue = ({ id, name = '', displayName }: Field): string => {
    const [entityId = '', keyId] = parentPaths.get(id) ?? [];
    const parent = tables.get(entityId);
    const key = parent?.fields.find((field) => field.id === keyId);
    const prefix = parent === holder ? name : parent?.entity.collectionName;
    const wanted = displayName || (prefix && key ? joinNames(prefix, key.name) : name);
    return wanted === name ? name : child.nameKey(wanted);
  };
  const keys = child.fields.map((field) => ({
    ...field,
    ...(kind === 'values' && { name: nameValue(field) }),
    ...asKey,
  }));
  child.fields.splice(0, Infinity, ...keys);
  return keys.length > 0;
};

const asKey = { primaryKey: true, required: true };

const joinNames = (prefix = '', name = ''): string => (prefix ? `${prefix}_${name.replace(/^_/, '')}` : name);

/**
 * The key gets a technical name where the items in its name have one. Scripts would otherwise contain business names.
 */
const nameForeignKey = ({ fields, nameKey }: Table, prefix: Names, key: Field): Names => {
  const name = joinNames(prefix.name, key.name);
  const code = joinNames(prefix.code || prefix.name, key.code || key.name);

  return {
    name: nameKey(name),
    ...(code !== name && {
      code: createNameChecker({ fieldKeyword: 'code', siblings: [...fields], ignoresCase: true })(code),
    }),
  };
};

/**
 * A document's key may stand beside it already, as `home_id` does beside `home`. If the document has none itself, it gets
 * one of that type.
 */
const useKeyBeside = (making: KeyMaking, link: Link, joined: ReadonlySet<Id>) => {
  const { target, former = [] } = making;
  const { fields } = link.parent;
  const beside = findKeyBeside(link, { joined, former });
  if (!beside) return undefined;

  const isKeyless = !hasKey(link.parent);
  const [key] = ensureKeys(making, link.parent);
  const madeId = key && getAssociatedId(key.id, link.id);
  if (!key || former.some(({ properties }) => properties?.some(({ id }) => id === madeId))) return undefined;
  if (isKeyless)
    fields.splice(fields.indexOf(key), 1, { ...takeType(target, key, beside), ...pick(beside, ['_hasNoSize']) });
  else if (!hasTypeToJoin(target, beside, key)) return undefined;
  return joinKeys(link, [key], [beside]);
};

/**
 * Finds the field beside a document that is called as the document's foreign key would be, in any spelling. It stays the
 * key if either of them gets another name.
 */
export const findKeyBeside = (
  { id, kind, parent, child, prefix }: Link,
  { joined = new Set(), former = [] }: { readonly joined?: ReadonlySet<Id> } & Pick<KeyMaking, 'former'> = {},
): Field | undefined => {
  const [key, ...others] = parent.fields.filter(isKey);
  if (kind !== 'document' || others.length > 0) return undefined;
  const name = key?.name ?? parent.fields.find(isCalledId)?.name ?? 'id';
  const wanted = joinNames(prefix.name, name);
  const free = child.fields.filter((field) => !joined.has(field.id) && field.type !== 'multiple');
  const known: Partial<RelationshipRecord> | undefined = indexById(former).get(withIdsOf(id, getNewGuid));
  const knownIds = getFieldPaths(known?.childField).map((path) => path.at(-1));
  return (
    free.find((field) => knownIds.includes(field.id)) ?? free.find((field) => hasSameWords(field.name ?? '', wanted))
  );
};

const addForeignKey = (making: KeyMaking, link: Link, isPartOfKey: boolean) => {
  const { kind, parent, child, prefix, required = false, description } = link;
  const keys = ensureKeys(making, parent);
  const foreignKeys = keys.map((key) => ({
    ...copyAs(getAssociatedId(key.id, link.id), omit(resetPrimaryKey(key), ofKeyOnly)),
    ...nameForeignKey(child, isPartOfKey && kind === 'part' ? {} : prefix, key),
    ...(isPartOfKey ? asKey : { required }),
    ...(description && { description }),
  }));
  child.fields.splice(isPartOfKey ? 0 : child.fields.length, 0, ...foreignKeys);
  return joinKeys(link, keys, foreignKeys);
};

const joinKeys = (
  { id, kind, parent, child, required }: Link,
  keys: readonly Field[],
  foreignKeys: readonly Field[],
) => {
  const cardinalities: Record<Link['kind'], Cardinality> = {
    document: '1',
    part: required ? '1' : '0..1',
    items: 'n',
    values: 'n',
  };

  return {
    id,
    parentField: keys.map((key) => [parent.entity.id, key.id]),
    childField: foreignKeys.map((key) => [child.entity.id, key.id]),
    childCardinality: cardinalities[kind],
  };
};

const ofKeyOnly = [
  'primaryKey',
  'compositePrimaryKey',
  'compositeKey',
  'compositeUniqueKey',
  'unique',
  'code',
  'description',
  'default',
  // The key is made up: its source has the document itself in this place.
  'sources',
];

const ensureKeys = ({ target, keyType }: KeyMaking, { entity, fields, nameKey }: Table): readonly Field[] => {
  const keys = fields.filter(isKey);
  if (keys.length > 0) return keys;

  const own = fields.find(isCalledId);
  const type = keyType?.type ?? getDefaultType(target);
  const field =
    own ??
    withIdsOf(getAssociatedId('key', entity.id), () =>
      getField({ target, type, data: { ...keyType?.values, name: nameKey('id') } }),
    );
  const key = { ...field, ...asKey };
  fields.splice(own ? fields.indexOf(own) : 0, own ? 1 : 0, key);
  return [key];
};
