import type { Id } from '../../../model/ids.ts';
import { turnEntityIntoReference, type EntityReference } from '../../../modelling/edits/entityReferences.ts';
import { copyDefinitionIntoEntity } from '../../../modelling/edits/polyglotItems.ts';
import type { Thunk } from '../../store/store.ts';
import { editFields } from '../fields/editFields.ts';
import { tellLoss } from '../fields/tellLoss.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';

/** The entity has the fields of a definition from now on, in place of its own. */
export const replaceEntityByReference = (reference: EntityReference): Thunk =>
  function replaceEntityByReferenceAction(dispatch, getState) {
    const { mainModel: before } = getState();
    const path = [reference.entityId];
    dispatch(editFields([path], (editing) => turnEntityIntoReference(editing, reference)));
    dispatch(setSelectedObject({ category: 'collection', path }));
    dispatch(tellLoss(before, path));
  };

/** The reverse: the entity gets a copy of the definition's fields, and doesn't depend on the definition any more. */
export const replaceEntityByAttributes = (entityId: Id): Thunk =>
  function replaceEntityByAttributesAction(dispatch) {
    dispatch(editFields([[entityId]], ({ target, model }) => copyDefinitionIntoEntity(target, model, entityId)));
    dispatch(setSelectedObject({ category: 'collection', path: [entityId] }));
  };
