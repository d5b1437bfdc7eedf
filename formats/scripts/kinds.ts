import { type RegistryKeyword, registryTypes } from '../../config/connections/cloudConnections.ts';
import { memoize } from '../../common/memoize.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { AdditionalOption, ScriptFormat, ScriptKind, ScriptLevel } from '../../config/registry/scriptKind.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import { omit, ownValue } from '../../model/objects.ts';
import { isFEScriptCommentsSupported } from '../writing/deactivated.ts';
import { applyDropStatements, scriptKinds, type OwnScriptKind } from './kindTable.ts';
import { findWriter } from './writers.ts';

/** A kind of script in one of its formats. */
export interface KindChoice {
  readonly target: TargetConfigs;
  /** "JSON Schema", "MongoDB Script", … */
  readonly kindKey: string;
  /** A format's keyword or name, or one of its extensions, in any case. When left out, the first. */
  readonly format?: string | undefined;
}

/** All kinds of scripts for models of the target: those of its plugin first, then the application's. */
export const listKinds = (target: TargetConfigs): readonly string[] => {
  const keys = new Set([...Object.keys(target.forwardEngineeringJSON ?? {}), ...Object.keys(scriptKinds)]);

  return [...keys].filter((key) => findWriter(key) && isOffered(target, key));
};

/** The kinds of scripts for the target's own database, which are shown in panels. */
export const listTargetKinds = (target: TargetConfigs): readonly string[] =>
  listKinds(target).filter((key) => key === 'TargetScript' || findOwn(key)?.isForDatabase);

const findOwn = (key: string): OwnScriptKind | undefined => ownValue(scriptKinds, key);

const isOffered = (target: TargetConfigs, key: string): boolean => {
  const { target: onlyTarget = target.target.link, feature } = findOwn(key) ?? {};
  const isOn = feature === undefined || checkFeature(target, `enableForwardEngineering.${feature}`);
  return isOn && onlyTarget === target.target.link;
};

/** Returns the plugin's description of the kind, or else the application's. */
export const getKind = ({ target, kindKey }: KindChoice): ScriptKind => {
  const kind = ownValue(target.forwardEngineeringJSON ?? {}, kindKey) ?? findOwn(kindKey);
  if (!kind) throw new Error(`The target "${target.target.link}" has no scripts of the kind "${kindKey}"`);

  if (kindKey === 'dbt') return { ...kind, options: listDialects(target) };

  // A plugin has these settings once, for its own scripts and for the DDL.
  const { ddlType, scriptGenerationOptions } = (target.forwardEngineeringConfig ?? {}) as Partial<ScriptKind>;
  if (kindKey !== 'DdlScript') return kind.options?.some(({ type }) => type === 'ddl') ? withDropOption(kind) : kind;
  return { scriptGenerationOptions, ...withDropOption(kind), ...(ddlType && { ddlType }) };
};

/** The dialects of the target's scripts, which other files that speak to its database can have, too. */
const listDialects = ({ forwardEngineeringJSON }: TargetConfigs): readonly ScriptFormat[] =>
  (forwardEngineeringJSON?.['TargetScript']?.options ?? [])
    .filter(({ type }) => type === 'ddl')
    .map((format) => omit(format, ['type']));

/**
 * The kind with the options that decide what its scripts contain. Whoever wants no comments from a plugin's target wants
 * none in its schemas either, which have no options of their own.
 */
export const getKindOfContent = (choice: KindChoice): ScriptKind => {
  const kind = getKind(choice);
  if (kind.scriptGenerationOptions?.length) return kind;
  const { scriptGenerationOptions = [] } = getKind({ ...choice, kindKey: 'DdlScript' });
  return { ...kind, scriptGenerationOptions: scriptGenerationOptions.filter(({ keyword }) => keyword === 'comments') };
};

/** A plugin may have its own option for this. */
const withDropOption = memoize((kind: ScriptKind): ScriptKind => {
  const { additionalOptions = [] } = kind;
  return additionalOptions.some((option) => option.isDropInStatements)
    ? kind
    : { ...kind, additionalOptions: [...additionalOptions, applyDropStatements] };
});

export const findFormat = (choice: KindChoice): ScriptFormat | undefined => {
  const { options = [] } = getKind(choice);
  if (!choice.format) return options[0];

  const isAsked = (name: string | undefined): boolean => name?.toLowerCase() === choice.format?.toLowerCase();
  return (
    options.find(({ keyword, name }) => isAsked(keyword) || isAsked(name)) ??
    options.find(({ fileExtensions }) => fileExtensions?.some(({ value }) => isAsked(value)))
  );
};

/** The key of the format's writer. A plugin may leave a format to the application. */
export const getWriterKey = (choice: KindChoice): string => {
  const format = findFormat(choice);
  if (format?.type === 'ddl') return 'DdlScript';

  return format?.isNativeTarget ? format.keyword : choice.kindKey;
};

/** Whether a plugin writes some of the target's scripts. */
export const hasPluginCode = (target: TargetConfigs): boolean => {
  const choice = { target, kindKey: 'TargetScript' };
  if (!listKinds(target).includes(choice.kindKey)) return false;

  const formats = getKind(choice).options?.map(({ keyword }) => keyword) ?? [undefined];
  return formats.some((format) => getWriterKey({ ...choice, format }) === choice.kindKey);
};

export const getFileInfo = (choice: KindChoice): { readonly extension: string; readonly filterName: string } => {
  const { extension = '', filterName = '' } = getKind(choice);
  const extensions = findFormat(choice)?.fileExtensions;
  const own = extensions?.find(({ value }) => value === choice.format?.toLowerCase()) ?? extensions?.[0];

  return own ? { extension: own.value, filterName: own.label } : { extension, filterName };
};

/** The levels, beginning with the model. */
export const getLevels = ({ feLevelSelector }: ScriptKind): readonly ScriptLevel[] =>
  feLevelSelector ? (['model', 'container', 'entity'] as const).filter((level) => feLevelSelector[level]) : ['entity'];

/** The options that have an effect on scripts of the model. */
export const getAdditionalOptions = (
  kind: ScriptKind,
  level: ScriptLevel,
  { compMode = false, diagramViews = [] }: Pick<Model, 'compMode' | 'diagramViews'>,
): readonly AdditionalOption[] =>
  (kind.additionalOptions ?? [])
    .filter((option) => option.level?.[level] !== false && (compMode || !option.isDropInStatements))
    .flatMap((option) =>
      option.isForEachView
        ? diagramViews.map(({ id, name }) => ({ ...option, id: option.id + id, name: `${option.name} “${name}”` }))
        : option,
    );

/** Whether deactivated items become comments. Otherwise they are left out. */
export const commentsDeactivated = (choice: KindChoice, model: Model): boolean => {
  const writerKey = getWriterKey(choice);
  const { commentsDeactivated: isStated } = getKind(choice);
  if (writerKey !== 'TargetScript') return writerKey === 'DdlScript' || isStated === true;

  return isStated ?? isFEScriptCommentsSupported(choice.target, model.dbVersion, findFormat(choice)?.keyword);
};

export const isSchemaKind = ({ kindKey }: KindChoice): boolean => findOwn(kindKey)?.feature === 'jsonSchema';

export const isDocumentKind = ({ kindKey }: KindChoice): boolean => findOwn(kindKey)?.feature === 'jsonDocument';

/** Any other script of a delta model would create the comparison itself in a database. */
export const canShowDelta = (choice: KindChoice): boolean =>
  isSchemaKind(choice) || isDocumentKind(choice) || ['DdlScript', 'TargetScript'].includes(getWriterKey(choice));

/** Whether the script contains sample documents with these options. */
export const hasSamples = (choice: KindChoice, additionalOptions: Readonly<Record<string, unknown>> = {}): boolean =>
  isDocumentKind(choice) || additionalOptions['includeSamples'] === true;

/** The formats that a person can choose. */
export const listFormats = ({ options = [] }: ScriptKind): readonly ScriptFormat[] =>
  options.filter(({ cliOnly }) => !cliOnly);

/** Whether the scripts can be applied to a server. */
export const canApply = (choice: KindChoice): boolean =>
  getKind(choice).applyScriptToInstance === true && findFormat(choice)?.applyScriptToInstance !== false;

/** The schema registry, if the scripts are requests to one. */
export const findRegistryOfScript = (choice: KindChoice): RegistryKeyword | undefined =>
  [findFormat(choice)?.keyword, choice.kindKey].find((key): key is RegistryKeyword =>
    Object.hasOwn(registryTypes, key ?? ''),
  );
