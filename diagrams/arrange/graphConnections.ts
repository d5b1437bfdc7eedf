import type { RelationshipRecord } from '../../model/relationship.ts';
import { getBoundaries } from '../geometry/rectangles.ts';
import type { ErdBox } from '../../model/layout.ts';
import type { PlacedBox } from './arrange.ts';
import { arrangeInGrid, columnGap, rowGap } from './grid.ts';

/** A column with more edges than this would be higher than the entities around it. */
const mostInColumn = 18;

/**
 * Arranges entities in a grid. Edges that have boxes of their own stand beside the first of their two entities, so that
 * their lines are short: there the grid keeps room for them.
 */
export const distributeGraphConnections = (
  boxes: readonly ErdBox[],
  relationships: readonly RelationshipRecord[],
): readonly PlacedBox[] => {
  const ends = new Map(relationships.map((relationship) => [relationship.id, relationship]));
  const edges = boxes.filter(({ id }) => ends.has(id));
  if (edges.length === 0) return arrangeInGrid(boxes, relationships);

  const edgesOf = Map.groupBy(edges, ({ id }) => ends.get(id)?.parentCollection ?? '');
  const blocks = boxes
    .filter(({ id }) => !ends.has(id))
    .map((entity) => createBlock(entity, edgesOf.get(entity.id) ?? []));
  const blocksById = new Map(blocks.map((block) => [block.id, block]));

  return arrangeInGrid(blocks, relationships).flatMap(({ id, x, y }) =>
    (blocksById.get(id)?.members ?? []).map((member) => ({ id: member.id, x: x + member.x, y: y + member.y })),
  );
};

interface Block extends ErdBox {
  /** An entity and its edges, from the upper left corner of both. */
  readonly members: readonly PlacedBox[];
}

/** Columns of edges to the right of an entity. The lower of the two stands in the middle of the higher. */
const createBlock = (entity: ErdBox, edges: readonly ErdBox[]): Block => {
  const columnCount = Math.ceil(edges.length / mostInColumn);
  const columnLength = Math.ceil(edges.length / Math.max(1, columnCount));
  const placed: ErdBox[] = [];
  let x = entity.width + columnGap;
  for (let column = 0; column < columnCount; column += 1) {
    const inColumn = edges.slice(column * columnLength, (column + 1) * columnLength);
    const width = Math.max(...inColumn.map((edge) => edge.width));
    let y = 0;
    for (const edge of inColumn) {
      placed.push({ ...edge, x: x + Math.ceil((width - edge.width) / 2), y });
      y += edge.height + rowGap;
    }
    x += width + columnGap;
  }
  const { height: edgesHeight = 0 } = getBoundaries(placed) ?? {};
  const height = Math.max(entity.height, edgesHeight);
  const lower = (inner: number): number => Math.round((height - inner) / 2);
  const members = [
    { id: entity.id, x: 0, y: lower(entity.height) },
    ...placed.map((edge) => ({ id: edge.id, x: edge.x, y: edge.y + lower(edgesHeight) })),
  ];

  return { id: entity.id, x: 0, y: 0, width: x - columnGap, height, members };
};
