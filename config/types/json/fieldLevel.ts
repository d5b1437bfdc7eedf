import { inDrafts } from '../../descriptors/conditions.ts';
import type { FieldLevelConfig } from '../../descriptors/fieldLevelConfig.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { jsonValueEditors } from '../../values/valueEditors.ts';
import { baseAbbreviations, baseFieldLevel, baseNewFields, baseParentChildMap, pickTypes } from '../baseFieldLevel.ts';
import { jsonEntityKeywords } from '../jsonSchema/entityKeywords.ts';
import { createConfig } from '../jsonSchema/jsonSchemaProps.ts';
import {
  arrayLimits,
  definitionPath,
  documentLimits,
  meaning,
  naming,
  notes,
  propertyList,
  relationship,
} from '../propertyList.ts';
import { everyFormat, sharedProperties } from '../sharedProperties.ts';
import { jsonTypeDescriptors } from '../typeDescriptors.ts';

const everyNumberLimit = [
  'minimum',
  'exclusiveMinimum',
  'exclusiveMinimum_draft_06',
  'maximum',
  'exclusiveMaximum',
  'exclusiveMaximum_draft_06',
  'multipleOf',
  'unit',
] as const;

const valueProperties = [
  'default',
  'const',
  'enum',
  'dependentRequired',
  'required',
  'dependentSchemas',
  'readOnly',
  'writeOnly',
  'primaryKey',
  'deprecated',
  'dependencies',
  ...relationship,
] as const;

const numberProperties = [
  ...naming,
  'anchor',
  'description',
  ...definitionPath,
  'referenceDescription',
  'childType',
  ...everyNumberLimit,
  ...valueProperties,
] as const;

/** Whole numbers are entered as text and stored as a number, and their sample comes first. */
const integerSample: PropertyDescriptor = {
  fieldName: 'PROPERTIES_PANE___SAMPLE',
  fieldKeyword: 'sample',
  fieldType: 'dynamicField',
  changeAction: 'changeFieldProperty',
  shouldValidate: true,
  number: true,
  dependency: inDrafts('draft-04'),
};

/** A value of any type has the properties of all types. */
const heading = (group: 'STRING' | 'NUMERIC' | 'OBJECT' | 'ARRAY' | 'COMMON'): PropertyDescriptor => ({
  fieldName: `PROPERTIES_PANE___${group}_PROPS_TITLE`,
  fieldType: 'empty',
});

const structure = {
  string: sharedProperties.string,
  number: propertyList(...numberProperties, 'fakerFunction', 'sample', 'examples', ...notes),
  integer: propertyList(...numberProperties, integerSample, 'fakerFunction', 'examples', ...notes),
  array: sharedProperties.array,
  boolean: sharedProperties.boolean,
  null: sharedProperties.null,
  object: propertyList(
    ...naming, 'anchor', 'childType', ...definitionPath, ...meaning, 'dependentRequired', 'required',
    'dependentSchemas', 'minProperties', 'maxProperties', 'readOnly', 'writeOnly', 'deprecated',
    'additionalProperties', 'unevaluatedProperties', 'propertyNames', ...relationship, 'examplesComplex', ...notes,
  ),
  choice: sharedProperties.choice,
  subschema: sharedProperties.subschema,
  conditional: sharedProperties.conditional,
  conditionalItem: sharedProperties.conditionalItem,
  multiple: sharedProperties.multiple,
  reference: sharedProperties.reference,
  definitions: sharedProperties.definitions,
  any: propertyList(
    ...naming, 'anchor', 'description', ...definitionPath, 'referenceDescription', 'type', 'required',
    heading('STRING'),
    ...everyFormat, 'pattern', 'minLength', 'maxLength', 'contentMediaType', 'contentEncoding',
    heading('NUMERIC'), ...everyNumberLimit,
    heading('OBJECT'), ...documentLimits, 'unevaluatedProperties', 'propertyNames',
    heading('ARRAY'), ...arrayLimits, 'unevaluatedItems', 'contains', 'maxContains', 'minContains',
    heading('COMMON'), 'default', 'const', 'enum', 'dependentRequired', 'dependentSchemas', 'readOnly', 'writeOnly', 'primaryKey',
    'deprecated', 'dependencies', ...relationship, 'fakerFunction', 'sample', 'examples', ...notes,
  ),
  multipleDocument: sharedProperties.multipleDocument,
  multipleArray: sharedProperties.multipleArray,
};

const jsonSchemaProps = createConfig({
  collectionProps: jsonEntityKeywords,
  propertiesByType: {
    multiple: structure.multiple,
    string: structure.string,
    integer: structure.integer,
    number: structure.number,
    array: structure.array,
    boolean: structure.boolean,
    null: structure.null,
    object: structure.object,
    subschema: structure.subschema,
    any: structure.any,
  },
});

/**
 * The fields of JSON documents. Numbers and objects belong to the families "numeric" and "document", as in databases.
 */
export const jsonFieldLevel: FieldLevelConfig = {
  ...baseFieldLevel,
  structure,
  options: pickTypes(structure, ['string', 'number', 'integer', 'object', 'array', 'boolean', 'null', 'any']),
  defaults: jsonValueEditors,
  defaultsValue: {
    ...baseNewFields,
    string: { type: 'string', properties: [] },
    number: { type: 'numeric', childType: 'number', properties: [] },
    integer: { type: 'numeric', childType: 'integer', properties: [] },
    object: { type: 'document', childType: 'object', properties: [], additionalProperties: false },
    any: { type: 'any', properties: [] },
  },
  abbreviations: {
    ...baseAbbreviations,
    number: { abbr: '<num>' },
    integer: { abbr: '<int>' },
    object: { abbr: '<obj>' },
    multipleDocument: { abbr: '<obj>' },
    any: { abbr: '<any>' },
  },
  parentChildMap: {
    ...baseParentChildMap,
    contain: {},
    childOf: {
      integer: 'numeric',
      number: 'numeric',
      object: 'document',
      multipleArray: 'array',
      multipleDocument: 'document',
    },
    parentTo: { numeric: ['number', 'integer'], document: ['object', 'multipleDocument'], array: ['multipleArray'] },
    defaults: { numeric: 'number', document: 'object' },
  },
  jsonSchemaProps,
  typeDescriptors: jsonTypeDescriptors,
};
