/*
 * Aligns and spaces small selections and compares the coordinates, which come back in the order of
 * the layout.
 */
import { expect, test } from 'vitest';
import { emptyLayout, type ErdBox, type ErdLayout } from '../../model/layout.ts';
import { alignBoxes, distributeBoxes, type AlignSide } from './selectedBoxes.ts';

/**
 * `y` repeats `x` and the height repeats the width, so both directions must give the same numbers.
 */
const box = (id: string, x: number, width: number): ErdBox => ({ id, x, y: x, width, height: width });
const layoutOf = (boxes: readonly ErdBox[]): ErdLayout => ({
  ...emptyLayout,
  erd: boxes,
  selectedCollections: boxes.map(({ id }) => id),
});
const places = ({ erd }: ErdLayout): readonly number[] => erd.map(({ x }) => x);

/**
 * The reference spans 100 to 200. Centred on 150, a box of 60 begins at 120. Aligned to the right,
 * one of 240 would begin at 200 - 240 = -40.
 */
const alignments: readonly [AlignSide, number][] = [
  ['left', 100],
  ['center', 120],
  // The wide box would end up at -40: it stops at the padding.
  ['right', 80],
];
test.each(alignments)('aligns the other box: %s', (side, x) => {
  const layout = layoutOf([
    box('reference', 100, 100),
    side === 'center' ? box('other', 500, 60) : box('other', 500, 240),
  ]);
  const aligned = alignBoxes(layout, { side, referenceId: 'reference', measures: { padding: 80 } });

  expect(places(aligned)).toEqual([100, x]);
  expect(aligned.erd[1]?.y).toBe(500);
});

// From 100 to 600 there are 500, of which the boxes fill 250. Two gaps of 125 remain, so b begins
// at 200 + 125 = 325.
test('spaces boxes evenly between the first and the last', () => {
  const layout = layoutOf([box('a', 100, 100), box('c', 500, 100), box('b', 150, 50)]);

  expect(places(distributeBoxes(layout, 'horizontally'))).toEqual([100, 500, 325]);
  expect(distributeBoxes(layout, 'vertically').erd.map(({ y }) => y)).toEqual([100, 500, 325]);
  expect(distributeBoxes(layoutOf([box('a', 1, 1)]), 'horizontally').erd[0]?.x).toBe(1);
});
