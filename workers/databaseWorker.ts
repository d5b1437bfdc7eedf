/*
 * Serves one open database to the application from a worker. `databases:open` chooses the service,
 * builds the context through which it logs, reports and asks the application, and keeps both as
 * the session. The other requests go to that session's database, so opening has to come first.
 * Steps that a database may lack mostly answer with nothing or an empty list.
 */
import type { Peer } from '../common/messages/peer.ts';
import { toPlainError } from '../common/messages/plainError.ts';
import { deserializeTarget } from '../config/registry/serializeTarget.ts';
import type { SessionRequest } from '../formats/databases/channels.ts';
import type { OpenDatabase, ServiceContext } from '../formats/databases/service.ts';
import { ownValue } from '../model/objects.ts';
import { askAboutServers } from './databases/ssh/trustServer.ts';
import { services, servicesOfSources } from './databases/services.ts';
import { serveWorker } from './serveWorker.ts';

let session: { readonly database: OpenDatabase; readonly context: ServiceContext } | undefined;

const getSession = () => {
  if (!session) throw new Error('No database is open');
  return session;
};

const getDatabase = (): OpenDatabase => getSession().database;

const open = async (request: SessionRequest, application: Peer) => {
  // Set before the service opens, so that a question about a server that comes up while connecting
  // reaches the application.
  askAboutServers((server) => application.request('databases:trustServer', server));
  const target = deserializeTarget(request.target);
  const context: ServiceContext = {
    connection: request.connection,
    settings: request.settings,
    target,
    // Errors cross to the application as plain objects.
    log: (kind, title, data) =>
      application.push('log:write', { kind, title, data: data instanceof Error ? toPlainError(data) : data }),
    report: (progress) => application.push('databases:progress', progress),
    findProxy: (address, wasRefused = false) => application.request('databases:findProxy', { address, wasRefused }),
    signIn: {
      listen: (port) => application.request('databases:listenForSignIn', { port }),
      open: (url) => application.request('databases:signIn', { url }),
      authorize: (url) => application.request('databases:authorize', { url }),
    },
  };
  const { connectionSourceType } = request.connection;
  // The type of a connection's source goes before the service that was asked for, and that before
  // the link of the target.
  const service = ownValue(servicesOfSources, connectionSourceType ?? '') ?? request.service;
  const builtIn = ownValue(services, service ?? target.target.link);
  // A name that isn't built in is left to the plugins. Services are imported only when chosen.
  const database = builtIn
    ? await (
        await builtIn()
      )(context)
    : (await import('./plugins/pluginDatabase.ts')).openPluginDatabase(context, application);
  // Reached only once the database is open: a failed attempt leaves the session as it was.
  session = { database, context };

  // Tells the application which optional steps exist. Only own members count, so methods inherited
  // from a class would be missing here.
  return (Object.keys(database) as (keyof OpenDatabase)[]).filter((step) => database[step]);
};

serveWorker({
  'databases:open': open,
  'databases:test': () => getDatabase().test?.(),
  'databases:validate': () => getDatabase().validate?.(),
  'databases:parseConnectionString': async (text) => (await getDatabase().parseConnectionString?.(text)) ?? {},
  'databases:listDatabases': (lastId) => getDatabase().listDatabases?.(lastId) ?? [],
  'databases:listDocumentKinds': (choices) => getDatabase().listDocumentKinds?.(choices) ?? [],
  'databases:listContainers': (choices) => getDatabase().listContainers?.(choices) ?? [],
  'databases:listEntities': (request) => getDatabase().listEntities(request),
  'databases:listVersions': (request) => getDatabase().listVersions?.(request) ?? [],
  'databases:read': ({ selection, model, options }, application) => {
    const { target, report } = getSession().context;
    return getDatabase().read(selection, {
      target,
      model,
      options,
      earlier: [],
      report: (message) => report({ message }),
      // Only a plain `true` is consent; a list or no answer counts as no.
      ask: async (question) => (await application.request('databases:question', question)) === true,
      choose: async (question) => {
        const chosen = await application.request('databases:question', question);
        // A yes or no names no choice, so it becomes an empty list.
        return typeof chosen === 'boolean' ? [] : chosen;
      },
    });
  },
  'databases:listFiles': (request) => getDatabase().listFiles?.(request) ?? { entries: [] },
  'databases:download': ({ files, folder }) => (folder ? getDatabase().download?.({ files, folder }) : undefined) ?? [],
  'databases:apply': (request) => {
    const database = getDatabase();
    // An empty answer, as for the lists, would look like a script that was applied.
    if (!database.apply) throw new Error('No script can be applied to this database');
    return database.apply(request);
  },
  'databases:close': () => session?.database.close(),
});
