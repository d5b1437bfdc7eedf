/*
 * Checks that moving an entity to another container updates the diagram view that shows it, in the
 * model and in the layout, without overlapping container boxes.
 */
import { expect, test } from 'vitest';
import type { Rectangle } from '../../model/layout.ts';
import { placeInContainer } from '../../modelling/entities/membership.ts';
import { createShopSource } from '../../testing/exampleShop.ts';
import { countOverlaps } from '../../testing/countOverlaps.ts';
import { arrangeNewViews } from './arrangeNewViews.ts';

test('a diagram view follows its entity into another container', async () => {
  const { model: before, layout, target } = createShopSource();
  const model = placeInContainer(before, ['customers'], 'archive');
  // The moved id is enough to make the view count as new, even if its object is the same one as in
  // the previous model.
  const request = { document: { model, layout }, before, movedIds: ['customers'], target, breathe: async () => {} };
  const moved = await arrangeNewViews(request);
  expect(moved.model.diagramViews).toMatchObject([{ entities: ['customers'], buckets: ['sales', 'archive'] }]);
  const { buckets } = moved.layout.diagramViews![0]!;
  expect(buckets?.map(({ id }) => id)).toEqual(['sales', 'archive']);
  expect(countOverlaps(buckets as readonly Rectangle[])).toBe(0);
});
