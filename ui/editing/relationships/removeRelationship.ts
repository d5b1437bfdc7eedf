import type { Id } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { removeObjects } from '../items/removeObjects.ts';
import { withRelationships } from '../../../modelling/relationships/fieldLinks.ts';

export const removeRelationship = ({ relationshipId }: { readonly relationshipId: Id }): Thunk =>
  removeObjects([relationshipId]);

/**
 * Takes entities that move to another container out of the relationships that join them as a whole. Those between two
 * of them move along.
 */
export const unsetCollectionFromRelationships = ({ entityIds }: { readonly entityIds: readonly Id[] }): Thunk =>
  function unsetCollectionFromRelationshipsAction(dispatch, getState) {
    const { mainModel: model } = getState();
    if (!model.relationships) return;

    const moving = new Set(entityIds);
    const relationships = mapList(model.relationships, (relationship) => {
      const { level, parentCollection = '', childCollection = '' } = relationship;
      const [losesParent, losesChild] = [moving.has(parentCollection), moving.has(childCollection)];
      if (level !== 'entity' || losesParent === losesChild) return relationship;

      return { ...relationship, ...(losesParent ? { parentCollection: '' } : { childCollection: '' }) };
    });
    dispatch(modelReplaced({ model: withRelationships(model, relationships) }));
  };
