import type { FieldRows } from './applyFields.ts';
import { splitPath } from './fieldPaths.ts';
import type { ReadRow } from './readRows.ts';
import { markPath } from './rowMarks.ts';
import { wasWritten } from './writtenCells.ts';

/**
 * The row of each row's parent field: the nearest one above with the right path, or else one below. A renamed field is
 * also found by its old names, and those below it by its new one, too.
 */
export const findParents = (given: FieldRows): ReadonlyMap<ReadRow, ReadRow> => {
  const { rows, reader, applying } = given;
  const parents = new Map<ReadRow, ReadRow>();
  if (!rows.some(({ name }) => name.includes('.'))) return parents;

  const named = rows.map((row) => ({ row, names: splitPath(row.name) }));
  const anywhere = indexFirst(named);
  const formerly = indexFirst(rows.map((row) => ({ row, names: splitPath(row.existing?.placed?.path ?? '') })));
  const above = new Map<string, ReadRow>();
  const renamed = new Map<string, ReadRow>();
  /** The paths with the new names of all parents. */
  const present = new Map<ReadRow, readonly string[]>();
  const isBelow = (row: ReadRow | undefined, other: ReadRow): boolean =>
    row !== undefined && (row === other || isBelow(parents.get(row), other));
  const findParent = (around: readonly string[]): ReadRow | undefined => {
    const key = toKey(around);
    return above.get(key) ?? anywhere.get(key) ?? formerly.get(key) ?? renamed.get(key) ?? findWritten(given, around);
  };
  for (const { row, names } of named) {
    const around = names.slice(0, -1);
    const parent = around.length > 0 ? findParent(around) : undefined;
    const own = [...((parent && present.get(parent)) ?? around), ...names.slice(-1)];
    above.set(toKey(names), row);
    present.set(row, own);
    renamed.set(toKey(own), row);
    if (parent && !isBelow(parent, row)) parents.set(row, parent);
    else if (around.length > 0 && !isInNewParent(given, row)) {
      const message = `Parent object: "${around.join('.')}" is missing for child object: "${names.join('.')}"`;
      applying.faults.push({ place: reader.locate(row, reader.findColumn('name')), message });
    }
  }
  return parents;
};

/** Whether the field's parent was added to the model after the workbook was written. */
const isInNewParent = ({ applying: { writtenCells }, reader: { sheet } }: FieldRows, { existing, name }: ReadRow) => {
  const { placed, owner } = existing ?? {};
  const [present, around] = [placed?.path ?? '', name].map((path) => toKey(splitPath(path).slice(0, -1)));
  const isThere = placed?.parentId !== undefined && present === around;
  return isThere && !wasWritten(writtenCells, { sheet, id: placed.parentId, ownerId: owner?.id });
};

interface NamedRow {
  readonly row: ReadRow;
  readonly names: readonly string[];
}

const indexFirst = (rows: readonly NamedRow[]): ReadonlyMap<string, ReadRow> =>
  new Map(rows.map(({ row, names }) => [toKey(names), row] as const).toReversed());

const toKey = (names: readonly string[]): string => names.join('\0');

/** The row whose field had these names when the workbook was written. */
const findWritten = ({ rows, applying: { writtenRows } }: FieldRows, names: readonly string[]): ReadRow | undefined =>
  writtenRows.size > 0
    ? rows.find(({ existing }) => existing && writtenRows.has(markPath(existing.item.id, names)))
    : undefined;
