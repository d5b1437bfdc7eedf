import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { findRow } from './fieldRows.ts';
import type { Scene } from './scene.ts';

/** The selected items of a diagram. */
export interface DiagramSelection {
  /** Entities, views, containers and annotations. */
  readonly itemIds: readonly Id[];
  readonly relationshipIds: readonly Id[];
  /** The paths of selected fields, which begin with their entity's id. */
  readonly fieldPaths?: readonly IdPath[];
  /** It is one thing, and no person has clicked on it here yet. */
  readonly isOffered?: boolean;
}

export const noSelection: DiagramSelection = { itemIds: [], relationshipIds: [] };

/**
 * All items that are highlighted for a selection: the items themselves, their relationships, and the rows at the ends
 * of these.
 */
export interface Highlights {
  readonly items: ReadonlySet<Id>;
  readonly lines: ReadonlySet<Id>;
  /** The highlighted lines that are selected themselves. */
  readonly selectedLines: ReadonlySet<Id>;
  readonly rows: RowsByEntity;
  readonly selectedRows: RowsByEntity;
}

type RowsByEntity = ReadonlyMap<Id, ReadonlySet<number>>;

export const getHighlights = (scene: Scene, selection: DiagramSelection): Highlights => {
  const items = new Set(selection.itemIds);
  const selectedLines = new Set(selection.relationshipIds);
  const threads = scene.lines.filter(
    ({ id, role, start, end }) =>
      selectedLines.has(id) ||
      items.has(start.id) ||
      items.has(end.id) ||
      // The common line of a superclass represents the lines to all its subclasses.
      (role === 'subclass' && selectedLines.has(`${start.id}${start.id}`)),
  );
  const boxes = indexById(scene.boxes);
  const rows = new Map<Id, Set<number>>();
  const selectedRows = new Map<Id, Set<number>>();
  const light = (lit: Map<Id, Set<number>>, boxId: Id, paths: readonly IdPath[]): void => {
    const list = boxes.get(boxId)?.list;
    for (const path of paths) {
      const row = list && findRow(list, path);
      if (row !== undefined) lit.set(boxId, (lit.get(boxId) ?? new Set()).add(row));
    }
  };
  for (const { start, end, relationship } of threads) {
    light(rows, start.id, getFieldPaths(relationship.parentField));
    light(rows, end.id, getFieldPaths(relationship.childField));
  }
  for (const path of selection.fieldPaths ?? []) light(selectedRows, path[0] ?? '', [path]);

  return { items, lines: new Set(threads.map(({ id }) => id)), selectedLines, rows, selectedRows };
};

export const isSameHighlights = (one: Highlights, other: Highlights): boolean =>
  isSameSet(one.items, other.items) &&
  isSameSet(one.lines, other.lines) &&
  isSameSet(one.selectedLines, other.selectedLines) &&
  areSameRows(one.rows, other.rows) &&
  areSameRows(one.selectedRows, other.selectedRows);

const areSameRows = (one: RowsByEntity, other: RowsByEntity): boolean =>
  one.size === other.size && [...one].every(([id, rows]) => isSameSet(rows, other.get(id) ?? noRows));

const isSameSet = <Item>(one: ReadonlySet<Item>, other: ReadonlySet<Item>): boolean =>
  one.size === other.size && [...one].every((item) => other.has(item));

const noRows: ReadonlySet<number> = new Set();
