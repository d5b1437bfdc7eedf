/*
 * Reads one SQL Server table with four targets, takes a fifth model through the conversion to
 * MongoDB, and expects the JSON schema of each to state the same plain defaults. `read` and
 * `derive` make the models, and `listDefaults` reduces a schema to its names and defaults, so that
 * one expected object serves all cases. The last two tests cover defaults that are kept as they
 * were typed, and the Mongoose code.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { jsonTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import { convertModelToTarget } from '../../modelling/polyglot/converting/convertModel.ts';
import { convertToPolyglot } from '../../modelling/polyglot/toPolyglot.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { readText } from '../../testing/readText.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { convertEntityToJsonSchema } from '../jsonSchema/writeSchema.ts';
import { readDdl } from './readDdl.ts';

/**
 * The quoted `'now()'` and `'0123'` must stay texts, neither a call nor a number. Only `at` has an
 * expression as its default.
 */
const script = `CREATE TABLE t (
  empty varchar(9) NOT NULL DEFAULT '', word varchar(9) DEFAULT 'u', code varchar(9) DEFAULT 'now()',
  phone varchar(9) DEFAULT '0123', yes bit DEFAULT 1, at datetime DEFAULT CURRENT_TIMESTAMP
);`;
/**
 * `bit DEFAULT 1` becomes `true`. There is no `at` here, so a default that a schema states for it
 * fails the comparison.
 */
const plain = { empty: '', word: 'u', code: 'now()', phone: '0123', yes: true };

const read = async (target: TargetConfigs): Promise<Model> => {
  const { parts } = await readText(readDdl, { text: script, target, options: { dialect: 'mssql' } });
  return { id: 'model', appTarget: target.target.link, modelName: 'Model', ...parts } as Model;
};

const derive = async (): Promise<Model> => {
  const model = await modelOfDdl(script);
  const { own } = atOnce(convertToPolyglot({ target: exampleTarget, polyglotTarget, model, withViews: true }));
  return atOnce(
    convertModelToTarget({ from: polyglotTarget, to: mongoDbTarget, model: own as Model, normalization: false }),
  );
};

const listDefaults = (target: TargetConfigs, model: Model): object => {
  const [collection = { id: '', collectionName: '' }] = model.collections ?? [];
  const options = { schemaType: 'standard', definitionsRender: 'referenced', removeIds: true } as const;
  const { properties = {} } = convertEntityToJsonSchema({ target, model, collection, ...options });
  // Asking for the property itself, not for a truthy value, keeps the empty text of `empty`.
  return Object.fromEntries(
    Object.entries(properties as Readonly<Record<string, { readonly default?: unknown }>>).flatMap(([name, field]) =>
      'default' in field ? [[name, field.default]] : [],
    ),
  );
};

test.each([
  ['a script for tables', exampleTarget, () => read(exampleTarget)],
  ['a script for documents', mongoDbTarget, () => read(mongoDbTarget)],
  ['a script for JSON', jsonTarget, () => read(jsonTarget)],
  ['a script for any database', polyglotTarget, () => read(polyglotTarget)],
  ['a derived model', mongoDbTarget, derive],
])('a schema says the defaults of %s as plain values, and no expression', async (_, target, getModel) => {
  expect(listDefaults(target, await getModel())).toEqual(plain);
});

test('models that have a default as it was typed mean the same', async () => {
  const model = await read(exampleTarget);
  // By the places of the columns: `word` gets its quotes back and `yes` its digit. Where this says
  // `undefined`, or ends before `at`, the default stays as it was read.
  const typed = [undefined, "'u'", undefined, undefined, '1'];
  const older = model.collections?.map((table) => ({
    ...table,
    properties: table.properties?.map((field, place) => ({ ...field, default: typed[place] ?? field.default })),
  }));
  expect(listDefaults(exampleTarget, { ...model, ...(older && { collections: older }) })).toEqual(plain);
});

test('the present moment and an empty text are defaults in code for MongoDB, too', async () => {
  const code = await scriptOf({ target: mongoDbTarget, kindKey: 'Mongoose Schema', model: await read(mongoDbTarget) });
  // The match drops all that stands between a key and its default, such as the type, so the two
  // can be compared side by side.
  expect(code.match(/"\w+": \{|"default": .*(?=,)/g)?.join(' ')).toContain('"empty": { "default": ""');
  expect(code).toMatch(/"at": \{\s+"type": Date,\s+"default": Date\.now/);
});
