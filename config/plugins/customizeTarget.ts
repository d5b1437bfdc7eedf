/*
 * Lays a folder's settings over a finished target and returns the result as a new target. The
 * folder's tabs are sorted by level first, and the lists for models, containers, entities and
 * views go through the same merge, each with the actions of its level. Fields also have types that
 * nest, so they are handed to `customizeFields`. Texts, defaults, features, validation and samples
 * are merged one by one.
 */
import { mergeDeep } from '../../model/objects.ts';
import type { LevelConfig } from '../descriptors/levelConfig.ts';
import { deserializeValidation } from '../registry/serializeTarget.ts';
import type { CentralPaneConfig, FeaturesConfig, TargetConfigs } from '../target.ts';
import { findText } from '../texts/getText.ts';
import { getSamplesAndMarks } from './centralPane.ts';
import { customizeFields } from './customizeFields.ts';
import { containerActions, entityActions, modelActions, viewActions } from './levelActions.ts';
import { buildTab, withRelationshipProperties } from './levels.ts';
import { mergeContainerLevelKeys } from './mergePluginTrees.ts';
import { getGroupInputData, getOwnDefaults } from './newItems.ts';
import { adaptDescriptors, type LevelActions, mergeDescriptors, renameContainerKey } from './pluginDescriptors.ts';
import { findTabPlace, getPluginTabs } from './pluginTabs.ts';
import type { PluginConfigTree, PluginTab } from './pluginTree.ts';
import { buildTexts } from './texts.ts';

/** Adds the settings of a person's own folder to a built-in target. The folder has the same form as a plugin's. */
export const customizeTarget = (target: TargetConfigs, tree: Partial<PluginConfigTree>): TargetConfigs => {
  // The same object comes back, so a caller can tell by identity that nothing was customized.
  if (Object.keys(tree).length === 0) return target;

  const tabs = getPluginTabs(tree);
  const merge = (level: LevelConfig, own: readonly PluginTab[], actions: LevelActions) =>
    mergeTabs({ target, level, tabs: own, actions });
  const containerLevel = withKeys(
    merge(target.bucketLevelConfigJSON, tabs.container, containerActions),
    tabs.container,
  );
  const names = getTabNames(target, target.dbLevelConfigJSON);
  // This is a position in the folder's list, not in the target's: if the folder's only model tab
  // is named like the target's second one, it is 0. Without a tab for relationships, it is -1.
  const relationshipsAt = tabs.model.findIndex((tab, position) => findTabPlace({ names, tab, position }) === 1);

  return {
    ...target,
    enDbJson: buildTexts(tree, target.enDbJson),
    dbLevelConfigJSON: merge(target.dbLevelConfigJSON, tabs.model, modelActions),
    bucketLevelConfigJSON: containerLevel,
    collectionLevelConfigJSON: merge(target.collectionLevelConfigJSON, tabs.collection, entityActions),
    viewLevelConfigJSON: merge(target.viewLevelConfigJSON, tabs.view, viewActions),
    fieldConfiguration: customizeFields(target, tree),
    modelConfigJSON: mergeDeep(target.modelConfigJSON, getOwnDefaults(tree, relationshipsAt)),
    groupInputConfigJSON: mergeDeep(target.groupInputConfigJSON, getGroupInputData(tree)),
    featuresConfigJSON: mergeDeep(target.featuresConfigJSON, tree.package?.contributes?.features) as FeaturesConfig,
    validationConfigJSON: {
      ...target.validationConfigJSON,
      ...tree.validation,
      validationRegularExpressions: {
        ...target.validationConfigJSON.validationRegularExpressions,
        ...deserializeValidation(tree.validation ?? {}).validationRegularExpressions,
      },
    },
    centralPaneConfigJSON: mergeDeep(target.centralPaneConfigJSON, {
      collectionLevel: { ...getSamplesAndMarks(tree.types), styleConfig: tree.central_pane?.['styleConfig'] },
      dbLevel: { abbreviations: tree.central_pane?.['erdAbbreviations'] },
    }) as unknown as CentralPaneConfig,
    snippetConfigJSON: { ...target.snippetConfigJSON, ...tree.snippets },
  };
};

interface TabsToMerge {
  readonly target: TargetConfigs;
  readonly level: LevelConfig;
  readonly tabs: readonly PluginTab[];
  readonly actions: LevelActions;
}

/** Tabs are matched by their names in the properties pane. */
const mergeTabs = ({ target, level, tabs, actions }: TabsToMerge): LevelConfig => {
  // The list is copied because tabs are replaced and added in place, and `level` belongs to the
  // target.
  const merged = [...level];
  const names = getTabNames(target, level);
  for (const [position, own] of tabs.entries()) {
    const place = findTabPlace({ names, tab: own, position });
    const tab = merged[place];
    // A tab without a match is only added if this list has entries. A container tab that just
    // holds keys therefore doesn't leave an empty tab behind.
    const added = adaptDescriptors(own.structure ?? [], actions);
    // The second tab of the model level holds the properties of relationships, which are extended
    // in their own way. It is recognized by identity, so the tabs in `level` must be the target's
    // own objects, not copies.
    if (tab && tab === target.dbLevelConfigJSON[1]) merged[place] = withRelationshipProperties(tab, own);
    else if (tab) merged[place] = { ...tab, structure: mergeDescriptors(tab.structure, added) };
    else if (added.length > 0) merged.push(buildTab(own, actions));
  }
  return merged;
};

/**
 * A tab's name may stand for a text, so its wording is looked up first. The order must stay that
 * of `level`, since positions in this list are used as places in it.
 */
const getTabNames = (target: TargetConfigs, level: LevelConfig): readonly string[] =>
  level.map(({ tabName }) => findText(target, tabName) ?? tabName);

const withKeys = (level: LevelConfig, [own]: readonly PluginTab[]): LevelConfig => {
  const [details, ...otherTabs] = level;
  // Only the folder's first tab is read for keys, and only the target's first tab takes them. They
  // are renamed before the merge because it matches them with the existing ones by `fieldKeyword`.
  const keys = own?.containerLevelKeys?.map(renameContainerKey);
  if (!details || !keys) return level;

  const containerLevelKeys = mergeContainerLevelKeys(details.containerLevelKeys ?? [], keys, 'fieldKeyword');
  return [{ ...details, containerLevelKeys }, ...otherTabs];
};
