import { getTargetText } from '../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { hasCompositeKey } from '../../modelling/keys/fieldKeys.ts';
import type { Applying } from './applying.ts';
import { indexPlacedFields } from './fieldPaths.ts';
import {
  canHoldFields,
  changeField,
  createField,
  isConstruct,
  warnOfChildren,
  warnOfDefinition,
} from './fieldOfRow.ts';
import { findMove } from './moveRows.ts';
import { findParents } from './parentRows.ts';
import type { ReadRow, SheetReader } from './readRows.ts';
import { findWrittenPlace } from './writtenCells.ts';

export interface FieldRows {
  readonly applying: Applying;
  readonly model: Model;
  readonly reader: SheetReader;
  /** All rows of one entity, view or block of definitions. */
  readonly rows: readonly ReadRow[];
}

/**
 * Applies rows to the fields of an item. Rows may be in any order, and fields without a row stay where they are. New
 * fields go where their rows were inserted, or else behind the existing ones.
 */
export const applyFieldRows = <Owner extends TreeItem>(given: FieldRows, owner: Owner): Owner => {
  const { rows } = given;
  const parents = findParents(given);
  const isUnchanged = rows.every(({ existing, changes }) => existing && changes.length === 0);
  if (isUnchanged) return owner;

  const known = new Map(rows.flatMap((row) => (row.existing ? [[row.existing.item.id, row]] : [])));
  const own = indexPlacedFields(owner);
  for (const row of rows) {
    if (!row.existing || row.changes.length === 0) continue;
    const move = findMove(row, parents.get(row));
    if (!own.has(row.existing.item.id)) warnOfDefinition(given, row);
    else if (move) given.applying.moves.push(move);
  }
  const siblings = Map.groupBy(rows, (row) => parents.get(row) ?? owner);
  const findNew = (source: ReadRow | Owner | undefined): readonly ReadRow[] =>
    (source && siblings.get(source))?.filter(({ existing }) => !existing) ?? [];
  /** @param source the row of the parent, or the owner itself. Without one, no fields are added */
  const build = (parent: TreeItem, source: ReadRow | Owner | undefined): readonly Field[] => {
    const kept = mapList(parent.properties ?? [], (field) => {
      const ownRow = known.get(field.id);
      return fill(ownRow && ownRow.changes.length > 0 ? changeField(given, field, ownRow) : field, ownRow);
    });
    const brought = new Map(findNew(source).map((each) => [each, fill(createField(given, parent, each), each)]));
    return brought.size > 0 && source
      ? insertFields(given, kept, { brought, siblings: siblings.get(source) ?? [] })
      : kept;
  };
  const fill = (field: Field, row: ReadRow | undefined): Field => {
    const brought = findNew(row);
    const hasNew = brought.length > 0;
    if (row && !brought.every(hasConstruct) && !canHoldFields(given.applying.target, field)) {
      warnOfChildren(given, field, row);
      return field;
    }
    return field.properties || hasNew ? withChanges<Field>(field, { properties: build(field, row) }) : field;
  };
  const changed = withChanges<TreeItem>(owner, { properties: build(owner, owner) }) as Owner;
  return restoreCompositeKeys(given, changed, owner);
};

/**
 * Places each new field before that of the next row that has one. In a sorted sheet, the order of rows means nothing.
 */
const insertFields = (
  { applying: { writtenCells }, reader: { sheet } }: FieldRows,
  kept: readonly Field[],
  { brought, siblings }: { readonly brought: ReadonlyMap<ReadRow, Field>; readonly siblings: readonly ReadRow[] },
): readonly Field[] => {
  const places = new Map(kept.map(({ id }, place) => [id, place]));
  const known = siblings.map(({ existing }) => places.get(existing?.item.id ?? ''));
  // The model may have changed the order of its fields since the workbook was written.
  const order = writtenCells
    ? siblings.map(({ id = '', givenOwnerId }) => findWrittenPlace(writtenCells, { sheet, id, ownerId: givenOwnerId }))
    : known;
  const found = order.filter((place) => place !== undefined);
  const isSorted = found.some((place, index) => place < (found[index - 1] ?? 0));
  if (isSorted || known.every((place) => place === undefined)) return [...kept, ...brought.values()];

  const inserted = new Map<number, readonly Field[]>();
  let next = kept.length;
  for (const [index, row] of [...siblings.entries()].toReversed()) {
    const field = brought.get(row);
    next = known[index] ?? next;
    if (field) inserted.set(next, [field, ...(inserted.get(next) ?? [])]);
  }
  const before = (place: number): readonly Field[] => inserted.get(place) ?? [];
  return [...kept.flatMap((field, place) => [...before(place), field]), ...before(kept.length)];
};

const hasConstruct = ({ changes }: ReadRow): boolean =>
  changes.some(({ column, cell }) => column.keyword === 'type' && isConstruct(cell));

/** Restores keys of several fields. They are lists of their entity, and can't be concluded from marks on fields. */
const restoreCompositeKeys = <Owner extends TreeItem>(
  { applying, reader, rows }: FieldRows,
  owner: Owner,
  before: Owner,
): Owner => {
  // A new entity may have any key. An existing one gets none from a row that was copied from that of its key.
  const hadKey = before.properties?.some(({ primaryKey }) => primaryKey) === true;
  const rekeyed = rows.filter(
    ({ existing, changes }) => (existing ?? hadKey) && changes.some(({ column }) => column.keyword === 'primaryKey'),
  );
  const fields = owner.properties ?? [];
  const isOneKey = fields.filter(({ primaryKey }) => primaryKey).length < 2 && !fields.some(hasCompositeKey);
  if (rekeyed.length === 0 || isOneKey) return owner;

  const [typed] = rekeyed;
  const message = getTargetText(applying.target, 'EXCEL_EXPORT___PRIMARY_KEY_CELL_TOOLTIP');
  if (typed) applying.warnings.push({ place: reader.locate(typed, reader.findColumn('primaryKey')), message });
  const keys = indexById(before.properties);
  const restore = (field: Field): Field => {
    const old = keys.get(field.id);
    return (old ?? hadKey) ? withChanges<Field>(field, { primaryKey: old?.primaryKey }) : field;
  };
  return withChanges<TreeItem>(owner, { properties: mapList(fields, restore) }) as Owner;
};
