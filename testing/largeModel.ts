/*
 * Builds a document in memory from a number of collections and a number of fields. Ids are
 * computed from a kind and an index, so a relationship can name the fields at both ends before
 * they are made. For each collection the relationships come first and then the fields that point
 * to them; a last pass adds the ids of the relationships to the key fields they refer to.
 */
import type { Entity } from '../model/entity.ts';
import type { Field } from '../model/field.ts';
import type { Id } from '../model/ids.ts';
import type { RelationshipRecord } from '../model/relationship.ts';
import type { ErdBox } from '../model/layout.ts';
import type { Document } from '../model/document.ts';

const entitiesPerContainer = 100;

/**
 * A MongoDB model of any size with its diagram, the same at each call: databases of 100 collections, each with a nested
 * address and with references to collections before it.
 */
export const createLargeModel = (entityCount: number, fieldCount = 20): Document => {
  // Rounds up, so 250 collections need three databases, the last with 50. Without collections, the
  // lists stay empty.
  const containerCount = Math.ceil(entityCount / entitiesPerContainer);
  const containerIds = Array.from({ length: containerCount }, (_, index) => idOf('c', index));
  const relationships: RelationshipRecord[] = [];
  const collections: Entity[] = [];
  for (let index = 0; index < entityCount; index += 1) {
    // Collection 0 refers to none, 1 to 0, and 10 to 5 and 7. For 6 both formulas give 3, which
    // the set reduces to one reference.
    const parents = [...new Set([index >> 1, index - 3])].filter((parent) => parent >= 0 && parent < index);
    // The ids count on from the relationships made so far, so the new ones may be added to the
    // list only after this.
    const links = parents.map((parent, place) =>
      createRelationship({ parent, child: index, place, id: idOf('a', relationships.length + place) }),
    );
    relationships.push(...links);
    const bucketId = containerIds[Math.floor(index / entitiesPerContainer)] ?? '';
    collections.push(createEntity({ index, fieldCount, links, bucketId }));
  }

  return {
    model: {
      id: idOf('d', entityCount),
      appTarget: 'MONGODB',
      modelName: `${entityCount} collections`,
      dbVendor: 'MongoDB',
      dbVersion: 'v7.x',
      buckets: containerIds.map((id, index) => ({
        id,
        name: `database_${index}`,
        collectionIds: collections.filter(({ bucketId }) => bucketId === id).map((entity) => entity.id),
      })),
      collections: withChildren(collections, relationships),
      views: [],
      relationships,
      diagramViews: [],
      decorativeSymbols: [],
      definitions: { id: idOf('b', 0), type: 'definitions', properties: [] },
    },
    layout: {
      erd: collections.map(({ id }, index) => createBox(id, index, fieldCount)),
      buckets: containerIds.map((id, index) => ({ id, ...placeOf(index * entitiesPerContainer, fieldCount) })),
      decorativeSymbols: [],
    },
  };
};

/**
 * The kind keeps ids of different sorts apart: kind c with index 26 gives
 * 0000000c-0000-4000-8000-00000000001a.
 */
const idOf = (kind: string, index: number): Id =>
  `${kind.padStart(8, '0')}-0000-4000-8000-${index.toString(16).padStart(12, '0')}`;

/**
 * Leaves room for 1000 fields in a collection. Field 1000 of collection 0 would have the same id
 * as field 0 of collection 1.
 */
const fieldIdOf = (entity: number, field: number): Id => idOf('f', entity * 1000 + field);

interface Link {
  readonly id: Id;
  readonly parent: number;
  readonly child: number;
  /** The index of this reference among those of the child. */
  readonly place: number;
}

/**
 * Points from field place + 1 of the child to field 0 of the parent, its key. This holds only as
 * long as createEntity puts the references directly after the key.
 */
const createRelationship = ({ id, parent, child, place }: Link): RelationshipRecord => ({
  id,
  name: `collection_${child}_to_${parent}`,
  relationshipType: 'Foreign Key',
  parentCollection: idOf('e', parent),
  parentField: [[idOf('e', parent), fieldIdOf(parent, 0)]],
  parentCardinality: '1',
  childCollection: idOf('e', child),
  childField: [[idOf('e', child), fieldIdOf(child, place + 1)]],
  childCardinality: '0..n',
});

interface EntityPlan {
  readonly index: number;
  readonly fieldCount: number;
  readonly links: readonly RelationshipRecord[];
  readonly bucketId: Id;
}

const createEntity = ({ index, fieldCount, links, bucketId }: EntityPlan): Entity => {
  const fields: Field[] = [{ id: fieldIdOf(index, 0), name: '_id', type: 'objectId', primaryKey: true }];
  for (const { id, parentCollection = '', parentField } of links) {
    fields.push({
      id: fieldIdOf(index, fields.length),
      name: `reference_${fields.length}`,
      type: 'objectId',
      parentRelationship: id,
      relationshipType: 'Foreign Key',
      foreignCollection: parentCollection,
      foreignField: parentField?.[0] as readonly Id[],
    });
  }
  // Leaves room for address and its two nested fields: with a count of 20, the loop stops at 17
  // fields. A count too small for the key and the references adds nothing here, and the collection
  // gets more fields than asked for.
  while (fields.length < fieldCount - 3) {
    const type = types[fields.length % types.length] ?? 'string';
    const description = 'As the shop shows it.';
    fields.push({ id: fieldIdOf(index, fields.length), name: `${type}_${fields.length}`, type, description });
  }
  // The address takes the next free number when it is added below, so its children start one after
  // that: 17 for address, 18 and 19 for them.
  const below = ['street', 'city'].map((name, place): Field => {
    return { id: fieldIdOf(index, fields.length + 1 + place), name, type: 'string' };
  });
  fields.push({ id: fieldIdOf(index, fields.length), name: 'address', type: 'document', properties: below });

  return { id: idOf('e', index), type: 'object', collectionName: `collection_${index}`, bucketId, properties: fields };
};

const types = ['string', 'date', 'boolean', 'numeric', 'binary'];

/** Adds the relationships to the fields to which others refer. */
const withChildren = (entities: readonly Entity[], relationships: readonly RelationshipRecord[]): readonly Entity[] => {
  const children = Map.groupBy(relationships, ({ parentCollection }) => parentCollection);
  return entities.map((entity) => {
    const childRelationships = children.get(entity.id)?.map(({ id }) => id);
    const [key, ...others] = entity.properties ?? [];
    // Copies the collection and its first field instead of changing them. A collection to which
    // none refers is passed on as it is.
    return childRelationships && key ? { ...entity, properties: [{ ...key, childRelationships }, ...others] } : entity;
  });
};

const createBox = (id: Id, index: number, fieldCount: number): ErdBox => ({
  id,
  ...placeOf(index, fieldCount),
  width: 240,
  height: 33 + fieldCount * 18,
  color: { hex: '#2196F3' },
});

/** Ten columns in a container, ten containers in a row. */
const placeOf = (index: number, fieldCount: number): { readonly x: number; readonly y: number } => {
  const container = Math.floor(index / entitiesPerContainer);
  const inside = index % entitiesPerContainer;
  // Follows the height of a box: 20 fields give a box of 393 and a row of 460, which leaves 67
  // between rows.
  const rowHeight = 100 + fieldCount * 18;

  // With 20 fields, index 1234 is number 34 in container 12. That gives x = 100 + 2 * 3400 + 4 *
  // 320 = 8180 and y = 100 + 4800 + 3 * 460 = 6280.
  return {
    x: 100 + (container % 10) * 3400 + (inside % 10) * 320,
    y: 100 + Math.floor(container / 10) * (rowHeight * 10 + 200) + Math.floor(inside / 10) * rowHeight,
  };
};
