/*
 * Works out what a row of the object browser says: its name, key marks, type, error state and the
 * note behind the name. Each function takes a RowReader, which holds the model and the display
 * settings, and a single row, and keeps nothing between calls. Whether a row is a field is told by
 * its holderId; the functions for types and keys then use the path of its selection to find the
 * field in the model.
 */
import type { TargetConfigs } from '../../../config/target.ts';
import { getTargetText, type TextKey } from '../../../config/texts/getText.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { isRecord } from '../../../model/objects.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { getLostNames } from '../../../model/systemData.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getTypeName } from '../../../modelling/fieldTypes/typeMenu.ts';
import { getFieldName } from '../../../modelling/labels/fieldName.ts';
import { getFieldKey } from '../../../modelling/keys/keyMarks.ts';
import { findTypedField } from '../../../modelling/views/shownFields.ts';
import { findLostColumn } from '../../../modelling/keys/lostParts.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { isCrossTargetReference } from '../../../modelling/references/referenceKinds.ts';
import { findKeyFault } from '../../../modelling/relationships/keyFault.ts';
import { relationshipsOf } from '../../../modelling/relationships/relationshipsOf.ts';
import { getNameOfShownField, getObjectName, type NameKind } from '../../../modelling/labels/objectName.ts';
import type { TreeRow } from './treeRow.ts';
import { getTypeAbbreviation } from '../../../modelling/labels/typeText.ts';

/** How the rows of a model read. */
export interface RowReader {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly displayName: NameKind;
  readonly enableAbbreviationMode: boolean;
}

export interface RowTexts {
  readonly name: string;
  /** The marks of the keys that a field is part of: "PK, FK". */
  readonly keys: string;
  readonly type: string;
  readonly hasError: boolean;
}

/** Read when a row comes into sight: of a large model, most rows never do. */
export const getRowTexts = (reader: RowReader, row: TreeRow): RowTexts => ({
  name: getRowName(reader, row),
  keys: getKeys(reader, row),
  type: getRowType(reader, row),
  hasError: hasError(reader, row),
});

/** What stands behind a name: where the definition of a reference is, that a name is a pattern, what a relationship lacks. */
export const getRowNote = ({ target, model }: RowReader, { item, category }: TreeRow): string => {
  // The note of a relationship is the reason of its key fault, or nothing; the notes below are for
  // other rows.
  if (category === 'relationship') return findKeyFault({ target, model }, item as RelationshipRecord)?.reason ?? '';
  // A reference across targets counts as external whatever its refType says. A refType without an
  // entry in the table gives undefined, and so no note.
  const key =
    isReference(item) && referenceNotes[isCrossTargetReference(item, model) ? 'external' : (item.refType ?? '')];
  const notes = [key, item.isPatternField ? ('CONTEXT_MENU___JSON_PATTERN_FIELD' as const) : undefined];
  // Compared with undefined further down, so a lost column whose name is empty is still reported.
  // The lost names are joined first, so an empty list becomes an empty text and drops out.
  const lost = findLostColumn(item);
  const names = getLostNames(item).join(', ');

  // Only the fixed notes are put in lower case. Names of lost parts are filled into their texts as
  // they are, since their case belongs to the name.
  return [
    ...notes.flatMap((note) => (note ? getTargetText(target, note).toLowerCase() : [])),
    ...(lost === undefined ? [] : [getTargetText(target, 'OBJECT___BROWSER_LOST_COLUMN', { name: lost })]),
    ...(names ? [getTargetText(target, 'OBJECT___BROWSER_LOST_NAMES', { names })] : []),
  ].join(', ');
};

/** Every field of a view shows one of an entity: that needs no word. */
const referenceNotes: Readonly<Partial<Record<string, TextKey>>> = {
  internal: 'MODAL_WINDOW___INTERNAL_DEFINITIONS',
  model: 'MODAL_WINDOW___REFERENCE_TYPE_MODEL',
  external: 'MODAL_WINDOW___REFERENCE_TYPE_EXTERNAL',
  vodaravo: 'MODAL_WINDOW___REFERENCE_TYPE_POLYGLOT',
};

/**
 * Holds for rows below an entity, view or definition that stand for a field; other rows have no
 * holderId.
 */
const isFieldRow = ({ holderId }: Pick<TreeRow, 'holderId'>): boolean => holderId !== undefined;

export const getRowName = (
  { model, displayName }: Pick<RowReader, 'model' | 'displayName'>,
  row: Pick<TreeRow, 'item' | 'holderId' | 'place'>,
): string => {
  if (!isFieldRow(row)) return getObjectName(row.item, displayName);

  // A field without a known place is treated as the first one. If getFieldName gives an empty
  // text, the name comes from the field that this one shows.
  const { item: field, place = 0 } = row;
  return getFieldName({ field: field as Field, place, displayName }) || getNameOfShownField(model, field, displayName);
};

/**
 * The selection of a referenceRoot row ends in one id more than the path of its field, so the last
 * is cut off: [a, b, c] becomes [a, b]. Without a selection the path is empty.
 */
const getFieldPath = ({ selection, category }: TreeRow): IdPath => {
  const path = selection?.path ?? [];

  return category === 'referenceRoot' ? path.slice(0, -1) : path;
};

/**
 * The type is that of the field which findTypedField gives for the row, and this need not be the
 * row's own item.
 */
export const getRowType = ({ target, model, enableAbbreviationMode }: RowReader, row: TreeRow): string =>
  isFieldRow(row)
    ? getTypeAbbreviation(
        { target, enableAbbreviationMode, model },
        findTypedField(model, { field: row.item as Field, path: getFieldPath(row) }),
      )
    : '';

/** The type as the properties pane names it: "string" where the tree has "str". */
export const getRowTypeName = ({ target, model }: RowReader, row: TreeRow): string =>
  isFieldRow(row)
    ? getTypeName(target, typeOf(findTypedField(model, { field: row.item as Field, path: getFieldPath(row) }).field))
    : '';

const getKeys = ({ target, model }: RowReader, row: TreeRow): string => {
  // Only holders among the collections have keys, so a field held by anything else gets no marks.
  const entity = indexById<Entity>(model.collections).get(row.holderId ?? '');
  if (!entity) return '';

  const path = getFieldPath(row);
  // The path starts with the id of the outermost object, and the relationships are looked up by
  // that.
  const relationships = relationshipsOf(model, path[0] ?? '');
  return getFieldKey(target, { field: row.item as Field, entity, relationships, path });
};

const hasError = ({ target, model }: RowReader, { category, item }: TreeRow): boolean => {
  // A relationship without a key fault goes on to the checks below, like any other row.
  if (category === 'relationship' && findKeyFault({ target, model }, item as RelationshipRecord)) return true;
  if (findLostColumn(item) !== undefined || getLostNames(item).length > 0) return true;

  // Both sources map a name to one error or to a list of them. Lists are looked into, because an
  // empty one is truthy: { a: [] } is no error, { a: [undefined, 'x'] } is one. A source that is
  // missing is passed over.
  return [item.error, item.quorvelanMeta?.validationErrors].some(
    (errors) =>
      isRecord(errors) &&
      Object.values(errors).some((error) => (Array.isArray(error) ? error.some(Boolean) : Boolean(error))),
  );
};
