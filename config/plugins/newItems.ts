import { isRecord } from '../../model/objects.ts';
import type { NewItems } from '../defaults/newItems.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { getText, type TargetTexts } from '../texts/getText.ts';
import { renameKeys } from './pluginDescriptors.ts';
import type { DefaultsSection, PluginConfigTree, PluginTab, Values } from './pluginTree.ts';

/** What new items of a plugin's target start with. What a descriptor presets wins over the file of defaults. */
export const buildNewItems = (tree: PluginConfigTree, enDbJson: TargetTexts): NewItems => {
  const target = { enDbJson };
  const { model, bucket, collection, view, field } = getOwnDefaults(tree);
  return {
    model: { modelName: getText(target, 'NEW___MODEL_NAME'), ...model },
    bucket: { name: getText(target, 'NEW___BUCKET_NAME'), ...bucket },
    collection: { collectionName: getText(target, 'NEW___COLLECTION_NAME'), ...collection },
    view,
    field: { name: getText(target, 'NEW___FIELD_NAME'), ...field },
    patternField: { name: getText(target, 'NEW___PATTERN_FIELD_NAME') },
    subschema: {},
    arrayItem: {},
    choice: {},
    relationship: {},
    user: {},
    graphConnection: {},
    multipleField: {},
    conditional: { isActivated: true },
  };
};

/** Only what the plugin itself says. */
export const getOwnDefaults = (tree: Tree) => {
  const valuesOf = (section: DefaultsSection): Values => ({
    ...splitDefaults(tree, section).plain,
    ...presetsOf(tabsOf(tree, section)),
  });
  return {
    model: valuesOf('model'),
    bucket: valuesOf('container'),
    collection: valuesOf('collection'),
    view: valuesOf('view'),
    // What the properties of a field preset depends on its type. Its template has it.
    field: splitDefaults(tree, 'field').plain,
  } satisfies NewItems;
};

type Tree = Pick<PluginConfigTree, 'properties_pane'>;

/** By level: the first rows and blocks of new items. They stand apart, since each new item gives them new ids. */
export const getGroupInputData = (tree: Tree): Readonly<Record<string, Values>> => ({
  modelLevel: splitDefaults(tree, 'model').structured,
  containerLevel: splitDefaults(tree, 'container').structured,
  entityLevel: splitDefaults(tree, 'collection').structured,
  viewLevel: splitDefaults(tree, 'view').structured,
  fieldLevel: splitDefaults(tree, 'field').structured,
});

const splitDefaults = (
  tree: Tree,
  section: DefaultsSection,
): { readonly plain: Values; readonly structured: Values } => {
  const defaults = Object.entries(tree.properties_pane?.defaultData?.[section] ?? {}).filter(([, value]) => value);
  const structuredKeywords = new Set(
    tabsOf(tree, section)
      .flatMap(descriptorsOf)
      .filter(isStructured)
      .map(({ fieldKeyword }) => fieldKeyword),
  );
  return {
    plain: Object.fromEntries(defaults.filter(([keyword]) => !structuredKeywords.has(keyword))),
    structured: Object.fromEntries(defaults.filter(([keyword]) => structuredKeywords.has(keyword))),
  };
};

const presetsOf = (tabs: readonly PluginTab[]): Values =>
  Object.fromEntries(
    tabs
      .flatMap(descriptorsOf)
      .filter((descriptor) => !isStructured(descriptor) && descriptor.defaultValue !== undefined)
      .map(({ fieldKeyword = '', defaultValue }) => [fieldKeyword, defaultValue]),
  );

const isStructured = ({ fieldType }: PropertyDescriptor): boolean => fieldType === 'group' || fieldType === 'block';

const descriptorsOf = ({ structure }: PluginTab): readonly PropertyDescriptor[] =>
  Array.isArray(structure) ? structure.map(renameKeys) : [];

const tabsOf = ({ properties_pane: pane }: Tree, section: DefaultsSection): readonly PluginTab[] => {
  switch (section) {
    case 'model':
      return pane?.model_level?.modelLevelConfig ?? [];
    case 'container':
      return pane?.container_level?.containerLevelConfig ?? [];
    case 'collection':
      return pane?.entity_level?.entityLevelConfig ?? [];
    case 'view':
      return pane?.view_level?.viewLevelConfig ?? [];
    case 'field':
      // By type, a structure is no list, and gives no rows for all fields.
      return [pane?.field_level?.fieldLevelConfig ?? []].flat().filter(isRecord).map(toTab);
  }
};

const toTab = ({ structure }: Values): PluginTab => (Array.isArray(structure) ? { structure } : {});
