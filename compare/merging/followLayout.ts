import { isEqual, isRecordOrList } from '../../common/records.ts';
import { getAllBoxesFromDbLevel, getContainerBoxes } from '../../diagrams/layout/containers.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdLayout } from '../../model/layout.ts';
import { isRecord, pick } from '../../model/objects.ts';
import { joinLayouts } from './mergeLayouts.ts';
import { partMoved, uncover } from './uncover.ts';

/**
 * How both sides have it together: each box where it was put by whoever moved it, and by both, where the left has it. What
 * the right side has deleted may stay.
 */
export const followLayout = (base: ErdLayout, { model, layout: left }: Document, right: ErdLayout): ErdLayout => {
  const followed = joinLayouts(follow(base, left, withBoxesOf(left, right)) as ErdLayout, left);
  const listKnown = (diagramId: Id | undefined): readonly Id[] =>
    [base, right].flatMap((side) =>
      [...getAllBoxesFromDbLevel(side, diagramId), ...getContainerBoxes(side, diagramId)].map(({ id }) => id),
    );
  const layout = partMoved({ model, layout: followed, left, right });
  return joinLayouts(uncover({ model, layout, listKnown, from: left }), right);
};

/** What is new on the right side finds its place when all is merged. */
const withBoxesOf = (left: ErdLayout, right: ErdLayout): ErdLayout => {
  const keep = <Box extends WithId>(boxes: readonly Box[], own: readonly WithId[] = []): readonly Box[] =>
    boxes.filter(({ id }) => indexById(own).has(id));
  const views = indexById(left.diagramViews);
  return {
    ...right,
    erd: keep(right.erd, left.erd),
    decorativeSymbols: keep(right.decorativeSymbols, left.decorativeSymbols),
    ...(right.diagramViews && {
      diagramViews: right.diagramViews.map((view) => ({
        ...view,
        entities: keep(view.entities, views.get(view.id)?.entities),
      })),
    }),
  };
};

const follow = (base: unknown, left: unknown, right: unknown): unknown => {
  if (isEqual(left, base)) return right;
  if (isEqual(right, base) || !isRecordOrList(left) || !isRecordOrList(right)) return left;
  if (isListWithIds(left) && isListWithIds(right)) return followLists(isListWithIds(base) ? base : [], left, right);
  if (!isRecord(left) || !isRecord(right)) return left;

  const before = isRecord(base) ? base : {};
  const keys = new Set([...Object.keys(left), ...Object.keys(right)]);
  const entries = [...keys].map((key) => [key, follow(before[key], left[key], right[key])]);
  // A place is one thing: the side of one person and the height of the other is where nobody has put the box.
  const isMoved = left['x'] !== before['x'] || left['y'] !== before['y'];
  return {
    ...Object.fromEntries(entries.filter(([, value]) => value !== undefined)),
    ...(isMoved && pick(left, ['x', 'y'])),
  };
};

interface WithId {
  readonly id: string;
}

const isListWithIds = (value: unknown): value is readonly WithId[] =>
  Array.isArray(value) && value.every((item) => isRecord(item) && typeof item['id'] === 'string');

const followLists = (
  base: readonly WithId[],
  left: readonly WithId[],
  right: readonly WithId[],
): readonly unknown[] => {
  const index = (list: readonly WithId[]) => new Map(list.map((item) => [item.id, item]));
  const [before, others] = [index(base), index(right)];
  const own = new Set(left.map(({ id }) => id));
  return [
    ...left.map((item) => follow(before.get(item.id), item, others.get(item.id) ?? item)),
    ...right.filter(({ id }) => !own.has(id) && !before.has(id)),
  ];
};
