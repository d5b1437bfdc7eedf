import type { DatabaseService } from '../../formats/databases/service.ts';

/** By the link of its target. Each is loaded with its maker's client, when a session needs it. */
export const services: Readonly<Record<string, () => Promise<DatabaseService>>> = {
  MONGODB: async () => (await import('./mongoDb/mongoDbService.ts')).mongoDbService,
  DYNAMODB: async () => (await import('./dynamoDb/dynamoDbService.ts')).dynamoDbService,
  COUCHBASE: async () => (await import('./couchbase/couchbaseService.ts')).couchbaseService,
  cloud: async () => (await import('../clouds/cloudService.ts')).cloudService,
  dataDictionary: async () => (await import('../dictionary/dictionaryService.ts')).dictionaryService,
  pluginScripts: async () => (await import('../plugins/pluginScripts.ts')).pluginScriptsService,
};

/** What isn't a database has one for all targets, by the `connectionSourceType` of its connections. */
export const servicesOfSources: Readonly<Record<string, keyof typeof services>> = {
  cloud: 'cloud',
  dataDictionary: 'dataDictionary',
};
