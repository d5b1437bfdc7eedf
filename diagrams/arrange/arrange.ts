import potpack from 'potpack';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getBoundaries } from '../geometry/rectangles.ts';
import { groupByContainer, noContainer } from '../layout/containers.ts';
import { getContainerInset } from '../layout/putPosition.ts';
import type { ErdBox, ErdMeasures, Point } from '../../model/layout.ts';
import { distributeGraphConnections } from './graphConnections.ts';

export interface PlacedBox extends Point {
  readonly id: Id;
}

/** Places the boxes of one container in layers, from parents to children. It may take long, so it runs elsewhere. */
export type ArrangeInLayers = (
  boxes: readonly ErdBox[],
  relationships: readonly RelationshipRecord[],
) => Promise<readonly PlacedBox[]>;

export interface ArrangeRequest {
  /** The boxes that move, in the sizes that they have. */
  readonly boxes: readonly ErdBox[];
  readonly model: Pick<
    Model,
    'buckets' | 'collections' | 'views' | 'relationships' | 'graphConnections' | 'decorativeSymbols'
  >;
  /** What the target is like: its graphs and nested collections are always arranged in a grid. */
  readonly features: { readonly graphDB: boolean; readonly nestedCollections: boolean };
  readonly measures: Pick<ErdMeasures, 'padding'>;
  /** Where the arrangement begins; by default in the upper left corner of the canvas. */
  readonly origin?: Point;
  readonly arrangeInLayers: ArrangeInLayers;
}

/** Arranges the boxes of each container by themselves, and then the containers so that none overlap. */
export const arrangeBoxes = async (request: ArrangeRequest): Promise<readonly PlacedBox[]> => {
  const { boxes, model, measures } = request;
  const { origin = { x: measures.padding, y: measures.padding } } = request;
  const groups = [...groupByContainer(boxes, model)];
  const arranged = await Promise.all(
    groups.map(async ([containerId, members]) => arrangeGroup(request, containerId, members)),
  );

  return packGroups(arranged, measures).map(({ id, x, y }) => ({ id, x: x + origin.x, y: y + origin.y }));
};

const arrangeGroup = async (request: ArrangeRequest, containerId: Id, boxes: readonly ErdBox[]): Promise<BoxGroup> => {
  const members = indexById(boxes);
  const relationships = (request.model.relationships ?? []).filter(
    ({ parentCollection = '', childCollection = '' }) => members.has(parentCollection) && members.has(childCollection),
  );
  const isInGrid = needsGrid({ ...request.features, boxes: boxes.length, relationships: relationships.length });
  const placed = isInGrid
    ? distributeGraphConnections(boxes, relationships)
    : await request.arrangeInLayers(boxes, relationships);

  return { containerId, boxes: placed.map(({ id, x, y }) => ({ ...members.get(id), id, x, y }) as ErdBox) };
};

interface EngineQuestion {
  readonly graphDB: boolean;
  readonly nestedCollections: boolean;
  readonly boxes: number;
  readonly relationships: number;
}

const mostInLayers = 50;
const fewestRelationships = 1 / 4;

/** Layers show how a few connected boxes hang together. Many boxes, or hardly connected ones, make them too long. */
export const needsGrid = ({ graphDB, nestedCollections, boxes, relationships }: EngineQuestion): boolean =>
  graphDB || nestedCollections || boxes > mostInLayers || relationships < boxes * fewestRelationships;

interface BoxGroup {
  readonly containerId: Id;
  readonly boxes: readonly ErdBox[];
}

/** Room between the boxes of two containers, beside the room that each keeps around its own. */
const gap = 32;

const packGroups = (groups: readonly BoxGroup[], measures: Pick<ErdMeasures, 'padding'>): readonly PlacedBox[] => {
  const inset = getContainerInset(measures);
  const hasContainers = groups.some(({ containerId }) => containerId !== noContainer);
  const margin = hasContainers ? inset : 0;
  const blocks = groups.flatMap(({ boxes }) => {
    const area = getBoundaries(boxes);
    return area
      ? [{ boxes, area, w: area.width + 2 * margin + gap, h: area.height + 2 * margin + gap, x: 0, y: 0 }]
      : [];
  });
  // It sorts the list that it is given, and writes the places into its entries.
  potpack([...blocks]);

  return blocks.flatMap(({ boxes, area, x, y }) =>
    boxes.map((box) => ({
      id: box.id,
      x: Math.round(box.x - area.x + x + margin),
      y: Math.round(box.y - area.y + y + margin),
    })),
  );
};
