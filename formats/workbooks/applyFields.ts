import { isEqual } from '../../common/records.ts';
import { getSnippetByType } from '../../config/registry/snippets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { ChoiceKind, Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, pick, textOf, textOrEmpty, withChanges } from '../../model/objects.ts';
import { changeDerivedDefinition } from '../../modelling/edits/derivedDefinitions.ts';
import { changeFieldType } from '../../modelling/convert/fieldType.ts';
import {
  getDefaultType,
  isArray,
  isChoice,
  findTypeByName,
  isTechnicalType,
  typeOf,
} from '../../modelling/fieldTypes/fieldTypes.ts';
import { holdsFields } from '../../modelling/fieldTypes/nesting.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import {
  getArrayItem,
  getChoice,
  getConditionalItem,
  getField,
  getFieldByType,
  getPatternField,
  getSubschema,
} from '../../modelling/items/newFields.ts';
import { relationshipLinkKeys } from '../../modelling/items/relationshipLinks.ts';
import { hasCompositeKey } from '../../modelling/keys/fieldKeys.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { isJoinSubquery } from '../../modelling/views/joins.ts';
import { applyCells, linkKeywords, noName, withoutRepetitions, type Applying } from './applying.ts';
import { indexPlacedFields, readStep, splitPath } from './fieldPaths.ts';
import { findMove } from './moveRows.ts';
import { markPath } from './rowMarks.ts';
import type { ReadCell, ReadRow, SheetReader } from './readRows.ts';
import { getValue, hasProperty } from './rows.ts';
import type { Cell } from './sheet.ts';

export interface FieldRows {
  readonly applying: Applying;
  readonly model: Model;
  readonly reader: SheetReader;
  /** All that the sheet has of one entity, view or block of definitions. */
  readonly rows: readonly ReadRow[];
}

/**
 * An item with its fields as the rows have them. Rows may stand in any order, and fields without a row stay where they
 * are. New ones go where their rows were inserted, or else behind those that were there.
 */
export const applyFieldRows = <Owner extends TreeItem>(given: FieldRows, owner: Owner): Owner => {
  const rows = withoutRepetitions(given, given.rows);
  const parents = findParents({ ...given, rows });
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
  /** @param source the row of the parent, or the owner itself. Fields that have none get nothing new. */
  const build = (parent: TreeItem, source: ReadRow | Owner | undefined): readonly Field[] => {
    const kept = mapList(parent.properties ?? [], (field) => {
      const ownRow = known.get(field.id);
      return fill(ownRow && ownRow.changes.length > 0 ? changeOwnField(given, field, ownRow) : field, ownRow);
    });
    const brought = new Map(findNew(source).map((each) => [each, fill(createField(given, parent, each), each)]));
    return brought.size > 0 && source ? insertFields(kept, brought, siblings.get(source) ?? []) : kept;
  };
  const fill = (field: Field, row: ReadRow | undefined): Field => {
    const brought = findNew(row);
    const hasNew = brought.length > 0;
    // A schema may have choices and conditions below any type.
    if (row && !brought.every(isConstruct) && !canHoldFields(given, field)) {
      warnOfChildren(given, field, row);
      return field;
    }
    return field.properties || hasNew ? withChanges<Field>(field, { properties: build(field, row) }) : field;
  };
  const changed = withChanges<TreeItem>(owner, { properties: build(owner, owner) }) as Owner;
  return keepKeys(given, changed, owner);
};

/** Each goes before the field of the next row that has one. In a sorted sheet that would mean nothing. */
const insertFields = (
  kept: readonly Field[],
  brought: ReadonlyMap<ReadRow, Field>,
  siblings: readonly ReadRow[],
): readonly Field[] => {
  const places = new Map(kept.map(({ id }, place) => [id, place]));
  const known = siblings.map(({ existing }) => places.get(existing?.item.id ?? ''));
  const found = known.filter((place) => place !== undefined);
  const isSorted = found.some((place, index) => place < (found[index - 1] ?? 0));
  if (isSorted || found.length === 0) return [...kept, ...brought.values()];

  const inserted = new Map<number, Field[]>();
  let next = kept.length;
  for (const [index, row] of [...siblings.entries()].toReversed()) {
    const field = brought.get(row);
    next = known[index] ?? next;
    if (field)
      inserted
        .set(next, inserted.get(next) ?? [])
        .get(next)
        ?.push(field);
  }
  const before = (place: number): readonly Field[] => inserted.get(place)?.toReversed() ?? [];
  return [...kept.flatMap((field, place) => [...before(place), field]), ...before(kept.length)];
};

const isConstruct = ({ changes }: ReadRow): boolean =>
  changes.some(({ column, cell }) => column.keyword === 'type' && (cell === 'choice' || cell === 'conditional'));

const warnOfChildren = ({ applying, reader }: FieldRows, field: Field, row: ReadRow): void => {
  const message = getText(applying.target, 'FIELD_CANNOT_CONTAIN_CHILDREN', { name: row.name, type: typeOf(field) });
  applying.warnings.push({ place: reader.locate(row), message });
};

const canHoldFields = ({ applying }: FieldRows, field: Field): boolean =>
  holdsFields(applying.target, field) ||
  ['document', 'subschema', 'conditional', 'multiple', 'any'].includes(field.type);

/**
 * By row, the one of the field around it: the nearest above with the names that lead there, or else one below. A field
 * that was renamed is still found by the names that it had, and those below it also by its new one.
 */
const findParents = (given: FieldRows): ReadonlyMap<ReadRow, ReadRow> => {
  const { rows, reader, applying } = given;
  const parents = new Map<ReadRow, ReadRow>();
  if (!rows.some(({ name }) => name.includes('.'))) return parents;

  const keyOf = (names: readonly string[]): string => names.join('\0');
  const steps = new Map(rows.map((row) => [row, splitPath(row.name)]));
  const anywhere = new Map<string, ReadRow>();
  const formerly = new Map<string, ReadRow>();
  for (const row of rows) {
    const [key, former] = [steps.get(row) ?? [], splitPath(row.existing?.placed?.path ?? '')].map(keyOf) as [
      string,
      string,
    ];
    if (!anywhere.has(key)) anywhere.set(key, row);
    if (former && !formerly.has(former)) formerly.set(former, row);
  }
  const isBelow = (row: ReadRow | undefined, other: ReadRow): boolean =>
    row !== undefined && (row === other || isBelow(parents.get(row), other));
  const above = new Map<string, ReadRow>();
  const renamed = new Map<string, ReadRow>();
  const present = new Map<ReadRow, readonly string[]>();
  for (const row of rows) {
    const names = steps.get(row) ?? [];
    const around = names.slice(0, -1);
    const key = keyOf(around);
    const parent =
      above.get(key) ?? anywhere.get(key) ?? formerly.get(key) ?? renamed.get(key) ?? findWritten(given, around);
    above.set(keyOf(names), row);
    const own = [...((parent && present.get(parent)) ?? around), ...names.slice(-1)];
    present.set(row, own);
    renamed.set(keyOf(own), row);
    if (parent && !isBelow(parent, row)) parents.set(row, parent);
    else if (around.length > 0) {
      const message = `Parent object: "${around.join('.')}" is missing for child object: "${names.join('.')}"`;
      applying.faults.push({ place: reader.locate(row, reader.findColumn('name')), message });
    }
  }
  return parents;
};

/** The field had these names when the workbook was written. */
const findWritten = ({ rows, applying: { writtenRows } }: FieldRows, steps: readonly string[]): ReadRow | undefined =>
  steps.length > 0 && writtenRows.size > 0
    ? rows.find(({ existing }) => existing && writtenRows.has(markPath(existing.item.id, steps)))
    : undefined;

/** The key of a container gets its name and its type there. What nobody has typed here may be the old ones. */
const changeOwnField = (given: FieldRows, field: Field, row: ReadRow): Field => {
  if (!field.containerLevelKey) return changeField(given, field, row);
  const { target, warnings } = given.applying;
  const changes = row.changes.filter((change) => {
    const isOutdated = row.outdated.includes(change);
    if (change.column.keyword !== 'name') return change.column.keyword !== 'type' || !isOutdated;
    const message = getText(target, 'WORKBOOKS___KEY_OF_CONTAINER', {
      container: getText(target, 'DOCUMENTATION___BUCKET').toLowerCase(),
    });
    if (!isOutdated) warnings.push({ place: given.reader.locate(row, change), message });
    return false;
  });
  return changeField(given, field, { ...row, changes });
};

const changeField = (given: FieldRows, field: Field, row: ReadRow): Field => {
  const { target } = given.applying;
  const isResolved = isReference(field) && row.existing !== undefined && !isReference(row.existing.item);
  return changeDerivedDefinition(given.model, field, (shown) => {
    if (isResolved && shown === field) return changeReference(given, field, row);
    const typed = readType(given, row);
    const retyped = typed && typed !== typeOf(shown) ? changeFieldType({ target, field: shown, type: typed }) : shown;
    if (shown.properties?.length && !retyped.properties?.length) warnOfChildren(given, retyped, row);
    return settleUnique(applyValues(given, retyped, row));
  });
};

/** Its row shows what the definition holds. That can only be changed there. */
const changeReference = (given: FieldRows, field: Field, row: ReadRow): Field => {
  const changes = row.changes.filter(({ column }) => ownKeywords.has(column.keyword));
  if (changes.length < row.changes.length) warnOfDefinition(given, row);
  return applyValues(given, field, { ...row, changes });
};

const ownKeywords: ReadonlySet<string> = new Set(['name', 'code', 'required', 'isActivated', 'comments']);

const warnOfDefinition = ({ applying, reader }: FieldRows, row: ReadRow): void => {
  const message = getText(applying.target, 'WORKBOOKS___IN_DEFINITION', { name: row.name });
  applying.warnings.push({ place: reader.locate(row), message });
};

/** Its type, its name and its role say more than their cells do. */
const applyValues = (given: FieldRows, field: Field, row: ReadRow): Field => {
  const { applying, model, reader } = given;
  const isTaken = ({ column, cell }: ReadCell): boolean => /^(?:type|name)$/.test(column.keyword) && !isError(cell);
  const changes = withoutStrayCells(given, field, row).filter((change) => !isTaken(change));
  const changed = applyCells({ applying, model, reader, isField: true }, field, { ...row, changes });
  const code = changes.some(({ column }) => column.keyword === 'code') && splitPath(changed.code ?? '').at(-1);
  const named = code ? { ...changed, code } : changed;
  if (!row.changes.some(({ column, cell }) => column.keyword === 'name' && !isError(cell))) return named;

  const name = readStep(splitPath(row.name).at(-1) ?? '');
  const isNameless = field.arrayItem || field.subschema || (isTechnicalType(typeOf(field)) && !field.name);
  // Choices without a name are called after their kind. A definition has a name, which may be that word.
  const isDefinition = reader.sheet === 'definitions' && splitPath(row.name).length === 1;
  if (name && (isDefinition || name !== named.choice)) return { ...named, name };
  if (!isNameless)
    applying.faults.push({ place: reader.locate(row, reader.findColumn('name')), message: noName(applying) });
  return named;
};

/**
 * A type has only some of the columns. Where the type was typed into this workbook, and that was imported before, the
 * cells beside it are those of the old type.
 */
const withoutStrayCells = ({ applying, reader }: FieldRows, field: Field, row: ReadRow): readonly ReadCell[] => {
  const { target, warnings } = applying;
  // Those that come out of another model bring what they had there.
  if (row.id !== undefined && !row.existing) return row.changes;
  const type = typeOf(field);
  return row.changes.filter((change) => {
    const { column, cell } = change;
    const value = getValue(field, column);
    if (cell === null || cell === '')
      return !row.isUnclear || !isEqual(value, getValue({ id: '', ...getFieldByType({ target, type }) }, column));
    if (!isBlank(value) || hasProperty(target, column, type))
      return !row.isUnclear || !linkKeywords.has(column.keyword) || isReference(field);
    const message = getText(target, 'WORKBOOKS___NO_PROPERTY', { type });
    if (!row.isUnclear) warnings.push({ place: reader.locate(row, change), message });
    return false;
  });
};

/** Reading it as a property says what is wrong with it. */
const isError = (cell: Cell): boolean => typeof cell === 'object' && cell !== null;

const readType = ({ applying, reader }: FieldRows, row: ReadRow): string | undefined => {
  const change = row.changes.find(({ column }) => column.keyword === 'type');
  if (!change || isError(change.cell)) return undefined;
  const type = String(change.cell ?? '').trim();
  const found = findType(applying, type);
  const isWrong = !found && (type !== '' || row.existing !== undefined);
  const isLost = found === 'reference' && !row.changes.some(({ column }) => /^(\$ref|refIdPath)$/.test(column.keyword));
  if (isWrong || isLost) {
    const message = getText(applying.target, isLost ? 'WORKBOOKS___NO_DEFINITION' : 'WORKBOOKS___UNKNOWN_TYPE', {
      type,
    });
    applying.faults.push({ place: reader.locate(row, change), message });
  }
  return found;
};

const findType = ({ target }: Applying, type: string): string | undefined => {
  const { childOf } = target.fieldConfiguration.parentChildMap;
  // Fields may also have the type of a family, such as those that an entity was embedded into.
  const isFamily = ['array', 'document', ...Object.values(childOf)].includes(type);
  const isOther = isFamily || isTechnicalType(type) || isJoinSubquery({ id: '', type });
  return isOther ? type : findTypeByName(target, type);
};

/** A row without a GUID is somebody's own: its field gets what the target gives to new ones. Others say all themselves. */
const createField = (given: FieldRows, parent: TreeItem, row: ReadRow): Field => {
  const { applying } = given;
  const { target } = applying;
  const cellOf = (keyword: string): unknown => row.changes.find(({ column }) => column.keyword === keyword)?.cell;
  const type = readType(given, row) ?? getDefaultType(target);
  const id = applying.takeId(row.id);
  applying.createdIds.set(row, id);
  // Beside its items, a list may have choices. Those that come out of a model say which they are.
  const isOfList = row.id === undefined && isArray(target, getHeldType(target, parent));
  const role = {
    ...(isChoice(parent) && { subschema: true }),
    ...(!isChoice(parent) && (isIndexed(row) || isOfList) && { arrayItem: true }),
  };
  const choice = textOrEmpty(cellOf('choice')) as ChoiceKind;

  const create = (): Field => {
    if (type === 'choice') return { ...getChoice(target, choice || 'oneOf', id), ...role };
    if (row.id !== undefined || type === 'reference') {
      const field = { id, type, ...pick(getFieldByType({ target, type }), ['type', 'childType']), ...role };
      return canHoldFields(given, field) ? { ...field, properties: [] } : field;
    }
    if (type === 'conditional') return getConditionalItem(target, id);
    if (role.arrayItem) return getArrayItem({ target, type, id });
    if (role.subschema) return getSubschema({ target, type, id });
    return String(cellOf('isPatternField')).toLowerCase() === 'true'
      ? getPatternField({ target, type, id })
      : getField({ target, type, id });
  };
  const made = asSubtype(target, settleUnique(applyValues(given, create(), row)));
  const field = row.id === undefined ? withOwnRows(made) : made;
  return isReference(field) && field.refIdPath ? { ...field, ref: field.refIdPath.at(-1) } : field;
};

/** Some types only hold fields as one of their subtypes. */
const asSubtype = (target: TargetConfigs, field: Field): Field => {
  const type = typeOf(field);
  const { parentType } = getSnippetByType({ target, type, subtype: textOf(field['subType']) ?? field.subtype });
  return parentType ? { ...field, type: parentType, childType: type } : field;
};

/** Whoever copies a row copies the ids in its lists, too. */
const withOwnRows = (field: Field): Field => ({
  ...renewIds(field, { id: field.id }).item,
  ...pick(field, relationshipLinkKeys),
});

/** Only its place tells it from the others. */
const isIndexed = ({ name }: ReadRow): boolean => /^\[\d+\]/.test(splitPath(name).at(-1) ?? '');

/** A primary key is unique by itself. */
const settleUnique = (field: Field): Field =>
  field.primaryKey === true && field['unique'] === true && !field.compositePrimaryKey
    ? { ...field, unique: false }
    : field;

/** Keys of several fields are lists of their entity: those can't be told from marks on the fields. */
const keepKeys = <Owner extends TreeItem>(
  { applying, reader, rows }: FieldRows,
  owner: Owner,
  before: Owner,
): Owner => {
  // A new entity may have any key. One that stands gets none from a row that was copied from that of its key.
  const hadKey = before.properties?.some(({ primaryKey }) => primaryKey) === true;
  const rekeyed = rows.filter(
    ({ existing, changes }) => (existing ?? hadKey) && changes.some(({ column }) => column.keyword === 'primaryKey'),
  );
  const fields = owner.properties ?? [];
  const isOneKey = fields.filter(({ primaryKey }) => primaryKey).length < 2 && !fields.some(hasCompositeKey);
  if (rekeyed.length === 0 || isOneKey) return owner;

  const isOutdated = ({ outdated }: ReadRow, keyword: string): boolean =>
    outdated.some(({ column }) => column.keyword === keyword);
  const typed = rekeyed.find((row) => !isOutdated(row, 'primaryKey'));
  const message = getText(applying.target, 'EXCEL_EXPORT___PRIMARY_KEY_CELL_TOOLTIP');
  if (typed) applying.warnings.push({ place: reader.locate(typed, reader.findColumn('primaryKey')), message });
  const keys = indexById(before.properties);
  // Keys make their fields required. What their rows say of that is from before the key, unless somebody has typed it.
  const required = new Set(rekeyed.flatMap((row) => (isOutdated(row, 'required') && row.existing?.item.id) || []));
  const restore = (field: Field): Field => {
    const old = keys.get(field.id);
    const keywords = required.has(field.id) ? ['primaryKey', 'required'] : ['primaryKey'];
    return (old ?? hadKey) ? withChanges<Field>(field, pick({ primaryKey: undefined, ...old }, keywords)) : field;
  };
  return withChanges<TreeItem>(owner, { properties: mapList(fields, restore) }) as Owner;
};
