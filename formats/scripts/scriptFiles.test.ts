/*
 * Checks the files that a request leads to, by path and by text, from the choice of objects down
 * to the printed script. The tests go through one helper that collects the files in a record, so a
 * path that was given out twice would show up as joined text or a missing key. Plugins are
 * replaced by a function with a fixed answer, which makes it possible to test how each level reads
 * the same parts.
 */
import { expect, test } from 'vitest';
import { parse, parseAllDocuments } from 'yaml';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { ScriptKind } from '../../config/registry/scriptKind.ts';
import type { Model } from '../../model/model.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { shopModel } from '../../testing/exampleShop.ts';
import { compareModels } from '../../testing/writeAlter.ts';
import { writeScriptFiles, type FileLayout } from './scriptFiles.ts';
import type { ScriptRequest } from './writeScript.ts';

/**
 * Without other wishes this writes JSON Schema for the shop model, with one file per entity. The
 * result maps each path to its whole text.
 */
const write = async (request: Partial<ScriptRequest>, layout: Partial<FileLayout> = {}) => {
  const whole = { target: mongoDbTarget, model: shopModel, kindKey: 'JSON Schema', ...request };
  const files: Record<string, string> = {};
  for (const { path, text } of await writeScriptFiles(whole, { level: 'entity', ...layout })) {
    // A text is wrapped in a list so that the same loop reads texts and streamed portions.
    // Portions of one file are appended in the order they arrive.
    for await (const portion of typeof text === 'string' ? [text] : text) files[path] = (files[path] ?? '') + portion;
  }
  return files;
};

/** With a plugin that always gives this answer. */
const writeByPlugin = (answer: unknown, layout: Partial<FileLayout>, kind: Partial<ScriptKind> = {}) =>
  write(
    {
      target: {
        ...mongoDbTarget,
        forwardEngineeringJSON: { TargetScript: { name: 'Own', extension: 'cql', ...kind } },
      },
      kindKey: 'TargetScript',
      ids: new Set(['orders']),
      callPlugin: async () => answer,
    },
    layout,
  );

/**
 * The entities get their index as id, "0", "1" and so on, so equal names still make separate
 * objects. Without a container there are no buckets, and no entity refers to one.
 */
const modelOf = (container: string | undefined, ...names: string[]): Model => ({
  ...shopModel,
  views: [],
  buckets: container === undefined ? [] : [{ id: 'c', name: container }],
  collections: names.map((collectionName, id) => ({
    id: `${id}`,
    collectionName,
    ...(container && { bucketId: 'c' }),
  })),
});

test('each chosen entity and view gets a file in the folder of its container; the definitions one above', async () => {
  const files = await write({ ids: new Set(['orders', 'openOrders']) }, { generateDefinitions: true });

  // The order of the keys is that in which the files were created: entities, then views, then
  // definitions.
  expect(Object.keys(files)).toEqual([
    'Shop/sales/orders.json',
    'Shop/sales/openOrders.json',
    'Shop/Model Definitions.json',
  ]);
  expect(JSON.parse(files['Shop/sales/orders.json']!)).toMatchObject({ title: 'orders', properties: { buyer: {} } });
});

test('a schema asks for no type that its source has not told', async () => {
  const model = modelOf(undefined, 'order');
  const field = { id: 'note', name: 'note', type: 'string', quorvelanMeta: { untoldType: 'string' } };
  const collections = model.collections!.map((entity) => ({ ...entity, properties: [field] }));
  const [text = ''] = Object.values(await write({ model: { ...model, collections } }));
  expect(JSON.parse(text)).toMatchObject({ properties: { note: {} } });
  // The field itself has the type "string", so the word would appear somewhere in the text if any
  // of it were written.
  expect(text).not.toContain('string');
});

test('whatever things are called, their files lie in their folder, and none replaces another', async () => {
  const model = modelOf('../x', 'a/b', 'a\\b', 'A_B', '..', 'con', 'line\nbreak. ', '', 'é'.repeat(300));

  // "a/b" and "a\b" both become "a_b", so the second gets a number. "A_B" gets one too, since some
  // file systems ignore case. "con" is a reserved name on Windows, an empty name still needs a
  // file, and 300 letters are cut to 100.
  expect(Object.keys(await write({ model: { ...model, modelName: '/etc' } }))).toEqual(
    ['a_b', 'a_b (2)', 'A_B (3)', '__', '_con', 'line_break__', '_', 'é'.repeat(100)].map(
      (name) => `_etc/___x/${name}.json`,
    ),
  );
});

test.each([
  [{}, 'Shop/Undefined Database/a.json'],
  [{ skipUndefinedLevel: true }, 'Shop/a.json'],
  [{ skipUndefinedLevel: true, useStructuredPath: true }, 'Shop/2.1/JSON Schema/a.json'],
])('with %o an entity in no container is %s', async (layout, path) => {
  // The model has a version in every row, but it only shows in the path with the structured form.
  expect(Object.keys(await write({ model: { ...modelOf(undefined, 'a'), version: '2.1' } }, layout))).toEqual([path]);
});

test('the parts of a plugin’s answer, by level', async () => {
  const parts = [{ script: 'one', fileName: '../own' }, { script: 'two' }];
  const separated = {
    container: 'use',
    entities: [{ name: 'a/b', script: 'table' }],
    views: [{ name: 'v', script: 'view' }],
  };

  // An entity's file takes only the first part. Its own file name is cleaned, and puts it beside
  // the container folders instead of inside one.
  expect(await writeByPlugin(parts, { level: 'entity' })).toEqual({ 'Shop/___own.cql': 'one' });
  expect(await writeByPlugin(parts, { level: 'container' })).toEqual({ 'Shop/sales.cql': 'onetwo' });
  expect(await writeByPlugin(parts, { level: 'model' })).toEqual({ 'Shop.cql': 'onetwo' });
  // With separateBucket the entity level reads a record instead of a list, and sorts its scripts
  // into a folder per kind of object.
  expect(await writeByPlugin(separated, { level: 'entity' }, { separateBucket: true })).toEqual({
    'Shop/sales/sales.cql': 'use',
    'Shop/sales/collections/a_b.cql': 'table',
    'Shop/sales/views/v.cql': 'view',
  });
  await expect(writeByPlugin(null, { level: 'model' })).rejects.toThrow('something that is no script');
});

test('a YAML Schema is of draft 4, whichever is chosen', async () => {
  // The chosen draft differs from the expected one on purpose, so the test fails if the option
  // gets through.
  const files = await write({ kindKey: 'YAML Schema', options: { schemaDraftVersion: '2020-12' } });

  expect(parse(files['Shop/sales/orders.yaml']!).$schema).toContain('draft-04');
});

test.each([
  ['JSON Document', {}, JSON.parse],
  ['JSON Document', { minify: true }, JSON.parse],
  ['YAML Data', {}, (text: string) => parseAllDocuments(text).map((document) => document.toJSON())],
])('several samples as %s with %o are one file that can be read', async (kindKey, additionalOptions, read) => {
  const files = await write({
    kindKey,
    ids: new Set(['orders']),
    options: { additionalOptions, numberOfDocuments: 3 },
  });
  // Parsing the whole file shows that the portions fit together, separators and brackets included.
  const documents: readonly { readonly orderId: string }[] = read(Object.values(files)[0]!);

  // Three different ids show that there are three samples, not one sample repeated.
  expect(new Set(documents.map(({ orderId }) => orderId)).size).toBe(3);
});

test('minified BSON keeps the blanks of its names and values', async () => {
  // The name and the sample contain a quote, a colon and a blank in a row, which looks like the
  // end of a key to anything that shortens the text by pattern.
  const properties = [
    { id: 'key', name: 'a": b', type: 'objectId' },
    { id: 'text', name: 'text', type: 'string', sample: ' c": d' },
  ];
  const model = {
    ...shopModel,
    views: [],
    collections: [{ id: 'e', collectionName: 'e', type: 'object', properties }],
  };
  const options = { jsonDataType: 'bson', additionalOptions: { minify: true } } as const;

  expect(Object.values(await write({ model, kindKey: 'JSON Document', options }))).toEqual([
    expect.stringMatching(/^\{"a\\": b":ObjectId\("\w{24}"\),"text":" c\\": d"\}$/),
  ]);
});

test('an update takes no key for its own namesake, since the delta model has it in both versions', async () => {
  // Both versions have the same key and index. Only the column "note" differs, so any warning must
  // come from names that the two versions share.
  const read = (more: string) =>
    modelOfDdl(`CREATE TABLE s.t (id int${more}, CONSTRAINT pk PRIMARY KEY (id)); CREATE INDEX i ON s.t (id);`);
  const model = compareModels(await read(''), await read(', note int'));
  const warnings: string[] = [];
  const warn = (warning: string) => void warnings.push(warning);
  const files = await write({ target: exampleTarget, model, kindKey: 'DdlScript', warn }, { level: 'model' });
  // Script and warnings are compared together, so a failure shows both.
  expect([Object.values(files).join(), warnings]).toEqual([expect.stringContaining('ADD [note]'), []]);
});
