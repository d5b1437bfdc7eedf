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
  /** The target's title, which models have as the name of their database. */
  readonly dbVendor: string;
}

/** The initial values of new items in a plugin's target. Values in descriptors win over the file of defaults. */
export const buildNewItems = ({ tree, enDbJson, dbVendor }: NewItemSources): NewItems => {
  const common = createNewItems({ enDbJson });
  const added = { model: { dbVendor }, multipleField: {} } satisfies NewItems;
  return mergeDeep(common, added, getOwnDefaults(tree));
};

/**
 * Only the values in the plugin itself.
 * @param relationshipsAt the index of the model's tab with the properties of relationships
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
    // The initial values of a field depend on its type, so they are in the type's template.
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

/** The first rows and blocks of new items, by level. They are separate, since each new item gives them new ids. */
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

/** If several descriptors have the same keyword, the last one whose condition holds counts. */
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

/** If the structure of fields is given by type, there are no descriptors for all types. */
const descriptorsOf = ({ structure }: PluginTab | PluginFieldLevel): readonly PropertyDescriptor[] =>
  Array.isArray(structure) ? structure.map(renameKeys) : [];
