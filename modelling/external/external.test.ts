import { describe, expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getItemByPath } from '../navigation.ts';
import { expandExternalCollectionReferences } from './expandEntities.ts';
import { expandExternalDefinitions, expandExternalReference } from './expandReferences.ts';
import type { ExternalFiles, ExternalModel } from './externalModel.ts';
import { findModelItemByRelativePath, getRelativePathSteps } from './findModelItem.ts';
import { readExternalModelsRecursively, readModelsByExternalDefinitions } from './readModels.ts';
import { validateExternalDefinitions } from './relativePaths.ts';

const city: Field = { id: 'city', type: 'string', name: 'city' };
const address: Definition = { id: 'address', type: 'document', name: 'address', properties: [city] };

const createModel = (id: string, model: Partial<Model>): Model => ({ id, appTarget: 'JSON', modelName: id, ...model });

/** What a model remembers of a definition of another file. */
const remember = (id: string, link: string, fieldRelativePath: string): Definition => ({
  id,
  type: 'document',
  name: id,
  link,
  kind: 'relative',
  fieldRelativePath,
});
const referTo = (id: string, ref: string, refType: Field['refType'] = 'external'): Field => ({
  id,
  type: 'reference',
  name: id,
  ref,
  refType,
});

const list: Field = { id: 'list', type: 'array', name: 'list', properties: [{ ...city, arrayItem: true }] };
const shop = createModel('shop', {
  buckets: [{ id: 'sales', name: 'sales/eu' }],
  collections: [
    { id: 'customer', collectionName: 'customer', bucketId: 'sales', properties: [address] },
    { id: 'order', collectionName: 'order', parentCollection: 'customer', properties: [city] },
    { id: 'lost', collectionName: 'lost', properties: [list] },
  ],
  definitions: { id: 'block', type: 'definitions', properties: [{ ...address, id: 'shared' }] },
});

test.each([
  ['#/sales%2Feu', 'sales'],
  ['#/sales%2Feu/customer/properties/address/properties/city', 'city'],
  ['#/sales%2Feu/customer/order', 'order'],
  ['#/customer', 'customer'],
  ['#/definitions/address/properties/city', 'city'],
  ['#/definitions/address', 'shared'],
  ['#/lost/properties/list/properties/0', 'city'],
  ['#/sales%2Feu/gone', undefined],
  ['#/', undefined],
])('%s leads to %s', (path, id) => {
  expect(findModelItemByRelativePath(shop, getRelativePathSteps(path))?.id).toBe(id);
});

/** Files by their names, in one folder. */
const filesOf = (models: Readonly<Record<string, Model>>): ExternalFiles & { readonly log: string[] } => {
  const log: string[] = [];
  return {
    log,
    getPathToFile: ({ link = '' }) => `/models/${link}`,
    getModelContentByPath: async (path) => {
      log.push(path);
      return models[path.replace('/models/', '')] ?? Promise.reject(new Error(`no ${path}`));
    },
    getModelOfExternalData: async (text) => ({ typeOfJson: 'quorvelanSchema', jsonData: JSON.parse(text) }),
    onFailure: (title, error) => log.push(`${title}: ${String(error)}`),
  };
};

const folders = { currentModelPath: '/models/mine.json', defaultModelPath: '/models' };

describe('linked files', () => {
  const people = createModel('people', {
    externalDefinitions: { id: 'others', properties: [remember('a', 'shop.json', '#/definitions/address')] },
  });
  const mine = createModel('mine', {
    externalDefinitions: {
      id: 'files',
      properties: [
        remember('one', 'people.json', '#/x'),
        remember('two', 'people.json', '#/y'),
        remember('three', 'gone.json', '#/z'),
      ],
    },
  });

  test('are read once each, with those that they link to, and without those that fail', async () => {
    const files = filesOf({ 'people.json': people, 'shop.json': shop });
    const externalDefinitions = mine.externalDefinitions?.properties ?? [];

    const models = await readModelsByExternalDefinitions({ externalDefinitions, model: mine, files, ...folders });
    const nested = await readExternalModelsRecursively({ externalModels: models, model: mine, files, ...folders });

    expect(models.map(({ filePath, link }) => [filePath, link])).toEqual([['/models/people.json', 'people.json']]);
    expect(nested.map(({ filePath }) => filePath)).toEqual(['/models/shop.json']);
    expect(files.log).toEqual([
      '/models/people.json',
      '/models/gone.json',
      'Error during the updating external definitions: Error: no /models/gone.json',
      '/models/shop.json',
    ]);
  });
});

describe('a reference to another file', () => {
  const home = referTo('home', 'theirAddress');
  const mine = createModel('mine', {
    collections: [{ id: 'person', collectionName: 'person', properties: [home] }],
    externalDefinitions: {
      id: 'files',
      properties: [remember('theirAddress', 'people.json', '#/definitions/address')],
    },
  });
  const getPathToFile: ExternalFiles['getPathToFile'] = ({ link = '' }) => `/models/${link}`;
  const expand = (properties: readonly Field[], more: Partial<Model> = {}): Field => {
    const town = { ...address, id: 'town', name: 'town' };
    const definitions = { id: 'block', properties: [{ ...address, properties }, town] };
    const people = createModel('people', { definitions, ...more });
    const models: readonly ExternalModel[] = [
      { typeOfJson: 'quorvelanSchema', jsonData: people, filePath: '/models/people.json', link: 'people.json' },
    ];
    return expandExternalReference(home, { target: jsonTarget, model: mine, models, getPathToFile, ...folders });
  };
  const namesOf = ({ name, properties = [] }: TreeItem): unknown => [name, ...properties.map(namesOf)];

  test('becomes a field with what the definition holds there', () => {
    expect(namesOf(expand([city]))).toEqual(['home', ['city']]);

    const vodaravoDefinitions = { id: 'v', properties: [{ ...address, id: 'town' }] };
    const inner = expand([referTo('town', 'town', 'vodaravo')], { vodaravoDefinitions });
    expect(namesOf(inner)).toEqual(['home', ['town', ['city']]]);
  });

  test('gets the same ids each time, and no id of the other file', () => {
    const [first] = expand([city]).properties ?? [];
    expect(expand([city]).properties).toEqual([first]);
    expect(first?.id).not.toBe(city.id);
  });

  test('ends where definitions lead back to themselves', () => {
    const back = { id: 'files', properties: [remember('self', 'people.json', '#/definitions/address')] };
    expect(namesOf(expand([city, referTo('parent', 'self')], { externalDefinitions: back }))).toEqual([
      'home',
      ['city'],
      ['parent'],
    ]);
  });

  test('has what the model remembers where the file is gone', () => {
    const request = { target: jsonTarget, model: mine, models: [], getPathToFile, ...folders };
    expect(expandExternalReference(home, request)).toMatchObject({ id: 'home', type: 'document', name: 'home' });
    expect(expandExternalReference(referTo('x', 'gone'), request)).toEqual(referTo('x', 'gone'));
  });

  test('is filled in all models that were read', () => {
    const asExternal = (jsonData: Model, link: string): ExternalModel => ({
      typeOfJson: 'quorvelanSchema',
      jsonData,
      filePath: `/models/${link}`,
      link,
    });
    const people = createModel('people', { definitions: { id: 'block', properties: [address] } });
    const [expanded] = expandExternalDefinitions({
      target: jsonTarget,
      models: [asExternal(mine, 'mine.json')],
      nestedModels: [asExternal(people, 'people.json')],
      getPathToFile,
      defaultModelPath: '',
    });
    const model = expanded?.jsonData as Model | undefined;
    expect(model?.collections?.map(({ properties = [] }) => properties.map(namesOf))).toEqual([[['home', ['city']]]]);
  });
});

test('an entity that refers to a definition becomes one of its own, and paths follow', () => {
  const customer: Definition = { ...address, id: 'customer', definitionEntityType: 'collection' };
  const refer = (id: string, refType: Field['refType'], refIdPath: string[]) => ({
    id,
    collectionName: id,
    type: 'reference',
    refType,
    ref: refIdPath.at(-1),
    refIdPath,
  });
  const model = createModel('model', {
    collections: [
      refer('home', 'model', ['model', 'block', 'address']),
      refer('buyer', 'vodaravo', ['model', 'v', 'customer']),
    ],
    relationships: [
      { id: 'r', name: 'r', parentField: [['home', 'address', 'city']], childField: [['buyer', 'customer', 'city']] },
    ],
    definitions: { id: 'block', properties: [address] },
    vodaravoDefinitions: { id: 'v', properties: [customer] },
  });

  const expanded = expandExternalCollectionReferences(jsonTarget, model);
  const [home, buyer] = expanded.collections ?? [];
  const [relationship] = expanded.relationships ?? [];

  expect(home).toMatchObject({ id: 'home', type: 'object', properties: [{ name: 'city' }] });
  expect(buyer).toBe(model.collections?.[1]);
  expect(relationship?.childField).toEqual([['buyer', 'customer', 'city']]);
  expect(getItemByPath(expanded, relationship?.parentField?.[0] as string[])).toMatchObject({ name: 'city' });
  expect(expandExternalCollectionReferences(jsonTarget, expanded)).toBe(expanded);
});

test("a model without a file can't keep relative paths", async () => {
  const entries = [{ definitionsData: [{ kind: 'relative' }] }];
  const validate = (modelPath: string, answer?: string) =>
    validateExternalDefinitions({
      externalDefinitionsData: entries,
      modelPath,
      askForPaths: async () => answer,
      updateLinks: () => [{ definitionsData: [{ kind: 'absolute' }] }],
    });

  expect(await validate('/models/mine.json')).toBe(entries);
  expect(await validate('', 'absolute')).toEqual([{ definitionsData: [{ kind: 'absolute' }] }]);
  expect(await validate('')).toBeUndefined();
});
