/*
 * Lists and reads a bucket with Google's client library, while the requests themselves go through
 * the application's own send function. An adapter makes that function look like fetch, and is
 * handed to the client both in its transport options and by an interceptor. Listing returns one
 * level and one page at a time, and reading returns exact byte ranges of the stored form.
 */
import { readFile } from 'node:fs/promises';
import { Storage as GoogleStorage } from '@google-cloud/storage';
import { Readable } from 'node:stream';
import type { SendRequest } from '../databases/serverRequests.ts';
import { parseLocation, portionLength, toFile, toFolder, type Storage, type StoreContext } from './store.ts';

export const openGoogleStorage = async ({ connection, send }: StoreContext): Promise<Storage> => {
  const location = parseLocation(connection.path);
  const fetchImplementation = createFetch(send);
  const bucket = new GoogleStorage({
    ...(location.origin && { apiEndpoint: location.origin, useAuthWithCustomEndpoint: true }),
    ...(connection.privateKey && { credentials: await readKeyFile(connection.privateKey) }),
    // Reading a bucket needs no project, but the client would search for one.
    projectId: 'none',
    retryOptions: { autoRetry: false },
    clientOptions: { transporterOptions: { fetchImplementation } },
    interceptors_: [{ resolved: async (request) => ({ ...request, fetchImplementation }) }],
  }).bucket(location.container);

  return {
    location,
    list: async ({ folder: prefix, cursor: pageToken }) => {
      // The delimiter groups deeper names into prefixes, which become the folders. Without
      // automatic paging, one call gives one page, and the caller continues with the cursor.
      const query = { prefix, delimiter: '/', autoPaginate: false, maxResults: portionLength };
      // The prefixes are only in the raw answer, the third element.
      const [files, , answer] = await bucket.getFiles({ ...query, ...(pageToken && { pageToken }) });
      const { prefixes = [], nextPageToken } = (answer as { data: { prefixes?: string[]; nextPageToken?: string } })
        .data;
      const entries = [...prefixes.map(toFolder), ...files.map(({ name, metadata }) => toFile(name, metadata.size))];
      return { entries, cursor: nextPageToken };
    },
    // Both ends are inclusive, so 0 to 9 gives ten bytes. A checksum of the whole file can't match
    // a part of it, hence no validation. Unpacking would change the length, which the caller
    // compares with the range.
    readRange: async (path, { fromByte: start, toByte: end }) =>
      (await bucket.file(path).download({ start, end, validation: false, decompress: false }))[0],
  };
};

/** The parser's message about a damaged file could contain the key. */
const readKeyFile = async (path: string) => {
  // Outside the try block, so that a missing or unreadable file is reported with its own error.
  const text = await readFile(path, 'utf8');
  try {
    const { client_email, private_key } = JSON.parse(text) as Record<string, string | undefined>;
    if (client_email && private_key) return { client_email, private_key };
  } catch {
    // The error below applies to this case, too.
  }
  throw new Error(`${path} is no key file of a service account.`);
};

const createFetch =
  (send: SendRequest): typeof fetch =>
  async (address, { method = 'GET', headers: given, body } = {}) => {
    // A compressed file would be unpacked for other clients, and then have neither its size nor ranges.
    const encoding = new URL(String(address)).searchParams.get('alt') === 'media' ? 'gzip' : 'identity';
    // Headers turns names into lower case, so this value replaces one that the client has set
    // under another spelling.
    const headers = { ...Object.fromEntries(new Headers(given)), 'accept-encoding': encoding };
    const answer = await send(String(address), { method, headers, body: body ? String(body) : undefined });
    const fields = Object.entries(answer.headers).map(([name, value]): [string, string] => [name, String(value)]);
    const bytes = Buffer.from(answer.body);
    // A Response with a status such as 204 must have no body, and its constructor throws even for
    // an empty one.
    const response = new Response(bytes.length > 0 ? bytes : null, {
      status: answer.statusCode,
      headers: fields,
    });
    // The client expects a download as a stream of Node.js.
    return Object.defineProperty(response, 'body', { value: Readable.from(bytes) });
  };
