import type { TargetConfigs } from '../../../config/target.ts';
import type { Field } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { move } from '../../../model/lists.ts';
import { omit } from '../../../model/objects.ts';
import { preserveDocument } from '../../../modelling/convert/documentInArray.ts';
import {
  addFieldToMultiple as addType,
  changeFieldTypeAndDefaultValueInMultiple,
  convertMultipleToRegularField,
  removeFieldFromMultiple as removeType,
} from '../../../modelling/convert/multipleTypes.ts';
import { retypeField } from '../../../modelling/convert/retypeField.ts';
import { getDependencyContext } from '../../../modelling/dependencyContext.ts';
import {
  getChildValueTypes,
  isArray,
  isComplexType,
  isDocument,
  isMultipleStructureField,
  isTechnicalType,
  typeOf,
} from '../../../modelling/fieldTypes/fieldTypes.ts';
import { fitChildren } from '../../../modelling/fieldTypes/fitChildren.ts';
import { withParentType } from '../../../modelling/items/newFields.ts';
import { setOrFilterProperty } from '../../../modelling/items/setOrFilterProperty.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { getHeldType } from '../../../modelling/typeMapping/findType.ts';
import { isJoinSubquery } from '../../../modelling/views/joins.ts';
import type { Thunk } from '../../store/store.ts';
import { addFieldsBySnippet, addFirstChildren, createFirstItem } from './createField.ts';
import { editFields, type FieldEditing } from './editFields.ts';
import { findChild } from '../../../modelling/edits/fieldTree.ts';
import { arrangeParts } from '../../../modelling/edits/multipleParts.ts';
import { removeReferencePathFromDefinition } from '../../../modelling/edits/referenceUse.ts';
import { replaceField } from './replaceField.ts';
import { tellLoss } from './tellLoss.ts';

interface TypeChange {
  readonly path: IdPath;
  readonly value: string;
  /** Which of the types of a field of several. */
  readonly additionalId?: Id | undefined;
}

/** Gives a field another type. It keeps whatever both types have, its children too if the new type can hold them. */
export const changeTypeOfField = ({ path, value: type, additionalId: id }: TypeChange): Thunk =>
  editType(path, ({ target, model }, field, ownPath) => {
    if (id) {
      const changed = changeFieldTypeAndDefaultValueInMultiple({ target, field, id, type });
      return convertChildrenInMultiple(target, arrangeParts(target, changed), { before: field, id });
    }

    const context = getDependencyContext({ target, model, path: ownPath });
    const changed = retypeField({ target, field, type, context });
    return addFirstChildren({ target, model, parentPath: ownPath.slice(0, -1) }, changed);
  });

/** The same for one type of several. Its children stand in a part of their own, or in the field itself. */
const convertChildrenInMultiple = (
  target: TargetConfigs,
  changed: Field,
  { before, id }: { readonly before: Field; readonly id: Id },
): Field => {
  const asOne = (field: Field): Field =>
    convertMultipleToRegularField(
      field,
      field.multipleTypes?.find((alternative) => alternative.id === id),
    );
  const retyped = asOne(changed);
  const turned = preserveDocument(target, asOne(before), retyped);
  if (turned === retyped) return changed;

  const { properties = [] } = turned;
  const isOwn = (part: Field): boolean => isMultipleStructureField(part) && part.properties === retyped.properties;
  return changed.properties?.some(isOwn)
    ? { ...changed, properties: changed.properties.map((part) => (isOwn(part) ? { ...part, properties } : part)) }
    : { ...changed, properties };
};

/** Lets a field have one more type. Each type that has children has its own from then on. */
export const addFieldToMultiple = ({ path, value }: Omit<TypeChange, 'additionalId'>): Thunk =>
  editType(path, ({ target }, field) => arrangeParts(target, addType(target, field, value)));

export const removeFieldFromMultiple = ({
  path,
  additionalId,
}: {
  readonly path: IdPath;
  readonly additionalId: Id;
}): Thunk => editType(path, ({ target }, field) => arrangeParts(target, removeType(field, additionalId)));

/** The first of a field's types is the one that its default value must have. */
export const moveMultipleType = ({
  path,
  additionalId,
  distance,
}: {
  readonly path: IdPath;
  readonly additionalId: Id;
  readonly distance: -1 | 1;
}): Thunk =>
  editType(path, ({ target }, field) => {
    const { multipleTypes = [] } = field;
    const from = multipleTypes.findIndex(({ id }) => id === additionalId);
    return from >= 0 && multipleTypes[from + distance]
      ? arrangeParts(target, { ...field, multipleTypes: move(multipleTypes, from, from + distance) })
      : field;
  });

/** Gives a field another subtype, and the children that the target prescribes for that in place of its own. */
export const changeSubtypeWithSnippets = ({
  path,
  value,
  fieldKeyword = 'subType',
}: Omit<TypeChange, 'additionalId'> & { readonly fieldKeyword?: string }): Thunk =>
  editType(path, ({ target }, field) => {
    // The children of the last subtype may have made it a document.
    const { properties, childType: _childType, ...others } = field;
    const own: Field = { ...others, ...withParentType(target, typeOf(field)), [fieldKeyword]: value };
    return addFieldsBySnippet(target, properties ? { ...own, properties: [] } : own, value);
  });

/** Says what a field holds. Children that it can't hold any more go; those of a list are items, all others have names. */
export const changeSubtype = ({ path, value }: Omit<TypeChange, 'additionalId'>): Thunk =>
  editType(path, ({ target }, field) => {
    const changed = setOrFilterProperty({ item: field, fieldKeyword: 'subtype', value });
    if (isJoinSubquery(field) && !field.arrayItem) return withJoinedFields(target, changed);

    const before = getHeldType(target, field);
    const now = getHeldType(target, changed);
    if (isDocument(target, before) && isDocument(target, now)) return fitChildren(target, changed);

    const allowed = getChildValueTypes(target, typeOf(field), value);
    const fits = (child: Field): boolean =>
      before === now && (allowed.length === 0 || isTechnicalType(child.type) || allowed.includes(typeOf(child)));
    if (!isComplexType(target, now)) return before === now ? changed : omit(changed, ['properties']);

    const turned = preserveDocument(target, field, changed);
    if (turned !== changed) return fitChildren(target, turned);

    const properties = (field.properties ?? []).filter(fits);
    const needsItem = properties.length === 0 && isArray(target, now);
    return { ...changed, properties: needsItem ? [createFirstItem(target, changed)] : properties };
  });

/** A subquery shows the same columns whether it gives one row or a list. Those of a list stand in its item. */
const withJoinedFields = (target: TargetConfigs, subquery: Field): Field => {
  const { properties = [] } = subquery;
  const item = properties.find(({ arrayItem }) => arrayItem);
  if (subquery.subtype !== 'array') return item ? { ...subquery, properties: item.properties ?? [] } : subquery;

  return item
    ? subquery
    : { ...subquery, properties: [{ ...createFirstItem(target, subquery), arrayItem: true, properties }] };
};

const editType = (path: IdPath, change: (editing: FieldEditing, field: Field, path: IdPath) => Field): Thunk =>
  function changeTypeOfFieldAction(dispatch, getState) {
    const { mainModel: before } = getState();
    const ownPath = getReferenceRootPath(before, path);
    dispatch(
      editFields([ownPath.slice(0, -1)], (editing) => {
        const isDefined = isReference(findChild(editing.model, ownPath));
        const model = isDefined ? removeReferencePathFromDefinition(editing.model, ownPath) : editing.model;
        return replaceField({ ...editing, model }, ownPath, (field) => change(editing, field, ownPath));
      }),
    );
    dispatch(tellLoss(before, ownPath));
  };
