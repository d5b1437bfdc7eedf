import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { omit } from '../../../model/objects.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { getChildren, getParentPath } from '../../../modelling/edits/fieldTree.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import type { NewConnection } from '../../../diagrams/actions.ts';
import type { Thunk } from '../../store/store.ts';
import { pasteFields } from '../fields/pasteFields.ts';
import { isDrawnFromParent } from './drawnEnds.ts';
import { addRelationship, addRelationshipViaDragAndDrop, refuseParents } from './addRelationship.ts';

/**
 * Makes the relationship that was drawn from a field: to another field, or to an entity, which then gets a field of the
 * same name if it has none. Which end is the parent is an option, and with Ctrl another one. Drawn from an entity as a
 * whole, it joins the entities, and a person chooses the fields afterwards.
 * @param root what holds the boxes, where they are definitions
 */
export const connectFields = ({ insertIndex, isAlternative, ...ends }: NewConnection, root: IdPath = []): Thunk =>
  function connectFieldsAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const fromPath = [...root, ...ends.fromPath];
    const toPath = [...root, ...ends.toPath];
    const drawn = getItemByPath(model, fromPath) as Field | undefined;
    if (!drawn) return;

    const isFromParent = isDrawnFromParent(getState(), isAlternative);
    const isField = ends.toPath.length > 1 && insertIndex === undefined;
    const boxes = isFromParent ? joinEntities(ends.fromPath, ends.toPath) : joinEntities(ends.toPath, ends.fromPath);
    if (ends.fromPath.length === 1) {
      dispatch(addRelationship({ relationship: boxes }));
      return;
    }

    let endPath = isField ? toPath : findNamesake(model, toPath, drawn);
    if (endPath && isSamePath(endPath, fromPath)) return;
    if (!endPath) {
      // Without the relationship, the copy of the field would be left over.
      const [entityId = ''] = isFromParent ? fromPath : toPath;
      if (dispatch(refuseParents({ paths: [fromPath], entityId }))) return;
      const fields = [{ value: isFromParent ? omit(drawn, ofParentOnly) : drawn, originalPath: fromPath }];
      dispatch(pasteFields({ path: toPath, position: insertIndex, fields, relationships: [] }));
      endPath = getState().selection.selectedObject.path;
    }
    const [parentField, childField] = isFromParent ? [fromPath, endPath] : [endPath, fromPath];
    dispatch(
      addRelationshipViaDragAndDrop({
        relationship: { ...boxes, parentField: [parentField], childField: [childField] },
      }),
    );
  };

/** A child field repeats values that it gets from its parent: it neither counts them up nor has each only once. */
const ofParentOnly = ['unique', 'uniqueKeyOptions', 'primaryKeyOptions', 'identity', 'autoincrement'];

const joinEntities = (
  [parentCollection = '']: IdPath,
  [childCollection = '']: IdPath,
): Partial<RelationshipRecord> => ({ parentCollection, childCollection });

const findNamesake = (model: Model, path: IdPath, { name }: Field): IdPath | undefined => {
  const namesake = getChildren(model, path).find((field) => field.name === name);
  return namesake && [...getParentPath(model, path), namesake.id];
};
