import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import { checkFeature } from '../../../config/features/features.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Values } from '../../../modelling/items/defaults.ts';
import { getNewContainer } from '../../../modelling/items/newEntities.ts';
import { addContainerBoxes } from '../../../diagrams/layout/boxes.ts';
import type { Point } from '../../../model/layout.ts';
import { changeLayout } from '../../store/layout.ts';
import { containersAdded, diagramViewReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { addEntity } from '../entities/addEntity.ts';
import { applyNamingOptions } from '../../../modelling/names/coupledNames.ts';
import { checkNamesOf } from '../names/renameItem.ts';
import { placeInGraph } from '../graphs/editGraph.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { moveBoxesToFreePlaces } from '../diagramViews/moveBoxesToFreePlaces.ts';
import { getNewBucketSecrets } from './bucketPassword.ts';

export interface NewContainer {
  readonly id?: Id;
  /** Properties that it begins with. */
  readonly data?: Values;
  /** The container that it is inserted in front of. */
  readonly insertSiblingId?: Id | undefined;
  readonly position?: Point | undefined;
  /** The diagram view that it is added in. */
  readonly diagramId?: Id | undefined;
}

/** Adds a container with as many entities as the person wants new ones to have, and selects it, to be named where it has no name yet. */
export const addContainer = ({
  id: givenId,
  data,
  insertSiblingId,
  position,
  diagramId,
}: NewContainer = {}): Thunk<Id> =>
  function addContainerAction(dispatch, getState) {
    const id = givenId ?? getNewGuid();
    const model = getState().mainModel;
    const { buckets = [] } = model;
    const { general, namingConvention } = getState().options;
    const target = getTarget(getState());

    const created = getNewContainer({
      target,
      id,
      siblings: buckets,
      data: { ...dispatch(getNewBucketSecrets), ...data },
      model,
    });
    const isUncoupled = checkFeature(target, 'disableNamingConvention.containerLevel');
    const container = isUncoupled ? created : applyNamingOptions(created, 'name', namingConvention);
    const index = buckets.findIndex((each) => each.id === insertSiblingId);
    dispatch(containersAdded({ items: [container], ...(index >= 0 && { index }) }));
    dispatch(checkNamesOf('bucket', [id]));
    // A point on a graph says nothing about the diagram of boxes.
    dispatch(addContainerBox({ id, position: getShownDiagram(getState()).isGraph ? undefined : position, diagramId }));
    dispatch(placeInGraph(id, position));

    for (let count = 0; count < general.defaultEntityCountWhenCreateContainer; count += 1) {
      dispatch(addEntity({ bucketId: id, diagramId }));
    }
    dispatch(setSelectedObject({ category: 'bucket', path: [id], focusNameField: !data?.['name'] }));
    return id;
  };

/** What a person means by "new container": on the diagram in front. */
export const addContainerFromUi = (container: Pick<NewContainer, 'data' | 'position'> = {}): Thunk<Id> =>
  function addContainerFromUiAction(dispatch, getState) {
    const { diagramId } = getShownDiagram(getState());
    return dispatch(addContainer({ ...container, diagramId }));
  };

/** An empty container needs a place of its own. Once it has members, it stands around them. */
const addContainerBox = ({
  id,
  position,
  diagramId,
}: Pick<NewContainer, 'position' | 'diagramId'> & { readonly id: Id }): Thunk =>
  function addContainerBoxAction(dispatch, getState) {
    const { mainModel } = getState();
    const { width, height } = erdConfig.container;
    const box = { id, x: 0, y: 0, ...position };
    dispatch(changeLayout((now) => ({ ...now, buckets: [...now.buckets, { ...box, width, height }] })));
    if (!position || diagramId) dispatch(moveBoxesToFreePlaces({ ids: [id] }));

    const view = indexById(mainModel.diagramViews).get(diagramId ?? '');
    if (!view) return;
    dispatch(diagramViewReplaced({ ...view, buckets: [...(view.buckets ?? []), id] }));
    dispatch(changeLayout((now) => addContainerBoxes(now, [box], view.id)));
    if (!position) dispatch(moveBoxesToFreePlaces({ ids: [id], diagramId }));
  };
