import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdBox, Point, Size } from '../../model/layout.ts';
import { getBoundaries, moveBy } from '../geometry/rectangles.ts';
import { isStacked, type TreeLook } from '../layout/nesting.ts';

/** A box with its descendants, or several of them below each other. */
interface NestedTree extends Size {
  /** The places of the boxes, relative to the upper left corner. */
  readonly boxes: readonly ErdBox[];
  readonly children: readonly NestedTree[];
}

interface NestedTreeRequest extends TreeLook {
  readonly entities: readonly Entity[];
  readonly boxes: readonly ErdBox[];
  /** The entity that contains all others. Its box stays at its place. */
  readonly rootId: Id;
}

/** The extent of a tree on both sides of its root's centre. */
interface Reach {
  readonly before: number;
  readonly after: number;
}

/** The distance between two boxes. */
const gap = 30;
const subclassGap = 100;
const edge = 40;

/** Places the boxes of nested entities below their parents or to the right of them. */
export const placeNestedTree = (request: NestedTreeRequest): ReadonlyMap<Id, Point> => {
  const rootBox = indexById(request.boxes).get(request.rootId);
  const root = rootBox && growTree(rootBox, request, new Set([rootBox.id]));
  if (!root?.children.length || !rootBox) return new Map();

  // Children are placed beside each other across the direction of the tree, and after their parent along it.
  const isVertical = request.nestedLayout === 'vertical';
  const [across, along] = isVertical ? (['height', 'width'] as const) : (['width', 'height'] as const);
  const measureRow = ({ children }: NestedTree): Reach => {
    const reaches = children.map(measure);
    const sides = reaches.flatMap(({ before, after }) => [before, after]);
    // For an odd number of subclasses, the line to the middle one must be straight.
    const isAligned = request.hasSubclasses && children.length % 2 === 1;
    const before = isAligned ? sum(sides.slice(0, children.length)) : sum(sides) / 2;
    return { before, after: sum(sides) - before };
  };
  const measure = (tree: NestedTree): Reach => {
    const half = (tree[across] + gap) / 2;
    const { before, after } = measureRow(tree);
    return { before: Math.max(half, before), after: Math.max(half, after) };
  };
  const place = (tree: NestedTree, center: number, depth: number): readonly ErdBox[] => {
    const side = center - tree[across] / 2;
    const placed = tree.boxes.map((box) => moveBy(box, isVertical ? { x: depth, y: side } : { x: side, y: depth }));
    let start = center - measureRow(tree).before;
    for (const child of tree.children) {
      const { before, after } = measure(child);
      placed.push(...place(child, start + before, depth + tree[along] + (request.hasSubclasses ? subclassGap : gap)));
      start += before + after;
    }
    return placed;
  };
  const { x, y } = rootBox;
  const boxes = place(root, (isVertical ? y : x) + root[across] / 2, isVertical ? x : y);

  const { x: left, y: top } = getBoundaries(boxes) ?? rootBox;
  const shift = { x: left < 0 ? edge - left : 0, y: top < 0 ? edge - top : 0 };
  return new Map(boxes.map((box) => [box.id, { x: box.x + shift.x, y: box.y + shift.y }]));
};

/**
 * Creates the tree of an entity.
 * @param passed the entities above it, since a damaged file may nest entities in a circle
 */
const growTree = (box: ErdBox, request: NestedTreeRequest, passed: Set<Id>): NestedTree => {
  const entities = indexById(request.entities);
  const boxes = indexById(request.boxes);
  const children = (entities.get(box.id)?.childCollection ?? []).flatMap((id) => {
    // An entity with several parents is placed with the first one.
    const { parentCollection: parent = box.id } = entities.get(id) ?? {};
    if (passed.has(id) || (parent !== box.id && boxes.has(parent))) return [];
    passed.add(id);
    return boxes.get(id) ?? [];
  });
  const { stacked, spread = [] } = Object.groupBy(children, ({ id }) =>
    isStacked(entities.get(id), request.nestedLayout) ? 'stacked' : 'spread',
  );

  return {
    ...stack([box]),
    children: [...spread.map((child) => growTree(child, request, passed)), ...(stacked ? [stack(stacked)] : [])],
  };
};

/** Places trees directly below each other, centred on the widest one. */
const stack = (members: readonly ErdBox[]): NestedTree => {
  const width = Math.max(...members.map((box) => box.width));
  let height = 0;
  const boxes = members.map((box) => {
    height += box.height;
    return { ...box, x: (width - box.width) / 2, y: height - box.height };
  });
  return { boxes, width, height, children: [] };
};

const sum = (numbers: readonly number[]): number => numbers.reduce((total, number) => total + number, 0);
