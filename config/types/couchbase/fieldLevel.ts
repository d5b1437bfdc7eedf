import type { FieldLevelConfig } from '../../descriptors/fieldLevelConfig.ts';
import {
  baseAbbreviations,
  baseFieldLevel,
  baseNewFields,
  baseParentChildMap,
  pickTypes,
} from '../baseFieldLevel.ts';
import { couchbaseEntityKeywords } from '../jsonSchema/entityKeywords.ts';
import { createConfig } from '../jsonSchema/jsonSchemaProps.ts';
import {
  definitionPath,
  documentLimits,
  meaning,
  naming,
  notes,
  numberLimits,
  propertyList,
  relationship,
  stringLimits,
} from '../propertyList.ts';
import { sharedProperties } from '../sharedProperties.ts';
import { oneNumberTypeDescriptors } from '../typeDescriptors.ts';
import { couchbaseField } from './couchbaseField.ts';

const ownNaming = [
  couchbaseField.name,
  'code',
  'displayName',
  'isActivated',
  'sampleName',
  'schemaId',
] as const;

const use = [couchbaseField.dependencies, couchbaseField.required, couchbaseField.primaryKey] as const;

const ownRelationship = [
  couchbaseField.foreignCollection,
  couchbaseField.foreignField,
  couchbaseField.relationshipType,
  couchbaseField.relationshipName,
  couchbaseField.cardinality,
] as const;

const structure = {
  string: propertyList(
    ...ownNaming, couchbaseField.type, 'description', 'referenceDescription', ...definitionPath, ...use,
    couchbaseField.primaryKeyStructure, ...ownRelationship, 'default', ...stringLimits, 'fakerFunction', 'sample',
    ...notes,
  ),
  number: propertyList(
    ...ownNaming, couchbaseField.childType, ...definitionPath, 'description', 'referenceDescription', ...use,
    ...ownRelationship, 'default', 'unit', ...numberLimits, 'enum', 'fakerFunction', 'sample', ...notes,
  ),
  object: propertyList(
    ...naming, couchbaseField.childType, ...definitionPath, ...meaning, 'required', ...relationship,
    ...documentLimits, ...notes,
  ),
  array: sharedProperties.array,
  boolean: propertyList(
    ...ownNaming, couchbaseField.type, ...definitionPath, 'description', 'referenceDescription', ...use,
    ...ownRelationship, 'default', 'sample', ...notes,
  ),
  null: sharedProperties.null,
  subschema: sharedProperties.subschema,
  choice: sharedProperties.choice,
  multiple: propertyList(
    'name', 'code', 'displayName', 'isActivated', 'schemaId', 'multipleType', 'dynamic', ...definitionPath,
    ...meaning, 'required', ...relationship, ...notes,
  ),
  reference: sharedProperties.reference,
  definitions: sharedProperties.definitions,
};

const jsonSchemaProps = createConfig({
  collectionProps: couchbaseEntityKeywords,
  propertiesByType: {
    multiple: structure.multiple,
    string: structure.string,
    number: structure.number,
    array: structure.array,
    boolean: structure.boolean,
    null: structure.null,
    object: structure.object,
    subschema: structure.subschema,
  },
});

/** The fields of Couchbase documents. */
export const couchbaseFieldLevel: FieldLevelConfig = {
  ...baseFieldLevel,
  structure,
  options: pickTypes(structure, ['string', 'number', 'object', 'array', 'boolean', 'null']),
  defaultsValue: {
    ...baseNewFields,
    number: { type: 'numeric', childType: 'number' },
    object: { type: 'document', childType: 'object', properties: [], additionalProperties: false },
  },
  abbreviations: { ...baseAbbreviations, number: { abbr: '<num>' }, object: { abbr: '<obj>' } },
  parentChildMap: {
    ...baseParentChildMap,
    childOf: { number: 'numeric', object: 'document' },
    parentTo: { numeric: ['number'], document: ['object'] },
    defaults: { numeric: 'number', document: 'object' },
  },
  jsonSchemaProps,
  typeDescriptors: oneNumberTypeDescriptors,
};
