import type { Field } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { setOrFilterProperty } from '../../../modelling/items/setOrFilterProperty.ts';
import type { Thunk } from '../../store/store.ts';
import { createRelationship } from '../relationships/addRelationship.ts';
import { completeTypes, replaceCompositeParentField } from '../relationships/ends.ts';
import { setTypeOfRelationship } from '../relationships/relationshipType.ts';
import { removeRelationship } from '../relationships/removeRelationship.ts';
import { hasCompositeRelationshipConstraint } from '../relationships/warnings.ts';
import { editFields } from './editFields.ts';
import { changeField, findChild } from '../../../modelling/edits/fieldTree.ts';

// A field that refers to another one has a relationship. While a person has chosen only the entity, there is none yet.

interface ForeignChange<Value> {
  readonly path: IdPath;
  readonly value: Value;
}

/** Chooses the entity that a field refers to. With another one, the old relationship has no meaning. */
export const changeForeignEntityOfField = ({ path, value }: ForeignChange<Id>): Thunk =>
  editForeignKey(path, (field, ownPath) => (dispatch) => {
    if (field.foreignCollection === value) return;
    if (field.parentRelationship) dispatch(removeRelationship({ relationshipId: field.parentRelationship }));
    dispatch(setProperty(ownPath, 'foreignCollection', value));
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

/** Lets a field refer to no field any more. The entity stays chosen, so that another of its fields can follow. */
export const removeForeignOfField = ({ path }: { readonly path: IdPath }): Thunk =>
  editForeignKey(path, ({ parentRelationship, foreignCollection }, ownPath) => (dispatch) => {
    if (parentRelationship) dispatch(removeRelationship({ relationshipId: parentRelationship }));
    dispatch(setProperty(ownPath, 'foreignField', undefined));
    dispatch(setProperty(ownPath, 'foreignCollection', foreignCollection));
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
