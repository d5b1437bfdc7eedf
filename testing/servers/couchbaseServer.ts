import type { Cluster } from '../../workers/databases/couchbase/cluster.ts';
import { startJsonServer } from './httpServers.ts';

type Document = Readonly<Record<string, unknown>>;

interface StoredBucket {
  readonly documents: readonly Document[];
  /** Their statements. Without a primary one, the bucket can't be queried. */
  readonly indexes?: readonly string[];
}

/** The REST interface at the wire. The client's own protocol has no stand-in: `cluster` takes the place of its few calls. */
export const startCouchbase = async (buckets: Readonly<Record<string, StoredBucket>>, { failingKeys = 0 } = {}) => {
  let drawn = 0;
  const server = await startJsonServer(({ url: { pathname } }) => {
    const [, name = '', rest] = /^\/pools\/default\/buckets\/([^/]+)\/?(.*)/.exec(pathname) ?? [];
    const { documents = [] } = buckets[name] ?? {};
    if (pathname === '/indexStatus')
      return {
        indexes: Object.values(buckets).flatMap(({ indexes = [] }) => indexes.map((definition) => ({ definition }))),
      };
    if (rest === '') return { basicStats: { itemCount: documents.length } };
    if (rest === 'localRandomKey') return { ok: true, key: String(drawn++ % documents.length) };
    if (rest === 'docs') return { rows: documents.map((json) => ({ doc: { json } })) };

    const place = Number(rest?.slice('docs/'.length));
    return place < failingKeys ? 500 : { json: JSON.stringify(documents[place]) };
  });

  const statements: string[] = [];
  const query: Cluster['query'] = async (statement, [value] = []) => {
    statements.push(statement);
    const [, name, field] = /^SELECT .*FROM `(.+?)` AS d(?: WHERE d\.`(.+?)`)?/.exec(statement) ?? [];
    if (!name) return [];

    const { documents, indexes = [] } = buckets[name]!;
    if (!indexes.join().includes('PRIMARY')) throw Object.assign(new Error('No index available'), { code: 4000 });
    if (statement.includes('GROUP BY'))
      return [...new Set(documents.map((each) => each[field!]))].map((kind) => ({ kind }));

    const [limit, offset] = /LIMIT (\d+) OFFSET (\d+)/.exec(statement)!.slice(1).map(Number);
    return documents
      .filter((each) => !field || each[field] === value)
      .slice(offset, offset! + limit!)
      .map((d) => ({ d }));
  };
  const cluster: Cluster = {
    query,
    listBuckets: async () => Object.keys(buckets).map((name) => ({ name, ramQuotaMB: 256 })),
    close: async () => {},
  };
  return { ...server, cluster, statements };
};
