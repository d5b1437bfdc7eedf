import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdBox, Point } from '../../model/layout.ts';

interface NestedTree {
  readonly box: ErdBox;
  readonly children: readonly NestedTree[];
}

interface NestedTreeRequest {
  readonly entities: readonly Entity[];
  readonly boxes: readonly ErdBox[];
  /** The entity around all others. Its box stays where it is. */
  readonly rootId: Id;
  /** To the right of their parents, instead of below them. */
  readonly isVertical?: boolean;
}

/** Room between two boxes. */
const gap = 30;
const edge = 40;

/** Places for the boxes of entities that are nested in one: below their parents, side by side. */
export const placeNestedTree = ({
  entities,
  boxes,
  rootId,
  isVertical = false,
}: NestedTreeRequest): ReadonlyMap<Id, Point> => {
  const root = growTree({ entities, boxes, id: rootId, passed: new Set() });
  const places = new Map<Id, Point>();
  if (!root || root.children.length === 0) return places;

  // Across the tree children stand side by side; along it each follows its parent.
  const sizeAcross = ({ width, height }: ErdBox): number => (isVertical ? height : width);
  const sizeAlong = ({ width, height }: ErdBox): number => (isVertical ? width : height);
  const measure = ({ box, children }: NestedTree): number =>
    Math.max(sizeAcross(box) + gap, sum(children.map(measure)));
  const place = ({ box, children }: NestedTree, center: number, along: number): void => {
    const across = center - sizeAcross(box) / 2;
    places.set(box.id, isVertical ? { x: along, y: across } : { x: across, y: along });
    let start = center - sum(children.map(measure)) / 2;
    for (const child of children) {
      const room = measure(child);
      place(child, start + room / 2, along + sizeAlong(box) + gap);
      start += room;
    }
  };
  const { x, y } = root.box;
  place(root, (isVertical ? y : x) + sizeAcross(root.box) / 2, isVertical ? x : y);

  const [left, top] = [leastOf(places, 'x'), leastOf(places, 'y')];
  const shift = { x: left < 0 ? edge - left : 0, y: top < 0 ? edge - top : 0 };
  return new Map([...places].map(([id, point]) => [id, { x: point.x + shift.x, y: point.y + shift.y }]));
};

interface Growth extends Pick<NestedTreeRequest, 'entities' | 'boxes'> {
  readonly id: Id;
  /** A damaged file may nest entities in a circle. */
  readonly passed: Set<Id>;
}

const growTree = ({ id, passed, ...request }: Growth): NestedTree | undefined => {
  const box = indexById(request.boxes).get(id);
  if (!box || passed.has(id)) return undefined;
  passed.add(id);
  const { childCollection = [] } = indexById(request.entities).get(id) ?? {};
  return { box, children: childCollection.flatMap((child) => growTree({ ...request, id: child, passed }) ?? []) };
};

const sum = (numbers: readonly number[]): number => numbers.reduce((total, number) => total + number, 0);
const leastOf = (places: ReadonlyMap<Id, Point>, key: keyof Point): number =>
  Math.min(...[...places.values()].map((point) => point[key]));
