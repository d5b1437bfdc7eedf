import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { convertReferenceToAttribute } from '../../../modelling/convert/references.ts';
import { createNamer } from '../../../modelling/names/freeNames.ts';
import { getItemByPath, isReference, isThere } from '../../../modelling/navigation.ts';
import { isDualityView, isJoinSubquery } from '../../../modelling/views/joins.ts';
import { showField } from '../../../modelling/views/shownFields.ts';
import type { Thunk } from '../../store/store.ts';
import { editFields, type FieldEditing } from './editFields.ts';
import {
  findPlace,
  getChildren,
  insertFields,
  type FieldPlace,
  type Placing,
} from '../../../modelling/edits/fieldTree.ts';
import { selectFields } from './selectFields.ts';

interface ShownFields {
  /** The view, or a field in it. */
  readonly path: IdPath;
  readonly placing: Placing;
  /** Where the fields of entities stand that the view is to show. */
  readonly fields: readonly IdPath[];
}

/** Lets a view show fields of entities. They stay the entity's: what is changed there shows in the view. */
export const addReferencedFieldsToView = ({ path, placing, fields }: ShownFields): Thunk =>
  function addReferencedFieldsToViewAction(dispatch, getState) {
    const { mainModel } = getState();
    const place = findPlaceInView(mainModel, path, placing);
    const siblings = getChildren(mainModel, place.parentPath);
    const getNames = createNamer('name', siblings);
    const isAtDualityRoot = isDualityView(getItemByPath(mainModel, place.parentPath));
    const shown = fields.flatMap((refIdPath) => {
      const source = getItemByPath(mainModel, refIdPath) as Field | undefined;
      if (!source) return [];
      const { name = '', ...named } = getNames(source);
      const field = showField(mainModel, named, { refIdPath, name });
      return isAtDualityRoot ? { ...field, referencedColumnName: source.name } : field;
    });
    if (shown.length === 0) return;

    dispatch(editFields([place.parentPath], ({ model }) => insertFields(model, place, shown)));
    dispatch(selectFields(shown.map(({ id }) => [...place.parentPath, id])));
  };

export const isInView = ({ views }: Model, [id = '']: IdPath): boolean => indexById(views).has(id);

interface BroughtField {
  readonly value: Field;
  readonly originalPath: IdPath;
  readonly parentPath: IdPath;
}

/** An entity's field that comes into a view is shown there, and what a view shows becomes a field in an entity. */
export const fitIntoView = (
  { target, model }: Pick<FieldEditing, 'target' | 'model'>,
  { value, originalPath, parentPath }: BroughtField,
): Field => {
  const isShown = value.refType === 'collectionReference';
  if (!isInView(model, parentPath)) return isShown ? convertReferenceToAttribute(target, value, model) : value;
  // A field that was cut isn't in its entity any more, so no view can show it.
  const isOfEntity =
    originalPath.length > 1 && indexById(model.collections).has(originalPath[0] ?? '') && isThere(model, originalPath);
  return isShown || !isOfEntity ? value : showField(model, value, { refIdPath: originalPath, name: value.name ?? '' });
};

/** What stands below a field that the view shows belongs to the entity: the new ones go beside that field. */
export const findPlaceInView = (model: Model, path: IdPath, placing: Placing): FieldPlace => {
  const shownAt = path.findIndex((_id, index) => isReference(getItemByPath(model, path.slice(0, index + 1))));
  if (shownAt >= 0) return findPlace(model, path.slice(0, shownAt + 1), placing === 'add' ? 'append' : placing);

  // A join that gives a list has one item, and that holds its fields.
  const place = findPlace(model, path, placing);
  const item = getChildren(model, place.parentPath).find(({ arrayItem }) => arrayItem);
  const isJoin = item && (item.isLookupRef || isJoinSubquery(getItemByPath(model, place.parentPath)));
  return isJoin ? { parentPath: [...place.parentPath, item.id] } : place;
};
