import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { repairInSlices } from '../../formats/modelFile/repairs/repairDocument.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { DiagramViewLayout, ErdLayout, GraphViewLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';
import { omit } from '../../model/objects.ts';
import { uncover } from './uncover.ts';

interface Merged {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly left: Document;
  readonly right: ErdLayout;
}

/** Every object stands where the left side has it, and one that only the right side has, where that does. */
export function* mergeLayouts({ target, model, left, right }: Merged): Sliced<Document> {
  const layout = joinLayouts(omit(left.layout, selectionKeys), right);
  const merged = yield* repairInSlices({ model, layout }, target);
  // Both sides may have put something new at the same place, or into containers side by side. The left model tells what is
  // new: its layout may follow both sides already.
  const listKnown = (diagramId: Id | undefined): readonly Id[] =>
    diagramId ? listShown(left.model, diagramId) : getTopItems(left.model).map(({ id }) => id);
  return { ...merged, layout: uncover({ ...merged, listKnown, from: right }) };
}

/** The left one, and in it what only the right one has. */
export const joinLayouts = (left: ErdLayout, right: ErdLayout): ErdLayout => {
  const diagramViews = joinBoxes(left.diagramViews, right.diagramViews).map((view) =>
    joinView(indexById(left.diagramViews).get(view.id) ?? view, indexById(right.diagramViews).get(view.id) ?? view),
  );
  const graphView = joinGraphs(left.graphView, right.graphView);
  return {
    ...left,
    erd: joinBoxes(left.erd, right.erd),
    buckets: joinBoxes(left.buckets, right.buckets),
    decorativeSymbols: joinBoxes(left.decorativeSymbols, right.decorativeSymbols),
    ...(diagramViews.length > 0 && { diagramViews }),
    ...(graphView && { graphView }),
    ...((left.options ?? right.options) && { options: joinBoxes(left.options, right.options) }),
  };
};

const listShown = ({ diagramViews }: Model, diagramId: Id): readonly Id[] => {
  const { entities = [], buckets = [] } = indexById(diagramViews).get(diagramId) ?? {};
  return [...entities, ...buckets];
};

/** What a person had selected in one of the files means nothing here. */
const selectionKeys = ['activeRelationship', 'selectedRelationshipIds', 'selectedCollections', 'expandCollections'];

const joinBoxes = <Box extends { readonly id: Id }>(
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
