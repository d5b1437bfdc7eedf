/*
 * A generated DynamoDB script is run for real against a local server, and the server is then asked
 * what exists. The model mixes a proper table with tables and indexes that DynamoDB would refuse.
 * The script runs in a Node process of its own and learns the server's address from its
 * environment, while a separate client in the test reads the tables, indexes and items it left.
 */
import type { View } from '../model/view.ts';
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import type { Server } from 'node:http';
import { createRequire } from 'node:module';
import type { AddressInfo } from 'node:net';
import { promisify } from 'node:util';
import { DescribeTableCommand, DynamoDBClient, ListTablesCommand, ScanCommand } from '@aws-sdk/client-dynamodb';
import { expect, it, onTestFinished } from 'vitest';
import { dynamoDbTarget as target } from '../config/builtInTargets.ts';
import { awkwardName, entity, field, modelOf } from './documentModels.ts';
import { scriptOf } from './scriptOf.ts';

const dynalite = createRequire(import.meta.url)('dynalite') as (options: object) => Server;

/**
 * Only the indexes byHash and the first byName can be made from this list. The others repeat a
 * name, have an unusable name or none, or use a key that is boolean or deactivated. DynamoDB
 * accepts only strings, numbers and binary values as keys.
 */
const orders = entity(
  'orders',
  [
    field('buyer', 'string', { partitionKey: true, sample: 'Ann' }),
    field('number', 'numeric', { sortKey: true, sample: 7 }),
    field('hash', 'binary', { sample: 'AQI=' }),
    field(awkwardName, 'string', { sample: 'x' }),
    field('paid', 'boolean', { sample: true }),
    field('hidden', 'string', { isActivated: false }),
  ],
  {
    readCapacity: '3',
    indexes: [
      { id: 'local', name: 'byHash', lsi: true, sortKey: [{ keyId: 'hash' }], projectionType: 'Keys only' },
      {
        id: 'global',
        name: 'byName',
        partitionKey: [{ keyId: awkwardName }],
        projectionType: 'Include',
        nonKeyAttributes: [{ keyId: 'hash' }],
        readCapacity: 5,
      },
      { id: 'repeated', name: 'byName', partitionKey: [{ keyId: 'hash' }] },
      { id: 'misnamed', name: 'New Index', partitionKey: [{ keyId: 'hash' }] },
      { id: 'unnamed', partitionKey: [{ keyId: 'hash' }] },
      { id: 'unfit', name: 'byPaid', partitionKey: [{ keyId: 'paid' }] },
      { id: 'off', name: 'byHidden', partitionKey: [{ keyId: 'hidden' }] },
    ],
  },
);
// One that can't be made must cost none that follows.
const misnamed = entity('Order items', [field('id', 'string', { partitionKey: true })]);
/**
 * The table with a space in its name comes before orders, so a script that stopped at it would
 * never create orders. The view on orders is expected as one more global index, byNumber.
 */
const model = modelOf([misnamed, orders, entity(awkwardName, [])], {
  appTarget: 'DYNAMODB',
  views: [
    { id: 'view', name: 'byNumber', bucketId: 'sales', viewOn: 'orders', partitionKey: ['orders', 'number'] } as View,
  ],
});

it('the DynamoDB script makes its table, with indexes and a sample item', { timeout: 60_000 }, async () => {
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  const server = dynalite({ createTableMs: 0 }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const endpoint = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const client = new DynamoDBClient({
    endpoint,
    region: 'local',
    credentials: { accessKeyId: 'any', secretAccessKey: 'any' },
  });
  onTestFinished(() => {
    client.destroy();
    server.close();
  });

  const script = await scriptOf({
    target,
    model,
    kindKey: 'DynamoDB Script',
    options: { additionalOptions: { includeSamples: true } },
  });
  // These variables replace the parent's environment entirely, so no AWS settings of the machine
  // reach the script.
  const env = {
    AWS_ENDPOINT_URL: endpoint,
    AWS_REGION: 'local',
    AWS_ACCESS_KEY_ID: 'any',
    AWS_SECRET_ACCESS_KEY: 'any',
  };
  // Code given by --eval finds its packages from the working folder, hence the folder of this
  // test. A failing script exits with an error code, which rejects the promise and fails the test.
  await promisify(execFile)(process.execPath, ['--input-type=commonjs', '--eval', script], {
    cwd: import.meta.dirname,
    env,
  });

  expect((await client.send(new ListTablesCommand())).TableNames).toEqual(['orders']);
  // The read capacity was given as the text '3' and must arrive as a number, while the write
  // capacity was left out and becomes 1. Lists must match in length, so a surplus index would fail
  // here.
  expect((await client.send(new DescribeTableCommand({ TableName: 'orders' }))).Table).toMatchObject({
    KeySchema: [
      { AttributeName: 'buyer', KeyType: 'HASH' },
      { AttributeName: 'number', KeyType: 'RANGE' },
    ],
    ProvisionedThroughput: { ReadCapacityUnits: 3, WriteCapacityUnits: 1 },
    LocalSecondaryIndexes: [{ IndexName: 'byHash', Projection: { ProjectionType: 'KEYS_ONLY' } }],
    GlobalSecondaryIndexes: [
      { IndexName: 'byName', Projection: { NonKeyAttributes: ['hash'] } },
      { IndexName: 'byNumber' },
    ],
  });
  // The deactivated field is missing from the item, and the binary sample arrives as the bytes 1
  // and 2.
  expect((await client.send(new ScanCommand({ TableName: 'orders' }))).Items).toEqual([
    {
      paid: { BOOL: true },
      buyer: { S: 'Ann' },
      number: { N: '7' },
      hash: { B: new Uint8Array([1, 2]) },
      [awkwardName]: { S: 'x' },
    },
  ]);
});
