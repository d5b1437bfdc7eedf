import type { TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { createRowList, toPiece, type RowList, type RowPiece } from './rowList.ts';
import { getRowKey, type TreeRow } from './treeRow.ts';

/** A row that doesn't yet know where in the tree it stands. */
export interface Branch extends Omit<TreeRow, 'key' | 'lines' | 'size'> {
  readonly getChildren?: (() => readonly Branch[] | KeptBranches | KeptLeaves) | undefined;
}

/**
 * Branches whose rows are a piece each, kept for as long as they would be made of the same things. Nothing is made for
 * a kept one, not even its branch: there may be thousands, and an edit changes one of them.
 */
export interface KeptBranches {
  /** What the branches stand for. */
  readonly sources: readonly TreeItem[];
  /** What else a branch shows: the same object as long as it is unchanged. Nothing when the branch can't be kept. */
  readonly getScope: (source: TreeItem) => object | undefined;
  /** How many rows a branch has, when that can be told without making them. */
  readonly getLength: (source: TreeItem) => number | undefined;
  readonly create: (source: TreeItem) => Branch;
  /** What the paths of their rows begin with, where that isn't the source itself. */
  readonly above?: IdPath;
}

/** A row for each item of a list, with nothing below it. They are one piece, kept for as long as the list is the same. */
interface KeptLeaves {
  readonly leaves: readonly TreeItem[];
  readonly create: (leaf: TreeItem) => Branch;
}

/** The branch as a list of rows, each followed by those below it. */
export const growRows = (branch: Branch): RowList => {
  const growth: Growth = { pieces: [], loose: [], length: 0 };
  addRows(growth, branch, '');
  endPiece(growth);

  return createRowList(growth.pieces);
};

interface Growth {
  readonly pieces: RowPiece[];
  /** The rows since the last piece. */
  loose: TreeRow[];
  length: number;
}

const addRows = (growth: Growth, branch: Branch, lines: string): void => {
  const { category, item, path, selection, count, holderId, place, getChildren } = branch;
  // All rows are written alike: the engine is fast with records of one shape.
  const row = { key: getRowKey(path), category, item, path, selection, lines, size: 0, count, holderId, place };
  growth.loose.push(row);
  growth.length += 1;
  if (!getChildren) return;

  const start = growth.length;
  const children = getChildren();
  const [between, last] = [`${lines}1`, `${lines}0`];
  if ('sources' in children) {
    const { sources } = children;
    sources.forEach((source, index) => addKept(growth, children, source, index < sources.length - 1 ? between : last));
  } else if ('leaves' in children) {
    addPiece(growth, keepLeaves(children, lines));
  } else {
    children.forEach((child, index) => addRows(growth, child, index < children.length - 1 ? between : last));
  }
  row.size = growth.length - start;
};

const endPiece = (growth: Growth): void => {
  if (growth.loose.length === 0) return;
  growth.pieces.push(toPiece(growth.loose));
  growth.loose = [];
};

interface KeptPiece {
  readonly scope: object;
  readonly lines: string;
  readonly piece: RowPiece;
}

const keptPieces = new WeakMap<object, KeptPiece>();

const addKept = (growth: Growth, branches: KeptBranches, source: TreeItem, lines: string): void => {
  const scope = branches.getScope(source);
  if (!scope) return addRows(growth, branches.create(source), lines);

  let kept = keptPieces.get(source);
  if (kept?.scope !== scope || kept.lines !== lines) {
    kept = { scope, lines, piece: createPiece(branches, source, lines) };
    keptPieces.set(source, kept);
  }
  addPiece(growth, kept.piece);
};

const addPiece = (growth: Growth, piece: RowPiece): void => {
  endPiece(growth);
  growth.pieces.push(piece);
  growth.length += piece.length;
};

const keepLeaves = ({ leaves, create }: KeptLeaves, lines: string): RowPiece => {
  const kept = keptPieces.get(leaves);
  if (kept?.lines === lines) return kept.piece;

  const growLeaves = (): readonly TreeRow[] => {
    const growth: Growth = { pieces: [], loose: [], length: 0 };
    leaves.forEach((leaf, index) => addRows(growth, create(leaf), `${lines}${index < leaves.length - 1 ? 1 : 0}`));
    return growth.loose;
  };
  const piece = { length: leaves.length, ...makeOnce(growLeaves), isFlat: true };
  keptPieces.set(leaves, { scope: leaves, lines, piece });

  return piece;
};

const createPiece = (branches: KeptBranches, source: TreeItem, lines: string): RowPiece => {
  const length = branches.getLength(source);
  const making = makeOnce(prepareRows(branches.create, source, lines));
  const id = getRowKey([...(branches.above ?? []), source.id]);
  const key = length === undefined ? (making.getRows()[0]?.key ?? '') : id;

  return { length: length ?? making.getRows().length, ...making, owner: { id, key } };
};

/** What the rows are made from holds a whole model. It is let go as soon as they are there. */
const makeOnce = (make: () => readonly TreeRow[]): Pick<RowPiece, 'getRows' | 'readRows'> => {
  let prepare: (() => readonly TreeRow[]) | undefined = make;
  let rows: readonly TreeRow[] = [];

  return {
    getRows: () => {
      if (prepare) rows = prepare();
      prepare = undefined;
      return rows;
    },
    readRows: () => prepare?.() ?? rows,
  };
};

const prepareRows = (create: KeptBranches['create'], source: TreeItem, lines: string) => (): readonly TreeRow[] => {
  const growth: Growth = { pieces: [], loose: [], length: 0 };
  addRows(growth, create(source), lines);

  return growth.loose;
};
