import type { Server } from 'node:http';
import { createRequire } from 'node:module';
import { DynamoDBClient } from '@aws-sdk/client-dynamodb';
import { listen } from './listen.ts';

const dynalite = createRequire(import.meta.url)('dynalite') as (options: object) => Server;

/**
 * Starts a server with tables, indexes and items. It has no groups or auto scaling, and only pretends to add global
 * indexes.
 */
export const startDynamoDb = async () => {
  const server = await listen(dynalite({ createTableMs: 0, updateTableMs: 0, deleteTableMs: 0 }));
  const endpoint = `http://${server.host}:${server.port}`;
  const credentials = { accessKeyId: 'any', secretAccessKey: 'any' };

  return { ...server, endpoint, client: new DynamoDBClient({ endpoint, region: 'local', credentials }) };
};
