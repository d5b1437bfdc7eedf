/*
 * Imports small scripts and JSON schemas one after another into a growing model, and checks which
 * earlier source a later file is taken for. The effects of that choice are what gets asserted:
 * names that the same source no longer has are kept and reported, a rule that it no longer states
 * goes away, and another source changes neither. The model returned by one import has to be passed
 * to the next, because the notes on sources travel in it.
 */
import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { importFile, mergeFile } from '../../testing/mergeFile.ts';
import { readText } from '../../testing/readText.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { readJson } from '../documents/readFile.ts';
import { convertEntityToJsonSchema } from '../jsonSchema/writeSchema.ts';
import { getScriptHeader } from '../scripts/generationOptions.ts';
import { readDdl } from '../sql/readDdl.ts';

/**
 * Each letter of `tables` becomes a table of its own, so `xyz` gives three tables with one column
 * each.
 */
const read = (model: Model, path: string, tables: string) =>
  merge(model, path, [...tables].map((name) => `CREATE TABLE ${name} (id int);`).join(' '));

const merge = async (model: Model, path: string, text: string, dialect = 'postgres') => {
  const result = await readText(readDdl, { text, target, options: { dialect } });
  return importFile(target, model, { path, format: 'ddl', result });
};

// The first script has ten tables. Seven are enough under a name that differs only in its date,
// since one shared table would do. Under another name, nine just reach the required share of 0.9,
// while seven don't, so that script counts as new and lacks nothing.
test.each([
  ['the next dump', 'shop-2026-12-30.sql', 'abcdefg', ['h', 'i', 'j']],
  ['a dump with another name', 'tuesday.sql', 'abcdefghi', ['j']],
  ['a script that has only most of them', 'loyalty.sql', 'abcdefg', []],
  ['the script of another project', 'shop-2026-12-30.sql', 'xyz', []],
])('what %s lacks is named, each time that it is read', async (_, path, tables, expected) => {
  const first = await read(getEmptyModel(target), 'shop-2026-12-29.sql', 'abcdefghij');
  const next = await read(first.model, path, tables);
  expect(next.keptNames).toEqual(expected);

  // Only the dated paths change here; `tuesday.sql` and `loyalty.sql` are read again under the
  // same name.
  const again = await read(next.model, path.replace('30', '31'), tables);
  expect([again.keptNames, again.model]).toEqual([expected, next.model]);
});

const header = getScriptHeader({ target, ignored: [], appVersion: '' });

const write = (tables: string, rule = '') =>
  [header, ...[...tables].map((name) => `CREATE TABLE ${name} (id int ${rule});`)].join('\n');

// In the second case the dump has all ten tables of the earlier script and so continues its
// source, which must then no longer count as written by the application.
test.each([
  ['a dump', ''],
  ['a dump that has followed such a script', write('abcdefghij')],
])('the script that the application has written of a model is another source than %s', async (_, earlier) => {
  const tables = 'abcdefghij';
  const empty = getEmptyModel(target);
  const start = earlier ? (await merge(empty, 'earlier.sql', earlier)).model : empty;
  const { model: first } = await read(start, 'dump.sql', tables);
  const rename = (table: Entity) => (table.collectionName === 'a' ? { ...table, collectionName: 'mine' } : table);
  const edited = { ...first, collections: first.collections!.map(rename) };
  const written = await scriptOf({ target, model: edited, kindKey: 'DdlScript' });
  const both = await merge(edited, 'written.sql', `${header}\n${written}`, 'mssql');
  // If the written script had taken over the dump's source, `a` would come back as a new table
  // beside `mine`.
  expect((await read(both.model, 'dump.sql', tables)).model.collections).toEqual(edited.collections);
});

// Nine of ten tables suffice in both cases. Being the same source, the script that no longer says
// `NOT NULL` takes the rule back.
test.each(['v2/shop.sql', 'release.sql'])(
  'the next script that the application has written of another model is known as such in %s',
  async (path) => {
    const first = await merge(getEmptyModel(target), 'v1/shop.sql', write('abcdefghij', 'NOT NULL'));
    const next = await merge(first.model, path, write('abcdefghi'));
    expect(next.keptNames).toEqual(['j']);
    expect(next.model.collections![0]!.properties![0]!.required).toBeFalsy();
  },
);

// The second script is silent about the rule and default of `credit`. Taken for the first source,
// it would remove both, and each further round would change the model again.
test('two scripts of one name in different folders are two sources, though they share a table', async () => {
  const write = (rule: string, other: string) =>
    `CREATE TABLE users (id int, credit int ${rule}); CREATE TABLE ${other} (id int);`;
  const scripts = [
    ['/shop/crm/schema.sql', write('NOT NULL DEFAULT 5', 'calls')],
    ['/shop/core/schema.sql', write('', 'jobs')],
  ] as const;
  const readBoth = async (given: Model): Promise<Model> => {
    let model = given;
    for (const [path, text] of scripts) ({ model } = await merge(model, path, text));
    return model;
  };
  const first = await readBoth(getEmptyModel(target));
  expect(first.collections?.[0]?.properties?.[1]).toMatchObject({ required: true, default: 5 });
  expect(await readBoth(first)).toEqual(first);
});

test('the schema that the application has written of a model says nothing for the source of its name', async () => {
  const read = async (model: Model, path: string, schema: object): Promise<Model> => {
    const result = await readText(readJson, { text: JSON.stringify(schema), target: jsonTarget, model, path });
    return mergeFile(jsonTarget, model, { path, format: 'json', result });
  };
  const given = { type: 'object', properties: { temp: { type: 'number', minimum: -90 }, place: { type: 'string' } } };
  const first = await read(getEmptyModel(jsonTarget), '/supplier/weather.json', given);
  // One edit changes a name and the other adds a limit, neither of which the supplier's file
  // knows.
  const values = new Map([
    ['temp', { name: 'temperature' }],
    ['place', { maxLength: 80 }],
  ]);
  const edited = mapFields(first, (field) => ({ ...field, ...values.get(field.name ?? '') }));
  const collection = edited.collections![0]!;
  const written = convertEntityToJsonSchema({ target: jsonTarget, model: edited, collection, removeIds: true });
  const both = await read(edited, '/written/weather.json', written);
  expect(both.collections).toEqual(edited.collections);
  expect((await read(both, '/supplier/weather.json', given)).collections).toEqual(edited.collections);

  // Only `minimum` is gone from `temp`. Two fields must remain, so `temp` still has to find the
  // renamed `temperature`, and the limit disappears only if the supplier's source is recognised.
  const next = { ...given, properties: { ...given.properties, temp: { type: 'number' } } };
  const [entity] = (await read(both, '/next/weather.json', next)).collections!;
  expect(entity!.properties).toHaveLength(2);
  expect(entity!.properties![0]).not.toHaveProperty('minimum');
});
