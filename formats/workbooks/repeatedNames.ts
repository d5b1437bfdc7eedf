import type { Sliced } from '../../common/breathe.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, textOrEmpty } from '../../model/objects.ts';
import { nameKeys } from '../../model/propertyRoles.ts';
import { checkNamesInSlices } from '../../modelling/checks/checkAllNames.ts';
import { duplicateMark } from '../../modelling/checks/checkNames.ts';
import { getMark } from '../../modelling/checks/itemErrors.ts';
import { getItemById } from '../../modelling/fieldIndex.ts';
import type { Applying } from './applying.ts';
import type { ReadRow, SheetReader } from './readRows.ts';
import type { ModelSheet } from './sheetNames.ts';

interface SheetRows {
  readonly reader: SheetReader;
  readonly rows: readonly ReadRow[];
}

/**
 * Reports cells by which two items in one place have got the same name. Names that were repeated before may stay. In a
 * new model there is no earlier state, so it only counts as a fault if the workbook's marks, or a missing id, show that
 * a person has typed the row.
 */
export function* reportRepeatedNames(
  { target, before, createdIds, writtenRows, faults, warnings }: Applying,
  after: Model,
  { sheets, isNew }: { readonly sheets: Iterable<SheetRows>; readonly isNew: boolean },
): Sliced<void> {
  const typed = [...sheets].flatMap(({ reader, rows }) =>
    categories[reader.sheet] ? rows.filter(isTyped).map((row) => ({ reader, row })) : [],
  );
  if (typed.length === 0) return;

  const checked = yield* checkNamesInSlices(target, after);
  const known = yield* checkNamesInSlices(target, before);
  for (const { reader, row } of typed) {
    const id = row.existing?.item.id ?? row.newId ?? createdIds.get(row) ?? row.id ?? '';
    const item = getItemById(checked, id);
    const old = getItemById(known, id);
    const keyword = nameKeys.find((each) => isRepeated(reader, item, each) && !isRepeated(reader, old, each));
    const name = textOrEmpty(getProperty(item, keyword ?? ''));
    if (keyword) {
      const message = getTargetText(target, 'WORKBOOKS___REPEATED_NAME', { name });
      const isCertain = !isNew || !row.id || writtenRows.size > 0;
      (isCertain ? faults : warnings).push({ place: reader.locate(row, reader.findColumn(keyword)), message });
    }
    yield;
  }
}

const isTyped = (row: ReadRow): boolean => row.changes.length > 0 && !row.isAsWritten;

const isRepeated = ({ sheet }: SheetReader, item: TreeItem | undefined, keyword: string): boolean =>
  item !== undefined && getMark(item, categories[sheet] ?? 'field', keyword) === duplicateMark;

/** Relationships are missing, since they may have the same name. */
const categories = {
  containers: 'bucket',
  entities: 'collection',
  views: 'view',
  entityAttributes: 'field',
  viewAttributes: 'field',
  relationshipAttributes: 'field',
  definitions: 'field',
} as const satisfies Partial<Record<ModelSheet, string>> as Readonly<
  Partial<Record<ModelSheet, 'bucket' | 'collection' | 'view' | 'field'>>
>;
