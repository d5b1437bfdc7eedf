import type { PluginConfigTree, PluginDescriptor, PluginFieldLevel, PluginTab, TabNames } from './pluginTree.ts';

type Tree = Pick<PluginConfigTree, 'properties_pane'>;

/**
 * The tabs of each level in a plugin's folder, in one form for all ways of writing them: a list, with names as
 * `tabName`.
 */
export const getPluginTabs = ({ properties_pane: pane }: Tree): PluginTabs => ({
  model: toTabs(pane?.model_level?.modelLevelConfig),
  container: toTabs(pane?.container_level?.containerLevelConfig),
  collection: toTabs(pane?.entity_level?.entityLevelConfig),
  view: toTabs(pane?.view_level?.viewLevelConfig),
  field: toTabs(pane?.field_level?.fieldLevelConfig),
});

export interface PluginTabs {
  readonly model: readonly PluginTab[];
  readonly container: readonly PluginTab[];
  readonly collection: readonly PluginTab[];
  readonly view: readonly PluginTab[];
  readonly field: readonly PluginFieldLevel[];
}

/** An empty tab keeps its place, since the model's second tab is that of the relationships. */
const toTabs = <Tab extends TabNames>(file: Tab | readonly Tab[] | undefined): readonly Tab[] =>
  ([file ?? []].flat() as readonly Tab[]).map((tab) => {
    const tabName = tab.lowerTab || tab.tab || tab.tabName;
    return tabName ? { ...tab, tabName } : tab;
  });

/** The relationships may be written as a group, or as the properties of a single one. */
export const getRelationshipProperties = (tab: PluginTab | undefined): readonly PluginDescriptor[] => {
  const structure = tab?.structure ?? [];
  const [group] = structure;
  const isGroup = (group?.propertyKeyword ?? group?.fieldKeyword) === 'relationships';
  return isGroup ? (group?.structure ?? []) : structure;
};

/** The place of a person's tab among those of a level, by its name or else by its index. -1 for a new tab. */
export const findTabPlace = ({
  names,
  tab: { tabName },
  position,
}: {
  readonly names: readonly (string | undefined)[];
  readonly tab: TabNames;
  readonly position: number;
}): number => {
  if (tabName === undefined) return position < names.length ? position : -1;
  return names.findIndex((name, index) => (name ?? (index === 0 ? 'Details' : undefined)) === tabName);
};
