import type { FieldLevelConfig } from '../../descriptors/fieldLevelConfig.ts';
import {
  baseAbbreviations,
  baseFieldLevel,
  baseNewFields,
  baseParentChildMap,
  pickTypes,
} from '../baseFieldLevel.ts';
import { dynamoDbEntityKeywords } from '../jsonSchema/entityKeywords.ts';
import { createConfig } from '../jsonSchema/jsonSchemaProps.ts';
import { jsonTextTypes } from '../jsonText/jsonTextTypes.ts';
import { setJsonTypesConfig } from '../jsonText/setJsonTypesConfig.ts';
import {
  arrayLimits,
  definitionPath,
  documentLimits,
  meaning,
  notes,
  numberLimits,
  propertyList,
  relationship,
  stringLimits,
} from '../propertyList.ts';
import { sharedProperties } from '../sharedProperties.ts';
import { oneNumberTypeDescriptors } from '../typeDescriptors.ts';
import { dynamoDbField } from './dynamoDbField.ts';

const attributeNaming = [
  dynamoDbField.name,
  dynamoDbField.code,
  'displayName',
  'isActivated',
  'sampleName',
  'schemaId',
] as const;

const tableKeys = [dynamoDbField.partitionKey, dynamoDbField.sortKey] as const;

const container = [
  ...attributeNaming,
  dynamoDbField.childType,
  ...definitionPath,
  ...meaning,
  'required',
  ...relationship,
] as const;

const set = propertyList(
  ...container, 'minItems', 'maxItems', dynamoDbField.uniqueItems, 'additionalItems', ...notes,
);

const structure = {
  string: propertyList(
    ...attributeNaming, dynamoDbField.childType, dynamoDbField.subtype, dynamoDbField.compositeAttribute,
    ...definitionPath, ...meaning, 'required', ...tableKeys, ...relationship, 'default', ...stringLimits,
    'fakerFunction', 'sample', ...notes,
  ),
  number: propertyList(
    ...attributeNaming, dynamoDbField.childType, dynamoDbField.compositeAttribute, ...definitionPath, ...meaning,
    'required', ...tableKeys, ...relationship, 'default', 'unit', ...numberLimits, 'enum', 'fakerFunction', 'sample',
    ...notes,
  ),
  boolean: propertyList(
    ...attributeNaming, 'type', ...definitionPath, ...meaning, 'required', ...relationship, 'default', 'sample',
    ...notes,
  ),
  map: propertyList(...container, ...documentLimits, ...notes),
  list: propertyList(...container, ...arrayLimits, ...notes),
  binary: propertyList(
    ...attributeNaming, dynamoDbField.type, dynamoDbField.compositeAttribute, ...definitionPath, ...meaning,
    'required', ...tableKeys, ...relationship, ...notes,
  ),
  null: propertyList(...attributeNaming, 'type', ...definitionPath, ...meaning, ...relationship, ...notes),
  numberSet: set,
  stringSet: set,
  binarySet: set,
  subschema: sharedProperties.subschema,
  choice: sharedProperties.choice,
  multiple: propertyList(
    dynamoDbField.name, dynamoDbField.code, 'displayName', 'isActivated', 'schemaId', 'multipleType', 'dynamic',
    dynamoDbField.compositeAttribute, ...definitionPath, ...meaning, 'required', 'partitionKey', 'sortKey',
    ...relationship, ...notes,
  ),
  reference: sharedProperties.reference,
  definitions: sharedProperties.definitions,
};

const jsonSchemaProps = createConfig({
  collectionProps: dynamoDbEntityKeywords,
  propertiesByType: {
    multiple: structure.multiple,
    string: structure.string,
    number: structure.number,
    boolean: structure.boolean,
    null: structure.null,
    binary: structure.binary,
    subschema: structure.subschema,
    stringSet: structure.stringSet,
    numberSet: structure.numberSet,
    binarySet: structure.binarySet,
    list: structure.list,
    map: structure.map,
    object: structure.map,
    array: structure.list,
  },
});

const newSet = { type: 'array', properties: [], additionalItems: true, uniqueItems: true };

const newFields = {
  ...baseNewFields,
  string: { type: 'string', childType: 'string' },
  number: { type: 'numeric', childType: 'number' },
  map: { type: 'document', childType: 'map', properties: [], additionalProperties: false },
  list: { type: 'array', childType: 'list', properties: [], additionalItems: true },
  numberSet: { ...newSet, childType: 'numberSet' },
  stringSet: { ...newSet, childType: 'stringSet' },
  binarySet: { ...newSet, childType: 'binarySet' },
};

const abbreviations = {
  ...baseAbbreviations,
  string: { abbr: '<S>' },
  number: { abbr: '<N>' },
  boolean: { abbr: '<BOOL>' },
  map: { abbr: '<M>' },
  list: { abbr: '<L>' },
  binary: { abbr: '<B>' },
  null: { abbr: '<NULL>' },
  numberSet: { abbr: '<NS>' },
  stringSet: { abbr: '<SS>' },
  binarySet: { abbr: '<BS>' },
  choice: { abbr: '<ch>' },
};

const parentChildMap: FieldLevelConfig['parentChildMap'] = {
  ...baseParentChildMap,
  contain: { numberSet: ['number'], stringSet: ['string'], binarySet: ['binary'] },
  childOf: {
    numberSet: 'array',
    stringSet: 'array',
    binarySet: 'array',
    list: 'array',
    map: 'document',
    number: 'numeric',
    string: 'string',
  },
  parentTo: {
    array: ['list', 'numberSet', 'stringSet', 'binarySet'],
    document: ['map'],
    numeric: ['number'],
    string: ['string'],
  },
  defaults: { string: 'string', array: 'list', document: 'map', numeric: 'number' },
  // A string can be anywhere and may contain JSON. The types inside of it can't be used elsewhere.
  jsonTypes: { jsonRootTypes: ['string'], nameMap: {}, sources: {}, types: jsonTextTypes },
  subtypes: {
    string: {
      string: { parentType: 'jsonString' },
      object: { parentType: 'jsonObject', childValueType: jsonTextTypes },
      array: { parentType: 'jsonArray', childValueType: jsonTextTypes },
      '': { parentType: 'string' },
    },
    object: { object: { childValueType: [...Object.keys(structure), 'object'] } },
  },
};

/** The attributes of DynamoDB items. A string may contain JSON, and then has its own fields. */
export const dynamoDbFieldLevel: FieldLevelConfig = setJsonTypesConfig({
  ...baseFieldLevel,
  structure,
  options: pickTypes(structure, [
    'string',
    'number',
    'boolean',
    'map',
    'list',
    'binary',
    'null',
    'stringSet',
    'numberSet',
    'binarySet',
  ]),
  defaultsValue: newFields,
  abbreviations,
  parentChildMap,
  jsonSchemaProps,
  typeDescriptors: oneNumberTypeDescriptors,
});
