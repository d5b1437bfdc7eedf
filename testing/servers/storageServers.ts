/*
 * Starts three kinds of cloud storage that hold the given files, and returns connection settings
 * that lead to them. The S3 and Azure servers are separate processes, started by `startProgram`
 * and filled through their own client libraries. The Google one is an HTTP server in this process
 * that answers straight from `files`. Each result must be disposed, which stops the server and,
 * where there is a temporary folder, deletes it afterwards.
 */
import { spawn } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { type CloudConnection, cloudTypes } from '../../config/connections/cloudConnections.ts';
import { mapAtOnce } from '../../common/mapAtOnce.ts';
import { listen } from './listen.ts';

/** The files by their paths in the bucket "files". */
export type StoredFiles = Readonly<Record<string, string | Uint8Array>>;

export interface TestStorage extends AsyncDisposable {
  readonly connection: CloudConnection;
}

/** Starts a server that refuses a wrong key id, but not a wrong secret. */
export const startS3 = async (files: StoredFiles): Promise<TestStorage> => {
  const { CreateBucketCommand, PutObjectCommand, S3Client } = await import('@aws-sdk/client-s3');
  const folder = mkdtempSync(join(tmpdir(), 's3-'));
  // The server marks its pages with an outdated cipher.
  const server = await startProgram(['--openssl-legacy-provider', inModules('s3rver/bin/s3rver.js')], {
    words: ['-d', folder, '-a', '127.0.0.1', '-p', '0'],
  });
  const credentials = { accessKeyId: 'S3RVER', secretAccessKey: 'S3RVER' };
  const client = new S3Client({ endpoint: server.origin, region: 'local', credentials, forcePathStyle: true });
  await client.send(new CreateBucketCommand({ Bucket: 'files' }));
  await mapAtOnce(Object.entries(files), ([Key, Body]) =>
    client.send(new PutObjectCommand({ Bucket: 'files', Key, Body })),
  );
  client.destroy();

  return {
    connection: { ...cloud(cloudTypes.s3, `${server.origin}/files`), ...credentials },
    // The folder can go only after the process has ended, since that may still write to it.
    [Symbol.asyncDispose]: () => server.stop().then(() => rmSync(folder, { recursive: true })),
  };
};

export const startAzureStorage = async (files: StoredFiles): Promise<TestStorage & { readonly signature: string }> => {
  const { ContainerClient, ContainerSASPermissions, StorageSharedKeyCredential } = await import('@azure/storage-blob');
  const storageAccount = 'shop';
  // An account key has to be Base64, because the client decodes it before signing.
  const storageAccessKey = btoa('a key of the account');
  const server = await startProgram([inModules('azurite/dist/src/blob/main.js')], {
    words: '--blobHost 127.0.0.1 --blobPort 0 --inMemoryPersistence --disableTelemetry --skipApiVersionCheck'.split(
      ' ',
    ),
    env: { AZURITE_ACCOUNTS: `${storageAccount}:${storageAccessKey}` },
  });
  // On one local host, the account is the first part of the path instead of a part of the host
  // name.
  const path = `${server.origin}/${storageAccount}/files`;
  const client = new ContainerClient(path, new StorageSharedKeyCredential(storageAccount, storageAccessKey));
  await client.create();
  for (const [name, body] of Object.entries(files)) await client.getBlockBlobClient(name).uploadData(Buffer.from(body));
  // The signed address allows reading and listing for an hour, 3,600,000 ms.
  const expiresOn = new Date(Date.now() + 3_600_000);

  return {
    connection: { ...cloud(cloudTypes.azure, path), storageAccount, storageAccessKey },
    signature: await client.generateSasUrl({ permissions: ContainerSASPermissions.parse('rl'), expiresOn }),
    [Symbol.asyncDispose]: server.stop,
  };
};

/**
 * Imitates a storage, with two entries on a page. A test that uses it must also redirect Google's address for tokens
 * here.
 */
export const startGoogleStorage = async (files: StoredFiles): Promise<TestStorage & { readonly origin: string }> => {
  const server = await listen(
    createServer(({ url = '', headers }, response) => {
      const { pathname, searchParams: query } = new URL(url, 'http://any');
      const answer = (status: number, body: object) =>
        void response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
      // This comes before the check of the header, because a client has no token yet when it asks
      // for one.
      if (pathname === '/token') return answer(200, { access_token: 'granted', expires_in: 3600 });
      if (headers.authorization !== 'Bearer granted') return answer(401, { error: { message: 'Invalid Credentials' } });
      if (pathname === '/storage/v1/b/files/o')
        return answer(200, listGoogleFiles(files, query.get('prefix') ?? '', Number(query.get('pageToken'))));

      // A name arrives as one encoded part: `logs%2F1.json` is the file `logs/1.json`.
      const file = files[decodeURIComponent(pathname.replace('/storage/v1/b/files/o/', ''))];
      if (file === undefined) return answer(404, { error: { message: 'The specified bucket does not exist.' } });
      // The end of a range is included: `bytes=0-99` becomes 0 and 99, and the `to + 1` below
      // makes that 100 bytes.
      const [from, to = 0] = headers.range?.match(/\d+/g)?.map(Number) ?? [];
      // Compressed files are unpacked for clients that don't accept them, and then sent as a whole.
      const isPacked = file[0] === 0x1f;
      if (isPacked && headers['accept-encoding'] !== 'gzip') return void response.end(gunzipSync(file));
      response
        .writeHead(206, isPacked ? { 'content-encoding': 'gzip' } : {})
        .end(Buffer.from(file).subarray(from, to + 1));
    }),
  );
  const folder = mkdtempSync(join(tmpdir(), 'google-'));
  // The connection holds the path of this file, not the key. A client signs its request for a
  // token with the key, so it has to be a real one.
  const privateKey = join(folder, 'key.json');
  const key = generateKeyPairSync('rsa', { modulusLength: 2048 }).privateKey.export({ type: 'pkcs8', format: 'pem' });
  writeFileSync(privateKey, JSON.stringify({ client_email: 'reader@example.com', private_key: key }));
  const origin = `http://${server.host}:${server.port}`;

  return {
    origin,
    connection: { ...cloud(cloudTypes.google, `${origin}/files`), privateKey },
    [Symbol.asyncDispose]: () => server.stop().then(() => rmSync(folder, { recursive: true })),
  };
};

const listGoogleFiles = (files: StoredFiles, prefix: string, from: number) => {
  const inside = Object.keys(files).filter((name) => name.startsWith(prefix));
  // Cuts names after the first slash behind the prefix, so that a folder appears once. Without a
  // prefix, `a.json`, `logs/1.json` and `logs/2.json` become `a.json` and `logs/`; with `logs/`,
  // the two files themselves are left.
  const all = [...new Set(inside.map((name) => prefix + name.slice(prefix.length).replace(/\/.*/, '/')))];
  // Folders and files share the pages. Of five entries, `from` 2 gives the third and fourth with
  // the token "4", and `from` 4 gives the last without a token.
  const page = all.slice(from, from + 2);
  return {
    prefixes: page.filter((name) => name.endsWith('/')),
    items: page.flatMap((name) => (files[name] ? { name, size: String(Buffer.from(files[name]).length) } : [])),
    ...(from + 2 < all.length && { nextPageToken: String(from + 2) }),
  };
};

export const cloud = (connectionType: string, path: string): CloudConnection => ({
  name: 'Events',
  target: 'JSON',
  connectionSourceType: 'cloud',
  connectionType,
  path,
});

const inModules = (path: string): string => join(import.meta.dirname, '../../node_modules', path);

/** Starts a program, which prints its address when it is ready. */
const startProgram = async (program: readonly string[], more: { readonly words: string[]; readonly env?: object }) => {
  const child = spawn(process.execPath, [...program, ...more.words], {
    env: { ...process.env, ...more.env },
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  // Listening starts at once, because an exit before that would be missed. A failed start and
  // `stop` both wait for this promise.
  const exit = once(child, 'exit');
  const origin = await new Promise<string>((resolve, reject) => {
    void exit.then(() => reject(new Error(`${program.at(-1)} didn't start`)));
    // A port can't start with 0 here, so a printed port 0, which was only the request, isn't taken
    // for the address.
    child.stdout.on('data', (text) => {
      const [address] = /127\.0\.0\.1:[1-9]\d*/.exec(String(text)) ?? [];
      if (address) resolve(`http://${address}`);
    });
  });
  return { origin, stop: async () => void (child.kill('SIGKILL'), await exit) };
};
