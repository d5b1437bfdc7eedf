/*
 * Checks the finished levels of four built-in targets through the descriptors that a given item
 * would show. The tests take rows from a level, filter them with shownFor for an item and
 * sometimes a model, and compare keywords. Comparisons with toEqual fix the order of the inputs as
 * well as their presence, so moving a descriptor in a configuration can fail a test.
 */
import { describe, expect, test } from 'vitest';
import { couchbaseTarget, dynamoDbTarget, jsonTarget, mongoDbTarget } from '../builtInTargets.ts';
import type { DependencyContext } from '../descriptors/checkDependency.ts';
import { getChildPropertiesDefaultValues } from '../descriptors/childDefaults.ts';
import { filterConfig } from '../descriptors/filterConfig.ts';
import type { LevelConfig } from '../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { getConfigByKeyword } from '../descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from './itemProperties.ts';
import { getContainerLevel, getEntityLevel, getModelLevel, getViewLevel } from './levelConfigs.ts';

/**
 * The context carries what lies outside the item, such as the model with its dbVersion.
 */
const shownFor = (descriptors: readonly PropertyDescriptor[], item: object, context?: DependencyContext) =>
  filterConfig({ descriptors, item, context });

const keywordsOf = (descriptors: readonly PropertyDescriptor[]) => descriptors.map(({ fieldKeyword }) => fieldKeyword);

/**
 * Gives no rows if the keyword isn't found. A check that something is absent would then pass for
 * the wrong reason, so it needs a check beside it that finds something.
 */
const rowsOf = (level: LevelConfig, keyword: string) => getConfigByKeyword(level, keyword)?.structure ?? [];

/**
 * Reads the disabled flag, so conditions have to be resolved by shownFor first.
 */
const disabledOf = (descriptors: readonly PropertyDescriptor[]) =>
  keywordsOf(descriptors.filter(({ disabled }) => disabled));

test('a Couchbase bucket that keeps its data in memory has no settings for the disk', () => {
  // Reads the target's raw configuration, so nothing that getContainerLevel adds can show up in
  // the list.
  const details = couchbaseTarget.bucketLevelConfigJSON[0]?.structure ?? [];
  expect(keywordsOf(shownFor(details, { bucketType: 'Memcached' }))).toEqual([
    'name',
    'code',
    'isActivated',
    'description',
    'comments',
    'bucketType',
    'type',
    'ramQuota',
    'accessControl',
    'flush',
    'flushEnable',
  ]);
});

test('a Couchbase index shows what its type needs, and waits with building by default', () => {
  const rows = rowsOf(getContainerLevel(couchbaseTarget), 'indexes');
  // These four come first for both types of index; the differences start after them.
  const common = ['indxName', 'isActivated', 'indxDescription', 'indxType'];

  expect(keywordsOf(shownFor(rows, { indxType: 'Primary' }))).toEqual([
    ...common,
    'usingGSI',
    'withOptions',
    'indxComments',
  ]);
  // The type alone isn't enough here: partitionByHash is set to 'Keys' to bring up
  // partitionByHashKeys.
  expect(keywordsOf(shownFor(rows, { indxType: 'Secondary', partitionByHash: 'Keys' }))).toEqual([
    ...common,
    'indxKey',
    'functionExpr',
    'partitionByHash',
    'partitionByHashKeys',
    'whereClause',
    'usingGSI',
    'withOptions',
    'indxComments',
  ]);

  const withOptions = rows.find(({ fieldKeyword }) => fieldKeyword === 'withOptions');
  // The defaults of the group hold nothing except defer_build, as toEqual would reject any further
  // key.
  expect(getChildPropertiesDefaultValues({ propertyConfig: withOptions! })).toEqual({ defer_build: true });
});

describe('a MongoDB index', () => {
  const rows = rowsOf(getEntityLevel(mongoDbTarget), 'indexes');
  const shownAt = (dbVersion: string, index: object) => shownFor(rows, index, { model: { dbVersion } });
  // Several descriptors share the keyword 'key' and differ in templateOptions. The number of
  // results is thus the number of inputs shown for the key.
  const keyInputs = (shown: readonly PropertyDescriptor[]) =>
    shown.filter(({ fieldKeyword }) => fieldKeyword === 'key').map(({ templateOptions }) => templateOptions);

  test('can have wildcards from version 4.2 on', () => {
    expect(keywordsOf(shownAt('v4.0', {}))).not.toContain('wildcard');
    expect(keywordsOf(shownAt('v4.2', {}))).toContain('wildcard');
  });

  test('has one input for its key, by the kind and number of keys', () => {
    // One input without template options, which is not the same as no input at all.
    expect(keyInputs(shownAt('v4.2', {}))).toEqual([undefined]);
    expect(keyInputs(shownAt('v4.2', { wildcard: true }))).toEqual([
      { divider: '.', rootTemplate: '$**', ending: { document: '$**', array: '$**', default: '' } },
    ]);
    // With two keys, the wildcard input has no ending any more, so the two variants must exclude
    // each other by the length of key.
    expect(keyInputs(shownAt('v4.2', { wildcard: true, key: [{}, {}] }))).toEqual([
      { divider: '.', rootTemplate: '$**' },
    ]);
    // A wildcard on all fields needs no key, so not even the plain input is left.
    expect(keyInputs(shownAt('v4.2', { wildcard: true, wildcardOnAllFields: true }))).toEqual([]);
  });

  test.each([
    { type: 'text', options: ['weights', 'default_language', 'language_override'] },
    { type: '2D', options: ['bits', 'min', 'max'] },
    { type: 'geoHaystack', options: ['bucketSize'] },
    { type: '2DSphere', options: ['2dsphere', '2dsphereIndexVersion'] },
  ])('has options for a key of type $type', ({ type, options }) => {
    // Serves as a baseline. Keywords that an ascending key shows as well are subtracted below,
    // which leaves those that the second key brings in.
    const plain = keywordsOf(shownAt('v4.2', { key: [{ type: 'ascending' }] }));
    // The special type is on the second key, so a condition that looks at the first key alone
    // would fail here.
    const shown = keywordsOf(shownAt('v4.2', { key: [{ type: 'ascending' }, { type }] }));
    expect(shown.filter((keyword) => !plain.includes(keyword))).toEqual(options);
  });
});

test('a local index of DynamoDB has the key and the capacity of its table', () => {
  const rows = rowsOf(getEntityLevel(dynamoDbTarget), 'indexes');
  // Provisioned capacity would normally bring up readCapacity, so its absence below comes from
  // lsi. The next check, without lsi, proves that the input exists.
  const local = shownFor(rows, { lsi: true, capacityMode: 'Provisioned' });

  expect(disabledOf(local)).toEqual(['partitionKey', 'includeSortKey']);
  expect(keywordsOf(local)).not.toContain('readCapacity');
  expect(keywordsOf(shownFor(rows, { capacityMode: 'Provisioned' }))).toContain('readCapacity');
  expect(keywordsOf(shownFor(rows, { capacityMode: 'On-demand' }))).not.toContain('readCapacity');
});

test('a view lies in the container of the entity that it shows', () => {
  // Looks at the first tab and returns what is disabled there; an empty list means that the
  // container can be chosen.
  const disabledIn = (level: LevelConfig, view: object) => disabledOf(shownFor(level[0]?.structure ?? [], view));

  expect(disabledIn(getViewLevel(mongoDbTarget), { viewOn: '' })).toEqual(['bucketId']);
  // A blank counts as no entity for DynamoDB, so the container stays editable until viewOn holds
  // an id. For MongoDB it is disabled even when viewOn is empty.
  expect(disabledIn(getViewLevel(dynamoDbTarget), { viewOn: ' ' })).toEqual([]);
  expect(disabledIn(getViewLevel(dynamoDbTarget), { viewOn: 'an id' })).toEqual(['bucketId']);
});

test('a relationship offers fields of the entities that are chosen, and a style where it joins fields', () => {
  const rows = getConfigStructureByItemAndCategory({ target: jsonTarget, item: {}, category: 'relationship' });
  // The parent is chosen and the child is not, so childField is the one input that is disabled.
  const shown = shownFor(rows, { level: 'entity', parentCollection: 'an id', childCollection: '' });

  expect(disabledOf(shown)).toEqual(['childField']);
  expect(keywordsOf(shown)).not.toContain('quorvelanStyles');
  expect(keywordsOf(shownFor(rows, { level: 'field' }))).toContain('quorvelanStyles');
});

test('the model has its relationships on the second tab, and they are none of its own properties', () => {
  // Users is a tab of the target itself. It comes after the lineage tab because getModelLevel puts
  // the target's further tabs there.
  expect(getModelLevel(mongoDbTarget).map(({ tabName }) => tabName)).toEqual([
    'Details',
    'Relationships',
    'Lineage capture',
    'Users',
    'Options',
  ]);
  const own = getConfigStructureByItemAndCategory({ target: mongoDbTarget, item: {}, category: 'model' });
  expect(keywordsOf(own)).not.toContain('relationships');
});

test("an entity only reads the sources of its fields, which a field's own pane edits", () => {
  // The same item serves both categories, since the type matters for the field and is ignored for
  // the collection.
  const sourcesOf = (category: 'collection' | 'field') =>
    getConfigStructureByItemAndCategory({ target: jsonTarget, item: { type: 'string' }, category }).find(
      ({ fieldKeyword }) => fieldKeyword === 'sources',
    );
  expect(sourcesOf('collection')).toMatchObject({ disabled: true, isCollapsedForcefully: true, isReversed: false });
  // The entity's tab sets isReversed to false on a copy. The true value here shows that the shared
  // descriptor is untouched.
  expect(sourcesOf('field')).toMatchObject({ isReversed: true });
  expect(sourcesOf('field')?.disabled).toBeUndefined();
});

test('a field has the properties of its mode, where it has one', () => {
  const ofType = (item: { readonly type: string; readonly childType?: string }) =>
    getConfigStructureByItemAndCategory({ target: jsonTarget, item, category: 'field' });

  // Expects the same array, not just an equal one: both items lead to the key 'field integer', so
  // the second call must be answered from the cache.
  expect(ofType({ type: 'numeric', childType: 'integer' })).toBe(ofType({ type: 'integer' }));
  expect(ofType({ type: 'no such type' })).toEqual([]);
});

test('where naming conventions are off, the names are plain inputs', () => {
  // The name is taken to be the first descriptor on the first tab.
  const nameOf = (level: LevelConfig) => level[0]?.structure[0]?.fieldType;
  // A new object, so the memoized getters compute its levels afresh instead of returning those of
  // jsonTarget. One level is listed, and the entity's name must therefore stay 'coupled'.
  const target = { ...jsonTarget, featuresConfigJSON: { disableNamingConvention: ['containerLevel'] } };

  expect(nameOf(getContainerLevel(target))).toBe('text');
  expect(nameOf(getEntityLevel(target))).toBe('coupled');
});

test.each([couchbaseTarget, dynamoDbTarget, jsonTarget, mongoDbTarget])(
  'whatever is added to a list of $target.name can be deleted',
  (target) => {
    // Walks down through nested structures and collects the keyword of each group without a
    // removeAction, so a failure names the groups concerned.
    const listLasting = (descriptors: readonly PropertyDescriptor[]): readonly (string | undefined)[] =>
      descriptors.flatMap(({ fieldType, fieldKeyword, removeAction, structure = [] }) => [
        ...(fieldType === 'group' && !removeAction ? [fieldKeyword] : []),
        ...listLasting(structure),
      ]);
    // Covers the tabs of four levels; the field level has another shape and isn't part of this
    // check.
    const levels = [getModelLevel, getContainerLevel, getEntityLevel, getViewLevel].flatMap((get) => get(target));
    expect(levels.flatMap(({ structure }) => listLasting(structure))).toEqual([]);
  },
);
