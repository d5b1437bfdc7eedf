/*
 * Checks what importParts makes of a model when parts read from files are added to it, under the
 * strategies "merge", "replace" and "keepBoth" and for several targets. Parts mostly come from
 * "sales", go through "run", which answers conflicts and looks for faults in the result, and are
 * often compared as the short lines of "outline". Ids are what many tests turn on: the first
 * import usually has no prefix and the second has "+", so an expected id tells which import it
 * came from. The model "shop" is built once while the module loads and is shared by many tests, so
 * an import must leave its input unchanged.
 */
import { expect, test } from 'vitest';
import { couchbaseTarget, dynamoDbTarget, jsonTarget, mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Extended, Field } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { markKeyFields } from '../../modelling/keys/markKeyFields.ts';
import { getFieldSources, getModelSources } from '../../modelling/lineage/sources.ts';
import { resolveEntityReferenceDiff } from '../../modelling/references/polyglot.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { findFaults } from '../../testing/invariants.ts';
import { deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { createStrategyChooser, type Conflict, type Strategy } from './conflicts.ts';
import { importParts, type PartsImport } from './importParts.ts';
import type { ModelParts } from '../reading/reader.ts';

/** A container "sales" with these entities. Ids begin with the prefix; "orders.buyer" refers to "customers.id". */
const sales = (
  prefix: string,
  entities: Record<string, readonly string[]>,
  more: Partial<Extended<Field>> = {},
): ModelParts => {
  // "more" is spread last, so it goes to each field of each entity and can replace the type
  // "string", or even the id and name.
  const collections = Object.entries(entities).map(([name, fields]): Entity => ({
    id: `${prefix}${name}`,
    type: 'object',
    collectionName: name,
    bucketId: `${prefix}sales`,
    properties: fields.map((field) => ({ id: `${prefix}${name}.${field}`, name: field, type: 'string', ...more })),
  }));
  const parentCollection = `${prefix}customers`;
  const childCollection = `${prefix}orders`;
  // A field is addressed by a path, the entity's id followed by field ids, and each end holds a
  // list of such paths. Later tests add steps in between for references and for alternatives.
  const places = {
    id: `${prefix}places`,
    name: 'places',
    parentCollection,
    childCollection,
    parentField: [[parentCollection, `${parentCollection}.id`]],
    childField: [[childCollection, `${childCollection}.buyer`]],
  };
  // The relationship is only there if "orders" has "buyer" and "customers" is present too, because
  // otherwise an end would point at nothing. Whether "customers" lists "id" isn't checked.
  const relationships = entities['orders']?.includes('buyer') && entities['customers'] ? [places] : [];
  return { buckets: [{ id: `${prefix}sales`, name: 'sales' }], collections, relationships };
};

/**
 * The id "block" matters: paths to a model definition begin with "model" and "block", as the tests
 * of references expect.
 */
const empty: Model = { id: 'model', appTarget: 'MONGODB', modelName: 'Shop', definitions: { id: 'block' } };

/**
 * Imports one or several parts into the model, fails on faults in the result, and returns the new
 * model. "more" is spread last into the call, so it can replace the target, the files and even the
 * chooser.
 */
const run = async (
  model: Model,
  parts: ModelParts | ModelParts[],
  strategy?: Strategy,
  more?: Partial<PartsImport>,
) => {
  // A single value and a list are treated alike. Several parts become several files in the given
  // order, with the same path and container name.
  const files = [parts]
    .flat()
    .map((each) => ({ path: 'a.sql', sourceKind: 'ddl' as const, containerName: 'a', parts: each }));
  // Containers are merged without regard to the strategy, so that tests can look at entities
  // alone. On other levels a missing strategy makes expect.unreachable() throw, so a test that
  // passes none also asserts that no such conflict comes up.
  const choose = async ({ level }: Conflict) => (level === 'container' ? 'merge' : (strategy ?? expect.unreachable()));
  const result = await importParts({ target, model, files, choose, ...more });
  // The layout handed in is the empty one, so faults whose text has "box" are disregarded. Any
  // other fault fails the test that called this, before its own expectations are reached.
  expect(findFaults(result.model, emptyLayout, more?.target).filter((fault) => !fault.includes('box'))).toEqual([]);
  return result.model;
};

/**
 * Has "customers", "orders" and the relationship "places", with ids that have no prefix. The
 * description on each field stands for something that a person wrote.
 */
const shop = await run(empty, sales('', { customers: ['id', 'name'], orders: ['buyer'] }, { description: 'By hand' }));

/**
 * Shows an entity as container, name and field ids, and a relationship as its id. The name of a
 * relationship is added only if the id doesn't end with it: "+places" named "places" gives
 * "+places", but named "places_1" it gives "+places: places_1".
 */
const outline = ({ buckets = [], collections = [], relationships = [] }: Model) => [
  ...collections.map(({ bucketId, collectionName, properties = [] }) => {
    // An entity whose container isn't in the model shows up as "undefined.", which makes a
    // comparison fail visibly.
    const container = buckets.find(({ id }) => id === bucketId)?.name;
    return `${container}.${collectionName}: ${properties.map(({ id }) => id).join(' ')}`;
  }),
  ...relationships.map(({ id, name }) => (id.endsWith(name) ? id : `${id}: ${name}`)),
];

// The file has "code", "id" and "mail" where the model has "id" and "name". Matching goes by name,
// so "id" keeps its old id in a merge and in a replacement, and "places" stays valid. A merge also
// keeps "name", behind "id" as before, while a replacement drops it. With "keepBoth" the ids of
// the file remain, and the second entities and relationship get the suffix "_1".
test.each([
  [
    'merge',
    [
      'sales.customers: +customers.code customers.id customers.name +customers.mail',
      'sales.orders: orders.buyer',
      'places',
    ],
  ],
  [
    'replace',
    ['sales.customers: +customers.code customers.id +customers.mail', 'sales.orders: orders.buyer', 'places'],
  ],
  [
    'keepBoth',
    [
      'sales.customers: customers.id customers.name',
      'sales.orders: orders.buyer',
      'sales.customers_1: +customers.code +customers.id +customers.mail',
      'sales.orders_1: +orders.buyer',
      'places',
      '+places: places_1',
    ],
  ],
] as const)('entities of the same names, with "%s"', async (strategy, expected) => {
  expect(
    outline(await run(shop, sales('+', { customers: ['code', 'id', 'mail'], orders: ['buyer'] }), strategy)),
  ).toEqual(expected);
});

// The replacement has "name" only, and "places" starts at "customers.id". With that field gone the
// relationship would point at nothing, so it must go as well. "orders" isn't in the file and
// stays.
test('a relationship goes with the field that a replacement lacks', async () => {
  expect(outline(await run(shop, sales('+', { customers: ['name'] }), 'replace'))).toEqual([
    'sales.customers: customers.name',
    'sales.orders: orders.buyer',
  ]);
});

// Replacing the container removes "orders", which the file lacks, and with it "places". Keeping
// both leaves the shop whole and puts the new entity into "sales_1"; "places" is expected last
// because an outline lists relationships after entities.
test.each([
  ['replace', ['sales.customers: customers.id']],
  ['keepBoth', [...outline(shop).slice(0, 2), 'sales_1.customers: +customers.id', 'places']],
] as const)('a container of the same name, with "%s"', async (strategy, expected) => {
  // The usual chooser of "run" merges containers, so this one replaces it and gives the same
  // answer on every level.
  const choose = async () => strategy;
  expect(outline(await run(shop, sales('+', { customers: ['id'] }), strategy, { choose }))).toEqual(expected);
});

// Without "unreadNames" a missing entity counts as gone, as in the test above. Named there,
// "orders" survives the replacement, and so does "places", since "customers.id" is still there
// too. Only "customers.name" is dropped.
test('a container that is replaced keeps what the server has but didn’t give', async () => {
  const parts = sales('+', { customers: ['id'] });
  const files = [{ path: '', sourceKind: 'instance', containerName: 'a', parts, unreadNames: ['orders'] } as const];
  const { model } = await importParts({ target, model: shop, files, choose: async () => 'replace' });

  expect(outline(model)).toEqual(['sales.customers: customers.id', 'sales.orders: orders.buyer', 'places']);
});

// The empty description of the file must not wipe out the one in the model. The limit "maxLength"
// belonged to the type "string" and goes when the type becomes "bool", while the id stays the old
// one.
test('a merge keeps what a person wrote, and drops what belonged to another type', async () => {
  const before = await run(empty, sales('', { customers: ['id'] }, { description: 'By hand', maxLength: 3 }));
  const merged = await run(before, sales('+', { customers: ['id'] }, { type: 'bool', description: '' }), 'merge');
  expect(merged.collections?.[0]?.properties).toEqual([
    { id: 'customers.id', name: 'id', type: 'bool', description: 'By hand' },
  ]);
});

test('a reference stays one where a file has its content, and the definition takes what is new', async () => {
  // The prefix also becomes the sample of "city", so the content differs between readings even
  // where the type is the same.
  const address = (prefix: string, type: string): Field => ({
    id: `${prefix}address`,
    name: 'address',
    type: 'document',
    properties: [{ id: `${prefix}city`, name: 'city', type, sample: prefix }],
  });
  // The entity is made without fields and then gets the whole address inline, as a file has it
  // that knows no reference.
  const withAddress = (prefix: string, type: string): ModelParts => {
    const { buckets, collections = [] } = sales(prefix, { customers: [] });
    return { buckets, collections: collections.map((each) => ({ ...each, properties: [address(prefix, type)] })) };
  };
  // In the definition "city" starts as "multiple" with a single alternative, so that taking over
  // the type of the file can be seen even if that is "string".
  const city = { id: 'city', name: 'city', type: 'multiple', multipleTypes: [{ id: 's', type: 'string' }] };
  const definition = { ...address('known.', 'multiple'), properties: [city] };
  const before = { ...empty, definitions: { id: 'block', properties: [definition] } };
  const reference = { type: 'reference', refType: 'model', ref: 'known.address', $ref: '#model/definitions/address' };
  const { buckets, collections = [] } = withAddress('', 'string');
  // Only the container and the entity of the parts are used here; the inline address gives way to
  // a reference to "known.address". No strategy is passed, since the model has no entities yet.
  const first = await run(before, {
    buckets,
    collections: collections.map((each) => ({
      ...each,
      properties: [
        { id: 'address', name: 'address', ...reference, refIdPath: ['model', 'block', 'known.address'] } as Field,
      ],
    })),
  });
  // Both readings start from "first", so they don't influence each other. The result pairs the
  // type of the entity's field, which must stay "reference", with the type of "city" in the
  // definition, which must become the one just read.
  const readAgain = async (type: string) => {
    const { collections: entities, definitions } = await run(first, withAddress('+', type), 'merge');
    return [entities?.[0]?.properties?.[0]?.type, definitions?.properties?.[0]?.properties?.[0]?.type];
  };

  expect([await readAgain('string'), await readAgain('date')]).toEqual([
    ['reference', 'string'],
    ['reference', 'date'],
  ]);
});

test('a planned stream keeps its kind where the database has no stream', async () => {
  const { buckets, collections = [] } = sales('', { orders: ['id'] });
  // "stream" is spread after the capacity, so a caller may replace that as well: the planned
  // stream brings 9, the readings leave it at 1.
  const describe = (stream: object): ModelParts => ({
    buckets,
    collections: collections.map((each) => ({ ...each, readCapacity: 1, ...stream })),
  });
  const database = { target: dynamoDbTarget };
  const planned = { streamEnabled: true, streamViewType: 'New image', readCapacity: 9 };
  const known = await run(empty, describe(planned), undefined, database);
  // Calls importParts itself, because the file has to say that it comes from a database, which the
  // files of "run" don't.
  const read = async (stream: object) => {
    const files = [
      { path: 'a', sourceKind: 'ddl' as const, containerName: 'a', isOfDatabase: true, parts: describe(stream) },
    ];
    const { model } = await importParts({ ...database, model: known, files, choose: async () => 'merge' });
    return model.collections;
  };

  // A view type alone, without "streamEnabled", doesn't count as a stream. The first reading
  // therefore keeps "New image" from the plan but takes the capacity 1 of the database; the second
  // has the stream enabled and takes over "Keys only".
  const preset = { streamViewType: 'Keys only' };
  expect(await read(preset)).toMatchObject([{ ...planned, readCapacity: 1 }]);
  expect(await read({ ...preset, streamEnabled: true })).toMatchObject([preset]);
});

test('a second import of the same file doubles no index and no function', async () => {
  // The body serves as the container's description and as the function's code, so one changed word
  // shows whether both are updated.
  const withLists = (prefix: string, body: string): ModelParts => {
    const { buckets = [], collections = [] } = sales(prefix, { customers: ['id'] });
    const key = [{ keyId: `${prefix}customers.id` }];
    // The second index has no name, so besides its id there's only the key to recognize it by.
    // That key holds a prefixed field id, which has to be translated to the model's id before the
    // two can be equal.
    const indexes = [
      { id: `${prefix}named`, name: 'byId', key },
      { id: `${prefix}nameless`, key },
    ];
    return {
      buckets: buckets.map((each) => ({ ...each, description: body, UDFs: [{ id: `${prefix}f`, name: 'f', body }] })),
      collections: collections.map((each) => ({ ...each, indexes })),
    };
  };
  const first = await run(empty, withLists('', 'old'));
  const second = await run(first, withLists('+', 'new'), 'merge');

  // Compares by identity: an entity in which a merge changes nothing must come back as the very
  // same object, not as an equal copy.
  expect(second.collections?.[0]).toBe(first.collections?.[0]);
  // toMatchObject also checks the length of arrays, so a second function "f" would fail here. The
  // id is the old one, the body the new one.
  expect(second.buckets).toMatchObject([{ description: 'new', UDFs: [{ id: 'f', body: 'new' }] }]);
});

test('a second import of a normalized file changes nothing', async () => {
  const read = (prefix: string): ModelParts => {
    const { collections = [], ...parts } = sales(prefix, { items: ['id'] });
    // The id differs between the readings, "field" and then "+field", and belongs to no field of
    // the parts. This difference alone must not count as a change.
    const source = { normalizationSourceFieldId: `${prefix}field` };
    return { ...parts, collections: collections.map((entity) => ({ ...entity, ...source })) };
  };
  const first = await run(empty, read(''));

  expect(await run(first, read('+'), 'merge')).toEqual(first);
});

test('a field that the imported primary key lacks is no key any more', async () => {
  // Builds the entity with one composite key over the given names and lets markKeyFields set the
  // marks on the fields, so key and marks agree before the import.
  const keyed = (prefix: string, names: readonly string[]): ModelParts => {
    const parts = sales(prefix, { lines: ['a', 'b', 'c'] });
    const compositePrimaryKey = names.map((name) => ({ keyId: `${prefix}lines.${name}` }));
    const primaryKey = [{ id: `${prefix}key`, compositePrimaryKey }];
    const mark = (entity: Entity) => markKeyFields({ target: exampleTarget, entity: { ...entity, primaryKey } });
    return { ...parts, collections: parts.collections?.map(mark) };
  };
  const before = await run(empty, keyed('', ['a', 'b']), undefined, { target: exampleTarget });
  const [lines] = (await run(before, keyed('+', ['a', 'c']), 'merge', { target: exampleTarget })).collections ?? [];

  // A merge normally keeps what the file lacks, but the mark on "b" follows from the key and has
  // to go with it. The key itself is merged into the one that exists, hence a single entry and not
  // two.
  expect(lines?.properties?.filter(({ primaryKey }) => primaryKey).map(({ name }) => name)).toEqual(['a', 'c']);
  expect(lines?.primaryKey).toHaveLength(1);
});

// The first file's "+customers" becomes the existing "customers". The second file still refers to
// "+customers" and "+sales", so the translation of ids has to last across files: the relationship
// must end at "customers.id", and "+orders" must land in the old container although its file
// brings none.
test('a later file refers to an entity of an earlier one that was merged away', async () => {
  const { relationships, collections = [], buckets } = sales('+', { customers: ['id'], orders: ['buyer'] });
  const customers = collections.slice(0, 1);
  const orders = collections.slice(1);
  const before = await run(empty, sales('', { customers: ['id'] }));
  const model = await run(
    before,
    [
      { buckets, collections: customers },
      { collections: orders, relationships },
    ],
    'merge',
  );

  expect(model.relationships).toMatchObject([{ parentField: [['customers', 'customers.id']] }]);
  expect(model.buckets).toMatchObject([{ collectionIds: ['customers', '+orders'] }]);
});

// The destination given as "container" wins over the container "sales" that the parts bring. "SLS"
// is the code of "Sales" and finds it; "stock" matches neither a name nor a code, so a container
// of that name is made.
test('a destination is found by its technical name too, and is made where it is missing', async () => {
  const coded = { ...shop, buckets: shop.buckets?.map((each) => ({ ...each, name: 'Sales', code: 'SLS' })) };
  // The shop's two entities come first in an outline, so the new one is at index 2. It has no
  // fields, which is why the expected lines end with a colon and a space.
  const into = async (container: string) =>
    outline(await run(coded, sales('+', { items: [] }), undefined, { container }))[2];

  expect([await into('SLS'), await into('stock')]).toEqual(['Sales.items: ', 'stock.items: ']);
});

// The parts have no container, so one is made from the file's "containerName". The title stays as
// the name, and the code is a form of it: ": " and ". (" each turn into one underscore, and the
// closing bracket leaves none at the end.
test('scripts get another name for a container where the target refuses the title that it is called after', async () => {
  const parts = { collections: [{ id: 'w', type: 'object', collectionName: 'weather' }] };
  const files = [{ path: 'w.json', sourceKind: 'jsonSchema' as const, containerName: 'Weather: data. (API)', parts }];

  // The files in the last argument replace those that "run" would build, so the empty list of
  // parts isn't used.
  const { buckets } = await run(empty, [], undefined, { files });
  expect(buckets).toMatchObject([{ name: 'Weather: data. (API)', code: 'Weather_data_API' }]);
});

test('as definitions, an entity brings its own along, and its references follow a new name', async () => {
  const address: Field = { id: 'address', name: 'address', type: 'string' };
  const home = { id: 'home', name: 'home', type: 'reference', ref: 'address', refType: 'internal' } as const;
  // The reference leads to the entity's own definition, by a path of the entity's id, the id of
  // its block and the id of the field.
  const person: Extended<Entity> = {
    id: 'person',
    collectionName: 'person',
    minProperties: 1,
    properties: [{ ...home, $ref: '#/definitions/address', refIdPath: ['person', 'own', 'address'] }],
    definitions: { id: 'own', properties: [address] },
  };
  // The model already has an "address" under another id, so the one that the entity brings clashes
  // by name but not by id.
  const before = { ...empty, definitions: { id: 'block', properties: [{ ...address, id: 'older' }] } };
  const model = await run(before, { collections: [person] }, 'keepBoth', { destination: 'model_definition' });

  expect(model.collections).toEqual([]);
  // The reference is adapted in two ways: "$ref" goes by name and follows the new "address_1",
  // while the path goes by id and only changes its beginning to the model's block. The definition
  // lists in turn where it's used.
  expect(model.definitions?.properties).toMatchObject([
    { name: 'address' },
    {
      name: 'person',
      minProperties: 1,
      properties: [{ $ref: '#model/definitions/address_1', refIdPath: ['model', 'block', 'address'] }],
    },
    { name: 'address_1', definitionRefs: [['model', 'block', 'person', 'home']] },
  ]);
});

// The names of the file become codes, and the display names are derived from them. The naming
// convention records which property holds the name, "collectionName" for an entity and "name" for
// a field.
test('names of a file as technical names', async () => {
  const model = await run(empty, sales('', { customers: ['id'] }), undefined, { namesAre: 'technical' });
  expect(model.collections).toMatchObject([
    {
      code: 'customers',
      quorvelanMeta: { namingConvention: 'collectionName' },
      properties: [{ name: 'id', code: 'id', quorvelanMeta: { namingConvention: 'name' } }],
    },
  ]);
});

test('with lineage, fields tell their file, and that they were merged', async () => {
  const model = await run({ ...shop, isLineageEnabled: true }, sales('+', { customers: ['id', 'mail'] }), 'merge');
  // A field only stores the id of its source, so the readable name has to be looked up in the
  // model.
  const nameOf = (id?: string) => getModelSources(model).find((source) => source.id === id)?.sourceName;
  const told = model.collections?.[0]?.properties?.map((field) =>
    getFieldSources(field).map((each) => `${nameOf(each.lineageSourceGUID)}: ${each.lineageSourceAttrBusName}`),
  );

  // "id" was in both and has two entries, one for the file and one for the merge. "name" isn't in
  // the file and tells nothing; "mail" is new and only tells its file.
  expect(told).toEqual([["RE'd from DDL file: id", 'Merged: id'], [], ["RE'd from DDL file: mail"]]);
  // Guards the shared shop: the import must put its sources into the new model and not into the
  // one it was given.
  expect(shop.sources).toBeUndefined();
});

// The prefix changes from "+" to "-", so the second reading brings different ids for the same
// content. Everything but the list of sources must be equal, and the sources may differ only in
// their time.
test('with lineage, a file that is read again only renews the time of its source', async () => {
  const read = (model: Model, prefix: string) => run(model, sales(prefix, { customers: ['id', 'mail'] }), 'merge');
  const first = await read({ ...shop, isLineageEnabled: true }, '+');
  const again = await read(first, '-');
  const withoutTimes = (model: Model) => getModelSources(model).map((source) => omit(source, ['lineageTimestamp']));

  expect(again).toEqual({ ...first, sources: expect.any(Array) });
  expect(withoutTimes(again)).toEqual(withoutTimes(first));
});

test('an answer for all is given once on its level, and no answer cancels', async () => {
  const answers = [
    { strategy: 'replace', applyToAll: false },
    { strategy: 'merge', applyToAll: true },
  ] as const;
  let asked = 0;
  // Each question takes the next answer, and "asked" counts them. The first call gets "replace"
  // for itself alone, the second gets "merge" for all entities, and the third is answered without
  // a question. The level "view" has no stored answer, so a third question is asked, finds
  // undefined at index 2, and the promise is rejected as cancelled.
  const choose = createStrategyChooser(async () => answers[asked++]);
  const conflict = { level: 'entity', name: 'a' } as const;

  expect([await choose(conflict), await choose(conflict), await choose(conflict)]).toEqual([
    'replace',
    'merge',
    'merge',
  ]);
  await expect(choose({ level: 'view', name: 'a' })).rejects.toMatchObject({ code: 'CANCELLED' });
});

test('a kind of document gets the key of its bucket, once', async () => {
  // Neither containers nor "bucketId" are handed over, so the import itself has to find the place
  // of the entity, and find it again the second time.
  const read = (prefix: string) => ({
    collections: sales(prefix, { orders: ['total'] }).collections?.map((each) => omit(each, ['bucketId'])),
  });
  const first = await run({ ...empty, appTarget: 'COUCHBASE' }, read(''), undefined, { target: couchbaseTarget });
  const merged = await run(first, read('+'), 'merge', { target: couchbaseTarget });

  // The key field is put in front of what was read. As the arrays must have the same length, this
  // also fails if the second import adds another "KEY" or another "total".
  expect(merged.collections).toMatchObject([
    {
      properties: [
        { name: 'KEY', key: true, required: true, primaryKey: true, containerLevelKey: true },
        { name: 'total' },
      ],
    },
  ]);
});

// In draft-04 "exclusiveMinimum" is a boolean that goes with "minimum", while later drafts have
// the limit itself there. The limit 0 that was read therefore has to be split into the two.
test('what is read follows the model’s draft of JSON Schema', async () => {
  const parts = sales('', { orders: ['total'] }, { type: 'numeric', exclusiveMinimum: 0 });
  const model = await run({ ...empty, appTarget: 'JSON', dbVersion: 'draft-04' }, parts, undefined, {
    target: jsonTarget,
  });

  expect(model.collections?.[0]?.properties).toMatchObject([{ minimum: 0, exclusiveMinimum: true }]);
});

// The alternatives have no names, so the text one is found by its type. It keeps the id "text" and
// its pattern from the first import and gains the length of the second.
test('blocks and the alternatives of a field keep their ids in a merge, and what was written by hand', async () => {
  const read = (prefix: string, more: Partial<Extended<Field>>) =>
    sales(
      prefix,
      { orders: ['total'] },
      {
        type: 'multiple',
        identity: { id: `${prefix}identity` },
        multipleTypes: [
          { id: `${prefix}text`, type: 'string', ...more },
          { id: `${prefix}null`, type: 'null' },
        ],
      },
    );
  const model = await run(await run(empty, read('', { pattern: '^a' })), read('+', { maxLength: 9 }), 'merge');

  expect(model.collections?.[0]?.properties).toMatchObject([
    { identity: { id: 'identity' }, multipleTypes: [{ id: 'text', pattern: '^a', maxLength: 9 }, { id: 'null' }] },
  ]);
});

// An item of a list has no name to be matched by. The new item must still take the place of the
// old one, with its id, even though their types differ; otherwise the list would have two items.
test('a list whose entries are of several types now has one item still', async () => {
  const read = (id: string, item: Partial<Extended<Field>>) =>
    sales(
      id,
      { orders: ['tags'] },
      { type: 'array', properties: [{ id: `${id}item`, arrayItem: true, type: '', ...item }] },
    );
  const multipleTypes = ['string', 'numeric'].map((type) => ({ id: type, type }));
  const mixed = read('+', { type: 'multiple', multipleTypes, properties: [] });
  const model = await run(await run(empty, read('', { type: 'string' })), mixed, 'merge');

  expect(model.collections?.[0]?.properties?.[0]?.properties).toMatchObject([{ id: 'item', type: 'multiple' }]);
});

test('fields of a document that may also be null now, or no more, are there once, and what leads to them follows', async () => {
  // The same document in two shapes. Plain, "address" holds "zip" directly; nullable, it's
  // "multiple" and holds a part for the alternative "document", which in turn holds "zip", one
  // level deeper. The entity "zips" comes from a second call so that a relationship has a parent.
  const read = (id: string, isNullable: boolean): ModelParts => {
    const properties = [{ id: `${id}zip`, name: 'zip', type: 'string' }];
    const part = { id: `${id}part`, type: 'document', childType: 'multipleDocument', multipleParentType: 'document' };
    const multipleTypes = ['document', 'null'].map((type) => ({ id: `${id}${type}`, type }));
    const nullable = { type: 'multiple', multipleTypes, properties: [{ ...part, properties }] };
    const parts = sales(id, { orders: ['address'] }, isNullable ? nullable : { type: 'document', properties });
    return {
      ...parts,
      collections: [...(parts.collections ?? []), ...(sales(id, { zips: ['zip'] }).collections ?? [])],
    };
  };
  const plain = await run(empty, read('', false));
  const ends = { parentCollection: 'zips', parentField: [['zips', 'zips.zip']], childCollection: 'orders' };
  const childField = [['orders', 'orders.address', 'zip']];
  // The relationship is added to the model and isn't in the files, so the merge has to adapt its
  // path without help from what is read.
  const joined = { ...plain, relationships: [{ id: 'link', name: 'link', ...ends, childField }] };
  const nullable = await run(joined, read('+', true), 'merge');
  const again = await run(nullable, read('-', false), 'merge');

  const outlineOf = ({ collections, relationships }: Model) => {
    const [{ type, properties = [] } = { type: '' }] = collections?.[0]?.properties ?? [];
    return [type, properties.map(({ id }) => id), relationships?.[0]?.childField];
  };
  // The path gets the id of the part before "zip", as the field now lies below it. That id isn't
  // fixed here, only that there's one.
  expect(outlineOf(nullable)).toEqual([
    'multiple',
    [expect.any(String)],
    [['orders', 'orders.address', expect.any(String), 'zip']],
  ]);
  // Back in the plain shape the part is gone, and the path is again exactly the first one, with
  // the original id of "zip".
  expect(outlineOf(again)).toEqual(['document', ['zip'], childField]);
});

const zip = { id: 'zip', name: 'zip', type: 'string' };
const documentOfZip = { type: 'document', properties: [zip] };
const listOfNumbers = { type: 'array', properties: [{ id: 'number', type: 'numeric', arrayItem: true }] };
/**
 * Each alternative with children has a part of its own, and "multipleParentType" says to which
 * alternative the part belongs.
 */
const documentOrList = {
  type: 'multiple',
  multipleTypes: ['document', 'array'].map((type) => ({ id: type, type })),
  properties: [
    { ...documentOfZip, id: 'part', childType: 'multipleDocument', multipleParentType: 'document' },
    { ...listOfNumbers, id: 'items', childType: 'multipleArray', multipleParentType: 'array' },
  ],
};

// A row gives the title, the field before, the field as read, and the type and ids expected. From
// a document to a document or a list, "zip" has to move below "part" and the list arrives beside
// it. A mere "null" says nothing about the content, so the document stays as it was.
test.each([
  ['documents only', documentOrList, documentOfZip, ['document', 'zip']],
  ['documents or lists', documentOfZip, documentOrList, ['multiple', 'part', 'zip', 'items', 'number']],
  ['lists', documentOfZip, listOfNumbers, ['array', 'number']],
  ['texts', documentOfZip, { type: 'string', properties: [] }, ['string']],
  ['null, in these documents', documentOfZip, { type: 'null' }, ['document', 'zip']],
])('a field whose values are now %s has the children of these, each once', async (_, before, after, expected) => {
  // Walks depth first, a field before its children. An id of exactly 36 characters, the length of
  // a UUID, is shown as "part", so a part with a generated id compares equal too.
  const listIds = ({ properties = [] }: Partial<Extended<Field>>): readonly string[] =>
    properties.flatMap((field) => [field.id.replace(/^.{36}$/, 'part'), ...listIds(field)]);
  const own = await run(empty, sales('', { orders: ['address'] }, before));
  // Prefixes the ids at every depth by way of the JSON text. The quote before "id" in the pattern
  // keeps longer keys that merely end in "Id" untouched.
  const renamed = JSON.parse(JSON.stringify(after).replaceAll('"id":"', '"id":"+')) as Partial<Extended<Field>>;
  const [field] =
    (await run(own, sales('+', { orders: ['address'] }, renamed), 'merge')).collections?.[0]?.properties ?? [];

  // The plus is taken off again, so this test asks which children there are and how often, not
  // whose ids they have.
  expect([field?.type, ...listIds(field ?? {})].map((id) => id?.replace('+', ''))).toEqual(expected);
});

test('fields of a definition that may also be null now are there once, and what leads to them follows', async () => {
  const read = (id: string, more: Partial<Extended<Field>>): ModelParts => {
    const definition = { id: `${id}place`, name: 'place', ...more } as Field;
    // Parts hold definitions as a plain list, while the model keeps them as the properties of its
    // block.
    return { ...sales(id, { orders: ['buyer'] }), definitions: [definition] };
  };
  const nullable = { ...documentOrList, properties: [{ ...documentOrList.properties[0], id: 'part' }] };
  const after = JSON.parse(JSON.stringify(nullable).replaceAll('"id":"', '"id":"+')) as Partial<Extended<Field>>;
  const own = await run(empty, read('', documentOfZip));
  const reference = { type: 'reference', refType: 'model', refIdPath: ['model', 'block', 'place'], ref: 'place' };
  // The reference to the definition is added to the model by hand, so that a path can lead through
  // it.
  const collections = own.collections?.map((entity) => ({
    ...entity,
    properties: [...(entity.properties ?? []), { id: 'at', name: 'at', ...reference } as Field],
  }));
  const ends = { parentCollection: 'orders', parentField: [['orders', 'orders.buyer']], childCollection: 'orders' };
  // The path goes from the entity to the reference, on to the definition, and then to the field
  // within it.
  const relationships = [{ id: 'link', name: 'link', ...ends, childField: [['orders', 'at', 'place', 'zip']] }];
  const model = await run({ ...own, collections, relationships }, read('+', after), 'merge');

  const [part, ...others] = model.definitions?.properties?.[0]?.properties ?? [];
  // Exactly one child is left, the part, and "zip" lies below it with its old id. A leftover "zip"
  // beside the part would show up in "others".
  expect([others, part?.properties?.map(({ id }) => id)]).toEqual([[], ['zip']]);
  // A change within a definition has to reach paths that pass through references to it: the id of
  // the part is inserted between "place" and "zip".
  expect(model.relationships?.[0]?.childField).toEqual([['orders', 'at', 'place', part?.id, 'zip']]);
});

// Both fields are called "twice", and each must be marked for its name in the very model that the
// import returns, without a later edit to set the marks.
test('the fields of a view have their marks at once', async () => {
  const properties = ['one', 'other'].map((id) => ({ id, name: 'twice', type: 'string' }));
  const views = [{ id: 'view', name: 'view', type: 'object', bucketId: 'sales', properties }];
  const model = await run(empty, { ...sales('', { customers: ['id'] }), views });

  expect(model.views![0]!.properties!.map(({ error }) => Object.keys(error ?? {}))).toEqual([['name'], ['name']]);
});

// "orders" derives its fields from another entity. A merge adds "payer" to the derived ones, and a
// replacement leaves just the two of the file. Either way the entity must remain a reference and
// not turn into a copy.
test.each([
  ['merge', 'orderId buyer tags payer'],
  ['replace', 'buyer payer'],
] as const)('an entity goes on deriving from its polyglot model after a %s', async (strategy, names) => {
  const parts = sales('new ', { customers: ['id'], orders: ['buyer', 'payer'] });
  const imported = await run(deriveOrUpdate({ target, model: empty }).model, parts, strategy);
  const reference = imported.collections![1]!;

  expect(reference).toMatchObject({ refType: 'vodaravo', ref: 'orders' });
  // The entity is a reference, so its fields are read in resolved form and not from its own
  // properties.
  expect(resolveEntityReferenceDiff({ model: imported, reference })?.properties?.map(({ name }) => name)).toEqual(
    names.split(' '),
  );
  // "buyer" is still the derived field, so the path leads through the entity "orders" that it
  // comes from, and not to an id beginning with "new".
  expect(imported.relationships?.at(-1)?.childField).toEqual([[reference.id, 'orders', 'buyer']]);
  expect(findFaults(imported, emptyLayout).filter((fault) => !fault.includes('box'))).toEqual([]);
});

// "tags" exists in the derived entity already, and the file has it as a list that may be null. The
// resolved field must have the one part for lists with the item below it, and no second item
// beside that part.
test('fields of a derived entity are arranged as in the file, too', async () => {
  const multipleTypes = ['array', 'null'].map((type) => ({ id: `new ${type}`, type }));
  const item = { id: 'new item', type: 'string', arrayItem: true };
  const part = { id: 'new part', type: 'array', childType: 'multipleArray', multipleParentType: 'array' };
  const tags = { type: 'multiple', multipleTypes, properties: [{ ...part, properties: [item] }] };
  const derived = deriveOrUpdate({ target, model: empty }).model;
  const imported = await run(derived, sales('new ', { orders: ['tags'] }, tags), 'merge');

  const reference = imported.collections![1]!;
  const shown = resolveEntityReferenceDiff({ model: imported, reference })?.properties;
  const field = shown?.find(({ name }) => name === 'tags');
  expect(field?.properties).toMatchObject([{ multipleParentType: 'array', properties: [{ arrayItem: true }] }]);
});

// The ids equal those of the shop while the names differ. With "hasLastingIds" the id decides, so
// the old objects are renamed instead of getting doubles called "shop" and "buys".
test('of a place whose ids last, containers and relationships are the same under other names', async () => {
  const parts = sales('', { customers: ['id', 'name'], orders: ['buyer'] });
  const renamed: ModelParts = {
    ...parts,
    buckets: parts.buckets?.map((container) => ({ ...container, name: 'shop' })),
    relationships: parts.relationships?.map((relationship) => ({ ...relationship, name: 'buys' })),
    hasLastingIds: true,
  };
  const model = await run(shop, renamed, 'merge');

  expect(model.buckets).toMatchObject([{ id: 'sales', name: 'shop' }]);
  expect(model.relationships).toMatchObject([{ id: 'places', name: 'buys' }]);
});

test('an object with a lasting id is found by that, also if another one has got its technical name', async () => {
  const place = { type: 'object', bucketId: 's', properties: [] };
  const parts = (...collections: readonly Entity[]): ModelParts => ({ buckets: [{ id: 's', name: 's' }], collections });
  const before = await run(empty, parts({ ...place, id: '1', collectionName: 'a', code: 'x' }), 'merge');
  // Entity "2" now has the code "x" that "1" had, and it comes first in the file. If the code were
  // compared before the id, "2" would be taken for "1", which then couldn't be found any more.
  const read = parts(
    { ...place, id: '2', collectionName: 'b', code: 'x' },
    { ...place, id: '1', collectionName: 'a', code: 'y' },
  );
  const { collections } = await run(before, read, 'merge');
  expect(collections?.map(({ id, collectionName }) => [id, collectionName])).toEqual([
    ['1', 'a'],
    ['2', 'b'],
  ]);
});

test('a source with lasting ids renames a field, unless people call it otherwise', async () => {
  // Ids are the positions in the list, so the same position in two readings is the same field,
  // whatever its name.
  const parts = (...names: readonly string[]): ModelParts => ({
    buckets: [{ id: 's', name: 's' }],
    collections: [
      {
        id: 'orders',
        type: 'object',
        bucketId: 's',
        collectionName: 'orders',
        properties: names.map((name, index) => ({ id: `${index}`, type: 'string', name })),
      },
    ],
    hasLastingIds: true,
  });
  const before = await run(empty, parts('price', 'city', 'zip'), 'merge');
  const [orders] = before.collections!;
  const [price, city, zip] = orders!.properties!;
  // Three cases: "price" is left as imported, "city" was renamed by a person, and "zip" got a
  // display name of its own with the imported name kept as its code.
  const properties = [price!, { ...city!, name: 'town' }, { ...zip!, name: 'Postcode', code: 'zip' }];
  const { collections } = await run(
    { ...before, collections: [{ ...orders!, properties }] },
    parts('total', 'place', 'post_code'),
    'merge',
  );
  // The untouched name follows the source and becomes "total". "town" stays, and so does
  // "Postcode", but its code still follows the source, from "zip" to "post_code".
  expect(collections?.[0]?.properties?.map(({ name, code }) => [name, code])).toEqual([
    ['total', undefined],
    ['town', undefined],
    ['Postcode', 'post_code'],
  ]);
});
