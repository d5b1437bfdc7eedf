/*
 * Checks that JSON schemas which refer to each other still accept and refuse the same documents
 * after an import into a model and a new export. `judge` gives the verdicts on the source files
 * first, then on the written ones, for each way to render definitions. Each set of schemas is
 * imported once as a whole and once with `order.json` alone.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { JsonSchema } from '../../formats/jsonSchema/jsonSchema.ts';
import { omit } from '../../model/objects.ts';
import { runHere } from '../../testing/runHere.ts';
import { createValidator } from '../../workers/sampleWorker/findViolations.ts';

let home: string;
beforeEach(() => void (home = mkdtempSync(join(tmpdir(), 'schemas-'))));
afterEach(() => rmSync(home, { recursive: true }));

type Files = Readonly<Record<string, JsonSchema>>;

/** Which documents the schema of orders allows for a validator that knows all of these files. */
const judge = (files: Files, documents: readonly unknown[]) => {
  // A new validator for each call keeps the schemas of different rounds apart, though they may
  // share addresses.
  const validator = createValidator('2019-09');
  const addresses = Object.entries(files).map(([path, schema]) => {
    // A schema without `$id` is known by the URL of its place in the folder, from which its
    // relative references are resolved.
    const address = String(schema['$id'] ?? pathToFileURL(join(home, path)));
    validator.addSchema(omit(schema, ['$schema']), address);
    return address;
  });
  // The addresses have the order of the keys, so an index fits both. The ending is compared
  // because written files have longer paths, below `out`.
  const order = addresses[Object.keys(files).findIndex((path) => path.endsWith('order.json'))]!;
  return documents.map((data) => validator.validate(order, data));
};

/**
 * This reference starts from the root of its own file, so it has to change or keep its
 * surroundings if the schema is placed inside another.
 */
const address = {
  properties: { zip: { $ref: '#/definitions/zip' } },
  definitions: { zip: { type: 'string', maxLength: 5 } },
};
/**
 * `#` stands for the whole person schema, which makes it recursive.
 */
const person = { properties: { boss: { $ref: '#' }, home: { $ref: 'address.json' }, age: { type: 'number' } } };
const order = {
  properties: {
    to: { $ref: 'address.json' },
    zip: { $ref: 'address.json#/definitions/zip' },
    buyer: { $ref: 'person.json' },
  },
};
const onlyZip = { properties: { zip: { $ref: 'address.json#/definitions/zip' } } };
/**
 * The first document fits. The others each break one reference: a zip of six characters where five
 * are allowed, reached in two ways, an age that is text, and a zip that is a number. With
 * `onlyZip`, only the third is refused, as the schema says nothing about `to` and `buyer`.
 */
const documents = [
  { to: { zip: '12345' }, zip: '12345', buyer: { boss: { age: 5 } } },
  { to: { zip: '123456' } },
  { zip: '123456' },
  { buyer: { boss: { age: 'x' } } },
  { buyer: { home: { zip: 1 } } },
];

/**
 * An empty base makes the `$id` just the file name.
 */
const withIds = (files: Files, base: string): Files =>
  Object.fromEntries(Object.entries(files).map(([path, schema]) => [path, { $id: base + path, ...schema }]));

const all: Files = { 'order.json': order, 'address.json': address, 'person.json': person };
const two: Files = { 'order.json': onlyZip, 'address.json': address };

test.each<[string, Files, readonly string[]]>([
  ['without addresses', all, []],
  ['with addresses', withIds(all, 'https://shop.example/schemas/'), []],
  ['with relative addresses', withIds(all, 'schemas/'), []],
  ['of which one takes a definition', withIds(two, 'https://shop.example/'), []],
  ['of which one takes a definition, in an early draft', withIds(two, ''), ['--schemaDraftVersion=draft-07']],
])('several schemas %s refuse the same together once they are written again', async (_, files, words) => {
  for (const [path, schema] of Object.entries(files)) writeFileSync(join(home, path), JSON.stringify(schema));
  const named = Object.keys(files);
  const before = judge(files, documents);

  // The second round leaves the neighbours out of the import, so references lead to files that the
  // model doesn't hold.
  for (const chosen of [named, ['order.json']]) {
    await runHere(home, ['revengjson', '--target=JSON', '--model=shop', ...chosen.map((path) => `--file=${path}`)]);
    for (const render of ['referenced', 'internal', 'resolved']) {
      const told = ['--outputType=jsonschema', '--level=entity', `--definitionsRender=${render}`, ...words];
      const { stderr } = await runHere(home, ['forweng', '--model=shop.json', '--path=out', ...told]);
      const written = readdirSync(join(home, 'out'), { recursive: true, encoding: 'utf8' })
        .filter((path) => path.endsWith('.json'))
        .map((path) => [join('out', path), JSON.parse(readFileSync(join(home, 'out', path), 'utf8'))] as const);
      // Adds the source files that written references may still need: those that weren't imported,
      // and neighbours without `$id`. The source of `order.json` is never among them, so `judge`
      // finds the written one.
      const others = Object.entries(files).filter(
        ([path, { $id }]) => !chosen.includes(path) || ($id === undefined && path !== 'order.json'),
      );
      expect([stderr, judge(Object.fromEntries([...written, ...others]), documents)], render).toEqual(['', before]);
      // Files of one rendering must not be read as results of the next.
      rmSync(join(home, 'out'), { recursive: true });
    }
    // The next import has to start with a new model.
    rmSync(join(home, 'shop.json'));
  }
});
