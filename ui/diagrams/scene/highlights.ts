/*
 * Works out which items, lines and rows of a scene a selection lights up, and compares two such
 * results by content. A line joins when it is selected itself or when the item at either end is;
 * it then lights the rows of its fields in both boxes. Rows are positions in a box's current list,
 * so a result fits only the scene that it was computed from.
 */
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById, type ItemIndex } from '../../../model/indexById.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import { findRow } from './fieldRows.ts';
import type { Scene } from './scene.ts';
import type { SceneBox } from './sceneItems.ts';

/** What is selected on a diagram. */
export interface DiagramSelection {
  /** Entities, views, containers and annotations. */
  readonly itemIds: readonly Id[];
  readonly relationshipIds: readonly Id[];
  /** Of a selected field, from its entity's id on. */
  readonly fieldPath?: IdPath;
}

export const noSelection: DiagramSelection = { itemIds: [], relationshipIds: [] };

/** Everything that the selection lights up: itself, the relationships that hang on it, and the rows at their ends. */
export interface Highlights {
  readonly items: ReadonlySet<Id>;
  readonly lines: ReadonlySet<Id>;
  /** By entity. */
  readonly rows: ReadonlyMap<Id, ReadonlySet<number>>;
  readonly selectedRow?: { readonly boxId: Id; readonly row: number };
}

export const getHighlights = (scene: Scene, selection: DiagramSelection): Highlights => {
  const items = new Set(selection.itemIds);
  const selectedLines = new Set(selection.relationshipIds);
  const threads = scene.lines.filter(
    ({ id, start, end }) => selectedLines.has(id) || items.has(start.id) || items.has(end.id),
  );
  const boxes = indexById(scene.boxes);
  const rows = new Map<Id, Set<number>>();
  const light = (boxId: Id, fields: RelationshipRecord['parentField']): void => {
    const box = boxes.get(boxId);
    const lit = rows.get(boxId) ?? new Set<number>();
    // Stored before any row is found, so an entity at the end of a lit line can have an empty set.
    // Several lines may end at one entity and add to the same set.
    rows.set(boxId, lit);
    for (const path of getFieldPaths(fields)) {
      // A field inside a folded row lights the row that hides it, so two paths may give one
      // number.
      const row = box && findRow(box.list, path);
      if (row !== undefined) lit.add(row);
    }
  };
  for (const { start, end, relationship } of threads) {
    light(start.id, relationship.parentField);
    light(end.id, relationship.childField);
  }
  const selectedRow = findSelectedRow(boxes, selection.fieldPath);

  return { items, lines: new Set(threads.map(({ id }) => id)), rows, ...(selectedRow ? { selectedRow } : {}) };
};

export const isSameHighlights = (one: Highlights, other: Highlights): boolean =>
  isSameSet(one.items, other.items) &&
  isSameSet(one.lines, other.lines) &&
  one.rows.size === other.rows.size &&
  [...one.rows].every(([id, rows]) => isSameSet(rows, other.rows.get(id) ?? noRows)) &&
  one.selectedRow?.boxId === other.selectedRow?.boxId &&
  one.selectedRow?.row === other.selectedRow?.row;

/**
 * With equal sizes a check in one direction is enough: {1, 2} and {1, 3} already differ at 2.
 */
const isSameSet = <Item>(one: ReadonlySet<Item>, other: ReadonlySet<Item>): boolean =>
  one.size === other.size && [...one].every((item) => other.has(item));

const noRows: ReadonlySet<number> = new Set();

const findSelectedRow = (boxes: ItemIndex<SceneBox>, path: IdPath | undefined): Highlights['selectedRow'] => {
  // A field path begins with its entity's id, which is also the id of the box.
  const box = path && boxes.get(path[0] ?? '');
  const row = box && findRow(box.list, path);

  return row === undefined || !box ? undefined : { boxId: box.id, row };
};
