import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getBoundaries, intersects } from '../../diagrams/geometry/rectangles.ts';
import { getAllBoxesFromDbLevel } from '../../diagrams/layout/containers.ts';
import { settle } from '../../diagrams/layout/settle.ts';
import { isGround } from '../../diagrams/layout/units.ts';
import { repairInSlices } from '../../formats/modelFile/repairs/repairDocument.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { DiagramViewLayout, ErdLayout, GraphViewLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';

interface Merged {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly left: ErdLayout;
  readonly right: ErdLayout;
}

/** Every object stands where the left side has it, and one that only the right side has, where that does. */
export function* mergeLayouts({ target, model, left, right }: Merged): Sliced<Document> {
  const diagramViews = joinBoxes(left.diagramViews, right.diagramViews).map((view) =>
    joinView(indexById(left.diagramViews).get(view.id) ?? view, indexById(right.diagramViews).get(view.id) ?? view),
  );
  const graphView = joinGraphs(left.graphView, right.graphView);
  const layout: ErdLayout = {
    ...omit(left, selectionKeys),
    erd: joinBoxes(left.erd, right.erd),
    buckets: joinBoxes(left.buckets, right.buckets),
    decorativeSymbols: joinBoxes(left.decorativeSymbols, right.decorativeSymbols),
    ...(diagramViews.length > 0 && { diagramViews }),
    ...(graphView && { graphView }),
    ...((left.options ?? right.options) && { options: joinBoxes(left.options, right.options) }),
  };
  return uncover(yield* repairInSlices({ model, layout }, target), left);
}

/** Both sides may have put something new at the same place. What the right side has put there makes way. */
const uncover = ({ model, layout }: Document, left: ErdLayout): Document => {
  const uncoverOn = (changed: ErdLayout, diagramId: Id | undefined): ErdLayout => {
    const known = indexById(getAllBoxesFromDbLevel(left, diagramId));
    const boxes = getAllBoxesFromDbLevel(changed, diagramId).filter((box) => !isGround(model, box));
    const own = boxes.filter(({ id }) => known.has(id));
    const covering = boxes.filter((box) => !known.has(box.id) && own.some((other) => intersects(box, other)));
    const near = getBoundaries(covering);
    return near ? settle({ model, layout: changed, diagramId, ids: covering.map(({ id }) => id), near }) : changed;
  };
  const diagramIds = [undefined, ...(layout.diagramViews ?? []).map(({ id }) => id)];
  return { model, layout: diagramIds.reduce(uncoverOn, layout) };
};

/** What a person had selected in one of the files means nothing here. */
const selectionKeys = ['activeRelationship', 'selectedRelationshipIds', 'selectedCollections', 'expandCollections'];

export const joinBoxes = <Box extends { readonly id: Id }>(
  left: readonly Box[] = [],
  right: readonly Box[] = [],
): readonly Box[] => {
  const added = right.filter(({ id }) => !indexById(left).has(id));
  return added.length > 0 ? [...left, ...added] : left;
};

const joinView = (left: DiagramViewLayout, right: DiagramViewLayout): DiagramViewLayout => {
  const graphView = joinGraphs(left.graphView, right.graphView);
  return {
    ...right,
    ...left,
    entities: joinBoxes(left.entities, right.entities),
    buckets: joinBoxes(left.buckets, right.buckets),
    ...((left.relationships ?? right.relationships) && {
      relationships: joinBoxes(left.relationships, right.relationships),
    }),
    ...(graphView && { graphView }),
  };
};

const joinGraphs = (
  left: GraphViewLayout | undefined,
  right: GraphViewLayout | undefined,
): GraphViewLayout | undefined =>
  left && right
    ? {
        ...left,
        erd: joinBoxes(left.erd, right.erd),
        buckets: joinBoxes(left.buckets, right.buckets),
        decorativeSymbols: joinBoxes(left.decorativeSymbols, right.decorativeSymbols),
      }
    : (left ?? right);
