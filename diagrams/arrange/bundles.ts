import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdBox } from '../../model/layout.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getBoundaries, moveBy } from '../geometry/rectangles.ts';
import type { TreeLook } from '../layout/nesting.ts';
import { columnGap, rowGap } from './grid.ts';
import { placeNestedTree } from './nestedTree.ts';

/** Boxes with fixed places relative to each other, which are arranged like one box. */
export interface Bundle extends ErdBox {
  /** The members' places, relative to the upper left corner. */
  readonly members: readonly ErdBox[];
}

interface BundleRequest extends TreeLook {
  readonly boxes: readonly ErdBox[];
  readonly entities: readonly Entity[];
  readonly relationships: readonly RelationshipRecord[];
}

/**
 * Combines boxes: nested entities form a tree with their parent, and boxes of edges are placed beside the entity where
 * the edge begins.
 */
export const bundleBoxes = (request: BundleRequest): readonly Bundle[] => {
  const { boxes, relationships } = request;
  const getStart = ({ id }: ErdBox): Id => indexById(relationships).get(id)?.parentCollection ?? '';
  const isEdge = (box: ErdBox): boolean => indexById(boxes).has(getStart(box));
  const edgesOf = Map.groupBy(boxes.filter(isEdge), getStart);

  return findFamilies({ ...request, boxes: boxes.filter((box) => !isEdge(box)) }).map((family) => {
    const edges = family.members.flatMap(({ id }) => edgesOf.get(id) ?? []);
    return edges.length > 0 ? addEdges(family, edges) : family;
  });
};

export const createBundle = (id: Id, boxes: readonly ErdBox[]): Bundle => {
  const { x = 0, y = 0, width = 0, height = 0 } = getBoundaries(boxes) ?? {};
  return { id, x: 0, y: 0, width, height, members: boxes.map((box) => moveBy(box, { x: -x, y: -y })) };
};

export const unbundle = (bundle: Bundle): readonly ErdBox[] => bundle.members.map((box) => moveBy(box, bundle));

const findFamilies = ({ boxes, entities, ...look }: BundleRequest): readonly Bundle[] => {
  const known = indexById(boxes);
  const nested = new Set(boxes.flatMap(({ id }) => indexById(entities).get(id)?.childCollection ?? []));
  const taken = new Set<Id>();

  // Nested entities come last. They are only left over if a damaged file nests them in a circle.
  return [...boxes.filter(({ id }) => !nested.has(id)), ...boxes.filter(({ id }) => nested.has(id))].flatMap((root) => {
    if (taken.has(root.id)) return [];
    const tree = [...placeNestedTree({ ...look, entities, boxes, rootId: root.id })];
    const members = tree.flatMap(([id, place]) => {
      const box = known.get(id);
      return box && !taken.has(id) ? [{ ...box, ...place }] : [];
    });
    for (const { id } of [root, ...members]) taken.add(id);
    return [createBundle(root.id, members.length > 0 ? members : [root])];
  });
};

/** The largest number of edges in a column, so that it isn't higher than the entities around it. */
const mostInColumn = 18;

/** Adds columns of edges to the right of an entity. Both are centred vertically. */
const addEdges = (family: Bundle, edges: readonly ErdBox[]): Bundle => {
  const columnLength = Math.ceil(edges.length / Math.ceil(edges.length / mostInColumn));
  const placed: ErdBox[] = [];
  let x = family.width + columnGap;
  for (let first = 0; first < edges.length; first += columnLength) {
    const inColumn = edges.slice(first, first + columnLength);
    const width = Math.max(...inColumn.map((edge) => edge.width));
    let y = 0;
    for (const edge of inColumn) {
      placed.push({ ...edge, x: x + Math.ceil((width - edge.width) / 2), y });
      y += edge.height + rowGap;
    }
    x += width + columnGap;
  }
  const y = Math.round(((getBoundaries(placed)?.height ?? 0) - family.height) / 2);

  return createBundle(family.id, [...unbundle({ ...family, y }), ...placed]);
};
