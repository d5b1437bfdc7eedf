import { shortenList } from '../../common/shortenList.ts';
import { getSnippetByType } from '../../config/registry/snippets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { ChoiceKind, Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { isBlank, pick, textOf, textOrEmpty } from '../../model/objects.ts';
import { relationshipLinkKeys } from '../../model/propertyRoles.ts';
import { listFields } from '../../model/treeWalks.ts';
import { changeDerivedDefinition } from '../../modelling/edits/derivedDefinitions.ts';
import { listLostWithType } from '../../modelling/convert/lossOfType.ts';
import { retypeField } from '../../modelling/convert/retypeField.ts';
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
import { isReference } from '../../modelling/navigation.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { isJoinSubquery } from '../../modelling/views/joins.ts';
import { applyCells, noName, withNotesOfRow, type Applying } from './applying.ts';
import { readStep, splitPath } from './fieldPaths.ts';
import type { ReadCell, ReadRow } from './readRows.ts';
import { getValue, hasProperty } from './rows.ts';
import type { Cell } from './sheet.ts';

import type { FieldRows } from './applyFields.ts';

/** Applies the changes of a row to its field. */
export const changeField = (given: FieldRows, field: Field, found: ReadRow): Field => {
  const { target } = given.applying;
  const row = field.containerLevelKey ? withoutContainerKey(given, found) : found;
  const isResolved = isReference(field) && row.existing !== undefined && !isReference(row.existing.item);
  return changeDerivedDefinition(given.model, field, (shown) => {
    if (isResolved && shown === field) return changeReference(given, field, row);
    const typed = readType(given, row);
    const retyped = typed && typed !== typeOf(shown) ? retypeField({ target, field: shown, type: typed }) : shown;
    if (retyped !== shown) warnOfLoss(given, { before: shown, after: retyped }, row);
    return withoutImpliedUnique(applyValues(given, retyped, row));
  });
};

/** Names what the new type can't hold, with the relationships of the fields among that. */
const warnOfLoss = (
  { applying: { target, warnings }, model, reader }: FieldRows,
  { before, after }: { readonly before: Field; readonly after: Field },
  row: ReadRow,
): void => {
  const kept = new Set(listFields(after).map(({ id }) => id));
  const joining = listFields(before).flatMap(({ id, parentRelationship = '', childRelationships = [] }) =>
    kept.has(id) ? [] : [parentRelationship, ...childRelationships],
  );
  const relationships = [...new Set(joining)].flatMap((id) => indexById(model.relationships).get(id)?.name ?? []);
  const names = shortenList([...listLostWithType(target, before, after), ...relationships]).join(', ');
  if (!names) return;
  const message = getTargetText(target, 'MODAL_WINDOW___LOST_WITH_TYPE', { field: row.name, names });
  warnings.push({ place: reader.locate(row, reader.findColumn('type')), message });
};

/** The name of a container's key belongs to the container, so changes of it are left out here. */
const withoutContainerKey = ({ applying: { target, warnings }, reader }: FieldRows, row: ReadRow): ReadRow => {
  const changes = row.changes.filter((change) => {
    if (change.column.keyword !== 'name') return true;
    const message = getTargetText(target, 'WORKBOOKS___KEY_OF_CONTAINER', {
      container: getTargetText(target, 'DOCUMENTATION___BUCKET').toLowerCase(),
    });
    warnings.push({ place: reader.locate(row, change), message });
    return false;
  });
  return { ...row, changes };
};

/** The row of a reference shows the content of its definition, which can only be changed there. */
const changeReference = (given: FieldRows, field: Field, row: ReadRow): Field => {
  const changes = row.changes.filter(({ column }) => ownKeywords.has(column.keyword));
  if (changes.length < row.changes.length) warnOfDefinition(given, row);
  return applyValues(given, field, { ...row, changes });
};

const ownKeywords: ReadonlySet<string> = new Set(['name', 'code', 'required', 'isActivated', 'comments']);

export const warnOfDefinition = ({ applying, reader }: FieldRows, row: ReadRow): void => {
  const message = getTargetText(applying.target, 'WORKBOOKS___IN_DEFINITION', { name: row.name });
  applying.warnings.push({ place: reader.locate(row), message });
};

/** Applies the cells of a row. Those with the type, the name and the role need more than setting a value. */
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
  // Choices without a name show their kind instead. A definition has a name, which may be that word.
  const isDefinition = reader.sheet === 'definitions' && splitPath(row.name).length === 1;
  if (name && (isDefinition || name !== named.choice)) return { ...named, name };
  if (!isNameless)
    applying.faults.push({ place: reader.locate(row, reader.findColumn('name')), message: noName(applying) });
  return named;
};

/** Leaves out cells with properties that the field's type doesn't have. */
const withoutStrayCells = ({ applying, reader }: FieldRows, field: Field, row: ReadRow): readonly ReadCell[] => {
  const { target, warnings } = applying;
  // Fields from another model come with the values that they had there.
  if (row.id !== undefined && !row.existing) return row.changes;
  const type = typeOf(field);
  return row.changes.filter((change) => {
    const { column, cell } = change;
    const isMeant = cell === null || cell === '' || !isBlank(getValue(field, column));
    if (isMeant || hasProperty(target, column, type)) return true;
    warnings.push({
      place: reader.locate(row, change),
      message: getTargetText(target, 'WORKBOOKS___NO_PROPERTY', { type }),
    });
    return false;
  });
};

/** Reading the cell as a property reports the error. */
const isError = (cell: Cell): boolean => typeof cell === 'object' && cell !== null;

const readType = ({ applying, reader }: FieldRows, row: ReadRow): string | undefined => {
  const change = row.changes.find(({ column }) => column.keyword === 'type');
  if (!change || isError(change.cell)) return undefined;
  const type = String(change.cell ?? '').trim();
  const found = findType(applying, type, row);
  const isWrong = !found && (type !== '' || row.existing !== undefined);
  const isLost = found === 'reference' && !row.changes.some(({ column }) => /^(\$ref|refIdPath)$/.test(column.keyword));
  if (isWrong || isLost) {
    const message = getTargetText(applying.target, isLost ? 'WORKBOOKS___NO_DEFINITION' : 'WORKBOOKS___UNKNOWN_TYPE', {
      type,
    });
    applying.faults.push({ place: reader.locate(row, change), message });
  }
  return found;
};

const findType = ({ target }: Applying, type: string, { id, existing }: ReadRow): string | undefined => {
  const { childOf } = target.fieldConfiguration.parentChildMap;
  // A field from another model may also have a family as its type, such as one that an entity was embedded into. Nobody
  // can choose that.
  const isFamily = id !== undefined && !existing && ['array', 'document', ...Object.values(childOf)].includes(type);
  const isOther = isFamily || isTechnicalType(type) || isJoinSubquery({ id: '', type });
  return isOther ? type : findTypeByName(target, type);
};

/**
 * Creates the field of a new row. Without a GUID, a person has typed the row, and the field gets the defaults of the
 * target. Other fields come with all of their values.
 */
export const createField = (given: FieldRows, parent: TreeItem, row: ReadRow): Field => {
  const { applying } = given;
  const { target } = applying;
  const cellOf = (keyword: string): unknown => row.changes.find(({ column }) => column.keyword === keyword)?.cell;
  const type = readType(given, row) ?? getDefaultType(target);
  const id = applying.claimId(row.id);
  applying.createdIds.set(row, id);
  // A list may have choices beside its items. Fields from another model have a mark for that.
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
      return canHoldFields(target, field) ? { ...field, properties: [] } : field;
    }
    if (type === 'conditional') return getConditionalItem(target, id);
    if (role.arrayItem) return getArrayItem({ target, type, id });
    if (role.subschema) return getSubschema({ target, type, id });
    return String(cellOf('isPatternField')).toLowerCase() === 'true'
      ? getPatternField({ target, type, id })
      : getField({ target, type, id });
  };
  const made = asSubtype(
    target,
    withNotesOfRow(applying, withoutImpliedUnique(applyValues(given, create(), row)), row),
  );
  const field = row.id === undefined ? withOwnRows(made) : made;
  return isReference(field) && field.refIdPath ? { ...field, ref: field.refIdPath.at(-1) } : field;
};

/** Some types can only contain fields as one of their subtypes. */
const asSubtype = (target: TargetConfigs, field: Field): Field => {
  const type = typeOf(field);
  const { parentType } = getSnippetByType({ target, type, subtype: textOf(field.subType) ?? field.subtype });
  return parentType ? { ...field, type: parentType, childType: type } : field;
};

/** A copied row has the ids of the original's lists, so they are replaced. */
const withOwnRows = (field: Field): Field => ({
  ...renewIds(field, { id: field.id }).item,
  ...pick(field, relationshipLinkKeys),
});

/** Whether the row's field has no name, and is identified by its place. */
const isIndexed = ({ name }: ReadRow): boolean => /^\[\d+\]/.test(splitPath(name).at(-1) ?? '');

/** A primary key is always unique, so it needs no mark for that. */
const withoutImpliedUnique = (field: Field): Field =>
  field.primaryKey === true && field.unique === true && !field.compositePrimaryKey
    ? { ...field, unique: false }
    : field;

export const canHoldFields = (target: TargetConfigs, field: TreeItem): boolean =>
  holdsFields(target, field) ||
  ['document', 'subschema', 'conditional', 'multiple', 'any'].includes(String(field.type));

/** In a schema, any type may have these below it. */
export const isConstruct = (type: unknown): boolean => type === 'choice' || type === 'conditional';

export const warnOfChildren = ({ applying, reader }: FieldRows, field: Field, row: ReadRow): void => {
  const message = getTargetText(applying.target, 'FIELD_CANNOT_CONTAIN_CHILDREN', {
    name: row.name,
    type: typeOf(field),
  });
  applying.warnings.push({ place: reader.locate(row), message });
};
