/*
 * Checks how the pane is put together from a target's configuration, the model and the selected
 * item: which tabs appear, which options a property offers and when it can't be edited.
 * `getSettings` builds the tabs, and `findProperty` or `keywordsOf` picks from them what a test
 * compares. The small shop in `model` is shared, so tests that need it changed spread it into a
 * copy. Tests after the block also call the helpers for inheritance, relationships and nesting
 * directly.
 */
import type { Field } from '../../model/field.ts';
import { describe, expect, test } from 'vitest';
import { dynamoDbTarget, jsonTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { getSubschema } from '../items/newFields.ts';
import { getItemByPath } from '../navigation.ts';
import { filterRelationshipProperties, inheritProperties } from './combineProperties.ts';
import { getSubclassRelationships } from './diagramRelationships.ts';
import { getRoleData } from './roleData.ts';
import { getSettings } from './settings.ts';

const text = (fieldKeyword: string): PropertyDescriptor => ({ fieldKeyword, fieldType: 'text' });
const keywordsOf = (descriptors: readonly PropertyDescriptor[] = []) => descriptors.map((each) => each.fieldKeyword);

/**
 * `orders` and `lines` name each other as child and parent, so both sides of the nesting agree.
 * `customers` has no part in it, and its field carries `owner`, a property that no configuration
 * declares.
 */
const model: Model = {
  id: 'model',
  appTarget: 'MONGODB',
  modelName: 'Shop',
  dbVersion: 'v7.x',
  buckets: [{ id: 'sales', name: 'Sales' }],
  collections: [
    { id: 'orders', collectionName: 'orders', bucketId: 'sales', childCollection: ['lines'] },
    { id: 'lines', collectionName: 'lines', bucketId: 'sales', parentCollection: 'orders' },
    {
      id: 'customers',
      collectionName: 'customers',
      bucketId: 'sales',
      type: 'object',
      properties: [{ id: 'name', name: 'name', type: 'string', owner: 'Ann' } as Field],
    },
  ],
};

const settingsOf = (path: readonly string[], category: 'collection' | 'field' | 'bucket', target = mongoDbTarget) =>
  getSettings({ target, model, category, path }, getItemByPath(model, path));

const findProperty = (tabs: ReturnType<typeof getSettings>, keyword: string) =>
  tabs.flatMap(({ structure }) => structure).find(({ fieldKeyword }) => fieldKeyword === keyword);

describe('the pane', () => {
  test('offers the containers of the model', () => {
    expect(findProperty(settingsOf(['customers'], 'collection'), 'bucketId')?.options).toEqual(['sales']);
  });

  test('lets an entity be nested anywhere but in itself', () => {
    const nested = {
      ...mongoDbTarget,
      collectionLevelConfigJSON: [
        { tabName: 'Details', structure: [text('parentCollection'), text('childCollection')] },
      ],
    };
    // A message is paired with its options, so the plain lists expected below also prove that no
    // tooltip was set.
    const optionsOf = (id: string) =>
      settingsOf([id], 'collection', nested)[0]?.structure.map(({ options, fixedTooltipMessage }) =>
        fixedTooltipMessage ? [options, fixedTooltipMessage] : options,
      );

    // `lines` is nested in `orders` already, so `orders` can neither have it as a parent nor gain
    // it as a child.
    expect(optionsOf('orders')).toEqual([['', 'customers'], ['customers']]);
    // `orders` can stay the parent of `lines` but can't become its child, since it would then
    // contain itself.
    expect(optionsOf('lines')).toEqual([['', 'orders', 'customers'], ['customers']]);
    // Both other entities can hold `customers`, but `lines` isn't offered as a child, as it has a
    // parent.
    expect(optionsOf('customers')).toEqual([['', 'orders', 'lines'], ['orders']]);
  });

  test('lets no definition point to an entity, as fields of entities do', () => {
    const definitions = { id: 'block', properties: [{ id: 'money', name: 'money', type: 'string' }] };
    const isDisabled = (path: readonly string[]) => {
      const changed = { ...model, definitions };
      const tabs = getSettings(
        { target: mongoDbTarget, model: changed, category: 'field', path },
        getItemByPath(changed, path),
      );
      return findProperty(tabs, 'foreignCollection')?.disabled ?? false;
    };
    // The second path begins with the model's id, as paths of the model's definitions do, and that
    // is how the pane tells the two places apart.
    expect([isDisabled(['customers', 'name']), isDisabled(['model', 'block', 'money'])]).toEqual([false, true]);
  });

  test('makes a composite attribute of what lies beside it, but of no map and no list', () => {
    // The index serves as the id, so `0` and `1` are strings, `2` is a map and `3` a list.
    const fields = ['string', 'string', 'document', 'array'].map((type, index) => ({
      id: `${index}`,
      name: type,
      type,
    }));
    const entity = { id: 'users', collectionName: 'users', properties: fields };
    const selection = {
      target: dynamoDbTarget,
      model: { ...model, collections: [entity] },
      category: 'field',
    } as const;
    const tabs = getSettings({ ...selection, path: ['users', '0'] }, fields[0]);
    const composite = tabs[0]?.structure.find(({ fieldKeyword }) => fieldKeyword === 'compositeAttributes');
    // `0` is the selected field itself, and `2` and `3` fall to the filter on types, which leaves
    // `1`.
    expect(composite?.options).toEqual(['1']);
  });

  test('shows tabs of one name as one', () => {
    const tabs = ['size', 'owner'].map((keyword) => ({ tabName: 'Details', structure: [text(keyword)] }));
    const target = { ...mongoDbTarget, bucketLevelConfigJSON: tabs };
    const [first, ...others] = settingsOf(['sales'], 'bucket', target);
    expect(keywordsOf(first?.structure)).toEqual(['size', 'owner']);
    expect(others.map(({ tabName }) => tabName)).not.toContain('Details');
  });

  test('shows what no configuration declares on a tab of its own', () => {
    const tabs = settingsOf(['customers', 'name'], 'field');
    // The expected structure has a single entry: `id`, `name` and `type` must not turn up beside
    // `owner`, which is shown as text that can't be edited.
    expect(tabs.at(-1)).toMatchObject({
      tabName: 'Custom',
      structure: [{ fieldKeyword: 'owner', fieldName: 'owner', fieldType: 'text', disabled: true }],
    });
    expect(settingsOf(['customers'], 'collection').map(({ tabName }) => tabName)).not.toContain('Custom');
  });

  test('shows no tab for how thick a line of a graph is drawn', () => {
    const knows = { id: 'knows', name: 'KNOWS', level: 'entity', lineSize: 4 };
    const tabs = getSettings({ target: mongoDbTarget, model, category: 'relationship', path: ['knows'] }, knows);
    expect(tabs.map(({ tabName }) => tabName)).not.toContain('Custom');
  });

  test('shows no tab of all relationships of a polyglot model because a script said ON DELETE', () => {
    const relationships = [{ id: 'key', name: 'key', customProperties: { relationshipOnDelete: 'CASCADE' } }];
    const polyglotModel = { ...model, appTarget: 'Vodaravo', relationships };
    const namesOf = (target: TargetConfigs) =>
      getSettings({ target, model: polyglotModel, category: 'model', path: [model.id] }, polyglotModel).map(
        ({ tabName }) => tabName,
      );
    // The tab under another target proves that this model holds something to list, so its absence
    // below is due to the polyglot target.
    expect(namesOf(mongoDbTarget)).toContain('Custom');
    expect(namesOf(polyglotTarget)).not.toContain('Custom');
  });

  test.each<ItemCategory>(['bucket', 'collection', 'view', 'field', 'reference', 'relationship'])(
    'shows no tab for the ids that a data dictionary has given to a %s',
    (category) => {
      // Fields and references lie within an entity, so their path has two ids. The item is given
      // directly and needn't be the one at that path.
      const path = category === 'field' || category === 'reference' ? ['customers', 'name'] : ['customers'];
      const item = { id: 'any', type: 'string', collibraMetadata: { domainId: 'shop', assetId: 'asset' } };
      const tabs = getSettings({ target: mongoDbTarget, model, category, path }, item);
      expect(tabs.map(({ tabName }) => tabName)).not.toContain('Custom');
    },
  );

  test('shows values of any shape as what they look like, without their ids', () => {
    // The inner ids are at different depths, one in an object and one in an object of a list, to
    // show that both are left out.
    const item = { id: 'sales', limits: { id: 'limits', rows: 5 }, owners: [{ id: 'a', mail: 'a@b.c' }] };
    const [limits, owners] =
      getSettings({ target: jsonTarget, model, category: 'bucket', path: ['sales'] }, item).at(-1)?.structure ?? [];

    expect(limits).toMatchObject({ fieldType: 'block', structure: [{ fieldKeyword: 'rows', fieldType: 'numeric' }] });
    expect(owners).toMatchObject({ fieldType: 'group', structure: [{ fieldKeyword: 'mail', fieldType: 'text' }] });
  });

  test('shows few properties of an alternative that stands for the fields in it', () => {
    // `dependencies` is added by hand to check that it's neither on the first tab nor taken for an
    // undeclared property.
    const item = { ...getSubschema({ target: jsonTarget }), dependencies: [] };
    const tabs = getSettings({ target: jsonTarget, model, category: 'field', path: ['customers', 'name'] }, item);

    expect(keywordsOf(tabs[0]?.structure)).toEqual(expect.arrayContaining(['displayName', 'minProperties']));
    expect(keywordsOf(tabs[0]?.structure)).not.toContain('dependencies');
    expect(tabs.map(({ tabName }) => tabName)).not.toContain('Custom');
  });

  test('offers definitions for relationships where those are drawn as entities', () => {
    // Both levels are spread so that the target's other features stay as they are and only the
    // drawing of definitions is turned on.
    const target = {
      ...mongoDbTarget,
      featuresConfigJSON: { ...mongoDbTarget.featuresConfigJSON, erdDefinitions: { enabled: true } },
    };
    const address = { id: 'address', type: 'document', name: 'address', properties: [] };
    const withDefinitions = { ...model, definitions: { id: 'block', properties: [address] } };
    const optionsAt = (path: readonly string[]) =>
      findProperty(
        getSettings({ target, model: withDefinitions, category: 'relationship', path }, { id: 'r' }),
        'parentCollection',
      )?.options;

    // In `drawnAsEntities`, this path begins with the root path of the drawn definitions, while
    // `['r']` doesn't and falls back to the model's entities.
    expect(optionsAt(['model', 'block', 'r'])).toEqual(['address']);
    expect(optionsAt(['r'])).toEqual(['orders', 'lines', 'customers']);
  });

  test('shows what has changed between two models without letting it be edited', () => {
    // The role is given no model, so its one option is the container's id that it came with, and
    // its config has to be disabled without `compMode` being passed.
    const { config } = getRoleData(jsonTarget, { role: { roleType: 'entity', bucketId: 'elsewhere' } });
    const delta = { ...model, compMode: true };
    const tabs = getSettings({ target: jsonTarget, model: delta, category: 'model', path: ['model'] }, delta);
    expect([...config, ...tabs].flatMap(({ structure }) => structure).every(({ disabled }) => disabled)).toBe(true);
    expect(findProperty(config, 'bucketId')?.options).toEqual(['elsewhere']);
  });
});

test('inherits no second name, and no type', () => {
  // `code` falls away as a second name beside `name`, and `type` isn't inherited, which leaves
  // `size`.
  expect(keywordsOf(inheritProperties([text('name')], [text('code'), text('type'), text('size')]))).toEqual([
    'name',
    'size',
  ]);
});

test('relationships between entities have no fields at their ends', () => {
  const properties = ['name', 'parentField', 'bucketId', 'biDirectional'].map(text);
  const withLevels = (connectOnEntityLevel: boolean, connectOnFieldLevel: boolean) => ({
    featuresConfigJSON: { relationships: { connectOnEntityLevel, connectOnFieldLevel } },
  });

  expect(keywordsOf(filterRelationshipProperties(withLevels(true, false), properties))).toEqual([
    'name',
    'bucketId',
    'biDirectional',
  ]);
  // With fields alone at the ends, `bucketId` and `biDirectional` go instead of `parentField`.
  expect(keywordsOf(filterRelationshipProperties(withLevels(false, true), properties))).toEqual([
    'name',
    'parentField',
  ]);
  // `toBe` asks for the very same array: with both levels on, nothing is filtered or copied.
  expect(filterRelationshipProperties(withLevels(true, true), properties)).toBe(properties);
});

test('nesting is shown as a relationship', () => {
  // Only `orders` has children, so there is one row, and its id is the entity's id twice.
  expect(getSubclassRelationships({ model })).toMatchObject([
    { id: 'ordersorders', parentCollection: 'orders', childCollection: ['lines'], bucketId: 'sales' },
  ]);
});

test('what only its own file can change says so', () => {
  const money = { id: 'money', name: 'money', type: 'string' };
  const externalDefinitions = { id: 'external', type: 'definitions', properties: [money] } as const;
  const ownModel: Model = { id: 'shop', appTarget: 'MONGODB', modelName: 'Shop', externalDefinitions };
  // The path leads through the external block, which makes `money` a copy whose original is in
  // another file.
  const place = { model: ownModel, category: 'field', path: ['shop', 'external', 'money'] } as const;
  const [tab] = getSettings({ target: mongoDbTarget, ...place }, money);
  // Matching a part of the message keeps the test from depending on its whole wording.
  expect(tab?.structure.find(({ fieldKeyword }) => fieldKeyword === 'comments')).toMatchObject({
    disabled: true,
    fixedTooltipMessage: expect.stringContaining('is changed in its own file'),
  });
});
