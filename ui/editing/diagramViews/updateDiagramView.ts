/*
 * Changes the name and the members of one diagram view. The outer thunk completes the chosen ids
 * to full members and, if asked, waits for an arrangement of their boxes; only then does the inner
 * thunk alter the model, in one synchronous run. Nothing is touched before the wait is over.
 */
import { getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import { completeMembers, findBoxesAnywhere, type Members } from '../../../diagrams/layout/viewMembers.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { diagramViewReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { removeFromDiagramView } from '../items/removeObjects.ts';
import { findArrangement, moveArranged, type ArrangedDiagram } from './arrangeBoxes.ts';
import { setDiagramViewMembers } from './members.ts';

export interface DiagramViewData {
  readonly name: string;
  /** The ids of entities, views, annotations and containers. */
  readonly ids: ReadonlySet<Id>;
  /** All its boxes are placed anew. Otherwise those that stay keep their places. */
  readonly performBoxesDistribution?: boolean;
}

/** Gives a diagram view another name and other members in one step. An annotation that stood nowhere else is gone. */
export const updateDiagramViewData = (diagramId: Id, data: DiagramViewData): Thunk<Promise<void>> =>
  async function updateDiagramViewDataAction(dispatch, getState) {
    const { mainModel: model, layout } = getState();
    const { collections = [], views = [], buckets = [], decorativeSymbols = [] } = model;
    // Goes through the model's items instead of the ids, so an id that the model doesn't have
    // drops out and the result follows the model's order.
    const getChosen = (items: readonly { readonly id: Id }[]) =>
      items.flatMap(({ id }) => (data.ids.has(id) ? id : []));
    const members = completeMembers(model, {
      entities: getChosen([...collections, ...views, ...decorativeSymbols]),
      buckets: getChosen(buckets),
    });
    // A box that this diagram already has takes precedence over one found elsewhere, so the
    // arrangement works with the box as it is here.
    const known = indexById(getAllBoxesFromDbLevel(layout, diagramId));
    const boxes = findBoxesAnywhere(layout, members.entities).map((box) => known.get(box.id) ?? box);
    const isArranged = data.performBoxesDistribution && boxes.length > 0;
    const arranged = isArranged ? await dispatch(findArrangement(boxes, members.buckets)) : undefined;
    // An arrangement that was asked for but didn't come about ends the whole update: the name and
    // the members stay as they were, too.
    if (isArranged && !arranged) return;

    dispatch(changeDiagramView(diagramId, { name: data.name, members, arranged }));
  };

interface ViewChange {
  readonly name: string;
  readonly members: Members;
  readonly arranged: ArrangedDiagram | undefined;
}

/**
 * Reads the state anew, as the model may have changed during the wait. If the view is gone by
 * then, nothing happens.
 */
const changeDiagramView = (diagramId: Id, { name, members, arranged }: ViewChange): Thunk =>
  function changeDiagramViewAction(dispatch, getState) {
    const { diagramViews, decorativeSymbols } = getState().mainModel;
    const view = indexById(diagramViews).get(diagramId);
    if (!view) return;

    const staying = new Set(members.entities);
    // Only annotations count here. With a view of entity a and notes n1 and n2, and new members a
    // and n1, `leaving` is n2 alone. They are removed while the view still lists them, before the
    // new members are set; the arranged places come last, when the members are in.
    const leaving = (view.entities ?? []).filter((id) => indexById(decorativeSymbols).has(id) && !staying.has(id));
    dispatch(diagramViewReplaced({ ...view, name }));
    if (leaving.length > 0) dispatch(removeFromDiagramView(leaving, diagramId));
    dispatch(setDiagramViewMembers(diagramId, members));
    if (arranged) dispatch(moveArranged(arranged, diagramId));
  };
