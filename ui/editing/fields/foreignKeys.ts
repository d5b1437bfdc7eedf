import type { Field } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { getFieldPaths } from '../../../model/relationship.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { setOrFilterProperty } from '../../../modelling/items/setOrFilterProperty.ts';
import type { Thunk } from '../../store/store.ts';
import { findPrimaryKey } from '../../../modelling/keys/uniqueKeys.ts';
import { createRelationship } from '../relationships/addRelationship.ts';
import { editRelationship } from '../relationships/editRelationship.ts';
import { completeTypes, replaceCompositeParentField, setParentEntityOfRelationship } from '../relationships/ends.ts';
import { setTypeOfRelationship } from '../relationships/relationshipType.ts';
import { removeRelationship } from '../relationships/removeRelationship.ts';
import { hasCompositeRelationshipConstraint } from '../relationships/warnings.ts';
import { editFields } from './editFields.ts';
import { changeField, findChild } from '../../../modelling/edits/fieldTree.ts';

// A field that refers to another one has a relationship. While a person has chosen only the entity, that is unfinished.

interface ForeignChange<Value> {
  readonly path: IdPath;
  readonly value: Value;
}

/**
 * Chooses the entity that a field refers to. If one column identifies its rows, that is the one which is meant. Otherwise
 * the relationship is there all the same, unfinished: so it is seen that something is still to be chosen.
 */
export const changeForeignEntityOfField = ({ path, value }: ForeignChange<Id>): Thunk =>
  editForeignKey(path, ({ foreignCollection, parentRelationship }, ownPath) => (dispatch, getState) => {
    if (foreignCollection === value) return;
    if (!value) {
      if (parentRelationship) dispatch(removeRelationship({ relationshipId: parentRelationship }));
      dispatch(setProperty(ownPath, 'foreignCollection', value));
      return;
    }
    const [key, ...others] = findPrimaryKey(indexById(getState().mainModel.collections).get(value) ?? { id: value });
    const relationshipId =
      parentRelationship ??
      dispatch(createRelationship({ relationship: { parentCollection: value, childField: [ownPath] } }));
    dispatch(setParentEntityOfRelationship({ relationshipId, value }));
    const { childField } = indexById(getState().mainModel.relationships).get(relationshipId) ?? {};
    if (key && others.length === 0 && getFieldPaths(childField).length === 1)
      dispatch(changeForeignOfField({ path: ownPath, value: [value, key.id] }));
  });

/** Chooses the field that a field refers to. This makes the relationship, or leads the one that is there to it. */
export const changeForeignOfField = ({ path, value }: ForeignChange<IdPath>): Thunk =>
  editForeignKey(path, ({ parentRelationship, relationshipType }, ownPath) => (dispatch) => {
    if (dispatch(hasCompositeRelationshipConstraint({ paths: [value], relationshipType }))) return;
    if (parentRelationship) {
      dispatch(replaceCompositeParentField({ path: ownPath, value }));
      return;
    }
    const relationship = { parentField: [value], childField: [ownPath], ...(relationshipType && { relationshipType }) };
    dispatch(completeTypes(dispatch(createRelationship({ relationship }))));
  });

/**
 * Lets a field refer to no field any more. The entity stays chosen, so that another of its fields can follow; of a key
 * with other columns, nothing is left.
 */
export const removeForeignOfField = ({ path }: { readonly path: IdPath }): Thunk =>
  editForeignKey(path, ({ parentRelationship = '' }, ownPath) => (dispatch, getState) => {
    const relationship = indexById(getState().mainModel.relationships).get(parentRelationship);
    if (getFieldPaths(relationship?.childField).length > 1)
      dispatch(removeRelationship({ relationshipId: parentRelationship }));
    else if (relationship) dispatch(editRelationship(parentRelationship, (each) => ({ ...each, parentField: [] })));
    else dispatch(setProperty(ownPath, 'foreignField', undefined));
  });

/** Sets the type of a field's relationship, which needs its parent field to be a key in some targets. */
export const setTypeOfRelationshipForField = ({ path, value }: ForeignChange<string>): Thunk =>
  editForeignKey(path, ({ parentRelationship, foreignField }, ownPath) => (dispatch) => {
    if (parentRelationship) {
      dispatch(setTypeOfRelationship({ relationshipId: parentRelationship, value }));
      return;
    }
    const paths = foreignField?.length ? [foreignField] : [];
    if (!dispatch(hasCompositeRelationshipConstraint({ paths, relationshipType: value })))
      dispatch(setProperty(ownPath, 'relationshipType', value));
  });

const editForeignKey = (path: IdPath, edit: (field: Field, ownPath: IdPath) => Thunk): Thunk =>
  function editForeignKeyAction(dispatch, getState) {
    const { mainModel } = getState();
    const ownPath = getReferenceRootPath(mainModel, path);
    const field = findChild(mainModel, ownPath);
    if (field) dispatch(edit(field, ownPath));
  };

const setProperty = (path: IdPath, fieldKeyword: keyof Field & string, value: unknown): Thunk =>
  editFields([path.slice(0, -1)], ({ model }) =>
    // A field may be the child of several relationships: as long as one is left, that one says what it refers to.
    changeField(model, path, (item) =>
      item.parentRelationship ? item : setOrFilterProperty({ item, fieldKeyword, value }),
    ),
  );
