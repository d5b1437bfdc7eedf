import { expect, test } from 'vitest';
import { couchbaseTarget as target } from '../../../config/builtInTargets.ts';
import type { SessionSettings } from '../../../formats/databases/service.ts';
import { startCouchbase } from '../../../testing/servers/couchbaseServer.ts';
import { openService } from '../../../testing/servers/openService.ts';
import { createCouchbaseService } from './couchbaseService.ts';

type Server = Awaited<ReturnType<typeof startCouchbase>>;

const open = ({ cluster, host, port }: Server, settings: Partial<SessionSettings> = {}, couchbase_bucket = '') =>
  openService(
    createCouchbaseService(async () => cluster),
    { target, connection: { host, port, couchbase_bucket }, settings },
  );

const createDocuments = (length: number) =>
  Array.from({ length }, (_, index) => ({
    name: `n${index}`,
    land: 'be',
    ...(index % 2 ? { type: 'beer', abv: 5 } : { type: 'brewery' }),
  }));
const primary = 'CREATE PRIMARY INDEX `#primary` ON `beers`';
const byStrength = 'CREATE INDEX `strong` ON `beers`(`abv` DESC)';

test.each([
  ['by queries', [byStrength, primary], 60],
  ['from the list of a small bucket without a primary index', [byStrength], 60],
  ['by random keys', [byStrength], 1200],
])('kinds of documents and indexes are read %s', async (_way, indexes, count) => {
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
  expect(model.collections).toMatchObject([
    { collectionName: 'beer', properties: [{}, {}, { name: 'type', documentKind: true }, { name: 'abv' }] },
    { collectionName: 'brewery', properties: [{}, {}, {}] },
  ]);
  expect(model.buckets).toMatchObject([{ ramQuota: 256 }]);
  expect(model.buckets![0]!['indexes']).toContainEqual(
    expect.objectContaining({
      indxKey: [{ name: 'abv', type: 'descending', keyId: model.collections![0]!.properties![3]!.id }],
    }),
  );
});

test('a sixth document that can’t be fetched ends the sample, and a bucket that is named must exist', async () => {
  await using server = await startCouchbase({ beers: { documents: createDocuments(1200) } }, { failingKeys: 7 });
  await using database = await open(server);

  await expect(database.listDocumentKinds!({})).rejects.toThrow('status 500');
  await expect(open(server, {}, 'wines')).rejects.toThrow("Bucket wines doesn't exist");
});

test('a sample comes in pages', async () => {
  await using server = await startCouchbase({ beers: { documents: createDocuments(3000), indexes: [primary] } });
  await using database = await open(server, {
    recordSamplingSettings: { active: 'absolute', absolute: { value: 2500 } },
    pagination: { enabled: true, value: 1000 },
  });
  await database.readAll();

  expect(server.statements.map((each) => /LIMIT.*/.exec(each)?.[0])).toEqual([
    'LIMIT 1000 OFFSET 0',
    'LIMIT 1000 OFFSET 1000',
    'LIMIT 500 OFFSET 2000',
  ]);
});

test('a script is applied statement by statement', async () => {
  await using server = await startCouchbase({});
  await using database = await open(server);
  const insert = 'INSERT INTO `a;b` (KEY, VALUE) VALUES ("k", {"text": "\\"; /* -- "})';
  await database.apply!({ script: `/* It's off; ${primary}; */\n${byStrength}; -- no;\n${insert};` });

  expect(server.statements).toEqual([byStrength, insert]);
});

test('the maker’s client, or a sentence that it is missing, tells of a closed port', async () => {
  const opening = openService(createCouchbaseService(), {
    target,
    connection: { host: '127.0.0.1', kv_port: 1, couchbase_username: 'a', couchbase_password: 'b' },
    settings: { queryRequestTimeout: 1000 },
  });

  await expect(opening).rejects.toThrow(/gave no answer for 1 seconds|npm install couchbase/);
}, 30_000);
