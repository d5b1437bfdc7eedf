/*
 * Reports keys in a plugin's script settings that the tables below don't list. `checkScriptKeys`
 * first compares the top level with `keysOfKind`, then looks up each name of `keysOfParts` in the
 * same settings and compares the parts found there with that name's table. Only the keys of these
 * tables count, since their values aren't read.
 */
import type { AdditionalOption, GenerationOption, ScriptFormat, ScriptKind } from '../registry/scriptKind.ts';
import { type Fault, findMistyped, type KeysOf, listParts } from './findFaults.ts';
import { getFirstRow } from '../../model/objects.ts';

/** Finds misspelt keys in the settings of a plugin's scripts. */
export const checkScriptKeys = (config: unknown): readonly Fault[] => [
  ...findMistyped(config, Object.keys(keysOfKind), []),
  ...Object.entries(keysOfParts).flatMap(([name, keys]) =>
    listParts(getFirstRow(config)[name], [name]).flatMap(({ value, at }) => findMistyped(value, Object.keys(keys), at)),
  ),
];

/**
 * `isApiSchema` is added to the type because `ScriptKind` doesn't declare it; without the entry, a
 * plugin that sets it would get a fault.
 */
const keysOfKind: KeysOf<ScriptKind & { readonly isApiSchema: boolean }> = {
  name: true,
  extension: true,
  filterName: true,
  mode: true,
  feLevelSelector: true,
  separateBucket: true,
  views: true,
  options: true,
  additionalOptions: true,
  hasUpdateScript: true,
  commentsDeactivated: true,
  generateSamplesInBulk: true,
  numberOfDocumentsOptions: true,
  scriptGenerationOptions: true,
  ddlType: true,
  applyScriptToInstance: true,
  validation: true,
  splitView: true,
  resolvedDefinitions: true,
  skipJSONDataGeneration: true,
  isApiSchema: true,
};

const keysOfFormat: KeysOf<ScriptFormat> = {
  keyword: true,
  name: true,
  mode: true,
  fileExtensions: true,
  type: true,
  ddlType: true,
  isNativeTarget: true,
  cliOnly: true,
  applyScriptToInstance: true,
  confluentSchemaType: true,
  azureSchemaType: true,
  pulsarSchemaType: true,
  targetScriptRegexp: true,
  defaultTargetScriptRegexp: true,
};

/**
 * `isForEachView` is left out since only the application's own options may have it.
 */
const keysOfOption: KeysOf<Omit<AdditionalOption, 'isForEachView'>> = {
  id: true,
  name: true,
  value: true,
  level: true,
  isDropInStatements: true,
};

const keysOfGeneration: KeysOf<GenerationOption> = { keyword: true, label: true, values: true, properties: true };

/**
 * `satisfies` ties the outer names to `ScriptKind` but accepts any object as a table, so a wrong
 * key inside the first three compiles.
 */
const keysOfParts = {
  feLevelSelector: { model: true, container: true, entity: true },
  numberOfDocumentsOptions: { value: true, minValue: true, maxValue: true },
  splitView: { swaggerUIView: true, openedByDefault: true, byAdditionalOptions: true },
  options: keysOfFormat,
  additionalOptions: keysOfOption,
  scriptGenerationOptions: keysOfGeneration,
} satisfies Partial<Record<keyof ScriptKind, object>>;
