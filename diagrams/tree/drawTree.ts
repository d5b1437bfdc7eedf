import type { IdPath } from '../../model/ids.ts';
import type { Drawer } from '../drawing.ts';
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

/** Draws a tree without collapsed or selected nodes. */
const drawWholeTree = (request: WholeTree): ReturnType<Drawer> => {
  const tree = createTree({ ...request, display: getTreeDisplay(request.options) });
  const look = { color: getTreeColor(request, request.path), selected: new Set<never>() };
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
