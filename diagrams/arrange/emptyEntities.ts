import { memoize } from '../../common/memoize.ts';
import type { Id } from '../../model/ids.ts';
import type { ErdBox } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { isBlank } from '../../model/objects.ts';
import { getBoundaries } from '../geometry/rectangles.ts';
import { columnGap, rowGap } from './grid.ts';

export type Alignment = 'none' | 'vertical' | 'horizontal';

/** Finds entities without fields and relationships, whose place doesn't affect others. */
export const findEmptyEntities = memoize(({ collections = [], relationships = [] }: Model): ReadonlySet<Id> => {
  const joined = new Set([
    ...relationships.flatMap(({ parentCollection, childCollection }) => [parentCollection, childCollection]),
    ...collections.flatMap(({ id, childCollection = [] }) => childCollection.flatMap((child) => [id, child])),
  ]);
  // References show the fields of their definition, so they aren't empty.
  const empty = collections.filter(({ id, properties, ref }) => isBlank(properties) && !ref && !joined.has(id));
  return new Set(empty.map(({ id }) => id));
});

/** Places the boxes in a column to the right of the others, or in a row below them. */
export const lineUp = (
  boxes: readonly ErdBox[],
  { alignment, beside }: { readonly alignment: Alignment; readonly beside: readonly ErdBox[] },
): readonly ErdBox[] => {
  const taken = getBoundaries(beside) ?? { x: 0, y: 0, width: 0, height: 0 };
  const isColumn = alignment === 'vertical';
  let x = isColumn ? taken.x + taken.width + columnGap : taken.x;
  let y = isColumn ? taken.y : taken.y + taken.height + rowGap;

  return boxes.map((box) => {
    const placed = { ...box, x, y };
    if (isColumn) y += box.height + rowGap;
    else x += box.width + columnGap;
    return placed;
  });
};
