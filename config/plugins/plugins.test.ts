/*
 * Turns plugin configurations into targets with `buildTarget` and checks what the levels offer and
 * what new items start with. The plugin trees are written inline, read from file texts by
 * `readPluginTree`, or taken from the example plugin, whose finished target several tests share
 * and only read. Tests that need other settings build a target of their own, either by merging a
 * small tree with the example one or by replacing its `properties_pane`. Results are mostly looked
 * at through the level configs and the functions that create entities, fields and relationships,
 * so a failure may come from any step between tree and item. Merging descriptors and parsing files
 * are also tested directly.
 */
import { getProperty } from '../../model/objects.ts';
import { describe, expect, test } from 'vitest';
import { getNewEntity, getEmptyModel } from '../../modelling/items/newEntities.ts';
import { getArrayItem, getField, getFieldByType } from '../../modelling/items/newFields.ts';
import { getBlockItem, getRelationship } from '../../modelling/items/newRelationships.ts';
import { examplePluginFolder, examplePluginTree, exampleTarget as target } from '../../testing/examplePlugin.ts';
import type { DependencyCondition } from '../descriptors/dependencyCondition.ts';
import { filterConfig } from '../descriptors/filterConfig.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../levels/itemProperties.ts';
import { getContainerLevel, getEntityLevel, getFieldLevel, getModelLevel } from '../levels/levelConfigs.ts';
import { findTypeName } from '../texts/getText.ts';
import { buildTarget } from './buildTarget.ts';
import { getJsonTypeConfig } from './fieldTypeMap.ts';
import { mergePluginTrees } from './mergePluginTrees.ts';
import { mergeDescriptors } from './pluginDescriptors.ts';
import { readPluginTree } from './pluginTree.ts';

/**
 * A missing list counts as empty, so an absent tab or type shows up as a failed expectation and
 * not as a TypeError. Descriptors without a keyword stay in the result as undefined, which keeps
 * its indexes equal to those of the list.
 */
const keywordsOf = (properties: readonly PropertyDescriptor[] = []) => properties.map((each) => each.fieldKeyword);
/**
 * Gives the first match, although a keyword may occur several times for different conditions.
 */
const find = (properties: readonly PropertyDescriptor[], keyword: string) =>
  properties.find(({ fieldKeyword }) => fieldKeyword === keyword);

describe('a relational plugin', () => {
  test('becomes a target with its own words and checks', () => {
    expect(target.target).toEqual({
      link: 'PLAINSQL',
      name: 'Plain SQL',
      title: 'Plain SQL',
      applicationTarget: 'PLAINSQL',
      pluginPath: examplePluginFolder,
    });
    // The type 'coupled' is one that `overlayDescriptor` keeps from the application's descriptor
    // unless the plugin's own type is 'select', while a name given by the plugin replaces the
    // application's.
    expect(getEntityLevel(target)[0]?.structure[0]).toMatchObject({ fieldName: 'Table name', fieldType: 'coupled' });
    expect(target.validationConfigJSON).toEqual({
      validationRegularExpressions: { code: /^.{0,128}$/u },
      reservedWords: expect.arrayContaining(['SELECT', 'TABLE']),
    });
    expect(target.forwardEngineeringJSON?.['TargetScript']).toMatchObject({ name: 'Plain SQL', extension: 'sql' });
    expect(target.adapterConfigJSON?.versions).toEqual(['1.2.0']);
  });

  test('adds its properties to those of each level, beside the ones that they follow', () => {
    const [details, primaryKey] = getEntityLevel(target);
    expect(
      getEntityLevel(target)
        .map(({ tabName }) => tabName)
        .slice(0, 4),
    ).toEqual(['Details', 'Composite keys', 'Indexes', 'Checks']);
    const keywords = keywordsOf(details?.structure);

    expect(keywords.slice(0, 2)).toEqual(['collectionName', 'code']);
    // `mergeDescriptors` puts a new property directly behind the one before it in the plugin's
    // list. Both must be there for this to pass: without `bucketId` the expected index would be 0,
    // which `collectionName` holds.
    expect(keywords.indexOf('ifNotExist')).toBe(keywords.indexOf('bucketId') + 1);
    // The name may come from the plugin, but the action must stay the application's own for this
    // property, not the general one of the level.
    expect(find(details?.structure ?? [], 'comments')).toMatchObject({
      fieldName: 'Comments',
      changeAction: 'changeCommentsOfCollection',
    });
    // In a group, `adaptDescriptor` gives the members the action for group items and the group's
    // keyword as `parentType`. The two empty objects match whatever members stand there, but they
    // fix the number of members at three.
    expect(primaryKey?.structure[0]).toMatchObject({
      addAction: 'addCollectionGroupItem',
      structure: [{ changeAction: 'changeCollectionGroupProperty', parentType: 'primaryKey' }, {}, {}],
    });
    expect(keywordsOf(getContainerLevel(target)[0]?.structure)).toContain('databaseName');
  });

  test('gives relationships properties of their own', () => {
    const relationship = getConfigStructureByItemAndCategory({ target, item: {}, category: 'relationship' });
    expect(keywordsOf(relationship)).toEqual(expect.arrayContaining(['parentField', 'relationshipOnDelete']));
    expect(getModelLevel(target)[1]?.structure).toHaveLength(1);
  });

  test('offers its types in the order of its file, each with what the application knows of its properties', () => {
    const { options, structure, defaultsValue, parentChildMap } = getFieldLevel(target);
    // Keys that begin with "___" separate groups of types. An object keeps the order in which such
    // names were inserted, so the keys show the order of the types.
    expect(Object.keys(options).slice(0, 7)).toEqual(['___0', 'varchar', 'nvarchar', 'char', 'nchar', '___1', 'int']);

    const varchar = structure['varchar'] ?? [];
    expect(keywordsOf(varchar)).toEqual(expect.arrayContaining(['name', 'code', 'childType', 'length', 'comments']));
    expect(find(varchar, 'primaryKey')?.changeAction).toBe('changePrimaryKeyOfField');
    expect(find(varchar, 'childType')?.fieldType).toBe('addableSelect');
    expect(keywordsOf(structure['multiple'])).toEqual(expect.arrayContaining(['required', 'default']));

    expect(parentChildMap).toMatchObject({ childOf: { varchar: 'string' }, defaults: { numeric: 'decimal' } });
    // `toEqual` ignores keys that are undefined, but fails on any further preset with a value.
    expect(defaultsValue['varchar']).toEqual({
      type: 'string',
      childType: 'varchar',
      length: 255,
      compositePrimaryKey: false,
      compositeUniqueKey: false,
      compositeKey: ['compositePrimaryKey', 'compositeUniqueKey'],
    });
  });
});

test('schemas may call the modes of a numeric type as JSON Schema does', () => {
  const { fieldConfiguration } = buildTarget({
    package: { name: 'shop' },
    properties_pane: {
      field_level: {
        fieldLevelConfig: {
          structure: {
            numeric: [
              { propertyKeyword: 'mode', propertyType: 'select', options: ['integer32', 'integer64'] },
              { propertyKeyword: 'precision', propertyType: 'numeric' },
            ],
          },
        },
      },
    },
    types: { numeric: { name: 'numeric', defaultValues: {} } },
  });
  const { fieldProps = {}, fieldsTypes } = fieldConfiguration.jsonSchemaProps ?? {};
  // The options 'integer32' and 'integer64' are expected here as 'integer' and 'long', beside the
  // name of the type itself.
  expect(fieldsTypes).toEqual(expect.arrayContaining(['integer', 'long', 'numeric']));
  expect([fieldProps['integer'], fieldProps['long']]).toEqual([fieldProps['numeric'], fieldProps['numeric']]);
});

test('a property that built-in targets only show, or only have in newer drafts, can be set where a plugin names it', () => {
  const named = ['partitionKey', 'sortKey', 'deprecated'].map((propertyKeyword) => ({
    propertyName: propertyKeyword,
    propertyKeyword,
    propertyType: 'checkbox',
  }));
  const own = { properties_pane: { field_level: { fieldLevelConfig: { structure: { varchar: named } } } } };
  const plugin = buildTarget(mergePluginTrees(own, examplePluginTree));
  const item = { type: 'string', childType: 'varchar' };
  const descriptors = getConfigStructureByItemAndCategory({ target: plugin, item, category: 'field' });
  // A descriptor without `changeAction` can be shown but not set, so the last filter leaves what a
  // person can change.
  const settable = filterConfig({ descriptors, item, context: { target: plugin } }).filter((each) => each.changeAction);

  expect(keywordsOf(settable)).toEqual(expect.arrayContaining(['partitionKey', 'sortKey', 'deprecated']));
});

test('a new model names its database, though the plugin says nothing of it', () => {
  const { modelConfigJSON } = buildTarget({ package: { name: 'tiny', contributes: { target: { title: 'Tiny' } } } });
  expect(modelConfigJSON.model).toMatchObject({ dbVendor: 'Tiny' });
});

test('a file that is no JSON is named', () => {
  // The text before the error ends with ` "name": `, which has 9 characters on the second line, so
  // the closing brace is at column 10. A string given to `toThrow` only has to occur in the
  // message, so the words for the fault before it are left open.
  expect(() => readPluginTree([{ path: 'types/text.json', text: '{\n "name": }' }])).toThrow(
    'line 2, column 10\nFile: types/text.json',
  );
  // An empty text parses to undefined, and `readPluginTree` then adds neither the file nor its
  // folder, so not even `types` appears.
  expect(readPluginTree([{ path: 'types/text.json', text: '' }])).toEqual({});
});

test('several descriptors of one property stand side by side', () => {
  const known: PropertyDescriptor = { fieldKeyword: 'size', fieldType: 'text', changeAction: 'resize' };
  const small: PropertyDescriptor = { fieldKeyword: 'size', fieldType: 'numeric', maxValue: 5 };
  const large: PropertyDescriptor = { fieldKeyword: 'size', fieldType: 'numeric', minValue: 6 };

  // `small` takes the place of `known`. `large` finds the same base, but that is already replaced,
  // so it goes behind `small` and before `notes`. Since 'numeric' differs from 'text', both take
  // over nothing but the action.
  expect(mergeDescriptors([known, { fieldKeyword: 'notes', fieldType: 'text' }], [small, large])).toEqual([
    { ...small, changeAction: 'resize' },
    { ...large, changeAction: 'resize' },
    { fieldKeyword: 'notes', fieldType: 'text' },
  ]);
});

test('types of JSON text without a place come first', () => {
  const type = (name: string, order?: number) => ({ name, defaultValues: {}, jsonType: { order } });
  expect(getJsonTypeConfig([type('A', 2), type('B'), type('C', 1)]).types).toEqual(['B', 'C', 'A']);
});

test('a level may be one tab or empty, and so may any other file', () => {
  // Each file is an edge case: a byte order mark that has to go before parsing, a language without
  // texts, a level with an empty object, and a level with a single tab outside a list.
  const files = {
    'package.json': '\uFEFF{ "name": "shop" }',
    'localization/de.json': '',
    'localization/en.json': '{ "TYPE": { "text": "Text" } }',
    'localization/fr.json': '{ "TYPE": { "text": "Texte" } }',
    'properties_pane/view_level/viewLevelConfig.json': '{}',
    'properties_pane/entity_level/entityLevelConfig.json':
      '{ "tab": "Main", "structure": [{ "propertyKeyword": "size" }] }',
  };
  const built = buildTarget(readPluginTree(Object.entries(files).map(([path, text]) => ({ path, text }))));

  // The file calls it `tab`, and `toTabs` copies that to `tabName`.
  expect(getEntityLevel(built)[0]?.tabName).toBe('Main');
  expect(keywordsOf(getEntityLevel(built)[0]?.structure)).toContain('size');
  expect(findTypeName(built, 'text')).toBe('Text');
});

test('what is preset for all types wins over what is preset for one', () => {
  const preset = (propertyKeyword: string, defaultValue: number) => ({ propertyKeyword, defaultValue });
  // The first tab has a plain list, which applies to all types. The second has lists by type.
  const fieldLevelConfig = [
    { structure: [preset('a', 1)] },
    { structure: { string: [preset('a', 2), preset('b', 3)] } },
  ];
  const built = buildTarget({
    package: { name: 'shop' },
    properties_pane: { field_level: { fieldLevelConfig } },
    types: { string: { name: 'string', defaultValues: {} } },
  });

  // `a` is preset as 1 for all types and as 2 for strings, and 1 wins. `b` is preset only for
  // strings and keeps its 3.
  expect(getFieldByType({ target: built, type: 'string' })).toMatchObject({ a: 1, b: 3 });
});

test('the file of defaults presets every kind of item, its blocks, and values that depend on others', () => {
  const partitioning = {
    propertyKeyword: 'partitioning',
    propertyType: 'block',
    structure: [{ propertyKeyword: 'method' }],
  };
  const length = { dependencies: [{ dependency: { key: 'childType', value: 'char' }, value: 8 }] };
  const defaultData = {
    relationship: { name: 'link' },
    arrayItem: { required: true },
    collection: { partitioning: { method: 'hash' } },
    field: { length },
  };
  const own = { properties_pane: { defaultData, entity_level: { entityLevelConfig: { structure: [partitioning] } } } };
  // The types come from the example tree, since `own` has none.
  const built = buildTarget(mergePluginTrees(own, examplePluginTree));

  expect(getRelationship({ target: built }).name).toBe('link');
  expect(getArrayItem({ target: built, type: 'int' }).required).toBe(true);
  expect(getBlockItem({ target: built, category: 'collection', fieldKeyword: 'partitioning' })['method']).toBe('hash');
  // The condition holds for 'char' alone, which gets 8. 'varchar' keeps the 255 of its type, and
  // 'int' gets no length at all.
  expect(['char', 'varchar', 'int'].map((type) => getFieldByType({ target: built, type })['length'])).toEqual([
    8,
    255,
    undefined,
  ]);
});

test('a field of several types has one input for them', () => {
  const properties = getFieldLevel(target).structure['multiple'] ?? [];
  expect(properties.filter(({ fieldName }) => fieldName === 'Type')).toHaveLength(1);
});

test('what a property presets counts only while the property is there', () => {
  const select = (propertyKeyword: string, defaultValue: string, dependency?: DependencyCondition) => ({
    propertyKeyword,
    propertyType: 'select' as const,
    defaultValue,
    ...(dependency && { dependency }),
  });
  // The two descriptors of `page` exclude each other through `storage`, which has a preset itself.
  // `engine` depends on the model and not on the item.
  const structure = [
    select('storage', 'row'),
    select('page', '4k', { key: 'storage', value: 'row' }),
    select('page', '1M', { key: 'storage', value: 'column' }),
    select('onCommit', 'delete', { key: 'temporary', value: true }),
    select('engine', 'new', { level: 'model', key: 'dbVersion', value: '2' }),
  ];
  const built = buildTarget({
    ...examplePluginTree,
    properties_pane: {
      entity_level: { entityLevelConfig: { structure } },
      field_level: { fieldLevelConfig: { structure: { int: structure } } },
    },
  });
  // `dbVersion` comes after the spread, so it holds whatever the empty model has, and meets the
  // condition of `engine`.
  const model = { ...getEmptyModel(built), dbVersion: '2' };
  const begin = (data: Readonly<Record<string, unknown>>) => [
    getNewEntity({ target: built, data, model }),
    getField({ target: built, type: 'int', data, context: { model } }),
  ];

  // Nothing is given, so the preset 'row' of `storage` must count before the condition of `page`
  // is checked, which then leads to '4k'. `temporary` is missing, so `onCommit` must not even
  // exist as a key.
  for (const item of begin({})) {
    expect(item).toMatchObject({ storage: 'row', page: '4k', engine: 'new' });
    expect(item).not.toHaveProperty('onCommit');
  }
  // The given 'column' wins over the preset 'row', and `page` follows it to '1M'.
  for (const item of begin({ storage: 'column', temporary: true }))
    expect(item).toMatchObject({ page: '1M', onCommit: 'delete' });
});

test('what the tab of relationships presets goes to new relationships, and not to the model', () => {
  const onDelete = { propertyKeyword: 'onDelete', propertyType: 'text' as const, defaultValue: 'cascade' };
  // The empty first tab is needed: relationships belong to the second one, and `toTabs` keeps
  // empty tabs in place.
  const modelLevelConfig = [{}, { structure: [onDelete] }];
  const built = buildTarget({ ...examplePluginTree, properties_pane: { model_level: { modelLevelConfig } } });

  expect([
    getProperty(getRelationship({ target: built }), 'onDelete'),
    getProperty(getEmptyModel(built), 'onDelete'),
  ]).toEqual(['cascade', undefined]);
});
