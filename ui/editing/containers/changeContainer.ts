import { shortenList } from '../../../common/shortenList.ts';
import { checkFeature } from '../../../config/features/features.ts';
import { getText } from '../../../config/texts/getText.ts';
import { findTornViews } from '../../../formats/mongoDb/pipeline/lookups.ts';
import { hasPipelines } from '../../../formats/mongoDb/pipeline/updateView.ts';
import type { GroupRow } from '../../../model/entity.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { checkChangedNames } from '../../../modelling/checks/checkChangedNames.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { repairLinks } from '../../../modelling/edits/repairLinks.ts';
import { textOrEmpty } from '../../../model/objects.ts';
import { findTornIndexes } from '../../../modelling/edits/followingIndexes.ts';
import { fitToContainer } from '../../../modelling/edits/fitToContainer.ts';
import { getName } from '../../../modelling/items/idToNames.ts';
import { fitContainers } from '../diagramViews/fitContainers.ts';
import { addToDiagramView, updateGraphConnectionsInDiagramViews } from '../diagramViews/members.ts';
import { checkNamesOf } from '../names/renameItem.ts';
import { unsetEntityFromRelationships } from '../relationships/removeRelationship.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { toastShown } from '../../store/toast.ts';
import { placeInContainer, withContainer, withNested } from '../../../modelling/entities/membership.ts';
import { findTyingSource } from '../../../modelling/views/tiedViews.ts';
import { moveBoxesToFreePlaces } from '../diagramViews/moveBoxesToFreePlaces.ts';
import { getBoundaries } from '../../../diagrams/geometry/rectangles.ts';
import { createContainerFinder, getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';

interface ContainerMove {
  /** Entities, views, annotations, and relationships between whole entities. */
  readonly ids: readonly Id[];
  /** Out of any container when left out. */
  readonly bucketId: Id | undefined;
  /** The diagram on which a person has put their boxes where they are now. */
  readonly placedOn?: { readonly diagramId: Id | undefined };
  /** The person knows which indexes lose keys. */
  readonly isSure?: boolean;
}

/** Moves objects into another container, with their boxes. */
export const changeContainer = (move: ContainerMove): Thunk =>
  function changeContainerAction(dispatch, getState) {
    const { ids: given, bucketId, placedOn } = move;
    const target = getTarget(getState());
    const before = { target, model: getState().mainModel };
    const findContainer = createContainerFinder(before.model);
    // What lies there already keeps its place.
    const isMoved = (id: Id): boolean => placedOn !== undefined || findContainer(id) !== bucketId;
    const ids = given.filter((id) => isMoved(id) && mayLieIn(before, { id, bucketId }));
    const moved = withTiedViews(before, withNested(before.model, ids));
    const torn = move.isSure ? [] : findTornIndexes(before.model, moved);
    if (torn.length > 0) {
      void dispatch(askAboutIndexes(torn, move));
      return;
    }
    // A container that loses its last member stays where it is. Boxes that were dragged have left it already.
    if (!placedOn) dispatch(fitContainers());

    if (checkFeature(target, 'relationships.connectOnEntityLevel')) {
      dispatch(unsetEntityFromRelationships({ entityIds: [...moved] }));
    }
    const edges = findEdges(getState().mainModel, moved);
    const model = placeInContainer(getState().mainModel, ids, bucketId);
    // The keys of the container may have replaced fields that referred to definitions, or that were joined.
    const fitted = repairLinks({ target, model: fitToContainer({ target, model }, moved) }, model);
    const placed = checkChangedNames({ target, model: fitted }, model);
    const { views, decorativeSymbols, relationships, graphConnections } = placed;
    const together = {
      ...placed,
      ...(views && { views: place(views, moved, bucketId) }),
      ...(decorativeSymbols && { decorativeSymbols: place(decorativeSymbols, moved, bucketId) }),
      ...(relationships && { relationships: place(relationships, edges, bucketId) }),
      ...(graphConnections && { graphConnections: place(graphConnections, edges, bucketId) }),
    };
    dispatch(modelReplaced({ model: together }));
    dispatch(checkNamesOf('collection'));
    dispatch(checkNamesOf('view'));
    dispatch(updateGraphConnectionsInDiagramViews);
    // Views that come along weren't dragged, so they have no place there yet.
    const chosen = new Set(given);
    const unplaced = new Set((views ?? []).map(({ id }) => id).filter((id) => moved.has(id) && !chosen.has(id)));
    dispatch(putBoxesIntoContainers([...new Set([...moved, ...edges])], placedOn, unplaced));
    const names = hasPipelines(target)
      ? shortenList(findTornViews(before.model, together).map(getName)).join(', ')
      : '';
    if (names) dispatch(toastShown({ text: getText('MODAL_WINDOW___TORN_LOOKUPS', { names }), canUndo: true }));
  };

/** Some indexes also have fields of others that stay. They can't be in both containers. */
const askAboutIndexes = (torn: readonly GroupRow[], move: ContainerMove): Thunk<Promise<void>> =>
  async function askAboutIndexesAction(dispatch) {
    const names = shortenList(torn.map((row) => textOrEmpty(row['indxName']))).join(', ');
    const title = getText('MODAL_WINDOW___MOVE_FROM_INDEXES_TITLE');
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title,
        message: getText('MODAL_WINDOW___MOVE_FROM_INDEXES_MESSAGE', { names }),
        buttons: { move: title, cancel: getText('MODAL_WINDOW___CANCEL') },
        unattendedAnswer: 'move',
      }),
    );
    if (choice === 'move') dispatch(changeContainer({ ...move, isSure: true }));
    // Boxes that were dragged go back into the container that they are still in.
    else if (move.placedOn) dispatch(putBoxesIntoContainers(move.ids, undefined));
  };

/** A nested entity lies where its parent does, and leaves only with that; so do some views and what they show. */
const mayLieIn = (
  { target, model }: ModelOfTarget,
  { id, bucketId = '' }: { id: Id; bucketId: Id | undefined },
): boolean => {
  const entities = indexById(model.collections);
  const view = indexById(model.views).get(id);
  const holder = view
    ? findTyingSource({ target, model }, view)
    : entities.get(entities.get(id)?.parentCollection ?? '');
  return !holder || (holder.bucketId ?? '') === bucketId;
};

const withTiedViews = (before: ModelOfTarget, moved: ReadonlySet<Id>): ReadonlySet<Id> => {
  const views = (before.model.views ?? []).filter(
    (view) => moved.has(view.viewOn ?? '') && findTyingSource(before, view) !== undefined,
  );
  return new Set([...moved, ...views.map(({ id }) => id)]);
};

/** Puts the boxes of moved objects into their new container, on every diagram that shows them. */
export const putBoxesIntoContainers = (
  ids: readonly Id[],
  placedOn: ContainerMove['placedOn'],
  unplaced: ReadonlySet<Id> = new Set(),
): Thunk =>
  function putBoxesIntoContainersAction(dispatch, getState) {
    const moved = new Set(ids);
    const views = getState().mainModel.diagramViews?.filter(({ entities }) => entities?.some((id) => moved.has(id)));
    for (const diagramId of [undefined, ...(views ?? []).map(({ id }) => id)]) {
      const isPlaced = placedOn !== undefined && placedOn.diagramId === diagramId;
      const boxes = getAllBoxesFromDbLevel(getState().layout, diagramId).filter(({ id }) => moved.has(id));
      const placed = boxes.filter(({ id }) => isPlaced && !unplaced.has(id));
      const near = getBoundaries(placed.length > 0 ? placed : boxes);
      const withoutPlace = isPlaced ? [...unplaced] : ids;
      dispatch(
        withoutPlace.length > 0
          ? moveBoxesToFreePlaces({ ids: withoutPlace, diagramId, near })
          : fitContainers(diagramId),
      );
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
