/*
 * Checks what `readPackages` makes of a plugin's answer, from the packages to the finished parts
 * of the model and the warnings. The tests pass their answer through `read`, which supplies a
 * model and a request that are otherwise empty, and then compare the result by names and by the
 * ids that were assigned. Since ids are mostly new in each run, references are compared with the
 * ids of the entities and fields in the same result. Between them the tests cover faulty answers,
 * keys, views, samples, nesting and graphs, with a target for each that has the properties in
 * question.
 */
import { expect, test } from 'vitest';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { examplePluginTree, exampleTarget } from '../../testing/examplePlugin.ts';
import { networkTarget } from '../../testing/graphPlugin.ts';
import { classesTarget } from '../../testing/nestingPlugins.ts';
import { shardedTarget } from '../../testing/unusualTargets.ts';
import { readPackages, type PluginAnswer } from './readPackages.ts';

/**
 * The request has no earlier parts, and each question is answered with no. `usesDocuments` is set
 * here for all tests, which is why the type of the answer leaves it out.
 */
const read = (target: TargetConfigs, answer: Omit<PluginAnswer, 'usesDocuments'>) => {
  const model = {
    id: 'model',
    appTarget: target.target.link,
    modelName: '',
    definitions: { id: 'definitions', properties: [] },
  };
  const request = { target, model, earlier: [], options: {}, report: () => {}, ask: async () => false };
  return readPackages({ ...answer, usesDocuments: true }, request, () => {});
};

const table = (collectionName: string, script: string) => ({
  dbName: 'shop',
  collectionName,
  ddl: { type: 'postgres', script },
});

// The first table refers to one that comes after it, so the foreign key can be resolved only when
// both are known. The schema `{` is refused while parsing and then counts as missing, so the
// package of "odd" is not left out as a whole: its document still gives the field `count`, with
// the bigint `2n` as the sample 2. The package with `emptyBucket` adds the container "attic" but
// no entity.
test('foreign keys find the tables of other packages, and a statement that is refused leaves the documents', async () => {
  const { parts, warnings } = await read(exampleTarget, {
    packages: [
      table('orders', 'CREATE TABLE orders (buyer int REFERENCES people (id));'),
      table('people', 'CREATE TABLE people (id int PRIMARY KEY);'),
      { ...table('odd', 'CREATE TABLE ((('), documents: [{ count: 2n }], validation: { jsonSchema: '{' } },
      { dbName: 'attic', emptyBucket: true },
      null,
    ],
  });

  const [orders, people, odd] = parts.collections ?? [];
  expect(parts.buckets?.map(({ name }) => name)).toEqual(['shop', 'attic']);
  expect(parts.relationships).toMatchObject([{ parentCollection: people?.id, childCollection: orders?.id }]);
  expect(odd?.properties).toMatchObject([{ name: 'count', sample: 2 }]);
  expect(warnings).toMatchObject([
    { message: expect.stringContaining('schema of "odd" cannot be read') },
    { message: expect.stringContaining('statement of "odd" cannot be read') },
  ]);
});

// In the second case the schema is text, so the fault is found after parsing, and the field "a" is
// added to the name to show where it is. In the last case `name` serves to describe the package,
// but doesn't count as the name of an entity, so its documents have nowhere to go.
test.each([
  [{ validation: { jsonSchema: { properties: [{ name: 'id' }] } } }, '"orders": "properties" must be an object.'],
  [
    { validation: { jsonSchema: '{"properties": {"a": {"properties": "b"}}}' } },
    '"orders", "a": "properties" must be an object.',
  ],
  [{ validation: { jsonSchema: ['id'] } }, '"orders": "jsonSchema" must be an object.'],
  [{ documents: '[{"id": 1}]' }, '"orders": "documents" must be an object or a list of them.'],
  [{ collectionName: undefined, name: 'orders', documents: [{ id: 1 }] }, '"orders": "collectionName" is missing.'],
])('a table that a plugin describes in another form is left out, and the rest is read: %j', async (wrong, sentence) => {
  // The `null` parts and the empty list of this package count as absent, so they are no faults.
  const whole = {
    dbName: 'shop',
    collectionName: 'people',
    documents: [{ id: 1 }, null],
    entityLevel: null,
    views: [],
  };
  const { parts, warnings } = await read(exampleTarget, {
    packages: [{ dbName: 'shop', collectionName: 'orders', ...wrong }, whole],
  });
  expect(parts.collections).toMatchObject([{ collectionName: 'people', properties: [{ name: 'id' }] }]);
  // The comparison is exact: one sentence for the wrong package, and none for the other.
  expect(warnings?.map(({ message }) => message)).toEqual([`The plugin’s answer is wrong. ${sentence}`]);
});

// A quoted text loses its quotes, so `'new'` becomes new, and a bare `now()` stays a call. The
// quoted `'now()'` keeps its quotes, since without them it would look like that call. For a `bit`
// field, `'1'` becomes true.
test('defaults have the form that scripts and people give them', async () => {
  const properties = {
    status: { type: 'varchar', default: "'new'" },
    made: { type: 'varchar', default: 'now()' },
    plan: { type: 'varchar', default: "'now()'" },
    open: { type: 'bit', default: '1' },
  };
  const validation = { jsonSchema: { properties } };
  const { parts } = await read(exampleTarget, { packages: [{ dbName: 'shop', collectionName: 'orders', validation }] });

  const fields = parts.collections?.[0]?.properties;
  expect(fields?.map((field) => field.default)).toEqual(['new', 'now()', "'now()'", true]);
});

// The view "ids" ends in a line comment and has no semicolon, so anything that is put behind it on
// the same line would belong to the comment. "top" reads from "ids", not from a table, and still
// gets its field. The package stands alone here, without a list around it.
test('a statement needs no semicolon, and a view that is refused keeps nothing else out', async () => {
  const view = (name: string, query: string) => ({
    name,
    ddl: { type: 'postgres', script: `CREATE VIEW ${name} AS ${query}` },
  });
  const views = [
    view('odd', '((('),
    view('ids', 'SELECT id FROM people -- all of them'),
    view('top', 'SELECT * FROM ids'),
    view('unknown', 'SELECT id FROM people ?? 1'),
    { name: 'half', ddl: { type: 'mssql', script: 'CREATE VIEW half (((' } },
  ];
  const { parts, warnings } = await read(exampleTarget, {
    packages: { ...table('people', 'CREATE TABLE people (id int)'), views },
  });

  // A refused view stays in the list at its place. Of "unknown", even the select statement and the
  // field `id` are kept.
  expect(parts.views).toMatchObject([
    { name: 'odd' },
    { name: 'ids', viewOn: parts.collections?.[0]?.id },
    { properties: [{ name: 'id' }] },
    { selectStatement: 'SELECT id FROM people ?? 1', properties: [{ name: 'id' }] },
    { name: 'half' },
  ]);
  expect(warnings).toMatchObject([
    { message: expect.stringContaining('"odd" cannot be read') },
    { message: expect.stringContaining('"unknown" cannot be read') },
    { message: expect.stringContaining('"half" cannot be read') },
  ]);
});

// A dot can be part of a name or separate the levels of a path: `first.name` is one field, while
// `home.city` is a field inside of `home`. The name "gone" has no field, so the index keeps two
// keys of three.
test('keys and indexes find the fields that a plugin names, also inside of documents', async () => {
  const { parts } = await read(exampleTarget, {
    packages: {
      dbName: 'shop',
      collectionName: 'people',
      documents: [{ id: 1, 'first.name': 'Ann', home: { city: 'Rome' } }],
      entityLevel: {
        primaryKey: [{ compositePrimaryKey: [{ name: 'id', type: 'descending' }] }],
        Indxs: [{ indxKey: ['home.city', 'first.name', 'gone'] }],
      },
    },
    relationships: {
      dbName: 'shop',
      parentCollection: 'people',
      parentField: 'id',
      childCollection: 'people',
      childField: 'home.city',
    },
  });
  const [people] = parts.collections ?? [];
  const [id, firstName, home] = people?.properties ?? [];
  expect(id).toMatchObject({ primaryKey: true, required: true, compositePrimaryKey: true });
  expect(people).toMatchObject({
    primaryKey: [{ compositePrimaryKey: [{ keyId: id?.id, type: 'descending' }] }],
    Indxs: [{ indxKey: [{ keyId: home?.properties?.[0]?.id }, { keyId: firstName?.id }] }],
  });
  // The path of a field starts with the id of its entity, followed by those of the fields down to
  // `city`.
  expect(parts.relationships).toMatchObject([{ childField: [[people?.id, home?.id, home?.properties?.[0]?.id]] }]);
});

// Both tables come with the same schema, so the ids `a` and `b` occur twice in the answer. Fields
// of different entities must not share an id, so the keys have to follow their own entity's fields
// to the ids these end up with. The key with `b` leads to a nested field.
test('keys find their fields by the ids in the schema of the plugin, and views keep theirs', async () => {
  const properties = { id: { type: 'int', GUID: 'a' }, home: { type: 'json', properties: { city: { GUID: 'b' } } } };
  const jsonSchema = { GUID: 'root', properties, primaryKey: [{ compositePrimaryKey: [{ keyId: 'a' }] }] };
  const view = {
    id: 'v',
    name: 'ids',
    jsonSchema: { properties: { id: { $ref: '#collection/definitions/people/id', GUID: 'r' } } },
  };
  const table = (collectionName: string) => ({
    dbName: 'shop',
    collectionName,
    validation: { jsonSchema },
    entityLevel: { Indxs: [{ indxKey: [{ keyId: 'b' }] }] },
    views: [view],
  });
  const { parts } = await read(exampleTarget, { packages: [table('people'), table('pets')] });

  const [people, pets] = parts.collections ?? [];
  expect(pets?.properties?.[0]?.id).not.toBe(people?.properties?.[0]?.id);
  for (const entity of [people, pets]) {
    const [id, home] = entity?.properties ?? [];
    expect(entity).toMatchObject({
      primaryKey: [{ compositePrimaryKey: [{ keyId: id?.id }] }],
      Indxs: [{ indxKey: [{ keyId: home?.properties?.[0]?.id }] }],
    });
  }
  // The first view keeps the id `v`. The second one brings the same id and has to get another.
  expect(parts.views?.[0]).toMatchObject({ id: 'v', viewOn: people?.id, properties: [{ id: 'r', name: 'id' }] });
  expect(parts.views?.[1]?.id).not.toBe('v');
});

// The fraction 2.5 and the bigint `3n` both become `count`, which is this target's name for
// numbers.
test('numbers in documents get the number type of the target, whatever that is called', async () => {
  const documents = [{ price: 2.5, pieces: 3n, at: 'home' }];
  const { parts } = await read(shardedTarget, { packages: [{ collectionName: 'orders', documents }] });
  expect(parts.collections?.[0]?.properties?.map(({ childType }) => childType)).toEqual(['count', 'count', 'text']);
});

// With the flag set, the text `2024-01-02` becomes a field of type `date`, and its sample is
// wrapped in `ISODate`.
test('dates are samples in the form that the plugin asks for', async () => {
  const target = {
    ...exampleTarget,
    featuresConfigJSON: { ...exampleTarget.featuresConfigJSON, enableReversingDateTypeAsISODate: true },
  };
  const { parts } = await read(target, { packages: [{ collectionName: 'orders', documents: [{ at: '2024-01-02' }] }] });
  expect(parts.collections?.[0]?.properties).toMatchObject([{ childType: 'date', sample: 'ISODate("2024-01-02")' }]);
});

// Both tables have the same fields. `at.day` leads to "b" because the key names that entity, while
// `id` names none and leads to "a", the first one. The plain text `typed` matches no field and
// stays as a name.
test('the keys of a container find their fields in its entities', async () => {
  const table = (collectionName: string) => ({
    dbName: 'shop',
    collectionName,
    documents: [{ id: 1, at: { day: 2 } }],
  });
  const bucketInfo = { shardKey: [{ name: 'at.day', entityName: 'b' }, 'typed'], indexes: [{ fields: ['id'] }] };
  const { parts } = await read(shardedTarget, { packages: [{ ...table('a'), bucketInfo }, table('b')] });
  const [a, b] = parts.collections ?? [];
  const day = b?.properties?.[1];
  expect(parts.buckets).toMatchObject([
    {
      shardKey: [{ path: [b?.id, day?.id, day?.properties?.[0]?.id] }, { name: 'typed' }],
      indexes: [{ fields: [{ path: [a?.id, a?.properties?.[0]?.id] }] }],
    },
  ]);
});

// Two containers have a table "old". The pair `['b', 'old']` must lead to the second one, although
// a search by name alone would give the first. The name "gone" has no table, which leaves an empty
// text.
test('a table finds the one that a plugin names in its properties', async () => {
  const historyTable = {
    propertyName: 'History',
    propertyKeyword: 'history',
    propertyType: 'selecthashed',
    template: 'entities',
  };
  // The property has to be in the target's configuration, so the entity level of the example
  // plugin is replaced by a tab that contains it.
  const pane = examplePluginTree.properties_pane;
  const tabs = [{ lowerTab: 'Details', structure: [historyTable] }];
  const target = buildTarget({
    ...examplePluginTree,
    properties_pane: { ...pane, entity_level: { entityLevelConfig: tabs } },
  });
  const table = (dbName: string, collectionName: string, more = {}) => ({
    dbName,
    collectionName,
    documents: [{ id: 1 }],
    ...more,
  });
  const { parts } = await read(target, {
    packages: [
      table('a', 'old'),
      table('b', 'old'),
      table('a', 'new', { entityLevel: { history: ['b', 'old'] } }),
      table('a', 'last', { entityLevel: { history: 'gone' } }),
    ],
  });
  expect(parts.collections?.slice(2)).toMatchObject([{ history: parts.collections?.[1]?.id }, { history: '' }]);
});

// Only the child names its parent here, and the parent still gets the list of its children. "lost"
// names a parent that doesn't exist, so the property is absent afterwards instead of holding the
// name.
test('nested entities find what a plugin nests them in', async () => {
  const packages = [['orders'], ['lines', 'orders'], ['lost', 'gone']].map(([collectionName, parentCollection]) => ({
    dbName: 'shop',
    collectionName,
    documents: [{ id: 1 }],
    entityLevel: { parentCollection },
  }));
  const { collections = [] } = (await read(classesTarget, { packages })).parts;
  const [orders, lines, lost] = collections;
  expect([orders?.childCollection, lines?.parentCollection]).toEqual([[lines?.id], orders?.id]);
  expect(lost).not.toHaveProperty('parentCollection');
});

// No package describes "Play", so the first edge has no end and is skipped with a warning. The
// second one becomes a relationship and a graph connection with the same id, and the field `role`
// comes from its document.
test('an edge of a graph gets the fields of its documents', async () => {
  const edge = {
    dbName: 'films',
    parentCollection: 'Person',
    relationshipName: 'ACTED',
    documents: [{ role: 'lead' }],
  };
  const { parts, warnings } = await read(networkTarget, {
    packages: ['Person', 'Film'].map((collectionName) => ({ dbName: 'films', collectionName })),
    relationships: [
      { ...edge, childCollection: 'Play' },
      { ...edge, childCollection: 'Film' },
    ],
  });

  expect(parts.graphConnections).toMatchObject([
    { id: parts.relationships?.[0]?.id, name: 'ACTED', properties: [{ name: 'role' }] },
  ]);
  expect(warnings).toMatchObject([{ skipped: 'relationship' }]);
});
