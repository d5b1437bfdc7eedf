import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { readDdl } from '../../formats/sql/readDdl.ts';
import { emptyLayout as layout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { withSourceDigests } from '../../model/sourceDigest.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { createPicker, listSeeds } from '../../testing/edits/chance.ts';
import { editRandomly } from '../../testing/edits/createRandomModel.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { mergeFile } from '../../testing/mergeFile.ts';
import { readText } from '../../testing/readText.ts';
import { pairObjects } from '../visual/alignIds.ts';
import type { ComparedRow } from '../visual/comparison.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import { compareWithBase } from './compareWithBase.ts';
import { mergeModels } from './mergeModels.ts';

const old = 'CREATE TABLE a (id int PRIMARY KEY, b int);';
const dump = `
  CREATE TABLE a (id int PRIMARY KEY, b bigint NOT NULL DEFAULT 1, note varchar(9) NOT NULL, price int DEFAULT 5);
  CREATE TABLE orders (id int PRIMARY KEY, buyer int REFERENCES a (id), total int CHECK (total > 0), city varchar(20));
  CREATE TABLE logs (line int, at date);
  CREATE INDEX by_city ON orders (city, total);`;

const view = 'CREATE VIEW sold AS SELECT o.id, o.city, a.note, a.price FROM orders o JOIN a ON a.id = o.buyer;';

const names = [
  'rename a field',
  'write about a field',
  'drag a field',
  'move a field down',
  'change a type',
  'add a field',
  'delete',
  'remove a relationship',
];

const read = async (model: Model, text: string): Promise<Model> => {
  const result = await readText(readDdl, { text, target, model, options: { dialect: 'postgres' } });
  return mergeFile(target, model, { path: 'shop.sql', format: 'ddl', result });
};

const listDifferences = (rows: readonly ComparedRow[]): readonly string[] =>
  rows.map(({ item, types, properties }) =>
    [item.name ?? item.collectionName, ...types, ...properties.map(({ key }) => key)].join(' '),
  );

const merge = (left: Model, right: Model, base: Model) => {
  const sides = { left: { model: left, layout }, right: { model: right, layout } };
  const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, { model: base, layout }));
  const asked = comparison.differences.filter(({ isConflict }) => isConflict);
  return { asked: listDifferences(asked), model: atOnce(mergeModels(comparison, decisions)).model };
};

test.each([
  ...[...listSeeds(12), 27, 306].map((seed) => [seed, dump] as const),
  ...listSeeds(12).map((seed) => [seed, dump + view] as const),
])('what two people have read apart is merged as if one had read it for both (seed %i)', async (seed, script) => {
  const pick = createPicker(seed);
  const base = await read(getEmptyModel(target), old);
  const [one, other] = [await read(base, script), await read(base, script)];
  const [left, right] = [0, 1].map(() => editRandomly(one, { target, pick, names, steps: 3 })) as [Model, Model];
  const options = { matching: 'technicalName' } as const;
  const idMap = atOnce(
    pairObjects({ target, left: { model: other, layout }, right: { model: one, layout }, ...options }),
  );
  const apart = withSourceDigests(replaceIdsByMap(idMap, right), other.quorvelanMeta?.sourceDigests);

  const expected = merge(left, right, one);
  if (expected.asked.length > 0) return;
  for (const merged of [merge(left, apart, base), merge(apart, left, base)]) {
    expect(merged.asked).toEqual([]);
    const sides = { left: { model: expected.model, layout }, right: { model: merged.model, layout } };
    const { differences } = atOnce(compareModelObjects({ target, ...sides, options }));
    // Another comparison may take another one of two neighbours for the one that was moved.
    expect(listDifferences(differences.filter(({ types }) => types.join() !== 'moved'))).toEqual([]);
  }
});
