import { checkFeature } from '../../../config/features/features.ts';
import type { Id } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { fitContainers } from '../diagramViews/fitContainers.ts';
import { addToDiagramView } from '../diagramViews/members.ts';
import { moveInside } from '../diagramViews/moveInside.ts';
import { removeObjects } from '../items/removeObjects.ts';
import { checkNamesOf } from '../names/renameItem.ts';
import { unsetCollectionFromRelationships } from '../relationships/removeRelationship.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { placeInContainer, withContainer, withNested } from '../../../modelling/entities/membership.ts';

interface ContainerMove {
  /** Entities, views and annotations. */
  readonly ids: readonly Id[];
  /** Out of any container when left out. */
  readonly bucketId: Id | undefined;
  /** Their boxes were put where they are now. */
  readonly isPlaced?: boolean;
}

/** Moves objects into another container, with their boxes. */
export const changeContainer = ({ ids, bucketId, isPlaced = false }: ContainerMove): Thunk =>
  function changeContainerAction(dispatch, getState) {
    const moved = withNested(getState().mainModel, ids);
    dispatch(fitContainers());

    if (checkFeature(getTarget(getState()), 'relationships.connectOnEntityLevel')) {
      dispatch(unsetCollectionFromRelationships({ entityIds: [...moved] }));
    }
    const placed = followEnds(placeInContainer(getState().mainModel, ids, bucketId), moved, bucketId);
    const placeMoved = <Item extends { readonly id: Id; readonly bucketId?: Id }>(
      list: readonly Item[],
    ): readonly Item[] => mapList(list, (item) => (moved.has(item.id) ? withContainer(item, bucketId) : item));
    const { views, decorativeSymbols } = placed;
    dispatch(
      modelReplaced({
        model: {
          ...placed,
          ...(views && { views: placeMoved(views) }),
          ...(decorativeSymbols && { decorativeSymbols: placeMoved(decorativeSymbols) }),
        },
      }),
    );
    dispatch(checkNamesOf('collection'));
    if (bucketId && !isPlaced) dispatch(moveInside(moved, bucketId));
    dispatch(fitContainers());
    // Where a diagram view shows what has moved, it shows the new container, too.
    for (const { id, entities = [] } of getState().mainModel.diagramViews ?? []) {
      if (entities.some((member) => moved.has(member))) dispatch(addToDiagramView(id, { entities: [], buckets: [] }));
    }
  };

/** A relationship between whole entities lies where they do, once both are in one container. */
const followEnds = (model: Model, moved: ReadonlySet<Id>, bucketId: Id | undefined): Model => {
  const relationships = mapList(model.relationships ?? [], (relationship) => {
    const { level, parentCollection = '', childCollection = '' } = relationship;
    const isMoved = level === 'entity' && moved.has(parentCollection) && moved.has(childCollection);
    return isMoved ? withContainer(relationship, bucketId) : relationship;
  });

  return relationships === model.relationships || !model.relationships ? model : { ...model, relationships };
};

/** Removes a container with everything in it. Removing the container alone leaves its entities outside of any. */
export const removeBucketAndCollections = (bucketId: Id): Thunk =>
  function removeBucketAndCollectionsAction(dispatch, getState) {
    const { collections, views, decorativeSymbols } = getState().mainModel;
    const members = [collections, views, decorativeSymbols].flatMap(
      (list: readonly { readonly id: Id; readonly bucketId?: Id }[] = []) =>
        list.filter((item) => item.bucketId === bucketId),
    );
    dispatch(removeObjects([bucketId, ...members.map(({ id }) => id)]));
  };
