import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import type { NewConnection } from '../../diagrams/canvas/actions.ts';
import type { Thunk } from '../../store/store.ts';
import { pasteFields } from '../fields/pasteFields.ts';
import { addRelationshipViaDragAndDrop } from './addRelationship.ts';

/**
 * Makes the relationship that was drawn from a field: to another field, or to an entity, which then gets a field of the
 * same name if it has none. The field that it was drawn from is the parent, or the child with Ctrl.
 */
export const connectFields = ({ fromPath, toPath, insertIndex, isAlternative }: NewConnection): Thunk =>
  function connectFieldsAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const drawn = getItemByPath(model, fromPath) as Field | undefined;
    if (!drawn) return;

    const isField = toPath.length > 1 && insertIndex === undefined;
    let endPath = isField ? toPath : findNamesake(model, toPath, drawn);
    if (!endPath) {
      const fields = [{ value: drawn, originalPath: fromPath }];
      dispatch(pasteFields({ path: toPath, position: insertIndex, fields, relationships: [] }));
      endPath = getState().selection.selectedObject.path;
    }
    const [parentField, childField] = isAlternative ? [endPath, fromPath] : [fromPath, endPath];
    dispatch(addRelationshipViaDragAndDrop({ relationship: { parentField: [parentField], childField: [childField] } }));
  };

const findNamesake = (model: Model, parentPath: IdPath, { name }: Field): IdPath | undefined => {
  const namesake = getItemByPath(model, parentPath)?.properties?.find((field) => field.name === name);
  return namesake && [...parentPath, namesake.id];
};
