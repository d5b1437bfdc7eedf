/*
 * Lists the databases with the collections that can be read, and their views. listCollections gets
 * the names from listDatabases, then listDatabase probes each collection with a small read. A
 * missing right is no failure there: unlessRefused puts an empty list or false in its place and
 * throws everything else. A database without a readable collection is dropped, even if it has
 * views.
 */
import { type Document, type MongoClient, MongoServerError } from 'mongodb';
import type { ContainerListing, ListingRequest, ServiceContext } from '../../../formats/databases/service.ts';
import { mapAtOnce } from '../../../common/mapAtOnce.ts';
import { getOwnDatabase } from './clientSettings.ts';

export interface MongoDbServer extends ServiceContext {
  readonly client: MongoClient;
}

const systemDatabases = ['admin', 'config', 'local'];

/**
 * 13 is the server's own code for a missing right.
 */
const isRefusal = (error: unknown): boolean =>
  // The second code is that of hosted clusters.
  error instanceof MongoServerError && (error.code === 13 || error.code === 8000);

/** The databases with collections that the person may read. */
export const listCollections = async (
  server: MongoDbServer,
  request: ListingRequest,
): Promise<readonly ContainerListing[]> => {
  const names = await listDatabases(server);
  server.log('info', 'General database list', names);
  const listings = await mapAtOnce(names, (name) => listDatabase(server, name, request));

  server.log('info', 'General collection list', listings);
  return listings.filter(({ dbCollections }) => dbCollections?.length);
};

const listDatabases = async ({ client, connection, log }: MongoDbServer): Promise<readonly string[]> => {
  const own = getOwnDatabase(connection);
  // A database named in the connection is taken without asking, so it needs no right to list
  // databases, and it isn't compared with the hidden ones.
  if (own) return [own];

  try {
    const { databases } = await client.db('admin').admin().listDatabases({ nameOnly: true });
    const hidden = [...systemDatabases, connection['mongodbKeyVaultDatabase']];
    return databases.map(({ name }) => name).filter((name) => !hidden.includes(name));
  } catch (error) {
    log('error', 'Error while retrieving list of databases', String(error));
    const { username: user, source: db } = client.options.credentials ?? {};
    // Roles can only be looked up for a user who is logged in, and only a server that has answered
    // can be asked again.
    if (!user || !(error instanceof MongoServerError)) throw error;

    const { users } = await client.db('admin').command({ usersInfo: { user, db }, showPrivileges: true });
    const roles: readonly Document[] = [...(users[0]?.roles ?? []), ...(users[0]?.inheritedRoles ?? [])];
    // Several roles may name the same database, so each name is kept once. A role in "admin"
    // doesn't make that one a database to show.
    return [...new Set(roles.map((role) => String(role['db'])))].filter((name) => name !== 'admin');
  }
};

const listDatabase = async (
  { client }: MongoDbServer,
  dbName: string,
  request: ListingRequest,
): Promise<ContainerListing> => {
  const database = client.db(dbName);
  // With this option, the server also answers people who only have rights to single collections.
  const listed = await database
    .listCollections({}, { nameOnly: true, authorizedCollections: true })
    .toArray()
    .catch(unlessRefused([]));
  const offered = listed
    .filter(({ name }) => request.includeSystemCollection || !name.startsWith('system.'))
    .toSorted((left, right) => left.name.localeCompare(right.name, 'en'));

  const readable = await mapAtOnce(offered, async ({ name, type }) => {
    // An empty collection gives null and no error, so it counts as readable.
    const probe = () => database.collection(name).findOne({}, { projection: { _id: 1 } });
    // Each name becomes a list with one entry or none, which flat joins below. Views aren't
    // probed.
    return type !== 'view' && (await probe().then(() => true, unlessRefused(false))) ? [name] : [];
  });
  const views = offered.filter(({ type }) => type === 'view').map(({ name }) => name);
  return { dbName, dbCollections: readable.flat(), views };
};

/**
 * Makes a handler for a rejected promise. It is called with the substitute first, as in
 * catch(unlessRefused([])).
 */
export const unlessRefused =
  <Value>(instead: Value) =>
  (error: unknown): Value => {
    if (isRefusal(error)) return instead;
    throw error;
  };
