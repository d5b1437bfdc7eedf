/*
 * Carries out the moves that rows of a workbook ask for, in two ways. Rows that name another
 * entity have their fields taken over from the old one, and are then matched to the moved field so
 * that only their real changes remain. Moves within one owner are detected by comparing a row's
 * path with the field's present place, and carried out from a shared list that is emptied on use.
 * That second part needs the ids of newly created parents, so those fields must exist before it
 * runs. A move that can't be done leaves the model as it was and adds a warning.
 */
import { isEqual } from '../../common/records.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { moveField } from '../../modelling/edits/moveField.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { type MovedField, nameLeftBehind, takeKeysAlong } from '../following/followMoves.ts';
import { followNames } from '../following/followNames.ts';
import type { SheetStep } from './applySheet.ts';
import { canHoldFields, isConstruct } from './fieldOfRow.ts';
import { splitPath } from './fieldPaths.ts';
import type { ReadRow } from './readRows.ts';
import { findFieldRow, writeRow, type WorkbookSource } from './rows.ts';
import { isSameCell } from './sheet.ts';

/** A field that is to be moved below another one, by its new path. */
export interface FieldMove {
  readonly row: ReadRow;
  /** The row of the new parent, which may not exist yet. Nothing for the entity itself. */
  readonly parent: ReadRow | undefined;
}

/** Moves fields to another entity if their rows name that. They keep the values that no cell shows. */
export const moveFieldsFromOthers = (step: SheetStep): SheetStep => {
  const { applying, rows } = step;
  const { target } = applying;
  // An id that also occurs in a matched row marks a copy, so its field must stay where it is.
  const staying = new Set(rows.flatMap(({ id, existing }) => (existing && id) || []));
  const rowsFromOthers = rows.filter(({ id, ownerId, existing }) => id && ownerId && !existing && !staying.has(id));
  if (rowsFromOthers.length === 0) return step;

  // Shows the state before any move. An id that no entity has gives no owner, which makes findPath
  // search the definitions.
  const owners = new Map(
    (step.model.collections ?? []).flatMap((entity) => [...indexFields(entity).keys()].map((id) => [id, entity.id])),
  );
  let { model } = step;
  const moves: MovedField[] = [];
  const brought = new Map<ReadRow, ReadRow>();
  for (const row of rowsFromOthers) {
    const { id = '', ownerId = '' } = row;
    // The new owner comes first, because an earlier move of a parent may already have brought this
    // field along.
    const path = findPath(model, ownerId, id) ?? findPath(model, owners.get(id), id);
    if (!path) continue;
    const moved = path[0] === ownerId ? { model, path } : moveField({ target, model }, path, { parentPath: [ownerId] });
    model = moved.model;
    moves.push({ oldPath: path, newPath: moved.path });
    const source: WorkbookSource = { target, model, fullPathTechnicalNames: false, resolvedDefinitions: false };
    const existing = findFieldRow(source, step.reader.sheet, { id: moved.path.at(-1) ?? '', ownerId });
    if (!existing) continue;
    // The row was read without a field to compare with. Cells that equal what the moved field
    // would show now are no changes, and neither are outdated ones.
    const changes = row.changes.filter(
      (change) =>
        !row.outdated.includes(change) &&
        !isSameCell(writeRow(source, [change.column], existing)[0] ?? null, change.cell),
    );
    brought.set(row, { ...row, existing, changes });
  }
  const edit = { target, before: step.model };
  const keyed = takeKeysAlong({ ...edit, model }, moves);
  const [first] = brought.keys();
  // The model with followed names only serves to find what to warn about. The step goes on with
  // `keyed`.
  const names = nameLeftBehind({ ...edit, model: followNames({ ...edit, model: keyed }) }, moves).join(', ');
  if (first && names) {
    const message = getTargetText(target, 'MODAL_WINDOW___MOVE_FROM_OTHERS_MESSAGE', { names });
    applying.warnings.push({ place: step.reader.locate(first, step.reader.findColumn('entityName')), message });
  }
  return { ...step, model: keyed, rows: rows.map((row) => brought.get(row) ?? row) };
};

/** Moves fields to the places that their paths say. */
export const moveFields = ({ applying, reader }: Pick<SheetStep, 'applying' | 'reader'>, given: Model): Model => {
  const { target, moves, createdIds, warnings } = applying;
  // Each move starts from the result of the one before, so paths are looked up anew each time.
  return moves.splice(0).reduce<Model>((model, { row, parent }) => {
    const { ownerId, existing, name } = row;
    const parentId = parent && (parent.existing?.item.id ?? createdIds.get(parent));
    const path = findPath(model, ownerId, existing?.item.id ?? '');
    // Without a parent, the field goes to the top level: `[entity]` for an entity, but `[model,
    // definitions]` for a definition, whose path has the model's id in front.
    const parentPath = parentId ? findPath(model, ownerId, parentId) : path?.slice(0, ownerId ? 1 : 2);
    const holder = parentId && parentPath && getItemByPath(model, parentPath);
    const isHeld = !holder || isConstruct(existing?.item.type) || canHoldFields(target, holder);
    const moved = path && parentPath && isHeld && moveField({ target, model }, path, { parentPath }).model;
    // An unchanged model means that nothing was moved, which gets the same warning as a missing
    // path or an unsuitable parent.
    if (moved && moved !== model) return moved;

    const message = getTargetText(target, 'WORKBOOKS___NOT_MOVED', { name });
    warnings.push({ place: reader.locate(row, reader.findColumn('name')), message });
    return model;
  }, given);
};

/** Fields without an owner are definitions of the model. */
const findPath = (
  { id: modelId, collections, definitions }: Model,
  ownerId: Id | undefined,
  id: Id,
): IdPath | undefined => {
  const owner: TreeItem | undefined = ownerId ? indexById(collections).get(ownerId) : definitions;
  const path = owner && indexFields(owner).get(id)?.path;
  return path && (ownerId ? path : [modelId, ...path]);
};

/** The move of a field if its row's path leads to another parent. The parent may also only have been renamed. */
export const findMove = (row: ReadRow, parent: ReadRow | undefined): FieldMove | undefined => {
  const { existing, changes, name } = row;
  const { placed } = existing ?? {};
  if (!placed || !changes.some(({ column }) => column.keyword === 'name')) return undefined;

  const [wanted, present] = [name, placed.path].map((path) => splitPath(path).slice(0, -1));
  // The second condition matters if the parent's row is new. For a top-level `city` that becomes
  // `address.city`, both ids are undefined and would look the same, although the field has to
  // move.
  const isSameParent = parent?.existing?.item.id === placed.parentId && (parent === undefined) === !placed.parentId;
  return isEqual(wanted, present) || isSameParent ? undefined : { row, parent };
};
