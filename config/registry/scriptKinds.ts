/*
 * Tells which scripts and documents a model can be written as, with the file type, options and
 * levels of each. The function starts from the common kinds and spreads the target's own over
 * them, so a target's entry under an existing key replaces the common one whole, and no properties
 * are merged. The tables for single databases further down are not read by the function: their
 * kinds come into its result only through the target's configuration.
 */
import type { TargetConfigs } from '../target.ts';
import type { AdditionalOption, ScriptKind } from './scriptKind.ts';

/** Every kind of script and document that models of a target can be written as, by its key. */
export const getScriptKinds = ({
  forwardEngineeringJSON = {},
}: Pick<TargetConfigs, 'forwardEngineeringJSON'>): Readonly<Record<string, ScriptKind>> => ({
  ...commonScriptKinds,
  ...forwardEngineeringJSON,
});

/**
 * One object shared by several kinds, as are the options below. A change made to it in place would
 * show in all of them, so copy it to vary it.
 */
const minify: AdditionalOption = { id: 'minify', name: 'Minify', value: false };
const objectNotation: AdditionalOption = { id: 'objectNotation', name: 'Object notation', value: false };
/**
 * The three database script kinds that list this also set `generateSamplesInBulk`.
 */
const includeSamples: AdditionalOption = { id: 'includeSamples', name: 'Include sample data', value: false };

/** For alter scripts. People have lost tables to statements that they hadn't read. */
export const applyDropStatements: AdditionalOption = {
  id: 'applyDropStatements',
  name: 'Delete tables, columns and schemas',
  value: false,
  isDropInStatements: true,
};

/**
 * Starts at 1 and allows 1 to 1,000,000. Only the kinds that write data have it, not the schema
 * kinds. They use it as a shorthand property, so its name must stay that of the property.
 */
const numberOfDocumentsOptions = { value: 1, minValue: 1, maxValue: 1_000_000 };

/**
 * The function above reads this constant when it is called, so it must not be called before this
 * module has been evaluated. `satisfies` checks the entries without widening their literal types.
 * Keys and names can differ: the key `DdlScript` has the name "SQL", and a target replaces it by
 * the key.
 */
const commonScriptKinds = {
  'JSON Schema': {
    name: 'JSON Schema',
    extension: 'json',
    filterName: 'JSON',
    validation: true,
    additionalOptions: [minify],
  },
  'JSON Document': {
    name: 'JSON Document',
    extension: 'json',
    filterName: 'JSON',
    additionalOptions: [minify, objectNotation],
    numberOfDocumentsOptions,
  },
  'YAML Data': { name: 'YAML Data', extension: 'yaml', filterName: 'YAML', numberOfDocumentsOptions },
  'YAML Schema': { name: 'YAML Schema', extension: 'yaml', filterName: 'YAML' },
  DdlScript: {
    name: 'SQL',
    extension: 'sql',
    filterName: 'SQL',
    ddlType: 'mssql',
    feLevelSelector: { model: true, container: true, entity: true },
    commentsDeactivated: true,
  },
  dbt: {
    name: 'dbt',
    extension: 'yml',
    filterName: 'YML',
    ddlType: '',
    feLevelSelector: { model: false, container: true, entity: true },
    resolvedDefinitions: true,
    skipJSONDataGeneration: true,
  },
  ArchiMate: {
    name: 'ArchiMate',
    feLevelSelector: { model: true },
    views: false,
    options: [
      {
        keyword: 'ArchiMate',
        fileExtensions: [{ value: 'archimate', label: 'ArchiMate model' }],
        isNativeTarget: true,
      },
      {
        keyword: 'Open Exchange',
        fileExtensions: [{ value: 'xml', label: 'Open Exchange file' }],
        isNativeTarget: true,
      },
    ],
    additionalOptions: [
      { id: 'includeRelationships', name: 'Include relationships', value: true },
      { id: 'includeModelDiagram', name: 'Include the ER diagram', value: true },
      { id: 'includeModelGraphDiagram', name: 'Include the graph diagram', value: true },
      { id: 'includeDiagramViews', name: 'Include diagram views', value: true },
    ],
  },
} as const satisfies Readonly<Record<string, ScriptKind>>;

/** What the built-in targets add. */
export const jsonScriptKinds: Readonly<Record<string, ScriptKind>> = {
  confluentSchemaRegistry: {
    name: 'Confluent API Schema',
    extension: 'txt',
    filterName: 'Text',
    mode: 'json',
    feLevelSelector: { model: true, container: true, entity: true },
    additionalOptions: [minify],
    applyScriptToInstance: true,
    views: false,
  },
};

/**
 * The kind sets `applyScriptToInstance` to true, but its second option sets it to false for
 * itself. That option's keyword is written in small letters, unlike its name.
 */
export const mongoDbScriptKinds: Readonly<Record<string, ScriptKind>> = {
  'MongoDB Script': {
    name: 'MongoDB Script',
    extension: 'js',
    filterName: 'JavaScript',
    feLevelSelector: { model: true, container: true, entity: true },
    additionalOptions: [includeSamples],
    options: [
      { keyword: 'shell', name: 'Shell' },
      { keyword: '$jsonschema', name: '$jsonSchema', applyScriptToInstance: false },
    ],
    generateSamplesInBulk: true,
    applyScriptToInstance: true,
    hasUpdateScript: true,
    validation: true,
    commentsDeactivated: true,
  },
  'Mongoose Schema': { name: 'Mongoose Schema', extension: 'js', filterName: 'JavaScript', views: false },
};

/**
 * The spread copies the shared option and changes only its name. The id, the initial false and
 * `isDropInStatements` stay the same, so code that looks for the id finds this one too.
 */
export const dynamoDbScriptKinds: Readonly<Record<string, ScriptKind>> = {
  'DynamoDB Script': {
    name: 'DynamoDB Script',
    extension: 'js',
    filterName: 'JavaScript',
    feLevelSelector: { model: true, container: true, entity: true },
    // In a window, a person is asked once it is known what would go.
    additionalOptions: [includeSamples, { ...applyDropStatements, name: 'Delete indexes' }],
    generateSamplesInBulk: true,
    applyScriptToInstance: true,
  },
};

/**
 * The script has no entity level, unlike those of the two databases above.
 */
export const couchbaseScriptKinds: Readonly<Record<string, ScriptKind>> = {
  'Couchbase Script': {
    name: 'Couchbase Script',
    extension: 'n1ql',
    filterName: 'N1QL',
    feLevelSelector: { model: true, container: true },
    additionalOptions: [includeSamples],
    generateSamplesInBulk: true,
    applyScriptToInstance: true,
    commentsDeactivated: true,
  },
  Ottoman: { name: 'Ottoman', extension: 'js', filterName: 'JavaScript', views: false },
};
