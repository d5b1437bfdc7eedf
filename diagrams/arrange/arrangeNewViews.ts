/*
 * Brings a layout up to date with the diagram views that are new or changed since a previous
 * model. Those views first get their members completed, and are then laid out one after another,
 * each on the layout that the one before it left. A view that already has a layout is extended in
 * place, while one without gets an arrangement of its own. The result pairs the completed model
 * with the new layout.
 */
import type { Breathe } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { ErdLayout, Size } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getBoundaries } from '../geometry/rectangles.ts';
import { fitContainerBoxes, getAllBoxesFromDbLevel } from '../layout/containers.ts';
import { moveToFreePlaces } from '../layout/moveToFreePlaces.ts';
import { completeMembers, showMembers } from '../layout/viewMembers.ts';
import type { DiagramOptions } from '../scene/diagramContent.ts';
import { arrangeBoxes } from './arrange.ts';

interface NewViews {
  readonly document: Document;
  /** The previous model. Everything that its diagram views show has its place already. */
  readonly before: Model;
  /** Objects that were moved to another container since. */
  readonly movedIds?: readonly Id[] | undefined;
  readonly target: TargetConfigs;
  readonly options?: DiagramOptions | undefined;
  readonly pane?: Size | undefined;
  readonly breathe: Breathe;
}

/**
 * Arranges new diagram views separately. If a view only shows more than before, the new boxes are placed beside the
 * others. All objects must have a box on the model's diagram.
 */
export const arrangeNewViews = async (request: NewViews): Promise<Document> => {
  const { document, before, movedIds = [], target, options, pane, breathe } = request;
  const { diagramViews } = document.model;
  const moved = new Set(movedIds);
  // Views are compared by identity, so an edited copy counts as new. A view that shows a moved
  // entity is left out even if its object is the same, because its containers have to be completed
  // again.
  const known = new Set(before.diagramViews?.filter(({ entities }) => !entities?.some((id) => moved.has(id))));
  if (!diagramViews?.some((view) => !known.has(view))) return document;

  const views = mapList(diagramViews, (view) => {
    const { entities = [], buckets = [] } = view;
    // Known views must stay the same objects, since the loop below skips them by identity.
    return known.has(view) ? view : { ...view, ...completeMembers(document.model, { entities, buckets }) };
  });
  const model = { ...document.model, diagramViews: views };
  let layout: ErdLayout = document.layout;
  for (const { id, entities, buckets } of views.filter((view) => !known.has(view))) {
    const members = { entities: entities ?? [], buckets: buckets ?? [] };
    if (indexById(layout.diagramViews).has(id)) {
      // This view's layout doesn't have its new members yet, so the boundaries only cover moved
      // boxes that it showed already. If there are none, nothing is moved.
      const near = getBoundaries(getAllBoxesFromDbLevel(layout, id).filter((box) => moved.has(box.id)));
      if (near) layout = moveToFreePlaces({ model, layout, diagramId: id, ids: movedIds, near });
      layout = showMembers(layout, id, members);
    } else {
      const shown = new Set(members.entities);
      // Without a diagram id, the boxes are those of the model's diagram, as this view has none of
      // its own yet.
      const boxes = getAllBoxesFromDbLevel(layout).filter((box) => shown.has(box.id));
      const arranged = await arrangeBoxes({
        model,
        layout,
        target,
        boxes,
        containerIds: buckets ?? [],
        options,
        pane,
        breathe,
      });
      const view = { id, entities: arranged.boxes, buckets: arranged.containers };
      layout = { ...layout, diagramViews: [...(layout.diagramViews ?? []), view] };
    }
    layout = fitContainerBoxes({ model, layout, diagramId: id });
  }
  return { model, layout };
};
