import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { addNewBox, type NewBox } from '../../../diagrams/layout/boxes.ts';
import { changeDiagramView } from '../../../model/layoutLists.ts';
import { getGraphConnectionRelativePosition } from '../../../diagrams/layout/putPosition.ts';
import type { ErdLayout } from '../../../model/layout.ts';
import { changeLayout } from '../../store/layout.ts';
import { diagramViewReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { placeInGraph } from '../graphs/editGraph.ts';
import { keepApart } from './keepApart.ts';
import { getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import { moveBoxesToFreePlaces } from './moveBoxesToFreePlaces.ts';

interface AddedBox {
  readonly box: NewBox;
  readonly bucketId?: Id | undefined;
  /** The diagram view that the object is added in. It stands on the model's diagram, too. */
  readonly diagramId?: Id | undefined;
}

/** Puts the box of a new object where the person asked for it, or else at the next free place in sight. */
export const addBox = ({ box, bucketId, diagramId }: AddedBox): Thunk =>
  function addBoxAction(dispatch, getState) {
    const { mainModel, layout, options } = getState();
    const target = getTarget(getState());
    const position = box.x !== undefined && box.y !== undefined ? { x: box.x, y: box.y } : undefined;
    // A point on a graph says nothing about the diagram of boxes.
    const isPlaced = position && !getShownDiagram(getState()).isGraph;
    const findPlace = (shownId?: Id): Thunk => {
      const edge = indexById(mainModel.relationships).get(box.id);
      const near = edge && getGraphConnectionRelativePosition(edge, getAllBoxesFromDbLevel(layout, shownId));
      return moveBoxesToFreePlaces({ ids: [box.id], diagramId: shownId, near });
    };
    const isGraph = checkFeature(target, 'graphDB');
    const { graphDBNodeDefaultColor: hex } = options.general;
    const colored =
      isGraph && hex && !indexById(mainModel.graphConnections).has(box.id) ? { color: { hex }, ...box } : box;

    const diagramView = indexById(mainModel.diagramViews).get(diagramId ?? '');
    if (diagramId && diagramView) {
      const entities = [...(diagramView.entities ?? []), box.id];
      const buckets = [...new Set([...(diagramView.buckets ?? []), ...(bucketId ? [bucketId] : [])])];
      dispatch(diagramViewReplaced({ ...diagramView, entities, buckets }));
      dispatch(changeLayout((now) => addTo(now, colored, diagramId)));
      dispatch(isPlaced ? keepApart(layout) : findPlace(diagramId));
      dispatch(changeLayout((now) => showContainer(now, diagramId, bucketId)));
    }
    dispatch(changeLayout((now) => addTo(now, colored)));
    // The same point means another place on the model's diagram.
    dispatch(isPlaced && !diagramId ? keepApart(layout) : findPlace());
    dispatch(placeInGraph(box.id, position));
  };

const addTo = (layout: ErdLayout, box: NewBox, diagramId?: Id): ErdLayout =>
  addNewBox(layout, { box, measures: erdConfig, ...(diagramId && { diagramId }) });

/** Containers are fitted to what is in sight. One whose only member is hidden has a place all the same. */
const showContainer = (layout: ErdLayout, diagramId: Id, bucketId: Id | undefined): ErdLayout =>
  changeDiagramView(layout, diagramId, (view) => {
    const { buckets = [] } = view;
    const box = layout.buckets.find(({ id }) => id === bucketId);
    return !box || buckets.some(({ id }) => id === bucketId) ? view : { ...view, buckets: [...buckets, box] };
  });
