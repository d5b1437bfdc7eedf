import { checkStrictlyFeatureByPath } from '../../../config/features/features.ts';
import { getWrittenDialect } from '../../../config/writtenDialect.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { getNewGuid, type IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import { hasUntouchedType, takeType } from '../../../modelling/columnTypes/takeType.ts';
import { isCalledLikeMany, refersByName } from '../../../modelling/discovery/refersByName.ts';
import { resolveReference } from '../../../modelling/convert/references.ts';
import { changeField, getParent, getParentPath, insertFields } from '../../../modelling/edits/fieldTree.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { isAllowedByParent, parentOf } from '../../../modelling/fieldTypes/nesting.ts';
import { getNewField } from '../../../modelling/items/fieldsInPlace.ts';
import { findPrimaryKey, listUniqueKeys } from '../../../modelling/keys/uniqueKeys.ts';
import { getObjectName, type NameKind } from '../../../modelling/labels/objectName.ts';
import { createNamer } from '../../../modelling/names/freeNames.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { hasTypeToJoin } from '../../../modelling/relationships/joinableTypes.ts';
import { findKeyFault } from '../../../modelling/relationships/keyFault.ts';
import { createField } from '../fields/createField.ts';
import type { FieldEditing } from '../fields/editFields.ts';

/** Where a line begins or ends: at a field, or at a table, which may lack the field that is meant. */
export interface DrawnEnd {
  readonly path: IdPath;
  readonly isField: boolean;
  /** Where a new field goes. Last when left out. */
  readonly index?: number | undefined;
}

export interface DrawnLine {
  readonly parent: DrawnEnd;
  readonly child: DrawnEnd;
}

/** The ends of a relationship, and the model with the fields that it needs. */
export interface DrawnKey {
  readonly model: Model;
  readonly parentField: readonly IdPath[];
  readonly childField: readonly IdPath[];
}

/**
 * Finds the key that a line means. It has all columns of the parent's key. Those of the child are the ones that were
 * made for it, or new ones.
 */
export const completeKey = (editing: FieldEditing, line: DrawnLine): DrawnKey => {
  const [parent, child] = [line.parent, line.child].map((end) => findTable(editing.model, end)) as [Table, Table];
  const found = findParentColumns(editing, { parent, child });
  // Whoever draws from a foreign key to a table without any field for it wants it to have one.
  const made = found.length === 0 && child.drawn ? [createColumn(editing, parent, child.drawn, child.drawn)] : [];
  const columns = [...found, ...made];
  const partners = findPartners(editing, { parent, child, columns });

  const childField: IdPath[] = [];
  const added: Field[] = [];
  let model = insertFields(editing.model, { parentPath: parent.path, index: parent.index }, made);
  for (const [place, column] of columns.entries()) {
    const partner = partners[place];
    const like = resolveReference(editing, column);
    if (!partner) added.push(createColumn(editing, child, like, nameColumn(editing, { parent, child, column, added })));
    else if (isUntouched(editing, child, partner) && isTypeFor(editing, child.item, like))
      model = changeField(model, [...child.path, partner.id], (field) => takeType(editing.target, field, like));
    childField.push([...child.path, partner?.id ?? added.at(-1)?.id ?? '']);
  }
  model = insertFields(model, { parentPath: child.path, index: child.index }, added);
  return { model, parentField: columns.map(({ id }) => [...parent.path, id]), childField };
};

interface Table {
  /** The beginning of the paths of its columns. */
  readonly path: IdPath;
  readonly item: TreeItem;
  /** The columns are called after it in other tables. */
  readonly owner: TreeItem;
  readonly drawn: Field | undefined;
  readonly index: number | undefined;
}

const findTable = (model: Model, { path: endPath, isField, index }: DrawnEnd): Table => {
  const path = isField ? endPath.slice(0, -1) : getParentPath(model, endPath);
  const item = getItemByPath(model, path) ?? { id: '' };
  return {
    path,
    item,
    owner: getItemByPath(model, getReferenceRootPath(model, path)) ?? item,
    drawn: isField ? indexById(item.properties).get(endPath.at(-1) ?? '') : undefined,
    index,
  };
};

interface Tables {
  readonly parent: Table;
  readonly child: Table;
}

const findParentColumns = ({ target }: FieldEditing, { parent, child }: Tables): readonly Field[] => {
  const isWhole = Boolean(checkStrictlyFeatureByPath(target, 'relationships.compositeRelationships'));
  const { item, drawn } = parent;
  if (drawn) {
    const keys = isWhole ? listUniqueKeys(item).filter(({ kind }) => kind !== 'index') : [];
    const own = keys.filter(({ columns }) => columns.includes(drawn)).map(({ columns }) => columns);
    return own.find(({ length }) => length === 1) ?? own[0] ?? [drawn];
  }
  const primary = findPrimaryKey(item);
  if (isWhole && primary.length > 0) return primary;

  // Where no column is marked as the key, it is the one that the foreign key is called after, or the “id”.
  const columns = primary.length > 0 ? primary : (item.properties ?? []);
  const isNamesake = (column: Field): boolean =>
    nameForeignKey({ parent, child }, column).includes(child.drawn?.name ?? '');
  const meant = columns.find(isNamesake) ?? columns.find(({ name = '' }) => plainId.test(name)) ?? primary[0];
  return meant ? [meant] : [];
};

/** The child's columns for those of a key, each at the same place. Nothing where it has none. */
const findPartners = (
  editing: FieldEditing,
  { parent, child, columns }: Tables & { readonly columns: readonly Field[] },
): readonly (Field | undefined)[] => {
  const { properties = [] } = child.item;
  const keys = listUniqueKeys(child.item);
  const primary = findPrimaryKey(child.item);
  const taken = new Set(child.drawn ? [child.drawn] : []);
  // With its own key, a table would have at most one row for each of the parent's.
  const isOnlyKey = (field: Field): boolean =>
    keys.some(({ columns: own }) => own.includes(field) && own.every((part) => part === field || taken.has(part)));
  const isWhole = columns.length === 1;
  const isInParent = parent.item === child.item;
  // A table that has all columns of another's key has them for that, even if they are its own key.
  const hasAll =
    !isWhole &&
    !isInParent &&
    columns.every((column) => !isCalledLikeMany(column) && properties.some(({ name }) => name === column.name));
  const find = (column: Field): Field | undefined => {
    const type = resolveReference(editing, column);
    // Only the last column of a key tells its rows apart. Others may have the tenant in common, who has a key, too.
    const isShared = column !== columns.at(-1);
    const meant = properties.filter(
      (field) =>
        !taken.has(field) &&
        (isShared || !field.parentRelationship) &&
        (hasAll || !isOnlyKey(field)) &&
        (isUntouched(editing, child, field) || hasTypeToJoin(editing.target, resolveReference(editing, field), type)),
    );

    // Tables whose rows belong to the same tenant have that in common, as a class has its building with its room. Where
    // no database checks what is drawn, a namesake does no harm.
    const isNamesake = ({ name }: Field): boolean => name === column.name && !plainId.test(name ?? '');
    const mayHaveItsName = (field: Field): boolean =>
      !getWrittenDialect(editing.target) || (!isWhole && (primary.includes(field) || !isCalledLikeMany(column)));
    const namesake = meant.find((field) => isNamesake(field) && mayHaveItsName(field));
    if (isInParent && isShared) return namesake;

    const { model } = editing;
    const referring = meant.filter(
      (field) =>
        nameForeignKey({ parent, child }, column).at(-1) === field.name ||
        refersByName({ model, parent: parent.owner, key: column, isWhole, column: field, isInParent }),
    );
    // Beside a `user_id`, the `comment_user_id` belongs to a comment's key.
    return referring.find((field) => isNamesake(field) === isWhole) ?? referring[0] ?? namesake;
  };

  const drawnPlace = child.drawn ? findPlaceOf(editing, { parent, child, columns, field: child.drawn }) : -1;
  return columns.map((column, place) => {
    const partner = place === drawnPlace ? child.drawn : find(column);
    if (partner) taken.add(partner);
    return partner;
  });
};

/** Which column of the parent's key a field means that was drawn to it, or to its whole table. */
const findPlaceOf = (
  editing: FieldEditing,
  { parent, child, columns, field }: Tables & { readonly columns: readonly Field[]; readonly field: Field },
): number => {
  const places = [
    columns.findIndex((column) => column === parent.drawn),
    columns.findIndex((column) => nameForeignKey({ parent, child }, column).includes(field.name ?? '')),
    // The last column of a key tells apart what the others have in common.
    columns.findLastIndex((column) =>
      hasTypeToJoin(editing.target, resolveReference(editing, field), resolveReference(editing, column)),
    ),
  ];
  return places.find((place) => place >= 0) ?? 0;
};

/**
 * The names under which a table refers to a column, the likelier ones first. The “id” of another table is its own, so
 * what refers to this one says whose it is: “company_id”.
 */
const nameForeignKey = ({ parent, child }: Tables, column: Field, kind?: NameKind): readonly string[] => {
  const name = getObjectName(column, kind);
  const plain = name.replace(/^_/, '');
  if (parent.item === child.item) return [`parent_${plain}`];
  const ofOwner = `${getObjectName(parent.owner, kind)}_${plain}`;
  return plainId.test(name) ? [ofOwner] : [name, ofOwner];
};

const plainId = /^_?id$/i;

type Named = Pick<Field, 'name' | 'code'>;

/** The first of these names that is free, or one made from the last. */
const nameColumn = (
  { target }: FieldEditing,
  { parent, child, column, added }: Tables & { readonly column: Field; readonly added: readonly Field[] },
): Named => {
  const siblings = [...(child.item.properties ?? []), ...added];
  const isUnclear = getWrittenDialect(target) && isCalledLikeMany(column);
  const names = nameForeignKey({ parent, child }, column).slice(isUnclear ? -1 : 0);
  const name = names.find((each) => !siblings.some((field) => field.name === each)) ?? names.at(-1) ?? '';
  const code = nameForeignKey({ parent, child }, column, 'technical').at(names.indexOf(name) - names.length);
  return createNamer('name', siblings)({ name, ...((column.code || parent.owner.code) && code && { code }) });
};

/** A new column has the type of the one that it belongs to, and nothing else of it: a default would invent a parent. */
const createColumn = (editing: FieldEditing, { path, item }: Table, like: Field, { name, code }: Named): Field => {
  const id = getNewGuid();
  const data = { name, ...(code && { code }) };
  const type = isTypeFor(editing, item, like) ? typeOf(like) : undefined;
  const created = createField({ ...editing, parentPath: path, id }, { kind: 'field', type, data });
  return type ? takeType(editing.target, created, like) : created;
};

/** A part of a JSON column can't have the type of a column. */
const isTypeFor = ({ target }: ModelOfTarget, item: TreeItem, like: Field): boolean =>
  isAllowedByParent(target, { ...parentOf(item), nestedType: typeOf(like) });

const isUntouched = ({ target }: ModelOfTarget, { item }: Pick<Table, 'item'>, field: Field): boolean =>
  hasUntouchedType(field, getNewField({ target, parentField: item }));

/** Gives columns that only lack the types of a key those types, where nobody has chosen others yet. */
export const takeKeyTypes = ({ target, model }: ModelOfTarget, relationship: RelationshipRecord): Model => {
  if (findKeyFault({ target, model }, relationship)?.kind !== 'types') return model;

  const columns = getFieldPaths(relationship.parentField).map(
    (path) => getItemByPath(model, path) as Field | undefined,
  );
  const typed = getFieldPaths(relationship.childField).reduce((changed, path, place) => {
    const [item, field, column] = [getParent(model, path), getItemByPath(model, path) as Field, columns[place]];
    return item && field && column && isUntouched({ target, model }, { item }, field)
      ? changeField(changed, path, (each) => takeType(target, each, resolveReference({ target, model }, column)))
      : changed;
  }, model);
  return findKeyFault({ target, model: typed }, relationship) ? model : typed;
};
