/*
 * Checks which defaults, names and ids new fields, entities, views, relationships and block rows
 * get, and how a duplicate swaps old ids for new ones. Most tests use a built-in target; others
 * spread a changed configuration over the JSON target or build a target from a plugin's files
 * written out as objects. Where a whole result is compared, its ids are passed in or drawn from a
 * counter; elsewhere the checks name just the properties they are about.
 */
import { getProperty } from '../../model/objects.ts';
import { describe, expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import { readPluginTree } from '../../config/plugins/pluginTree.ts';
import type { FeaturesConfig } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import { withIdSource } from '../../model/ids.ts';
import { renewIds } from './duplicate.ts';
import { createNameChecker, getCheckedName } from '../names/uniqueNames.ts';
import { getNewEntity, getEmptyModel, getView } from './newEntities.ts';
import { getArrayItem, getConditionalItem, getDbRef, getField, getPatternField, getSubschema } from './newFields.ts';
import { getBlockItem, getRelationship } from './newRelationships.ts';

/** Draws the ids 1, 2, 3, … while the task runs. */
const withNumbers = <Result>(task: () => Result): Result => {
  // The count starts anew with each call, so an expected id also tells the place in the order in
  // which ids were drawn.
  let count = 0;
  return withIdSource(() => `${++count}`, task);
};

/**
 * Replaces the whole features configuration instead of merging into it, so a feature that isn't
 * listed is absent. The shared jsonTarget stays as it is.
 */
const withFeatures = (featuresConfigJSON: FeaturesConfig) => ({ ...jsonTarget, featuresConfigJSON });

describe('new fields', () => {
  test('start with what their type and their target say', () => {
    const siblings = [{ id: 'first', type: 'string', name: 'New Field' }];

    // An integer is stored under the type numeric, with the type that was asked for as childType.
    // The sibling already has the default name, hence the suffix _1.
    expect(getField({ target: jsonTarget, type: 'integer', id: 'a', siblings })).toEqual({
      id: 'a',
      name: 'New Field_1',
      type: 'numeric',
      childType: 'integer',
      isActivated: true,
      properties: [],
    });
    // The name in data wins over the default name, and without siblings it gets no number.
    expect(getField({ target: mongoDbTarget, type: 'document', id: 'a', data: { name: 'home' } })).toEqual({
      id: 'a',
      name: 'home',
      type: 'document',
      isActivated: true,
      properties: [],
      additionalProperties: false,
    });
  });

  test('take the presets of their descriptors, unless the caller says otherwise', () => {
    const unit = { fieldType: 'text', fieldKeyword: 'unit' };
    const { fieldConfiguration } = jsonTarget;
    // Each level down to the string descriptors is spread again, so other types keep their
    // descriptors and jsonTarget isn't changed for the tests that follow.
    const target = {
      ...jsonTarget,
      fieldConfiguration: {
        ...fieldConfiguration,
        structure: {
          ...fieldConfiguration.structure,
          string: [
            { ...unit, defaultValue: 'kg' },
            { ...unit, fieldKeyword: 'scale', defaultValue: 2, dependency: { key: 'unit', value: 'kg' } },
            { fieldType: 'checkbox', fieldKeyword: 'isActivated', defaultValue: '' },
          ],
        },
      },
    };

    // The preset of scale depends on unit being 'kg'. The preset of unit fulfils that condition,
    // so one preset can bring in another.
    expect(getField({ target, type: 'string' })).toMatchObject({ unit: 'kg', scale: 2 });
    // getFieldByType starts with isActivated set to true, but the descriptor's preset takes it out
    // again, as the caller hasn't given that property.
    expect(getField({ target, type: 'string' })).not.toHaveProperty('isActivated');
    // Here the caller's 'm' replaces 'kg', the condition of scale fails, and its preset stays out.
    expect(getField({ target, type: 'string', data: { unit: 'm' } })).not.toHaveProperty('scale');
  });

  test('know nothing of relationships where those join entities', () => {
    // Joining on entity level without joining on field level makes connectsEntitiesOnly true. The
    // link keys are then omitted after all values are merged, so even those in data are dropped.
    const target = withFeatures({ relationships: { connectOnEntityLevel: true } });
    const data = { foreignField: [], parentRelationship: '' };

    expect(getField({ target, type: 'string', data })).not.toHaveProperty('foreignField');
    expect(getField({ target: jsonTarget, type: 'string', data })).toHaveProperty('foreignField');
  });

  test('have a role where they stand', () => {
    expect(getArrayItem({ target: jsonTarget, type: 'string' })).toMatchObject({ arrayItem: true, type: 'string' });
    // getArrayItem removes the name that the type's defaults bring, and would put one back only if
    // the target's defaults for array items had it.
    expect(getArrayItem({ target: jsonTarget, type: 'string' })).not.toHaveProperty('name');
    expect(getPatternField({ target: jsonTarget, type: 'string' })).toMatchObject({
      isPatternField: true,
      name: '^[a-zA-Z0-9_.-]+$',
    });
    // Without a type, a document is made. Of its default values only the type and childType are
    // taken, with an empty list of properties, which is why no name appears.
    expect(getSubschema({ target: jsonTarget, id: 'a' })).toEqual({
      id: 'a',
      subschema: true,
      isActivated: true,
      type: 'document',
      childType: 'object',
      properties: [],
    });
  });

  test('a conditional has its three branches, and a database reference its three parts', () => {
    // The conditional draws its own id as a parameter default, before the function body runs, so
    // it gets 1 and the branches get 2 to 4.
    const conditional = withNumbers(() => getConditionalItem(jsonTarget));
    const reference = getDbRef({ target: mongoDbTarget });

    expect([conditional.id, ...(conditional.properties ?? []).map(({ id, name }) => `${id} ${name}`)]).toEqual([
      '1',
      '2 if',
      '3 then',
      '4 else',
    ]);
    // The order is part of the check: $ref comes first in the list, although getDbRef creates it
    // last.
    expect(reference.properties?.map(({ name, type }) => `${name} ${type}`)).toEqual([
      '$ref string',
      '$id objectId',
      '$db string',
    ]);
  });
});

test('a name that is taken gets a number, also inside a pattern', () => {
  // With city and city_1 taken, the first free number for city is 2.
  const siblings = [
    { id: 'a', name: 'city' },
    { id: 'b', name: 'city_1' },
    { id: 'c', name: '^a+$' },
  ];
  const among = { fieldKeyword: 'name', siblings };

  expect(getCheckedName({ ...among, name: 'town' })).toBe('town');
  expect(getCheckedName({ ...among, name: 'city' })).toBe('city_2');
  // A name that ends in a number is counted on from its stem: city_1 becomes city_2, not city_1_1.
  expect(getCheckedName({ ...among, name: 'city_1' })).toBe('city_2');
  // The number goes before the closing $, so that the pattern keeps its end anchor.
  expect(getCheckedName({ ...among, name: '^a+$' })).toBe('^a+_1$');
  // One checker remembers the names it has handed out. The second city therefore gets 3 instead of
  // 2, and town is free only the first time.
  expect(['city', 'city', 'town', 'town'].map(createNameChecker(among))).toEqual([
    'city_2',
    'city_3',
    'town',
    'town_1',
  ]);
});

test('a new entity has a block for its definitions, and the defaults of its target', () => {
  const siblings = [{ id: 'first', collectionName: 'New Collection' }];

  // The block for definitions draws a new id on each call, so it is matched without one.
  expect(getNewEntity({ target: mongoDbTarget, id: 'a', siblings })).toMatchObject({
    id: 'a',
    collectionName: 'New Collection_1',
    validationLevel: 'Off',
    properties: [],
    definitions: { type: 'definitions', properties: [] },
  });
  expect(getEmptyModel(jsonTarget)).toMatchObject({ appTarget: 'JSON', modelName: 'New Model', dbVersion: '2019-09' });
});

describe('a new relationship', () => {
  // No level is given in data, so it depends on the target's features. Joining on entity level
  // alone yields none; adding the field level, or being a graph database, yields 'field'.
  test.each([
    [{}, undefined],
    [{ relationships: { connectOnEntityLevel: true } }, undefined],
    [{ relationships: { connectOnEntityLevel: true, connectOnFieldLevel: true } }, 'field'],
    [{ graphDB: true }, 'field'],
  ])('in a target with %j has the level %s', (features, level) => {
    expect(getRelationship({ target: withFeatures(features) }).level).toBe(level);
  });

  test('keeps the name it is given, and else gets one of its own', () => {
    const relationships = [getRelationship({ target: jsonTarget })];

    expect(getRelationship({ target: jsonTarget, relationships }).name).toBe('New Relationship_1');
    // A name in data isn't compared with the others, so a relationship that is already in the list
    // can be passed through without being renamed.
    expect(getRelationship({ target: jsonTarget, relationships, data: relationships[0] }).name).toBe(
      'New Relationship',
    );
  });

  test('can be drawn in a style of its own', () => {
    // The const assertion keeps category a literal type; otherwise it would widen to string.
    const style = { target: jsonTarget, category: 'relationship', fieldKeyword: 'quorvelanStyles' } as const;

    // Only thickness is given; the other style values are defaults of the target.
    expect(getBlockItem({ ...style, id: 'a', data: { thickness: 4 } })).toEqual({
      id: 'a',
      autoPositioning: true,
      type: 'Orthogonal',
      thickness: 4,
      color: '#79c4ff',
    });
  });
});

describe("a plugin's file of defaults", () => {
  const list = (propertyKeyword: string, ...structure: object[]) => ({
    propertyKeyword,
    propertyType: 'group',
    structure,
  });
  // Both descriptors have the keyword indexes and differ in their condition on engine, so the
  // right one can be found only by looking at the entity.
  const indexOf = (engine: string, kind: string) => ({
    ...list('indexes', { propertyKeyword: 'kind', propertyType: 'text', defaultValue: kind }, list('columns')),
    dependency: { key: 'engine', value: engine },
  });
  // A default with conditions: 100 for the engine memory, 80 for others.
  const fill = { dependencies: [{ dependency: { key: 'engine', value: 'memory' }, value: 100 }], defaultValue: 80 };
  // The defaults under model hold owners as well as rules. In modelLevelConfig.json they stand in
  // separate entries, the first for the model and the second for relationships.
  const files = {
    'package.json': { name: 'store', version: '1.0.0' },
    'properties_pane/model_level/modelLevelConfig.json': [
      { structure: [list('owners')] },
      { structure: [list('rules')] },
    ],
    'properties_pane/entity_level/entityLevelConfig.json': [
      {
        structure: [
          { propertyKeyword: 'collectionName', propertyType: 'select', options: ['get'] },
          indexOf('disk', 'tree'),
          indexOf('memory', 'hash'),
        ],
      },
    ],
    'properties_pane/defaultData.json': {
      model: { owners: [{ name: 'me' }], rules: [{ on: 'delete' }] },
      collection: { collectionName: 'get', indexes: [{ fill, columns: [{ order: 'up' }] }] },
      view: { name: 'new_view' },
      indexes: { name: 'New index' },
    },
  };
  // The contents become JSON text because readPluginTree takes each file as a path and its text.
  const target = buildTarget(
    readPluginTree(Object.entries(files).map(([path, content]) => ({ path, text: JSON.stringify(content) }))),
  );

  test.each([
    ['disk', 'tree', 80],
    ['memory', 'hash', 100],
  ])('fills a new row as the engine %s has it, and the rows in it have ids', (engine, kind, fill) => {
    const entity = { type: 'object', engine };

    // The row draws its id first and the column inside it second. For disk, kind is 'tree' and no
    // condition of fill applies, which leaves 80; for memory they are 'hash' and 100.
    expect(
      withNumbers(() => getBlockItem({ target, category: 'collection', fieldKeyword: 'indexes', entity })),
    ).toEqual({ id: '1', name: 'New index', kind, fill, columns: [{ id: '2', order: 'up' }] });
    // toMatchObject compares the length of arrays, so the entity must start with exactly one
    // index, whose fill follows the engine in data.
    expect(getNewEntity({ target, data: { engine } }).indexes).toMatchObject([{ fill }]);
  });

  test('gives the model and its relationships each their own rows', () => {
    const model = getEmptyModel(target);
    const relationship = getRelationship({ target });

    // The model's defaults include rules too, but they must not show up in the model itself.
    expect([getProperty(model, 'owners'), getProperty(model, 'rules')]).toMatchObject([[{ name: 'me' }], undefined]);
    expect([getProperty(relationship, 'owners'), getProperty(relationship, 'rules')]).toMatchObject([
      undefined,
      [{ on: 'delete' }],
    ]);
  });

  test('gives entities a name from its list, which several may have', () => {
    // This plugin declares collectionName as a select, so the name stays 'get' although the
    // sibling has it.
    expect(getNewEntity({ target, siblings: [getNewEntity({ target })] }).collectionName).toBe('get');
  });

  test('names a new view', () => {
    expect([getView({ target }).name, getView({ target: mongoDbTarget }).name]).toEqual(['new_view', 'New view']);
  });
});

describe('a duplicate', () => {
  // The entity refers to its fields by id in several ways: in dependencies, in keyId, in keyOrder
  // and as the keys of fieldNames. The field total names currency, which comes after it, so
  // references can't be translated in the same pass that first meets the ids.
  const entity: Entity = {
    id: 'orders',
    collectionName: 'Order',
    properties: [
      { id: 'number', type: 'string', name: 'number', parentRelationship: 'places', foreignField: ['a', 'b'] },
      { id: 'total', type: 'numeric', name: 'total', dependencies: ['currency'] },
      { id: 'currency', type: 'string', name: 'currency' },
    ],
    definitions: { id: 'block', properties: [{ id: 'price', type: 'numeric', name: 'price' }] },
    indexes: [{ id: 'by-number', key: [{ keyId: 'number', type: 'ascending' }] }],
    quorvelanMeta: { keyOrder: ['total', 'number'], validatorOnServer: { fieldNames: { number: 'nr' } } },
  };

  test('of an entity has ids of its own everywhere, and its keys and fields name its own fields', () => {
    // Ids are drawn in the order of fields, definitions and indexes. The links to a relationship
    // are dropped, and idMap leads from each old id to its new one, the entity's included.
    expect(withNumbers(() => renewIds(entity, { id: 'new' }))).toEqual({
      item: {
        id: 'new',
        collectionName: 'Order',
        properties: [
          { id: '1', type: 'string', name: 'number' },
          { id: '2', type: 'numeric', name: 'total', dependencies: ['3'] },
          { id: '3', type: 'string', name: 'currency' },
        ],
        definitions: { id: '4', properties: [{ id: '5', type: 'numeric', name: 'price' }] },
        indexes: [{ id: '6', key: [{ keyId: '1', type: 'ascending' }] }],
        quorvelanMeta: { keyOrder: ['2', '1'], validatorOnServer: { fieldNames: { 1: 'nr' } } },
      },
      idMap: { orders: 'new', number: '1', total: '2', currency: '3', block: '4', price: '5', 'by-number': '6' },
    });
  });

  test('of a reference that differed only by a relationship has no difference', () => {
    // Apart from its id, the entry holds nothing but a link to a relationship. Once that is
    // dropped no difference is left, and referenceDiff goes as well.
    const referenceDiff = { properties: [{ id: 'street', childRelationships: ['places'] }] };
    const reference = { id: 'home', type: 'reference', ref: 'address', referenceDiff };
    expect(renewIds(reference, { id: 'new' }).item).toEqual({ id: 'new', type: 'reference', ref: 'address' });
  });
});
