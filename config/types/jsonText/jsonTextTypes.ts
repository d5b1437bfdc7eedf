import type { FieldLevelConfig, ValueEditor } from '../../descriptors/fieldLevelConfig.ts';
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
  stringLimits,
} from '../propertyList.ts';

/** The types of values inside of a JSON text, by their names in JSON. */
export const jsonTextTypeNames = {
  string: 'jsonString',
  number: 'jsonNumber',
  object: 'jsonObject',
  array: 'jsonArray',
  boolean: 'jsonBoolean',
  null: 'jsonNull',
} as const;

export const jsonTextTypes: readonly string[] = Object.values(jsonTextTypeNames);

const general = [...naming, ...definitionPath, 'type', ...meaning] as const;
const container = [...naming, ...definitionPath, 'type', 'physicalType', ...meaning, 'required'] as const;

export const jsonTextStructure = {
  jsonString: propertyList(...general, 'required', 'default', ...stringLimits, 'sample', 'fakerFunction', ...notes),
  jsonNumber: propertyList(
    ...general,
    'required',
    'default',
    'unit',
    ...numberLimits,
    'enum',
    'sample',
    'fakerFunction',
    ...notes,
  ),
  jsonObject: propertyList(...container, ...documentLimits, ...notes),
  jsonArray: propertyList(...container, ...arrayLimits, ...notes),
  jsonBoolean: propertyList(...general, 'required', 'default', 'sample', ...notes),
  jsonNull: propertyList(...general, ...notes),
};

const input = { item: 'input', type: 'text' } satisfies ValueEditor;

export const jsonTextValueEditors = {
  jsonString: input,
  jsonNumber: { ...input, regexp: 'numeric' },
  jsonBoolean: { item: 'select', options: ['', 'true', 'false'] },
} satisfies FieldLevelConfig['defaults'];

export const jsonTextAbbreviations = {
  jsonString: { abbr: '<str>' },
  jsonNumber: { abbr: '<num>' },
  jsonObject: { abbr: '<obj>' },
  jsonArray: { abbr: '<arr>' },
  jsonBoolean: { abbr: '<bool>' },
  jsonNull: { abbr: '<null>' },
} satisfies FieldLevelConfig['abbreviations'];

/** Each new field has the type of the field that contains the text. */
export const jsonTextNewFields = (physicalType: string): FieldLevelConfig['defaultsValue'] => ({
  jsonString: { type: 'jsonString', physicalType },
  jsonNumber: { type: 'jsonNumber', physicalType },
  jsonObject: { type: 'jsonObject', physicalType, properties: [], additionalProperties: false },
  jsonArray: { type: 'jsonArray', physicalType, properties: [], additionalItems: true },
  jsonBoolean: { type: 'jsonBoolean', physicalType },
  jsonNull: { type: 'jsonNull', physicalType },
});

/** An object or array can contain any JSON value, but no types of the database. */
export const jsonTextContain = { jsonObject: jsonTextTypes, jsonArray: jsonTextTypes };

export const jsonTextSchemaProps = createConfig({ collectionProps: {}, propertiesByType: jsonTextStructure });
