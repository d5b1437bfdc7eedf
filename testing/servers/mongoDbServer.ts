/*
 * Answers the commands of a MongoDB client from plain objects in memory. A command first passes
 * `intercept`, then the greeting and login answers, then the check for a login, and what is left
 * is recorded in `commands` and run on the store. The login state belongs to one connection, while
 * the store, its cursors and `commands` are shared by the connections of a server. Reads run as
 * pipelines and go out in portions; writes change `databases` in place, so a test can look at the
 * result there.
 */
import { createServer, type Socket } from 'node:net';
import { createServer as createTlsServer, type TlsOptions } from 'node:tls';
import { aggregate } from 'mingo';
import { type Document, Long } from 'mongodb';
import { isEqual } from '../../common/records.ts';
import { listen } from './listen.ts';
import { createSignIn, serveCommands } from './mongoDbWire.ts';

interface StoredCollection {
  documents?: Document[];
  /** The options of `create`: a validator, or `viewOn` and `pipeline` for a view. */
  options?: Document;
  indexes?: Document[];
}

type Database = Record<string, StoredCollection>;

interface MongoDbOptions {
  readonly databases?: Record<string, Database>;
  /** The password of every user. Without one, no login is required. */
  readonly password?: string;
  readonly tls?: TlsOptions;
  /** Called for each command first. It can replace the server's answer, or prevent any. */
  readonly intercept?: (command: Document) => Document | 'silence' | undefined;
}

/**
 * Imitates a server for the real driver, and stores data in `databases`. It can't test validators or sharding, which
 * are only recorded in `commands`.
 */
export const startMongoDb = async ({ databases = {}, password, tls, intercept }: MongoDbOptions = {}) => {
  const commands: Document[] = [];
  const store = createStore(databases);

  const serve = (socket: Socket): void => {
    const signIn = createSignIn(password ?? '');
    const answer = (name: string, command: Document): Document => {
      if (/^(hello|ismaster)$/i.test(name)) return greeting;
      if (name === 'saslStart') return signIn.start(command);
      if (name === 'saslContinue') return signIn.finish(command);
      if (name === 'buildInfo' || name === 'buildinfo') return { version: '7.0.14' };
      if (name === 'ping' || name === 'endSessions') return {};
      if (password && !signIn.isSignedIn()) return refuse(13, `Command ${name} requires authentication`);

      commands.push(command);
      return store(name, command);
    };
    serveCommands(socket, (command) => {
      const given = intercept?.(command);
      // The first key of a command is its name: `{ find: 'orders', $db: 'shop' }` is a `find`.
      // `ok: 1` stands first so that the `ok: 0` of a refusal, or of an intercepted answer,
      // replaces it.
      return given === 'silence' ? undefined : { ok: 1, ...(given ?? answer(Object.keys(command)[0]!, command)) };
    });
  };
  return { ...(await listen(tls ? createTlsServer(tls, serve) : createServer(serve))), databases, commands };
};

const greeting = {
  ismaster: true,
  isWritablePrimary: true,
  minWireVersion: 0,
  maxWireVersion: 21,
  maxBsonObjectSize: 2 ** 24,
  maxMessageSizeBytes: 48_000_000,
  maxWriteBatchSize: 100_000,
  saslSupportedMechs: ['SCRAM-SHA-256'],
};

export const refuse = (code: number, errmsg: string): Document => ({ ok: 0, code, errmsg });

const createStore = (databases: Record<string, Database>) => {
  // A cursor's id is its place in this list. Place 0 is taken from the start, because the id 0
  // tells a client that nothing is left to fetch.
  const cursors: Document[][] = [[]];
  const portion = (id: number, key: string): Document => {
    // Of 1200 documents, this takes 500, 500 and 200. The first two answers carry the cursor's id,
    // and the third carries 0, as does the first answer for 500 documents or fewer.
    const documents = cursors[id]!.splice(0, 500);
    return { cursor: { [key]: documents, id: Long.fromNumber(cursors[id]!.length > 0 ? id : 0), ns: 'any.any' } };
  };
  // The copy is needed because `portion` empties the array it reads from, and `read` can return
  // the stored array itself, for example for an empty pipeline.
  const list = (documents: readonly Document[]) => portion(cursors.push([...documents]) - 1, 'firstBatch');

  return (name: string, { $db, [name]: subject, ...rest }: Document): Document => {
    const database = databases[$db] ?? {};
    // Adds the database and the collection if they are missing, so only commands that write call
    // it. Reads use `database` and leave nothing behind.
    const open = () => ((databases[$db] = database)[subject] ??= {});
    const { filter = {}, sort, limit, validator, indexes, index, documents, pipeline, query = {} } = rest;
    switch (name) {
      case 'listDatabases':
        return { databases: ['admin', 'local', ...Object.keys(databases)].map((each) => ({ name: each })) };
      case 'listCollections':
        return list(select(Object.entries(database).map(describe), [{ $match: filter }]));
      case 'listIndexes':
        return list([{ v: 2, key: { _id: 1 }, name: '_id_' }, ...(database[subject]?.indexes ?? [])]);
      case 'count':
        return { n: read(database, subject, [{ $match: query }]).length };
      case 'find':
        // A missing `sort` and a `limit` of 0 put a falsy value here instead of a stage, and
        // `select` drops those.
        return list(read(database, subject, [{ $match: filter }, sort && { $sort: sort }, limit && { $limit: limit }]));
      case 'aggregate':
        return list(read(database, subject, pipeline));
      case 'getMore':
        return portion(Number(subject), 'nextBatch');
      case 'create':
        if (hasTwoTypes(validator)) return refuse(9, "Cannot specify both $jsonSchema keywords 'type' and 'bsonType'");
        if (database[subject]) return refuse(48, `Collection ${$db}.${subject} already exists.`);
        open().options = rest;
        return {};
      case 'collMod':
        if (hasTwoTypes(validator)) return refuse(9, "Cannot specify both $jsonSchema keywords 'type' and 'bsonType'");
        if (!database[subject]) return refuse(26, 'ns does not exist');
        open().options = { ...open().options, ...rest, ...(validator && { validator }) };
        return {};
      case 'createIndexes':
        return createIndexes((open().indexes ??= []), indexes);
      case 'dropIndexes':
        if (!open().indexes?.some((each) => each['name'] === index)) return refuse(27, 'index not found');
        open().indexes = open().indexes!.filter((each) => each['name'] !== index);
        return {};
      case 'insert':
        return insert((open().documents ??= []), documents);
      case 'usersInfo':
        return { users: [] };
      case 'rolesInfo':
        return { roles: [] };
      default:
        return onlyNoted.includes(name) ? {} : refuse(59, `no such command: '${name}'`);
    }
  };
};

/**
 * Searches nested schemas and arrays too. Both values must be strings, because under `properties`
 * the two words can be names of fields, whose values are schemas: `{ properties: { type: {},
 * bsonType: {} } }` passes.
 */
const hasTwoTypes = (schema: unknown): boolean => {
  if (typeof schema !== 'object' || schema === null) return false;
  const { type, bsonType } = schema as Document;
  return (typeof type === 'string' && typeof bsonType === 'string') || Object.values(schema).some(hasTwoTypes);
};

/** Creating an existing index again succeeds without any effect, but an index can't replace another. */
const createIndexes = (stored: Document[], indexes: readonly Document[]): Document => {
  for (const index of indexes) {
    const { name, key } = index;
    const existing = stored.find((each) => each['name'] === name);
    // With `{ name: 'a', key: { x: 1 } }` stored, a request for 'a' with the key `{ y: 1 }` gets
    // 86, and one for 'b' with the key `{ x: 1 }` gets 85 below.
    if (existing && !isEqual(existing, index)) {
      return refuse(86, `An existing index has the same name as the requested index: "${name}"`);
    }
    const other = stored.find((each) => each['name'] !== name && isEqual(each['key'], key));
    if (other) return refuse(85, `Index already exists with a different name: ${other['name']}`);
    if (!existing) stored.push(index);
  }
  return {};
};

const insert = (stored: Document[], documents: readonly Document[]): Document => {
  // Ids are compared as text, because a `Set` would tell two equal `ObjectId` objects apart.
  const ids = new Set(stored.map(({ _id }) => String(_id)));
  // A duplicate doesn't stop the rest. The ids 1, 1 and 2 in an empty collection give `n: 2` and
  // one error with `index: 1`, the place in the command.
  const writeErrors = documents.flatMap((document, index) => {
    if (ids.has(String(document['_id']))) return { index, code: 11_000, errmsg: 'E11000 duplicate key error' };
    ids.add(String(document['_id']));
    stored.push(document);
    return [];
  });
  return { n: documents.length - writeErrors.length, ...(writeErrors.length > 0 && { writeErrors }) };
};

const onlyNoted = ['killCursors', 'enableSharding', 'shardCollection', 'createRole', 'grantRolesToUser'];

const describe = ([name, { options = {} }]: [string, StoredCollection]): Document => ({
  name,
  type: options['viewOn'] ? 'view' : 'collection',
  options,
});

/**
 * Reads a view by running its own pipeline on its source first, then `stages`. The source can be a
 * view as well, and an unknown name reads as empty.
 */
const read = (database: Database, name: string, stages: readonly Document[]): readonly Document[] => {
  const { documents = [], options: { viewOn, pipeline } = {} } = database[name] ?? {};

  return select(viewOn ? read(database, viewOn, pipeline) : documents, stages);
};

/** The library's own `$sample` could return the same document twice. */
const select = (documents: readonly Document[], stages: readonly Document[]): readonly Document[] =>
  stages
    .filter(Boolean)
    .reduce<readonly Document[]>(
      (rest, stage) => (stage['$sample'] ? rest.slice(0, stage['$sample'].size) : aggregate([...rest], [stage])),
      documents,
    );
