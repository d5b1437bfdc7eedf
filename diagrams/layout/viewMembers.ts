import type { Id } from '../../model/ids.ts';
import { findInLists, indexById } from '../../model/indexById.ts';
import type { ErdBox, ErdLayout } from '../../model/layout.ts';
import { changeDiagramView } from '../../model/layoutLists.ts';
import type { Model } from '../../model/model.ts';
import { withGraphConnections } from '../../modelling/relationships/viewConnections.ts';
import { getBoundaries } from '../geometry/rectangles.ts';
import { getAllBoxesFromDbLevel } from './containers.ts';

/** The objects on a diagram view. */
export interface Members {
  /** Entities, views, graph connections and annotations. */
  readonly entities: readonly Id[];
  readonly buckets: readonly Id[];
}

/**
 * Adds the edges between the members and their containers. Objects that were deleted in the meantime, for example
 * during an arrangement, are removed.
 */
export const completeMembers = (model: Model, members: Members): Members => {
  const present = [...new Set(members.entities)].filter((id) => findMember(model, id));
  const buckets = members.buckets.filter((id) => indexById(model.buckets).has(id));
  const entities = withGraphConnections(model, present);
  const containers = entities.flatMap((id) => findMember(model, id)?.bucketId || []);
  return { entities, buckets: [...new Set([...buckets, ...containers])] };
};

const findMember = ({ collections, views, graphConnections, decorativeSymbols }: Model, id: Id): Member | undefined =>
  findInLists<Member>([collections, views, graphConnections, decorativeSymbols], id);

interface Member {
  readonly id: Id;
  readonly bucketId?: Id;
}

/** Changes a diagram view so that it shows exactly these members. Existing boxes keep their places. */
export const showMembers = (layout: ErdLayout, diagramId: Id, { entities, buckets }: Members): ErdLayout =>
  changeDiagramView(layout, diagramId, (view) => {
    const shown = new Set(entities);
    const kept = view.entities.filter(({ id }) => shown.has(id));
    const known = new Set(kept.map(({ id }) => id));
    const added = findBoxesAnywhere(
      layout,
      entities.filter((id) => !known.has(id)),
    );
    const containers = indexById([...(view.buckets ?? []), ...layout.buckets]);

    return {
      ...view,
      entities: [...kept, ...placeBeside(kept, added)],
      buckets: buckets.flatMap((id) => containers.get(id) ?? []),
    };
  });

/** Finds boxes on the model's diagram, or otherwise on a diagram view, since a note may exist only there. */
export const findBoxesAnywhere = (layout: ErdLayout, ids: readonly Id[]): readonly ErdBox[] => {
  const boxes = indexById([
    ...getAllBoxesFromDbLevel(layout),
    ...(layout.diagramViews ?? []).flatMap(({ id }) => getAllBoxesFromDbLevel(layout, id)),
  ]);
  return ids.flatMap((id) => boxes.get(id) ?? []);
};

const gap = 80;

/** Places new boxes to the right of the existing ones, with the same distances as on the model's diagram. */
const placeBeside = (kept: readonly ErdBox[], added: readonly ErdBox[]): readonly ErdBox[] => {
  const area = getBoundaries(kept);
  const ofAdded = getBoundaries(added);
  if (!area || !ofAdded) return added;
  const x = area.x + area.width + gap - ofAdded.x;
  const y = area.y - ofAdded.y;

  return added.map((box) => ({ ...box, x: box.x + x, y: box.y + y }));
};
