/*
 * Merges small diagrams of equal boxes with a common base and checks where the boxes and lines end
 * up. `shopWith` turns a record of places into a document, `mergeBothWays` compares and merges two
 * such documents with each of them as the left side in turn, and `getPlaces` turns the merged
 * boxes back into a record like the one put in. The first result has `one` on the left and the
 * second has `other` there, so two different expectations show that the side decides, and a single
 * one that it doesn't.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { countOverlaps } from '../../testing/countOverlaps.ts';
import { findUnits } from '../../diagrams/layout/units.ts';
import type { Document } from '../../model/document.ts';
import { emptyLayout, type ErdBox } from '../../model/layout.ts';
import { entity, modelOf } from '../../testing/documentModels.ts';
import type { ComparisonOptions } from '../visual/comparison.ts';
import { compareWithBase } from './compareWithBase.ts';
import { mergeModels } from './mergeModels.ts';

/**
 * A plain number is an x in the row at y = 0. As boxes are 100 wide, those at 0 and 200 have a gap
 * between them, while one at 250 covers part of one at 200.
 */
type Places = Readonly<Record<string, number | readonly [x: number, y: number]>>;

/** Tables of one size, each in its container, or in none. */
const shopWith = (places: Places, homes: Readonly<Record<string, string>> = {}): Document => ({
  model: modelOf(
    Object.keys(places).map((id) => entity(id, [], { bucketId: homes[id] })),
    { buckets: [...new Set(Object.values(homes))].map((id) => ({ id, name: id })) },
  ),
  layout: {
    ...emptyLayout,
    erd: Object.entries(places).map(([id, place]) => {
      const [x, y] = typeof place === 'number' ? [place, 0] : place;
      return { id, x, y, width: 100, height: 100 };
    }),
  },
});

/** Whoever of the two merges. */
const mergeBothWays = (base: Document, one: Document, other: Document, options: ComparisonOptions = {}) =>
  [
    { left: one, right: other },
    { left: other, right: one },
  ].map((sides) => {
    // The decisions that the comparison comes with are passed on unchanged, so the tests see what
    // a merge gives when nobody chooses anything.
    const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, ...sides, options }, base));
    return { ...atOnce(mergeModels(comparison, decisions)), differences: comparison.differences };
  });

/**
 * A box at y = 0 comes back as its bare x, since expected places are written that way: x 220, y 0
 * gives 220, and x 500, y 500 gives [500, 500].
 */
const getPlaces = (boxes: readonly ErdBox[]) => Object.fromEntries(boxes.map(({ id, x, y }) => [id, y ? [x, y] : x]));

// One side alone moves a, to 10, and the other alone moves b, to 220, so both moves are kept. Both
// move c, to 410 and 420, and there the left side wins.
test('each box stands where it was put by whoever moved it, and still waits to be fitted', () => {
  const moved = shopWith({ a: 0, b: 220, c: 420 });
  const waiting = { ...moved, layout: { ...moved.layout, expandCollections: ['b'] } };
  const merged = mergeBothWays(shopWith({ a: 0, b: 200, c: 400 }), shopWith({ a: 10, b: 200, c: 410 }), waiting);

  expect(merged.flatMap(({ differences }) => differences)).toEqual([]);
  expect(merged.map(({ layout }) => getPlaces(layout.erd))).toEqual([
    { a: 10, b: 220, c: 410 },
    { a: 10, b: 220, c: 420 },
  ]);
  expect(merged.map(({ layout }) => layout.expandCollections)).toEqual([['b'], ['b']]);
});

test('a box that one has moved to the side, and the other one elsewhere, stands where one of them has it', () => {
  const base = shopWith({ a: 0 });
  const one = shopWith({ a: 300 });
  const other = shopWith({ a: [500, 500] });
  const merge = (options: ComparisonOptions) =>
    mergeBothWays(base, one, other, options).map(({ layout }) => getPlaces(layout.erd)['a']);

  // A merge of x and y by themselves would give [300, 500], as just one side has changed y: a
  // place where nobody has put the box.
  expect(merge({})).toEqual([300, [500, 500]]);
  expect(merge({ firstPlaces: 'right' })).toEqual([[500, 500], 300]);
});

// Each case lists what differs from the places in `before`. In the first, b at 320 would cover a,
// which now reaches from 300 to 400; back at 200, b ends where a begins.
test.each<readonly [string, Record<'one' | 'other' | 'expected', Places>]>([
  [
    'a box that one has moved goes back where it covers what the other has arranged',
    { one: { b: 320 }, other: { a: 300, c: 600 }, expected: { a: 300, b: 200, c: 600 } },
  ],
  ['one that covers nothing stays', { one: { c: 900 }, other: { a: 600, b: 0 }, expected: { a: 600, b: 0, c: 900 } }],
  ['a new one makes way', { one: { new: 600 }, other: { a: 600 }, expected: { a: 600, b: 200, c: 400 } }],
  ['what one has put on top of each other stays', { one: { new: 250 }, other: { c: 900 }, expected: { new: 250 } }],
  [
    'an arranged diagram stays, though another one’s new table has pushed boxes',
    {
      one: { b: 400, c: 600, new: 200 },
      other: { a: 400, b: 0, c: 200 },
      expected: { a: 400, b: 0, c: 200 },
    },
  ],
])('where moved boxes meet, %s', (_, { one, other, expected }) => {
  const before = { a: 0, b: 200, c: 400 };
  const [own, others] = [one, other].map((moved) => shopWith({ ...before, ...moved })) as [Document, Document];

  for (const { layout } of mergeBothWays(shopWith(before), own, others)) {
    expect(getPlaces(layout.erd)).toMatchObject(expected);
    // The case that expects `new` at 250 keeps its one overlap, with b at 200, because one side
    // had it like that. In the others `toMatchObject` leaves open where a new table goes, and this
    // count makes sure that it covers nothing.
    expect(countOverlaps(layout.erd)).toBe('new' in expected ? 1 : 0);
  }
});

test('a table that one has added stays beside what is in its container, wherever either has moved that', () => {
  const homes = { a: 'x', b: 'x', new: 'x' };
  const before = { a: 0, b: 200 };
  const moved = { a: 3000, b: 3200 };
  const merge = (adding: Places) =>
    mergeBothWays(shopWith(before, homes), shopWith(moved, homes), shopWith(adding, homes)).map(({ layout }) =>
      getPlaces(layout.erd),
    );

  // The container has moved by 3000, and the new table goes along from 400 to 3400.
  expect(merge({ ...before, new: 400 })).toEqual(Array(2).fill({ ...moved, new: 3400 }));
  const movedToo = { a: 1000, b: 1200, new: 1400 };
  // Both have moved the container here, so the left side's place counts. With `moved` on the left,
  // the new table goes on by another 2000, from 1400 to 3400.
  expect(merge(movedToo)).toEqual([{ ...moved, new: 3400 }, movedToo]);
});

// The move of b from 200 to 3000 took it into container y and says nothing about y itself. Counted
// as a shift of that container, its 2800 would carry the new table from 3400 to 6200.
test('a table that one has added stays where it is, though the other one has put one from far away beside it', () => {
  const before = shopWith({ a: 0, b: 200 }, { a: 'x', b: 'x' });
  const joined = shopWith({ a: 0, b: 3000 }, { a: 'x', b: 'y' });
  const added = shopWith({ a: 0, b: 200, new: 3400 }, { a: 'x', b: 'x', new: 'y' });

  for (const { layout } of mergeBothWays(before, joined, added))
    expect(getPlaces(layout.erd)).toEqual({ a: 0, b: 3000, new: 3400 });
});

test('a line keeps the shape that one has given it, and meets its boxes where the other one has put them', () => {
  const withLine = (height: number, { color = 'red', b = 200 } = {}): Document => {
    const { model, layout } = shopWith({ a: 0, b });
    // The line runs from the right edge of a, at 100, to the left edge of b, so its last point has
    // to change with the place of b.
    const shape = [100, b].map((x) => ({ x, y: height }));
    const quorvelanStyles = { autoPositioning: false, color, shape, sides: ['right', 'left'] };
    return { model: { ...model, relationships: [{ ...link, quorvelanStyles }] }, layout };
  };
  const link = { id: 'ab', name: 'ab', parentCollection: 'a', childCollection: 'b' };

  for (const { model } of mergeBothWays(withLine(50), withLine(70), withLine(50, { color: 'blue' })))
    expect(model.relationships).toMatchObject(withLine(70, { color: 'blue' }).model.relationships ?? []);

  // One side has changed the height of the line and the other one the place of b. The result needs
  // both: height 70 from the first, and an end at x = 400 instead of 200.
  for (const { model } of mergeBothWays(withLine(50), withLine(70), withLine(50, { b: 400 })))
    expect(model.relationships).toMatchObject(withLine(70, { b: 400 }).model.relationships ?? []);
});

/**
 * Homes may name tables that a document doesn't have: `shopWith` makes boxes from the places
 * alone. A table without a home, such as `free`, belongs to no container.
 */
const xy = { a: 'x', b: 'x', c: 'y', d: 'y', e: 'y' };
const xyz = { a: 'x', b: 'y', c: 'x', d: 'x', e: 'y', f: 'x' };

// The numbers at the end of each case say how many boxes each unit has after the merge. In the
// last one, x gets c and f from one side and d from the other beside its own a, which makes 4.
test.each<readonly [string, Record<'base' | 'one' | 'other', Document>, Readonly<Record<string, number>>]>([
  [
    'that two people have added at one place',
    {
      base: shopWith({ a: 100 }, { a: 'x' }),
      one: shopWith({ a: 100, b: 600 }, { a: 'x', b: 'y' }),
      other: shopWith({ a: 100, c: 600 }, { a: 'x', c: 'z' }),
    },
    { x: 1, y: 1, z: 1 },
  ],
  [
    'that grow towards each other, since one has moved boxes and the other one all',
    {
      base: shopWith({ a: 0, b: 200, c: 1000, d: 1200, e: 1400, free: 3000 }, xy),
      one: shopWith({ a: 0, b: [200, 200], c: 1000, d: 1200, e: [1400, 250], free: 3000 }, xy),
      other: shopWith({ a: 0, b: 200, c: [0, 500], d: [200, 500], e: [400, 500], free: 2000 }, xy),
    },
    { x: 2, y: 3, free: 1 },
  ],
  [
    'of which one has got a table of the other, and a new one at the same place',
    {
      base: shopWith({ a: 0, b: 200, c: 600 }, { a: 'x', b: 'x', c: 'y' }),
      one: shopWith({ a: 0, b: 800, c: 600 }, { a: 'x', b: 'y', c: 'y' }),
      other: shopWith({ a: 0, b: 200, c: 600, new: 800 }, { a: 'x', b: 'x', c: 'y', new: 'y' }),
    },
    { x: 1, y: 3 },
  ],
  [
    'that have made room for each other, and got tables from both',
    {
      base: shopWith({ a: 0, b: 500 }, xyz),
      one: shopWith({ a: 0, b: 1000, c: 220, f: 600 }, xyz),
      other: shopWith({ a: 0, b: 500, d: 220, e: 700 }, xyz),
    },
    { x: 4, y: 2 },
  ],
])('containers stay apart %s', (_, { base, one, other }, expected) => {
  for (const merged of mergeBothWays(base, one, other)) {
    const units = findUnits(merged, () => true);
    expect(Object.fromEntries(units.map(({ id, members }) => [id, members.length]))).toEqual(expected);
    // Frames are counted as well as boxes, since a container can reach over another one's frame
    // where no two tables meet.
    expect([countOverlaps(units), countOverlaps(merged.layout.erd)]).toEqual([0, 0]);
  }
});
