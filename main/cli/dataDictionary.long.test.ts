/*
 * Runs the publishing and the reading command against a dictionary server started by the test, and
 * checks what the server holds, what is printed and which files appear. The runs share one
 * temporary folder: `save` and `connect` replace the model and the connection file that the next
 * run reads. In the first test each step builds on the one before, since the number of assets
 * after the first publication is the measure for the later ones.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import type { Model } from '../../model/model.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { runHere } from '../../testing/runHere.ts';
import { startDictionary } from '../../testing/servers/dictionaryServer.ts';

const home = mkdtempSync(join(tmpdir(), 'dictionary-'));
const save = (model: Model): void =>
  writeFileSync(
    join(home, 'shop.json'),
    prepareModelContentForSave({
      document: { model, layout: shopLayout },
      target: mongoDbTarget,
      applicationVersion: '0.1.0',
    }),
  );
/**
 * Each call replaces the file, which is how a test changes the password or the server between
 * runs.
 */
const connect = (path: string, dictionaryPassword = 'marked-right'): void =>
  writeFileSync(
    join(home, 'dictionary.json'),
    JSON.stringify({
      name: 'Dictionary',
      // A dictionary is for the models of all targets.
      target: 'JSON',
      connectionSourceType: 'dataDictionary',
      path,
      username: 'ann',
      dictionaryPassword,
    }),
  );
/**
 * The line is split at spaces, so no value in it may contain one. Both streams are joined, so
 * expectations don't depend on which of them a message went to.
 */
const run = async (line: string) => {
  const { status, stdout, stderr } = await runHere(home, [...line.split(' '), '--connectFile', 'dictionary.json']);
  return { status, output: stdout + stderr };
};
const publish = 'forwengdatadictionary --model shop.json --targetResource Shop';

test('a model is published and read back; publishing it again renames and updates what is there', async () => {
  await using server = await startDictionary({ password: 'marked-right' });
  save(shopModel);

  connect(server.origin, 'marked-wrong');
  expect(await run(publish)).toEqual({ status: 1, output: expect.stringContaining('Wrong user name or password') });

  connect(server.origin);
  // The server lacks the needed types at first. Without permission to create them, the run fails
  // before any asset is made.
  expect(await run(publish)).toEqual({ status: 1, output: expect.stringContaining('--forceConfig') });
  expect(server.assets.size).toBe(0);

  expect(await run(`${publish} --forceConfig`)).toEqual({ status: 0, output: expect.stringContaining('forwarded') });
  const count = server.assets.size;
  expect(count).toBeGreaterThan(10);
  const [customers, orders] = shopModel.collections ?? [];
  // The ids stay while one collection changes its content and the other its name, so the renamed
  // one can be recognised only by its id.
  save({
    ...shopModel,
    collections: [
      { ...customers!, description: 'New', properties: customers!.properties!.slice(0, 1) },
      { ...orders!, collectionName: 'sales' },
    ],
  });
  // The types exist since the last run, so `--forceConfig` is no longer needed.
  expect(await run(publish)).toMatchObject({ status: 0 });
  // A renamed collection that was created anew beside the old one would raise the count.
  expect(server.assets.size).toBe(count);

  const read = await run('revengdatadictionary --target MONGODB --model read.json --dataDictionaryResource Shop');
  expect(read).toMatchObject({ status: 0, output: expect.stringContaining('Model saved.') });
  const { collections, relationships } = JSON.parse(readFileSync(join(home, 'read.json'), 'utf8')) as Model;
  expect(collections).toMatchObject([
    { collectionName: 'customers', description: 'New', properties: [{ name: 'customerId' }] },
    { collectionName: 'sales', properties: [{ name: 'orderId' }, { name: 'buyer' }] },
  ]);
  // Relationships refer to ids: the child is still `orders`, although that collection is now named
  // `sales`.
  expect(relationships).toMatchObject([{ name: 'places', childCollection: 'orders' }]);

  // The same tables from another model, as after a database was read once more.
  const renewed: Model = {
    ...shopModel,
    id: 'renewed',
    collections: [{ ...customers!, id: 'new' }],
    relationships: [],
  };
  // The ids of the model and of its collection are new but the names are not, so what was
  // published can be found only by name. The run succeeds, with a warning that names the other
  // model.
  save({ ...renewed, views: [] });
  const again = await run(publish);
  expect(again).toEqual({ status: 0, output: expect.stringContaining('another model: "Shop"') });
  expect(server.assets.size).toBe(count);
  // Polled because the server may notice the end of a connection a moment after the command has
  // ended.
  await expect.poll(() => [server.files.size, server.countConnections()]).toEqual([0, 0]);

  // Both passwords contain `marked`, so one search through the logs of all runs covers the right
  // and the wrong one.
  const logs = readdirSync(home, { recursive: true, encoding: 'utf8' }).filter((path) => path.endsWith('.log'));
  expect(logs.map((path) => readFileSync(join(home, path), 'utf8')).join('')).not.toContain('marked');
}, 180_000);

test('a cut connection leaves no model, and says why', async () => {
  // The export request is answered by cutting its connection, so the failure comes after the
  // session was opened and before there is a model to save.
  await using server = await startDictionary({
    password: 'marked-right',
    instead: { 'POST outputModule/export/json-job': ({ response }) => void response.destroy() },
  });
  connect(server.origin);

  const read = await run('revengdatadictionary --target MONGODB --model none.json --dataDictionaryResource Shop');
  expect(read).toEqual({ status: 1, output: expect.stringContaining('can’t be reached') });
  expect(existsSync(join(home, 'none.json'))).toBe(false);
}, 60_000);

test('a file without a connection is told as such', async () => {
  // This is valid JSON but no connection. The pattern is anchored at both ends, so nothing but
  // this one sentence may be printed.
  writeFileSync(join(home, 'dictionary.json'), '{}');
  const read = await run('revengdatadictionary --target MONGODB --model none.json --dataDictionaryResource Shop');
  expect(read).toEqual({ status: 1, output: expect.stringMatching(/^Error: Selected file is not a .* file\.\n$/) });
}, 60_000);
