/*
 * Tests the whole way from the panel to a server, with a real main process, a window's store in
 * Node and a model file on disk. The first test runs a plugin whose API is replaced by a small
 * module, the second the built-in DynamoDB target against local servers. Both get their store from
 * `openWindow`, along with `answer`, which plays the person at the dialogs. The promise of an
 * apply is kept and awaited later, since it can't settle until the dialogs are answered, in the
 * order in which they open.
 */
import { cpSync, existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { dynamoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { createMainProcess } from '../../main/mainProcess.ts';
import { openSettings } from '../../main/settings/settings.ts';
import { openNodeWindow } from '../../main/window/nodeWindow.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { examplePluginFolder, exampleTarget } from '../../testing/examplePlugin.ts';
import { shopLayout as layout } from '../../testing/exampleShop.ts';
import { startDynamoDb } from '../../testing/servers/dynamoDbServer.ts';
import { startJsonServer } from '../../testing/servers/httpServers.ts';
import { openModelFile } from '../lifecycle/withoutQuestions.ts';
import { loadPackages } from '../plugins/loadPackages.ts';
import { applyFromPanel } from './applyFromPanel.ts';
import type { Panel } from './panels.ts';

/**
 * Becomes the plugin's `api.js`. It reports the path of the sample file as progress, which is how
 * the test learns it. For `slow` it never calls back, so that run lasts until it is cancelled;
 * another database gets its answer at once, with a table that names the database and the script.
 */
const api = `
export const generateModelScript = (data, logger, callback) => callback(null, 'SELECT 1');
export const getDatabases = (data, logger, callback) => callback(null, ['shop', 'slow']);
export const applyToInstance = ({ database, script, entitiesData }, logger, callback) => {
  logger.progress({ message: entitiesData.orders.filePath });
  if (database === 'slow') setInterval(() => {}, 1000);
  else callback(null, { titles: { database: 'Database', script: 'Script' }, messages: [{ database, script }] });
};`;

/**
 * `includeSamples` is the option that `openWindow` adds to the plugin's config. The DynamoDB test
 * replaces these options with none.
 */
const panel: Panel = {
  key: 'panel',
  kindKey: 'TargetScript',
  format: 'queries',
  level: 'model',
  isUpdate: false,
  id: undefined,
  additionalOptions: { includeSamples: true },
};

const openWindow = async (target: TargetConfigs) => {
  const home = mkdtempSync(join(tmpdir(), 'apply-'));
  // Node finds the home folder through `HOME` on POSIX systems and through `USERPROFILE` on
  // Windows, so both point to the new folder that gets the plugin.
  vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home);
  const plugin = join(home, '.quorvelan/plugins/plainsql');
  cpSync(examplePluginFolder, plugin, { recursive: true });
  const configPath = join(plugin, 'forward_engineering/config.json');
  const more = { applyScriptToInstance: true, additionalOptions: [{ id: 'includeSamples', name: 'Samples' }] };
  // The spread keeps the plugin's own settings and replaces just the two keys in `more`.
  writeFileSync(configPath, JSON.stringify({ ...JSON.parse(readFileSync(configPath, 'utf8')), ...more }));
  writeFileSync(join(plugin, 'forward_engineering/api.js'), api);
  const model = modelOf([entity('orders', [field('note', 'string', { partitionKey: true })])], {
    appTarget: target.target.link,
  });
  const path = join(home, 'shop.json');
  writeFileSync(path, prepareModelContentForSave({ document: { model, layout }, target, applicationVersion: '0.1.0' }));

  const main = createMainProcess({ settings: openSettings(join(home, 'settings')) });
  // Registered before the window opens, so that the main process is closed even if a later step of
  // the setup throws.
  onTestFinished(main.close);
  const store = await openNodeWindow({ windows: main.windows, handlers: main.handlers });
  // Comes before the model is opened, because the model names its target in `appTarget`, and in
  // the first test that target belongs to a plugin.
  await store.dispatch(loadPackages());
  await store.dispatch(openModelFile(path));

  // Waits until the named dialog is the only one open, answers it and returns the request it was
  // opened with, so that a test can check what the person would read. A second open dialog makes
  // the comparison fail.
  const answer = async (name: string, given?: unknown) => {
    await expect.poll(() => store.getState().dialogs.map((dialog) => dialog.name), { timeout: 30_000 }).toEqual([name]);
    const [dialog] = store.getState().dialogs;
    dialog?.answer(given);
    return dialog?.request;
  };
  return { ...store, answer };
};

test('a cancel leaves no sample files, and the next try applies to the database that is chosen', async () => {
  const { dispatch, getState, answer } = await openWindow(exampleTarget);

  const cancelled = dispatch(applyFromPanel(panel, 2));
  await answer('connections', { name: 'Server' });
  await answer('instanceDatabase', 'slow');
  // Gives an empty string while there is no run or row yet, so polling can begin before the run
  // does. It matches once the plugin has reported its path.
  const getSamplesPath = () => getState().longRuns[0]?.rows.at(-1)?.['message'] ?? '';
  await expect.poll(getSamplesPath, { timeout: 30_000 }).toMatch(/ndjson$/);
  const samplesPath = getSamplesPath();
  getState().longRuns[0]?.cancel();
  await cancelled;
  // Polled, so the file may disappear a little after the promise has settled.
  await expect.poll(() => existsSync(samplesPath)).toBe(false);

  const done = dispatch(applyFromPanel(panel, 2));
  await answer('connections', { name: 'Server', database: '' });
  // The result below has to name `shop`, which shows that the earlier choice of `slow` was not
  // kept.
  await answer('instanceDatabase', 'shop');
  expect(await answer('applyToInstanceResult')).toMatchObject({
    table: { rows: [{ database: 'shop', script: 'SELECT 1' }] },
  });
  await done;
}, 120_000);

test('a person reads which indexes of DynamoDB would go, and keeps or deletes them', async () => {
  const KeySchema = [{ AttributeName: 'note', KeyType: 'HASH' }];
  const index = { IndexName: 'Inverted', IndexStatus: 'ACTIVE', KeySchema, Projection: { ProjectionType: 'ALL' } };
  const Table = {
    TableStatus: 'ACTIVE',
    KeySchema,
    AttributeDefinitions: [{ AttributeName: 'note', AttributeType: 'S' }],
    GlobalSecondaryIndexes: [index],
    ProvisionedThroughput: { ReadCapacityUnits: 1, WriteCapacityUnits: 1 },
  };
  const updates: unknown[] = [];
  await using tables = await startDynamoDb();
  await using server = await startJsonServer(({ headers, body }) => {
    // The operation is what follows the dot: a header that ends in `.UpdateTable` gives
    // `UpdateTable`.
    const name = String(headers['x-amz-target']).split('.')[1];
    if (name === 'UpdateTable') updates.push(JSON.parse(body).GlobalSecondaryIndexUpdates);
    // Makes the table look as if it exists already, so that its index `Inverted`, which the model
    // lacks, comes into question.
    if (name === 'CreateTable') return { __type: 'ResourceInUseException' };
    return name === 'DescribeTable' || name === 'UpdateTable' ? { Table } : undefined;
  }, tables.port);
  const { dispatch, answer } = await openWindow(dynamoDbTarget);
  const connection = { name: 'Server', useLocalDynamodb: true, host: server.host, port: server.port };
  const apply = async (choice: string) => {
    const done = dispatch(applyFromPanel({ ...panel, kindKey: 'DynamoDB Script', additionalOptions: {} }, 1));
    await answer('connections', connection);
    expect(await answer('messageBox', choice)).toMatchObject({ message: expect.stringContaining('orders.Inverted') });
    const result = await answer('applyToInstanceResult');
    await done;
    return result;
  };

  // `updates` gathers the requests of both runs, so `keep` has to go first: the list is still
  // empty after it, and the one entry after `delete` must come from the second run.
  expect(await apply('keep')).toMatchObject({ warnings: [], remarks: [expect.stringContaining('orders.Inverted')] });
  expect(updates).toEqual([]);
  expect(await apply('delete')).toMatchObject({ warnings: [], remarks: [] });
  expect(updates).toEqual([[{ Delete: { IndexName: 'Inverted' } }]]);
}, 120_000);
