/*
 * Opens small files in old forms and checks the model that comes out. Most tests go through
 * `open`, which writes the content as JSON and reads it with `readModelFile`, so they cover the
 * conversions of `adaptModel` together with the repairs that reading makes afterwards. The helpers
 * build fields, one entity called `orders`, and targets from plugin configurations. Two tests also
 * save the model again, to see what does not reach the file or returns to its former place there.
 */
import { expect, test } from 'vitest';
import type { LogRecord } from '../../../common/channels/log.ts';
import { dynamoDbTarget, jsonTarget, mongoDbTarget } from '../../../config/builtInTargets.ts';
import { buildTarget } from '../../../config/plugins/buildTarget.ts';
import type { ItemConversion } from '../../../config/plugins/modelAdapters.ts';
import { sortAdapters } from '../../../config/plugins/modelAdapters.ts';
import type { PluginConfigTree, PluginDescriptor } from '../../../config/plugins/pluginTree.ts';
import type { FeaturesConfig, TargetConfigs } from '../../../config/target.ts';
import { exampleTarget } from '../../../testing/examplePlugin.ts';
import { findFaults } from '../../../testing/invariants.ts';
import { classesTarget } from '../../../testing/nestingPlugins.ts';
import { graphTarget } from '../../../testing/unusualTargets.ts';
import { emptyLayout } from '../../../model/layout.ts';
import { prepareModelContentForSave } from '../writeModelFile.ts';
import { readModelFile } from '../readModelFile.ts';

/**
 * Defaults come before `content`, so a test can replace them. Version 4.0.0 makes the file old
 * enough for the conversions that depend on `isModelOld`. A key set to `undefined` is left out by
 * `JSON.stringify`, which is how a test gets a file without a version.
 */
const open = (target: TargetConfigs, content: object) => {
  const appTarget = target.target.link;
  const log: LogRecord[] = [];
  const text = JSON.stringify({
    GUID: 'model',
    modelName: 'Old',
    appTarget,
    dbVendor: appTarget,
    persistenceSchemaVersion: 1,
    applicationInformation: { version: '4.0.0' },
    collections: [],
    ...content,
  });
  const reading = readModelFile(text, new Map([[appTarget, target]]), { log: (record) => log.push(record) });
  if (reading.kind !== 'document') throw new Error(reading.message);

  const { model, layout } = reading.document;
  // `adaptModel` catches the error of a conversion and goes on with the model it had, so a failure
  // would show only in the log. Both checks therefore run for each file opened here.
  expect(findFaults(model, layout, target)).toEqual([]);
  expect(log.filter(({ kind }) => kind === 'error')).toEqual([]);
  return { model, log, entity: model.collections?.[0], fields: model.collections?.[0]?.properties ?? [] };
};

/**
 * The id is the same as the name unless `more` gives another `GUID`, so paths and `keyId` in the
 * tests can be read as names.
 */
const field = (name: string, more?: object) => ({ GUID: name, name, type: 'string', ...more });
const orders = (properties: readonly unknown[], more?: object) => ({
  collections: [{ GUID: 'orders', collectionName: 'orders', properties, ...more }],
});
/**
 * With a structure the input is a block that holds further inputs, without one a plain text.
 */
const input = (propertyKeyword: string, ...structure: readonly PluginDescriptor[]): PluginDescriptor =>
  structure.length > 0
    ? { propertyKeyword, propertyType: 'block', structure }
    : { propertyKeyword, propertyType: 'text' };
const plugin = (name: string, pane: PluginConfigTree['properties_pane'] = {}, features: FeaturesConfig = {}) =>
  buildTarget({ package: { name, version: '1.0.0', contributes: { features } }, properties_pane: pane });

// The options stand in the file as a single object, and the model has a list with that object as
// its only row.
test('a time series of an earlier import keeps its options, as the row of a list', () => {
  const timeseriesOptions = { GUID: 'row', timeField: [{ keyId: 'at' }], granularity: 'hours' };
  const { entity } = open(mongoDbTarget, orders([field('at')], { timeseries: true, timeseriesOptions }));

  expect(entity).toMatchObject({ timeseriesOptions: [{ timeField: [{ keyId: 'at' }], granularity: 'hours' }] });
});

// The entity `gone` is not in the file. The comment on the relationship would be lost with it, so
// the record in the log has to carry it.
test('a relationship goes with an entity that the file lacks, and the log keeps what was written on it', () => {
  const line = {
    GUID: 'line',
    name: 'places',
    parentCollection: 'gone',
    childCollection: 'orders',
    comments: 'Yearly',
  };
  const { model, log } = open(jsonTarget, { ...orders([]), relationships: [line] });

  expect(model.relationships).toEqual([]);
  expect(log.filter(({ title }) => title === 'Repair model').map(({ data }) => data)).toEqual([
    { errorMsg: expect.stringContaining('"places"'), comments: 'Yearly' },
  ]);
});

// Places count from 0 in the list as it stood in the file: `null` is the second entry of `orders`,
// hence `orders/1`. In a choice the path has its kind, the index of the alternative and the index
// in it, hence `orders/oneOf/0/0`.
test('empty entries are dropped, and the log says where', () => {
  const choice = {
    GUID: 'choice',
    type: 'choice',
    choice: 'oneOf',
    properties: [{ GUID: 'one', properties: [false] }],
  };
  const definitions = { GUID: 'own', properties: [null] };
  const { fields, log } = open(jsonTarget, {
    ...orders([field('a'), null, choice], { definitions }),
    definitions: { GUID: 'shared', properties: [field('address', { properties: [null] })] },
  });

  expect(fields.map(({ id }) => id)).toEqual(['a', 'choice']);
  expect(log.filter(({ title }) => title === 'Repair model').map(({ data }) => data)).toEqual(
    ['orders/1', 'orders/oneOf/0/0', 'orders/definitions/0', 'definitions/address/0'].map((place) => ({
      errorMsg: `Have been found a corrupted field among properties in ${place}`,
    })),
  );
});

test.each([
  [undefined, true],
  ['4.0.0', true],
  ['6.2.2', true],
  ['0.1.0', false],
  ['6.3.0', false],
])('definitions in a file of version %s lose their keys: %s', (version, isOld) => {
  // One keyed definition belongs to the model, the other to the entity and one level down inside
  // `outer`, so both owners and nested fields are covered.
  const keyed = (name: string) => field(name, { primaryKey: true, compositeKey: ['part'] });
  const { model, entity, log } = open(jsonTarget, {
    ...orders([], { definitions: { GUID: 'own', properties: [field('outer', { properties: [keyed('inner')] })] } }),
    definitions: { GUID: 'shared', properties: [keyed('id')] },
    applicationInformation: { version },
  });

  const marked = [model.definitions?.properties?.[0], entity?.definitions?.properties?.[0]?.properties?.[0]];
  expect(marked.map((each) => [each?.primaryKey, each?.compositeKey])).toEqual(
    Array(2).fill(isOld ? [undefined, undefined] : [true, ['part']]),
  );
  // A conversion that does not apply is skipped before anything is logged, so for newer files the
  // log must not contain its name at all.
  const name = 'removeCompositeKeysAndPrimaryKeyFromDefinitions';
  expect(log.flatMap(({ title }) => (title?.includes(name) ? title : []))).toEqual(
    isOld ? [`Applying adapter ${name}`, `Adapter ${name} applied. Model changed by adapter: true`] : [],
  );
});

// `address` has its own list under `_dependencies` and those of its children under `dependencies`.
// The list of `street` names `city` and ends up with its id, `city id`. The entry of `city` is an
// object, not a list, so it becomes text in `dependentSchemas`. Where both keys hold lists, as in
// `a`, `_dependencies` wins, and the empty object of `b` leaves nothing.
test('dependencies stand on the fields that have them', () => {
  const address = field('address', {
    dependencies: { street: ['city'], city: { required: ['zip'] } },
    _dependencies: ['a'],
    properties: [field('street'), field('city', { GUID: 'city id' })],
  });
  const others = [field('a', { dependencies: ['x'], _dependencies: ['b'] }), field('b', { dependencies: {} })];
  const { fields } = open(jsonTarget, orders([address, ...others]));

  expect(fields.map(({ dependencies }) => dependencies)).toEqual([['a'], ['b'], undefined]);
  expect(fields[0]?.properties?.map(({ dependencies }) => dependencies)).toEqual([['city id'], undefined]);
  expect(JSON.parse(String(fields[0]?.dependentSchemas))).toEqual({ city: { required: ['zip'] } });
  expect(JSON.stringify(fields)).not.toContain('_dependencies');
});

// The reference is rewritten because its `ref` is the id of a polyglot definition. Of the two uses
// that the definition lists, the one at `gone` is dropped, as no such field exists.
test('an external reference to a polyglot definition is a polyglot one, and the only one that this lists', () => {
  const reference = { type: 'reference', refType: 'external', ref: 'money', $ref: 'shop.json#/definitions/money' };
  const definitionRefs = [
    ['orders', 'total'],
    ['orders', 'gone'],
  ];
  const { model, fields } = open(jsonTarget, {
    ...orders([field('total', reference)]),
    vodaravoDefinitions: { GUID: 'polyglot', properties: [field('money', { definitionRefs })] },
  });

  expect(fields).toMatchObject([
    { refType: 'vodaravo', $ref: '#external/definitions/money', refIdPath: ['model', 'polyglot', 'money'] },
  ]);
  expect(model.vodaravoDefinitions?.properties?.[0]?.definitionRefs).toEqual([['orders', 'total']]);
});

// `b` is the first primary key and becomes the partition key, `c` the second and becomes the sort
// key. `a` gets `false` for both instead of being left without them.
test('primary keys of a DynamoDB table become its partition key and its sort key', () => {
  const { fields } = open(
    dynamoDbTarget,
    orders([field('a'), field('b', { primaryKey: true }), field('c', { primaryKey: true })]),
  );
  expect(fields.map(({ primaryKey, partitionKey, sortKey }) => [primaryKey, partitionKey, sortKey])).toEqual([
    [undefined, false, false],
    [undefined, true, false],
    [undefined, false, true],
  ]);
});

// One marked column is a key of its own and makes no list. With two, both get a row in a new key,
// in the order of the fields, and the composite mark.
test('several columns that say that they are primary become one key of their table; one alone stays', () => {
  const column = (name: string) => field(name, { type: 'numeric', childType: 'int', primaryKey: true });
  expect(open(exampleTarget, orders([column('a')])).entity?.primaryKey).toBeUndefined();
  expect(open(exampleTarget, orders([column('a'), column('b')])).entity).toMatchObject({
    primaryKey: [{ compositePrimaryKey: [{ keyId: 'a' }, { keyId: 'b' }] }],
    properties: [{ compositePrimaryKey: true }, { compositePrimaryKey: true }],
  });
});

// The row has `id`, the id of the definition, which equals the `ref` of the field `key`. The row
// must change to `key`, and the field must get the mark that it lacked.
test('a key that names a definition names the reference to it', () => {
  const reference = { type: 'reference', refType: 'model', ref: 'id', refIdPath: ['model', 'shared', 'id'] };
  const { entity } = open(exampleTarget, {
    ...orders([field('key', reference)], { uniqueKey: [{ GUID: 'row', compositeUniqueKey: [{ keyId: 'id' }] }] }),
    definitions: { GUID: 'shared', properties: [field('id')] },
  });
  expect(entity).toMatchObject({
    uniqueKey: [{ compositeUniqueKey: [{ keyId: 'key' }] }],
    properties: [{ compositeUniqueKey: true }],
  });
});

// The file has no version, which is the condition for `removeOldLines`. The container comes from
// the entity `orders`. Unlike the relationship to a missing entity above, this one stays, with an
// empty string for the end that is gone.
test('a relationship between entities gets their container and its data, and forgets its line and an end that is gone', () => {
  const ends = { parentCollection: 'orders', childCollection: 'gone' };
  const { model } = open(graphTarget, {
    applicationInformation: undefined,
    ...orders([], { bucketId: 'sales' }),
    buckets: [{ GUID: 'sales', name: 'sales', collectionIds: ['orders'] }],
    relationships: [{ GUID: 'has', name: 'has', level: 'entity', ...ends, quorvelanStyles: { thickness: 3 } }],
  });

  const relationship = { id: 'has', name: 'has', level: 'entity', bucketId: 'sales', parentField: [], childField: [] };
  expect(model.relationships).toEqual([{ ...relationship, parentCollection: 'orders', childCollection: '' }]);
  expect(model.graphConnections).toMatchObject([{ id: 'has', properties: [] }]);
});

// `a` and `b` each call the other both parent and child, and only the nesting of `a` in `b`
// survives. `itself` loses itself as parent. `unlisted` names two parents, and both come to list
// it, while `lister` loses it and keeps `silent`, which named no parent and now gets `lister`.
test('parents and children come to know each other, and no entity stays nested in itself', () => {
  const nestings = {
    a: { parentCollection: 'b', childCollection: ['b'] },
    b: { parentCollection: 'a', childCollection: ['a'] },
    itself: { parentCollection: 'itself' },
    unlisted: { parentCollections: ['b', 'itself'] },
    lister: { childCollection: ['silent', 'unlisted'] },
    silent: {},
  };
  const collections = Object.entries(nestings).map(([GUID, nesting]) => ({ GUID, collectionName: GUID, ...nesting }));
  const { model } = open(classesTarget, { collections });

  expect(model.collections?.map((each) => [each.parentCollection, each.childCollection])).toEqual([
    ['b', []],
    [undefined, ['a', 'unlisted']],
    [undefined, ['unlisted']],
    ['b', undefined],
    [undefined, ['silent']],
    ['lister', undefined],
  ]);
});

// `since` goes into the block `timing`, and `tag` into the first row of the group `tags`. `note`
// matches no input and stays custom. The second relationship already has `timing`, so its 2020 is
// not replaced by 2001.
test('custom properties of a relationship go into their blocks and groups, unless it has those', () => {
  const structure = [
    input('timing', input('since')),
    { ...input('tags', input('tag')), propertyType: 'group' as const },
  ];
  const target = plugin(
    'both',
    { model_level: { modelLevelConfig: [{}, { structure }] } },
    { relationships: { connectOnEntityLevel: true, connectOnFieldLevel: true } },
  );
  const customProperties = { since: 2001, tag: 'old', note: 'stays' };
  const { model } = open(target, {
    relationships: [
      { GUID: 'a', customProperties },
      { GUID: 'b', customProperties, timing: { since: 2020 } },
    ],
  });

  expect(model.relationships).toMatchObject([
    { timing: { since: 2001 }, tags: [{ tag: 'old' }] },
    { timing: { since: 2020 } },
  ]);
  expect(model.relationships?.[0]?.customProperties).toEqual({ note: 'stays' });
});

// The features are left out here, so the conversion for blocks and groups does not run and a plain
// input is moved all the same. Saving puts `owner` back beside `note`, so the file has the same
// custom properties as before.
test('what a plugin adds to relationships is a property of theirs, and among the custom ones in the file', () => {
  const target = plugin('owned', { model_level: { modelLevelConfig: [{}, { structure: [input('owner')] }] } }, {});
  const customProperties = { owner: 'ann', note: 'stays' };
  const { model } = open(target, { relationships: [{ GUID: 'a', customProperties }] });
  const document = { model, layout: emptyLayout };
  expect(document.model.relationships).toMatchObject([{ owner: 'ann', customProperties: { note: 'stays' } }]);

  const [saved] = JSON.parse(
    prepareModelContentForSave({ document, target, applicationVersion: '6.3.0' }),
  ).relationships;
  expect([saved.owner, saved.customProperties]).toEqual([undefined, customProperties]);
});

// The relationship `by id` leads through the content key and survives with that step cut out of
// both paths. `by uri` starts at a key that disappears, so it is removed, and `link` must forget
// it.
test('the content of an old MarkLogic entity moves up, with the relationships that lead into it', () => {
  const key = (name: string, more: object) => field(name, { containerLevelKey: true, ...more });
  const join = (GUID: string, parent: readonly string[], child: string) => ({
    GUID,
    parentCollection: 'orders',
    childCollection: 'orders',
    parentField: ['orders', ...parent],
    childField: ['orders', 'content', child],
  });
  const content = [field('id'), field('next'), field('link', { parentRelationship: 'by uri' })];
  const file = (pluginVersion: string) => ({
    ...orders([
      key('uri', { childRelationships: ['by uri'] }),
      key('format', { _format: true, sample: 'json' }),
      key('content', { content: true, type: 'document', properties: content }),
    ]),
    relationships: [join('by id', ['content', 'id'], 'next'), join('by uri', ['uri'], 'link')],
    pluginInformation: { pluginVersion },
  });
  // The name of the plugin has to lead to the `appTarget` `MARKLOGIC`, or `hasOldMarkLogicKeys`
  // declines the model.
  const { model, entity, fields } = open(plugin('marklogic'), file('0.1.7'));

  expect(entity).toMatchObject({
    _format: 'json',
    properties: [{ id: 'id' }, { foreignField: ['orders', 'id'] }, { id: 'link' }],
  });
  expect(fields[2]?.parentRelationship).toBeUndefined();
  expect(model.relationships).toMatchObject([{ parentField: [['orders', 'id']], childField: [['orders', 'next']] }]);
  // One version later the same content is left alone, with its three keys still in place.
  expect(open(plugin('marklogic'), file('0.1.8')).fields.map(({ id }) => id)).toEqual(['uri', 'format', 'content']);
});

// The `AND` and the `=` inside the quoted comment must not end it, and its doubled quote becomes a
// single one. Numbers come out as numbers, including the 0. The clause for the order has no input
// in the configuration, so it is kept as text under `other`.
test('the text of table options becomes a block, and nothing in quotes splits it', () => {
  const options = [
    input('gcGraceSeconds'),
    input('defaultTtl'),
    input('comment'),
    input('caching', input('rowsPerPartition')),
  ];
  const target = plugin('wide', {
    entity_level: { entityLevelConfig: { structure: [input('tableOptions', ...options)] } },
  });
  const tableOptions = `gc_grace_seconds = 600 AND default_time_to_live = 0 AND comment = 'BRAND AND it''s a=b'
    AND caching = { 'rows_per_partition': 10 } AND CLUSTERING ORDER BY (a DESC)`;

  expect(open(target, orders([], { tableOptions })).entity?.tableOptions).toEqual({
    id: expect.any(String),
    gcGraceSeconds: 600,
    defaultTtl: 0,
    comment: "BRAND AND it's a=b",
    caching: { id: expect.any(String), rowsPerPartition: 10 },
    other: 'CLUSTERING ORDER BY (a DESC)',
  });
});

/**
 * Each alternative is a subschema with one field, the shape that `holding` expects back.
 */
const oneOf = (...alternatives: readonly object[]) => ({
  GUID: 'choice',
  type: 'choice',
  choice: 'oneOf',
  properties: alternatives.map((each, index) => ({ GUID: `option ${index}`, subschema: true, properties: [each] })),
});
const nothing = field('nothing', { type: 'null' });
const nullable = field('a', { nullAllowed: true });
const holding = (...fields: readonly object[]) => ({ properties: fields.map((each) => ({ properties: [each] })) });

// `toMatchObject` also compares the lengths of arrays, so each row fixes the number of
// alternatives. If taking out the null type leaves one alternative, its field replaces the choice;
// if it leaves two, the choice stays and its first field allows null. A null type that stands
// alone is kept.
test.each<[ItemConversion, object, object]>([
  ['removeNullFromOneOfChoice', oneOf(nothing, field('a')), { id: 'a', nullAllowed: true }],
  ['removeNullFromOneOfChoice', oneOf(nothing, field('a'), field('b')), holding({ nullAllowed: true }, { id: 'b' })],
  ['removeNullFromOneOfChoice', oneOf(nothing), holding({ id: 'nothing' })],
  ['removeNullAllowedFromChoice', oneOf(nullable), holding({ id: 'a', default: null })],
  ['removeNullAllowedInChoices', oneOf(nullable), holding({ name: 'a', type: 'null' }, { id: 'a', default: null })],
  ['removeArrayItemNameFromComplexUdt', field('item', { arrayItem: true }), { displayName: 'item' }],
])('a plugin has older fields converted by %s', (convert, old, expected) => {
  // The rule picks fields that have a `type` and whose parent has the id `orders`, so it reaches
  // the field put directly into the entity.
  const modify = { field: [{ from: { key: 'type', exist: true }, parent: { key: 'id', value: 'orders' }, convert }] };
  const target = { ...jsonTarget, adapterConfigJSON: sortAdapters({ '1.0.0': { modify } }, '') };
  expect(open(target, orders([old])).fields).toMatchObject([expected]);
});

// Marks in a file are discarded on reading. The row for the lost `total` goes while the real one
// stays, and the view loses its mark as well.
test('a mark that a text names what is gone is no part of a file: there it may outlive its reason', () => {
  const lost = { name: 'total', isLost: true, namedIn: 'partialFilterExpression' };
  const index = { GUID: 'i', name: 'i', key: [{ keyId: 'total' }, lost], partialFilterExpression: '{"total":1}' };
  const view = { GUID: 'v', name: 'v', viewOn: 'orders', pipeline: '[{"$match":{"total":1}}]' };
  const opened = open(mongoDbTarget, {
    ...orders([field('total')], { indexes: [index] }),
    views: [{ ...view, quorvelanMeta: { hasOldNames: true } }],
  });
  expect(opened.entity?.indexes).toMatchObject([{ key: [{ keyId: 'total' }] }]);
  expect(opened.model.views?.[0]?.quorvelanMeta).toBeUndefined();

  // The stored mark says that `total` is lost, but both columns of the expression exist, so
  // nothing may remain of it.
  const gross = (quorvelanMeta?: object) => field('gross', { expression: 'total + tax', quorvelanMeta });
  const { fields } = open(exampleTarget, orders([field('total'), field('tax'), gross({ lostColumn: 'total' })]));
  expect(fields.at(-1)?.quorvelanMeta).toBeUndefined();
  // Without `tax` the mark is worked out on opening, though the file has none. It belongs to the
  // opened model only, so the saved text must not contain it.
  const { model, fields: marked } = open(exampleTarget, orders([field('total'), gross()]));
  expect(marked.at(-1)?.quorvelanMeta).toEqual({ lostColumn: 'tax' });
  const document = { model, layout: emptyLayout };
  const text = prepareModelContentForSave({ document, target: exampleTarget, applicationVersion: '6.3.0' });
  expect(text).not.toContain('lostColumn');
});
