import { mergeDeep } from '../../model/objects.ts';
import type { DescriptorsByType, FieldLevelConfig } from '../descriptors/fieldLevelConfig.ts';
import type { ConfigTab, LevelConfig } from '../descriptors/levelConfig.ts';
import { deserializeValidation } from '../registry/serializeTarget.ts';
import type { CentralPaneConfig, FeaturesConfig, TargetConfigs } from '../target.ts';
import { findText, type TargetTexts } from '../texts/getText.ts';
import { getSamplesAndMarks } from './centralPane.ts';
import { buildFieldTab } from './fieldLevel.ts';
import {
  containerActions,
  entityActions,
  fieldActions,
  modelActions,
  relationshipActions,
  viewActions,
} from './levelActions.ts';
import { getGroupInputData, getOwnDefaults } from './newItems.ts';
import { adaptDescriptors, type LevelActions, mergeDescriptors } from './pluginDescriptors.ts';
import type { PluginConfigTree, PluginTab } from './pluginTree.ts';
import { extendSchemaKeywords } from './schemaKeywords.ts';
import { buildTexts } from './texts.ts';

/** Adds to a built-in target what a person's own folder for it says. It is written like a plugin's. */
export const customizeTarget = (target: TargetConfigs, tree: Partial<PluginConfigTree>): TargetConfigs => {
  if (Object.keys(tree).length === 0) return target;

  const pane = tree.properties_pane;
  const enDbJson: TargetTexts = { ...target.enDbJson, ...buildTexts(tree) };
  const merge = (level: LevelConfig, tabs: readonly PluginTab[] | undefined, actions: LevelActions) =>
    mergeTabs({ target, level, tabs, actions });

  return {
    ...target,
    enDbJson,
    dbLevelConfigJSON: mergeModelLevel(target, pane?.model_level?.modelLevelConfig),
    bucketLevelConfigJSON: merge(
      target.bucketLevelConfigJSON,
      pane?.container_level?.containerLevelConfig,
      containerActions,
    ),
    collectionLevelConfigJSON: merge(
      target.collectionLevelConfigJSON,
      pane?.entity_level?.entityLevelConfig,
      entityActions,
    ),
    viewLevelConfigJSON: merge(target.viewLevelConfigJSON, pane?.view_level?.viewLevelConfig, viewActions),
    fieldConfiguration: customizeFields(target, tree),
    modelConfigJSON: mergeDeep(target.modelConfigJSON, getOwnDefaults(tree)),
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
  readonly tabs: readonly PluginTab[] | undefined;
  readonly actions: LevelActions;
}

/** A person names a tab as the pane does. The first one needs no name. */
const mergeTabs = ({ target, level, tabs = [], actions }: TabsToMerge): LevelConfig => {
  const merged = [...level];
  for (const [position, { tabName, structure = [] }] of tabs.entries()) {
    const own = adaptDescriptors(structure, actions);
    const index = level.findIndex((tab) => (findText(target, tab.tabName) ?? tab.tabName) === tabName);
    const place = tabName === undefined ? position : index;
    const tab = merged[place];
    if (tab) merged[place] = { ...tab, structure: mergeDescriptors(tab.structure, own) };
    else merged.push({ tabName: tabName ?? 'PROPERTIES_PANE___TAB_DETAILS', structure: own });
  }
  return merged;
};

/** The second tab holds the relationships as one list; a person describes the rows of it. */
const mergeModelLevel = (target: TargetConfigs, tabs: readonly PluginTab[] = []): LevelConfig => {
  const [details, relationships, ...otherTabs] = tabs;
  const own = adaptDescriptors(relationships?.structure ?? [], relationshipActions);
  const withRelationships = (tab: ConfigTab): ConfigTab => ({
    ...tab,
    structure: tab.structure.map((group) => ({ ...group, structure: mergeDescriptors(group.structure ?? [], own) })),
  });
  return mergeTabs({
    target,
    level: target.dbLevelConfigJSON.map((tab, index) => (index === 1 ? withRelationships(tab) : tab)),
    tabs: details ? [details, ...otherTabs] : [],
    actions: modelActions,
  });
};

const customizeFields = (target: TargetConfigs, tree: Partial<PluginConfigTree>): FieldLevelConfig => {
  const { fieldConfiguration } = target;
  const structure = mergeFieldTypes(target, tree);
  const entityTabs = tree.properties_pane?.entity_level?.entityLevelConfig ?? [];
  const jsonSchemaProps = extendSchemaKeywords(fieldConfiguration.jsonSchemaProps, {
    entity: adaptDescriptors(
      entityTabs.flatMap((tab) => tab.structure ?? []),
      entityActions,
    ),
    structure,
    additions: tree.jsonSchemaProperties,
  });
  const [, ...otherTabs] = [tree.properties_pane?.field_level?.fieldLevelConfig ?? []].flat();
  const types = Object.keys(structure);
  const tabs = [...otherTabs.map((tab) => buildFieldTab(tab, types)), ...(fieldConfiguration.tabs ?? [])];
  return { ...fieldConfiguration, structure, tabs, jsonSchemaProps };
};

const mergeFieldTypes = ({ fieldConfiguration }: TargetConfigs, tree: Partial<PluginConfigTree>): DescriptorsByType => {
  const [own] = [tree.properties_pane?.field_level?.fieldLevelConfig ?? []].flat();
  const changes = own?.structure ?? [];
  return Object.fromEntries(
    Object.entries(fieldConfiguration.structure).map(([type, properties]) => {
      const change = Array.isArray(changes) ? changes : (changes as Readonly<Record<string, unknown>>)[type];
      const own = Array.isArray(change) ? adaptDescriptors(change, fieldActions) : [];
      return [type, mergeDescriptors(properties, own)];
    }),
  );
};
