import { pick } from '../../../model/objects.ts';
import { getRowTexts, type RowReader } from '../rows/rowTexts.ts';
import type { TreeRow } from '../rows/treeRow.ts';

/** A row of a result. It has its texts, and refers to nothing of the model that it came from, which can be freed. */
export interface ListedRow extends TreeRow {
  readonly name: string;
  readonly note: string;
  readonly keys: string;
  readonly type: string;
}

export const toListedRow = (reader: RowReader, row: TreeRow, note = ''): ListedRow => ({
  ...row,
  ...getRowTexts(reader, row),
  item: { ...pick(row.item, ['type', 'isActivated']), id: row.item.id },
  count: undefined,
  note,
});
