import { getText } from '../../../config/texts/getText.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getName } from '../../../modelling/items/idToNames.ts';
import { addCollectionChild as withChild } from '../../../modelling/structure.ts';
import { arrangeNested } from '../../editing/diagramViews/arrangeNested.ts';
import { fitContainers } from '../../editing/diagramViews/fitContainers.ts';
import { addCollection } from '../../editing/entities/addCollection.ts';
import { setSelectedObject } from '../../editing/selection/selectObjects.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { ShownMenu } from '../../frame/commands/commands.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { findTarget, getTarget } from '../../store/targets.ts';

/** A new entity below the selected one, or one that is there already. */
export const getChildEntityMenu = (state: WindowState): ShownMenu => {
  const { mainModel, selection } = state;
  const [parentId = ''] = selection.selectedObject.path;
  const wording = findTarget(state);
  const present = getNestableEntities(mainModel, parentId).map((entity) => ({
    id: entity.id,
    text: getName(entity),
    isEnabled: true,
    run: addCollectionChild({ parentId, childId: entity.id }),
  }));
  const added = { id: 'new', text: getText(wording, 'MAIN_MENU___ADD_CHILD_COLLECTION'), isEnabled: true };
  return [[{ ...added, run: addCollectionChild({ parentId }) }], present].filter(({ length }) => length > 0);
};

/** Nests an entity in another one: a new one, when none is named. */
export const addCollectionChild = ({ parentId, childId }: { readonly parentId: Id; readonly childId?: Id }): Thunk =>
  function addCollectionChildAction(dispatch, getState) {
    const { bucketId } = indexById(getState().mainModel.collections).get(parentId) ?? {};
    const { diagramId } = getShownDiagram(getState());
    const id = childId ?? dispatch(addCollection({ bucketId, diagramId }));
    const entities = getState().mainModel.collections ?? [];
    const collections = withChild({ target: getTarget(getState()), entities, parentId, childId: id });
    dispatch(modelPropertiesChanged({ collections }));
    dispatch(arrangeNested([id]));
    dispatch(fitContainers());
    dispatch(setSelectedObject({ category: 'collection', path: [id], focusNameField: childId === undefined }));
  };

/** Entities of the same container that aren't nested yet, so that none ever contains itself. */
export const getNestableEntities = ({ collections = [] }: Model, currentId: Id): readonly Entity[] => {
  const current = indexById(collections).get(currentId);
  if (!current) return [];

  const above = findAncestors(collections, current);
  return collections.filter(
    ({ id, parentCollection, bucketId }) =>
      !parentCollection && (bucketId ?? '') === (current.bucketId ?? '') && !above.has(id),
  );
};

/** The entity and all that it is nested in. A damaged file may nest entities in a circle. */
const findAncestors = (entities: readonly Entity[], entity: Entity): ReadonlySet<Id> => {
  const found = new Set([entity.id]);
  for (const id of found) {
    const { parentCollection, parentCollections = [] } = indexById(entities).get(id) ?? {};
    for (const parentId of [parentCollection, ...parentCollections]) if (parentId) found.add(parentId);
  }
  return found;
};
