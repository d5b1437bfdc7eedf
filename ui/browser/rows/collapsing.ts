import { memoize } from '../../../common/memoize.ts';
import { createRowList, toPiece, type RowList, type RowPiece } from './rowList.ts';
import type { TreeRow } from './treeRow.ts';

/** The rows that can be seen: not those below a collapsed one. */
export const collapseData = (list: RowList, collapsedNodes: readonly string[]): RowList => {
  if (collapsedNodes.length === 0) return list;

  const collapsed = getCollapsedKeys(collapsedNodes);
  const owners = findOwners(list, collapsedNodes);
  const pieces: RowPiece[] = [];
  let hidden = 0;
  for (const piece of list.pieces) {
    const { owner, length, getRows, isFlat } = piece;
    if (hidden >= length) {
      hidden -= length;
    } else if (isFlat || (owner && !owners.has(owner.id))) {
      pieces.push(piece);
    } else if (owner && collapsed.has(owner.key)) {
      pieces.push({ length: 1, getRows: () => getRows().slice(0, 1), owner });
    } else {
      const visible = collapseRows(getRows(), collapsed, hidden);
      hidden = visible.hidden;
      if (visible.rows.length > 0) pieces.push({ ...toPiece(visible.rows), owner });
    }
  }
  return createRowList(pieces);
};

const collapseRows = (
  rows: readonly TreeRow[],
  collapsed: ReadonlySet<string>,
  hiddenBefore: number,
): { readonly rows: readonly TreeRow[]; readonly hidden: number } => {
  const visible: TreeRow[] = [];
  let index = hiddenBefore;
  for (; index < rows.length; index += 1) {
    const row = rows[index] as TreeRow;
    visible.push(row);
    if (row.size > 0 && collapsed.has(row.key)) index += row.size;
  }
  return { rows: visible, hidden: index - rows.length };
};

/** The objects that are collapsed, or hold something that is. Keys begin with the id of the object. */
const findOwners = ({ pieces }: RowList, collapsedNodes: readonly string[]): ReadonlySet<string> => {
  const lengths = new Set<number>();
  for (const { owner } of pieces) if (owner) lengths.add(owner.id.length);

  return new Set(collapsedNodes.flatMap((key) => [...lengths].map((length) => key.slice(0, length))));
};

export const getCollapsedKeys = memoize((keys: readonly string[]): ReadonlySet<string> => new Set(keys));

/**
 * The keys that collapse a whole tree. The model's own row stays open: a tree of one row tells nothing. What is open
 * inside of an object stays so, for when a person opens the object again.
 */
export const getCollapsibleKeys = ({ pieces }: RowList): readonly string[] =>
  pieces
    .flatMap(({ owner, length, getRows, isFlat }) => {
      if (isFlat) return [];
      if (owner) return length > 1 ? [owner.key] : [];
      return getRows().flatMap(({ key, size }) => (size > 0 ? [key] : []));
    })
    .slice(1);
