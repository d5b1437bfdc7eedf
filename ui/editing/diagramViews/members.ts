import { getBoundaries } from '../../../diagrams/geometry/rectangles.ts';
import { getAllBoxesFromDbLevel, getContainerBoxes } from '../../../diagrams/layout/containers.ts';
import { moveToFreePlaces } from '../../../diagrams/layout/moveToFreePlaces.ts';
import type { Id } from '../../../model/ids.ts';
import type { ContainerBox, ErdLayout } from '../../../model/layout.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { withNested } from '../../../modelling/entities/membership.ts';
import { getParentIds } from '../../../modelling/entities/nesting.ts';
import { withGraphConnections } from '../../../modelling/relationships/viewConnections.ts';
import { completeMembers, type Members, showMembers } from '../../../diagrams/layout/viewMembers.ts';
import { changeLayout } from '../../store/layout.ts';
import { diagramViewReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { fitContainers } from './fitContainers.ts';

/** Shows more objects in a diagram view, with the containers that they lie in. */
export const addToDiagramView = (diagramId: Id, { entities, buckets }: Members): Thunk =>
  function addToDiagramViewAction(dispatch, getState) {
    const view = indexById(getState().mainModel.diagramViews).get(diagramId);
    if (!view) return;

    const members = {
      entities: [...(view.entities ?? []), ...entities],
      buckets: [...(view.buckets ?? []), ...buckets],
    };
    dispatch(setDiagramViewMembers(diagramId, members));
  };

/** Makes a diagram view show these objects and no others. What it showed already keeps its place there. */
export const setDiagramViewMembers = (diagramId: Id, members: Members): Thunk =>
  function setDiagramViewMembersAction(dispatch, getState) {
    const { mainModel } = getState();
    const view = indexById(mainModel.diagramViews).get(diagramId);
    if (!view) return;

    const { entities, buckets } = completeMembers(mainModel, members);
    const known = indexById(listShown(getState().layout, diagramId));
    const isAdded = ({ id }: ContainerBox): boolean => !known.has(id);
    dispatch(diagramViewReplaced({ ...view, entities, buckets }));
    dispatch(
      changeLayout((layout) => {
        const shown = showMembers(layout, diagramId, { entities, buckets });
        const added = listShown(shown, diagramId).filter(isAdded);
        const near = getBoundaries(getAllBoxesFromDbLevel(shown, diagramId).filter(isAdded)) ?? added[0];
        if (known.size === 0 || !near) return shown;
        // A new member far from the others would stretch its container over all that lies between.
        const ids = added.map(({ id }) => id);
        return moveToFreePlaces({ model: mainModel, layout: shown, diagramId, ids, near });
      }),
    );
    dispatch(fitContainers(diagramId));
  };

const listShown = (layout: ErdLayout, diagramId: Id): readonly ContainerBox[] => [
  ...getAllBoxesFromDbLevel(layout, diagramId),
  ...getContainerBoxes(layout, diagramId),
];

/** A graph connection is in the diagram views that have both of its ends, also after an end has changed. */
export const updateGraphConnectionsInDiagramViews: Thunk = function updateGraphConnectionsInDiagramViewsAction(
  dispatch,
  getState,
) {
  const { mainModel } = getState();
  for (const { id, entities = [], buckets = [] } of mainModel.diagramViews ?? []) {
    if (withGraphConnections(mainModel, entities) !== entities)
      dispatch(setDiagramViewMembers(id, { entities, buckets }));
  }
};

/** What a diagram view of the selected things shows: they themselves, and all that lies in selected containers. */
export const getMembersOfSelection = (model: Model, items: readonly SelectedItem[]): Members => {
  const selected = items.flatMap(({ path: [id] }) => id ?? []);
  const containers = indexById(model.buckets);

  return {
    entities: withFamily(model, findObjects(model, selected)),
    buckets: selected.filter((id) => containers.has(id)),
  };
};

/** The objects of these ids, and those that lie in the containers among them. */
export const findObjects = (model: Model, ids: readonly Id[]): readonly Id[] => {
  const chosen = new Set(ids);
  const { collections = [], views = [], decorativeSymbols = [] } = model;
  const objects: readonly { readonly id: Id; readonly bucketId?: Id }[] = [
    ...collections,
    ...views,
    ...decorativeSymbols,
  ];
  return objects.filter(({ id, bucketId = '' }) => chosen.has(id) || chosen.has(bucketId)).map(({ id }) => id);
};

/** An entity comes into a diagram view with all that is nested in it, and with those that it is nested in. */
export const withFamily = (model: Model, ids: readonly Id[]): readonly Id[] => {
  const entities = indexById(model.collections);
  const above = new Set(ids);
  for (const id of above) {
    const entity = entities.get(id);
    if (entity) for (const parent of getParentIds(entity)) if (entities.has(parent)) above.add(parent);
  }
  return [...new Set([...above, ...withNested(model, ids)])];
};
