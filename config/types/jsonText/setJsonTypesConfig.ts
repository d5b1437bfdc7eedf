import type { FieldLevelConfig } from '../../descriptors/fieldLevelConfig.ts';
import type { JsonSchemaProps } from '../jsonSchema/jsonSchemaProps.ts';
import {
  jsonTextAbbreviations,
  jsonTextContain,
  jsonTextNewFields,
  jsonTextSchemaProps,
  jsonTextStructure,
  jsonTextTypes,
  jsonTextValueEditors,
} from './jsonTextTypes.ts';

/** Adds the types of values inside of a JSON text to the field level of a target with a type for such texts. */
export const setJsonTypesConfig = <Level extends FieldLevelWithSchema>(fieldLevel: Level): Level => {
  const { structure, options, abbreviations, defaults, defaultsValue, jsonSchemaProps, parentChildMap } = fieldLevel;
  const { jsonTypes } = parentChildMap;
  const [holder] = jsonTypes.jsonRootTypes;
  if (holder === undefined) throw new Error('The field level names no type that holds JSON text.');

  return {
    ...fieldLevel,
    structure: { ...structure, ...jsonTextStructure },
    options: { ...options, ...jsonTextStructure },
    abbreviations: { ...abbreviations, ...jsonTextAbbreviations },
    defaults: { ...defaults, ...jsonTextValueEditors },
    defaultsValue: { ...defaultsValue, ...jsonTextNewFields(holder) },
    jsonSchemaProps: {
      ...jsonSchemaProps,
      fieldProps: { ...jsonSchemaProps.fieldProps, ...jsonTextSchemaProps.fieldProps },
      arrayFieldProps: { ...jsonSchemaProps.arrayFieldProps, ...jsonTextSchemaProps.arrayFieldProps },
      fieldsTypes: [...jsonSchemaProps.fieldsTypes, ...jsonTextSchemaProps.fieldsTypes],
    },
    parentChildMap: {
      ...parentChildMap,
      contain: { ...parentChildMap.contain, ...jsonTextContain },
      jsonTypes: { ...jsonTypes, types: [...new Set([...jsonTextTypes, ...jsonTypes.types])] },
    },
  };
};

export interface FieldLevelWithSchema extends FieldLevelConfig {
  readonly jsonSchemaProps: JsonSchemaProps;
}
