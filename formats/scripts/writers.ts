import type { ScriptKind } from '../../config/registry/scriptKind.ts';
import type { ScriptWriter } from '../writing/writer.ts';

/**
 * The writer of each kind of script, by the key that the kind has in `config/registry/scriptKinds.ts`; and of each
 * format that a plugin leaves to the application, by its keyword. Each is loaded when it is first needed.
 */
export const writers: Readonly<Record<string, (kind: ScriptKind) => Promise<ScriptWriter>>> = {
  'JSON Schema': async () => (await import('./schemaWriters.ts')).jsonSchemaWriter,
  'YAML Schema': async () => (await import('./schemaWriters.ts')).yamlSchemaWriter,
  'JSON Document': async () => (await import('../writing/sampleWriters.ts')).jsonDocumentWriter,
  'YAML Data': async () => (await import('../writing/sampleWriters.ts')).yamlDocumentWriter,
  'MongoDB Script': async () => (await import('../mongoDb/mongoDbWriter.ts')).mongoDbWriter,
  'Mongoose Schema': async () => (await import('../mongoose/mongooseWriter.ts')).mongooseWriter,
  'Couchbase Script': async () => (await import('../couchbase/couchbaseWriter.ts')).couchbaseWriter,
  Ottoman: async () => (await import('../couchbase/ottomanWriter.ts')).ottomanWriter,
  'DynamoDB Script': async () => (await import('../dynamoDb/dynamoDbWriter.ts')).dynamoDbWriter,
  confluentSchemaRegistry: async () => (await import('../schemaRegistries/registryWriters.ts')).confluentWriter,
  pulsarSchemaRegistry: async () => (await import('../schemaRegistries/registryWriters.ts')).pulsarWriter,
  DdlScript: async () => (await import('../sql/writing/ddlWriter.ts')).ddlWriter,
  dbt: async () => (await import('./dbt/dbtWriter.ts')).dbtWriter,
  ArchiMate: async () => (await import('../archimate/archimateWriters.ts')).archimateWriter,
  'Open Exchange': async () => (await import('../archimate/archimateWriters.ts')).openExchangeWriter,
  TargetScript: async (kind) => (await import('./plugins/pluginWriter.ts')).createPluginWriter(kind),
};
