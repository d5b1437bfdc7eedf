/*
 * Works out where each name on a graph stands, for editing it and for the list that assistive
 * tools read. Nodes, containers and notes use their own area, while a line is reduced to the part
 * around its middle that its name covers. The name lister joins these areas with spoken labels and
 * is memoized by scene.
 */
import { memoize } from '../../../common/memoize.ts';
import { getCentre } from '../../../diagrams/geometry/rectangles.ts';
import type { GraphItem, GraphScene, SceneEdge } from '../../../diagrams/graph/graphScene.ts';
import { fontRuler as ruler } from '../../../diagrams/scene/fonts.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Point, Rectangle } from '../../../model/layout.ts';
import { findPaintedName } from '../canvas/nameEdit.ts';
import type { BoxName } from '../stage/nameList.tsx';

/** Where the names on a graph stand, and what assistive tools say. */

/** A line is where its name is. */
export const getArea = (item: GraphItem): Rectangle => (item.kind === 'edge' ? getNameArea(item) : item);

/** The name may be turned as the line is. */
const getNameArea = ({ edge, middle, width, height }: SceneEdge): Rectangle => {
  // The part of the line's length that the name takes, at most all of it. A line spanning 300 by
  // 400 is 500 long; a name 100 wide takes 0.2 of it, so the area is 16 + 60 by 16 + 80.
  const share = Math.min(1, ruler.measure(edge.name, 'label') / Math.hypot(width, height));
  return around(middle, 16 + share * width, 16 + share * height);
};

export const findName = (item: GraphItem) => {
  // At least 140 wide, so that a small circle still leaves room to type.
  if (item.kind === 'node')
    return { name: item.title, isTitle: true, area: around(getCentre(item), Math.max(140, item.width), 21) };
  // A line that stands for no relationship gives undefined, and so can't be renamed.
  if (item.kind === 'edge')
    return item.edge.relationship && { name: item.edge.name, isTitle: false, area: around(item.middle, 180, 20) };
  return findPaintedName({ item, row: undefined, ruler });
};

const around = ({ x, y }: Point, width: number, height: number): Rectangle => ({
  x: x - width / 2,
  y: y - height / 2,
  width,
  height,
});

/** @param describeNode what is said after the name of a node */
export const createNameLister = (describeNode: (relationships: number) => string) =>
  memoize(({ nodes, edges, containers, annotations }: GraphScene): readonly BoxName[] => {
    const counts = new Map<Id, number>();
    // The set makes a line from a node to itself count once for that node.
    for (const { edge } of edges)
      for (const id of new Set([edge.from, edge.to])) counts.set(id, (counts.get(id) ?? 0) + 1);
    const getTitle = (id: Id): string | undefined => indexById(nodes).get(id)?.title;
    const name = (item: GraphItem, label: string): BoxName => ({ ...getArea(item), id: item.id, label });

    // For a node named Film with two lines, the label is "Film, " and then whatever `describeNode`
    // gives for 2.
    return [
      ...nodes.map((node) => name(node, `${node.title}, ${describeNode(counts.get(node.id) ?? 0)}`)),
      ...edges.map((item) => name(item, `${item.edge.name}, ${getTitle(item.edge.from)} → ${getTitle(item.edge.to)}`)),
      ...containers.map((container) => name(container, container.title)),
      ...annotations.map((annotation) => name(annotation, findName(annotation)?.name ?? '')),
    ];
  });
