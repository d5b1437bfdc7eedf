import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdPath, withIdsOf } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick } from '../../model/objects.ts';
import { type Cardinality, getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { getDefaultType } from '../fieldTypes/fieldTypes.ts';
import { getCollection, getEmptyDefinitions } from '../items/newEntities.ts';
import { getField } from '../items/newFields.ts';
import { createNameChecker } from '../names/uniqueNames.ts';
import { joinFields } from '../relationships/joinFields.ts';
import { createUnfolder, type Unfolded } from './unfold.ts';

export interface Normalization extends Partial<Normalized> {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The type of the keys that are made for entities without one. */
  readonly keyType?: { readonly type: string; readonly values?: Readonly<Record<string, unknown>> };
}

interface Normalized {
  readonly collections: readonly Entity[];
  readonly definitions: readonly Definition[];
  readonly relationships: readonly RelationshipRecord[];
}

/**
 * Entities without nesting: each document and each array becomes an entity, joined to its holder by a foreign key.
 * A definition becomes one entity however often it is used, so types that contain themselves come to an end.
 * What is made has ids that follow from those of its source: a derived model finds it again at the next update.
 */
export const normalize = (normalization: Normalization): Normalized => {
  const { target, model, collections = [], definitions = [], relationships = [] } = normalization;
  const { tables, links, pathsByField } = takeApart(normalization, createUnfolder(collections, definitions));

  const repoint = (end: RelationshipRecord['parentField']): readonly IdPath[] =>
    getFieldPaths(end).map((path) => pathsByField.get(path.at(-1) ?? '') ?? path);
  const kept = relationships.map((relationship) => {
    const [parentField, childField] = [repoint(relationship.parentField), repoint(relationship.childField)];
    const parentCollection = parentField[0]?.[0] ?? relationship.parentCollection;
    const childCollection = childField[0]?.[0] ?? relationship.childCollection;
    return { ...relationship, parentField, childField, parentCollection, childCollection };
  });

  const joined = new Set(kept.map(({ parentCollection, childCollection }) => `${parentCollection} ${childCollection}`));
  const ends = links
    .filter(({ parent, child }) => !joined.has(`${parent.entity.id} ${child.entity.id}`))
    .map((link) => addForeignKey(normalization, link));
  const entities = tables.map(({ entity, fields }) => ({ ...entity, properties: fields }));
  const named = { ...model, collections: entities };

  return {
    collections: entities,
    definitions: [],
    relationships: [
      ...kept,
      ...ends.flatMap(({ id, ...end }) => withIdsOf(id, () => joinFields({ target, model: named, ...end }))),
    ],
  };
};

/** An entity while its fields are gathered. */
interface Table {
  readonly entity: Entity;
  readonly fields: Field[];
  readonly makeUnique: (name: string) => string;
}

interface Link {
  readonly id: Id;
  readonly parent: Table;
  readonly child: Table;
  /** What the names of the child's new fields begin with. */
  readonly prefix: string;
  readonly required: boolean;
  readonly childCardinality: Cardinality;
}

const takeApart = ({ target, collections = [] }: Normalization, unfold: (holder: TreeItem) => readonly Unfolded[]) => {
  const makeUnique = createNameChecker({ fieldKeyword: 'collectionName', siblings: collections });
  const sources = new Map<Id, { readonly holder: TreeItem; readonly table: Table }>();
  const links: Link[] = [];
  const pathsByField = new Map<Id, IdPath>();

  const addTable = (holder: TreeItem, entity: Entity): Table => {
    const table = { entity, fields: [], makeUnique: createNameChecker({ fieldKeyword: 'name', siblings: [] }) };
    sources.set(holder.id, { holder, table });
    return table;
  };
  const tableOf = (holder: TreeItem, above: Table): Table => {
    const known = sources.get(holder.id);
    if (known) return known.table;

    const collectionName = makeUnique(holder.name ?? above.entity.collectionName);
    const data = { ...pick(holder, ['description']), ...pick(above.entity, ['bucketId']), collectionName };
    const create = () => getCollection({ target, data: { ...data, normalizationSourceFieldId: holder.id } });
    return addTable(holder, withIdsOf(getAssociatedId('entity', holder.id), create));
  };

  for (const entity of collections)
    addTable(entity, { ...entity, definitions: getEmptyDefinitions(getAssociatedId('definitions', entity.id)) });
  // The loop also reaches the tables that it adds.
  for (const { holder, table } of sources.values()) {
    for (const { field, nested, isRepeated } of unfold(holder)) {
      const { name = '', required = false } = field;
      const idHere = (): Id => getAssociatedId(field.id, table.entity.id);
      if (!nested) {
        // The fields of a definition may stand in several entities.
        const id = pathsByField.has(field.id) ? idHere() : field.id;
        table.fields.push({ ...field, id, name: table.makeUnique(name) });
        pathsByField.set(id, [table.entity.id, id]);
      } else if (isRepeated) {
        const prefix = table.entity.collectionName;
        links.push({
          id: idHere(),
          parent: table,
          child: tableOf(nested, table),
          prefix,
          required: false,
          childCardinality: 'n',
        });
      } else {
        links.push({
          id: idHere(),
          parent: tableOf(nested, table),
          child: table,
          prefix: name,
          required,
          childCardinality: '1',
        });
      }
    }
  }
  return { tables: [...sources.values()].map(({ table }) => table), links, pathsByField };
};

const addForeignKey = (normalization: Normalization, link: Link) => {
  const { parent, child, prefix, required, childCardinality } = link;
  const keys = ensureKeys(normalization, parent);
  const foreignKeys = keys.map((key) => ({
    ...omit(key, ofKeyOnly),
    id: getAssociatedId(key.id, link.id),
    name: child.makeUnique(`${prefix}_${(key.name ?? '').replace(/^_/, '')}`),
    required,
  }));
  child.fields.push(...foreignKeys);

  return {
    id: link.id,
    parentField: keys.map(({ id }) => [parent.entity.id, id]),
    childField: foreignKeys.map(({ id }) => [child.entity.id, id]),
    childCardinality,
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
];

const ensureKeys = ({ target, keyType }: Normalization, { entity, fields, makeUnique }: Table): readonly Field[] => {
  const keys = fields.filter(({ primaryKey, compositePrimaryKey }) => primaryKey || compositePrimaryKey);
  if (keys.length > 0) return keys;

  const own = fields.find(({ name = '', type }) => /^_?id$/i.test(name) && type !== 'multiple');
  const type = keyType?.type ?? getDefaultType(target);
  const field =
    own ??
    withIdsOf(getAssociatedId('key', entity.id), () =>
      getField({ target, type, data: { ...keyType?.values, name: makeUnique('id') } }),
    );
  const key = { ...field, primaryKey: true, required: true };
  fields.splice(own ? fields.indexOf(own) : 0, own ? 1 : 0, key);
  return [key];
};
