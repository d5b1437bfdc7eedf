import type { ConfigTab, LevelConfig } from '../descriptors/levelConfig.ts';
import { entityNameKeywords, fieldNameKeywords, leadWith } from '../descriptors/order.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { checkFeature, checkStrictlyFeatureByPath, type FeatureOwner } from '../features/features.ts';
import { getContainerKeysProperties } from '../levels/containerLevelKeys.ts';
import { containerProperties } from '../levels/shared/containerProperties.ts';
import {
  collectionDetails,
  containerDetails,
  dbDetails,
  detailsTab,
  viewDetails,
} from '../levels/shared/detailLists.ts';
import { relationshipsTab } from '../levels/shared/relationshipProperties.ts';
import { containerActions, entityActions, modelActions, relationshipActions, viewActions } from './levelActions.ts';
import { adaptDescriptors, type LevelActions, mergeDescriptors, renameContainerKey } from './pluginDescriptors.ts';
import type { PluginConfigTree, PluginTab } from './pluginTree.ts';

/** A plugin's second tab of the model has the properties that its relationships have of their own. */
export const buildModelLevel = ({ properties_pane }: PluginConfigTree, vendor: string): LevelConfig => {
  const [details, relationships, ...otherTabs] = properties_pane?.model_level?.modelLevelConfig ?? [];
  const ownRelationshipProperties = adaptDescriptors(unwrapGroup(relationships), relationshipActions);
  return [
    ...buildTabs({ tabs: [details ?? {}], actions: modelActions, known: dbDetails(vendor) }),
    {
      ...relationshipsTab,
      structure: relationshipsTab.structure.map((group) => ({
        ...group,
        structure: mergeDescriptors(group.structure ?? [], ownRelationshipProperties),
      })),
    },
    ...otherTabs.map((tab) => buildTab(tab, modelActions)),
  ];
};

/** The relationships may be written as the group that they are, or as the properties of one. */
const unwrapGroup = (tab: PluginTab | undefined) => {
  const structure = tab?.structure ?? [];
  const [group] = structure;
  const isGroup = (group?.propertyKeyword ?? group?.fieldKeyword) === 'relationships';
  return isGroup ? (group?.structure ?? []) : structure;
};

export const buildContainerLevel = ({ properties_pane }: PluginConfigTree): LevelConfig => {
  const tabs = properties_pane?.container_level?.containerLevelConfig ?? [];
  const level = buildTabs({
    tabs: tabs.length > 0 ? tabs : [{}],
    actions: containerActions,
    known: [...containerDetails, containerProperties.collibraMetadata],
    leading: fieldNameKeywords,
  });

  const keys = tabs[0]?.containerLevelKeys?.map(renameContainerKey) ?? [];
  const [firstTab, ...otherTabs] = level;
  if (!firstTab || keys.length === 0) return level;

  // Where the file has the keys is where the pane has them: above the properties, or below.
  const isFirst = Object.keys(tabs[0] ?? {})[0] === 'containerLevelKeys';
  const inputs = getContainerKeysProperties(keys);
  const structure = isFirst ? [...inputs, ...firstTab.structure] : [...firstTab.structure, ...inputs];
  return [{ ...firstTab, containerLevelKeys: keys, structure }, ...otherTabs];
};

export const buildEntityLevel = ({ properties_pane }: PluginConfigTree, features: FeatureOwner): LevelConfig => {
  const tabs = properties_pane?.entity_level?.entityLevelConfig ?? [];
  const hasNesting = Boolean(checkStrictlyFeatureByPath(features, 'nestedCollections'));
  const hasSeveralParents = checkFeature(features, 'nestedCollections.hasMultipleParents');
  return buildTabs({
    tabs: tabs.length > 0 ? tabs : [{}],
    actions: entityActions,
    known: collectionDetails({
      hasArrayEntities: checkFeature(features, 'enableArrayCollections'),
      nesting: hasSeveralParents ? 'severalParents' : hasNesting ? 'oneParent' : 'none',
    }),
    leading: entityNameKeywords,
  });
};

export const buildViewLevel = ({ properties_pane }: PluginConfigTree): LevelConfig => {
  const tabs = properties_pane?.view_level?.viewLevelConfig ?? [];
  return buildTabs({
    tabs: tabs.length > 0 ? tabs : [{}],
    actions: viewActions,
    known: viewDetails,
    leading: fieldNameKeywords,
  });
};

interface TabSources {
  readonly tabs: readonly PluginTab[];
  readonly actions: LevelActions;
  /** What the application knows of the level. It completes the first tab. */
  readonly known: readonly PropertyDescriptor[];
  readonly leading?: readonly string[];
}

const buildTabs = ({ tabs, actions, known, leading = [] }: TabSources): LevelConfig =>
  tabs.map((source, index) => {
    const tab = buildTab(source, actions);
    return index === 0 ? { ...tab, structure: leadWith(leading, mergeDescriptors(known, tab.structure)) } : tab;
  });

const buildTab = (
  { tabName, structure = [], containerLevelKeys: _keys, ...tab }: PluginTab,
  actions: LevelActions,
): ConfigTab => ({
  ...tab,
  ...detailsTab(adaptDescriptors(structure, actions)),
  ...(tabName !== undefined && { tabName }),
});
