/*
 * Opens one connection and shares it among listing, reading and applying, whose last two import
 * their modules only when called; closing is left to the connection itself.
 */
import type { DatabaseService } from '../../../formats/databases/service.ts';
import { connect } from './connect.ts';
import { listTables } from './groups.ts';

export const dynamoDbService: DatabaseService = async (context) => {
  const server = await connect(context);

  return {
    listEntities: () => listTables(server),
    read: async (selection, request) => (await import('./readTables.ts')).readTables(server, selection, request),
    apply: async (request) => (await import('./applyScript.ts')).applyScript(server, request),
    close: server.close,
  };
};
