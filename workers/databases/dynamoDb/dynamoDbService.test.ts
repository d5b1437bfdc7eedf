/*
 * Checks the DynamoDB service by the round trip from a model to a script, to a server and back to
 * a model. Some tests talk to a DynamoDB server from the testing helpers. Others use a JSON server
 * whose handler chooses the answer by the operation name at the end of the x-amz-target header,
 * which allows states and refusals that are hard to produce otherwise. Where that server also gets
 * a port, requests that its handler answers with undefined go on to the DynamoDB server there. The
 * handlers often record request bodies, so that a test can also prove that nothing was sent.
 */
import { getProperty } from '../../../model/objects.ts';
import { createServer } from 'node:http';
import { DescribeTableCommand } from '@aws-sdk/client-dynamodb';
import { expect, onTestFinished, test, vi } from 'vitest';
import { dynamoDbTarget as target } from '../../../config/builtInTargets.ts';
import { importParts } from '../../../formats/importing/importParts.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Model } from '../../../model/model.ts';
import { entity, field, itemOf, modelOf } from '../../../testing/documentModels.ts';
import { scriptOf } from '../../../testing/scriptOf.ts';
import { startDynamoDb } from '../../../testing/servers/dynamoDbServer.ts';
import { startJsonServer, startProxy, startSocksProxy } from '../../../testing/servers/httpServers.ts';
import { listen } from '../../../testing/servers/listen.ts';
import { openService } from '../../../testing/servers/openService.ts';
import { dynamoDbService } from './dynamoDbService.ts';
import { listChanges } from './tableChanges.ts';

const open = ({ host, port }: { host: string; port: number }, proxies: string[] = []) =>
  openService(dynamoDbService, {
    target,
    connection: { useLocalDynamodb: true, host, port },
    // Each lookup takes the next proxy off the list, so a second entry serves a second attempt. An
    // empty list yields undefined, which means a direct connection.
    findProxy: async () => proxies.shift(),
  });

/**
 * The order of the fields matters: one test finds the key of byHash as the third property, and
 * another cuts the list down to the first. The serial number has 23 digits, more than a JavaScript
 * number can hold exactly, so its sample is a string and has to come back as one.
 */
const orders = entity(
  'orders',
  [
    field('buyer', 'string', { partitionKey: true, sample: 'Ann' }),
    field('number', 'numeric', { sortKey: true, sample: 7 }),
    field('hash', 'binary', { sample: 'AQI=' }),
    field('serial', 'numeric', { sample: '12345678901234567890123' }),
    field('tags', 'array', { childType: 'stringSet', properties: [itemOf('tag', 'string', { sample: 'new' })] }),
  ],
  {
    readCapacity: 3,
    indexes: [{ id: 'index', name: 'byHash', partitionKey: [{ keyId: 'hash' }], projectionType: 'Keys only' }],
  },
);
const write = (...tables: readonly Entity[]) => writeModel(modelOf(tables));
/**
 * Samples are included, so a script also puts an item into its table. That is why applying a
 * script a second time warns about an item with the same key.
 */
const writeModel = (model: Model) =>
  scriptOf({
    target,
    model: { ...model, appTarget: 'DYNAMODB' },
    kindKey: 'DynamoDB Script',
    options: { additionalOptions: { includeSamples: true } },
  });

test('a table that was applied is read as it was modelled, and can be applied again with changes', async () => {
  await using server = await startDynamoDb();
  await using database = await open(server);
  // The second table has no partition key, so it can't be created. It has to end as a warning and
  // not keep the first from being created.
  const result = await database.apply!({ script: await write(orders, entity('keyless', [])) });
  expect(result).toEqual({ warnings: ['The table "keyless" needs a partition key.'] });

  const [read] = (await database.readAll()).model.collections!;
  expect(read).toMatchObject({
    capacityMode: 'Provisioned',
    readCapacity: 3,
    properties: [
      { name: 'buyer', partitionKey: true },
      { name: 'number', sortKey: true, sample: 7 },
      { type: 'binary' },
      { name: 'serial', type: 'numeric', sample: '12345678901234567890123' },
      { name: 'tags', childType: 'stringSet', properties: [{ sample: 'new' }] },
    ],
    indexes: [{ name: 'byHash', projectionType: 'Keys only', partitionKey: [{ keyId: read!.properties![2]!.id }] }],
  });

  // The model that was just read is written again with one difference, a read capacity of 9 in
  // place of 3. The sample item is already there, hence the warning that counts one item with the
  // same key.
  const again = await database.apply!({ script: await write({ ...read!, readCapacity: 9 } as Entity) });
  expect(again).toEqual({ warnings: [expect.stringContaining('the same key: 1')] });
  // The server is asked directly here, so an error in the service's own reading can't hide a
  // capacity that wasn't changed.
  const { Table } = await server.client.send(new DescribeTableCommand({ TableName: 'orders' }));
  expect([
    database.messages.includes('Table orders already exists'),
    Table?.ProvisionedThroughput?.ReadCapacityUnits,
  ]).toEqual([true, 9]);
  // Just the partition key is left, so the model lacks the sort key that the table has. DynamoDB
  // can't change the keys of an existing table, so the script has to be rejected and not applied
  // in part.
  await expect(
    database.apply!({ script: await write({ ...orders, properties: orders.properties!.slice(0, 1) }) }),
  ).rejects.toThrow('other keys');
});

test('the index of a view is read as that view, and applied again with its changes', async () => {
  await using server = await startDynamoDb();
  await using database = await open(server);
  // A view on a table is applied as an index of that table, here with serial as its partition key.
  const view = { id: 'view', name: 'by_serial', viewOn: 'orders', partitionKey: 'serial' };
  const model = { ...modelOf([orders]), appTarget: 'DYNAMODB', views: [view] };
  await database.apply!({ script: await writeModel(model) });

  const { model: read } = await database.readAll();
  // The server knows nothing of views, so both come back as plain indexes of the table.
  expect(read.collections![0]!.indexes).toMatchObject([{ name: 'byHash' }, { name: 'by_serial' }]);
  const parts = { collections: read.collections! };
  const files = [{ path: 'a', sourceKind: 'ddl' as const, containerName: undefined, isOfDatabase: true, parts }];
  // The model already has a view with the name by_serial, so merging leaves that index out of the
  // table's own list. Otherwise the same index would be in the model twice, as an index and as a
  // view.
  const { model: merged } = await importParts({ target, model, files, choose: async () => 'merge' });
  expect(merged.collections![0]!.indexes).toMatchObject([{ name: 'byHash' }]);
});

const units = (read: number, write: number) => ({ ReadCapacityUnits: read, WriteCapacityUnits: write });
/**
 * The middle part of the dimension is arbitrary. What counts is the resource, which tells a table
 * from its index, and the side at the end.
 */
const scaled = (ResourceId: string, side: string) => ({ ResourceId, ScalableDimension: `dynamodb:any:${side}` });
/**
 * Auto scaling manages one side of each: the read capacity of the table and the write capacity of
 * the index. The other sides stay free to change.
 */
const scaling = {
  ScalableTargets: [
    scaled('table/orders', 'ReadCapacityUnits'),
    scaled('table/orders/index/byHash', 'WriteCapacityUnits'),
  ],
};
const noRight = { __type: 'AccessDeniedException', message: 'No right' };

// The table has 80 read and 4 write units, its index 60 and 50; the model wants 10 and 6, and 7
// and 7. With auto scaling known, the managed 80 and 50 stay and the rest follows the model. Where
// asking is refused, 4 still rises to 6, but nothing is lowered, so the index needs no update and
// both names are in the warnings. A local server takes all the values of the model, despite the
// same refusal.
test.each([
  { what: 'that auto scaling manages stays as it is', answer: scaling, table: units(80, 6), index: units(7, 50) },
  {
    what: 'is only raised where nobody may ask for auto scaling',
    answer: noRight,
    table: units(80, 6),
    unlowered: ['orders', 'orders.byHash'],
  },
  {
    what: 'is the model’s on a local server',
    isLocal: true,
    answer: noRight,
    table: units(10, 6),
    index: units(7, 7),
  },
])('a capacity $what, for indexes, too', async ({ answer, isLocal = false, table, index: ofIndex, unlowered = [] }) => {
  const KeySchema = [{ AttributeName: 'buyer', KeyType: 'HASH' }];
  const index = { IndexName: 'byHash', KeySchema: [{ AttributeName: 'hash', KeyType: 'HASH' }], IndexStatus: 'ACTIVE' };
  const Table = {
    TableName: 'orders',
    TableStatus: 'ACTIVE',
    KeySchema: [...KeySchema, { AttributeName: 'number', KeyType: 'RANGE' }],
    AttributeDefinitions: [
      { AttributeName: 'buyer', AttributeType: 'S' },
      { AttributeName: 'number', AttributeType: 'N' },
      { AttributeName: 'hash', AttributeType: 'B' },
    ],
    ProvisionedThroughput: units(80, 4),
    GlobalSecondaryIndexes: [
      { ...index, Projection: { ProjectionType: 'KEYS_ONLY' }, ProvisionedThroughput: units(60, 50) },
    ],
  };
  const updates: unknown[] = [];
  await using server = await startJsonServer(({ headers, body }) => {
    const name = String(headers['x-amz-target']).split('.')[1]!;
    if (name === 'UpdateTable') updates.push(JSON.parse(body));
    // CreateTable answers that the table exists, so applying has to compare the model with the
    // described table and send the difference as an update.
    const answers: Record<string, object> = {
      ListTables: { TableNames: ['orders'] },
      CreateTable: { __type: 'ResourceInUseException' },
      DescribeTable: { Table },
      DescribeScalableTargets: answer,
      UpdateTable: {},
      PutItem: {},
    };
    return answers[name];
  });
  // An account connection has no field for an address, but the AWS client reads this variable, so
  // its requests reach the JSON server. It has to be reset after each case, or later tests would
  // inherit the address.
  vi.stubEnv('AWS_ENDPOINT_URL', `http://${server.host}:${server.port}`);
  onTestFinished(() => void vi.unstubAllEnvs());
  const account = { region: 'eu-west-1', accessKeyId: 'any', secretAccessKey: 'any' };
  const connection = isLocal ? { useLocalDynamodb: true, host: server.host, port: server.port } : account;
  await using database = await openService(dynamoDbService, { target, connection });

  const indexes = orders.indexes!.map((each) => ({ ...each, readCapacity: 7, writeCapacity: 7 }));
  const script = await write({ ...orders, readCapacity: 10, writeCapacity: 6, indexes } as Entity);
  const applied = await database.apply!({ script });
  // Table and index go in one single update. Where the index keeps its capacity, the request must
  // not mention index updates at all.
  expect(updates).toEqual([
    {
      TableName: 'orders',
      ProvisionedThroughput: table,
      ...(ofIndex && {
        GlobalSecondaryIndexUpdates: [{ Update: { IndexName: 'byHash', ProvisionedThroughput: ofIndex } }],
      }),
    },
  ]);
  // Each warning starts with the name of the table or index and ends with the server's own
  // message, so the reader learns why the capacity stayed.
  expect(applied).toEqual({
    warnings: unlowered.map((name) => expect.stringMatching(`^${name}: The capacity isn’t lowered.* No right$`)),
  });
});

// A table on demand reports 0 read and 0 write units. The model below asks for provisioned
// capacity without giving numbers, so a table with 25 and 12 keeps them silently, while one with
// zeros stays on demand and says so.
test.each([
  { units: units(25, 12), kept: [] },
  {
    units: units(0, 0),
    kept: ['orders: It stays on demand, since the model doesn’t say its read and write capacity.'],
  },
])(
  'a table keeps what its model doesn’t say, and what nobody here can do is named',
  async ({ units: present, kept }) => {
    const Table = {
      TableName: 'orders',
      TableStatus: 'ACTIVE',
      KeySchema: [{ AttributeName: 'buyer', KeyType: 'HASH' }],
      AttributeDefinitions: [{ AttributeName: 'buyer', AttributeType: 'S' }],
      ProvisionedThroughput: present,
      Replicas: [{ RegionName: 'eu-west-1' }],
    };
    const calls: string[] = [];
    await using server = await startJsonServer(({ headers }) => {
      const name = String(headers['x-amz-target']).split('.')[1]!;
      calls.push(name);
      const answers: Record<string, object> = {
        ListTables: { TableNames: ['orders'] },
        PutItem: {},
        CreateTable: { __type: 'ResourceInUseException' },
        DescribeTable: { Table },
        DescribeScalableTargets: { ScalableTargets: [{ ScalableDimension: 'dynamodb:table:ReadCapacityUnits' }] },
        DescribeTimeToLive: {},
      };
      return answers[name];
    });
    await using database = await open(server);
    // The model enables write auto scaling without limits, while the server reports a target for
    // the read side. One therefore lacks its numbers, and the other is managed although the model
    // doesn't ask for it. Both have to be named.
    const writeWith = (...regions: readonly string[]) =>
      writeModel(
        modelOf([
          entity('orders', [field('buyer', 'string', { partitionKey: true })], {
            capacityMode: 'Provisioned',
            writeAutoscaleEnabled: true,
            replicas: regions.map((replicaRegion) => ({ id: replicaRegion, replicaRegion })),
          }),
        ]),
      );
    const script = await writeWith('eu-west-1', 'us-east-1');
    expect(await database.apply!({ script })).toEqual({
      warnings: [
        'The write auto scaling of "orders" needs a minimum and a maximum capacity.',
        'The table "orders" needs copies in eu-west-1 and us-east-1, which have to be created on the server.',
        ...kept,
        expect.stringContaining('orders: Auto scaling still manages the read capacity'),
      ],
    });
    // The script names the regions in words, so cutting out the second leaves eu-west-1 alone. The
    // table already has a replica there, so the warning about copies has to go.
    const { warnings } = (await database.apply!({ script: script.replace(' and us-east-1', '') })) ?? {};
    expect(warnings).not.toContainEqual(expect.stringContaining('copies'));
    // This covers both runs: things that can't be done or aren't said in the model must not lead
    // to a change of the table.
    expect(calls).not.toContain('UpdateTable');
  },
);

test('what a local server lacks is named, and it gets all tables', async () => {
  await using tables = await startDynamoDb();
  // Tagging an existing table is refused with status 400, and everything else goes on to the
  // server behind.
  await using server = await startJsonServer(
    ({ headers }) => (String(headers['x-amz-target']).endsWith('TagResource') ? 400 : undefined),
    tables.port,
  );
  await using database = await open(server);
  const [first, second] = ['first', 'second'].map((id) => {
    // The limits are complete, so a warning about scaling can come just from the server and not
    // from missing numbers.
    const scaled = { readAutoscaleEnabled: true, readMinCapacity: 1, readMaxCapacity: 5, readTargetUtilization: 50 };
    return entity(id, [field(`${id} key`, 'string', { partitionKey: true })], scaled);
  });
  const groupingCriteriaTags = [{ tagKey: 'env', tagValue: 'prod' }];
  const containers = [{ id: 'sales', name: 'sales', groupingCriteriaTags }];
  const script = await writeModel(modelOf([first!, second!], { buckets: containers }));
  const ofGroup = 'The server has no resource groups, so these weren’t created: sales';
  const ofScaling = 'The server has no auto scaling, so these tables have a fixed capacity: first, second';
  expect(await database.apply!({ script, containers })).toEqual({ warnings: [ofScaling, ofGroup] });
  // The tables exist by now, so their tags need a request of their own, and that one fails. The
  // first run created the tables and had no such warning. Each table also reports its own sample
  // item as present, hence the two equal entries.
  expect(await database.apply!({ script, containers })).toEqual({
    warnings: [
      expect.stringContaining('the same key: 1'),
      expect.stringContaining('the same key: 1'),
      'The server has no tags, so these tables didn’t get theirs: first, second',
      ofScaling,
      ofGroup,
    ],
  });
  expect((await database.readAll()).model.collections).toHaveLength(2);
});

test('a table that was dropped since it was listed is named, and the others are read', async () => {
  await using tables = await startDynamoDb();
  // The list names a table that the server behind doesn't have, as if it had been dropped between
  // listing and describing.
  await using server = await startJsonServer(
    ({ headers }) =>
      String(headers['x-amz-target']).endsWith('ListTables') ? { TableNames: ['gone', 'orders'] } : undefined,
    tables.port,
  );
  await using database = await open(server);
  await database.apply!({ script: await write(orders) });
  const { model, warnings } = await database.readAll();

  expect(model.collections).toMatchObject([{ collectionName: 'orders', readCapacity: 3 }]);
  // The warning carries the name in a field of its own and marks a whole entity as skipped, so
  // callers needn't take it out of the message.
  expect(warnings).toEqual([
    { message: expect.stringContaining('"gone" can’t be read'), skipped: 'entity', unreadName: 'gone' },
  ]);
});

// An index that changed has to be deleted and created anew, since its keys can't be altered in
// place. Deletions come first because the name must be free again. Without permission to drop, the
// changed index therefore stays in its old form, and just the new one is created.
test.each([
  [true, ['Deleting index: changed', 'Deleting index: gone', 'Creating index: changed', 'Creating index: new']],
  [false, ['Creating index: new']],
])(
  'only indexes go that the model lacks, if they may go at all (%s), and none that is unknown',
  (mayDropIndexes, steps) => {
    const index = (IndexName: string, AttributeName = 'a', KeyType: string = 'HASH') => ({
      IndexName,
      KeySchema: [{ AttributeName, KeyType: KeyType as 'HASH' }],
      Projection: { ProjectionType: 'ALL' as const },
    });
    const existing = ['same', 'changed', 'gone', 'ofView'].map((name) => index(name));
    // The index of a view isn't among the wanted ones, but its name is in the kept list, so it
    // isn't dropped. The one with the key type VECTOR is wanted in another form, yet it stays
    // untouched, because its present form isn't understood.
    const { changes, dropped, warnings } = listChanges({
      existing: { GlobalSecondaryIndexes: [...existing, index('unknown', 'a', 'VECTOR')] },
      wanted: {
        TableName: 'orders',
        GlobalSecondaryIndexes: [index('same'), index('changed', 'b'), index('new'), index('unknown')],
      },
      keptIndexes: ['same', 'changed', 'new', 'ofView'],
      mayDropIndexes,
    });

    expect(changes.map(({ message }) => message)).toEqual(steps);
    // The list is the same in both cases: it tells what would be lost, whether or not dropping is
    // allowed.
    expect(dropped).toEqual(['orders.changed', 'orders.gone']);
    expect(warnings).toEqual([expect.stringContaining('"unknown" of "orders" stays as it is')]);
  },
);

// The index has two partition keys and two sort keys, and their order is part of its definition.
// The table itself has just buyer as its key.
test('an index with several keys comes back as it was, and one that the model lacks goes only with consent', async () => {
  const KeySchema = [
    { AttributeName: 'shop', KeyType: 'HASH' },
    { AttributeName: 'buyer', KeyType: 'HASH' },
    { AttributeName: 'day', KeyType: 'RANGE' },
    { AttributeName: 'number', KeyType: 'RANGE' },
  ];
  const inverted = { IndexName: 'Inverted', IndexStatus: 'ACTIVE', KeySchema, Projection: { ProjectionType: 'ALL' } };
  const Table = {
    TableName: 'orders',
    TableStatus: 'ACTIVE',
    KeySchema: KeySchema.slice(1, 2),
    AttributeDefinitions: KeySchema.map(({ AttributeName }) => ({ AttributeName, AttributeType: 'S' })),
    GlobalSecondaryIndexes: [inverted],
  };
  const updates: unknown[] = [];
  await using tables = await startDynamoDb();
  // The described table stays the same whatever is sent, so each run below starts from a table
  // that has the index.
  await using server = await startJsonServer(({ headers, body }) => {
    const name = String(headers['x-amz-target']).split('.')[1]!;
    if (name === 'UpdateTable') updates.push(JSON.parse(body).GlobalSecondaryIndexUpdates);
    const answers: Record<string, object> = {
      ListTables: { TableNames: ['orders'] },
      DescribeTable: { Table },
      Scan: { Items: [{ buyer: { S: 'Ann' } }] },
      UpdateTable: {},
      PutItem: {},
      CreateTable: { __type: 'ResourceInUseException' },
    };
    return answers[name];
  }, tables.port);
  await using database = await open(server);

  const read = (await database.readAll()).model.collections![0]!;
  const script = await write(read);
  // Removing whitespace from the script makes the comparison independent of its layout, while the
  // order of the four keys still counts.
  expect(script.replace(/\s/g, '')).toContain(JSON.stringify(KeySchema));
  expect(await database.apply!({ script })).toEqual({ warnings: [] });

  const without = await write({ ...read, indexes: [] });
  // Without a decision about dropping, applying stops with a code that a caller can recognize, and
  // the message lists the indexes at stake. With false it goes through and reports them as kept
  // instead.
  await expect(database.apply!({ script: without })).rejects.toMatchObject({
    code: 'dropsIndexes',
    message: 'orders.Inverted',
  });
  expect(await database.apply!({ script: without, mayDropIndexes: false })).toEqual({
    warnings: [],
    keptIndexes: ['orders.Inverted'],
  });
  // Neither the unchanged script nor the two runs without consent may have sent an update.
  expect(updates).toEqual([]);
  await database.apply!({ script: without, mayDropIndexes: true });
  expect(updates).toEqual([[{ Delete: { IndexName: 'Inverted' } }]]);
});

test('groups and their tables are read from all pages, with tags and auto scaling; a group that exists is updated', async () => {
  const updates: unknown[] = [];
  const Identifier = { ResourceType: 'AWS::DynamoDB::Table', ResourceArn: 'arn:aws:dynamodb:eu:1:table/orders' };
  const scaled = { ScalableDimension: 'dynamodb:table:ReadCapacityUnits' };
  await using tables = await startDynamoDb();
  await using server = await startJsonServer(({ url, headers, body }) => {
    // Depending on the service, the token for the next page is in the address or in the body, so
    // both are searched. The first pages are empty on purpose: a reader that stops there would
    // find no group and no table.
    const isFirstPage = !/nextToken/i.test(url.search + body);
    // The query is a JSON string inside the JSON body, so it has to be parsed twice.
    if (url.pathname === '/update-group-query')
      updates.push(JSON.parse(JSON.parse(body).ResourceQuery.Query).TagFilters);
    const answers: Record<string, object> = {
      '/groups-list': isFirstPage
        ? { GroupIdentifiers: [], NextToken: 'more' }
        : { GroupIdentifiers: [{ GroupName: 'sales' }] },
      '/list-group-resources': isFirstPage ? { Resources: [], NextToken: 'more' } : { Resources: [{ Identifier }] },
      '/get-group-query': {
        GroupQuery: { ResourceQuery: { Query: '{"TagFilters":[{"Key":"env","Values":["prod","test"]}]}' } },
      },
      '/get-group': {},
      '/update-group-query': {},
      DescribeScalableTargets: { ScalableTargets: [{ ...scaled, MinCapacity: 2, MaxCapacity: 8 }] },
      DescribeScalingPolicies: {
        ScalingPolicies: [{ ...scaled, TargetTrackingScalingPolicyConfiguration: { TargetValue: 60 } }],
      },
    };
    // Requests about groups are told apart by their path, and those about tables and auto scaling
    // by their header.
    return answers[url.pathname] ?? answers[String(headers['x-amz-target']).split('.')[1]!];
  }, tables.port);
  await using database = await open(server);
  await database.apply!({ script: await write(orders, { ...orders, id: 'loose', collectionName: 'loose' }) });

  // Both tables exist on the server, but the group's resources name just one, so the other is
  // listed under the label for tables without a group.
  expect(await database.listEntities({ includeSystemCollection: false })).toEqual([
    { dbName: 'undefined group', dbCollections: ['loose'] },
    { dbName: 'sales', dbCollections: ['orders'] },
  ]);
  const { model } = await database.readAll();
  // The group's filter accepts two values for env, but the model holds one tag with the first of
  // them.
  expect(model.buckets).toMatchObject([{ name: 'sales', groupingCriteriaTags: [{ tagKey: 'env', tagValue: 'prod' }] }]);
  expect(model.collections![1]).toMatchObject({
    readAutoscaleEnabled: true,
    readMaxCapacity: 8,
    readTargetUtilization: 60,
  });
  // The group is found on the server, so its query is updated, with the tag that the model carries
  // as the filter.
  await database.apply!({ script: await write(orders), containers: model.buckets! });
  expect(updates).toEqual([[{ Key: 'env', Values: ['prod'] }]]);
});

test('stream, encryption, class and replicas are read; unchanged they are left alone, changed they are sent one by one', async () => {
  const Table = {
    TableName: 'orders',
    TableArn: 'arn',
    TableStatus: 'ACTIVE',
    KeySchema: [{ AttributeName: 'buyer', KeyType: 'HASH' }],
    AttributeDefinitions: [{ AttributeName: 'buyer', AttributeType: 'S' }],
    StreamSpecification: { StreamEnabled: true, StreamViewType: 'NEW_IMAGE' },
    SSEDescription: { Status: 'ENABLED', KMSMasterKeyArn: 'arn:key/1' },
    TableClassSummary: { TableClass: 'STANDARD_INFREQUENT_ACCESS' },
    Replicas: [{ RegionName: 'eu' }],
  };
  // Reading and writing differ on purpose: the replica's read side has auto scaling disabled,
  // while its write side has a minimum of 2. Mixing up the sides would show in the properties read
  // below.
  const replica = {
    RegionName: 'eu',
    ReplicaProvisionedReadCapacityAutoScalingSettings: { AutoScalingDisabled: true },
    ReplicaProvisionedWriteCapacityAutoScalingSettings: { MinimumUnits: 2 },
  };
  const answers: Record<string, object> = {
    ListTables: { TableNames: ['orders'] },
    DescribeTable: { Table },
    DescribeTableReplicaAutoScaling: { TableAutoScalingDescription: { Replicas: [replica] } },
    Scan: { Items: [{ buyer: { S: 'Ann' } }] },
    UpdateTable: {},
    TagResource: {},
  };
  const sent: unknown[] = [];
  await using tables = await startDynamoDb();
  await using server = await startJsonServer(({ headers, body }) => {
    const name = String(headers['x-amz-target']).split('.')[1]!;
    if (name === 'UpdateTable' || name === 'TagResource') sent.push(JSON.parse(body));
    return answers[name];
  }, tables.port);
  await using database = await open(server);

  const read = (await database.readAll()).model.collections![0]!;
  expect(getProperty(read, 'replicas')).toMatchObject([
    { replicaRegion: 'eu', capacityMode: 'Provisioned', readAutoscaleEnabled: false, writeMinCapacity: 2 },
  ]);
  const script = await write(read);
  await database.apply!({ script });
  // The tags are inserted in front of the table class, and $& puts the matched text back. Nothing
  // else differs from the script before, so tagging is the one request expected from this run.
  await database.apply!({ script: script.replace('"TableClass"', '"Tags": [{ "Key": "env", "Value": "prod" }], $&') });
  await database.apply!({
    script: await write({ ...read, streamViewType: 'Keys only', encryptionType: 'Default', tableClass: 'STANDARD' }),
  });
  // The list has to match in length, too, so it also proves that the unchanged script sent
  // nothing. A stream can't change its view type while it is on, so it is turned off and then on
  // again with the new type. Encryption and class follow in requests of their own.
  expect(sent).toMatchObject([
    { ResourceArn: 'arn', Tags: [{ Key: 'env', Value: 'prod' }] },
    { StreamSpecification: { StreamEnabled: false } },
    { StreamSpecification: { StreamEnabled: true, StreamViewType: 'KEYS_ONLY' } },
    { SSESpecification: { Enabled: false } },
    { TableClass: 'STANDARD' },
  ]);
});

test('the attribute by which items expire is read, set and changed; a model that lacks it leaves it, and says so', async () => {
  // This is the server's state: the attribute by which items expire, or undefined while expiry is
  // off. Each accepted update changes it, so later runs see what earlier ones did.
  let present: string | undefined;
  const sent: unknown[] = [];
  await using tables = await startDynamoDb();
  await using server = await startJsonServer(({ headers, body }) => {
    const name = String(headers['x-amz-target']).split('.')[1]!;
    if (name === 'DescribeTimeToLive')
      return { TimeToLiveDescription: { TimeToLiveStatus: present ? 'ENABLED' : 'DISABLED', AttributeName: present } };
    if (name !== 'UpdateTimeToLive') return undefined;
    const { Enabled, AttributeName } = JSON.parse(body).TimeToLiveSpecification;
    sent.push([Enabled, AttributeName]);
    present = Enabled ? AttributeName : undefined;
    return {};
  }, tables.port);
  await using database = await open(server);
  const apply = async (timeToLive: string) => {
    const table = { ...orders, properties: [...orders.properties!, field('expires', 'numeric')] };
    const script = await write({ ...table, timeToLive: [{ keyId: timeToLive }] } as Entity);
    const result = await database.apply!({ script });
    // Each run puts the same sample item again, so the warnings about its key are left out of the
    // comparison.
    return result?.warnings?.filter((warning) => !warning.includes('the same key'));
  };

  expect(await apply('expires')).toEqual([]);
  const [read] = (await database.readAll()).model.collections!;
  const expiry = read!.properties!.find(({ name }) => name === 'expires')!;
  // The model refers to the attribute by the id of its property, not by its name.
  expect([expiry.type, read!.timeToLive]).toEqual(['numeric', [{ keyId: expiry.id }]]);

  expect(await apply('expires')).toEqual([]);
  // A set of strings can't tell a time, so the model's wish is refused. The present expiry then
  // stays on, with a warning, and isn't turned off.
  expect(await apply('tags')).toEqual([
    'The time-to-live of "orders" needs a number in place of "tags".',
    expect.stringContaining('orders: Items still expire by "expires"'),
  ]);
  // Changing the attribute takes two runs. The first turns off expiry by the old attribute and
  // says so, and the second turns it on for the new one. That explains the three updates in total,
  // since repeating the same attribute sends nothing.
  expect(await apply('serial')).toEqual([expect.stringContaining('no longer expire by "expires"')]);
  expect(await apply('serial')).toEqual([]);
  expect(sent).toEqual([
    [true, 'expires'],
    [false, 'expires'],
    [true, 'serial'],
  ]);
});

// Whether the page comes as a success or as an error, the user has to read that the address is
// wrong and not a parser's message.
test.each([200, 400])('a web server that answers with %i is told from DynamoDB', async (status) => {
  await using server = await listen(createServer((_, response) => response.writeHead(status).end('<html>')));
  await expect(open(server)).rejects.toThrow('not as DynamoDB');
});

test('requests go through the proxy, and a login that it refuses is asked for again', async () => {
  await using server = await startDynamoDb();
  await using proxy = await startProxy('ann:secret');
  // The host name is made up, so a connection to it can succeed just through the proxy.
  const inside = { host: 'db.inside.example', port: server.port };
  const withLogin = (login: string) => `http://${login}${proxy.host}:${proxy.port}`;

  await expect(open(inside, [withLogin('')])).rejects.toThrow('The proxy wants a login');
  // The first login is outdated and refused, so the proxy is looked up again and the second entry
  // of the list is used.
  await (await open(inside, [withLogin('ann:old@'), withLogin('ann:secret@')])).close();
  // The proxy lists the host by its name, so the name was passed on and not resolved here. One
  // entry for three attempts shows that refused ones aren't counted.
  expect(proxy.hosts).toEqual([`db.inside.example:${server.port}`]);
  await expect(open({ host: '127.0.0.1', port: 1 })).rejects.toMatchObject({
    code: 'noConnection',
    message: expect.stringContaining('ECONNREFUSED'),
  });
});

test('the proxy may be one for SOCKS', async () => {
  await using server = await startDynamoDb();
  await using proxy = await startSocksProxy(server.port);
  // The server doesn't listen on port 1. The connection can succeed because the proxy was started
  // with the server's real port.
  await (await open({ host: 'db.inside.example', port: 1 }, [`socks5://${proxy.host}:${proxy.port}`])).close();
});
