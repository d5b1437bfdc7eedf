/*
 * Turns the parsed tree of a plugin folder into the record by which the application knows a
 * target. Feature flags, texts and levels are built first, because several parts of the result
 * share them: the field level takes the entity level, and composite keys take the entity and
 * container levels. Settings that the plugin lacks become empty records, stay undefined or come
 * from the builders.
 */
import { checkFeature, isReverseEngineeringOff, type FeatureOwner } from '../features/features.ts';
import { deserializeValidation } from '../registry/serializeTarget.ts';
import type { TargetConfigs } from '../target.ts';
import { buildCentralPane } from './centralPane.ts';
import { addCompositeKeys } from './compositeKeys.ts';
import { buildFieldLevel } from './fieldLevel.ts';
import { buildContainerLevel, buildEntityLevel, buildModelLevel, buildViewLevel } from './levels.ts';
import { sortAdapters } from './modelAdapters.ts';
import { buildNewItems, getGroupInputData } from './newItems.ts';
import type { PluginConfigTree } from './pluginTree.ts';
import { readScriptConfig } from './scriptConfig.ts';
import { buildTexts } from './texts.ts';

/** Builds a target from a plugin's folder, in the same form as the built-in ones. */
export const buildTarget = (tree: PluginConfigTree, pluginPath?: string): TargetConfigs => {
  const { name, contributes = {} } = tree.package;
  // The same upper-case link names the target, its application target and the plugin, and goes to
  // sortAdapters: "myDb" gives "MYDB" in all four places.
  const link = name.toUpperCase();
  const title = String(contributes.target?.['title'] ?? name);
  // Already has the shape that checkFeature takes, so flags can be asked before the target exists.
  // The result spreads the same record.
  const features: FeatureOwner = { featuresConfigJSON: contributes.features ?? {} };
  // Undefined without a configuration. Spreading undefined below adds nothing, so TargetScript
  // then has only its name.
  const scriptConfig = tree.forward_engineering?.config && readScriptConfig(tree.forward_engineering.config);
  const hasScripts = checkFeature(features, 'enableForwardEngineering.plugin');
  const texts = buildTexts(tree);

  // Must come before the field level, which is built from it.
  const entityLevel = buildEntityLevel(tree, features);
  const containerLevel = buildContainerLevel(tree);
  const fieldLevel = buildFieldLevel(tree, entityLevel);

  return {
    ...features,
    target: { link, name: title, title, applicationTarget: link, pluginPath },
    plugin: { ...tree.package, link },
    dbLevelConfigJSON: buildModelLevel(tree, title),
    bucketLevelConfigJSON: containerLevel,
    collectionLevelConfigJSON: entityLevel,
    viewLevelConfigJSON: buildViewLevel(tree),
    fieldConfiguration: addCompositeKeys(fieldLevel, [...entityLevel, ...containerLevel]),
    modelConfigJSON: buildNewItems({ tree, enDbJson: texts, dbVendor: title }),
    groupInputConfigJSON: getGroupInputData(tree),
    enDbJson: texts,
    validationConfigJSON: deserializeValidation(tree.validation ?? {}),
    centralPaneConfigJSON: buildCentralPane(tree),
    snippetConfigJSON: tree.snippets,
    samplesConfig: tree.validation?.['samplesConfig'] as TargetConfigs['samplesConfig'],
    connectionConfig: tree.reverse_engineering?.['connectionConfig'],
    vodaravoAdapterConfigJSON: tree.vodaravo?.adapter,
    targetConvertAdapterConfigJSON: tree.vodaravo?.convertAdapter,
    ...(tree.adapters && { adapterConfigJSON: sortAdapters(tree.adapters, link) }),
    forwardEngineeringJSON: hasScripts ? { TargetScript: { name: title, ...scriptConfig } } : {},
    forwardEngineeringConfig: scriptConfig,
    reverseEngineeringConfig: tree.reverse_engineering,
    objectBrowserConfig: tree.config?.object_browser?.objectBrowserConfig,
    isReverseEngineeringEnabled: tree.reverse_engineering !== undefined && !isReverseEngineeringOff(features),
    isApiSchemaEnabled: scriptConfig?.['isApiSchema'] === true,
  };
};
