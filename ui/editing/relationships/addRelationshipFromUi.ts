/*
 * Turns the current selection into a new relationship. One or two selected entities become its
 * ends, and every other selection gives a relationship without ends.
 */
import { indexById } from '../../../model/indexById.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { Thunk } from '../../store/store.ts';
import { getSelectedItems } from '../selection/selectObjects.ts';
import { addRelationship } from './addRelationship.ts';
import { connectFields } from './connectFields.ts';
import { isDrawnFromParent } from './drawnEnds.ts';

/** What a person means by "new relationship": one between the two selected entities, or one of the selected entity. */
export const addRelationshipFromUi: Thunk = function addRelationshipFromUiAction(dispatch, getState) {
  const selected = getSelectedItems(getState().selection);
  // Nested entities and subtypes are entities, too.
  const entities = indexById(getState().mainModel.collections);
  // A path of one known id counts as an entity. A field such as `['orders', 'orderId']` becomes
  // undefined, as does an id that is not among the entities.
  const [from, to, ...others] = selected.map(({ path: [id = '', ...field] }) =>
    field.length === 0 && entities.has(id) ? id : undefined,
  );
  const { isGraph } = getShownDiagram(getState());
  const isFromParent = isDrawnFromParent(getState(), false);
  // The length tells a second item that is no entity from no second item at all.
  if (!from || others.length > 0 || (selected.length === 2 && !to)) dispatch(addRelationship());
  else if (to && !isGraph) dispatch(connectFields({ fromPath: [from], toPath: [to], isAlternative: false }));
  else {
    // With one entity, `to` is undefined, and the next line leaves that end out.
    const [parentCollection, childCollection] = isFromParent ? [from, to] : [to, from];
    const relationship = { ...(parentCollection && { parentCollection }), ...(childCollection && { childCollection }) };
    dispatch(addRelationship({ relationship, isGraphEdge: isGraph }));
  }
};
