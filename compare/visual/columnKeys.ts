import type { TreeItem } from '../../model/field.ts';
import { getProperty, listRows } from '../../model/objects.ts';
import type { PropertyDifference } from './comparison.ts';

/** How a column says that it is a key by itself, and where the key's name and settings stand. */
const columnKeys = [
  { mark: 'primaryKey', options: 'primaryKeyOptions' },
  { mark: 'unique', options: 'uniqueKeyOptions' },
] as const;

export const isColumnKey = (keyword: string): boolean => columnKeys.some(({ mark }) => mark === keyword);

/**
 * The key of a column is one decision, together with the "not null" that a primary key needs. As with the keys in lists,
 * a side that lacks it hasn't asked for it to go, unless the table has another primary key there.
 */
export const tieColumnKeys = (
  differences: readonly PropertyDifference[],
  hasOtherKey: boolean,
): readonly PropertyDifference[] =>
  columnKeys.reduce((tied: readonly PropertyDifference[], { mark, options }) => {
    const leader = tied.find(({ keyword }) => keyword === mark);
    if (!leader) return tied.map((each) => (each.keyword === options ? withOneRow(each) : each));

    const isPrimary = mark === 'primaryKey';
    const isOnLeft = Boolean(leader.oldValue);
    const startsAs = isOnLeft && !(isPrimary && hasOtherKey) ? 'left' : 'right';
    const isNeeded = ({ keyword, oldValue }: PropertyDifference): boolean =>
      isPrimary && keyword === 'required' && Boolean(oldValue) === isOnLeft;
    return tied.map((each) => {
      if (each === leader) return { ...each, startsAs };
      return each.keyword === options || isNeeded(each) ? { ...each, startsAs, decidedBy: leader.key } : each;
    });
  }, differences);

/** Options may be a list, but they are those of one key: a new row replaces the one before. */
const withOneRow = (difference: PropertyDifference): PropertyDifference =>
  difference.parts?.some(({ type }) => type === 'added')
    ? { ...difference, parts: difference.parts.map((part) => ({ ...part, startsAs: 'right' })) }
    : difference;

/** Whether an entity has a primary key, in its list or by the marks of its fields. */
export const hasPrimaryKey = (entity: TreeItem): boolean =>
  listRows(getProperty(entity, 'primaryKey')).length > 0 ||
  (entity.properties?.some(({ primaryKey }) => primaryKey) ?? false);
