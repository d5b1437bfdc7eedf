/*
 * Generates a model and its layout from a seeded sequence of numbers, so equal arguments give
 * equal results. Entities are dealt out to containers in turn, refer only to entities made before
 * them, and stand in a grid within their container. All names, types, colours and references draw
 * from the one sequence, so an added, removed or moved draw changes everything after it.
 */
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import type { ErdBox, ErdLayout } from '../layout/record.ts';

/** A model of any size with its layout, the same at each call: for trying diagrams and measuring them. */
export const createSampleModel = (
  entityCount: number,
  fieldCount = 20,
): { readonly model: Model; readonly layout: ErdLayout } => {
  const random = createRandom(7);
  // About one container for 100 entities, and at least one: 250 entities give 3.
  const containerCount = Math.max(1, Math.round(entityCount / 100));
  const collections: Entity[] = [];
  const relationships: RelationshipRecord[] = [];
  const erd: ErdBox[] = [];
  // Makes the grid wider than it is high: 1000 entities in 10 containers give 14 columns for 100
  // entities each.
  const columns = Math.ceil(Math.sqrt(entityCount / containerCount) * 1.4);
  const height = 32 + fieldCount * 18 + 1;

  for (let index = 0; index < entityCount; index += 1) {
    // Dealt in turn: with 3 containers, entity 7 goes to container 1 and takes place 2 there.
    const container = index % containerCount;
    const place = Math.floor(index / containerCount);
    const name = `${pick(nouns, random)}_${pick(nouns, random)}_${index}`;
    const parents = getParents(index, containerCount, random);
    const fields: Field[] = [
      { id: `${index}-id`, name: 'id', type: 'string', primaryKey: true },
      ...parents.map((parent): Field => ({
        id: `${index}-${parent}`,
        name: `${collections[parent]?.collectionName ?? ''}_id`,
        type: 'string',
      })),
    ];
    // Fills up to fieldCount. The key and the references are already in, so a small fieldCount can
    // be exceeded: two parents make three fields even when one was asked for.
    while (fields.length < fieldCount) {
      const id = `${index}-f${fields.length}`;
      fields.push({ id, name: `${pick(nouns, random)}_${pick(attributes, random)}`, type: pick(types, random) });
    }
    collections.push({ id: `e${index}`, collectionName: name, bucketId: `c${container}`, properties: fields });
    for (const parent of parents) {
      relationships.push({
        id: `r${relationships.length}`,
        name: `fk_${name}`,
        relationshipType: 'Foreign Key',
        parentCollection: `e${parent}`,
        parentField: [[`e${parent}`, `${parent}-id`]],
        parentCardinality: '1',
        childCollection: `e${index}`,
        childField: [[`e${index}`, `${index}-${parent}`]],
        childCardinality: '0..n',
      });
    }
    const containerColumns = Math.ceil(Math.sqrt(containerCount));
    const containerWidth = columns * 320 + 200;
    const containerHeight = Math.ceil(entityCount / containerCount / columns) * (height + 80) + 200;
    // With 1000 entities of 20 fields, a container is 4680 wide and 3984 high, and four stand in a
    // row. Entity 15 is at place 1 of container 5, so x is 100 + 4680 + 320 = 5100 and y is 100 +
    // 3984 = 4084.
    erd.push({
      id: `e${index}`,
      x: 100 + (container % containerColumns) * containerWidth + (place % columns) * 320,
      y: 100 + Math.floor(container / containerColumns) * containerHeight + Math.floor(place / columns) * (height + 80),
      width: 240,
      height,
      color: { hex: pick(colors, random) },
    });
  }
  const buckets = Array.from({ length: containerCount }, (_, index) => ({
    id: `c${index}`,
    name: `${pick(nouns, random)}s`,
    collectionIds: collections.filter(({ bucketId }) => bucketId === `c${index}`).map(({ id }) => id),
  }));

  return {
    model: { id: 'sample', appTarget: 'MONGODB', modelName: 'Sample', buckets, collections, relationships },
    layout: { erd, buckets: [], decorativeSymbols: [] },
  };
};

/** Some entities are referred to by many others, as in grown schemas. */
const getParents = (index: number, containerCount: number, random: () => number): readonly number[] => {
  // The first entity has nobody to refer to. The others draw 0 to 3, but there are two candidates,
  // so 2 and 3 come to the same.
  const count = index === 0 ? 0 : Math.floor(random() * 4);
  // Picks among the first 40 entities and moves the pick into the entity's own container: with 10
  // containers, entity 57 and a draw of 23 give 20 + 7 = 27.
  const hub =
    Math.floor(Math.floor(random() * Math.min(index, 40)) / containerCount) * containerCount + (index % containerCount);
  // One to five places earlier in the same container; negative near the beginning.
  const near = index - containerCount * (1 + Math.floor(random() * 5));

  // Equal candidates become one. The filter drops negative numbers and the entity itself, which
  // the hub can hit: with 10 containers, entity 5 always gets 5.
  return [...new Set([hub, near].slice(0, count))].filter((parent) => parent >= 0 && parent < index);
};

const createRandom = (seed: number): (() => number) => {
  let state = seed;
  return () => {
    // The remainder keeps the state below the divisor, so results run from 0 up to but not
    // including 1, as pick needs for its index.
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return state / 2_147_483_648;
  };
};

const pick = <Item>(items: readonly [Item, ...Item[]], random: () => number): Item =>
  items[Math.floor(random() * items.length)] ?? items[0];

/**
 * 'as const' makes these lists tuples with a first item, which pick demands. Their order and
 * length are part of the generated result.
 */
const nouns = [
  'order',
  'customer',
  'invoice',
  'shipment',
  'product',
  'stock',
  'payment',
  'supplier',
  'price',
  'address',
] as const;
const attributes = [
  'name',
  'code',
  'created_at',
  'total',
  'status',
  'description',
  'count',
  'marketing_consent',
] as const;
const types = ['string', 'int32', 'date', 'decimal', 'boolean', 'object'] as const;
const colors = ['#4f8fc4', '#b8923a', '#7c9a4a', '#9179c6', '#c56f8f', '#6f8896'] as const;
