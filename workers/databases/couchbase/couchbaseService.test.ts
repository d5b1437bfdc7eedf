/*
 * Runs the Couchbase service against servers started for the tests and checks what it returns,
 * which warnings it gives and which statements reach the server. A test starts a server with its
 * buckets, opens the service on it with `open` and then lists, reads or applies. `intercept` can
 * answer a statement in place of the server, and undefined leaves the statement to it. Both are
 * held by `await using`, which disposes in reverse order, so the service is closed before its
 * server.
 */
import { expect, test as testAlways } from 'vitest';
import { couchbaseTarget as target } from '../../../config/builtInTargets.ts';
import type { SessionSettings } from '../../../formats/databases/service.ts';
import { refuse, startCouchbase } from '../../../testing/servers/couchbaseServer.ts';
import { openService } from '../../../testing/servers/openService.ts';
import { importCouchbase } from '../../plugins/modulesForPlugins.ts';
import { getAddresses } from './cluster.ts';
import { couchbaseService } from './couchbaseService.ts';

// The client is optional: it isn't built for every system.
const test = testAlways.skipIf(
  await importCouchbase().then(
    () => false,
    () => true,
  ),
);

type Server = Awaited<ReturnType<typeof startCouchbase>>;

/**
 * `other` is spread after the server's own connection, so a test can spoil one value, such as the
 * password, and keep the rest.
 */
const open = ({ connection }: Server, settings: Partial<SessionSettings> = {}, other: object = {}) =>
  openService(couchbaseService, { target, connection: { ...connection, ...other }, settings });

/**
 * Documents at odd positions are beers with a `vol`, those at even positions are breweries without
 * one. `land` is the same everywhere and `name` differs in each document, so `type` is the field
 * that splits them in two.
 */
const createDocuments = (length: number) =>
  Array.from({ length }, (_, index) => ({
    land: 'be',
    name: `n${index}`,
    ...(index % 2 ? { type: 'beer', vol: 5 } : { type: 'brewery' }),
  }));
const primary = 'CREATE PRIMARY INDEX `#primary` ON `beers`';
const byStrength = 'CREATE INDEX `strong` ON `beers`(`vol` DESC)';

// The ways differ by the primary index and the size. Without that index the service turns to REST:
// 60 documents fit the sample of 100 and are listed at once, whereas 1200 exceed it and are
// fetched by random keys.
test.each([
  ['by queries', [byStrength, primary], 60],
  ['from the list of a small bucket without a primary index', [byStrength], 60],
  ['by random keys', [byStrength], 1200],
])('kinds of documents and indexes are read %s', async (_way, indexes, count) => {
  // Five failing keys are the most that a random sample tolerates, so even the third case must
  // succeed.
  await using server = await startCouchbase(
    { beers: { documents: createDocuments(count), indexes } },
    { failingKeys: 5 },
  );
  await using database = await open(server, {
    recordSamplingSettings: { active: 'absolute', absolute: { value: 100 } },
  });

  expect(await database.listDocumentKinds!({})).toEqual([
    { bucketName: 'beers', documentList: ['land', 'type'], documentKind: 'type', otherDocKinds: ['name'] },
  ]);
  const { model } = await database.readAll({ documentKinds: { beers: { documentKindName: 'type' } } });
  // The sampled key has to end in an odd digit, since the beers are at odd positions. A key taken
  // from the whole bucket rather than from this kind could end in an even one.
  expect(model.collections).toMatchObject([
    {
      collectionName: 'beer',
      properties: [
        { name: 'KEY', sample: expect.stringMatching(/^k\d*[13579]$/) },
        {},
        {},
        { name: 'type', documentKind: true },
        { name: 'vol' },
      ],
    },
    { collectionName: 'brewery', properties: [{}, {}, {}, {}] },
  ]);
  expect(model.buckets).toMatchObject([{ ramQuota: 256 }]);
  const [beer] = model.collections!;
  // The fifth property is `vol`. The descending index key must point to it by the ids of the
  // collection and the field, not by its name.
  const path = [beer!.id, beer!.properties![4]!.id];
  expect(model.buckets![0]!.indexes).toContainEqual(
    expect.objectContaining({ indxKey: [expect.objectContaining({ type: 'descending', path })] }),
  );
});

// With the primary index the kinds come from grouping queries, without it from the fetched
// documents. Both must lead to the same entities.
test.each([[[primary]], [[]]])('documents without a kind are one of their own (indexes: %j)', async (indexes) => {
  // The second document lacks `type` and the third has null there. Neither tells a kind, so both
  // belong to the entity that is named after the bucket.
  const documents = [{ type: 'beer', vol: 5 }, { land: 'be' }, { type: null, town: 'Ghent' }];
  await using server = await startCouchbase({ beers: { documents, indexes } });
  await using database = await open(server);
  // Gives each collection as its name followed by its sorted fields. The first property, the key,
  // is dropped, and `!` marks the field that tells the kind.
  const read = async (documentKindName: string) => {
    const { model } = await database.readAll({ documentKinds: { beers: { documentKindName } } });
    return model.collections?.map(({ collectionName, properties = [] }) => [
      collectionName,
      ...properties
        .slice(1)
        .map(({ name, documentKind }) => (documentKind ? `${name}!` : name))
        .toSorted(),
    ]);
  };

  expect(await read('type')).toEqual([
    ['beer', 'type!', 'vol'],
    ['beers', 'land', 'town', 'type'],
  ]);
  // Field names are case-sensitive: no document has `Type`, so all three fall into the one entity
  // without a kind.
  expect(await read('Type')).toEqual([['beers', 'land', 'town', 'type', 'vol']]);
});

test('a sixth document that can’t be fetched ends the sample, and a bucket that is named must exist', async () => {
  await using server = await startCouchbase({ beers: { documents: createDocuments(1200) } }, { failingKeys: 7 });
  await using database = await open(server);

  // The sixth failure is thrown by the sampling. As `beers` is the only bucket, no other is left
  // to choose from, and the error reaches the caller instead of a status.
  await expect(database.listDocumentKinds!({})).rejects.toThrow('status 500');
  // The name is checked while the service opens, so `open` itself rejects.
  await expect(open(server, {}, { couchbase_bucket: 'wines' })).rejects.toThrow("Bucket wines doesn't exist");
});

test('an index of a collection doesn’t pass for one of its bucket', async () => {
  // The second index names a bucket, a scope and a collection. Only the first is on the bucket
  // itself.
  const indexes = [primary, 'CREATE INDEX `near` ON `beers`.`shops`.`bars`(`city`)'];
  await using server = await startCouchbase({ beers: { documents: createDocuments(2), indexes } });
  await using database = await open(server);

  expect(await database.readAll()).toMatchObject({
    model: { buckets: [{ indexes: [{ indxName: '#primary' }] }] },
    warnings: [{ skipped: 'index' }],
  });
});

test('a bucket that the server refuses to give is named, and the others are read', async () => {
  const stored = { documents: createDocuments(2), indexes: [primary] };
  // Only queries on `wines` are refused. The refusal isn't about a missing primary index, so it is
  // passed on as it is and doesn't lead to the REST requests.
  const intercept = (statement: string) =>
    statement.includes('FROM `wines`') ? refuse(13_014, 'User does not have credentials') : undefined;
  await using server = await startCouchbase({ beers: stored, wines: stored }, { intercept });
  await using database = await open(server);

  expect(await database.readAll()).toMatchObject({
    model: { collections: [{ collectionName: 'beers' }] },
    warnings: [{ message: '"wines" can’t be read: User does not have credentials', unreadName: 'wines' }],
  });
});

test('a sample comes in pages', async () => {
  await using server = await startCouchbase({ beers: { documents: createDocuments(3000), indexes: [primary] } });
  await using database = await open(server, {
    recordSamplingSettings: { active: 'absolute', absolute: { value: 2500 } },
    pagination: { enabled: true, value: 1000 },
  });
  await database.readAll();

  // The sample of 2500 is cut into pages of 1000, and the last page asks only for the remaining
  // 500. The list must match exactly, so it also shows that no COUNT is sent for an absolute size.
  expect(server.statements.map((each) => /LIMIT.*/.exec(each)?.[0])).toEqual([
    'LIMIT 1000 OFFSET 0',
    'LIMIT 1000 OFFSET 1000',
    'LIMIT 500 OFFSET 2000',
  ]);
});

test('a script is applied statement by statement', async () => {
  await using server = await startCouchbase({});
  await using database = await open(server);
  // The semicolons in the quoted name and in the string must not split the statement, nor may the
  // escaped quote end the string or the comment signs in it open a comment.
  const insert = 'INSERT INTO `a;b` (KEY, VALUE) VALUES ("k", {"text": "\\"; /* -- "})';
  // The first index stands in a block comment, whose apostrophe must not open a string. Two
  // statements are left.
  await database.apply!({ script: `/* It's off; ${primary}; */\n${byStrength}; -- no;\n${insert};` });

  expect(server.statements).toEqual([byStrength, insert]);
});

test('what a bucket has already is told, and any other refusal ends the script', async () => {
  // The three outcomes are an index that exists, which gives a remark, a duplicate key, which is
  // counted, and any other refusal, which is thrown.
  const refusals: Record<string, object> = {
    [byStrength]: refuse(4300, 'The index strong already exists.'),
    INSERT: refuse(12_009, 'DML Error, possible causes include concurrent modification - cause: Duplicate Key: k1'),
    WRONG: refuse(3000, 'syntax error'),
  };
  await using server = await startCouchbase({}, { intercept: (statement) => refusals[statement] });
  await using database = await open(server);

  // INSERT is refused twice, and the two refusals are told as one warning with the count 2.
  expect(await database.apply!({ script: `${byStrength}; INSERT; INSERT;` })).toEqual({
    warnings: [expect.stringContaining('same key: 2')],
    remarks: [expect.stringContaining('an index of that name exists')],
  });
  await expect(database.apply!({ script: 'WRONG; LAST;' })).rejects.toThrow('WRONG failed: syntax error');
  expect(server.statements).not.toContain('LAST');
});

test('an index that a bucket has already is only told if it is another one', async () => {
  const statement =
    'CREATE INDEX `open`\n\tON `orders` (`total` DESC,DISTINCT ARRAY item1 FOR item1 IN `tags` END)\n\tWHERE `type` = "order"\n\tWITH {"defer_build": true}';
  // The same index as a server tells it: names are quoted, keywords are in lower case and
  // expressions have parentheses. These differences must not count.
  const known = {
    name: 'open',
    keyspace_id: 'orders',
    index_key: ['`total` DESC', '(distinct (array `item1` for `item1` in `tags` end))'],
    condition: '(`type` = "order")',
  };
  // The second condition differs only by a capital within a string. That is another value, so the
  // index is another one and gets a remark.
  for (const [condition, count] of [
    [known.condition, 0],
    ['(`type` = "Order")', 1],
  ] as const) {
    const results = [{ ...known, condition }];
    const intercept = (text: string) =>
      text.startsWith('SELECT') ? { results } : refuse(4300, 'The index open already exists.');
    await using server = await startCouchbase({}, { intercept });
    await using database = await open(server);
    expect((await database.apply!({ script: `${statement};` }))?.remarks ?? []).toHaveLength(count);
  }
});

test('of the indexes whose building was deferred, only those are built that aren’t yet', async () => {
  const results = [
    { name: 'old', keyspace_id: 'b', state: 'online' },
    { name: 'new', keyspace_id: 'b', state: 'deferred' },
  ];
  await using server = await startCouchbase(
    {},
    { intercept: (statement) => (statement.startsWith('SELECT') ? { results } : undefined) },
  );
  await using database = await open(server);

  // Of the first statement only `new` is left, since `old` is online. The second has nothing left
  // to build and isn't sent at all.
  await database.apply!({ script: 'BUILD INDEX ON `b` (`old`, `new`); BUILD INDEX ON `b` (`old`);' });
  expect(server.statements.filter((each) => each.startsWith('BUILD'))).toEqual(['BUILD INDEX ON `b` (`new`)']);
});

// The comma in the first flavor is part of a value, so there is still one field. The second flavor
// has two fields, and none is chosen.
test.each([
  ['`land` = "be, nl"', 'land'],
  ['`land` = "be", `type` = "beer"', ''],
])('the server’s flavor %s chooses the field "%s"', async (Flavor, documentKind) => {
  await using server = await startCouchbase(
    { beers: { documents: createDocuments(10), indexes: [primary] } },
    { intercept: (statement) => (statement.startsWith('INFER') ? { results: [[{ Flavor }]] } : undefined) },
  );
  await using database = await open(server);

  expect(await database.listDocumentKinds!({})).toMatchObject([{ documentKind }]);
});

test('a wrong password and a closed port are told', async () => {
  await using server = await startCouchbase({});

  await expect(open(server, {}, { couchbase_password: 'wrong' })).rejects.toThrow('authentication failure');
  // The timeout is set in milliseconds, and the message tells it in seconds: 1000 becomes 1.
  await expect(open(server, { queryRequestTimeout: 1000 }, { kv_port: 1 })).rejects.toThrow('no answer for 1 seconds');
});

// These cases need no client, so they run on systems where the others are skipped. A port given
// with `http` is that of the REST requests and one given with `couchbases` that of the key-value
// service; the other address gets its default, and a path is dropped.
testAlways.each([
  ['db', 'http://db:8091', 'couchbase://db:11210'],
  ['http://db:9000/ui/index.html', 'http://db:9000', 'couchbase://db:11210'],
  ['couchbases://db:12000', 'https://db:18091', 'couchbases://db:12000'],
])('the host %s', (host, rest, keyValue) => expect(getAddresses({ host })).toEqual({ rest, keyValue }));
