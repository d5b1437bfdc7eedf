/*
 * Changes the type of one relationship after two checks against the current model. First the
 * fields of both ends must allow the type, then the parent fields must have a key if the type
 * needs one. The record is edited only when both pass, so a refused type leaves the old one in
 * place and shows a message instead.
 */
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { getFieldPaths, relationshipTypes } from '../../../model/relationship.ts';
import {
  checkFieldsAllowRelationshipType,
  findFieldWithoutKey,
  getJoinedFields,
} from '../../../modelling/relationships/rules.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { editRelationship } from './editRelationship.ts';
import {
  showCompositeRelationshipAttributeConstraintMessage,
  showWarningOfUnsupportedRelationshipType,
} from './warnings.ts';

/** Makes a relationship another type, unless the types of its fields, or a missing key, forbid that one. */
export const setTypeOfRelationship = ({
  relationshipId,
  value,
}: {
  readonly relationshipId: Id;
  readonly value: string;
}): Thunk =>
  function setTypeOfRelationshipAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const target = getTarget(getState());
    const relationship = indexById(model.relationships).get(relationshipId);
    const parentPaths = getFieldPaths(relationship?.parentField);
    // The types of the fields matter at both ends, while the search for a missing key below looks
    // at the parent fields alone.
    const fields = getJoinedFields(model, [...parentPaths, ...getFieldPaths(relationship?.childField)]);
    if (!checkFieldsAllowRelationshipType({ target, fields, relationshipType: value })) {
      dispatch(showWarningOfUnsupportedRelationshipType(value));
      return;
    }

    // A foreign master is the one type that may refer to parent fields without a key.
    const needsKey = value !== relationshipTypes.foreignMaster;
    const withoutKey = needsKey ? findFieldWithoutKey({ target, model, paths: parentPaths }) : undefined;
    dispatch(
      withoutKey
        ? showCompositeRelationshipAttributeConstraintMessage(withoutKey)
        : editRelationship(relationshipId, (each) => ({ ...each, relationshipType: value })),
    );
  };
