/*
 * Opens one container of blobs through Azure's client library, while the HTTP requests go through
 * the program's own `send`. The connection is first resolved to an account, the container's
 * address and a starting location; then the client gets a shared key, a token within the address,
 * or neither. Listings come in portions that a cursor continues, and file contents are read as
 * ranges of bytes.
 */
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { ContainerClient, type IHttpClient, StorageSharedKeyCredential } from '@azure/storage-blob';
import { azureAuthMethods, type CloudConnection } from '../../config/connections/cloudConnections.ts';
import type { SendRequest } from '../databases/serverRequests.ts';
import { type Location, parseLocation, portionLength, toFile, toFolder } from './store.ts';
import type { Storage, StoreContext } from './store.ts';

/** Also works for a Data Lake, which answers like a storage of blobs, with the same keys. */
export const openAzureStorage = ({ connection, send }: StoreContext): Storage => {
  const { account, address, location } = locate(connection);
  const { authMethod = azureAuthMethods.key, storageAccessKey } = connection;
  // Other methods have no entry here, so the token is undefined and the address stays bare.
  const token = {
    [azureAuthMethods.signature]: connection.sharedAccessSignature,
    [azureAuthMethods.containerToken]: connection.containerSharedAccessToken,
  }[authMethod];
  const hasKey = authMethod === azureAuthMethods.key && storageAccessKey;
  const client = new ContainerClient(
    // The portal shows a token alone, with a question mark, and as a complete address.
    token ? `${address}?${token.trim().replace(/^.*\?/, '')}` : address,
    hasKey ? new StorageSharedKeyCredential(account, storageAccessKey) : undefined,
    { httpClient: createHttpClient(send), retryOptions: { maxTries: 1 } },
  );

  return {
    location,
    list: async ({ folder: prefix, cursor: continuationToken }) => {
      const pages = client
        .listBlobsByHierarchy('/', { prefix })
        .byPage({ continuationToken, maxPageSize: portionLength });
      // The loop returns in its first turn: one call gives one page, and the caller passes the
      // cursor back for the next. An empty cursor becomes undefined, which marks the last page.
      for await (const { segment, continuationToken: cursor } of pages) {
        const folders = (segment.blobPrefixes ?? []).map(({ name }) => toFolder(name));
        const files = segment.blobItems.map(({ name, properties }) => toFile(name, properties.contentLength));
        return { entries: [...folders, ...files], cursor: cursor || undefined };
      }
      return { entries: [] };
    },
    readRange: async (path, { fromByte, toByte }) => {
      // `toByte` is included, but the client wants a count: bytes 0 to 99 are 100 bytes.
      const { readableStreamBody } = await client.getBlobClient(path).download(fromByte, toByte - fromByte + 1);
      return readableStreamBody ? buffer(readableStreamBody) : new Uint8Array();
    },
  };
};

/** On servers other than Azure's own, the path begins with the account. */
const locate = ({ path = '', storageAccount }: CloudConnection) => {
  // The abfs form names the container before the host, as container@host/folder. It is reordered
  // to host/container/folder, so that one parser handles both.
  const given = parseLocation(path.replace(/^abfss?:\/\/([^@/]+)@([^/]+)/, 'https://$2/$1'));
  // An account named in the connection wins over the one in the host's name.
  const account = storageAccount || /\/\/(\w+)\.(?:blob|dfs)\./.exec(given.origin ?? '')?.[1] || '';
  if (!/^[a-z\d]+$/.test(account)) throw new Error('Name the storage account, in small letters and digits.');

  // Blob requests need the blob host, so the host of a Data Lake is exchanged for it.
  const origin = given.origin?.replace('.dfs.', '.blob.') ?? `https://${account}.blob.core.windows.net`;
  // With the account `shop` and the path `shop/data/raw`, `shop` was first read as the container.
  // The rest is then parsed again to find `data`, and the account goes back into the address.
  const isInPath = given.container === account && !origin.includes(`//${account}.`);
  const location: Location = isInPath ? parseLocation(given.folder) : given;
  const address = [origin, ...(isInPath ? [account] : []), encodeURIComponent(location.container)].join('/');
  return { account, address, location };
};

const createHttpClient = (send: SendRequest): IHttpClient => ({
  sendRequest: async (request) => {
    request.headers.remove('accept-encoding');
    const answer = await send(request.url, { method: request.method, headers: request.headers.toJson() });
    // The clone supplies a header object of the library's own kind. Unless it were emptied,
    // headers of the request would seem to be part of the answer.
    const headers = request.headers.clone();
    for (const name of headers.headerNames()) headers.remove(name);
    for (const [name, value] of Object.entries(answer.headers)) headers.set(name, String(value));

    // The body is already complete in memory. The library lists the statuses for which it expects
    // a stream, which `readRange` then collects; for all others it gets text to parse.
    const body = Buffer.from(answer.body);
    return {
      request,
      status: answer.statusCode,
      headers,
      ...(request.streamResponseStatusCodes?.has(answer.statusCode)
        ? { readableStreamBody: Readable.from(body) }
        : { bodyAsText: body.toString() }),
    };
  },
});
