/*
 * Runs the cloud service against local servers whose answers are given by method and path. The
 * tests open a connection, list, download and apply, and then check the results as well as the
 * requests that the server has recorded. Some answers change after the first request, and some
 * checks look at the last requests, so the order of the calls within a test matters.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import { type CloudConnection, cloudSslTypes, cloudTypes } from '../../config/connections/cloudConnections.ts';
import { createCertificate } from '../../testing/servers/certificate.ts';
import { openService } from '../../testing/servers/openService.ts';
import { cloud } from '../../testing/servers/storageServers.ts';
import { refuseWith, startTableServer } from '../../testing/servers/tableServer.ts';
import { cloudService } from './cloudService.ts';

/**
 * The tests pass these keywords as the format when they apply a "TargetScript".
 */
const options = [{ keyword: 'azureSchemaRegistry' }, { keyword: 'pulsarSchemaRegistry' }];
const forwardEngineeringJSON = { ...jsonTarget.forwardEngineeringJSON, TargetScript: { name: 'Events', options } };
const target = { ...jsonTarget, forwardEngineeringJSON };
/**
 * Serves as a referenced schema for Confluent, and as a topic's or subject's own schema for the
 * others. Its single field "total" is what the results show.
 */
const avro = { type: 'record', name: 'Order', fields: [{ name: 'total', type: 'int' }] };
/**
 * A new folder for each download, so that files of an earlier one can't be read by mistake.
 */
const newFolder = () => mkdtempSync(join(tmpdir(), 'registries-'));

const open = async (connection: CloudConnection, queryRequestTimeout = 20_000) => {
  const service = await openService(cloudService, { target, connection, settings: { queryRequestTimeout } });
  /** The name and the fields of the latest schema of each subject. */
  const readFolder = async (folder: string) => {
    // The listed entries go to the download unchanged, as they do when a person selects all files
    // of a folder.
    const { entries: files } = await service.listFiles!({ folder });
    // A file that failed has an error instead of a path. Its message takes the place of the
    // fields, so one comparison covers both outcomes.
    return (await service.download!({ files, folder: newFolder() })).map((file) =>
      'path' in file
        ? [file.name, ...Object.keys(JSON.parse(readFileSync(file.path, 'utf8')).properties)]
        : file.error.message,
    );
  };
  return { ...service, readFolder };
};

test('Confluent gives its schemas by TLS with a certificate on each side, and says why it refuses one', async () => {
  const { cert, key } = createCertificate('localhost');
  // One file holds both certificate and key. As the certificate is self-signed, the same file also
  // serves as the authority.
  const pem = join(newFolder(), 'all.pem');
  writeFileSync(pem, cert + key);
  let isBusy = true;
  await using server = await startTableServer(
    {
      'GET /subjects': ['a/b', 'proto', 'private'],
      'GET /subjects/private/versions/latest': refuseWith(403, { message: 'Not yours' }),
      'GET /subjects/a%2Fb/versions/latest': {
        schema: JSON.stringify({ type: 'record', name: 'Cart', fields: [{ name: 'order', type: 'Order' }] }),
        references: [{ name: 'Order', subject: 'order', version: 2 }],
      },
      'GET /subjects/order/versions/2': { schema: JSON.stringify(avro) },
      'GET /subjects/proto/versions/latest': (response: ServerResponse) => {
        // The first request is told to wait 0.01 seconds, and the next one succeeds. The expected
        // message about "proto" therefore appears only if the request was repeated.
        if (isBusy) response.writeHead(429, { 'retry-after': '0.01' });
        isBusy = false;
        response.end(JSON.stringify({ schemaType: 'PROTOBUF', schema: 'syntax = "proto3";' }));
      },
      'POST /subjects/a/versions': { id: 7 },
      'POST /subjects/b/versions': refuseWith(409, { message: 'Field removed' }),
    },
    { cert, key, ca: cert, requestCert: true },
  );
  const plain = { ...cloud(cloudTypes.confluent, server.origin), accessKeyId: 'key', secretAccessKey: 'secret' };
  await using service = await open({ ...plain, sslType: cloudSslTypes.both, certAuthorityPath: pem, clientCert: pem });
  // Two statements in one script: the server accepts "a" and refuses "b".
  const script = ['a', 'b'].map((name) => `POST /subjects/${name}/versions\n{\n"schema": {}\n}`).join('\n\n');

  // The subject "a/b" is reached only with its slash encoded as %2F. Its field "order" has a type
  // from another subject, so the conversion works only with the reference included. The two
  // failures after it show that one file doesn't stop the others.
  expect(await service.readFolder('')).toEqual([
    ['a/b.json', 'order'],
    expect.stringContaining('of the kind "proto"'),
    'Not yours (403 Forbidden)',
  ]);
  expect(server.requests[0]?.headers.authorization).toBe(`Basic ${btoa('key:secret')}`);
  // The message joins the subject, the sentence for status 409, the server's reason, and the count
  // of statements that were applied before the failure.
  await expect(service.apply!({ script, kindKey: 'confluentSchemaRegistry' })).rejects.toThrow(
    /^b: Schema being registered is incompatible.*\nField removed\nRegistered before it: 1 of 2\.$/,
  );
  await expect(service.apply!({ script, kindKey: 'TargetScript' })).rejects.toThrow(
    'Applying selected script is not available for Confluent Schema Registry connection.',
  );
  // Without the authority file, the client refuses the server's certificate.
  await expect((await open(plain)).test!()).rejects.toThrow('self-signed certificate');
  // Now the client accepts the server, but shows no certificate of its own, and the server ends
  // the connection.
  const withoutOwn = await open({ ...plain, sslType: cloudSslTypes.server, certAuthorityPath: pem });
  await expect(withoutOwn.test!()).rejects.toThrow(/: SSL: tlsv13 alert certificate required$/);
  // The host name alone decides this, so no server is needed.
  await expect(open({ ...plain, path: 'pkc-1.eu.aws.confluent.cloud' })).rejects.toThrow('registry not found');
});

test('Azure is asked with one token, page by page, and takes a schema', async () => {
  const group = '/$schemaGroups/sales/schemas';
  let isProviderDown = true;
  // The link to the second page names another host, but that page is served here. The test passes
  // only if the client takes the path and query from the link and stays with its own server.
  await using server = await startTableServer({
    'POST /acme/oauth2/v2.0/token': (response: ServerResponse) => {
      // The first login fails, and later ones succeed.
      response.statusCode = isProviderDown ? 503 : 200;
      isProviderDown = false;
      response.end('{"access_token": "granted", "expires_in": 3600}');
    },
    [`GET ${group}?api-version=2022-10`]: { Value: [], NextLink: 'https://elsewhere.example/?page=2' },
    [`GET ${group}?page=2`]: { Value: ['orders'] },
    [`GET ${group}/orders/versions?api-version=2022-10`]: { Value: [9, 10] },
    // Only version 10 has an answer. If 9 and 10 were compared as text, 9 would be taken for the
    // latest, and the download would fail.
    [`GET ${group}/orders/versions/10?api-version=2022-10`]: (response: ServerResponse) =>
      response.setHeader('content-type', 'application/json; serialization=Avro').end(JSON.stringify(avro)),
    'PUT /$schemagroups/sales/schemas/orders?api-version=2022-10': (response: ServerResponse) =>
      response.writeHead(204, { 'schema-version': '11' }).end(),
  });
  // Sends the login to the local server, and must be set before the connection is opened.
  vi.stubEnv('AZURE_AUTHORITY_HOST', server.origin);
  const login = { tenant: 'acme', accessKeyId: 'client', secretAccessKey: 'secret' };
  await using service = await open({ ...cloud(cloudTypes.azschr, server.origin), ...login });

  await expect(service.readFolder('sales/')).rejects.toThrow('503');
  // The same call works the second time, so a failed login must not be remembered.
  expect(await service.readFolder('sales/')).toEqual([['orders.json', 'total']]);
  const script = `PUT /sales/schemas/orders\n${JSON.stringify(avro)}`;
  // The answer to the PUT has no body; the version comes from its header.
  const applied = await service.apply!({ script, kindKey: 'TargetScript', format: 'azureSchemaRegistry' });
  expect(applied?.table?.rows).toEqual([{ subject: 'orders', result: 'Version 11' }]);
  // One failed login and one successful one: the token of the second serves the listing, the
  // download and the applying.
  expect(server.requests.filter(({ line }) => line.endsWith('token'))).toHaveLength(2);
  expect(server.requests.at(-1)).toMatchObject({
    headers: { authorization: 'Bearer granted', 'serialization-type': 'avro' },
    body: JSON.stringify(avro),
  });
});

// The namespace exists but isn't listed, so its creation is refused with 409 and the work must go
// on. The two partitions count as one topic, "orders", whose schema is reached through a redirect.
// The topic "bare" has no schema, and must be missing from the result.
test('Pulsar lists the topics that have a schema, and gets the namespace and topic that it lacks', async () => {
  await using server = await startTableServer({
    'GET /admin/v2/namespaces/acme': [],
    'PUT /admin/v2/namespaces/acme/sales': refuseWith(409),
    'GET /admin/v2/persistent/acme/sales': [0, 1].map((part) => `persistent://acme/sales/orders-partition-${part}`),
    'GET /admin/v2/non-persistent/acme/sales': ['non-persistent://acme/sales/bare'],
    'GET /admin/v2/schemas/acme/sales/orders/schema': (response: ServerResponse) =>
      response.writeHead(307, { location: '/owner' }).end(),
    'GET /owner': { type: 'JSON', data: JSON.stringify(avro) },
    'GET /admin/v2/schemas/acme/sales/bare/schema': refuseWith(404),
    'PUT /admin/v2/persistent/acme/sales/schemas': {},
    'POST /admin/v2/schemas/acme/sales/schemas/schema': { version: { version: 0 } },
  });
  await using service = await open({ ...cloud(cloudTypes.pulsarschr, server.origin), tenant: 'acme' });

  // The type is given as JSON, yet the text is an Avro record and has to be converted as one.
  expect(await service.readFolder('sales/')).toEqual([['orders.json', 'total']]);
  // The topic itself is called "schemas", to show that the parts of the path are told apart by
  // position and not by their words.
  const script = 'POST /persistent/sales/schemas/schema\n{"type": "JSON", "data": "{}"}';
  const applied = await service.apply!({ script, kindKey: 'TargetScript', format: 'pulsarSchemaRegistry' });
  expect(applied?.table?.rows).toEqual([{ subject: 'sales/schemas', result: 'Version 0' }]);
  // The topic must be created before its schema is posted. The data was already a string, and must
  // not be quoted a second time.
  expect(server.requests.slice(-2)).toMatchObject([
    { line: 'PUT /admin/v2/persistent/acme/sales/schemas' },
    { body: '{"type":"JSON","properties":{},"schema":"{}"}' },
  ]);
});

test.each([
  ['is silent', () => {}, 'gave no answer for 0.5 seconds', 500],
  ['dies halfway', (response: ServerResponse) => response.write('["a",', () => response.destroy()), 'can’t be reached'],
  ['refuses the key', refuseWith(401, { message: 'Unknown key' }), 'Unknown key (401 Unauthorized)'],
  ['has a sentence for people', refuseWith(403, { userMessage: 'Not yours' }), 'Not yours (403 Forbidden)'],
  [
    'has moved',
    (response: ServerResponse) => response.writeHead(301, { location: 'https://new.example/subjects' }).end(),
    'sends this on to https://new.example.',
  ],
  ['is a web page', (response: ServerResponse) => response.end('<html>'), 'not as a schema registry'],
] as const)('a server that %s ends in a sentence, and keeps no socket', async (_, answer, message, time?: number) => {
  await using server = await startTableServer({ 'GET /subjects': answer });
  // Only the silent server has a time limit of its own, 500 milliseconds. For the others it is
  // undefined, which selects the default of 20 seconds.
  const service = await open(cloud(cloudTypes.confluent, server.origin), time);

  await expect(service.test!()).rejects.toThrow(message);
  await service.close();
  // Sockets close a moment after the call returns, so the count is polled until it reaches zero.
  await expect.poll(server.countConnections).toBe(0);
});
