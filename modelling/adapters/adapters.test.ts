/*
 * Checks how items of older models are brought into the present form: outdated values deleted,
 * arrays nested or flattened, names followed to ids, and Cosmos DB indexes turned into a policy or
 * into MongoDB indexes. Small literal items go in, and the results are mostly compared whole, so a
 * leftover key shows up. One set of fields serves both the name path cases and the index cases,
 * because index paths are resolved through the same lookup; changing its ids or names alters
 * expectations in both.
 */
import { describe, expect, test } from 'vitest';
import { jsonTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { DeleteRule } from '../../config/plugins/modelAdapters.ts';
import type { Extended, Field } from '../../model/field.ts';
import { withIdSource } from '../../model/ids.ts';
import { addArraysOnTop, convertArraysToRepeatedFields } from './arrays.ts';
import { convertCosmosDbIndexes, convertCosmosMongoDbIndexes } from './cosmosDbIndexes.ts';
import { deleteByAdapter, deleteByPath } from './deleteRules.ts';
import { findFieldPathByNamePath, type AdaptedItem } from './adaptedItem.ts';

/**
 * Its id differs from the field's id "f", so the expected result shows that the field's id
 * survives while type and minLength are taken over.
 */
const text = { id: 'a', type: 'string', minLength: 1 };

// The two rules on storage reach the same engine by different routes. A path that starts at the
// list itself needs "*" for the step into its elements, while a path that starts at the record
// above names the list and goes straight on with "engine". In the last row there are two types, so
// neither may replace "multiple".
test.each<[DeleteRule, object, object]>([
  [{ key: 'mode', value: 'old' }, { mode: 'old', name: 'a' }, { name: 'a' }],
  [{ key: 'mode', value: 'old' }, { mode: 'new' }, { mode: 'new' }],
  [
    { key: 'options.storage', value: { value: { key: '*.engine', value: 'old' } } },
    { options: { storage: [{ engine: 'old', size: 1 }, { engine: 'new' }] } },
    { options: { storage: [{ size: 1 }, { engine: 'new' }] } },
  ],
  [
    { key: 'options', value: { value: { key: 'storage.engine', value: 'old' } } },
    { options: { storage: [{ engine: 'old', size: 1 }, { engine: 'new' }] } },
    { options: { storage: [{ size: 1 }, { engine: 'new' }] } },
  ],
  [
    { type: 'MakeSingleType' },
    { id: 'f', name: 'f', type: 'multiple', multipleTypes: [text] },
    { id: 'f', name: 'f', type: 'string', minLength: 1 },
  ],
  [
    { type: 'MakeSingleType' },
    { id: 'f', type: 'multiple', multipleTypes: [text, text] },
    { id: 'f', type: 'multiple', multipleTypes: [text, text] },
  ],
])('%j makes %j into %j', (rule, item, expected) => {
  expect(deleteByAdapter(rule, item)).toEqual(expected);
});

test('a value deeper inside is deleted alone', () => {
  expect(deleteByPath('a.b', 1, { a: { b: 1, c: 2 } })).toEqual({ a: { c: 2 } });
  expect(deleteByPath('a.b', 2, { a: { b: 1 } })).toEqual({ a: { b: 1 } });
});

test('an array of several dimensions is one in the other, with the same ids each time', () => {
  const field: Extended<Field> = {
    id: 'grid',
    type: 'numeric',
    childType: 'integer',
    name: 'grid',
    dimensions: [{}, {}, {}],
  };
  const convert = () =>
    addArraysOnTop({
      target: jsonTarget,
      polyglotTarget,
      field,
      typeOfVodaravoArray: 'array',
      keyword: 'dimensions',
    });

  const cell = { arrayItem: true, childType: 'integer' };
  const inArray = (properties: object[]) => ({ arrayItem: true, type: 'array', properties });
  // Three dimensions give three arrays: the field itself, then one each for depth 1 and depth 2,
  // with the cell inside the innermost.
  const properties = [inArray([inArray([cell])])];
  // A partial match, because the result also carries derived ids and the field's own dimensions.
  expect(convert()).toMatchObject({ id: 'grid', type: 'array', name: 'grid', properties });
  // Item ids are derived from "grid"; ids drawn afresh would make the two runs differ.
  expect(convert()).toEqual(convert());
});

test('the items of an array repeat in its place', () => {
  const item = (id: string, more: Partial<Extended<Field>> = {}): Field => ({
    id,
    type: 'string',
    arrayItem: true,
    ...more,
  });
  // The items have no names of their own, so theirs must come from the array. The array without
  // items has nothing to put in its place and vanishes.
  const properties: Field[] = [
    { id: 'tags', type: 'array', name: 'tags', properties: [item('1'), item('2')] },
    { id: 'none', type: 'array', name: 'none' },
    { id: 'name', type: 'string', name: 'name' },
  ];

  expect(convertArraysToRepeatedFields({ properties })).toEqual([
    { id: '1', type: 'string', name: 'tags', repetition: 'repeated' },
    { id: '2', type: 'string', name: 'tags_1', repetition: 'repeated' },
    { id: 'name', type: 'string', name: 'name' },
  ]);
  // An item without children gives undefined rather than an empty list, so callers can leave the
  // key out.
  expect(convertArraysToRepeatedFields({})).toBeUndefined();
});

const city: AdaptedItem = { id: 'city', type: 'string', name: 'city' };
/**
 * The same city stands under three parents, so only the ids before it tell the paths apart. The
 * choice has no name and is found by its kind, "oneOf".
 */
const fields: readonly AdaptedItem[] = [
  {
    id: 'list',
    type: 'array',
    name: 'list',
    properties: [
      { id: '0', arrayItem: true },
      { id: '1', arrayItem: true, properties: [city] },
    ],
  },
  { id: 'choice', type: 'choice', choice: 'oneOf', properties: [{ id: 's', subschema: true, properties: [city] }] },
  { id: 'address', type: 'document', name: 'address', properties: [city] },
];

// A place in an array may be written as 1 or "[1]". When a name isn't found, the ids gathered so
// far are kept: "gone" below the second item still gives list and 1, but as the first name it
// gives an empty path.
test.each([
  [
    ['list', 1, 'city'],
    ['list', '1', 'city'],
  ],
  [
    ['list', '[1]', 'gone'],
    ['list', '1'],
  ],
  [
    ['oneOf', 0, 'city'],
    ['choice', 's', 'city'],
  ],
  [['gone'], []],
])('%j leads to %j', (names, path) => {
  expect(findFieldPathByNamePath(fields, names)).toEqual(path);
});

describe('indexes of Cosmos DB', () => {
  // Every new id is "new" during the conversion, so results can be compared exactly. Without index
  // arguments the entity has an empty list, which is not the same as having no indexes at all.
  const convert = (change: (entity: AdaptedItem) => AdaptedItem, ...indexes: object[]) =>
    withIdSource(
      () => 'new',
      () => change({ id: 'entity', properties: fields, indexes }),
    );
  // The empty first step and the closing "?" are no names, so only address and city are looked up.
  const address = { name: '/address/city/?', path: ['address', 'city'] };

  test('become a policy', () => {
    const excluded = { indexExcludedPath: '/list/*' };
    const policy = convert(
      convertCosmosDbIndexes,
      { mode: 'None', kind: 'Range', automatic: true, indexIncludedPath: '/address/city/?', ...excluded },
      { mode: 'Lazy', kind: 'Hash', automatic: false, indexIncludedPath: '/*', ...excluded },
      { mode: 'Lazy', kind: 'Spatial', indexIncludedPath: '/address/city/?' },
    );

    expect(policy).toEqual({
      id: 'entity',
      properties: fields,
      indexingMode: 'Lazy',
      indexingAutomatic: 'false',
      includedPaths: [
        { id: 'new', kind: 'Range', indexIncludedPath: [address] },
        { id: 'new', kind: 'Hash', indexIncludedPath: [{ name: '/*', path: [] }] },
      ],
      excludedPaths: [{ id: 'new', indexExcludedPath: [{ name: '/list/*', path: ['list'] }] }],
      spatialIndexes: [{ id: 'new', kind: 'Spatial', indexIncludedPath: [address] }],
      compositeIndexes: [],
    });
    // An empty list still becomes a policy, with default values.
    expect(convert(convertCosmosDbIndexes)).toMatchObject({ indexingMode: 'Consistent', indexingAutomatic: 'true' });
    // Without a list of indexes there is nothing to convert, and no policy is added.
    expect(convertCosmosDbIndexes({ id: 'entity' })).toEqual({ id: 'entity' });
  });

  test('have the kinds of MongoDB, and are there once', () => {
    const { indexes } = convert(
      convertCosmosMongoDbIndexes,
      { kind: 'Range', indexIncludedPath: '/address/"$v"/city/"$t"/?' },
      { kind: 'Hash', indexIncludedPath: '/address/city/?' },
      { kind: 'Spatial', indexIncludedPath: '/list/*' },
      { kind: 'Range', indexIncludedPath: '/*' },
      { kind: 'Range', indexIncludedPath: '/address/city/?,/list/?' },
    );

    // Five indexes become four: without its "$v" and "$t" steps the first leads to the same ids as
    // the second, and the earlier one stays. The compound index also contains that path but has a
    // second one, so it is no duplicate. For the whole document the entity's own id stands in the
    // path.
    expect(indexes).toEqual([
      { id: 'new', indexType: 'Single Field', spatial: false, indexKey: [address] },
      { id: 'new', indexType: 'Wildcard', indexKey: [{ name: '/list/*', path: ['list'], type: '2dsphere' }] },
      { id: 'new', indexType: 'Wildcard', spatial: false, indexKey: [{ name: '/*', path: ['entity'] }] },
      { id: 'new', indexType: 'Compound', spatial: false, indexKey: [address, { name: '/list/?', path: ['list'] }] },
    ]);
  });
});
