/*
 * Opens one connection per call and returns the operations that share it until `close` is called.
 * A rejection from the driver, or from the functions that list, read and apply, goes through
 * `explain`, which throws what `explainLoss` makes of it.
 */
import type { DatabaseService } from '../../../formats/databases/service.ts';
import { connect, explainLoss } from './connect.ts';
import { listCollections } from './listCollections.ts';

export const mongoDbService: DatabaseService = async (context) => {
  const { client, close } = await connect(context);
  const server = { ...context, client };
  // Typed `never`, so `.catch(explain)` leaves each promise's result type unchanged.
  const explain = (error: unknown): never => {
    throw explainLoss(context, error);
  };

  return {
    // A server that requires a login accepts every connection, and only refuses requests.
    test: async () =>
      void (await client
        .db('admin')
        .admin()
        .listDatabases({ nameOnly: true, authorizedDatabases: true })
        .catch(explain)),
    listEntities: (request) => listCollections(server, request).catch(explain),
    read: async (selection, request) =>
      (await import('./readCollections.ts')).readCollections(server, selection, request).catch(explain),
    apply: async ({ script }) => (await import('./applyScript.ts')).applyScript(server, script).catch(explain),
    close,
  };
};
