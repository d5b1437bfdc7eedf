/*
 * Runs two listeners for a test: an HTTP server that answers management paths and queries from
 * buckets in memory, and a key-value socket that signs the client in and tells it the ports of the
 * services. A query goes through the optional interceptor first, then to a small matcher for the
 * expected statements. The caller gets the connection settings, the growing list of statements and
 * a function that stops both listeners.
 */
import { createServer } from 'node:net';
import { serveKeyValue } from './couchbaseWire.ts';
import { startJsonServer } from './httpServers.ts';
import { listen } from './listen.ts';

type Document = Readonly<Record<string, unknown>>;

interface StoredBucket {
  /** The documents. Their keys are "k" and the index. */
  readonly documents: readonly Document[];
  /** The statements of the indexes. A bucket can only be queried with a primary one. */
  readonly indexes?: readonly string[];
}

type Buckets = Readonly<Record<string, StoredBucket>>;

interface CouchbaseOptions {
  /** The number of documents at the beginning that can't be fetched by their keys. */
  readonly failingKeys?: number;
  /** Called for each statement first. A returned value replaces the server's answer. */
  readonly intercept?: (statement: string) => object | undefined;
}

/**
 * Imitates a server for the real client, and answers the few queries that it sends. Other statements are only recorded.
 */
export const startCouchbase = async (buckets: Buckets, { failingKeys = 0, intercept }: CouchbaseOptions = {}) => {
  const statements: string[] = [];
  const answerRest = createRestAnswers(buckets, failingKeys);
  const web = await startJsonServer(({ url: { pathname }, body }) => {
    if (pathname !== '/query/service') return answerRest(pathname);

    const { statement, args: [value] = [] } = JSON.parse(body);
    statements.push(statement);
    // The status comes first so that an answer can replace it: the one from `refuse` turns
    // "success" into "fatal".
    return { status: 'success', ...(intercept?.(statement) ?? query(buckets, statement, value)) };
  });
  const { host, port } = web;
  const keyValue = await listen(
    createServer((socket) => {
      // Management and queries share the HTTP port. The HTTP server has to be started first, since
      // its port is announced here.
      const services = { kv: socket.localPort, mgmt: port, n1ql: port };
      serveKeyValue(socket, 'secret', { rev: 1, nodesExt: [{ thisNode: true, hostname: host, services }] });
    }),
  );

  const stop = async () => void (await Promise.all([web.stop(), keyValue.stop()]));
  const connection = { host, port, kv_port: keyValue.port, couchbase_username: 'ann', couchbase_password: 'secret' };
  return { connection, statements, stop, [Symbol.asyncDispose]: stop };
};

export const refuse = (code: number, msg: string) => ({ status: 'fatal', errors: [{ code, msg }] });

/** The client ends its process if one of these is missing. */
const bucketSettings = {
  uuid: '1',
  bucketType: 'membase',
  evictionPolicy: 'valueOnly',
  conflictResolutionType: 'seqno',
  quota: { rawRAM: 256 * 2 ** 20 },
  replicaNumber: 1,
  controllers: {},
  nodes: [],
};

/**
 * Keeps a counter across requests, so that "random" keys are predictable: with three documents
 * they are k0, k1, k2, then k0 again.
 */
const createRestAnswers = (buckets: Buckets, failingKeys: number) => {
  let drawn = 0;

  return (path: string): object | number => {
    if (path === '/pools/default/buckets') return Object.keys(buckets).map((name) => ({ name, ...bucketSettings }));
    if (path === '/indexStatus') {
      const definitions = Object.values(buckets).flatMap(({ indexes = [] }) => indexes);
      return { indexes: definitions.map((definition) => ({ definition })) };
    }

    // "/pools/default/buckets/shop/docs/k2" gives the name "shop" and the rest "docs/k2". An
    // unknown bucket counts as one without documents.
    const [, name = '', rest] = /^\/pools\/default\/buckets\/([^/]+)\/?(.*)/.exec(path) ?? [];
    const { documents = [] } = buckets[decodeURIComponent(name)] ?? {};
    if (rest === '') return { basicStats: { itemCount: documents.length } };
    if (rest === 'localRandomKey') return { ok: true, key: `k${drawn++ % documents.length}` };
    if (rest === 'docs') return { rows: documents.map((json, place) => ({ id: `k${place}`, doc: { json } })) };

    // "docs/k2" gives 2. With two failing keys, k0 and k1 are answered with 500, and k2 with its
    // document as JSON text. The list under "docs" still contains the failing ones.
    const place = Number(rest?.slice('docs/k'.length));
    return place < failingKeys ? 500 : { json: JSON.stringify(documents[place]) };
  };
};

const query = (buckets: Buckets, statement: string, value: unknown): object => {
  // Takes the bucket and, if there is a condition, its field. A backtick within the field is
  // doubled in the statement, so "a``b" means "a`b".
  const [, name, quoted] =
    /^SELECT .*FROM `(.+?)` AS d(?: WHERE (?:TYPE\()?d\.`((?:[^`]|``)+)`)?/.exec(statement) ?? [];
  // A statement of another form succeeds without rows.
  if (!name) return { results: [] };

  const field = quoted?.replaceAll('``', '`') ?? '';
  const { documents, indexes = [] } = buckets[name]!;
  if (!indexes.join().includes('PRIMARY')) return refuse(4000, 'No index available');
  if (statement.includes('GROUP BY')) {
    // The distinct values of the field, in the order of their first appearance.
    return { results: [...new Set(documents.map((each) => each[field]))].map((kind) => ({ kind })) };
  }

  const [limit, offset] = /LIMIT (\d+) OFFSET (\d+)/.exec(statement)!.slice(1).map(Number);
  // Objects, lists and null count as no kind as well, since `typeof` gives "object" for them.
  const isOfNoKind = (kind: unknown): boolean => kind === undefined || kind === '' || typeof kind === 'object';
  const isMeant = statement.includes(' WHERE TYPE(') ? isOfNoKind : (kind: unknown) => kind === value;
  // Ids are given before filtering, so they stay the keys under which the documents can be
  // fetched. LIMIT and OFFSET apply afterwards: of the matches k1, k4 and k6, "LIMIT 2 OFFSET 1"
  // returns k4 and k6.
  const rows = documents.map((d, place) => ({ d, docid: `k${place}` })).filter(({ d }) => !field || isMeant(d[field]));
  return { results: rows.slice(offset, offset! + limit!) };
};
