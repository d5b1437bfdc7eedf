import { indexById } from '../../model/indexById.ts';
import type { Id } from '../../model/ids.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getBoundaries } from '../geometry/rectangles.ts';
import { findDiagramView } from '../../model/layoutLists.ts';
import type {
  AnnotationBox,
  ContainerBox,
  ErdBox,
  ErdLayout,
  ErdMeasures,
  GraphNode,
  Point,
  Rectangle,
  Size,
} from '../../model/layout.ts';

/** Where new boxes go: under the pointer, or at the next free corner in sight. */

/** The boxes of one diagram, as far as new ones must keep clear of them. */
interface BoxHolder {
  readonly erd: readonly (ErdBox | GraphNode)[];
  readonly buckets?: readonly ContainerBox[];
  readonly decorativeSymbols?: readonly AnnotationBox[];
}

interface ShownDiagram {
  readonly layout: ErdLayout;
  readonly diagramId?: Id;
  readonly isGraph?: boolean;
}

export const getDbLevelEntities = ({ layout, diagramId, isGraph }: ShownDiagram): BoxHolder => {
  if (diagramId) {
    const { entities = [], buckets = [], decorativeSymbols = [] } = findDiagramView(layout, diagramId) ?? {};
    return { erd: entities, buckets, decorativeSymbols };
  }

  return (isGraph && layout.graphView) || layout;
};

interface PutRequest {
  readonly measures: ErdMeasures;
  readonly start?: Point;
  readonly containerId?: Id;
}

/** The first corner, from the start on and down to the right, that no box has. */
export const calcCollectionPutPosition = (holder: BoxHolder, request: PutRequest): Point =>
  findFreeCorner(getCorners(holder.erd), request.start ?? getStart(holder, request));

const getStart = (holder: BoxHolder, { measures, containerId }: PutRequest): Point => {
  const container = containerId ? holder.buckets?.find(({ id }) => id === containerId) : undefined;
  const inset = getContainerInset(measures);

  return container ? { x: container.x + inset, y: container.y + inset } : getCollectionInitialPosition(measures);
};

const gap = 20;

/** A free place in a container that has members already: below all of them. */
export const calcDecorativeSymbolPutPosition = (
  container: Point,
  members: readonly Rectangle[],
  measures: Pick<ErdMeasures, 'padding'>,
): Point => {
  const area = getBoundaries(members);
  const inset = getContainerInset(measures);

  return area ? { x: area.x, y: area.y + area.height + gap } : { x: container.x + inset, y: container.y + inset };
};

/** The room between a container's edge and its members. */
export const getContainerInset = ({ padding }: Pick<ErdMeasures, 'padding'>): number => 0.8 * padding;

export const getCollectionInitialPosition = ({ padding }: ErdMeasures): Point => ({ x: padding, y: padding });

const step = 20;
const cornerKey = ({ x, y }: Point): string => `${x} ${y}`;
const getCorners = (boxes: readonly Point[]): Set<string> => new Set(boxes.map(cornerKey));

const findFreeCorner = (taken: ReadonlySet<string>, { x, y }: Point): Point => {
  let corner = { x, y };
  while (taken.has(cornerKey(corner))) corner = { x: corner.x + step, y: corner.y + step };

  return corner;
};

interface SeveralBoxes<Item> {
  readonly entities: readonly Item[];
  readonly size?: Size;
  readonly measures: ErdMeasures;
  /** How many fields, at all depths, an entity's box has to hold. */
  readonly countFields: (entity: Item) => number;
}

/** Boxes for entities that arrive together: a run down to the right, from the first free corner. */
export const calcCollectionPutPositions = <Item extends { readonly id: Id }>(
  holder: BoxHolder,
  { entities, size, measures, countFields }: SeveralBoxes<Item>,
): readonly ErdBox[] => {
  const taken = getCorners(holder.erd);
  const { width, height } = size ?? {
    width: measures.defaultCollectionWidth,
    height: measures.defaultCollectionHeight,
  };
  let start = getCollectionInitialPosition(measures);

  return entities.map((entity) => {
    const corner = findFreeCorner(taken, start);
    taken.add(cornerKey(corner));
    start = corner;

    return { ...corner, id: entity.id, width, height: Math.max(height, Math.round(31 + 14 * countFields(entity))) };
  });
};

interface Sight {
  /** How far the diagram is scrolled, in pixels. */
  readonly viewPosition: Point;
  readonly zoom: number;
}

/** A point of the diagram near the upper left corner of what is in sight. */
const getPositionInTheView = ({ viewPosition, zoom }: Sight, measures: ErdMeasures): Point => ({
  x: Math.max(measures.padding, Math.round((viewPosition.x + step) / zoom)),
  y: Math.max(measures.padding, Math.round((viewPosition.y + step) / zoom)),
});

interface NewObject extends Sight {
  readonly holder: BoxHolder;
  readonly measures: ErdMeasures;
  readonly category: ItemCategory;
  /** Where the pointer was last, in canvas units. */
  readonly mousePosition?: Partial<Point>;
  /** Only the pointer may give a place. */
  readonly skipCalculations?: boolean;
}

export const getEntityRelativePosition = (request: NewObject): Point | undefined => {
  const { holder, measures, category, mousePosition, skipCalculations } = request;
  const { x, y } = mousePosition ?? {};
  if (typeof x === 'number' && typeof y === 'number') return { x, y };
  if (skipCalculations) return undefined;

  const neighbours = getNeighbours(holder, category);
  const start = getPositionInTheView(request, measures);
  return neighbours && findFreeCorner(getCorners(neighbours), start);
};

const getNeighbours = (holder: BoxHolder, category: ItemCategory): readonly Point[] | undefined => {
  switch (category) {
    case 'decorativeSymbol':
      return holder.decorativeSymbols ?? [];
    case 'bucket':
      return holder.buckets ?? [];
    case 'view':
    case 'collection':
      return holder.erd;
    default:
      return undefined;
  }
};

/** A graph connection's box stands in the gap between the boxes that it connects. */
export const getGraphConnectionRelativePosition = (
  { parentCollection, childCollection }: Pick<RelationshipRecord, 'parentCollection' | 'childCollection'>,
  { layout, measures, ...sight }: Sight & { readonly layout: ErdLayout; readonly measures: ErdMeasures },
): Point => {
  const boxes = indexById(layout.erd);
  const parent = boxes.get(parentCollection ?? '');
  const child = boxes.get(childCollection ?? '');
  const start = getPositionInTheView(sight, measures);
  const taken = getCorners(layout.erd);
  if (!parent || !child) return findFreeCorner(taken, start);

  const middle = (axis: 'x' | 'y', size: 'width' | 'height'): number => {
    const [near, far] = child[axis] < parent[axis] ? [child, parent] : [parent, child];
    const between = (near[axis] + near[size] + far[axis]) / 2;
    return Number.isNaN(between) ? start[axis] : between;
  };

  return findFreeCorner(taken, { x: middle('x', 'width'), y: middle('y', 'height') });
};
