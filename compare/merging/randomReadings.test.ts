/*
 * Checks with seeded random edits that two models which read a source apart merge as if that
 * reading had been in their common base. Each case reads a first version, then for each seed makes
 * a base, separate readings and the same edits for both routes. `merge` runs the three-way
 * comparison and applies its decisions; its result on the shared route is what the separate route
 * must reach, with the sides in either order.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { readJson } from '../../formats/documents/readFile.ts';
import { readDdl } from '../../formats/sql/readDdl.ts';
import { emptyLayout as layout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { getLastReading, withLastReading, withSourceDigests } from '../../model/sourceDigest.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { createPicker, listSeeds } from '../../testing/edits/chance.ts';
import { editRandomly } from '../../testing/edits/createRandomModel.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { mergeFile } from '../../testing/mergeFile.ts';
import { readText } from '../../testing/readText.ts';
import { pairObjects } from '../visual/alignIds.ts';
import type { ComparedRow } from '../visual/comparison.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import { compareWithBase } from './compareWithBase.ts';
import { mergeModels } from './mergeModels.ts';

const table = 'CREATE TABLE a (id int PRIMARY KEY, b int, old int);';
const others = `
  CREATE TABLE orders (id int PRIMARY KEY, buyer int REFERENCES a (id), total int CHECK (total > 0), city varchar(20));
  CREATE TABLE logs (line int, at date);
  CREATE INDEX by_city ON orders (city, total);`;
const view = 'CREATE VIEW sold AS SELECT o.id, o.city, a.note, a.price FROM orders o JOIN a ON a.id = o.buyer;';
const dump = `CREATE TABLE a (id int PRIMARY KEY, b bigint NOT NULL DEFAULT 1, old int, note varchar(9) NOT NULL,
  price int DEFAULT 5); ${others}`;
/**
 * With a string pattern, replace changes just the first match: the default of b becomes 2, note
 * becomes varchar(12), and orders gets zip before city.
 */
const nextDump = `${dump.replace('DEFAULT 1', 'DEFAULT 2').replace('varchar(9)', 'varchar(12)').replace('city v', 'zip int, city v')}
  CREATE TABLE news (id int, text varchar(9)); CREATE INDEX by_zip ON orders (zip);`;
/**
 * Without a CREATE TABLE a, this text needs a model that already holds a, which the reading of
 * `table` provides.
 */
const migration = `ALTER TABLE a ADD COLUMN note varchar(9); ALTER TABLE a ADD COLUMN price int DEFAULT 5;
  ALTER TABLE a ALTER COLUMN b TYPE bigint; ${others}`;

const text = { type: 'string' };
const documentOf = (properties: object) => ({ type: 'object', properties });
/**
 * `customer` adds fields inside the customer object, `more` adds them beside it. The address
 * definition is there even if no $ref points to it, so the first reading already knows it when
 * `schema` refers to it.
 */
const writeSchema = (customer: object, more: object = {}): string =>
  JSON.stringify({
    $schema: 'http://json-schema.org/draft-07/schema#',
    ...documentOf({ id: text, customer: documentOf({ name: text, ...customer }), ...more }),
    definitions: { address: documentOf({ street: text }) },
  });
const home = documentOf({ city: text, zip: text });
const lines = { type: 'array', items: documentOf({ sku: text, count: { type: 'integer' } }) };
const schema = writeSchema({ phone: text, home }, { lines, work: { $ref: '#/definitions/address' } });
const nextSchema = writeSchema(
  { phone: { ...text, maxLength: 9 }, home },
  { lines, work: { $ref: '#/definitions/address' }, gift: text },
);

/**
 * The test drops 'rename a field' by this exact text, so both spellings have to stay equal.
 */
const edits = [
  'rename a field',
  'write about a field',
  'drag a field',
  'move a field down',
  'change a type',
  'add a field',
  'delete',
];

interface Source {
  readonly target: TargetConfigs;
  readonly read: (model: Model, content: string, name?: string) => Promise<Model>;
  readonly names: readonly string[];
}

const script: Source = {
  target: exampleTarget,
  // An undefined name falls back to the default, so only the case with `otherName` reads its
  // second side from tuesday.sql instead of shop.sql.
  read: async (model, content, name = 'shop') => {
    const given = { text: content, target: exampleTarget, model, options: { dialect: 'postgres' } };
    const result = await readText(readDdl, given);
    return mergeFile(exampleTarget, model, { path: `${name}.sql`, format: 'ddl', result });
  },
  names: [...edits, 'remove a relationship'],
};
const schemaFile: Source = {
  target: jsonTarget,
  read: async (model, content, name = 'order') => {
    const path = `${name}.json`;
    const result = await readText(readJson, { text: content, target: jsonTarget, model, path });
    return mergeFile(jsonTarget, model, { path, format: 'json', result });
  },
  names: [...edits, 'make a definition'],
};

/**
 * A field b that was moved and differs in its length gives 'b moved length'; items without a name
 * show their collectionName.
 */
const listDifferences = (rows: readonly ComparedRow[]): readonly string[] =>
  rows.map(({ item, types, properties }) =>
    [item.name ?? item.collectionName, ...types, ...properties.map(({ key }) => key)].join(' '),
  );

/**
 * The model is built from the decisions even where conflicts remain, so callers have to look at
 * `asked` as well.
 */
const merge = (target: TargetConfigs, left: Model, right: Model, base: Model) => {
  const sides = { left: { model: left, layout }, right: { model: right, layout } };
  const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, { model: base, layout }));
  const asked = comparison.differences.filter(({ isConflict }) => isConflict);
  return { asked: listDifferences(asked), model: atOnce(mergeModels(comparison, decisions)).model };
};

test.each([
  { name: 'a dump', source: script, first: table, next: dump },
  { name: 'a dump under another name', source: script, first: table, next: dump, otherName: 'tuesday' },
  { name: 'two versions of a dump', source: script, first: table, next: dump, last: nextDump },
  { name: 'a dump with a view', source: script, first: table, next: dump + view },
  { name: 'a migration', source: script, first: table, next: migration },
  { name: 'a schema', source: schemaFile, first: writeSchema({}), next: schema },
  { name: 'two versions of a schema', source: schemaFile, first: writeSchema({}), next: schema, last: nextSchema },
])(
  'where two people have read $name apart, the merge is as if one had read it before both began',
  async ({ source: { target, read, names }, first, next, last = next, otherName }) => {
    const start = await read({ ...getEmptyModel(target), dbVersion: 'draft-07' }, first);
    for (const seed of listSeeds(7)) {
      const pick = createPicker(seed);
      const edit = (model: Model): Model => editRandomly(model, { target, pick, names, steps: 3 });
      // Nobody knows what the source calls it if both have another name for it.
      const known = names.filter((name) => name !== 'rename a field');
      // Odd seeds start from the plain first reading, even ones from a base with two random edits.
      const base = seed % 2 > 0 ? start : editRandomly(start, { target, pick, names: known, steps: 2 });
      const one = await read(base, next);
      const other = await read(base, last, otherName);
      // Where the versions differ, `both` has read `next` and then `last`, while `other` goes from
      // the base straight to `last`.
      const both = last === next ? one : await read(one, last);
      const [left, right] = [edit(one), edit(both)];
      const expected = merge(target, left, right, one);
      // Edits that contradict each other raise a question even after a shared reading, so such a
      // seed has no undisputed result to compare with.
      if (expected.asked.length > 0) continue;

      // The other person has the same edits in what was read apart.
      const sides = { left: { model: other, layout }, right: { model: both, layout } };
      // Pairing uses `both` as it was before its edits, so a field renamed since still finds its
      // partner. The map then gives `right` the ids of `other`.
      const idMap = atOnce(pairObjects({ target, ...sides, matching: 'technicalName' }));
      // Digests and last reading have to come from `other`, too, or `apart` would carry the
      // history of the shared route.
      const noted = withSourceDigests(replaceIdsByMap(idMap, right), other.quorvelanMeta?.sourceDigests);
      const apart = withLastReading(noted, getLastReading(other));
      for (const merged of [merge(target, left, apart, base), merge(target, apart, left, base)]) {
        expect(merged.asked, `seed ${seed}`).toEqual([]);
        // The two routes can end with different ids, hence the matching by technical name. This
        // `both` hides the outer one within the loop.
        const both = { left: { model: expected.model, layout }, right: { model: merged.model, layout } };
        const { differences } = atOnce(
          compareModelObjects({ target, ...both, options: { matching: 'technicalName' } }),
        );
        // Another comparison may take another one of two neighbours for the one that was moved.
        const others = differences.filter(({ types }) => types.join() !== 'moved');
        expect(listDifferences(others), `seed ${seed}`).toEqual([]);
      }
    }
  },
);
