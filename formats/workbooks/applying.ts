import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, omit, ownValue, pick, recordOrEmpty, textOrEmpty } from '../../model/objects.ts';
import { notesForScripts } from '../../model/systemData.ts';
import { getItemById, indexFields } from '../../modelling/fieldIndex.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isThere } from '../../modelling/navigation.ts';
import { getShownContent } from '../importing/derivedEntities.ts';
import { addDefinitionsToPaths } from '../../modelling/polyglot/addDefinitionsToPaths.ts';
import type { BoxChange } from './boxLooks.ts';
import { readList } from './cellText.ts';
import type { Column } from './columns.ts';
import { indexPaths, joinPath } from './fieldPaths.ts';
import { isOfKeys, withKeyIds } from './keyNames.ts';
import type { LastImport } from './lastImport.ts';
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

/** The state that the steps of an import share. The lists are extended on the way. */
export interface Applying {
  readonly target: TargetConfigs;
  /** The model when the workbook was opened. Unchanged cells use its names. */
  readonly before: Model;
  /** The marks of the workbook's rows when it was written. */
  readonly writtenRows: ReadonlySet<string>;
  readonly writtenCells: WrittenCells | undefined;
  /** What was noted on the workbook's items, by their ids. */
  readonly notes: Readonly<Record<Id, unknown>>;
  readonly lastImport: LastImport | undefined;
  /** If there are any, nothing is imported. */
  readonly faults: CellMessage[];
  readonly warnings: CellMessage[];
  /** The ids of the workbook's objects, by "list/name", and for new ones also by the ids in the workbook. */
  readonly newIds: ReadonlyMap<string, Id>;
  /** Finds the field that an attribute sheet has at this path, whatever its name in the model. */
  readonly findRow: (entityId: Id, path: string) => ReadRow | undefined;
  /** The ids of fields and diagram views that rows have created. */
  readonly createdIds: Map<ReadRow, Id>;
  /** Fields that still have to be moved. */
  readonly moves: FieldMove[];
  /** Changes to how diagram views draw their objects. */
  readonly boxChanges: BoxChange[];
  /** The id of a row if it is free, or else a new one. */
  readonly claimId: (id: Id | undefined) => Id;
}

/** Sets the properties that differ in a row's cells. A wrong cell is reported, and its property stays. */
export const applyCells = <Item extends TreeItem>(
  { applying, model, reader, isField = false }: CellsRequest,
  item: Item,
  row: ReadRow,
): Item => {
  let changed: TreeItem = item;
  // Objects from another model come with the values that they had there.
  const isBrought = row.id !== undefined && !row.existing;
  // The fields at an end are those of the entity that the same row names.
  const meant = row.changes.filter(({ column, cell }) => !linkKeywords.has(column.keyword) || !isEmpty(cell));
  const changes = meant.toSorted((one, other) => Number(isEnd(one)) - Number(isEnd(other)));
  for (const change of changes) {
    const { column, cell } = change;
    try {
      const present = getValue(changed, column);
      if (nameKeywords.has(column.keyword) && isEmpty(cell)) throw new WrongCell(noName(applying));
      const found = findReferred({ applying, model, column, cell, item: changed, isBrought });
      const typed =
        found ?? readPropertyCell({ target: applying.target, column, cell, item: changed, isField, isBrought });
      const read =
        !isField && isOfKeys(column) ? findKeys({ applying, model }, setValue(changed, column, typed), column) : typed;
      // Fields name the sources of the model by their ids.
      const isNamedById = reader.sheet === 'model' && column.keyword === 'sources';
      const value = row.existing && !isNamedById ? withOwnIds(present, read) : read;
      changed = setValue(changed, column, mergeReadValue(present, value));
    } catch (error) {
      if (!(error instanceof WrongCell)) throw error;
      const isUntouched = row.outdated.includes(change);
      const isKept = error instanceof UnknownChoice && (isBrought || isUntouched);
      if (isKept) changed = setValue(changed, column, error.value);
      // The named object may have been removed since then, or was never in the workbook. That is no fault of the
      // person.
      const messages = isKept || isUntouched ? applying.warnings : applying.faults;
      messages.push({ place: reader.locate(row, change), message: error.message });
    }
  }
  return changed as Item;
};

/** The new item of a row, with the notes that it had in the model that the workbook was written from. */
export const withNotesOfRow = <Item extends TreeItem>({ notes }: Applying, item: Item, { id = '' }: ReadRow): Item => {
  const own = pick(recordOrEmpty(ownValue(notes, id)), notesForScripts);
  return isBlank(own) ? item : { ...item, quorvelanMeta: { ...item.quorvelanMeta, ...own } };
};

const nameKeywords: ReadonlySet<string> = new Set(['name', 'collectionName']);

/** These lead to a definition together, so emptying one of them doesn't remove the link. */
const linkKeywords: ReadonlySet<string> = new Set(['$ref', 'refIdPath', 'refType']);

const isEmpty = (cell: Cell): boolean => cell === null || String(cell).trim() === '';

export const noName = ({ target }: Applying): string => getTargetText(target, 'WORKBOOKS___NO_NAME');

interface CellsRequest {
  readonly applying: Applying;
  /** The model with the changes of all earlier sheets. */
  readonly model: Model;
  readonly reader: SheetReader;
  readonly isField?: boolean;
}

const isEnd = ({ column }: ReadCell): boolean => column.keyword in relationshipEnds;

const setValue = (item: TreeItem, { keyword, parentObject }: Column, value: unknown): TreeItem => {
  const holder = parentObject ? recordOrEmpty(getProperty(item, parentObject)) : item;
  const changed = value === undefined ? omit(holder, [keyword]) : { ...holder, [keyword]: value };
  if (!parentObject) return changed as TreeItem;
  return { ...item, [parentObject]: 'id' in changed ? changed : { id: getNewGuid(), ...changed } };
};

/** The keys of an item with the ids of the fields that they name, some of which have another name since. */
const findKeys = ({ applying, model }: Pick<CellsRequest, 'applying' | 'model'>, item: TreeItem, column: Column) => {
  const findRenamed = (name: string) => {
    const row = applying.findRow(item.id, name);
    if (!row && !getItemById(model, name)) throw new WrongCell(`there is no "${name}" in "${getName(item)}"`);
    return row?.existing?.item.id;
  };
  return getValue(withKeyIds({ target: applying.target, model }, item, findRenamed), column);
};

interface Referring {
  readonly applying: Applying;
  readonly model: Model;
  readonly column: Column;
  readonly cell: Cell;
  readonly item: TreeItem;
  /** Whether the row comes from another model. */
  readonly isBrought: boolean;
}

/** The ids of the objects that a cell names. Nothing if the property doesn't refer to objects. */
const findReferred = ({ applying, model, column, cell, item, isBrought }: Referring): unknown => {
  const end = relationshipEnds[column.keyword];
  if (cell === null || cell === '') return end && [];
  if (typeof cell === 'object') return undefined;
  if (end) {
    const entityId = textOrEmpty(getProperty(item, end));
    const steps = readList(String(cell));
    // Early versions wrote a single path, without a list around it.
    const paths = steps[0] === entityId ? [steps] : steps;
    return paths.map((step) => findFieldPath({ applying, model, isBrought }, entityId, step));
  }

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

/** Finds an object by its new name, or by its old one, which unchanged cells still have. */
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

/** Explains why a name doesn't identify an object. */
export const explainMissing = (
  { applying: { target }, model }: Pick<Referring, 'applying' | 'model'>,
  lists: readonly ReferredList[],
  name: string,
): string => {
  const isShared = lists.some((list) => getObjectNames(model, list).shared.has(name));
  return getTargetText(target, isShared ? 'WORKBOOKS___SEVERAL_OBJECTS' : 'WORKBOOKS___NO_SUCH_OBJECT', { name });
};

/**
 * Finds an object that was renamed in this workbook, or since it was written. Other rows still have the old name. This
 * looks at all objects of the list.
 */
const findByFormerName = ({ before, writtenRows }: Applying, list: ReferredList, name: string): Id | undefined =>
  writtenRows.size > 0 && name
    ? before[list]?.find(({ id }) => writtenRows.has(markName(id, 'entityName', name)))?.id
    : undefined;

const findFieldPath = (
  { applying, model, isBrought }: Pick<Referring, 'applying' | 'model' | 'isBrought'>,
  entityId: Id,
  given: unknown,
): IdPath => {
  const ids = Array.isArray(given) && given[0] === entityId ? given.map(String) : undefined;
  if (ids && isThere(model, ids)) return ids;
  // Earlier versions had names in such paths.
  const step = ids ? joinPath(ids.slice(1)) : given;
  const row = applying.findRow(entityId, String(step));
  const id = row && (row.existing?.item.id ?? applying.createdIds.get(row));
  const entity = indexById(model.collections).get(entityId);
  const content = entity && getShownContent(model, entity);
  const field = content && indexPaths(content).get(String(step));
  const path =
    content && (indexFields(content).get(id ?? '') ?? indexFields(content).get(field?.id ?? String(step)))?.path;
  // The definitions of a new model come later.
  if (!path && ids && isBrought) return ids;
  if (!path) throw new WrongCell(`there is no "${String(step)}" in "${entity?.collectionName ?? ''}"`);
  return addDefinitionsToPaths(model, path);
};
