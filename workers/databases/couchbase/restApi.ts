import type { CouchbaseConnection } from '../../../config/connections/builtInConnections.ts';
import type { ServiceContext } from '../../../formats/databases/service.ts';
import { parseJsonText } from '../../../formats/jsonSchema/jsonSchema.ts';
import type { Values } from '../../../formats/drafts/draft.ts';
import { isRecord, listRows } from '../../../model/objects.ts';
import type { SendRequest } from '../serverRequests.ts';
import { parseHost } from './cluster.ts';

export type RestApi = ReturnType<typeof createRestApi>;

/** What the server's own console asks. It needs no index. */
export const createRestApi = ({ connection }: ServiceContext, send: SendRequest) => {
  const { port, couchbase_username = '', couchbase_password = '' } = connection as CouchbaseConnection;
  const { host, isSecure } = parseHost(connection.host);
  const origin = isSecure ? `https://${host}:${port || 18_091}` : `http://${host}:${port || 8091}`;
  const authorization = `Basic ${Buffer.from(`${couchbase_username}:${couchbase_password}`).toString('base64')}`;

  const get = async (path: string): Promise<Values> => {
    const { statusCode, body } = await send(origin + path, { headers: { authorization } });
    const answer = parseJsonText(new TextDecoder().decode(body));
    if (isRecord(answer) && (statusCode < 300 || answer['error'] === 'fallback_to_all_docs')) return answer;
    throw new Error(`The server answered ${path} with the status ${statusCode}.`);
  };
  const getOfBucket = (bucket: string, path = '') => get(`/pools/default/buckets/${encodeURIComponent(bucket)}${path}`);
  // Newer servers send a document as a text.
  const readDocument = ({ json }: Values): unknown => (typeof json === 'string' ? parseJsonText(json) : json);

  return {
    countDocuments: async (bucket: string) =>
      Number(listRows([(await getOfBucket(bucket))['basicStats']])[0]?.['itemCount'] ?? 0),
    /** Nothing where the bucket is empty, or the server can't choose. */
    getRandomKey: async (bucket: string) => (await getOfBucket(bucket, '/localRandomKey'))['key'] as string | undefined,
    getDocument: async (bucket: string, key: string) =>
      readDocument(await getOfBucket(bucket, `/docs/${encodeURIComponent(key)}`)),
    listDocuments: async (bucket: string, limit: number) =>
      listRows((await getOfBucket(bucket, `/docs?include_docs=true&skip=0&limit=${limit}`))['rows']).flatMap(
        ({ doc }) => (isRecord(doc) ? [readDocument(doc)] : []),
      ),
    /** Of all buckets. */
    listIndexDefinitions: async () =>
      listRows((await get('/indexStatus'))['indexes']).map(({ definition }) => String(definition)),
  };
};
