/*
 * Builds the menu that gives the selected entity a child, and the thunk behind its entries. One
 * group creates a new entity, the other lists those that can be nested. Both run the same thunk,
 * with or without a child's id, which nests first and then selects the result.
 */
import { getTargetText } from '../../../config/texts/getText.ts';
import type { Id } from '../../../model/ids.ts';
import { getNestableEntities } from '../../../modelling/entities/nesting.ts';
import { getName } from '../../../modelling/items/idToNames.ts';
import { addChildEntity } from '../../editing/entities/changeNesting.ts';
import { setSelectedObject } from '../../editing/selection/selectObjects.ts';
import type { ShownMenu } from '../../frame/commands/commands.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { findTarget } from '../../store/targets.ts';

/** A new entity below the selected one, or one that is there already. */
export const getChildEntityMenu = (state: WindowState): ShownMenu => {
  const { mainModel, selection } = state;
  const [parentId = ''] = selection.selectedObject.path;
  const wording = findTarget(state);
  const present = getNestableEntities(mainModel, parentId).map((entity) => ({
    id: entity.id,
    text: getName(entity),
    isEnabled: true,
    run: addChildFromUi(parentId, entity.id),
  }));
  const added = { id: 'new', text: getTargetText(wording, 'CONTEXT_MENU___ADD_CHILD_COLLECTION'), isEnabled: true };
  // The first group always has its one entry, so only the second can drop out, when nothing can be
  // nested.
  return [[{ ...added, run: addChildFromUi(parentId) }], present].filter(({ length }) => length > 0);
};

/** Selects the child. A new one is ready to be named. */
export const addChildFromUi = (parentId: Id, childId?: Id): Thunk =>
  function addChildFromUiAction(dispatch) {
    // Gives the id of the child whether it is new or not, so the selection below needs no
    // distinction.
    const id = dispatch(addChildEntity({ parentId, ...(childId && { childId }) }));
    dispatch(setSelectedObject({ category: 'collection', path: [id], focusNameField: childId === undefined }));
  };
