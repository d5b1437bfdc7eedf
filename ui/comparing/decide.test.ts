/*
 * Checks that a decision written for one side is read back as that same side. Decisions pass from
 * decideFor to getTakenSide and getPropertySide, first on rows of two shop models and then on a
 * view. For the view they also go through mergeModels, so that the merged script can be held
 * against the script of the side that was taken.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import { decideFor, takeSide } from '../../compare/visual/decisions.ts';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { getPropertySide, getTakenSide } from './decide.ts';

const index = (id: string) => ({ id, indxName: id, name: id });
const field = (id: string, type: string): Field => ({ id, name: id, type });
/**
 * Only the first collection gets the changes; all others are the same on both sides and add no
 * differences.
 */
const shopOf = (entity: Partial<Entity>) => ({
  model: {
    ...shopModel,
    collections: shopModel.collections?.map((each, place) => (place ? each : { ...each, ...entity })),
  },
  layout: shopLayout,
});

test('a box takes an object wholly as its side has it, whatever it began as', () => {
  // Against the right side, c is deleted, d is added, a changes its type, and a and b change
  // places.
  const left = shopOf({
    indexes: [index('old')],
    properties: [field('a', 'string'), field('b', 'string'), field('c', 'string')],
  });
  const right = shopOf({
    collectionName: 'clients',
    indexes: [index('new')],
    properties: [field('b', 'string'), field('a', 'boolean'), field('d', 'string')],
  });
  const { differences } = atOnce(compareModelObjects({ target: mongoDbTarget, left, right }));
  // Guards the loop below: getTakenSide goes different ways for moved rows, rows with both sides
  // and rows that lack one, so each kind has to occur.
  expect(new Set(differences.flatMap(({ types }) => types))).toEqual(
    new Set(['added', 'deleted', 'modified', 'moved']),
  );
  for (const row of differences) {
    for (const side of ['left', 'right', 'left'] as const) {
      expect([row.key, getTakenSide(decideFor(new Map(), [row], side), row)]).toEqual([row.key, side]);
    }
  }
  // What the right side has deleted stays at first, so the list as a whole is neither side's.
  const row = differences.find(({ properties }) => properties.some(({ key }) => key === 'indexes'))!;
  const indexes = row.properties.find(({ key }) => key === 'indexes')!;
  expect(getPropertySide(new Map(), row, indexes)).toBeUndefined();
  expect(getPropertySide(decideFor(new Map(), [row], 'right'), row, indexes)).toBe('right');
});

test.each(['a', 'a, b', 'a, c', 'a + 1 AS d'])('a view that shows %s is taken with its columns', async (columns) => {
  const readView = async (shown: string) => ({
    model: await modelOfDdl(`CREATE TABLE t (a int, b int, c int); CREATE VIEW v AS SELECT ${shown} FROM t;`),
    layout: shopLayout,
  });
  const sides = { left: await readView('a, b AS first'), right: await readView(columns) };
  const options = { matching: 'businessName' } as const;
  const comparison = atOnce(compareModelObjects({ target: exampleTarget, ...sides, options }));
  const view = comparison.differences.find(({ category }) => category === 'view')!;
  for (const side of ['left', 'right', 'left'] as const) {
    // Everything starts on the opposite side, so the view and its columns have to be turned round
    // by this one decision.
    const decided = decideFor(takeSide(comparison, side === 'left' ? 'right' : 'left'), [view], side);
    expect(getTakenSide(decided, view)).toBe(side);
    const { model } = atOnce(mergeModels(comparison, decided));
    // The table is the same on both sides, so with the view taken whole the entire script must
    // match that side's.
    expect(await writeDdl(model)).toBe(await writeDdl(sides[side].model));
  }
});
