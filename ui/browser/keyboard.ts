import { getRowAt, type RowList } from './rows/rowList.ts';
import { getDepth } from './rows/treeRow.ts';

/** What a key does in the tree: it goes to another row, or opens and closes the present one. */
export type KeyMove = { readonly kind: 'go'; readonly index: number } | { readonly kind: 'toggle' };

interface Place {
  readonly index: number;
  /** How many rows are in sight. */
  readonly pageSize: number;
}

interface KeyPlace extends Place {
  readonly rows: RowList;
  readonly isCollapsed: (key: string) => boolean;
}

/** Undefined for a key that does nothing here. */
export const getKeyMove = (key: string, { rows, index, isCollapsed, pageSize }: KeyPlace): KeyMove | undefined => {
  const row = getRowAt(rows, index);
  const isOpen = row && row.size > 0 ? !isCollapsed(row.key) : undefined;
  return getTreeMove(key, { index, pageSize, length: rows.length, isOpen, findParent: () => findParent(rows, index) });
};

interface TreePlace extends Place {
  /** The number of rows in the tree, as far as it is open. */
  readonly length: number;
  /** Undefined for a row with nothing in it. */
  readonly isOpen: boolean | undefined;
  readonly findParent: () => number;
}

/** The same for a tree of any rows. */
export const getTreeMove = (key: string, place: TreePlace): KeyMove | undefined => {
  const { index, pageSize, length, isOpen } = place;
  const go = (to: number): KeyMove => ({ kind: 'go', index: Math.max(0, Math.min(length - 1, to)) });

  switch (key) {
    case 'ArrowDown':
      return go(index + 1);
    case 'ArrowUp':
      return go(index - 1);
    case 'PageDown':
      return go(index + pageSize);
    case 'PageUp':
      return go(index - pageSize);
    case 'Home':
      return go(0);
    case 'End':
      return go(length - 1);
    case 'ArrowRight':
      if (isOpen === undefined) return undefined;
      return isOpen ? go(index + 1) : { kind: 'toggle' };
    case 'ArrowLeft':
      return isOpen ? { kind: 'toggle' } : go(place.findParent());
    default:
      return undefined;
  }
};

const findParent = (rows: RowList, index: number): number => {
  const row = getRowAt(rows, index);
  let above = index - 1;
  for (
    let other = getRowAt(rows, above);
    row && other && getDepth(other) >= getDepth(row);
    other = getRowAt(rows, above)
  ) {
    above -= 1;
  }
  return above;
};
