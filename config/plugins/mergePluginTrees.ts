import { isList } from '../../model/lists.ts';
import { isRecord, mergeDeep, pick } from '../../model/objects.ts';
import { renameKeys } from './pluginDescriptors.ts';
import type { PluginConfigTree, PluginDescriptor, PluginFieldLevel, PluginTab } from './pluginTree.ts';

type Customization = Partial<PluginConfigTree>;

/**
 * Lays a person's own folder for a target over the plugin's: it has the same files, and says only what is different.
 * Tabs are matched by their names, properties by their keywords, and everything else key by key.
 */
export const mergePluginTrees = (customization: Customization, plugin: PluginConfigTree): PluginConfigTree => {
  if (Object.keys(customization).length === 0) return plugin;

  const { properties_pane: ownPane, package: ownPackage, ...own } = customization;
  const pane = plugin.properties_pane;
  const mergeLevel = (tabsOf: (files: Pane) => readonly PluginTab[] | undefined) =>
    mergeTabs(pane && tabsOf(pane), ownPane && tabsOf(ownPane));

  return {
    ...plugin,
    ...(mergeDeep(pickParts(plugin), pickParts(own)) as Customization),
    package: {
      ...plugin.package,
      contributes: {
        ...plugin.package.contributes,
        features: mergeDeep(plugin.package.contributes?.features, ownPackage?.contributes?.features) as PluginFeatures,
      },
    },
    properties_pane: {
      model_level: { modelLevelConfig: mergeLevel(({ model_level }) => model_level?.modelLevelConfig) },
      container_level: {
        containerLevelConfig: mergeLevel(({ container_level }) => container_level?.containerLevelConfig),
      },
      entity_level: { entityLevelConfig: mergeLevel(({ entity_level }) => entity_level?.entityLevelConfig) },
      view_level: { viewLevelConfig: mergeLevel(({ view_level }) => view_level?.viewLevelConfig) },
      field_level: {
        fieldLevelConfig: mergeFieldLevelConfig(
          ownPane?.field_level?.fieldLevelConfig,
          pane?.field_level?.fieldLevelConfig,
        ),
      },
      defaultData: mergeDeep(pane?.defaultData, ownPane?.defaultData) as Pane['defaultData'],
    },
  };
};

type Pane = NonNullable<PluginConfigTree['properties_pane']>;
type PluginFeatures = NonNullable<PluginConfigTree['package']['contributes']>['features'];

/** A person's folder can't bring code: scripts and connections stay the plugin's. */
const pickParts = (tree: Customization): Customization =>
  pick(tree, ['localization', 'central_pane', 'types', 'snippets', 'validation', 'jsonSchemaProperties']);

const mergeTabs = (tabs: readonly PluginTab[] = [], ownTabs: readonly PluginTab[] = []): readonly PluginTab[] => {
  const merged = tabs.map((tab) => {
    const own = ownTabs.find(({ tabName }) => tabName === tab.tabName);
    return own ? { ...tab, ...own, structure: mergeStructures(tab.structure, own.structure) } : tab;
  });
  return [...merged, ...ownTabs.filter((own) => !tabs.some(({ tabName }) => tabName === own.tabName))];
};

/** Descriptors of the same property become one, and so do the properties nested in them. New ones follow. */
const mergeStructures = (
  structure: readonly PluginDescriptor[] = [],
  own: readonly PluginDescriptor[] = [],
): readonly PluginDescriptor[] => {
  const merged = structure.map((descriptor) => {
    const change = own.find((other) => keywordOf(other) !== undefined && keywordOf(other) === keywordOf(descriptor));
    if (!change) return descriptor;
    const nested = descriptor.structure && { structure: mergeStructures(descriptor.structure, change.structure) };
    return { ...descriptor, ...change, ...nested };
  });
  const known = new Set(structure.map(keywordOf));
  return [...merged, ...own.filter((descriptor) => !known.has(keywordOf(descriptor)))];
};

const keywordOf = (descriptor: PluginDescriptor): string | undefined => renameKeys(descriptor).fieldKeyword;

type FieldLevelFile = PluginFieldLevel | readonly PluginFieldLevel[];

const mergeFieldLevelConfig = (own: FieldLevelFile = [], plugin: FieldLevelFile = []): FieldLevelFile => {
  const tabs: readonly PluginFieldLevel[] = [plugin].flat();
  const ownTabs = [own].flat().filter((tab) => Object.keys(tab).length > 0);
  const merged = tabs.map((tab): PluginFieldLevel => {
    const change = ownTabs.find(({ tabName }) => tabName === tab.tabName);
    if (!change) return tab;
    const structure = change.customTab ? change.structure : mergeFieldStructures(tab.structure, change.structure);
    return { ...tab, ...change, structure };
  });
  const added = ownTabs.filter((change) => !tabs.some(({ tabName }) => tabName === change.tabName));
  return [...merged, ...added];
};

type FieldStructure = PluginFieldLevel['structure'];

/** One list for all types is spread over the types that the other side names. */
const mergeFieldStructures = (structure: FieldStructure = [], own: FieldStructure = []): FieldStructure => {
  if (isList(structure) && isList(own)) return mergeStructures(structure, own);

  const ofPlugin = isList(structure) ? spread(structure, own) : structure;
  const ofPerson = isList(own) ? spread(own, structure) : own;
  const merged: Record<string, readonly PluginDescriptor[] | string> = { ...ofPlugin };
  for (const [type, change] of Object.entries(ofPerson)) {
    const present = merged[type];
    if (typeof change === 'string' || typeof present !== 'object') merged[type] = change;
    else if (change.length > 0) merged[type] = mergeStructures(present, change);
  }

  // Whoever lists every type means the order, too.
  const count = (types: object) => Object.keys(types).filter((type) => !type.startsWith('___')).length;
  return count(merged) === count(ofPerson) ? { ...pickKeys(merged, Object.keys(ofPerson)), ...merged } : merged;
};

const spread = (
  properties: readonly PluginDescriptor[],
  types: FieldStructure,
): Readonly<Record<string, readonly PluginDescriptor[]>> =>
  Object.fromEntries(
    Object.keys(isRecord(types) ? types : {})
      .filter((type) => !type.startsWith('___'))
      .map((type) => [type, properties]),
  );

const pickKeys = <Value>(record: Readonly<Record<string, Value>>, keys: readonly string[]) =>
  Object.fromEntries(keys.flatMap((key) => (Object.hasOwn(record, key) ? [[key, record[key] as Value]] : [])));
