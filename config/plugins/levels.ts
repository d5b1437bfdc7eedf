/*
 * Builds the tabs of the model, container, entity and view levels from a plugin's tree. Each
 * builder takes its level's tabs from getPluginTabs and passes them with that level's actions
 * through buildTabs, or buildTab for a single one. The first tab is special: only there are the
 * application's own properties merged with the plugin's and the leading keywords moved to the
 * front. The model differs, since its second tab isn't shown as such but extends the relationships
 * tab.
 */
import type { ConfigTab, LevelConfig } from '../descriptors/levelConfig.ts';
import { entityNameKeywords, fieldNameKeywords, moveToFront } from '../descriptors/order.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { checkFeature, checkNestingFeature, hasNestedEntities, type FeatureOwner } from '../features/features.ts';
import { getContainerKeysProperties } from '../levels/containerLevelKeys.ts';
import { containerProperties } from '../levels/shared/containerProperties.ts';
import { entityDetails, containerDetails, dbDetails, detailsTab, viewDetails } from '../levels/shared/detailLists.ts';
import { relationshipsTab } from '../levels/shared/relationshipProperties.ts';
import { containerActions, entityActions, modelActions, relationshipActions, viewActions } from './levelActions.ts';
import { adaptDescriptors, type LevelActions, mergeDescriptors, renameContainerKey } from './pluginDescriptors.ts';
import { getPluginTabs, getRelationshipProperties } from './pluginTabs.ts';
import type { PluginConfigTree, PluginTab } from './pluginTree.ts';

/** A plugin's second tab of the model has the additional properties of relationships. */
export const buildModelLevel = (tree: PluginConfigTree, vendor: string): LevelConfig => {
  // The position decides, not the name. With a single tab, relationships is undefined and the
  // relationships tab is still built.
  const [details, relationships, ...otherTabs] = getPluginTabs(tree).model;
  return [
    ...buildTabs({ tabs: [details ?? {}], actions: modelActions, known: dbDetails(vendor) }),
    withRelationshipProperties(relationshipsTab, relationships),
    ...otherTabs.map((tab) => buildTab(tab, modelActions)),
  ];
};

/** The model's tab has the relationships as one list, and a plugin describes its rows. */
export const withRelationshipProperties = (tab: ConfigTab, own: PluginTab | undefined): ConfigTab => {
  // These properties belong to relationships, so they need relationshipActions although the tab is
  // one of the model's.
  const added = adaptDescriptors(getRelationshipProperties(own), relationshipActions);
  return {
    ...tab,
    structure: tab.structure.map((group) => ({ ...group, structure: mergeDescriptors(group.structure ?? [], added) })),
  };
};

export const buildContainerLevel = (tree: PluginConfigTree): LevelConfig => {
  const [details = {}, ...otherTabs] = getPluginTabs(tree).container;
  // The renamed keys serve twice: for the inputs, and as containerLevelKeys of the finished first
  // tab.
  const keys = details.containerLevelKeys?.map(renameContainerKey) ?? [];
  // The keys are above or below the plugin's properties, as in the file.
  const isFirst = Object.keys(details)[0] === 'containerLevelKeys';
  const inputs = getContainerKeysProperties(keys);
  const own = details.structure ?? [];

  // buildTab drops containerLevelKeys, so the renamed ones are put back on the first tab
  // afterwards. Without keys, the tab doesn't get the property at all.
  return buildTabs({
    tabs: [{ ...details, structure: isFirst ? [...inputs, ...own] : [...own, ...inputs] }, ...otherTabs],
    actions: containerActions,
    known: [...containerDetails, containerProperties.collibraMetadata],
    leading: fieldNameKeywords,
  }).map((tab, index) => (index === 0 && keys.length > 0 ? { ...tab, containerLevelKeys: keys } : tab));
};

export const buildEntityLevel = (tree: PluginConfigTree, features: FeatureOwner): LevelConfig => {
  // Several parents are checked first, so they win if the target also has nested entities.
  const hasSeveralParents = checkNestingFeature(features, 'hasMultipleParents');
  return buildTabs({
    tabs: getPluginTabs(tree).collection,
    actions: entityActions,
    known: entityDetails({
      hasArrayEntities: checkFeature(features, 'enableArrayCollections'),
      nesting: hasSeveralParents ? 'severalParents' : hasNestedEntities(features) ? 'oneParent' : 'none',
    }),
    leading: entityNameKeywords,
  });
};

export const buildViewLevel = (tree: PluginConfigTree): LevelConfig =>
  buildTabs({ tabs: getPluginTabs(tree).view, actions: viewActions, known: viewDetails, leading: fieldNameKeywords });

interface TabSources {
  readonly tabs: readonly PluginTab[];
  readonly actions: LevelActions;
  /** The properties that the application has for the level, which complete the first tab. */
  readonly known: readonly PropertyDescriptor[];
  /**
   * Keywords of properties to move to the front of the first tab. Without them nothing is given
   * precedence.
   */
  readonly leading?: readonly string[];
}

/**
 * A plugin without tabs for a level counts as having one empty tab, so the application's
 * properties still have a place.
 */
const buildTabs = ({ tabs, actions, known, leading = [] }: TabSources): LevelConfig =>
  (tabs.length > 0 ? tabs : [{}]).map((source, index) => {
    const tab = buildTab(source, actions);
    return index === 0 ? { ...tab, structure: moveToFront(leading, mergeDescriptors(known, tab.structure)) } : tab;
  });

/**
 * The keys renamed with an underscore are taken out so that they don't reach the result through
 * the rest. A missing tabName must not be spread as undefined, since that would overwrite a name
 * set before it.
 */
export const buildTab = (
  { tabName, structure = [], containerLevelKeys: _keys, lowerTab: _lowerTab, tab: _tab, ...tab }: PluginTab,
  actions: LevelActions,
): ConfigTab => ({
  ...tab,
  ...detailsTab(adaptDescriptors(structure, actions)),
  ...(tabName !== undefined && { tabName }),
});
