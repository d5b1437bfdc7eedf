import { memoize } from '../../common/memoize.ts';
import type { ComparedRow } from './comparison.ts';

/** The rows directly below one. Where both sides are alike, they are made when first asked for. */
export const getRowsBelow = memoize((row: ComparedRow): readonly ComparedRow[] => {
  if (row.children) return row.children;
  if (row.movedTo !== undefined) return [];

  const [left, right] = [row.left?.properties, row.right?.properties];
  return (right ?? left ?? []).map((field, index) => {
    const path = [...row.path, field.id];
    const own = left?.[index];
    return {
      key: path.join('/'),
      category: 'field',
      path,
      item: field,
      ...(own && { left: own }),
      ...(right && { right: field }),
      types: [],
      properties: [],
      isConflict: false,
      below: [],
    };
  });
});
