import type { ImportFormat } from './formats.ts';
import type { Reader, ReadOptions } from '../reading/reader.ts';

/** The reader of each format, loaded when a file of it is read. Only the worker imports this table. */
export const readers: Readonly<Record<ImportFormat, (options: ReadOptions) => Promise<Reader>>> = {
  // SQL scripts
  ddl: async ({ dialect }) => {
    if (dialect) await (await import('../sql/loadParser.ts')).loadParser(dialect);
    return (await import('../sql/readDdl.ts')).readDdl;
  },
  n1ql: async () => (await import('../couchbase/readN1ql.ts')).readN1ql,

  // Documents and schemas
  json: async () => (await import('../documents/readFile.ts')).readJson,
  yaml: async () => (await import('../documents/readFile.ts')).readYaml,
  xsd: async () => (await import('../xsd/readXsd.ts')).readXsd,
  mongoose: async () => (await import('../mongoose/readMongoose.ts')).readMongoose,
  relmig: async () => (await import('../relationalMigration/readMigration.ts')).readMigration,

  // Diagrams of other tools
  mermaid: async () => (await import('../mermaid/readMermaid.ts')).readMermaid,
  powerDesigner: async () => (await import('../powerDesigner/readPowerDesigner.ts')).readPowerDesigner,

  excel: () => Promise.reject(new Error('A window reads workbooks itself, against its model')),
  plugin: async () => (request) => request.readByPlugin?.(request) ?? Promise.reject(new Error('No plugin runs here')),
};
