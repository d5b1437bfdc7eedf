/*
 * Runs the instance command from its command line to the saved model file, against a plugin with
 * scripted scenarios and against DynamoDB and MongoDB servers started for a test. Each run works
 * in a temporary folder that holds the connection file and the model. The helpers hand back the
 * parsed model or the printed failure, which the tests compare in a short outline or by parts.
 * Tests about repeated readings build the folder themselves, since the second run needs the model
 * of the first.
 */
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { CreateTableCommand, DeleteTableCommand } from '@aws-sdk/client-dynamodb';
import { expect, onTestFinished, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { runHere } from '../../testing/runHere.ts';
import { installServerPlugin } from '../../testing/serverPlugin/install.ts';
import { startDynamoDb } from '../../testing/servers/dynamoDbServer.ts';
import { startMongoDb } from '../../testing/servers/mongoDbServer.ts';

/** The model that the command has saved, or what it has printed as its failure. */
const reveng = async (connection: Record<string, unknown>, ...words: readonly string[]): Promise<Model | string> => {
  const { model, stderr } = await revengWithWarnings(connection, ...words);
  return model ?? stderr;
};

/**
 * Uses a new folder for each call, so no call sees the model of another. The given fields are
 * spread last and can replace the name "Shop".
 */
const revengWithWarnings = async (connection: Record<string, unknown>, ...words: readonly string[]) => {
  const home = mkdtempSync(join(tmpdir(), 'reveng-'));
  const { target = 'PLAINSQL' } = connection;
  installServerPlugin(home);
  writeFileSync(join(home, 'connection.json'), JSON.stringify({ name: 'Shop', target, ...connection }));
  const line = [
    'reveng',
    '--target',
    String(target),
    '--connectFile',
    'connection.json',
    '--model',
    'model.json',
    ...words,
  ];
  const { status, stderr } = await runHere(home, line);
  if (status === 0) return { model: JSON.parse(readFileSync(join(home, 'model.json'), 'utf8')) as Model, stderr };
  // Checked for every failing case that passes through here: a failed command must not leave a
  // model file behind.
  expect(existsSync(join(home, 'model.json'))).toBe(false);
  return { stderr };
};

/**
 * Shortens a model to "containers | collections | views". The outer join turns inner lists into
 * comma-separated text and an absent list into nothing, so one container with two collections and
 * no views reads "shop | customers,orders | ". A failure text passes through unchanged.
 */
const outline = (model: Model | string) =>
  typeof model === 'string'
    ? model
    : [
        model.buckets?.map(({ name }) => name),
        model.collections?.map(({ collectionName }) => collectionName),
        model.views?.map(({ name }) => name),
      ].join(' | ');

// Each row holds a scenario of the plugin, the additional words of the command line, and a piece
// of the outline or of the failure that must appear.
test.each([
  ['connectToDB', '', 'shop | customers,orders,events | names'],
  ['connectToDB', '--includeViews=false', 'shop | customers,orders,events | '],
  ['getDatabases', '--selectedDb archive --selectedObjects archive:[customers][names]', 'archive | customers | names'],
  ['getDocumentKinds', '--documentKinds shop:kind --selectedObjects shop:[events]', 'shop | events | '],
  ['getSpecificContainersTables', '--selectedDb archive', 'archive | customers,orders | names'],
  ['directSubmit', '', 'direct | events | '],
  ['getDatabases', '--selectedDb attic', 'not the one of --selectedDb'],
  ['connectToDB', '--selectedObjects shop:[orders,bills]', 'no such object: shop.bills'],
])('the scenario %s, with "%s"', async (scenario, words, expected) => {
  // Splitting an empty text gives one empty word, which the filter removes. The words are cut at
  // every space, so a value in the table can't contain one.
  expect(outline(await reveng({ scenario }, ...words.split(' ').filter(Boolean)))).toContain(expected);
});

test('what an option leaves out of the next reading is not told as lost', async () => {
  // Both runs share this folder, so that the second one updates the model that the first one
  // saved.
  const home = mkdtempSync(join(tmpdir(), 'reveng-'));
  installServerPlugin(home);
  const connection = { name: 'Shop', target: 'PLAINSQL', scenario: 'connectToDB' };
  writeFileSync(join(home, 'connection.json'), JSON.stringify(connection));
  const line = 'reveng --target PLAINSQL --connectFile connection.json --model model.json --update';
  await runHere(home, line.split(' '));
  const { stdout, stderr } = await runHere(home, [...line.split(' '), '--includeViews=false']);

  // The view "names" is not read the second time. It must neither be reported as gone nor vanish
  // from the model, which the next line checks.
  expect(stdout + stderr).not.toMatch(/\bnames\b/);
  expect(outline(JSON.parse(readFileSync(join(home, 'model.json'), 'utf8')))).toContain('| names');
});

// Each row makes the plugin answer in a wrong form. Reading that as "nothing there" would save an
// empty model as a success, so the command has to fail and name the wrong part.
test.each([
  [{ host: 'misspelt' }, 'getDbCollectionsNames: "dbCollections" must be a list.'],
  [{ mishap: 'answersText' }, 'api.js: "getDbCollectionsData" must be an object or a list of them.'],
  [{ mishap: 'misnames' }, '"orders": "collectionName" is missing.'],
])('an answer in another form is no empty server: %j', async (connection, sentence) => {
  expect(await reveng(connection)).toContain(sentence);
});

test('MongoDB is sampled, and a wrong password ends the command with the address', async () => {
  // The day numbers run from 10 to 29, so all 20 keys have the same shape without padding.
  const days = Object.fromEntries(Array.from({ length: 20 }, (_, day) => [`2024-01-${10 + day}`, { visits: day }]));
  const { host, port, stop } = await startMongoDb({
    databases: { shop: { pages: { documents: [{ _id: 1, days }] } } },
    password: 'right one',
  });
  // Registered before the first expectation, so the server also stops when the test fails.
  onTestFinished(stop);
  const connection = { target: 'MONGODB', host, port, authType: 'Username / Password', mongodb_username: 'ann' };

  // toMatchObject compares the lengths of arrays. The single entry under the second property
  // therefore proves that the 20 keys were merged into one pattern field.
  expect(
    await reveng({ ...connection, mongodb_password: 'right one' }, '--detectPattern', '--isLineageEnabled'),
  ).toMatchObject({
    collections: [
      { collectionName: 'pages', properties: [{ name: '_id' }, { properties: [{ isPatternField: true }] }] },
    ],
    sources: [{ lineageSourceFormat: 'Instance', lineageSourceConnectionName: 'Shop' }],
  });
  expect(await reveng({ ...connection, mongodb_password: 'wrong one' })).toContain(`(${host}: ${port})\nerror: `);
});

/**
 * Creates two tables and puts nothing into them, which is why the tests that use them pass
 * --includeEmpty.
 */
const startShop = async () => {
  const server = await startDynamoDb();
  for (const TableName of ['orders', 'items'])
    await server.client.send(
      new CreateTableCommand({
        TableName,
        AttributeDefinitions: [{ AttributeName: 'id', AttributeType: 'S' }],
        KeySchema: [{ AttributeName: 'id', KeyType: 'HASH' }],
        BillingMode: 'PAY_PER_REQUEST',
      }),
    );
  const connection = { target: 'DYNAMODB', useLocalDynamodb: true, host: server.host, port: server.port };
  return { server, connection };
};

test('a table that was dropped since the last reading is named, also if the server’s others aren’t read again', async () => {
  const { server: started, connection } = await startShop();
  // A "using" declaration can't destructure, hence the separate name above. The server is disposed
  // of when the test's scope ends.
  await using server = started;
  const home = mkdtempSync(join(tmpdir(), 'reveng-'));
  // Rewrites the connection file between runs, while the model beside it stays.
  const connect = (more: object = {}) =>
    writeFileSync(join(home, 'connection.json'), JSON.stringify({ name: 'Shop', ...connection, ...more }));
  const read = (...words: readonly string[]) => {
    const line = 'reveng --target DYNAMODB --connectFile connection.json --model model.json --includeEmpty --update';
    return runHere(home, [...line.split(' '), ...words]);
  };
  const naming = 'kept in the model: items';
  connect();
  expect(await read()).toMatchObject({ status: 0, stdout: expect.not.stringContaining(naming) });
  await server.client.send(new DeleteTableCommand({ TableName: 'items' }));
  // Only "orders" is read again, yet "items" must be reported: what is gone is judged by all that
  // the server lists, not by what was selected.
  expect(await read('--selectedObjects', '[orders]')).toMatchObject({ stdout: expect.stringContaining(naming) });
  // Another region, like another user, may never have had the table.
  connect({ region: 'eu-west-3' });
  // "items" is still absent from the server, but the changed connection must keep it from being
  // reported.
  expect(await read()).toMatchObject({ status: 0, stdout: expect.not.stringContaining(naming) });
});

test('where a server knows no containers, a list names its tables', async () => {
  const { server: started, connection } = await startShop();
  // The variable is only held so that the server is disposed of at the end.
  await using _server = started;
  const read = (typed: string) => reveng(connection, '--selectedObjects', typed, '--includeEmpty');
  // With no containers, a bare list is taken as names of tables. The bars on both sides prove that
  // "orders" is the only collection.
  expect(outline(await read('[orders]'))).toMatch(/\| orders \|/);
  expect(await read('[orders,gone]')).toContain('no such object: gone');
  // Document kinds don't apply to this server, so the option causes a warning and no failure. The
  // two empty patterns demand exactly two collections.
  expect(await revengWithWarnings(connection, '--documentKinds', 'orders:type', '--includeEmpty')).toMatchObject({
    model: { collections: [{}, {}] },
    stderr: expect.stringContaining('documentKinds has no effect'),
  });
});
