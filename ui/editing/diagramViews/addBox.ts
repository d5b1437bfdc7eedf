import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import { createNewCollectionERDSettings, type NewBox } from '../../../diagrams/layout/boxes.ts';
import { changeDiagramView } from '../../../model/layoutLists.ts';
import { calcCollectionPutPosition, getDbLevelEntities } from '../../../diagrams/layout/putPosition.ts';
import type { ErdLayout, Point } from '../../../model/layout.ts';
import { changeLayout } from '../../store/layout.ts';
import { diagramViewReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { findFreePlace } from './findFreePlace.ts';
import { fitContainers } from './fitContainers.ts';

interface AddedBox {
  readonly box: NewBox;
  readonly category: ItemCategory;
  readonly bucketId?: Id | undefined;
  /** The diagram view that the object is added in. It stands on the model's diagram, too. */
  readonly diagramId?: Id | undefined;
}

/** Puts the box of a new object where the person asked for it, or else at the next free place in sight. */
export const addBox = ({ box, category, bucketId, diagramId }: AddedBox): Thunk =>
  function addBoxAction(dispatch, getState) {
    const { mainModel, layout, options } = getState();
    const target = getTarget(getState());
    const findPlace = (shownId?: Id): Point | undefined => {
      const holder = getDbLevelEntities({ layout, ...(shownId && { diagramId: shownId }) });
      const isInContainer = bucketId !== undefined && holder.buckets?.some(({ id }) => id === bucketId);

      return isInContainer
        ? calcCollectionPutPosition(holder, { measures: erdConfig, containerId: bucketId })
        : findFreePlace(getState(), category, shownId);
    };
    const isGraph = checkFeature(target, 'graphDB');
    const { graphDBNodeDefaultColor: hex, graphDBNodeDefaultSize: size } = options.general;
    const colored = isGraph && hex ? { color: { hex }, ...box } : box;

    const diagramView = indexById(mainModel.diagramViews).get(diagramId ?? '');
    if (diagramId && diagramView) {
      const entities = [...(diagramView.entities ?? []), box.id];
      const buckets = [...new Set([...(diagramView.buckets ?? []), ...(bucketId ? [bucketId] : [])])];
      dispatch(diagramViewReplaced({ ...diagramView, entities, buckets }));
      dispatch(changeLayout((now) => addTo(now, { ...findPlace(diagramId), ...colored }, diagramId)));
      dispatch(changeLayout((now) => showContainer(now, diagramId, bucketId)));
      dispatch(fitContainers(diagramId));
    }
    // The same point means another place on the model's diagram.
    const { x: _x, y: _y, ...withoutPlace } = colored;
    dispatch(changeLayout((now) => addTo(now, { ...findPlace(), ...(diagramId ? withoutPlace : colored) })));
    if (isGraph) dispatch(changeLayout((now) => addGraphNode(now, box.id, size)));
  };

const addTo = (layout: ErdLayout, box: NewBox, diagramId?: Id): ErdLayout =>
  createNewCollectionERDSettings(layout, { box, measures: erdConfig, ...(diagramId && { diagramId }) });

/** Containers are fitted to what is in sight. One whose only member is hidden has a place all the same. */
const showContainer = (layout: ErdLayout, diagramId: Id, bucketId: Id | undefined): ErdLayout =>
  changeDiagramView(layout, diagramId, (view) => {
    const { buckets = [] } = view;
    const box = layout.buckets.find(({ id }) => id === bucketId);
    return !box || buckets.some(({ id }) => id === bucketId) ? view : { ...view, buckets: [...buckets, box] };
  });

const addGraphNode = (layout: ErdLayout, id: Id, size: number = erdConfig.graphDefaultData.size): ErdLayout => {
  const box = layout.erd.find((each) => each.id === id);
  const { graphView } = layout;
  if (!box || !graphView) return layout;

  return { ...layout, graphView: { ...graphView, erd: [...graphView.erd, { id, x: box.x, y: box.y, size }] } };
};
