import { expect, test } from 'vitest';
import { jsonTarget } from '../../../config/builtInTargets.ts';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { getFunctionName } from './actionNames.ts';
import { generateListOfChildItems } from './childItems.ts';
import { getListAvailableTypesFromDefinitions, getReferenceItemChildren } from './definitionItems.ts';
import { checkIfItemCanContainType, checkIfItemCanConvertToDefinitions, getAvailabilityOfOption } from './typeRules.ts';

const definition = (name: string, childType: string): Field => ({
  id: name,
  name,
  code: name.toUpperCase(),
  type: childType,
  childType,
});

const choice: Field = { id: 'choice', type: 'choice', choice: 'oneOf', properties: [] };
const model: Model = {
  id: 'model',
  appTarget: 'JSON',
  modelName: 'Shop',
  collections: [
    { id: 'shop', collectionName: 'Shop', bucketId: 'sales' },
    { id: 'order', collectionName: 'Order', bucketId: 'sales', parentCollection: 'shop' },
    {
      id: 'line',
      collectionName: 'Line',
      bucketId: 'sales',
      parentCollection: 'order',
      properties: [definition('price', 'number'), choice],
    },
    { id: 'part', collectionName: 'Part', bucketId: 'sales' },
    { id: 'log', collectionName: 'Log' },
  ],
  definitions: {
    id: 'definitions',
    type: 'definitions',
    properties: [definition('name', 'string'), definition('size', 'number'), definition('label', 'string')],
  },
};

test('offers to nest what is free, near, and not around the entity', () => {
  const offered = generateListOfChildItems({
    path: ['line'],
    mainModel: model,
    item: { name: 'Add child', click: '' },
  });

  expect(offered.children?.properties).toEqual([
    { name: 'Part', click: 'addCollectionChild', actionData: { path: ['line'], value: 'part' } },
  ]);
});

test.each<[Parameters<typeof getFunctionName>, string | false]>([
  [['custom', {}, {}], 'custom'],
  [[undefined, { id: 'subschema' }, { id: 'append' }], 'appendSubschema'],
  [[undefined, { id: 'other' }, { id: 'subschema' }], 'subschemaSubschema'],
  [[undefined, undefined, { id: 'field', parent: { id: 'insert' } }], 'insertField'],
  [[undefined, { id: 'externalReference' }, { id: 'reference', parent: { id: 'add' } }], 'addReference'],
  [[undefined, { id: 'other' }, { id: 'reference', parent: { id: 'add' } }], false],
  [[undefined, {}, { id: 'replaceByInternalDefinition' }], 'replaceByDefinition'],
  [[undefined, {}, {}], false],
])('%j runs %s', (words, name) => {
  expect(getFunctionName(...words)).toBe(name);
});

test('offers definitions by type, under the name that the window shows', () => {
  const shown = {
    target: jsonTarget,
    mainModel: model,
    definitions: model.definitions,
    namingConvention: { displayName: 'technical' },
  } as const;
  const items = getListAvailableTypesFromDefinitions({ ...shown, parentId: 'append' });

  expect(items.map(({ name, click, lastInGroup = false }) => [name, click, lastInGroup])).toEqual([
    ['NAME', 'appendReference', false],
    ['LABEL', 'appendReference', true],
    ['SIZE', 'appendReference', true],
  ]);
  expect(items[0]).toMatchObject({ refIdPath: ['model', 'definitions', 'name'], refType: 'model', refNames: ['name'] });
});

const { fieldConfiguration } = jsonTarget;
const target = {
  ...jsonTarget,
  fieldConfiguration: {
    ...fieldConfiguration,
    parentChildMap: { ...fieldConfiguration.parentChildMap, contain: { array: ['number'] } },
  },
};
const place = { target, model, path: ['line', 'price'] };

test('only offers definitions that the field can hold', () => {
  const { properties } = getReferenceItemChildren({
    target,
    mainModel: model,
    namingConvention: { displayName: 'business' },
    arr: model.definitions?.properties,
    refType: 'model',
    definitionId: 'definitions',
    type: 'array',
  });
  expect(properties.map(({ name }) => name)).toEqual(['size']);
});

test('a field of several types may hold what one of them may', () => {
  const canHold = (type: string, ...types: string[]) =>
    checkIfItemCanContainType({
      ...place,
      item: { id: 'field', type: 'multiple', multipleTypes: types.map((each) => ({ id: each, type: each })) },
      type,
      parentType: '',
    });

  expect([canHold('string', 'array', 'document'), canHold('string', 'array'), canHold('string', 'string')]).toEqual([
    true,
    false,
    false,
  ]);
});

test('a choice, and what is a definition already, can’t become one', () => {
  const canConvert = (...path: string[]) => checkIfItemCanConvertToDefinitions({ target, model, path });

  expect([
    canConvert('line', 'price'),
    canConvert('line', 'choice'),
    canConvert('model', 'definitions', 'name'),
  ]).toEqual([true, false, false]);
});

test('an item has one choice of each kind', () => {
  const { choiceItem } = getAvailabilityOfOption({ target, model, path: ['line'] });

  expect([choiceItem('oneOf'), choiceItem('anyOf')]).toEqual([false, true]);
});
