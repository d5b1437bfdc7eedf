/*
 * Deletes a relationship, or cuts one end off those whose entity moves to another container.
 * Deleting is left to removeObjects. Cutting goes through the list once, replaces the model in a
 * single step and then names the relationships concerned in a toast.
 */
import { shortenList } from '../../../common/shortenList.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { Id } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import { showToast } from '../../frame/toast/toast.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { removeObjects } from '../items/removeObjects.ts';
import { withRelationships } from '../../../modelling/relationships/fieldLinks.ts';

export const removeRelationship = ({ relationshipId }: { readonly relationshipId: Id }): Thunk =>
  removeObjects([relationshipId]);

/**
 * Takes entities that move to another container out of the relationships that join them as a whole. Those between two
 * of them move along.
 */
export const unsetEntityFromRelationships = ({ entityIds }: { readonly entityIds: readonly Id[] }): Thunk =>
  function unsetEntityFromRelationshipsAction(dispatch, getState) {
    const { mainModel: model } = getState();
    if (!model.relationships) return;

    const moving = new Set(entityIds);
    const cut: string[] = [];
    const relationships = mapList(model.relationships, (relationship) => {
      const { level, parentCollection = '', childCollection = '' } = relationship;
      const losesParent = moving.has(parentCollection);
      const losesChild = moving.has(childCollection);
      // Equal flags mean that neither end moves or both do. If only customers moves, a
      // relationship from customers to orders loses its parent; if orders moves too, it stays
      // whole.
      if (level !== 'entity' || losesParent === losesChild) return relationship;

      cut.push(relationship.name);
      // The lost end becomes an empty string, and the other end is kept.
      return { ...relationship, ...(losesParent ? { parentCollection: '' } : { childCollection: '' }) };
    });
    // If nothing was cut, the model isn't replaced and no toast appears.
    if (cut.length === 0) return;
    dispatch(modelReplaced({ model: withRelationships(model, relationships) }));
    const names = shortenList(cut, 3).join(', ');
    dispatch(showToast(getTargetText(getTarget(getState()), 'MODAL_WINDOW___RELATIONSHIPS_LOST_AN_END', { names })));
  };
