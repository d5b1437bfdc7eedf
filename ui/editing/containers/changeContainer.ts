import { checkFeature } from '../../../config/features/features.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { checkChangedNames } from '../../../modelling/checks/checkChangedNames.ts';
import { settleInContainer } from '../../../modelling/edits/settleInContainer.ts';
import { fitContainers } from '../diagramViews/fitContainers.ts';
import { addToDiagramView, updateGraphConnectionsInDiagramViews } from '../diagramViews/members.ts';
import { checkNamesOf } from '../names/renameItem.ts';
import { unsetCollectionFromRelationships } from '../relationships/removeRelationship.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { placeInContainer, withContainer, withNested } from '../../../modelling/entities/membership.ts';
import { settleBoxes } from '../diagramViews/settleBoxes.ts';
import { getBoundaries } from '../../../diagrams/geometry/rectangles.ts';
import { getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';

interface ContainerMove {
  /** Entities, views, annotations, and relationships between whole entities. */
  readonly ids: readonly Id[];
  /** Out of any container when left out. */
  readonly bucketId: Id | undefined;
  /** The diagram on which a person has put their boxes where they are now. */
  readonly placedOn?: { readonly diagramId: Id | undefined };
}

/** Moves objects into another container, with their boxes. */
export const changeContainer = ({ ids: given, bucketId, placedOn }: ContainerMove): Thunk =>
  function changeContainerAction(dispatch, getState) {
    const ids = given.filter((id) => mayLieIn(getState().mainModel, { id, bucketId }));
    const moved = withNested(getState().mainModel, ids);
    dispatch(fitContainers());

    if (checkFeature(getTarget(getState()), 'relationships.connectOnEntityLevel')) {
      dispatch(unsetCollectionFromRelationships({ entityIds: [...moved] }));
    }
    const edges = findEdges(getState().mainModel, moved);
    const model = placeInContainer(getState().mainModel, ids, bucketId);
    const target = getTarget(getState());
    const placed = checkChangedNames({ target, model: settleInContainer({ target, model }, moved) }, model);
    const { views, decorativeSymbols, relationships, graphConnections } = placed;
    dispatch(
      modelReplaced({
        model: {
          ...placed,
          ...(views && { views: place(views, moved, bucketId) }),
          ...(decorativeSymbols && { decorativeSymbols: place(decorativeSymbols, moved, bucketId) }),
          ...(relationships && { relationships: place(relationships, edges, bucketId) }),
          ...(graphConnections && { graphConnections: place(graphConnections, edges, bucketId) }),
        },
      }),
    );
    dispatch(checkNamesOf('collection'));
    dispatch(checkNamesOf('view'));
    dispatch(updateGraphConnectionsInDiagramViews);
    dispatch(bringBoxes([...new Set([...moved, ...edges])], placedOn));
  };

/** A nested entity lies where its parent does, and leaves only with that. */
const mayLieIn = ({ collections }: Model, { id, bucketId = '' }: { id: Id; bucketId: Id | undefined }): boolean => {
  const parent = indexById(collections).get(indexById(collections).get(id)?.parentCollection ?? '');
  return !parent || (parent.bucketId ?? '') === bucketId;
};

/** On every diagram that shows what has moved, it stands in its new container. */
export const bringBoxes = (ids: readonly Id[], placedOn: ContainerMove['placedOn']): Thunk =>
  function bringBoxesAction(dispatch, getState) {
    const moved = new Set(ids);
    const views = getState().mainModel.diagramViews?.filter(({ entities }) => entities?.some((id) => moved.has(id)));
    for (const diagramId of [undefined, ...(views ?? []).map(({ id }) => id)]) {
      const near = getBoundaries(
        getAllBoxesFromDbLevel(getState().layout, diagramId).filter(({ id }) => moved.has(id)),
      );
      const isPlaced = placedOn !== undefined && placedOn.diagramId === diagramId;
      dispatch(isPlaced ? fitContainers(diagramId) : settleBoxes({ ids, diagramId, near }));
      if (diagramId) dispatch(addToDiagramView(diagramId, { entities: [], buckets: [] }));
    }
  };

/** A relationship between whole entities lies where they do, once both are in one container. */
const findEdges = ({ relationships = [] }: Model, moved: ReadonlySet<Id>): ReadonlySet<Id> =>
  new Set(
    relationships
      .filter(
        ({ id, level, parentCollection = '', childCollection = '' }) =>
          moved.has(id) || (level === 'entity' && moved.has(parentCollection) && moved.has(childCollection)),
      )
      .map(({ id }) => id),
  );

const place = <Item extends { readonly id: Id; readonly bucketId?: Id }>(
  list: readonly Item[],
  ids: ReadonlySet<Id>,
  bucketId: Id | undefined,
): readonly Item[] => mapList(list, (item) => (ids.has(item.id) ? withContainer(item, bucketId) : item));
