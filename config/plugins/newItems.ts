import { isRecord, mergeDeep } from '../../model/objects.ts';
import { createNewItems, type NewItems } from '../defaults/newItems.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import type { TargetTexts } from '../texts/getText.ts';
import { renameKeys } from './pluginDescriptors.ts';
import { getPluginTabs, getRelationshipProperties } from './pluginTabs.ts';
import type { DefaultsSection, PluginConfigTree, PluginFieldLevel, PluginTab, Values } from './pluginTree.ts';

interface NewItemSources {
  readonly tree: PluginConfigTree;
  readonly enDbJson: TargetTexts;
  /** The target's title: models name their database by it. */
  readonly dbVendor: string;
}

/** What new items of a plugin's target start with. What a descriptor presets wins over the file of defaults. */
export const buildNewItems = ({ tree, enDbJson, dbVendor }: NewItemSources): NewItems => {
  const common = createNewItems({ enDbJson });
  const added = { model: { dbVendor }, multipleField: {} } satisfies NewItems;
  return mergeDeep(common, added, getOwnDefaults(tree));
};

/**
 * Only what the plugin itself says.
 * @param relationshipsAt which of its tabs of the model has the properties of relationships
 */
export const getOwnDefaults = (tree: Tree, relationshipsAt = 1): NewItems => {
  const all = getPluginTabs(tree);
  const tabs = { ...all, model: all.model.filter((_tab, index) => index !== relationshipsAt) };
  const { container: _container, ...sections } = tree.properties_pane?.defaultData ?? {};
  const valuesOf = (section: Exclude<DefaultsSection, 'field'>): Values =>
    addPresets(splitDefaults(tree, section).plain, tabs[section]);
  return {
    ...sections,
    model: valuesOf('model'),
    relationship: addPresets(tree.properties_pane?.defaultData?.relationship ?? {}, [
      { structure: getRelationshipProperties(all.model[relationshipsAt]) },
    ]),
    bucket: { ...getKeyDefaults(tabs.container[0]), ...valuesOf('container') },
    collection: valuesOf('collection'),
    view: valuesOf('view'),
    // What the properties of a field preset depends on its type. Its template has it.
    field: splitDefaults(tree, 'field').plain,
  };
};

const getKeyDefaults = (tab: PluginTab | undefined): Values =>
  Object.fromEntries(
    (tab?.containerLevelKeys ?? []).flatMap(({ propertyKeyword, defaultName, typeOptions = [] }) =>
      defaultName
        ? [
            [`${propertyKeyword}Name`, defaultName],
            [`${propertyKeyword}Type`, typeOptions[0]],
          ]
        : [],
    ),
  );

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
    getPluginTabs(tree)
      [section].flatMap(descriptorsOf)
      .filter(isStructured)
      .map(({ fieldKeyword }) => fieldKeyword),
  );
  return {
    plain: Object.fromEntries(defaults.filter(([keyword]) => !structuredKeywords.has(keyword))),
    structured: Object.fromEntries(defaults.filter(([keyword]) => structuredKeywords.has(keyword))),
  };
};

/** Of several descriptors with one keyword, the last counts whose condition holds. */
const addPresets = (defaults: Values, tabs: readonly PluginTab[]): Values =>
  tabs
    .flatMap(descriptorsOf)
    .filter((descriptor) => !isStructured(descriptor) && descriptor.defaultValue !== undefined)
    .reduce((all, { fieldKeyword = '', defaultValue, dependency }) => {
      const before = all[fieldKeyword];
      const { dependencies = [], defaultValue: usual } = isDependent(before) ? before : { defaultValue: before };
      const dependent = { dependencies: [{ dependency, value: defaultValue }, ...dependencies], defaultValue: usual };
      return { ...all, [fieldKeyword]: dependency ? dependent : defaultValue };
    }, defaults);

const isDependent = (value: unknown): value is { dependencies: readonly unknown[]; defaultValue?: unknown } =>
  isRecord(value) && Array.isArray(value['dependencies']);

const isStructured = ({ fieldType }: PropertyDescriptor): boolean => fieldType === 'group' || fieldType === 'block';

/** By type, the structure of fields is no list, and says nothing for all of them. */
const descriptorsOf = ({ structure }: PluginTab | PluginFieldLevel): readonly PropertyDescriptor[] =>
  Array.isArray(structure) ? structure.map(renameKeys) : [];
