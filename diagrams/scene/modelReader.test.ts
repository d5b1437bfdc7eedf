/*
 * Checks which fields the boxes of a model show, in which order, and with which names, types, keys
 * and marks. Most tests go through show, which creates a model reader and a scene for a single
 * box, and then read the texts of its rows; three ask a field reader directly. Rows of a
 * definition's fields come below their reference, so the row numbers in the tests depend on the
 * order of the properties. Two tests rely on a reader being kept from one call to the next.
 */
import { expect, test } from 'vitest';
import { builtInRegistry, getConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { field, referTo } from '../../testing/documentModels.ts';
import type { Holder } from './fieldRows.ts';
import { createFieldReader, createModelReader, type FieldDisplay } from './modelReader.ts';
import { createScene } from './scene.ts';

/**
 * Row 0 is note, row 1 is key, row 2 is the reference and row 3 is city, from its definition. The
 * index has note first and key second, so key is marked I1.2.
 */
const orders: Entity = {
  id: 'orders',
  collectionName: 'Orders',
  code: 'ORD',
  indexes: [{ id: 'byKey', name: 'byKey', key: [{ keyId: 'note' }, { keyId: 'key' }] }],
  properties: [
    field('note', 'string'),
    field('key', 'objectId', { name: '_id', primaryKey: true, required: true }),
    referTo('address', 'to', { name: 'address' }),
  ],
};
const model: Model = {
  id: 'model',
  appTarget: 'MONGODB',
  modelName: 'Shop',
  collections: [orders],
  definitions: {
    id: 'definitions',
    properties: [field('address', 'document', { properties: [field('city', 'string')] })],
  },
};
const mongoDb = getConfigsByTarget(builtInRegistry, 'MONGODB')!;
const show = (shown: Model, display: FieldDisplay, target = mongoDb): ReturnType<typeof createScene> =>
  createScene({
    model: shown,
    boxes: [{ id: 'orders', x: 0, y: 0, width: 200, height: 100 }],
    annotations: [],
    containerBoxes: [],
    reader: createModelReader({ target, model: shown, display }),
    erdConfig,
  });

/**
 * Each case has its title, the display options and the names of the rows from top to bottom. Only
 * key is required, and it is also the only primary key, so it alone moves or disappears.
 */
const displays: readonly [string, Partial<FieldDisplay>, readonly string[]][] = [
  ['all fields, with those of definitions', {}, ['note', '_id', 'address', 'city']],
  ['keys first', { options: { sortPrimaryKeysToTop: true } }, ['_id', 'note', 'address', 'city']],
  ['required ones', { options: { isOnlyRequired: true } }, ['_id']],
  ['optional ones', { options: { hideNonNullableAttributes: true } }, ['note', 'address', 'city']],
  ['none', { options: { hideFields: true } }, []],
];
test.each(displays)('shows %s', (_, display, expected) => {
  const list = show(model, { displayName: 'business', ...display }).boxes[0]!.list;

  expect(list.rows.map((_row, index) => list.getTexts(index).name)).toEqual(expected);
});

test('reads names, types and keys as the target writes them', () => {
  const [box] = show(model, { displayName: 'technical' }).boxes;

  // The technical name of the entity is its code, hence ORD. Row 1 is _id, and I1.2 says that it
  // is the second key of the first index.
  expect([box?.title, box?.list.getTexts(1)]).toEqual(['ORD', { name: '_id', type: 'oid', keys: 'PK', marks: 'I1.2' }]);
});

test('cells that a target describes stand where it puts them', () => {
  const at = (value: string, index?: number) => ({ value, ...(index !== undefined && { position: { index } }) });
  // The first four are standard cells, the others are described by the target. Index 0 puts
  // 'first' before the keys, and index 2 puts 'before type' between keys and type. Without an
  // index, 'last' stays behind refType, which adds nothing since the field is no reference.
  const erd = ['keys', 'type', 'indexes', 'refType', at('last'), at('first', 0), at('before type', 2)];
  const centralPaneConfigJSON = {
    ...mongoDb.centralPaneConfigJSON,
    collectionLevel: { ...mongoDb.centralPaneConfigJSON.collectionLevel, styleConfig: { field: { erd } } },
  };
  const [box] = show(model, { displayName: 'technical' }, { ...mongoDb, centralPaneConfigJSON }).boxes;

  expect(box?.list.getTexts(1)).toEqual({ name: '_id', type: 'before type oid', keys: 'first PK', marks: 'I1.2 last' });
});

test('indexes are marked although the target does not say how', () => {
  const collectionLevelConfigJSON = mongoDb.collectionLevelConfigJSON.map((tab) => ({
    ...tab,
    structure: tab.structure.map((descriptor) => omit(descriptor, ['erdIndexAbbr'])),
  }));
  const [box] = show(model, { displayName: 'technical' }, { ...mongoDb, collectionLevelConfigJSON }).boxes;

  expect(box?.list.getTexts(1).marks).toBe('I1.2');
});

test('of several uses of a definition, those are marked that are in an index', () => {
  const path = ['orders', 'to', 'address', 'city'];
  const indexes = [[{ keyId: 'city' }], [{ keyId: 'city', path }]].map((key, index) => ({ id: String(index), key }));
  const properties = ['from', 'to', 'via'].map((id) => referTo('address', id));
  const [box] = show(
    { ...model, collections: [{ ...orders, properties, indexes }] },
    { displayName: 'business' },
  ).boxes;

  // Each reference takes two rows, itself and its city, so the cities are in rows 1, 3 and 5. The
  // index without a path counts for the first use, below from. The other one has the path of the
  // use below to, and nothing is left for via.
  expect([1, 3, 5].map((row) => box?.list.getTexts(row).marks)).toEqual(['I1', 'I2', '']);
});

test.each([
  ['vodaravo', { referenceDiff: { indexes: orders.indexes! } }],
  ['external', { indexes: orders.indexes! }],
] as const)('an entity shows its own indexes on the fields of its definition: %s', (refType, own) => {
  const definition = { id: 'source', type: 'object', properties: orders.properties };
  const reference = { type: 'reference', refType, ref: 'source', refIdPath: ['model', 'block', 'source'] };
  // The entity has no properties of its own, so its rows come from the definition. Its index is in
  // referenceDiff in the first case and on the entity itself in the second.
  const derived: Entity = { id: 'orders', collectionName: 'Orders', ...reference, ...own };
  const block = { [`${refType}Definitions`]: { id: 'block', properties: [definition] } };
  const [box] = show({ ...model, collections: [derived], ...block }, { displayName: 'business' }).boxes;

  expect([0, 1].map((row) => box?.list.getTexts(row).marks)).toEqual(['I1.1', 'I1.2']);
});

test('a reference shows the name of its definition where the target wants that, but a view the types of its fields', () => {
  const featuresConfigJSON = { ...mongoDb.featuresConfigJSON, showReferenceDefinitionNameInsteadOfType: true };
  const shown = field('shown', 'reference', { refType: 'collectionReference', refIdPath: ['orders', 'key'] });
  const collections = [{ ...orders, properties: [...orders.properties!, shown] }];
  const target = { ...mongoDb, featuresConfigJSON };
  const [box] = show({ ...model, collections }, { displayName: 'business' }, target).boxes;

  // The added field is in row 4, behind city. It is a collectionReference, which never shows the
  // name of a definition, so it has the type of the key that it leads to.
  expect([1, 2, 4].map((row) => box?.list.getTexts(row).type)).toEqual(['oid', 'address', 'oid']);
});

test('an entity that has just come shows the fields of its own definitions', () => {
  const own: Entity = {
    ...orders,
    properties: [
      { id: 'to', name: 'to', type: 'reference', refType: 'internal', refIdPath: ['orders', 'own', 'place'] },
    ],
    definitions: {
      id: 'own',
      properties: [{ id: 'place', name: 'place', type: 'document', properties: [{ id: 'city', type: 'string' }] }],
    },
  };
  // This leaves a reader behind whose model has no collections. The next call has the same target,
  // definitions and display and gets that reader again, so city appears only if the definitions
  // are taken from the entity in question.
  show({ ...model, collections: [] }, { displayName: 'business' });

  const [box] = show({ ...model, collections: [own] }, { displayName: 'business' }).boxes;
  expect(box?.list.rows.map(({ field }) => field.id)).toEqual(['to', 'city']);
});

test('an edit elsewhere leaves a box as it is', () => {
  const display = { displayName: 'business' } as const;
  const before = show(model, display);
  const after = show({ ...model, collections: [orders, { id: 'new', collectionName: 'New' }] }, display);

  // If both boxes were missing, the next check would compare undefined with undefined and pass.
  expect(after.boxes[0]).not.toBe(undefined);
  expect(after.boxes[0]?.list).toBe(before.boxes[0]?.list);
});

test('a composite unique key is no primary key, and a clustering key is part of it', () => {
  const table = {
    properties: [
      field('street', 'string', { compositeKey: ['compositeUniqueKey'], compositeUniqueKey: true }),
      field('id', 'string', { primaryKey: true }),
      field('day', 'string', { compositeKey: ['compositeClusteringKey'], compositeClusteringKey: true }),
    ],
  };
  const show = (option: 'isOnlyPrimaryKeys' | 'sortPrimaryKeysToTop') => {
    const display = { displayName: 'business', options: { [option]: true } } as const;
    return createFieldReader({ target: exampleTarget, model, display })
      .getFields(table)
      .map(({ id }) => id);
  };

  // The street is only in a unique key, so it is left out here and comes last below, although it
  // is the first property.
  expect(show('isOnlyPrimaryKeys')).toEqual(['id', 'day']);
  expect(show('sortPrimaryKeysToTop')).toEqual(['id', 'day', 'street']);
});

test('keys that come first stand in the order of their key, a reference among them', () => {
  const [note, key, reference] = orders.properties!;
  // The constraint lists to before key, while the properties have key, note, to.
  const table = {
    properties: [{ ...key!, compositePrimaryKey: true }, note!, { ...reference!, compositePrimaryKey: true }],
    primaryKey: [{ id: 'constraint', compositePrimaryKey: [{ keyId: 'to' }, { keyId: 'key' }] }],
  };
  const display = { displayName: 'business', options: { sortPrimaryKeysToTop: true } } as const;

  const { getFields } = createFieldReader({ target: exampleTarget, model, display });

  expect(getFields(table).map(({ id }) => id)).toEqual(['to', 'key', 'note']);
});

test('a column of a view has the type of what it shows, also through another view or a definition', () => {
  const show = (id: string, ...refIdPath: readonly string[]) =>
    ({ id, name: id, type: 'reference', refType: 'collectionReference', refIdPath }) as Field;
  const views = [
    { id: 'open', name: 'open', properties: [show('openKey', 'orders', 'key')] },
    {
      id: 'late',
      name: 'late',
      properties: [show('lateKey', 'open', 'openKey'), show('place', 'orders', 'to'), show('lost', 'orders', 'gone')],
    },
  ] as unknown as Model['views'];
  const shown = { ...model, views };
  const { getType } = createFieldReader({ target: mongoDb, model: shown, display: { displayName: 'business' } });
  const late = views![1] as unknown as Holder;
  const types = late.properties!.map((each, serialNumber) =>
    getType({ field: each, entity: late, path: [late.id, each.id], serialNumber, relationships: [] }),
  );
  // The first column leads through openKey to the key of orders, an objectId. The second leads to
  // a reference whose definition is a document. No field has the id 'gone', so the third keeps its
  // own type, reference.
  expect(types).toEqual(['oid', 'doc', 'ref']);
});
