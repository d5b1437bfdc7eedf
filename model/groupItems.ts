import type { Id } from './ids.ts';
import { isRecord } from './objects.ts';

/** Which property to enter, and which of its rows. A block is one record, so its step needs no id. */
export interface GroupStep {
  readonly key: string;
  readonly id?: Id;
}

type Row = Readonly<Record<string, unknown>>;

/**
 * Changes a row deep inside the groups and blocks of an item.
 * Where the path names a row that isn't there, the change applies to the record that was reached.
 */
export const changeGroupItem = <Item extends object>(
  item: Item,
  path: readonly GroupStep[] | undefined,
  change: (row: Row) => Row,
): Item => changeRow(item as Row, path ?? [], change) as Item;

const changeRow = (row: Row, path: readonly GroupStep[], change: (row: Row) => Row): Row => {
  const [step, ...rest] = path;
  if (!step) return change(row);

  const value = row[step.key];
  if (isRecord(value)) return { ...row, [step.key]: changeRow(value, rest, change) };

  const rows: readonly Row[] = Array.isArray(value) ? value : [];
  const index = rows.findIndex(({ id }) => id === step.id);
  const found = rows[index];

  return found ? { ...row, [step.key]: rows.with(index, changeRow(found, rest, change)) } : change(row);
};
