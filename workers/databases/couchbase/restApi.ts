import { parseJsonText } from '../../../common/parseJson.ts';
import type { CouchbaseConnection } from '../../../config/connections/builtInConnections.ts';
import type { ServiceContext } from '../../../formats/databases/service.ts';
import type { Values } from '../../../formats/drafts/draft.ts';
import { isRecord, listRows } from '../../../model/objects.ts';
import type { SendRequest } from '../serverRequests.ts';
import { getAddresses } from './cluster.ts';

/** A document's key is no part of it. */
export interface KeyedDocument<Content = Values> {
  readonly key: string;
  readonly content: Content;
}

export type RestApi = ReturnType<typeof createRestApi>;

/** What the server's own console asks. It needs no index. */
export const createRestApi = ({ connection }: ServiceContext, send: SendRequest) => {
  const { couchbase_username = '', couchbase_password = '' } = connection as CouchbaseConnection;
  const origin = getAddresses(connection).rest;
  const authorization = `Basic ${Buffer.from(`${couchbase_username}:${couchbase_password}`).toString('base64')}`;

  const get = async (path: string): Promise<Values> => {
    const { statusCode, body } = await send(origin + path, { headers: { authorization } });
    const answer = parseJsonText(new TextDecoder().decode(body));
    if (isRecord(answer) && (statusCode < 300 || answer['error'] === 'fallback_to_all_docs')) return answer;
    throw new Error(`The server answered ${path} with the status ${statusCode}.`);
  };
  const getOfBucket = (bucket: string, path = '') => get(`/pools/default/buckets/${encodeURIComponent(bucket)}${path}`);
  // Newer servers send a document as a text.
  const readDocument = (key: string, { json }: Values): KeyedDocument<unknown> => ({
    key,
    content: typeof json === 'string' ? parseJsonText(json) : json,
  });

  return {
    countDocuments: async (bucket: string) =>
      Number(listRows([(await getOfBucket(bucket))['basicStats']])[0]?.['itemCount'] ?? 0),
    /** Nothing where the bucket is empty, or the server can't choose. */
    getRandomKey: async (bucket: string) => (await getOfBucket(bucket, '/localRandomKey'))['key'] as string | undefined,
    getDocument: async (bucket: string, key: string) =>
      readDocument(key, await getOfBucket(bucket, `/docs/${encodeURIComponent(key)}`)),
    listDocuments: async (bucket: string, limit: number) =>
      listRows((await getOfBucket(bucket, `/docs?include_docs=true&skip=0&limit=${limit}`))['rows']).flatMap(
        ({ id, doc }) => (isRecord(doc) ? [readDocument(String(id), doc)] : []),
      ),
    /** Of all buckets. */
    listIndexDefinitions: async () =>
      listRows((await get('/indexStatus'))['indexes']).map(({ definition }) => String(definition)),
  };
};
