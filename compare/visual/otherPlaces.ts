import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { ComparedRow } from './comparison.ts';

/**
 * An object that the right side has in another place is deleted in one row and added in another. This lets both know of
 * each other: or the merged model would have the object twice, or not at all.
 */
export const findOtherPlaces = (root: ComparedRow): ComparedRow => {
  const added = new Map<Id, string>();
  const collectAdded = (item: TreeItem, key: string): void => {
    added.set(item.id, key);
    for (const below of [...(item.properties ?? []), ...(item.definitions?.properties ?? [])]) collectAdded(below, key);
  };
  const deleted = new Map<Id, string>();
  const collect = (row: ComparedRow): void => {
    if (row.types.includes('added')) collectAdded(row.stored?.right ?? row.item, row.key);
    if (row.types.includes('deleted')) deleted.set(row.item.id, row.key);
    for (const child of row.children ?? []) if (isChanged(child) && row.heading !== 'diagramViews') collect(child);
  };
  collect(root);
  if (added.size === 0 || deleted.size === 0) return root;

  const mark = (row: ComparedRow): ComparedRow => {
    // The members of diagram views are objects that have rows of their own.
    if (row.heading === 'diagramViews') return row;
    const { key, types, item } = row;
    const children = row.children && mapList(row.children, (child) => (isChanged(child) ? mark(child) : child));
    const marked = children === row.children ? row : { ...row, children };
    const now = added.get(item.id);
    const before = deleted.get(item.id);
    if (types.includes('added') && before !== undefined) {
      return { ...marked, elsewhere: before === key ? `${key} before` : before };
    }
    if (!types.includes('deleted') || now === undefined) return marked;
    return { ...(now === key ? withKey(marked, `${key} before`) : marked), elsewhere: now };
  };
  return mark(root);
};

/** An object of a model has the same path in whichever container it lies. */
const withKey = (row: ComparedRow, key: string): ComparedRow => ({
  ...row,
  key,
  ...(row.children && { children: row.children.map((child) => withKey(child, `${key}/${child.item.id}`)) }),
});

const isChanged = ({ types, below }: ComparedRow): boolean => types.length + below.length > 0;
