/*
 * Runs `moveToFreePlaces` on layouts built by hand and checks where the boxes end up. One test
 * puts a new member into a crowded container and checks which neighbours give way. The other adds
 * tables one after another, feeding each result into the next call while a simulated pane scrolls
 * along, and checks the outline of the whole drawing.
 */
import { expect, test } from 'vitest';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getBoundaries } from '../geometry/rectangles.ts';
import { moveToFreePlaces } from './moveToFreePlaces.ts';

// The sales frame ends at x 80 + 428 = 508 and y 80 + 374 = 454, just 32 short of stock at 540 and
// of staff at 486. So there is no place beside or below the members that lets both neighbours
// stay.
test('a new table without a free place in its schema goes where the other schemas move least', () => {
  const inSales = ['customers', 'orders', 'refunds'];
  const model = {
    id: 'model',
    buckets: [
      { id: 'sales', collectionIds: inSales },
      { id: 'stock', collectionIds: ['parts'] },
      { id: 'staff', collectionIds: ['people'] },
    ],
    collections: [...inSales, 'parts', 'people'].map((id) => ({ id })),
  } as unknown as Model;
  const box = (id: string, x: number, y: number) => ({ id, x, y, width: 300, height: 100 });
  const frame = (id: string, x: number, y: number, height: number) => ({ id, x, y, width: 428, height });
  const layout = {
    ...emptyLayout,
    erd: [box('customers', 144, 144), box('orders', 144, 280), box('refunds', 0, 0)].concat(
      box('parts', 604, 144),
      box('people', 144, 550),
    ),
    buckets: [frame('sales', 80, 80, 374), frame('stock', 540, 80, 238), frame('staff', 80, 486, 238)],
  };
  const moved = moveToFreePlaces({ model, layout, ids: ['refunds'], near: { x: 144, y: 144 } });
  // Growing downwards costs less than growing to the right: parts stays, and people goes from 550
  // to 720. The place of refunds itself is left out of the comparison.
  expect(moved.erd.filter(({ id }) => id !== 'refunds').map(({ id, x, y }) => [id, x, y])).toEqual([
    ['customers', 144, 144],
    ['orders', 144, 280],
    ['parts', 604, 144],
    ['people', 144, 720],
  ]);
});

test.each([410, 780, 1800])('tables that are drawn one by one fill no long row in a pane of %i pixels', (pane) => {
  const model = { id: 'model', collections: [] } as unknown as Model;
  let [layout, left] = [emptyLayout, 0];
  for (let count = 0; count < 16; count += 1) {
    // Each table is placed while it is 240 wide, then replaced by a drawn one that is 160 wide and
    // between 80 and 224 high. Later tables therefore meet obstacles of uneven height.
    const box = { id: `table ${count}`, x: 80, y: 80, width: 240, height: 100 };
    const added = { ...layout, erd: [...layout.erd, box] };
    const { erd } = moveToFreePlaces({
      model,
      layout: added,
      ids: [box.id],
      near: { x: Math.max(80, left + 20), y: 80 },
    });
    // They get their columns before the next one comes, and are shown whole.
    const drawn = { ...erd.at(-1)!, width: 160, height: 80 + ((count * 5) % 9) * 18 };
    // Relies on the new box still being the last one in `erd` after the call.
    layout = { ...layout, erd: [...erd.slice(0, -1), drawn] };
    // Scrolls just far enough to show the table with a margin of 20. In a pane of 410, a table at
    // x 400 gives 400 + 180 - 410 = 170, and the next search begins at 190. A table left of the
    // visible part scrolls the pane back.
    left = Math.min(drawn.x - 20, Math.max(left, drawn.x + 180 - pane));
  }
  const { width, height } = getBoundaries(layout.erd)!;
  expect(width / height).toBeLessThan(2.2);
});
