/*
 * Tests `forweng` by what a run leaves behind: its exit status, what it prints, and its files. A
 * test first writes `shop.json`, either with `saveModel` or with `installPlugin`, which also puts
 * the example plugin into the home folder. The command then works on this file and writes to
 * `out`, from where `read` fetches a result. They all share `home`, which is made anew before each
 * test and removed after it, so no test sees the files of another.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  cpSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import type { Model } from '../../model/model.ts';
import { field } from '../../testing/documentModels.ts';
import { examplePluginFolder, exampleTarget } from '../../testing/examplePlugin.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { runHere } from '../../testing/runHere.ts';

let home: string;
// `void` keeps the path from being the hook's return value, where Vitest expects nothing or a
// cleanup function.
beforeEach(() => void (home = mkdtempSync(join(tmpdir(), 'forweng-'))));
afterEach(() => rmSync(home, { recursive: true }));

const saveModel = (model: Model, target: TargetConfigs) =>
  writeFileSync(
    join(home, 'shop.json'),
    prepareModelContentForSave({ document: { model, layout: shopLayout }, target, applicationVersion: '0.1.0' }),
  );

/**
 * The words are split at each blank, so no single argument in these tests can contain one.
 */
const lineOf = (words: string) => `forweng --model shop.json --path out ${words}`.split(' ');
const forweng = (words: string) => runHere(home, lineOf(words));

const read = (path: string) => readFileSync(join(home, 'out', path), 'utf8');

/** The shop as a model of the example plugin, whose code may be another. */
const installPlugin = (code?: string) => {
  // The copy comes first, so that a given `code` replaces just `api.js` and the rest of the
  // plugin, such as its config, stays. Tests may change this copy freely, as the example's own
  // folder is not touched.
  const folder = join(home, '.quorvelan/plugins/plainsql');
  cpSync(examplePluginFolder, folder, { recursive: true });
  if (code) writeFileSync(join(folder, 'forward_engineering/api.js'), code);

  const column = (id: string, name: string, isActivated = true) => ({
    id,
    name,
    type: 'string',
    childType: 'varchar',
    isActivated,
  });
  // The names are awkward on purpose: `na]me` holds the bracket that ends a quoted name, and
  // `or\nders` has a line break that could lead out of a comment. One column and one collection
  // are deactivated, to show how each is treated.
  const [customers, orders] = shopModel.collections!;
  const collections = [
    { ...customers!, properties: [column('a', 'na]me'), column('b', 'fax', false)] },
    { ...orders!, collectionName: 'or\nders', isActivated: false, properties: [] },
  ];
  // Views, relationships and definitions are taken out, so that the scripts expected below come
  // from these two collections alone.
  saveModel(
    { ...shopModel, appTarget: 'PLAINSQL', collections, views: [], relationships: [], definitions: undefined },
    exampleTarget,
  );
};

test('schemas of what is selected; what is not found is told', async () => {
  saveModel(shopModel, mongoDbTarget);

  expect(
    await forweng('--outputtype JSONSchema --selectedObjects sales:[orders,bills] --schemaDraftVersion 2020-12'),
  ).toEqual({
    status: 0,
    stdout: `Written: ${join('out/Shop/sales/orders.json')}\n\nForward engineering has been successfully finished.\n`,
    stderr: expect.stringContaining('Not in the model: sales:bills'),
  });
  // The whole tree is compared, which also proves that `customers`, though in the model, was not
  // written.
  expect(readdirSync(join(home, 'out'), { recursive: true })).toEqual([
    'Shop',
    join('Shop/sales'),
    join('Shop/sales/orders.json'),
  ]);
  expect(JSON.parse(read('Shop/sales/orders.json')).$schema).toContain('2020-12');
});

test('a schema points to files from where it lies, and what it can’t point to or say is told', async () => {
  const refer = (id: string, scope: 'model' | 'external') =>
    field(id, 'reference', {
      refType: scope,
      $ref: `#${scope}/definitions/${id}`,
      ref: id,
      refIdPath: ['shop', scope, id],
    });
  // Both keywords are younger than draft-04, so each has to bring a warning of its own.
  const tags = field('tags', 'array', { contains: '{"type": "string"}', minContains: 1 });
  const [, orders] = shopModel.collections!;
  const file = { link: 'common/money.json', kind: 'relative', fieldRelativePath: '#/', fileType: 'jsonSchema' };
  const model = {
    ...shopModel,
    collections: [{ ...orders!, properties: [refer('money', 'external'), refer('place', 'model'), tags] }],
    relationships: [],
    definitions: { id: 'model', type: 'definitions' as const, properties: [field('place', 'string')] },
    externalDefinitions: {
      id: 'external',
      type: 'definitions' as const,
      properties: [{ ...field('money', 'string'), ...file }],
    },
  };
  saveModel(model, mongoDbTarget);

  // `toBe` compares the whole of stderr: a further warning, or another order, fails the test.
  expect(
    (await forweng('--outputtype yamlschema --schemaDraftVersion 2020-12 --selectedObjects sales:[orders]')).stderr,
  ).toBe(
    `Warning: --schemaDraftVersion means nothing for entities in YAML: their schemas are always draft-04.
Warning: The schemas refer to definitions that stand only in a model, where nothing else can follow them. To take them along, choose "Internal" for the definitions (--definitionsRender=internal).
Warning: "contains" was left out of "orders": draft-04 has no such keyword.
Warning: "minContains" was left out of "orders": draft-04 has no such keyword.
`,
  );
  // The link is relative to `shop.json`, but the schema lies in `out/Shop/sales`. Three steps up
  // lead from there to the model's folder, and then `common/money.json` follows.
  expect(read('Shop/sales/orders.yaml')).toContain('$ref: ../../../common/money.json\n');
});

// Each row has the arguments and the end of the sentence they must bring. The path of the model
// has to follow on the next line, and stdout has to stay empty.
test.each([
  ['--outputtype ddl', '--outputType=archimatemodel, --outputType=openexchange'],
  ['--outputtype jsondata --selectedObjects crm', 'Collections specified in selectedObjects parameter are not found.'],
  ['--format mongose', 'Format mongose is not valid. Possible value(s): mongoose, shell, $jsonschema'],
  ['--option samples', 'Option samples is not valid. Possible value(s): includeSamples'],
  ['--outputtype jsondata --level container', 'Container level script generation for this plugin is not supported.'],
])('%s fails with a sentence', async (words, sentence) => {
  saveModel(shopModel, mongoDbTarget);

  expect(await forweng(words)).toEqual({
    status: 1,
    stdout: '',
    stderr: expect.stringContaining(`${sentence}\nModel path: `),
  });
});

test('the example plugin writes its own script', async () => {
  installPlugin();

  expect((await forweng('--format queries')).status).toBe(0);
  // Carriage returns are removed, so that the kind of line ending doesn't matter. The `]` in the
  // name is doubled, the deactivated `fax` is absent, and the deactivated collection is commented
  // out on every line, including the one that begins within its name.
  expect(read('Shop.sql').replaceAll('\r', '')).toBe(
    'SELECT TOP 100\n    [na]]me]\nFROM [sales].[customers];\n\n-- SELECT TOP 100\n--     *\n-- FROM [sales].[or\n-- ders];\n',
  );
});

test('two columns of one name are written, and named', async () => {
  installPlugin();
  const path = join(home, 'shop.json');
  // Both replacements change the first match alone. `na]me` becomes `FAX` and the column `fax` is
  // activated, so the two names differ just in case, while `orders` stays deactivated.
  writeFileSync(
    path,
    readFileSync(path, 'utf8')
      .replace('"na]me"', '"FAX"')
      .replace(/"isActivated": false/, '"isActivated": true'),
  );

  expect(await forweng('--outputtype ddl')).toMatchObject({
    status: 0,
    stderr: expect.stringContaining('Rename the others: sales.customers.FAX ("FAX", "fax").'),
  });
});

test('a script that ends like its model takes another name beside it', async () => {
  installPlugin();
  const config = join(home, '.quorvelan/plugins/plainsql/forward_engineering/config.json');
  writeFileSync(config, readFileSync(config, 'utf8').replaceAll('"sql"', '"json"'));
  const model = readFileSync(join(home, 'shop.json'), 'utf8').replace('"Shop"', '"shop"');
  writeFileSync(join(home, 'shop.json'), model);
  // With `out` leading back to `home`, the model named `shop` and the extension `json`, the script
  // would land exactly on `shop.json` and overwrite the model it was made from.
  symlinkSync(home, join(home, 'out'));

  expect(await forweng('--format queries')).toMatchObject({ status: 0 });
  expect(read('shop.json')).toBe(model);
  expect(read('shop script.json')).toContain('SELECT');
});

test('a plugin that prints, and exits at its second entity, leaves a sentence and no file', async () => {
  // `count++` gives 0 at the first call, which is answered, and 1 at the second, which ends the
  // process with status 0. The run must still fail, keep `noise` out of stdout and drop the first
  // answer.
  installPlugin(`let count = 0;
    exports.generateScript = (data, logger, callback) => (console.log('noise'), count++ ? process.exit(0) : callback(null, 'one'));`);

  expect(await forweng('--format queries --level entity')).toEqual({
    status: 1,
    stdout: '',
    stderr: expect.stringMatching(/^An error has occurred: The plugin ended before it had answered\./),
  });
  expect(existsSync(join(home, 'out'))).toBe(false);
});

// Windows has no such signal to handle: there, `kill` ends the process at once, and it could not
// clean up.
test.skipIf(process.platform === 'win32')('an interrupted run leaves no file', async () => {
  saveModel(shopModel, mongoDbTarget);
  // The process is spawned here, as the test has to signal it while it runs. A million documents
  // keep it writing long enough for that.
  const words = [
    join(import.meta.dirname, '../start.js'),
    ...lineOf('--outputtype jsondata --numberOfDocuments 1000000'),
  ];
  // The three variables lead the run to the temporary home on each platform, away from the
  // settings of the person who tests.
  const env = { ...process.env, HOME: home, USERPROFILE: home, XDG_CONFIG_HOME: home };
  const running = spawn(process.execPath, words, { cwd: home, env });
  const hasBegun = () =>
    existsSync(join(home, 'out')) &&
    readdirSync(join(home, 'out'), { recursive: true }).join().includes('customers.json');
  // However long its start takes on a busy machine.
  while (!hasBegun() && running.exitCode === null) await setTimeout(20);
  // The loop also ends when the process does, so an early failure shows up here and not as an
  // endless wait.
  expect(hasBegun()).toBe(true);
  running.kill('SIGINT');

  // The exit code 130 is 128 plus 2, the number of SIGINT. The `null` shows that the process ended
  // itself after handling the signal, and was not killed by it.
  expect(await once(running, 'exit')).toEqual([130, null]);
  expect(existsSync(join(home, 'out'))).toBe(false);
});
