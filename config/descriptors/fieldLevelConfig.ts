import type { JsonSchemaProps } from '../types/jsonSchema/jsonSchemaProps.ts';
import type { CompatibilityTypes } from '../types/plugins/compatibilityType.ts';
import type { DependencyCondition } from './dependencyCondition.ts';
import type { ConfigTab } from './levelConfig.ts';
import type { PropertyDescriptor } from './propertyDescriptor.ts';
import type { TypeDescriptor } from './typeDescriptor.ts';

/** The properties of fields, mostly by their type. */
export interface FieldLevelConfig {
  readonly tabName: string;
  readonly structure: DescriptorsByType;
  readonly tabs?: readonly FieldConfigTab[];
  /** The keys are the types in the type selector, in its order. */
  readonly options: Readonly<Record<string, unknown>>;
  /** The inputs and checks of values, by the keyword of the property or by type. */
  readonly defaults: Readonly<Record<string, ValueEditor>>;
  /** The initial values of a new field, by type. */
  readonly defaultsValue: Readonly<Record<string, Readonly<Record<string, unknown>>>>;
  readonly parentChildMap: ParentChildMap;
  readonly abbreviations: Readonly<Record<string, { readonly abbr: string }>>;
  readonly jsonSchemaProps?: JsonSchemaProps;
  readonly compatibilityTypes?: CompatibilityTypes;
  readonly typeDescriptors?: readonly TypeDescriptor[];
  readonly fieldTypesDescriptions?: Readonly<Record<string, FieldTypeDescription>>;
  /** The reasons why types can't be chosen. */
  readonly disabledTooltips?: Readonly<Record<string, string>>;
}

export type DescriptorsByType = Readonly<Record<string, readonly PropertyDescriptor[]>>;

/** One list for all types, or one for each. */
export interface FieldConfigTab extends Omit<ConfigTab, 'structure' | 'containerLevelKeys'> {
  readonly structure: readonly PropertyDescriptor[] | DescriptorsByType;
}

export interface ValueEditor {
  readonly item?: 'input' | 'select';
  readonly type?: string;
  readonly options?: readonly string[];
  /** The name of one of the target's `validationRegularExpressions`. */
  readonly regexp?: string;
  readonly placeholder?: string;
  readonly errMessage?: string;
  readonly reservedWords?: string;
  readonly maxMinErrMessage?: string;
  readonly multipleOfErrMessage?: string;
  readonly [errMessageOfTarget: `errMessage_${string}`]: string;
}

export interface FieldTypeDescription {
  readonly restrictRelationship?: boolean;
  readonly restrictedRelationshipTypes?: readonly string[];
  readonly isNotSelectable?: boolean;
  /** The type can only be chosen for fields that meet this condition. */
  readonly dependency?: DependencyCondition;
}

/** Which field types can contain others, and which are modes of others. */
export interface ParentChildMap {
  readonly contain: Readonly<Record<string, readonly string[]>>;
  readonly childOf: Readonly<Record<string, string>>;
  readonly parentTo: Readonly<Record<string, readonly string[]>>;
  readonly modeMap: Readonly<Record<string, Readonly<Record<string, string>>>>;
  readonly subtypes: Readonly<Record<string, Readonly<Record<string, FieldSubtype>>>>;
  readonly keyTypes: Readonly<Record<string, unknown>>;
  readonly defaults: Readonly<Record<string, string>>;
  readonly jsonTypes: JsonTypes;
}

export interface FieldSubtype {
  readonly parentType?: string;
  readonly childValueType?: readonly string[];
  readonly childValueMode?: readonly string[];
  readonly childValueSynonym?: readonly string[];
  readonly childReferenceValueType?: readonly string[];
}

/** The types whose values are JSON text. */
export interface JsonTypes {
  readonly jsonRootTypes: readonly string[];
  readonly nameMap: Readonly<Record<string, string>>;
  readonly sources: Readonly<Record<string, unknown>>;
  readonly types: readonly string[];
}
