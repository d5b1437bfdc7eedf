import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { move } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { omit } from '../../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { orderLikeKey } from '../../../modelling/keys/uniqueKeys.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { getPathOfRootReference } from '../../../modelling/structure.ts';
import { hasRelationshipLevels } from '../../../modelling/relationships/rules.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { editFields } from '../fields/editFields.ts';
import { takeKeyTypes } from './drawnKey.ts';
import { editRelationship } from './editRelationship.ts';

// The child field at a place belongs to the parent field at the same place.

interface EntityChange {
  readonly relationshipId: Id;
  /** The id of the entity. Empty for none. */
  readonly value: Id;
}

/** Begins a relationship at another entity. The fields of the old one are no part of it any more. */
export const setParentEntityOfRelationship = ({ relationshipId, value }: EntityChange): Thunk =>
  editRelationship(relationshipId, (relationship) =>
    relationship.parentCollection === value
      ? relationship
      : { ...relationship, parentCollection: value, parentField: [] },
  );

export const setChildEntityOfRelationship = ({ relationshipId, value }: EntityChange): Thunk =>
  editRelationship(relationshipId, (relationship) =>
    relationship.childCollection === value ? relationship : { ...relationship, childCollection: value, childField: [] },
  );

interface FieldsChange {
  readonly relationshipId: Id;
  readonly paths: readonly IdPath[];
}

export const addCompositeParentFields = (change: FieldsChange): Thunk => addFields('parentField', change);
export const addCompositeChildFields = (change: FieldsChange): Thunk => addFields('childField', change);

interface FieldRemoval {
  readonly relationshipId: Id;
  readonly index: number;
}

/** Removes a parent field together with the child field that refers to it, so that the other pairs stay as they are. */
export const removeCompositeParentField = ({ relationshipId, index }: FieldRemoval): Thunk =>
  editRelationship(relationshipId, (relationship) => ({
    ...relationship,
    parentField: getFieldPaths(relationship.parentField).toSpliced(index, 1),
    childField: getFieldPaths(relationship.childField).toSpliced(index, 1),
  }));

/** Removes a child field. Those behind it move up, each to the next parent field. */
export const removeCompositeChildField = ({ relationshipId, index }: FieldRemoval): Thunk =>
  editRelationship(relationshipId, (relationship) => ({
    ...relationship,
    childField: getFieldPaths(relationship.childField).toSpliced(index, 1),
  }));

/** Lets a child field refer to another parent field. All others keep theirs. */
export const replaceCompositeParentField = ({
  path,
  value,
}: {
  /** The path of the child field. */
  readonly path: IdPath;
  /** The path of the new parent field. */
  readonly value: IdPath;
}): Thunk =>
  function replaceCompositeParentFieldAction(dispatch, getState) {
    const { mainModel } = getState();
    const [childPath = path] = getEndPaths(mainModel, [path]);
    const child = getItemByPath(mainModel, childPath);

    dispatch(
      editRelationship(child?.parentRelationship ?? '', (relationship, model) => {
        const index = getFieldPaths(relationship.childField).findIndex((each) => isSamePath(each, childPath));
        const parentField = getFieldPaths(relationship.parentField).toSpliced(index, 1, ...getEndPaths(model, [value]));
        return index < 0 ? relationship : { ...relationship, parentField };
      }),
    );
    dispatch(completeTypes(child?.parentRelationship ?? ''));
  };

/** A field's place in the list of its end. */
export const moveCompositeField = ({
  relationshipId,
  end,
  index,
  direction,
}: FieldRemoval & { readonly end: 'parentField' | 'childField'; readonly direction: 'up' | 'down' }): Thunk =>
  editRelationship(relationshipId, (relationship) => {
    const paths = getFieldPaths(relationship[end]);
    const moved = paths[index];
    const other = paths[direction === 'up' ? index - 1 : index + 1];
    if (!moved || !other) return relationship;

    return { ...relationship, [end]: paths.map((path) => (path === moved ? other : path === other ? moved : path)) };
  });

const addFields = (end: 'parentField' | 'childField', { relationshipId, paths }: FieldsChange): Thunk =>
  function addFieldsAction(dispatch, getState) {
    const hasLevels = hasRelationshipLevels(getTarget(getState()));
    dispatch(
      editRelationship(relationshipId, (relationship, model) => {
        const present = getFieldPaths(relationship[end]);
        const added = getEndPaths(model, paths).filter((path) => !present.some((each) => isSamePath(each, path)));
        if (added.length === 0) return relationship;

        const otherEnd = end === 'parentField' ? 'childField' : 'parentField';
        const joined = added.reduce((ends, path) => joinNamesake(model, ends, path), {
          own: present,
          others: getFieldPaths(relationship[otherEnd]),
        });
        // Imported diagrams join whole entities, until somebody says which fields are meant.
        const joining = hasLevels ? relationship : omit(relationship, ['level']);
        return sortLikeKey(model, { ...joining, [end]: joined.own, [otherEnd]: joined.others });
      }),
    );
    dispatch(completeTypes(relationshipId));
  };

/** Joining columns by hand gives them the types that a drawn line would. */
export const completeTypes = (relationshipId: Id): Thunk =>
  function completeTypesAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const relationship = indexById(model.relationships).get(relationshipId);
    const typed = relationship && takeKeyTypes({ target: getTarget(getState()), model }, relationship);
    if (typed && typed !== model)
      dispatch(
        editFields(
          getFieldPaths(relationship.childField).map((path) => path.slice(0, -1)),
          () => typed,
        ),
      );
  };

/** The pairs in the order of the parent's key, once they are complete. */
const sortLikeKey = (model: Model, relationship: RelationshipRecord): RelationshipRecord => {
  const [parents = [], children = []] = [relationship.parentField, relationship.childField].map(getFieldPaths);
  const table = getItemByPath(model, parents[0]?.slice(0, -1) ?? []);
  if (!table || parents.length !== children.length) return relationship;

  const places = orderLikeKey(
    table,
    parents.map((path) => path.at(-1) ?? ''),
  );
  const sort = (paths: readonly IdPath[]): readonly IdPath[] => places.map((place) => paths[place] ?? []);
  return { ...relationship, parentField: sort(parents), childField: sort(children) };
};

interface JoinedEnds {
  readonly own: readonly IdPath[];
  readonly others: readonly IdPath[];
}

/**
 * Adds a field to its end, beside the field of the same name at the other one. What only stood there for want of it goes
 * on to its own namesake. Otherwise a key of several columns would cross them, and refuse rows that are right.
 */
const joinNamesake = (model: Model, { own, others }: JoinedEnds, path: IdPath): JoinedEnds => {
  const getKey = (each: IdPath): string => getNameInDatabase(getItemByPath(model, each) ?? {}).toLowerCase();
  const name = getKey(path);
  const place = others.findIndex((other) => getKey(other) === name);
  const standIn = own[place];
  if (standIn && getKey(standIn) !== name) return joinNamesake(model, { own: own.with(place, path), others }, standIn);
  return { own: [...own, path], others: place > own.length ? move(others, place, own.length) : others };
};

/** Relationships end at fields of entities: inside of a shared definition, at the reference that leads there. */
export const getEndPaths = (model: Model, paths: readonly IdPath[]): readonly IdPath[] =>
  paths.map((path) => getReferenceRootPath(model, getPathOfRootReference(model, path) ?? path));
