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
} from './propertyList.ts';

/** One variant for each group of drafts, of which only one is shown. */
export const everyFormat = ['format', 'format_draft_06', 'format_draft_07', 'format_draft_2019'] as const;

/** The properties of fields by type, as several targets have them. */
export const sharedProperties = {
  string: propertyList(
    ...naming, 'anchor', ...definitionPath, 'referenceDescription', 'type', 'description', ...everyFormat, 'pattern',
    'minLength', 'maxLength', 'default', 'const', 'enum', 'dependentRequired', 'dependentSchemas', 'required',
    'contentMediaType', 'contentEncoding', 'readOnly', 'writeOnly', 'primaryKey', 'deprecated', 'dependencies',
    ...relationship, 'fakerFunction', 'sample', 'examples', ...notes,
  ),
  boolean: propertyList(
    ...naming, 'anchor', 'description', ...definitionPath, 'referenceDescription', 'type', 'default', 'const',
    'dependencies', 'dependentRequired', 'required', 'readOnly', 'writeOnly', 'primaryKey', 'deprecated',
    ...relationship, 'sample', 'examples', ...notes,
  ),
  multiple: propertyList(
    'name', 'code', 'displayName', 'isActivated', 'schemaId', ...definitionPath, 'multipleType', 'dynamic',
    'required', 'default', ...meaning, 'primaryKey', ...relationship, ...notes,
  ),
  array: propertyList(
    ...naming, 'anchor', ...definitionPath, 'type', ...meaning, 'dependentRequired', 'required', 'dependentSchemas',
    'readOnly', 'writeOnly', 'primaryKey', 'deprecated', ...relationship, ...arrayLimits, 'unevaluatedItems',
    'contains', 'maxContains', 'minContains', 'examplesComplex', ...notes,
  ),
  null: propertyList(
    ...naming, 'anchor', ...definitionPath, 'type', 'description', 'referenceDescription', 'dependentRequired',
    'dependentSchemas', 'deprecated', 'dependencies', ...notes,
  ),
  choice: propertyList('choice', 'isActivated', 'description', ...definitionPath, 'referenceDescription', ...notes),
  subschema: propertyList(
    'displayName', 'isActivated', 'schemaId', ...definitionPath, 'description', 'referenceDescription', 'required',
    ...documentLimits, ...notes,
  ),
  reference: propertyList(
    'name', 'code', 'isActivated', 'reference', 'referenceType', 'referenceDescription', 'assetUrl',
  ),
  timestamp: propertyList(
    ...naming, ...definitionPath, 'type', ...meaning, 'required', 'primaryKey', ...relationship, 'default',
    'fakerFunction', 'sample', ...notes,
  ),
  maxKey: propertyList(
    ...naming, ...definitionPath, 'type', ...meaning, 'required', 'primaryKey', 'sample', ...notes,
  ),
  binary: propertyList(
    ...naming, ...definitionPath, 'type', ...meaning, 'required', 'primaryKey', 'fakerFunction', 'sample', ...notes,
  ),
  date: propertyList(
    ...naming, ...definitionPath, 'type', ...meaning, 'required', 'primaryKey', ...relationship, 'default',
    'defaultDateNow', 'fakerFunction', 'sample', ...notes,
  ),
  document: propertyList(
    ...naming, ...definitionPath, 'type', ...meaning, 'required', 'primaryKey', ...documentLimits, ...notes,
  ),
  numeric: propertyList(
    ...naming, ...definitionPath, 'type', 'mode', ...meaning, 'required', 'primaryKey', ...relationship, 'default',
    'unit', ...numberLimits, 'enum', 'fakerFunction', 'sample', ...notes,
  ),
  objectId: propertyList(
    ...naming, ...definitionPath, 'type', ...meaning, 'required', 'primaryKey', ...relationship, 'default', 'sample',
    ...notes,
  ),

  // Items that contain other fields have few properties themselves.
  definitions: propertyList('definitions'),
  conditional: propertyList('displayName', 'isActivated', 'description', ...notes),
  conditionalItem: propertyList('refName', 'description', ...notes),
  multipleDocument: propertyList('refName'),
  multipleArray: propertyList('refName'),
};
