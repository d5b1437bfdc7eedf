/*
 * Tests what a person's own folder of settings changes in a plugin's tree and in a built-in
 * target. For a plugin, `mergePluginTrees` joins the two trees and `buildTarget` turns the result
 * into a target, while `customizeTarget` applies a folder to the finished MongoDB target directly.
 * Many results are read back through the level getters, so they show what an item gets and not
 * just how the trees are stored. Each test builds its own folder and leaves no state for the next
 * one.
 */
import { expect, test } from 'vitest';
import { getDefaultType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getFieldByType } from '../../modelling/items/newFields.ts';
import { examplePluginTree, exampleTarget } from '../../testing/examplePlugin.ts';
import { mongoDbTarget } from '../builtInTargets.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../levels/itemProperties.ts';
import { getContainerLevel, getEntityLevel, getModelLevel } from '../levels/levelConfigs.ts';
import { buildTarget } from './buildTarget.ts';
import { customizeTarget } from './customizeTarget.ts';
import { markCustom } from './markCustom.ts';
import { mergePluginTrees } from './mergePluginTrees.ts';
import { getPluginTabs } from './pluginTabs.ts';
import type { PluginConfigTree, PluginDescriptor } from './pluginTree.ts';

const text = (propertyKeyword: string, propertyName = propertyKeyword): PluginDescriptor => ({
  propertyKeyword,
  propertyName,
  propertyType: 'text',
});
const keywordsOf = (properties: readonly PropertyDescriptor[] = []) => properties.map((each) => each.fieldKeyword);

test("a person's folder adds to a plugin's, and words it anew", () => {
  const plugin: PluginConfigTree = {
    package: { name: 'shop', contributes: { features: { views: { enabled: true }, graphDB: false } } },
    properties_pane: {
      entity_level: { entityLevelConfig: [{ tabName: 'Details', structure: [text('owner'), text('size')] }] },
      field_level: {
        fieldLevelConfig: { structure: { ___0: 'Texts', char: [text('length')], ___1: 'Numbers', int: [] } },
      },
    },
    localization: { en: { A: 'a', B: 'b' } },
  };

  // The person's folder is the first argument and wins over the plugin in the second one: `B` ends
  // up as 'c' and `graphDB` as true. What only the plugin has, like `A` and `views`, stays.
  const merged = mergePluginTrees(
    {
      package: { name: 'shop', contributes: { features: { graphDB: true } } },
      properties_pane: {
        entity_level: {
          entityLevelConfig: [
            { tabName: 'Details', structure: [text('size', 'Size in MB')] },
            { tabName: 'Own', structure: [text('cost')] },
          ],
        },
        field_level: { fieldLevelConfig: { structure: [text('steward')] } },
      },
      localization: { en: { B: 'c' } },
    },
    plugin,
  );

  expect(merged.package.contributes?.features).toEqual({ views: { enabled: true }, graphDB: true });
  // `size` exists on both sides, so it keeps its place behind `owner` and only takes the new name.
  // The plugin has no tab 'Own', so that one is added at the end.
  expect(merged.properties_pane?.entity_level?.entityLevelConfig).toEqual([
    { tabName: 'Details', structure: [text('owner'), text('size', 'Size in MB')] },
    { tabName: 'Own', structure: [text('cost')] },
  ]);
  // The folder gives a plain list instead of lists by type, which means all types: `steward` comes
  // behind `length` in `char`, and alone into the empty `int`. The separators `___0` and `___1`
  // aren't types and keep their texts.
  const [fields] = getPluginTabs(merged).field;
  // `toEqual` ignores the order of an object's keys. The entries are compared as a list because
  // the order decides where the separators stand between the types.
  expect(Object.entries(fields?.structure ?? {})).toEqual([
    ['___0', 'Texts'],
    ['char', [text('length'), text('steward')]],
    ['___1', 'Numbers'],
    ['int', [text('steward')]],
  ]);
  expect(merged.localization).toEqual({ en: { A: 'a', B: 'c' } });
  expect(mergePluginTrees({}, plugin)).toBe(plugin);
});

test('a built-in target takes properties of a person at every level', () => {
  // The two tabs of the model level have no names, so their positions count: the first one goes to
  // the model's own properties, the second to those of relationships. That is why `reason` is
  // looked for with the category 'relationship' below.
  const target = customizeTarget(mongoDbTarget, {
    properties_pane: {
      model_level: { modelLevelConfig: [{ structure: [text('team')] }, { structure: [text('reason')] }] },
      container_level: { containerLevelConfig: [{ tabName: 'Details', structure: [text('owner')] }] },
      entity_level: {
        entityLevelConfig: [{ tabName: 'Governance', documentation: false, structure: [text('steward')] }],
      },
      field_level: {
        fieldLevelConfig: [
          { structure: [text('classification')] },
          { tabName: 'Quality', structure: { string: [text('checkedBy')] } },
        ],
      },
      defaultData: { container: { owner: 'me' } },
    },
    types: { string: { name: 'string', defaultValues: {}, sample: 'Berlin' } },
  });
  const propertiesOf = (category: 'relationship' | 'field') =>
    keywordsOf(getConfigStructureByItemAndCategory({ target, item: { type: 'string' }, category }));

  expect(keywordsOf(getModelLevel(target)[0]?.structure)).toContain('team');
  expect(propertiesOf('relationship')).toContain('reason');
  expect(keywordsOf(getContainerLevel(target)[0]?.structure)).toContain('owner');
  expect(getEntityLevel(target)).toContainEqual(
    expect.objectContaining({ tabName: 'Governance', documentation: false }),
  );
  // `classification` comes from a plain list and applies to all types, `checkedBy` from the list
  // for `string`. The item is a string, so it must have both, although they come from different
  // tabs.
  expect(propertiesOf('field')).toEqual(expect.arrayContaining(['classification', 'checkedBy']));
  const { defaultSamples } = target.centralPaneConfigJSON.collectionLevel;
  expect(defaultSamples['string']).toMatchObject({ sample: 'Berlin', useSample: true });
  expect(target.modelConfigJSON.bucket).toEqual({ ...mongoDbTarget.modelConfigJSON.bucket, owner: 'me' });
  expect(customizeTarget(mongoDbTarget, {})).toBe(mongoDbTarget);
});

test("a column whose type is a definition has the person's properties for all types, too", () => {
  // The mark is needed: `buildTarget` gives `reference` and the other structural types only those
  // further properties that are marked as custom and that all types of the plugin have.
  const own = markCustom({
    package: { name: 'own' },
    properties_pane: {
      field_level: {
        fieldLevelConfig: [
          { tabName: 'Details', structure: [text('steward')] },
          { tabName: 'Governance', structure: [text('isPersonal')] },
          { tabName: 'Money', structure: { money: [text('currency')] } },
        ],
      },
    },
  });
  const propertiesOf = (tree: PluginConfigTree) =>
    getConfigStructureByItemAndCategory({ target: buildTarget(tree), item: { type: 'reference' }, category: 'field' });
  // What a reference has without the folder is taken away, so that only the folder's additions
  // remain. `currency` must be missing from them, since it is listed for `money` alone.
  const known = new Set(keywordsOf(propertiesOf(examplePluginTree)));
  const added = keywordsOf(propertiesOf(mergePluginTrees(own, examplePluginTree))).filter((each) => !known.has(each));
  expect(added).toEqual(['steward', 'isPersonal']);
});

test('schemas may say what a person has added to a target', () => {
  const { jsonSchemaProps: before } = mongoDbTarget.fieldConfiguration;
  const { jsonSchemaProps: after } = customizeTarget(mongoDbTarget, {
    properties_pane: {
      entity_level: { entityLevelConfig: [{ tabName: 'Governance', structure: [text('steward')] }] },
      field_level: { fieldLevelConfig: { structure: { numeric: [text('scale')] } } },
    },
    jsonSchemaProperties: { fieldProps: { string: { ranking: 'number' } } },
  }).fieldConfiguration;

  expect(after?.fieldsTypes).toEqual(before?.fieldsTypes);
  expect(after?.collectionProps).toEqual({ ...before?.collectionProps, steward: 'string' });
  // `ranking` isn't a property in any tab of the folder. Schemas know it only because
  // `jsonSchemaProperties` names it, with the type given there.
  expect(after?.fieldProps['string']).toEqual({ ...before?.fieldProps['string'], ranking: 'number' });
  // JSON Schema's name for the same type.
  expect(after?.fieldProps['integer']).toEqual({ ...before?.fieldProps['integer'], scale: 'string' });
});

test('tabs are merged by their names, and the rows of a group by their keywords', () => {
  const indexes = (propertyKeyword: string) => ({
    propertyKeyword,
    propertyType: 'group',
    structure: [text('ticket')],
  });
  const entityLevelConfig = (keyword: string) => [
    { lowerTab: 'Indexes', structure: [indexes(keyword)] },
    { lowerTab: 'Mine', structure: [text('steward')] },
  ];
  const folder = (keyword: string) => ({
    properties_pane: { entity_level: { entityLevelConfig: entityLevelConfig(keyword) } },
  });

  for (const [before, after] of [
    [mongoDbTarget, customizeTarget(mongoDbTarget, folder('indexes'))],
    [exampleTarget, buildTarget(mergePluginTrees(folder('Indxs'), examplePluginTree))],
  ] as const) {
    const [old, now] = [before, after].map((each) => getEntityLevel(each).find(({ tabName }) => tabName === 'Indexes'));
    // The group is matched by its keyword, and the new row comes behind those it had. If the
    // folder's group replaced the old one, `ticket` would stand alone.
    expect(keywordsOf(now?.structure[0]?.structure)).toEqual([...keywordsOf(old?.structure[0]?.structure), 'ticket']);
    // The folder has two tabs, but 'Indexes' exists already, so the level grows by one.
    expect(after.collectionLevelConfigJSON).toHaveLength(before.collectionLevelConfigJSON.length + 1);
    expect(after.collectionLevelConfigJSON.at(-1)?.tabName).toBe('Mine');
  }
});

test('a built-in target takes types, and keys of its containers', () => {
  const key = { propertyName: 'Name', propertyKeyword: 'region', propertyType: 'text' };
  const target = customizeTarget(mongoDbTarget, {
    types: { iban: { name: 'iban', parentType: 'string', defaultValues: { maxLength: 34 } } },
    properties_pane: {
      container_level: {
        containerLevelConfig: {
          containerLevelKeys: [{ ...key, labelName: 'Region', typeName: 'Type', typeOptions: ['string'] }],
        },
      },
    },
  });

  expect(Object.keys(target.fieldConfiguration.options)).toContain('iban');
  // A type with a parent is stored as its family plus a `childType`, so a field of the type `iban`
  // is a 'string' with the child type 'iban', and has the type's own default of 34.
  expect(getFieldByType({ target, type: 'iban' })).toMatchObject({ type: 'string', childType: 'iban', maxLength: 34 });
  expect(getDefaultType(target)).toBe('string');
  expect(keywordsOf(getContainerLevel(target)[0]?.structure)).toContain('regionName');
});
