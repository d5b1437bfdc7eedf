import type { DatabaseService } from '../../formats/databases/service.ts';

/** Services by the link of their target. Each is only loaded when a session needs it, with the vendor's client. */
export const services: Readonly<Record<string, () => Promise<DatabaseService>>> = {
  MONGODB: async () => (await import('./mongoDb/mongoDbService.ts')).mongoDbService,
  DYNAMODB: async () => (await import('./dynamoDb/dynamoDbService.ts')).dynamoDbService,
  COUCHBASE: async () => (await import('./couchbase/couchbaseService.ts')).couchbaseService,
  cloud: async () => (await import('../clouds/cloudService.ts')).cloudService,
  dataDictionary: async () => (await import('../dictionary/dictionaryService.ts')).dictionaryService,
  pluginScripts: async () => (await import('../plugins/pluginScripts.ts')).pluginScriptsService,
};

/**
 * Services that aren't databases are the same for all targets. They are chosen by the `connectionSourceType` of their
 * connections.
 */
export const servicesOfSources: Readonly<Record<string, keyof typeof services>> = {
  cloud: 'cloud',
  dataDictionary: 'dataDictionary',
};
