import { memoize } from '../../../common/memoize.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { createRowList, getRowAt, toPiece, type ClosedRows, type RowList, type RowPiece } from './rowList.ts';
import { getRowKey, type RowTest, type TreeRow } from './treeRow.ts';
import type { Scope } from './treeScope.ts';

/** A row that doesn't yet know where in the tree it stands. */
export interface Branch extends Omit<TreeRow, 'key' | 'lines' | 'size'> {
  /** With a test, those without a row that may pass can be missing. */
  readonly getChildren?: ((passes?: RowTest) => readonly Branch[] | KeptBranches | KeptLeaves) | undefined;
  /** Counts the rows below without making them. Where they are many, they are only made when somebody looks. */
  readonly countBelow?: (() => number) | undefined;
  /** Whether the row or any below it may pass, told without making them. */
  readonly mayHold?: ((passes: RowTest) => boolean) | undefined;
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
  readonly create: Create;
  /** What the paths of their rows begin with, where that isn't the source itself. */
  readonly above?: IdPath;
}

/** A row for each item of a list, with nothing below it. They are one piece, kept for as long as the list is the same. */
interface KeptLeaves {
  readonly leaves: readonly TreeItem[];
  readonly create: Create;
}

/**
 * One function for all trees, since rows that nobody has looked at hold it. A closure would hold a whole model with it.
 */
type Create = (scope: Scope, source: TreeItem) => Branch;

/** The branch as a list of rows, each followed by those below it. */
export const growRows = (scope: Scope, branch: Branch): RowList => ({
  ...growList(scope, (growth) => addRows(growth, branch, '')),
  scope,
});

const growList = (scope: Scope, grow: (growth: Growth) => void, passes?: RowTest): RowList => {
  const growth: Growth = { scope, passes, pieces: [], loose: [], length: 0 };
  grow(growth);
  endPiece(growth);

  return createRowList(growth.pieces);
};

interface Growth {
  readonly scope: Scope;
  /** Branches without a row that may pass are left out. */
  readonly passes: RowTest | undefined;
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
  const children = getChildren(growth.passes);
  const between = `${lines}1`;
  const last = `${lines}0`;
  if ('sources' in children) {
    const { sources } = children;
    sources.forEach((source, index) => addKept(growth, children, source, index < sources.length - 1 ? between : last));
  } else if ('leaves' in children) {
    addPiece(growth, reuseLeaves(children, lines));
  } else {
    children.forEach((child, index) => addBranch(growth, child, index < children.length - 1 ? between : last));
  }
  row.size = growth.length - start;
};

/** Closing fewer would cost more than making them. */
const mostMadeAtOnce = 20;

const addBranch = (growth: Growth, branch: Branch, lines: string): void => {
  const below = branch.countBelow?.() ?? 0;
  if (below <= mostMadeAtOnce) return addRows(growth, branch, lines);

  const key = getRowKey(branch.path);
  addPiece(growth, {
    length: below + 1,
    owner: { id: key, key },
    mayHold: branch.mayHold,
    ...closeBranch(branch, lines),
  });
};

/** Without an answer of its own, what has nothing below it only has its own row to ask. */
const mayHold = (branch: Branch, passes: RowTest): boolean =>
  branch.mayHold?.(passes) ?? (branch.getChildren !== undefined || passes(branch));

const closeBranch = (branch: Branch, lines: string): Opening =>
  openOnce((scope, passes) => growList(scope, (growth) => addRows(growth, branch, lines), passes));

const endPiece = (growth: Growth): void => {
  if (growth.loose.length === 0) return;
  growth.pieces.push(toPiece(growth.loose));
  growth.loose = [];
};

const addPiece = (growth: Growth, piece: RowPiece): void => {
  endPiece(growth);
  growth.pieces.push(piece);
  growth.length += piece.length;
};

interface KeptRows extends ClosedRows {
  readonly lines: string;
}

/** By what they were made with. Only the trees in use hold these rows: those of edited or deleted items can be freed. */
const getKeptRows = memoize((_scope: object) => new WeakMap<object, WeakRef<KeptRows>>());

const reuseRows = (
  source: object,
  { scope, lines }: { readonly scope: object; readonly lines: string },
  close: () => ClosedRows,
): ClosedRows => {
  const keptRows = getKeptRows(scope);
  const known = keptRows.get(source)?.deref();
  if (known?.lines === lines) return known;

  const kept = { ...close(), lines };
  keptRows.set(source, new WeakRef(kept));
  return kept;
};

const addKept = (growth: Growth, branches: KeptBranches, source: TreeItem, lines: string): void => {
  const scope = branches.getScope(source);
  if (!scope) return addRows(growth, branches.create(growth.scope, source), lines);

  const close = (): ClosedRows => {
    const opening = closeSources([source], [lines], branches.create);
    const id = getRowKey([...(branches.above ?? []), source.id]);
    const length = branches.getLength(source);
    if (length !== undefined) return { length, owner: { id, key: id }, ...opening };

    const list = opening.open(growth.scope);
    return { length: list.length, owner: { id, key: getRowAt(list, 0)?.key ?? '' }, ...opening };
  };
  addPiece(growth, reuseRows(source, { scope, lines }, close));
};

const reuseLeaves = ({ leaves, create }: KeptLeaves, lines: string): ClosedRows =>
  reuseRows(leaves, { scope: leaves, lines }, () => {
    const ownLines = leaves.map((_, index) => `${lines}${index < leaves.length - 1 ? 1 : 0}`);
    return { length: leaves.length, ...closeSources(leaves, ownLines, create) };
  });

type Opening = Pick<ClosedRows, 'open' | 'read' | 'mayHold'>;

/** A function of its own, since a closure would hold the variables of its callers as long as the rows exist. */
const closeSources = (sources: readonly TreeItem[], lines: readonly string[], create: Create): Opening => ({
  ...openOnce((scope, passes) =>
    growList(
      scope,
      (growth) => sources.forEach((source, index) => addRows(growth, create(scope, source), lines[index] ?? '')),
      passes,
    ),
  ),
  mayHold: (passes, scope) => sources.some((source) => mayHold(create(scope as Scope, source), passes)),
});

/** What the rows are made from is freed as soon as they are there. */
const openOnce = (make: (scope: Scope, passes?: RowTest) => RowList): Opening => {
  let prepare: typeof make | undefined = make;
  let list: RowList | undefined;

  return {
    open: (scope) => {
      list ??= prepare?.(scope as Scope);
      prepare = undefined;
      return list ?? createRowList([]);
    },
    read: (scope, passes) => list ?? prepare?.(scope as Scope, passes) ?? createRowList([]),
  };
};
