/*
 * Combines two trees of the same plugin, where the person's values win over the plugin's. Plain
 * parts go through mergeDeep, while the tabs of each level are paired by findTabPlace and then
 * merged property by property. Fields take their own path, since their structure may be one list
 * or a record of lists by type. The merge functions build new lists and records instead of
 * changing the plugin's.
 */
import { isList } from '../../model/lists.ts';
import { isRecord, mergeDeep, pick } from '../../model/objects.ts';
import { renameKeys } from './pluginDescriptors.ts';
import { findTabPlace, getPluginTabs, type PluginTabs } from './pluginTabs.ts';
import type { PluginConfigTree, PluginDescriptor, PluginFieldLevel, PluginTab, TabNames } from './pluginTree.ts';

/**
 * Any file may be absent, even the package that a plugin must have.
 */
type Customization = Partial<PluginConfigTree>;

/**
 * Merges a person's own folder for a target with the plugin's: it has the same files, with only the differences. Tabs
 * are matched by their names, properties by their keywords, and everything else key by key.
 */
export const mergePluginTrees = (customization: Customization, plugin: PluginConfigTree): PluginConfigTree => {
  if (Object.keys(customization).length === 0) return plugin;

  // The pane and the package are handled separately below, because only some of their content may
  // be merged key by key.
  const { properties_pane: ownPane, package: ownPackage, ...own } = customization;
  const pane = plugin.properties_pane;
  const tabs = getPluginTabs(plugin);
  const ownTabs = getPluginTabs(customization);
  // Fields are excluded, since they need mergeFieldTab instead of mergeTab.
  const mergeLevel = (level: Exclude<keyof PluginTabs, 'field'>) => mergeTabs(tabs[level], ownTabs[level], mergeTab);

  // The order matters: the whole plugin comes first, then the merged parts replace its own. From
  // the person's package only the features are used. The pane is built anew, so a further part of
  // it would have to be listed here to be kept.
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
      model_level: { modelLevelConfig: mergeLevel('model') },
      container_level: { containerLevelConfig: mergeLevel('container') },
      entity_level: { entityLevelConfig: mergeLevel('collection') },
      view_level: { viewLevelConfig: mergeLevel('view') },
      field_level: { fieldLevelConfig: mergeTabs(tabs.field, ownTabs.field, mergeFieldTab) },
      defaultData: mergeDeep(pane?.defaultData, ownPane?.defaultData) as Pane['defaultData'],
    },
  };
};

type Pane = NonNullable<PluginConfigTree['properties_pane']>;
type PluginFeatures = NonNullable<PluginConfigTree['package']['contributes']>['features'];

/** A person's folder can't contain code: scripts and connections are always those of the plugin. */
const pickParts = (tree: Customization): Customization =>
  pick(tree, ['localization', 'central_pane', 'types', 'snippets', 'validation', 'jsonSchemaProperties']);

const mergeTabs = <Tab extends TabNames>(
  tabs: readonly Tab[],
  ownTabs: readonly Tab[],
  merge: (tab: Tab, own: Tab) => Tab,
): readonly Tab[] => {
  const merged = [...tabs];
  // Only the plugin's tabs can be matched. A tab appended in the loop isn't added to the names.
  const names = tabs.map(({ tabName }) => tabName);
  for (const [position, own] of ownTabs.entries()) {
    const place = findTabPlace({ names, tab: own, position });
    const tab = merged[place];
    // A place without a tab gives undefined, and then the person's tab is appended. An empty one
    // is skipped, as it would only add a blank tab.
    if (tab) merged[place] = merge(tab, own);
    else if (Object.keys(own).length > 0) merged.push(own);
  }
  return merged;
};

const mergeTab = (tab: PluginTab, own: PluginTab): PluginTab => ({
  ...tab,
  ...own,
  structure: mergeStructures(tab.structure, own.structure),
  ...(tab.containerLevelKeys && {
    containerLevelKeys: mergeContainerLevelKeys(tab.containerLevelKeys, own.containerLevelKeys, 'propertyKeyword'),
  }),
});

/** Keys that are in both keep their place. */
export const mergeContainerLevelKeys = <Key extends object>(
  keys: readonly Key[],
  own: readonly Key[] = [],
  keyword: keyof Key,
): readonly Key[] =>
  [...Map.groupBy([...keys, ...own], (key) => key[keyword]).values()].map((same) => Object.assign({}, ...same));

/** Merges descriptors of the same property, with the properties nested in them. New ones come behind. */
const mergeStructures = (
  structure: readonly PluginDescriptor[] = [],
  own: readonly PluginDescriptor[] = [],
): readonly PluginDescriptor[] => {
  const merged = structure.map((descriptor) => {
    // Descriptors without a keyword must not match each other, hence the check for undefined. If
    // the person's list has a keyword twice, the first one counts.
    const change = own.find((other) => keywordOf(other) !== undefined && keywordOf(other) === keywordOf(descriptor));
    if (!change) return descriptor;
    // Nested properties are merged only if the plugin has some. Otherwise the person's structure
    // arrives with the spread of the change.
    const nested = descriptor.structure && { structure: mergeStructures(descriptor.structure, change.structure) };
    return { ...descriptor, ...change, ...nested };
  });
  const known = new Set(structure.map(keywordOf));
  // With a and b in the plugin, and b and c in the person's file, the result is a, the merged b,
  // then c.
  return [...merged, ...own.filter((descriptor) => !known.has(keywordOf(descriptor)))];
};

/**
 * Compares by the keyword after renaming, since plugin files name that key differently from the
 * application.
 */
const keywordOf = (descriptor: PluginDescriptor): string | undefined => renameKeys(descriptor).fieldKeyword;

/**
 * A person's custom tab replaces the plugin's structure completely. Its other keys are merged as
 * usual.
 */
const mergeFieldTab = (tab: PluginFieldLevel, own: PluginFieldLevel): PluginFieldLevel => ({
  ...tab,
  ...own,
  structure: own.customTab ? own.structure : mergeFieldStructures(tab.structure, own.structure),
});

type FieldStructure = PluginFieldLevel['structure'];

/** A single list for all types is applied to each type in the other file. */
const mergeFieldStructures = (structure: FieldStructure = [], own: FieldStructure = []): FieldStructure => {
  if (isList(structure) && isList(own)) return mergeStructures(structure, own);

  // From here on both sides are records. A single list is repeated for each type that the other
  // side names.
  const ofPlugin = isList(structure) ? spread(structure, own) : structure;
  const ofPerson = isList(own) ? spread(own, structure) : own;
  const merged: Record<string, readonly PluginDescriptor[] | string> = { ...ofPlugin };
  for (const [type, change] of Object.entries(ofPerson)) {
    const present = merged[type];
    // A text can't be merged, so it replaces what was there, as does a type that the plugin lacks.
    // An empty list changes nothing in a type that has properties.
    if (typeof change === 'string' || typeof present !== 'object') merged[type] = change;
    else if (change.length > 0) merged[type] = mergeStructures(present, change);
  }

  // If a file lists every type, its order counts. A single list for all types has no order.
  const count = (types: object) => Object.keys(types).filter((type) => !type.startsWith('___')).length;
  // Merged has all of the person's types, so equal counts mean that the person lists every one. If
  // the plugin has string and number, and the person number and string, pickKeys puts number
  // first. Spreading merged afterwards adds the remaining keys without moving these.
  return !isList(own) && count(merged) === count(own) ? { ...pickKeys(merged, Object.keys(own)), ...merged } : merged;
};

/**
 * Keys that start with three underscores aren't counted as types and get no properties.
 */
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
