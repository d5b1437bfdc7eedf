import { memoize } from '../../../common/memoize.ts';
import { createRowList, getRowAt, toPiece, type ClosedRows, type RowList, type RowPiece } from './rowList.ts';
import type { TreeRow } from './treeRow.ts';

/** The rows that can be seen: not those below a collapsed one. */
export const collapseData = (list: RowList, collapsedNodes: readonly string[]): RowList => {
  if (collapsedNodes.length === 0) return list;

  const pieces: RowPiece[] = [];
  addVisible(pieces, list, { keys: collapsedNodes, collapsed: getCollapsedKeys(collapsedNodes) });
  return createRowList(pieces, list.scope);
};

interface Folds {
  readonly collapsed: ReadonlySet<string>;
  /** The keys of the collapsed rows that may be in the list. */
  readonly keys: readonly string[];
}

const addVisible = (visible: RowPiece[], list: RowList, { keys, collapsed }: Folds): void => {
  const owners = findOwners(list, keys);
  let hidden = 0;
  for (const piece of list.pieces) {
    const { length } = piece;
    if (hidden >= length) {
      hidden -= length;
    } else if ('rows' in piece) {
      const { rows, hidden: hiddenAfter } = collapseRows(piece.rows, collapsed, hidden);
      hidden = hiddenAfter;
      if (rows.length > 0) visible.push(toPiece(rows));
    } else if (!piece.owner || !owners.has(piece.owner.id)) {
      visible.push(piece);
    } else if (collapsed.has(piece.owner.key)) {
      visible.push(closeOwner(piece));
    } else {
      const { id } = piece.owner;
      addVisible(visible, piece.open(list.scope), { collapsed, keys: keys.filter((key) => key.startsWith(id)) });
    }
  }
};

/** Keeps only the row of the owner itself, which is the first one. */
const closeOwner = ({ owner, open, read }: ClosedRows): ClosedRows => {
  const cut = (list: RowList): RowList => {
    const row = getRowAt(list, 0);
    return createRowList(row ? [toPiece([row])] : [], list.scope);
  };
  return { length: 1, owner, open: (scope) => cut(open(scope)), read: (scope) => cut(read(scope)) };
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

/** The owners that are collapsed, or hold something that is. Keys begin with the id of the owner. */
const findOwners = ({ pieces }: RowList, keys: readonly string[]): ReadonlySet<string> => {
  const lengths = new Set<number>();
  for (const piece of pieces) if ('open' in piece && piece.owner) lengths.add(piece.owner.id.length);

  return new Set(keys.flatMap((key) => [...lengths].map((length) => key.slice(0, length))));
};

export const getCollapsedKeys = memoize((keys: readonly string[]): ReadonlySet<string> => new Set(keys));

/**
 * The keys that collapse a whole tree: only entities, definitions and such stay in sight, with the rows that gather them.
 * What is open inside of an object stays so, for when a person opens the object again.
 */
export const getCollapsibleKeys = ({ pieces, starts }: RowList): readonly string[] => {
  const keys: string[] = [];
  // From the end, so that it is known what lies below a row.
  let nextObject = Infinity;
  for (const [index, piece] of [...pieces.entries()].toReversed()) {
    const start = starts[index] ?? 0;
    if ('rows' in piece) {
      for (const [place, { key, category, size }] of [...piece.rows.entries()].toReversed()) {
        if (category === 'view') nextObject = start + place;
        if (size > 0 && (category === 'view' || start + place + size < nextObject)) keys.push(key);
      }
    } else if (piece.owner) {
      nextObject = start;
      if (piece.length > 1) keys.push(piece.owner.key);
    }
  }
  return keys.toReversed();
};
