/*
 * Runs the cloud storages against local servers that hold the same few files, from listing a
 * folder to the schemas that a download leaves on disk. The tests for S3 and Azure go through the
 * whole service with `readAll` and compare with one shared `expected`. Google's storage is opened
 * directly, to see its pages and ranges. The others check single rules of fetching: the limit for
 * unpacked data, the names of local copies, and keys with dots.
 */
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { jsonTarget as target } from '../../config/builtInTargets.ts';
import { azureAuthMethods, type CloudConnection, cloudTypes } from '../../config/connections/cloudConnections.ts';
import type { ServiceContext } from '../../formats/databases/service.ts';
import { createAvroFile, createParquetFile } from '../../testing/dataFiles.ts';
import { startProxy } from '../../testing/servers/httpServers.ts';
import { openService } from '../../testing/servers/openService.ts';
import { cloud, startAzureStorage, startGoogleStorage, startS3 } from '../../testing/servers/storageServers.ts';
import { startTableServer } from '../../testing/servers/tableServer.ts';
import { createServerRequests } from '../databases/serverRequests.ts';
import { cloudService } from './cloudService.ts';
import { download } from './download.ts';
import { fetchFile } from './fetchFiles.ts';
import { openGoogleStorage } from './googleStorage.ts';
import type { Storage } from './store.ts';

const $schema = 'http://json-schema.org/draft-07/schema#';
/**
 * The names hold a space, a plus and an umlaut, which have to survive the escaping in addresses.
 * `sale.json` is packed although its name doesn't say so, and refers to a file outside its folder.
 * `torn.parquet` has the right marks at both ends and a footer length of 20 (`\x14`), but the 20
 * bytes before it are no footer.
 */
const files = {
  'top.json': '{"properties": {"city": {}}}',
  'new sales/events.avro': createAvroFile(
    { type: 'record', name: 'E', fields: [{ name: 'at', type: 'int' }] },
    600_000,
  ),
  'new sales/rides.parquet': createParquetFile(600_000),
  'new sales/sale.json': gzipSync(JSON.stringify({ $schema, properties: { to: { $ref: '../top.json' } } })),
  'new sales/torn.parquet': Buffer.from(`PAR1${'?'.repeat(20)}\x14\0\0\0PAR1`),
  'new sales/wrong+ü.parquet': 'This is no Parquet file',
};

/** The names at the top, and what comes of the folder's files. */
const readAll = async (connection: CloudConnection, proxy?: string) => {
  await using service = await openService(cloudService, { target, connection, findProxy: async () => proxy });
  const top = await service.listFiles!({ folder: '' });
  const { entries } = await service.listFiles!({ folder: 'new sales/' });
  // Each run gets a folder of its own, so no copy of an earlier run can be mistaken for a new one.
  const fetched = await service.download!({ files: entries, folder: mkdtempSync(join(tmpdir(), 'fetched-')) });
  // A file that fails gives its message in place of names, and the others still arrive. A failing
  // connection rejects the whole call instead.
  return [
    top.entries.map(({ path }) => path),
    ...fetched.map((file) => ('path' in file ? listNames(file.path) : file.error.message)),
  ];
};

/**
 * What a download leaves is read as a JSON schema, also for Avro and Parquet. Schemas that were
 * referred to count through `definitions`: `sale.json` gives `to` of its own and `top` for the
 * other file.
 */
const listNames = (path: string) => {
  const { properties, definitions } = JSON.parse(readFileSync(path, 'utf8'));
  return Object.keys({ ...properties, ...definitions });
};

/**
 * First the names at the top, then one result for each file of `new sales/`, in the order of the
 * listing.
 */
const expected = [
  ['new sales/', 'top.json'],
  ['at'],
  ['id', 'name'],
  ['to', 'top'],
  'The file is damaged: no schema can be read from it.',
  'This is no Parquet file, or its footer is damaged.',
];

test('a small file that unpacks to an endless one is left out', async () => {
  // A million zeros shrink to about a thousandth, so the packed size alone gives no warning.
  const packed = gzipSync(Buffer.alloc(1_000_000));
  const storage: Pick<Storage, 'readRange'> = {
    // `toByte` is included in a range, but `subarray` leaves its end out.
    readRange: async (_path, { fromByte, toByte }) => packed.subarray(fromByte, toByte + 1),
  };
  const file = { kind: 'file', path: 'sales.csv', name: 'sales.csv', size: packed.length } as const;
  const unpack = async (largest: number) => {
    const { content } = await fetchFile(file, storage as Storage, largest);
    return (await buffer(Readable.from(content))).length;
  };
  // Content exactly as long as the limit still passes.
  expect(await unpack(1_000_000)).toBe(1_000_000);
  await expect(unpack(500_000)).rejects.toThrow('hundreds of times its size');
});

test('S3 is read, also through a proxy, and says what is wrong', async () => {
  await using s3 = await startS3(files);
  await using proxy = await startProxy('ann:secret');
  const { connection } = s3;

  expect(await readAll(connection, `http://ann:secret@${proxy.host}:${proxy.port}`)).toEqual(expected);
  // Without this check, the test would also pass if the requests went past the proxy.
  expect(proxy.hosts).not.toEqual([]);
  await expect(readAll({ ...connection, accessKeyId: 'wrong' })).rejects.toThrow('does not exist in our records');
  await expect(readAll({ ...connection, path: `${connection.path}2` })).rejects.toThrow('bucket does not exist');
  await expect(readAll({ ...connection, path: 'http://127.0.0.1:1/files' })).rejects.toThrow('can’t be reached');
}, 90_000);

test('Azure is read with a key and with a signature, and says what is wrong', async () => {
  await using azure = await startAzureStorage(files);
  const { connection, signature: sharedAccessSignature } = azure;
  // Account keys of Azure are base64, so the wrong one is too: it's the server that has to refuse
  // it, not the decoding.
  const wrongKey = { ...connection, storageAccessKey: btoa('wrong') };

  expect(await readAll(connection)).toEqual(expected);
  // The wrong key stays in the connection, which shows that it plays no part once a signature is
  // chosen.
  expect(await readAll({ ...wrongKey, authMethod: azureAuthMethods.signature, sharedAccessSignature })).toEqual(
    expected,
  );
  await expect(readAll(wrongKey)).rejects.toThrow('failed to authenticate');
  await expect(readAll({ ...connection, path: 'http://127.0.0.1:1/shop/files' })).rejects.toThrow('can’t be reached');
}, 90_000);

test('Google’s client gets a token for its key file, and reads pages and ranges', async () => {
  await using google = await startGoogleStorage(files);
  const context = { findProxy: async () => undefined, settings: { queryRequestTimeout: 20_000 } };
  const { send, close } = await createServerRequests(context as unknown as ServiceContext);
  const open = (path = google.connection.path) =>
    openGoogleStorage({
      connection: { ...google.connection, path },
      // Only the origin of the token's address is exchanged, so the local server also answers the
      // sign-in and the client's own path stays as it is.
      send: (address, request) => send(address.replace('https://oauth2.googleapis.com', google.origin), request),
      signIn: undefined as never,
    });
  const storage = await open();

  const { entries, cursor } = await storage.list({ folder: 'new sales/' });
  // This server gives two entries at a time, so the five files take three requests: two, two and
  // one.
  expect(entries.map(({ name }) => name)).toEqual(['events.avro', 'rides.parquet']);
  const next = await storage.list({ folder: 'new sales/', cursor });
  expect(next.entries.map(({ name }) => name)).toEqual(['sale.json', 'torn.parquet']);
  // `toEqual` passes over members that are undefined, but a cursor with a value would fail here:
  // the last page must not promise another.
  expect(await storage.list({ folder: 'new sales/', cursor: next.cursor })).toEqual({
    entries: [{ kind: 'file', path: 'new sales/wrong+ü.parquet', name: 'wrong+ü.parquet', size: 23 }],
  });
  // In "This is no Parquet file", the bytes 5 and 6 are "is".
  expect(String(await storage.readRange('new sales/wrong+ü.parquet', { fromByte: 5, toByte: 6 }))).toBe('is');
  // These two bytes begin every gzip file: the range comes as it is stored, not unpacked on the
  // way.
  expect([...(await storage.readRange('new sales/sale.json', { fromByte: 0, toByte: 1 }))]).toEqual([0x1f, 0x8b]);
  await expect((await open(`${google.origin}/other`)).list({ folder: '' })).rejects.toThrow('bucket does not exist');
  await close();
}, 90_000);

test('no name of a file leads out of the folder, or onto another file', async () => {
  // The download gets a folder inside this one, so that a file written one step too high can be
  // noticed.
  const around = mkdtempSync(join(tmpdir(), 'fetched-'));
  const folder = mkdtempSync(join(around, 'own-'));
  // Steps upwards with either slash, two names that differ only in case, a file whose name another
  // path needs as a folder, and a device name of Windows.
  const paths = ['../../up.json', '..\\up.json', 'a.json', 'A.json', 'a.json/b.json', 'nul.json'];
  const fetched = await download(
    { folder, files: paths.map((path) => ({ kind: 'file', path, name: path })) },
    { target, report: () => {} } as unknown as ServiceContext,
    { fetch: async ({ path }) => ({ steps: path.split('/'), content: [path] }) },
  );
  const copies = fetched.flatMap((file) => ('path' in file ? file.path : []));

  // Each file contains its own path, so a copy that was overwritten or left out would show.
  expect(copies.map((path) => readFileSync(path, 'utf8'))).toEqual(paths);
  // Lower case stands in for file systems that take `a.json` and `A.json` for the same file.
  expect(new Set(copies.map((path) => relative(folder, path).toLowerCase())).size).toBe(paths.length);
  expect(readdirSync(around)).toHaveLength(1);
});

test('dots in the name of a file of S3 lead to no other bucket, and a refusal without words tells its status', async () => {
  // The only route keeps the dots. A client that resolved them would ask for `/other/a.json`, in
  // another bucket, and find no answer.
  await using server = await startTableServer({ 'GET /files/../other/a.json?x-id=GetObject': {} });
  const connection = {
    ...cloud(cloudTypes.s3, `${server.origin}/files`),
    accessKeyId: 'key',
    secretAccessKey: 'secret',
  };
  await using service = await openService(cloudService, { target, connection });
  const file = { kind: 'file', path: '../other/a.json', name: 'a.json', size: 2 } as const;

  expect(await service.download!({ files: [file], folder: mkdtempSync(join(tmpdir(), 'fetched-')) })).toMatchObject([
    { name: 'a.json' },
  ]);
  // Listing has no route on this server, so the message can name nothing but the status.
  await expect(service.listFiles!({ folder: '' })).rejects.toThrow('The storage answers with the status 501.');
});
