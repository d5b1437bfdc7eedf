import type { DescriptorsByType } from '../../descriptors/fieldLevelConfig.ts';
import type { InputKind, PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';

/** The keywords that a target's schemas may have, with the kind of value of each. */
export interface JsonSchemaProps {
  /** For the root of the schema, which is the entity. */
  readonly collectionProps: KeywordKinds;
  /** For fields, by type. */
  readonly fieldProps: Readonly<Record<string, KeywordKinds>>;
  /** The same for fields that are items of an array. */
  readonly arrayFieldProps: Readonly<Record<string, KeywordKinds>>;
  readonly fieldsTypes: readonly string[];
}

export type KeywordKinds = Readonly<Record<string, KeywordKind | readonly KeywordKind[]>>;

/** "asFieldType": a value of the field's own type. */
type KeywordKind = 'string' | 'number' | 'boolean' | 'object' | 'array' | 'asFieldType';

/** Creates the keywords of a target: those of its entities, and for each type of field the kinds of its properties. */
export const createConfig = ({ collectionProps, propertiesByType }: KeywordSources): JsonSchemaProps => {
  const types = Object.entries(propertiesByType);
  const fieldProps = Object.fromEntries(types.map(([type, properties]) => [type, keywordsOf(properties)]));
  return {
    collectionProps,
    fieldProps,
    arrayFieldProps: Object.fromEntries(
      Object.entries(fieldProps).map(([type, keywords]) => [type, { ...keywords, arrayItem: 'boolean' }]),
    ),
    fieldsTypes: Object.keys(propertiesByType),
  };
};

export interface KeywordSources {
  readonly collectionProps: KeywordKinds;
  /** The keys are the types that a schema may have. */
  readonly propertiesByType: DescriptorsByType;
}

/** Keywords for which a schema allows more than the properties pane: a schema instead of a check box. */
const kindsInSchemas: KeywordKinds = {
  required: ['boolean', 'array'],
  additionalProperties: ['boolean', 'object'],
  additionalItems: ['boolean', 'object'],
  unevaluatedProperties: ['boolean', 'object'],
  unevaluatedItems: ['boolean', 'object'],
  contains: 'object',
  dependentSchemas: 'object',
  examples: 'array',
};

const keywordsOf = (properties: readonly PropertyDescriptor[]): KeywordKinds => {
  const keywords: Record<string, KeywordKind | readonly KeywordKind[]> = {};
  for (const property of properties) {
    const keyword = property.fieldKeyword;
    // If a keyword has several variants, the first is that of the oldest draft. Later drafts have their own checks.
    if (keyword !== undefined) keywords[keyword] ??= kindsInSchemas[keyword] ?? getValueKind(property);
  }
  return keywords;
};

/** The kind of value that is stored for a property. */
const getValueKind = ({ valueType, fieldType, number, multi }: PropertyDescriptor): KeywordKind => {
  if (valueType === 'bool') return 'boolean';
  if (valueType === 'integer') return 'number';
  if (valueType) return valueType;
  if (multi) return 'array';
  return number ? 'number' : (kindsByInput[fieldType] ?? 'string');
};

const kindsByInput: Partial<Record<InputKind, KeywordKind>> = {
  checkbox: 'boolean',
  numeric: 'number',
  block: 'object',
  shardingBlock: 'object',
  group: 'array',
  fieldList: 'array',
  multiselect: 'array',
  multipleCheckboxSelect: 'array',
  multipleText: 'array',
  tagInput: 'array',
  bucketTagInput: 'array',
  dynamic: 'array',
};
