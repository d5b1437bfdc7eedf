import { MongoNetworkError, MongoNetworkTimeoutError, MongoServerSelectionError } from 'mongodb';
import type { DatabaseService, ServiceContext } from '../../../formats/databases/service.ts';
import { createConnectionFailure } from '../serviceFailures.ts';
import { connect } from './connect.ts';
import { listCollections } from './listCollections.ts';

export const mongoDbService: DatabaseService = async (context) => {
  const { client, close } = await connect(context);
  const server = { ...context, client };
  const explain = (error: unknown): never => {
    throw explainLoss(context, error);
  };

  return {
    // A server that wants a login greets everybody, and refuses only what is asked then.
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

/** The driver's own words are about its connections, by their numbers. */
const explainLoss = ({ settings }: ServiceContext, error: unknown): unknown => {
  if (error instanceof MongoNetworkTimeoutError) {
    return createConnectionFailure(
      `The server gave no answer for ${settings.queryRequestTimeout / 1000} seconds.`,
      error,
    );
  }
  const isLost = error instanceof MongoNetworkError || error instanceof MongoServerSelectionError;
  return isLost ? createConnectionFailure(`The connection to the server broke off: ${error.message}`, error) : error;
};
