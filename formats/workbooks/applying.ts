import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { omit, recordOrEmpty, textOrEmpty } from '../../model/objects.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getShownContent, addDefinitionsToPaths } from '../importing/derivedEntities.ts';
import type { BoxChange } from './boxLooks.ts';
import { readList } from './cellText.ts';
import type { Column } from './columns.ts';
import { indexPaths } from './fieldPaths.ts';
import { getObjectNames, type ReferredList } from './objectNames.ts';
import type { FieldMove } from './moveRows.ts';
import { mergeReadValue, readPropertyCell, UnknownChoice, withOwnIds, WrongCell } from './readCell.ts';
import { type CellPlace, type ReadCell, type ReadRow, type SheetReader } from './readRows.ts';
import { markName } from './rowMarks.ts';
import { getReferredList, getValue, relationshipEnds } from './rows.ts';
import type { Cell } from './sheet.ts';
import type { WrittenCells } from './writtenCells.ts';

export interface CellMessage {
  readonly place: CellPlace;
  readonly message: string;
}

/** What the steps of an import share. The lists are written to. */
export interface Applying {
  readonly target: TargetConfigs;
  /** As it was when the workbook was opened: unchanged cells use its names. */
  readonly before: Model;
  /** The marks of the workbook when it was written. */
  readonly writtenRows: ReadonlySet<string>;
  readonly writtenCells: WrittenCells | undefined;
  /** With any of these, nothing is imported. */
  readonly faults: CellMessage[];
  readonly warnings: CellMessage[];
  /** Of the workbook's objects: by "list/name", and of new ones also by the ids that it gives them. */
  readonly newIds: ReadonlyMap<string, Id>;
  /** The field of an entity that its attribute sheet calls so, whatever it is called in the model. */
  readonly findRow: (entityId: Id, path: string) => ReadRow | undefined;
  /** Of the fields that rows have brought. */
  readonly createdIds: Map<ReadRow, Id>;
  /** Fields that still have to go to their new places. */
  readonly moves: FieldMove[];
  /** How diagram views are to draw what they show. */
  readonly boxChanges: BoxChange[];
  /** The id that a row brings, if nothing has it, or else a new one. */
  readonly takeId: (id: Id | undefined) => Id;
}

/** Sets the properties that a row's cells say otherwise. A wrong cell is noted, and its property stays. */
export const applyCells = <Item extends TreeItem>(
  { applying, model, reader, isField = false }: CellsRequest,
  item: Item,
  row: ReadRow,
): Item => {
  let changed: TreeItem = item;
  // Those that come out of another model bring what they had there.
  const isBrought = row.id !== undefined && !row.existing;
  // The fields at an end are looked up in the entity that the same row names.
  const meant = row.changes.filter(({ column, cell }) => !linkKeywords.has(column.keyword) || !isEmpty(cell));
  const changes = meant.toSorted((one, other) => Number(isEnd(one)) - Number(isEnd(other)));
  for (const change of changes) {
    const { column, cell } = change;
    try {
      const present = getValue(changed, column);
      if (nameKeywords.has(column.keyword) && isEmpty(cell)) throw new WrongCell(noName(applying));
      const found = findReferred({ applying, model, column, cell, item: changed });
      const read =
        found ?? readPropertyCell({ target: applying.target, column, cell, item: changed, isField, isBrought });
      const value = row.existing ? withOwnIds(present, read) : read;
      changed = setValue(changed, column, mergeReadValue(present, value));
    } catch (error) {
      if (!(error instanceof WrongCell)) throw error;
      const isUntouched = row.outdated.includes(change);
      const isKept = error instanceof UnknownChoice && (isBrought || isUntouched);
      if (isKept) changed = setValue(changed, column, error.value);
      // What it names may be gone since then, or was never in the workbook. That is nobody's mistake.
      const messages = isKept || isUntouched ? applying.warnings : applying.faults;
      messages.push({ place: reader.locate(row, change), message: error.message });
    }
  }
  return changed as Item;
};

const nameKeywords: ReadonlySet<string> = new Set(['name', 'collectionName']);

/** Together they lead to a definition. To leave one out is no way to leave it. */
const linkKeywords: ReadonlySet<string> = new Set(['$ref', 'refIdPath', 'refType']);

const isEmpty = (cell: Cell): boolean => cell === null || String(cell).trim() === '';

export const noName = ({ target }: Applying): string => getTargetText(target, 'WORKBOOKS___NO_NAME');

/** Whoever copies a row copies its GUID, too. */
export const withoutRepetitions = (
  { applying, reader }: Pick<CellsRequest, 'applying' | 'reader'>,
  rows: readonly ReadRow[],
): readonly ReadRow[] => {
  const first = new Map<Id, ReadRow>();
  return rows.filter((row) => {
    const { id, number } = row;
    const known = id ? first.get(id) : undefined;
    if (id && !known) first.set(id, row);
    if (known) {
      const message = getTargetText(applying.target, 'WORKBOOKS___REPEATED_GUID', { row: known.number });
      applying.warnings.push({ place: reader.locate({ number }, reader.findColumn('id')), message });
    }
    return !known;
  });
};

interface CellsRequest {
  readonly applying: Applying;
  /** With all that earlier sheets have brought. */
  readonly model: Model;
  readonly reader: SheetReader;
  readonly isField?: boolean;
}

const isEnd = ({ column }: ReadCell): boolean => column.keyword in relationshipEnds;

const setValue = (item: TreeItem, { keyword, parentObject }: Column, value: unknown): TreeItem => {
  const holder = parentObject ? recordOrEmpty(item[parentObject]) : item;
  const changed = value === undefined ? omit(holder, [keyword]) : { ...holder, [keyword]: value };
  if (!parentObject) return changed as TreeItem;
  return { ...item, [parentObject]: 'id' in changed ? changed : { id: getNewGuid(), ...changed } };
};

interface Referring {
  readonly applying: Applying;
  readonly model: Model;
  readonly column: Column;
  readonly cell: Cell;
  readonly item: TreeItem;
}

/** The ids of what a cell names. Nothing where the property holds no objects. */
const findReferred = ({ applying, model, column, cell, item }: Referring): unknown => {
  const end = relationshipEnds[column.keyword];
  if (cell === null || cell === '') return end && [];
  if (typeof cell === 'object') return undefined;
  if (end)
    return readList(String(cell)).map((step) => findFieldPath({ applying, model }, textOrEmpty(item[end]), step));

  const list = getReferredList(column);
  if (!list) return undefined;
  const find = (name: unknown): Id => {
    const id = findObject({ applying, model }, [list], String(name));
    if (!id) throw new WrongCell(explainMissing({ applying, model }, [list], String(name)));
    return id;
  };
  const isList = column.descriptors.some(({ fieldType }) => fieldType === 'multiselect');
  return isList ? readList(String(cell)).map(find) : find(String(cell).trim());
};

/** Under its new name, or under the one that it had: cells that nobody has changed still use that. */
export const findObject = (
  { applying, model }: Pick<Referring, 'applying' | 'model'>,
  lists: readonly ReferredList[],
  name: string,
): Id | undefined => {
  const { before, newIds } = applying;
  const [found] = lists.flatMap(
    (list) =>
      getObjectNames(model, list).ids.get(name) ??
      getObjectNames(before, list).ids.get(name) ??
      newIds.get(`${list}/${name}`) ??
      newIds.get(name) ??
      [],
  );
  return found ?? lists.flatMap((list) => findByFormerName(applying, list, name) ?? [])[0];
};

/** Why a name tells no object. */
export const explainMissing = (
  { applying: { target }, model }: Pick<Referring, 'applying' | 'model'>,
  lists: readonly ReferredList[],
  name: string,
): string => {
  const isShared = lists.some((list) => getObjectNames(model, list).shared.has(name));
  return getTargetText(target, isShared ? 'WORKBOOKS___SEVERAL_OBJECTS' : 'WORKBOOKS___NO_SUCH_OBJECT', { name });
};

/** It was renamed in this very workbook, or since then. Other rows still call it so. Looks at all objects of the list. */
const findByFormerName = ({ before, writtenRows }: Applying, list: ReferredList, name: string): Id | undefined =>
  writtenRows.size > 0 && name
    ? (before[list] as readonly TreeItem[] | undefined)?.find(({ id }) =>
        writtenRows.has(markName(id, 'entityName', name)),
      )?.id
    : undefined;

const findFieldPath = (
  { applying, model }: Pick<Referring, 'applying' | 'model'>,
  entityId: Id,
  step: unknown,
): IdPath => {
  if (Array.isArray(step) && step[0] === entityId) return step.map(String);
  const row = applying.findRow(entityId, String(step));
  const id = row && (row.existing?.item.id ?? applying.createdIds.get(row));
  const entity = indexById(model.collections).get(entityId);
  const content = entity && getShownContent(model, entity);
  const field = content && indexPaths(content).get(String(step));
  const path =
    content && (indexFields(content).get(id ?? '') ?? indexFields(content).get(field?.id ?? String(step)))?.path;
  if (!path) throw new WrongCell(`there is no "${String(step)}" in "${entity?.collectionName ?? ''}"`);
  return addDefinitionsToPaths(model, path);
};
