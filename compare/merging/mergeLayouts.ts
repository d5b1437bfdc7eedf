import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getBoundaries, intersects } from '../../diagrams/geometry/rectangles.ts';
import { settle } from '../../diagrams/layout/settle.ts';
import { findUnits, isGround, type Unit } from '../../diagrams/layout/units.ts';
import { repairInSlices } from '../../formats/modelFile/repairs/repairDocument.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { DiagramViewLayout, ErdBox, ErdLayout, GraphViewLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';
import { omit } from '../../model/objects.ts';

interface Merged {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly left: Document;
  readonly right: ErdLayout;
}

/** Every object stands where the left side has it, and one that only the right side has, where that does. */
export function* mergeLayouts({ target, model, left: own, right }: Merged): Sliced<Document> {
  const { layout: left } = own;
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
  return uncover(yield* repairInSlices({ model, layout }, target), own.model);
}

/**
 * Both sides may have put something new at the same place, or into containers side by side. What the right side has put
 * there makes way. The left model tells which that is: its layout may follow both sides already.
 */
const uncover = ({ model, layout }: Document, left: Model): Document => {
  const uncoverOn = (changed: ErdLayout, diagramId: Id | undefined): ErdLayout => {
    const shown = diagramId ? listShown(left, diagramId) : getTopItems(left).map(({ id }) => id);
    const known = new Set(shown);
    const diagram = { model, layout: changed, diagramId };
    const own = findUnits(diagram, (box) => known.has(box.id) && !isGround(model, box));
    const covering = findUnits(diagram, (box) => !isGround(model, box)).flatMap((unit) =>
      findCovering(unit, own, known),
    );
    const near = getBoundaries(covering);
    return near ? settle({ ...diagram, ids: covering.map(({ id }) => id), near }) : changed;
  };
  const diagramIds = [undefined, ...(layout.diagramViews ?? []).map(({ id }) => id)];
  return { model, layout: diagramIds.reduce(uncoverOn, layout) };
};

const listShown = ({ diagramViews }: Model, diagramId: Id): readonly Id[] => {
  const { entities = [], buckets = [] } = indexById(diagramViews).get(diagramId) ?? {};
  return [...entities, ...buckets];
};

/** New boxes and containers that cover others, or let the frame around them grow over something. */
const findCovering = (unit: Unit, own: readonly Unit[], known: ReadonlySet<Id>): readonly ErdBox[] => {
  const added = (unit.members.length > 0 ? unit.members : [unit]).filter(({ id }) => !known.has(id));
  if (added.length === 0) return [];

  const before = own.find(({ id }) => id === unit.id);
  const isGrownOver = (other: Unit): boolean =>
    other !== before && intersects(other, unit) && !(before && intersects(other, before));
  return own.some(isGrownOver) ? added : added.filter((box) => before?.members.some((other) => intersects(box, other)));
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
