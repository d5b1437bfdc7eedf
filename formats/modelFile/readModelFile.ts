import coerce from 'semver/functions/coerce.js';
import gt from 'semver/functions/gt.js';
import { checkFeature } from '../../config/features/features.ts';
import { getConfigsByTarget, type TargetRegistry } from '../../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { DecorativeSymbolRecord } from '../../model/decorativeSymbol.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, omit } from '../../model/objects.ts';
import { updateModel } from '../../modelling/adapters/versionAdapters.ts';
import type { Document } from '../../model/document.ts';
import { repairDocument } from './repairs/repairDocument.ts';
import { findDamage } from './findDamage.ts';
import { adaptModelOnOpen } from './fieldTypes.ts';
import { splitGraphRelationshipData } from './graphConnections.ts';
import { keysBesideModel, persistenceSchemaVersion } from './header.ts';
import { readIdKeys } from './idKeys.ts';
import { splitLayout } from './layoutSettings.ts';
import { detectTypeOfJsonData } from './modelKinds.ts';

/** A whole document, ready to be shown, or a sentence that says why there is none. */
export type ModelReading =
  | { readonly kind: 'document'; readonly document: Document }
  | { readonly kind: 'problem'; readonly message: string }
  /** Another plugin, or a newer one, would help. */
  | { readonly kind: 'missingPlugin'; readonly message: string; readonly target: string }
  | { readonly kind: 'oldPlugin'; readonly message: string; readonly pluginName: string };

/** @param onFailure hears of what a plugin's rules for older models failed at; the model opens without them */
export const readModelFile = (
  text: string,
  targets: TargetRegistry,
  onFailure?: (error: unknown) => void,
): ModelReading => {
  if (text.trim() === '') return problem(getText(undefined, 'MODAL_WINDOW___MODEL_FILE_IS_EMPTY'));

  const parsed = parseFile(text);
  if ('parseError' in parsed) {
    return problem(getText(undefined, 'MODAL_WINDOW___MODEL_FILE_IS_BROKEN', { reason: parsed.parseError }));
  }
  const { parsedData: file } = parsed;
  if (!isRecord(file) || detectTypeOfJsonData(file) !== 'quorvelanSchema') {
    return problem(getText(undefined, 'MODAL_WINDOW___ERROR_MODEL_IS_NOT_COMPATIBLE'));
  }
  const target = getConfigsByTarget(targets, String(file['appTarget']));
  if (!target) {
    const targetName = String(file['dbVendor'] || file['appTarget']);
    const message = getText(undefined, 'MODAL_WINDOW___ERROR_PLUGIN_IS_NOT_INSTALLED', { targetName });
    return { kind: 'missingPlugin', message, target: String(file['appTarget']) };
  }
  if (isPluginOlderThanModel(target, file)) {
    const pluginName = target.target.name;
    const message = getText(undefined, 'MODAL_WINDOW___DIFFERENT_VERSION_PLUGIN', { pluginName });
    return { kind: 'oldPlugin', message, pluginName };
  }
  const place = findDamage(file);
  if (place !== undefined) return problem(getText(undefined, 'MODAL_WINDOW___MODEL_FILE_IS_DAMAGED', { place }));

  const { model, layout } = splitLayout(readHeader(file as unknown as Model));
  const adapted = updateModel({ target, model: adaptModelOnOpen(joinAnnotations(model), target), onFailure });
  const split = checkFeature(target, 'relationships.hasData') ? splitGraphRelationshipData(adapted) : adapted;

  return { kind: 'document', document: repairDocument({ model: split, layout }, target) };
};

/** An older plugin doesn't know all that the model holds. Versions that nobody can compare count as the same. */
const isPluginOlderThanModel = (
  { plugin }: TargetConfigs,
  { pluginInformation }: Readonly<Record<string, unknown>>,
): boolean => {
  const needed = coerce(isRecord(pluginInformation) ? String(pluginInformation['pluginVersion']) : undefined);
  const installed = coerce(plugin?.version);
  return needed !== null && installed !== null && gt(needed, installed);
};

const problem = (message: string): ModelReading => ({ kind: 'problem', message });

const parseFile = (text: string): { readonly parsedData: unknown } | { readonly parseError: string } => {
  try {
    // Some editors begin a file with a mark that no JSON may have.
    return { parsedData: JSON.parse(readIdKeys(text.replace(/^\uFEFF/, ''))) };
  } catch (error) {
    return { parseError: error instanceof Error ? error.message : String(error) };
  }
};

const readHeader = ({ databaseName, ...model }: Model & { readonly databaseName?: unknown }): Model => {
  const isOurs = model['persistenceSchemaVersion'] === persistenceSchemaVersion;
  const rest = omit(model, [...keysBesideModel, ...(isOurs ? ['persistenceSchemaVersion'] : [])]);

  // Older files have the name under the other key.
  return rest.modelName === undefined ? { ...rest, modelName: String(databaseName) } : rest;
};

/** Other versions keep some of the annotations in a list of their own. */
const joinAnnotations = ({ extendedDecorativeSymbols: others, ...model }: Model): Model => {
  if (!Array.isArray(others)) return model;
  const { decorativeSymbols = [] } = model;

  return { ...model, decorativeSymbols: [...decorativeSymbols, ...(others as DecorativeSymbolRecord[])] };
};
