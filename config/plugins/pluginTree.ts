import { type ParseError, parse, printParseErrorCode } from 'jsonc-parser';
import type { TextFile } from '../../common/channels/plugins.ts';
import type { NewItemKind } from '../../model/itemKinds.ts';
import type { FieldLevelConfig } from '../descriptors/fieldLevelConfig.ts';
import type { ContainerLevelKey } from '../descriptors/levelConfig.ts';
import type { InputKind, PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import type { FeaturesConfig, Snippet } from '../target.ts';
import type { JsonSchemaProps } from '../types/jsonSchema/jsonSchemaProps.ts';
import type { CompatibilityType } from '../types/plugins/compatibilityType.ts';
import type { ModelAdapter } from './modelAdapters.ts';

/** A plugin's folder as one record, with a key for each folder and each JSON file, without its extension. */
export interface PluginConfigTree {
  readonly package: PackageFile;
  readonly properties_pane?: {
    readonly model_level?: { readonly modelLevelConfig?: LevelFile<PluginTab> };
    readonly container_level?: { readonly containerLevelConfig?: LevelFile<PluginTab> };
    readonly entity_level?: { readonly entityLevelConfig?: LevelFile<PluginTab> };
    readonly view_level?: { readonly viewLevelConfig?: LevelFile<PluginTab> };
    readonly field_level?: { readonly fieldLevelConfig?: LevelFile<PluginFieldLevel> };
    readonly defaultData?: Readonly<Partial<Record<DefaultsSection | NewItemKind, Values>>>;
  };
  readonly types?: Readonly<Record<string, PluginFieldType>>;
  readonly central_pane?: Readonly<Record<string, unknown>>;
  readonly snippets?: Readonly<Record<string, Snippet>>;
  /** Texts by key, in one or several files. */
  readonly localization?: Readonly<Record<string, Values | undefined>>;
  readonly validation?: Readonly<Record<string, unknown>>;
  /** Conversions by version of the plugin. */
  readonly adapters?: Readonly<Record<string, ModelAdapter>>;
  readonly jsonSchemaProperties?: Partial<JsonSchemaProps>;
  /** Conversions for models that are derived from a polyglot one, and for those of another target. */
  readonly vodaravo?: { readonly adapter?: ModelAdapter; readonly convertAdapter?: ModelAdapter };
  /** `connectionConfig` has the tabs of the connection form. */
  readonly reverse_engineering?: Values;
  readonly forward_engineering?: { readonly config?: Values };
  readonly config?: { readonly object_browser?: { readonly objectBrowserConfig?: Values } };
}

export type Values = Readonly<Record<string, unknown>>;
export type DefaultsSection = 'model' | 'container' | 'collection' | 'view' | 'field';

export interface PackageFile {
  readonly name: string;
  readonly version?: string;
  readonly disabled?: boolean;
  readonly engines?: { readonly quorvelan?: string };
  readonly contributes?: { readonly target?: Values; readonly features?: FeaturesConfig };
  readonly [key: string]: unknown;
}

/** The content of a level's file: one tab, or several. */
type LevelFile<Tab> = Tab | readonly Tab[];

/** A file has the name of a tab as `lowerTab` or `tab`. `getPluginTabs` returns it as `tabName`. */
export interface TabNames {
  readonly lowerTab?: string;
  readonly tab?: string;
  readonly tabName?: string;
}

export interface PluginTab extends TabNames {
  readonly structure?: readonly PluginDescriptor[];
  readonly containerLevelKeys?: readonly PluginContainerKey[];
  readonly [key: string]: unknown;
}

/** A descriptor in a plugin's file: three of its keys have other names. */
export interface PluginDescriptor extends Omit<PropertyDescriptor, 'fieldType' | 'structure'> {
  readonly propertyName?: string;
  readonly propertyKeyword?: string;
  readonly propertyType?: InputKind;
  readonly fieldType?: InputKind;
  readonly structure?: readonly PluginDescriptor[];
}

export interface PluginContainerKey extends Omit<ContainerLevelKey, 'fieldName' | 'fieldKeyword' | 'fieldType'> {
  readonly propertyName: string;
  readonly propertyKeyword: string;
  readonly propertyType: InputKind;
}

export interface PluginFieldLevel
  extends TabNames, Pick<FieldLevelConfig, 'fieldTypesDescriptions' | 'disabledTooltips'> {
  /** Lists by type, or one for all types. Keys that begin with "___" separate groups of types in the type selector. */
  readonly structure?: readonly PluginDescriptor[] | Readonly<Record<string, readonly PluginDescriptor[] | string>>;
  readonly customTab?: boolean;
}

export interface PluginFieldType {
  readonly name: string;
  /** The type that this one is derived from. */
  readonly parentType?: string;
  readonly defaultValues: Values & { readonly childValueType?: string | readonly string[] };
  readonly mode?: readonly { readonly name: string; readonly parentType?: string }[];
  readonly subtypes?: Readonly<Record<string, PluginSubtype>>;
  readonly subTypes?: readonly { readonly name: string; readonly snippet?: string }[];
  readonly keyTypes?: unknown;
  readonly default?: boolean;
  readonly jsonType?:
    | boolean
    | {
        readonly order?: number;
        readonly name?: string;
        readonly jsonRoot?: boolean;
        readonly source?: unknown;
      };
  readonly descriptor?: Values | readonly Values[];
  /** The type changes that a comparison accepts. */
  readonly compatibilityType?: CompatibilityType;
  readonly dtdAbbreviation?: string;
  readonly sample?: unknown;
  readonly useSample?: boolean;
}

export interface PluginSubtype {
  readonly parentType?: string;
  readonly childValueType?: string | readonly string[];
  readonly childValueMode?: string | readonly string[];
  readonly childValueSynonym?: string | readonly string[];
  readonly childReferenceValueType?: string | readonly string[];
}

/**
 * Whether a file belongs to a plugin's configuration. All other files can be left out, and folders without such files
 * don't have to be read.
 */
export const isPluginFile = (path: string): boolean => {
  const names = path.split('/');
  const [pane, level = '', file] = names;
  if (names.some((name) => skippedNames.has(name)) || !path.endsWith('.json')) return false;
  const levelFile = pane === 'properties_pane' ? levelFiles[level] : undefined;
  return levelFile === undefined || file === levelFile;
};

/** Whether the file may be one of these under a wrong name, which its author should be told. */
export const isInLevelFolder = (path: string): boolean =>
  /^properties_pane\/[^/]+\/[^/]+\.json$/.test(path) && Object.hasOwn(levelFiles, path.split('/')[1] ?? '');

/** Whether the file is the code that reads servers or files. Only its name is needed: a configuration may lead to it. */
const isReadingCode = (path: string): boolean => /^reverse_engineering\/(?:.+\/)?api\.js$/.test(path);

/** The file as `readPluginTree` and `checkPluginTree` need it, or nothing. Its text is only read if they use it. */
export const listReadFile = (path: string, readText: () => string): readonly TextFile[] => {
  if (isReadingCode(path)) return [{ path, text: '' }];
  return isPluginFile(path) || isInLevelFolder(path) ? [{ path, text: readText() }] : [];
};

export const skippedNames = new Set(['node_modules', '.git', '.vscode']);

export const levelFiles: Readonly<Record<string, string>> = {
  model_level: 'modelLevelConfig.json',
  container_level: 'containerLevelConfig.json',
  entity_level: 'entityLevelConfig.json',
  view_level: 'viewLevelConfig.json',
  field_level: 'fieldLevelConfig.json',
};

/** Combines the files of a plugin's folder. Throws if a file isn't JSON, with its name. */
export const readPluginTree = (files: readonly TextFile[]): PluginConfigTree => {
  const root: Folder = new Map();
  for (const { path, text } of files.filter((file) => isPluginFile(file.path))) {
    const names = path.slice(0, -'.json'.length).split('/');
    const name = names.pop() ?? '';
    const value = parseLeniently(text.replace(/^\uFEFF/, ''), path);
    if (value !== undefined) folderAt(root, names).set(name, value);
  }
  // `checkPluginTree` checks the shape.
  return toRecord(root) as unknown as PluginConfigTree;
};

type Folder = Map<string, unknown>;

const folderAt = (root: Folder, names: readonly string[]): Folder => {
  let folder = root;
  for (const name of names) {
    const present = folder.get(name);
    const next: Folder = present instanceof Map ? present : new Map();
    folder.set(name, next);
    folder = next;
  }
  return folder;
};

const toRecord = (folder: Folder): Values =>
  Object.fromEntries([...folder].map(([name, value]) => [name, value instanceof Map ? toRecord(value) : value]));

/** Parses JSON with comments and trailing commas, or an empty file, since people write these files. */
const parseLeniently = (text: string, path: string): unknown => {
  const errors: ParseError[] = [];
  const value: unknown = parse(text, errors, { allowTrailingComma: true, allowEmptyContent: true });
  const [error] = errors;
  if (!error) return value;

  const lines = text.slice(0, error.offset).split('\n');
  const place = `line ${lines.length}, column ${(lines.at(-1)?.length ?? 0) + 1}`;
  // Splits the name of the error into words, such as "PropertyNameExpected".
  const fault = printParseErrorCode(error.error).replace(/(?<!^)[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);
  throw new Error(`${fault} at ${place}\nFile: ${path}`);
};
