import { relationshipTypes } from '../../../model/relationship.ts';
import type { FieldLevelConfig, FieldTypeDescription } from '../../descriptors/fieldLevelConfig.ts';
import { baseFieldLevel, baseFieldTypesDescriptions, baseParentChildMap, pickTypes } from '../baseFieldLevel.ts';
import { mongoDbEntityKeywords } from '../jsonSchema/entityKeywords.ts';
import { createConfig } from '../jsonSchema/jsonSchemaProps.ts';
import {
  arrayLimits,
  definitionPath,
  documentLimits,
  meaning,
  naming,
  notes,
  numberLimits,
  propertyList,
  relationship,
} from '../propertyList.ts';
import { sharedProperties } from '../sharedProperties.ts';
import { mongoDbTypeDescriptors } from '../typeDescriptors.ts';
import { mongoDbField } from './mongoDbField.ts';

const encryption = [mongoDbField.fieldEncryption, mongoDbField.fieldEncryptionOptions] as const;

const looseRelationship = [
  'foreignCollection',
  'foreignField',
  mongoDbField.relationshipType,
  'relationshipName',
  'cardinality',
] as const;

const scriptProperties = propertyList(
  ...naming, ...definitionPath, ...encryption, 'type', ...meaning, 'required', 'primaryKey', 'sample', ...notes,
);

const structure = {
  string: propertyList(
    ...naming, 'anchor', ...definitionPath, 'referenceDescription', ...encryption, 'type', 'description', 'format',
    'pattern', 'minLength', 'maxLength', 'default', 'const', 'enum', 'dependentRequired', 'dependentSchemas',
    'required', 'contentMediaType', 'contentEncoding', 'readOnly', 'writeOnly', 'primaryKey', 'deprecated',
    'dependencies', ...relationship, 'fakerFunction', 'sample', 'examples', ...notes,
  ),
  numeric: propertyList(
    ...naming, ...definitionPath, ...encryption, 'type', 'mode', ...meaning, 'required', 'primaryKey',
    ...relationship, 'default', 'unit', ...numberLimits, 'enum', 'fakerFunction', 'sample', ...notes,
  ),
  array: propertyList(
    ...naming, ...definitionPath, ...encryption, 'type', ...meaning, 'required', 'primaryKey', ...looseRelationship,
    ...arrayLimits, mongoDbField.quantification, ...notes,
  ),
  boolean: propertyList(
    ...naming, ...definitionPath, ...encryption, 'type', ...meaning, 'required', 'primaryKey', ...looseRelationship,
    'default', 'sample', ...notes,
  ),
  null: propertyList(...naming, ...definitionPath, 'type', ...meaning, 'primaryKey', ...looseRelationship, ...notes),
  objectId: propertyList(
    ...naming, ...definitionPath, ...encryption, 'type', ...meaning, 'required', 'primaryKey', ...relationship,
    'default', 'sample', ...notes,
  ),
  document: propertyList(
    ...naming, mongoDbField.fieldEncryption, mongoDbField.documentEncryptionOptions, 'type', ...definitionPath,
    ...meaning, 'required', 'primaryKey', ...relationship, mongoDbField.dbRef, ...documentLimits, ...notes,
  ),
  binary: propertyList(
    ...naming, ...definitionPath, ...encryption, 'type', ...meaning, 'required', 'primaryKey', ...relationship,
    'fakerFunction', 'sample', ...notes,
  ),
  date: propertyList(
    ...naming, ...definitionPath, ...encryption, 'type', ...meaning, 'required', 'primaryKey', ...relationship,
    'default', 'defaultDateNow', 'fakerFunction', 'sample', ...notes,
  ),
  timestamp: sharedProperties.timestamp,
  regex: scriptProperties,
  JavaScript: scriptProperties,
  'JavaScript(w/scope)': scriptProperties,
  symbol: propertyList(
    ...naming, ...definitionPath, ...encryption, 'type', ...meaning, 'required', 'primaryKey', 'fakerFunction',
    'sample', ...notes,
  ),
  minKey: sharedProperties.maxKey,
  maxKey: sharedProperties.maxKey,
  subschema: sharedProperties.subschema,
  choice: sharedProperties.choice,
  multiple: propertyList(
    'name', 'code', 'displayName', 'isActivated', 'schemaId', ...definitionPath, ...encryption, 'multipleType',
    'dynamic', 'required', 'default', ...meaning, 'primaryKey', ...relationship, ...notes,
  ),
  reference: sharedProperties.reference,
  definitions: sharedProperties.definitions,
  multipleDocument: sharedProperties.multipleDocument,
  multipleArray: sharedProperties.multipleArray,
};

/** Schemas may also use JSON Schema's names for the types. */
const jsonSchemaProps = createConfig({
  collectionProps: mongoDbEntityKeywords,
  propertiesByType: {
    multiple: structure.multiple,
    string: structure.string,
    integer: structure.numeric,
    long: structure.numeric,
    number: structure.numeric,
    array: structure.array,
    boolean: structure.boolean,
    null: structure.null,
    objectId: structure.objectId,
    object: structure.document,
    binary: structure.binary,
    date: structure.date,
    timestamp: structure.timestamp,
    regex: structure.regex,
    JavaScript: structure.JavaScript,
    'JavaScript(w/scope)': structure['JavaScript(w/scope)'],
    symbol: structure.symbol,
    minKey: structure.minKey,
    maxKey: structure.maxKey,
    subschema: structure.subschema,
    document: structure.document,
    numeric: structure.numeric,
  },
});

const noForeignKey: FieldTypeDescription = { restrictedRelationshipTypes: [relationshipTypes.foreignKey] };

/** The fields of MongoDB documents, by the types of BSON. */
export const mongoDbFieldLevel: FieldLevelConfig = {
  ...baseFieldLevel,
  structure,
  options: pickTypes(structure, [
    'objectId',
    'string',
    'numeric',
    'boolean',
    'document',
    'array',
    'binary',
    'date',
    'timestamp',
    'regex',
    'JavaScript',
    'JavaScript(w/scope)',
    'symbol',
    'null',
    'minKey',
    'maxKey',
  ]),
  parentChildMap: {
    ...baseParentChildMap,
    childOf: { multipleArray: 'array', multipleDocument: 'document' },
    parentTo: { document: ['multipleDocument'], array: ['multipleArray'] },
  },
  fieldTypesDescriptions: {
    ...baseFieldTypesDescriptions,
    array: noForeignKey,
    boolean: noForeignKey,
    null: noForeignKey,
    document: noForeignKey,
    binary: { restrictRelationship: false },
    // This type is listed, but can't be chosen: the server sets timestamps itself.
    timestamp: { isNotSelectable: true },
  },
  jsonSchemaProps,
  typeDescriptors: mongoDbTypeDescriptors,
};
