import type { IdPath } from '../../model/ids.ts';
import type { Rectangle } from '../../model/layout.ts';
import type { Drawer, Drawing } from '../drawing.ts';
import { enlarge } from '../geometry/rectangles.ts';
import { createSightFinder } from '../paint/sightFinder.ts';
import { themes, type Theme } from '../paint/theme.ts';
import { writeSvg } from '../paint/writeSvg.ts';
import { createGridOf } from '../scene/grid.ts';
import type { Reword } from './faces.ts';
import { paintTree } from './paintTree.ts';
import { createTree, type TreeNode } from './tree.ts';
import { getTreeColor, getTreeDisplay, getTreePath, type TreeSource } from './treeSource.ts';

interface WholeTree extends TreeSource {
  /** The path to an entity, a view, a graph's edge, a block of definitions, or any field or definition. */
  readonly path: IdPath;
  /** The number of levels below the root. By default, all are shown. */
  readonly levels?: number;
  readonly reword?: Reword;
}

/** Draws the tree of the entity, view, edge or block of definitions with the diagram's id. */
export const drawTree: Drawer = (request) =>
  drawWholeTree({ ...request, path: getTreePath(request.model, request.diagramId ?? '') });

const margin = 16;

/** Draws a tree as an SVG file. Returns undefined if the path is invalid. */
export const drawTreeSvg = ({
  theme = themes.light,
  scale,
  ...request
}: WholeTree & { readonly theme?: Theme; readonly scale?: number }): string | undefined => {
  const { area, paint } = drawWholeTree(request);
  return area && writeSvg({ area: enlarge(area, margin), paint }, { theme, scale });
};

/** A higher tree would be too small to read on one page. */
const highestOnOnePage = 2000;
const stripHeight = 100;

/** The same for a page that may be printed: a high tree is a row of pictures, so that pages end between its nodes. */
export const drawTreeInStrips = (request: WholeTree): string | undefined => {
  const tree = createWholeTree(request);
  if (!tree) return undefined;
  const whole = enlarge(tree.boundaries, margin);
  const strips = whole.height > highestOnOnePage ? cutBetween(tree.nodes, whole) : [whole];
  const look = getLook(request);
  const draw = (area: Rectangle, index: number): string => {
    const nodes = tree.nodes.filter(({ y }) => y >= area.y && y < area.y + area.height);
    const paint: Drawing['paint'] = (sheet) => paintTree({ ...sheet, ...look }, tree, nodes);
    return writeSvg({ area, paint }, { theme: themes.light, idPrefix: `${index}.` });
  };
  return strips.map(draw).join('');
};

const cutBetween = (nodes: readonly Rectangle[], { x, y, width, height }: Rectangle): readonly Rectangle[] => {
  const strips: Rectangle[] = [];
  for (let top = y; top < y + height;) {
    let end = top + stripHeight;
    const findCut = () => nodes.find((node) => node.y < end && node.y + node.height > end);
    for (let node = findCut(); node; node = findCut()) end = node.y + node.height + 1;
    end = Math.min(end, y + height);
    strips.push({ x, y: top, width, height: end - top });
    top = end;
  }
  return strips;
};

const getLook = (request: WholeTree) => ({
  color: getTreeColor(request, request.path),
  selected: new Set<never>(),
});

const createWholeTree = (request: WholeTree) => createTree({ ...request, display: getTreeDisplay(request.options) });

/** Draws a tree without collapsed or selected nodes. */
const drawWholeTree = (request: WholeTree): ReturnType<Drawer> => {
  const tree = createWholeTree(request);
  const look = getLook(request);
  const findInSight = createSightFinder(
    tree?.nodes ?? [],
    createGridOf<TreeNode>((node) => node),
    tree?.boundaries,
  );
  return {
    area: tree?.boundaries,
    paint: (sheet) => tree && paintTree({ ...sheet, ...look }, tree, findInSight(sheet)),
  };
};
