/*
 * Wraps the REST requests that read documents and index definitions without a query. Every request
 * goes through `get`, which adds the authorization, parses the JSON and rejects answers it can't
 * use, and those about one bucket pass `getOfBucket` first. Documents come back with their key but
 * unchecked content, so callers have to sort out what isn't an object.
 */
import { parseJsonText } from '../../../common/parseJson.ts';
import type { CouchbaseConnection } from '../../../config/connections/builtInConnections.ts';
import type { ServiceContext } from '../../../formats/databases/service.ts';
import type { Values } from '../../../formats/drafts/draft.ts';
import { isRecord, listRows } from '../../../model/objects.ts';
import type { SendRequest } from '../serverRequests.ts';
import { getAddresses } from './cluster.ts';

/** A document with its key, which isn't part of its content. */
export interface KeyedDocument<Content = Values> {
  readonly key: string;
  readonly content: Content;
}

export type RestApi = ReturnType<typeof createRestApi>;

/** The requests of the server's own console, which need no index. */
export const createRestApi = ({ connection }: ServiceContext, send: SendRequest) => {
  // Missing credentials are sent as empty texts, so it is up to the server to refuse them.
  const { couchbase_username = '', couchbase_password = '' } = connection as CouchbaseConnection;
  const origin = getAddresses(connection).rest;
  const authorization = `Basic ${Buffer.from(`${couchbase_username}:${couchbase_password}`).toString('base64')}`;

  const get = async (path: string): Promise<Values> => {
    const { statusCode, body } = await send(origin + path, { headers: { authorization } });
    const answer = parseJsonText(new TextDecoder().decode(body));
    // The answer `fallback_to_all_docs` is accepted whatever its status. It tells that no random
    // key can be chosen, and having no `key`, it makes `getRandomKey` give undefined.
    if (isRecord(answer) && (statusCode < 300 || answer['error'] === 'fallback_to_all_docs')) return answer;
    throw new Error(`The server answered ${path} with the status ${statusCode}.`);
  };
  // Only the bucket is encoded here, so a path must come encoded. A document key `a/b` has to be
  // sent as `a%2Fb`, or it would address another resource.
  const getOfBucket = (bucket: string, path = '') => get(`/pools/default/buckets/${encodeURIComponent(bucket)}${path}`);
  // Newer servers return a document as text.
  const readDocument = (key: string, { json }: Values): KeyedDocument<unknown> => ({
    key,
    content: typeof json === 'string' ? parseJsonText(json) : json,
  });

  return {
    // A bucket without statistics counts as empty.
    countDocuments: async (bucket: string) =>
      Number(listRows([(await getOfBucket(bucket))['basicStats']])[0]?.['itemCount'] ?? 0),
    /** Nothing if the bucket is empty, or the server can't choose one. */
    getRandomKey: async (bucket: string) => (await getOfBucket(bucket, '/localRandomKey'))['key'] as string | undefined,
    getDocument: async (bucket: string, key: string) =>
      readDocument(key, await getOfBucket(bucket, `/docs/${encodeURIComponent(key)}`)),
    // Starts at the first document and gives `limit` of them at most. Rows without a document are
    // left out.
    listDocuments: async (bucket: string, limit: number) =>
      listRows((await getOfBucket(bucket, `/docs?include_docs=true&skip=0&limit=${limit}`))['rows']).flatMap(
        ({ id, doc }) => (isRecord(doc) ? [readDocument(String(id), doc)] : []),
      ),
    /** The indexes of all buckets. */
    listIndexDefinitions: async () =>
      listRows((await get('/indexStatus'))['indexes']).map(({ definition }) => String(definition)),
  };
};
