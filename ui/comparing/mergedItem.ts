import type { ComparedRow, Decisions } from '../../compare/visual/comparison.ts';
import { getDifferenceResolution, getMoveResolution, getPropertyResolution } from '../../compare/visual/decisions.ts';
import type { TreeItem } from '../../model/field.ts';

/** The object as the merged model will have it. Nothing where it won't be there, or stands elsewhere. */
export const getMergedItem = (decisions: Decisions, row: ComparedRow): TreeItem | undefined => {
  const { left, right, item, types, properties, movedTo } = row;
  if (types.includes('moved') && getMoveResolution(decisions, row) === (movedTo !== undefined)) return undefined;
  if (movedTo === undefined && !(left && right)) return getDifferenceResolution(decisions, row) ? item : undefined;
  if (properties.length === 0) return item;

  const values = properties.map(({ key, keyword, oldValue, currentValue }) => [
    keyword,
    getPropertyResolution(decisions, row, key) === 'left' ? oldValue : currentValue,
  ]);
  return { ...item, ...Object.fromEntries(values) };
};
