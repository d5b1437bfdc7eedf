import type { AdditionalOption, ScriptKind } from '../../config/registry/scriptKind.ts';
import type { TextKey } from '../../config/texts/getText.ts';
import type { ScriptWriter } from '../writing/writer.ts';

/**
 * A kind of script that the application itself writes. Menu, panels, dialog and `forweng` are all made from its record
 * in `scriptKinds`.
 */
export interface OwnScriptKind extends ScriptKind {
  /** Loaded when it is first needed. */
  readonly writer: () => Promise<ScriptWriter>;
  /** The key of the only target that has this kind. Without it, all targets have it. */
  readonly target?: string;
  /**
   * The member of `enableForwardEngineering` with which a target switches this kind on. Without it, the kind is always
   * on.
   */
  readonly feature?: string;
  /**
   * Whether this is a script for the target's own database. Panels show such scripts, and `--outputType=script` writes
   * them.
   */
  readonly isForDatabase?: true;
  /** The script for the database that `forweng` writes without `--format`. */
  readonly isUsual?: true;
  /** The word for this kind after `--format`, if it is a script for the database. Its key can be used there, too. */
  readonly formatWord?: string;
  /** The words for this kind after `--outputType`. */
  readonly outputTypes?: readonly OutputType[];
  /** The kind's text in the menu. Without it, the menu shows its name. */
  readonly menuText?: TextKey;
}

export interface OutputType {
  readonly word: string;
  /** For the error message: what a target without this kind doesn't support. */
  readonly lack: string;
  /** The format that the word stands for, if the kind has several. */
  readonly format?: string;
}

const minify: AdditionalOption = { id: 'minify', name: 'Minify', value: false };
const objectNotation: AdditionalOption = { id: 'objectNotation', name: 'Object notation', value: false };
const includeSamples: AdditionalOption = { id: 'includeSamples', name: 'Include sample data', value: false };

/** For alter scripts. Without this option, people have lost tables by statements that they hadn't read. */
export const applyDropStatements: AdditionalOption = {
  id: 'applyDropStatements',
  name: 'Delete tables, columns and schemas',
  value: false,
  isDropInStatements: true,
};

const numberOfDocumentsOptions = { value: 1, minValue: 1, maxValue: 1_000_000 };

/** All kinds by their keys, in the order of the menu. */
export const scriptKinds: Readonly<Record<string, OwnScriptKind>> = {
  DdlScript: {
    name: 'SQL',
    extension: 'sql',
    filterName: 'SQL',
    ddlType: 'mssql',
    feLevelSelector: { model: true, container: true, entity: true },
    commentsDeactivated: true,
    feature: 'ddl',
    isForDatabase: true,
    outputTypes: [{ word: 'ddl', lack: 'forward to DDL' }],
    menuText: 'MAIN_MENU___FORWARD_DDL',
    writer: async () => (await import('../sql/writing/ddlWriter.ts')).ddlWriter,
  },
  confluentSchemaRegistry: {
    name: 'Confluent API Schema',
    extension: 'txt',
    filterName: 'Text',
    mode: 'json',
    feLevelSelector: { model: true, container: true, entity: true },
    additionalOptions: [minify],
    applyScriptToInstance: true,
    views: false,
    target: 'JSON',
    isForDatabase: true,
    formatWord: 'confluent',
    writer: async () => (await import('../schemaRegistries/registryWriters.ts')).confluentWriter,
  },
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
    target: 'MONGODB',
    isForDatabase: true,
    isUsual: true,
    menuText: 'MAIN_MENU___FORWARD_MONGODB_SCRIPT',
    writer: async () => (await import('../mongoDb/mongoDbWriter.ts')).mongoDbWriter,
  },
  'Mongoose Schema': {
    name: 'Mongoose Schema',
    extension: 'js',
    filterName: 'JavaScript',
    views: false,
    target: 'MONGODB',
    isForDatabase: true,
    formatWord: 'mongoose',
    menuText: 'MAIN_MENU___FORWARD_MONGOOSE_SCHEMA',
    writer: async () => (await import('../mongoose/mongooseWriter.ts')).mongooseWriter,
  },
  'DynamoDB Script': {
    name: 'DynamoDB Script',
    extension: 'js',
    filterName: 'JavaScript',
    feLevelSelector: { model: true, container: true, entity: true },
    // The option is for `forweng`. The window asks when it is known which indexes would be deleted.
    additionalOptions: [includeSamples, { ...applyDropStatements, name: 'Delete indexes' }],
    generateSamplesInBulk: true,
    applyScriptToInstance: true,
    target: 'DYNAMODB',
    isForDatabase: true,
    isUsual: true,
    menuText: 'MAIN_MENU___FORWARD_DYNAMODB_SCRIPT',
    writer: async () => (await import('../dynamoDb/dynamoDbWriter.ts')).dynamoDbWriter,
  },
  'Couchbase Script': {
    name: 'Couchbase Script',
    extension: 'n1ql',
    filterName: 'N1QL',
    feLevelSelector: { model: true, container: true },
    additionalOptions: [includeSamples],
    generateSamplesInBulk: true,
    applyScriptToInstance: true,
    commentsDeactivated: true,
    target: 'COUCHBASE',
    isForDatabase: true,
    formatWord: 'n1ql',
    menuText: 'MAIN_MENU___FORWARD_COUCHBASE_SCRIPT',
    writer: async () => (await import('../couchbase/couchbaseWriter.ts')).couchbaseWriter,
  },
  Ottoman: {
    name: 'Ottoman',
    extension: 'js',
    filterName: 'JavaScript',
    views: false,
    target: 'COUCHBASE',
    isForDatabase: true,
    isUsual: true,
    formatWord: 'ottoman',
    menuText: 'MAIN_MENU___FORWARD_OTTOMAN',
    writer: async () => (await import('../couchbase/ottomanWriter.ts')).ottomanWriter,
  },
  'JSON Document': {
    name: 'JSON Document',
    extension: 'json',
    filterName: 'JSON',
    additionalOptions: [minify, objectNotation],
    numberOfDocumentsOptions,
    feature: 'jsonDocument',
    outputTypes: [{ word: 'jsondata', lack: 'forward to JSON Data' }],
    menuText: 'MAIN_MENU___FORWARD_JSON_DOCUMENT',
    writer: async () => (await import('../writing/sampleWriters.ts')).jsonDocumentWriter,
  },
  'JSON Schema': {
    name: 'JSON Schema',
    extension: 'json',
    filterName: 'JSON',
    validation: true,
    additionalOptions: [minify],
    feature: 'jsonSchema',
    outputTypes: [{ word: 'jsonschema', lack: 'forward to JSON Schema' }],
    menuText: 'MAIN_MENU___FORWARD_JSON_SCHEMA',
    writer: async () => (await import('./schemaWriters.ts')).jsonSchemaWriter,
  },
  'YAML Data': {
    name: 'YAML Data',
    extension: 'yaml',
    filterName: 'YAML',
    numberOfDocumentsOptions,
    feature: 'jsonDocument',
    outputTypes: [{ word: 'yamldata', lack: 'forward to YAML Data' }],
    menuText: 'MAIN_MENU___FORWARD_YAML_FILE',
    writer: async () => (await import('../writing/sampleWriters.ts')).yamlDocumentWriter,
  },
  'YAML Schema': {
    name: 'YAML Schema',
    extension: 'yaml',
    filterName: 'YAML',
    feature: 'jsonSchema',
    outputTypes: [{ word: 'yamlschema', lack: 'forward to YAML Schema' }],
    menuText: 'MAIN_MENU___FORWARD_YAML_SCHEMA',
    writer: async () => (await import('./schemaWriters.ts')).yamlSchemaWriter,
  },
  dbt: {
    name: 'dbt',
    extension: 'yml',
    filterName: 'YML',
    ddlType: '',
    feLevelSelector: { model: false, container: true, entity: true },
    resolvedDefinitions: true,
    skipJSONDataGeneration: true,
    feature: 'dbt',
    outputTypes: [{ word: 'dbt', lack: 'forward to dbt' }],
    menuText: 'MAIN_MENU___EXPORT_TO_DBT_MODEL_PROPERTIES',
    writer: async () => (await import('./dbt/dbtWriter.ts')).dbtWriter,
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
      { id: 'includeDiagramViews', name: 'Include the diagram view', value: true, isForEachView: true },
    ],
    feature: 'archimate',
    outputTypes: [
      { word: 'archimatemodel', lack: 'forward to ArchiMate' },
      { word: 'openexchange', lack: 'forward to Open Exchange', format: 'Open Exchange' },
    ],
    menuText: 'MAIN_MENU___EXPORT_TO_ARCHIMATE',
    writer: async () => (await import('../archimate/archimateWriters.ts')).archimateWriter,
  },
};

/** All words that can follow `--outputType`. `script` is the script for the target's own database. */
export const outputTypeWords: readonly string[] = [
  'script',
  ...Object.values(scriptKinds).flatMap(({ outputTypes = [] }) => outputTypes.map(({ word }) => word)),
];
