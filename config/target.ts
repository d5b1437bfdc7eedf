import type { ErdConfig } from './defaults/diagramConstants.ts';
import type { NewItems } from './defaults/newItems.ts';
import type { DependencyCondition } from './descriptors/dependencyCondition.ts';
import type { FieldLevelConfig } from './descriptors/fieldLevelConfig.ts';
import type { LevelConfig } from './descriptors/levelConfig.ts';
import type { PropertyDescriptor } from './descriptors/propertyDescriptor.ts';
import type { ModelAdapter, ModelAdapters } from './plugins/modelAdapters.ts';
import type { ScriptKind } from './registry/scriptKind.ts';
import type { TargetTexts } from './texts/getText.ts';

/**
 * Everything that the application knows about a target (a database, a message format, an API description), in a record
 * that never changes. Functions that depend on the target have it as a parameter, and cache what they derive from it.
 */
export interface TargetConfigs {
  readonly target: TargetEntry;
  /** The package that the target was installed from. Nothing for built-in targets. */
  readonly plugin?: PluginPackage;

  readonly dbLevelConfigJSON: LevelConfig;
  readonly bucketLevelConfigJSON: LevelConfig;
  readonly collectionLevelConfigJSON: LevelConfig;
  readonly viewLevelConfigJSON: LevelConfig;
  readonly fieldConfiguration: FieldLevelConfig;

  /** The initial values of new items, by kind. */
  readonly modelConfigJSON: NewItems;
  /** The first rows of a new item's groups and blocks, by level. */
  readonly groupInputConfigJSON?: Readonly<Record<string, unknown>>;
  readonly featuresConfigJSON: FeaturesConfig;
  /** The target's own texts, by the keys of the string table. */
  readonly enDbJson: TargetTexts;
  readonly validationConfigJSON: ValidationConfig;
  readonly samplesConfig?: readonly SampleRule[];
  readonly centralPaneConfigJSON: CentralPaneConfig;

  readonly snippetConfigJSON?: Readonly<Record<string, Snippet>>;
  readonly modalConfigJSON?: Readonly<Record<string, ModalForm>>;
  readonly connectionConfig?: unknown;

  /** The kinds of script that a plugin adds to the application's own, or replaces, by key. */
  readonly forwardEngineeringJSON?: Readonly<Record<string, ScriptKind>>;
  readonly forwardEngineeringConfig?: Readonly<Record<string, unknown>>;
  readonly reverseEngineeringConfig?: Readonly<Record<string, unknown>>;
  readonly objectBrowserConfig?: Readonly<Record<string, unknown>>;
  readonly isReverseEngineeringEnabled?: boolean;
  readonly isApiSchemaEnabled?: boolean;

  /** Conversions for models of a plugin's older versions. */
  readonly adapterConfigJSON?: ModelAdapters;
  readonly vodaravoAdapterConfigJSON?: ModelAdapter;
  readonly targetConvertAdapterConfigJSON?: ModelAdapter;
}

interface TargetEntry {
  /** The target's key, which models store as their `appTarget`: "MONGODB". */
  readonly link: string;
  readonly name: string;
  readonly title?: string;
  readonly applicationTarget?: string;
  readonly pluginPath?: string;
}

interface PluginPackage {
  readonly link: string;
  readonly name: string;
  readonly version?: string;
  readonly [key: string]: unknown;
}

/** Features of the target, nested by subject. `features/` has functions to check them. */
export type FeaturesConfig = { readonly [name: string]: FeatureValue };

export type FeatureValue = boolean | string | number | null | readonly string[] | ConditionalFeature | FeaturesConfig;

/** For a field, the first entry whose condition holds has the value. */
export interface ConditionalFeature {
  readonly dependencies: readonly { readonly dependency: DependencyCondition; readonly value: boolean }[];
  readonly defaultValue: boolean;
}

/** Rules for names and values, and reserved names. */
export interface ValidationConfig {
  /**
   * Rules for names: "containerName", "collectionName", "name" for fields, "relationshipName", and "code" for all
   * technical names. For other values, the key is the keyword of the property.
   */
  readonly validationRegularExpressions?: Readonly<Record<string, RegExp | string>>;
  readonly reservedWords?:
    | readonly string[]
    | Readonly<Partial<Record<'container' | 'entity' | 'attribute', readonly string[]>>>;
}

/** A limit may be a value, or the name of a property of the field: `{ "property": "length" }`. */
interface SampleRule {
  /** The fields that the rule applies to. The first rule whose condition holds counts. */
  readonly dependency: DependencyCondition;
  /** "number", "boolean", "array" or "object". */
  readonly validateAs?: string;
  readonly pattern?: string;
  readonly minLength?: unknown;
  readonly maxLength?: unknown;
  readonly minimum?: unknown;
  readonly maximum?: unknown;
}

/** How the target's models look in diagrams, and which sample data they give. */
export interface CentralPaneConfig {
  readonly collectionLevel: {
    readonly defaultSamples: Readonly<Record<string, SampleSettings>>;
    readonly dtdAbbreviation: Readonly<Record<string, string>>;
    /** For each type, other types that relationships may join it with. */
    readonly relationships?: { readonly types?: Readonly<Record<string, readonly string[]>> };
    readonly styleConfig?: unknown;
  };
  readonly dbLevel: {
    readonly erdConfig: ErdConfig;
    /** Short names of modes and subtypes. */
    readonly abbreviations: Readonly<Record<string, string>>;
    readonly tabsConfig?: { readonly diagramViewLevel: readonly BottomTab[] };
  };
  readonly generalCentralPaneConfig?: { readonly entityIcon?: EntityIcon | readonly EntityIcon[] };
}

/** A page that diagram views offer. */
export interface BottomTab {
  /** The key of a text, or the text. */
  readonly name: string;
  /** The name of the page. */
  readonly tabKeyword: string;
  readonly link: string;
  readonly visible: boolean;
  readonly disabled: boolean;
}

/** An icon on the boxes of entities, which shows their kind. */
export interface EntityIcon {
  /** The address of an image, which mostly contains the image: "data:image/svg+xml,…". */
  readonly icon: string;
  readonly tooltip?: string;
  readonly dependency?: DependencyCondition;
}

export interface SampleSettings {
  readonly sample?: unknown;
  readonly useSample?: boolean;
  readonly fakerFunction?: string;
  readonly format?: Readonly<Record<string, unknown>>;
  readonly mode?: Readonly<Record<string, unknown>>;
}

/** A group of fields that are added together, by name or with a field's subtype. */
export interface Snippet {
  readonly name?: string;
  /** The type that a field of the subtype gets to contain them: "document" or "array". */
  readonly parentType?: string;
  readonly properties?: readonly SnippetField[];
}

export interface SnippetField {
  readonly name: string;
  readonly type?: string;
  readonly childType?: string;
  readonly subtype?: string;
  readonly properties?: readonly SnippetField[];
  /** The field is left out of entities for which this doesn't hold. */
  readonly dependency?: DependencyCondition;
  readonly [key: string]: unknown;
}

/** A form in a window of its own. */
export interface ModalForm {
  readonly modalName: string;
  readonly structure: readonly PropertyDescriptor[];
}
