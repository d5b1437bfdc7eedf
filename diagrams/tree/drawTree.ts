import type { IdPath } from '../../model/ids.ts';
import type { Drawer } from '../drawing.ts';
import { enlarge } from '../geometry/rectangles.ts';
import { SvgPen } from '../paint/svgPen.ts';
import { themes, type Theme } from '../paint/theme.ts';
import { fontRuler as ruler } from '../scene/fonts.ts';
import { paintTree } from './paintTree.ts';
import { createTree } from './tree.ts';
import { getTreeColor, getTreeDisplay, getTreePath, type TreeSource } from './treeSource.ts';

interface WholeTree extends TreeSource {
  /** To an entity, a view, a graph's edge, a block of definitions, or any field or definition. */
  readonly path: IdPath;
  /** How many levels are shown below the root; all when left out. */
  readonly levels?: number;
}

/** The tree of the entity, view, edge or block of definitions that has the diagram's id. */
export const drawTree: Drawer = (request) =>
  drawWholeTree({ ...request, path: getTreePath(request.model, request.diagramId ?? '') });

const margin = 16;

/** A tree as the text of an SVG file. Nothing when the path leads nowhere. */
export const drawTreeSvg = ({
  theme = themes.light,
  scale,
  ...request
}: WholeTree & { readonly theme?: Theme; readonly scale?: number }): string | undefined => {
  const { area: painted, paint } = drawWholeTree(request);
  if (!painted) return undefined;

  const area = enlarge(painted, margin);
  const pen = new SvgPen(area);
  pen.fillStyle = theme.canvas;
  pen.fillRect(area.x, area.y, area.width, area.height);
  paint({ pen, view: { x: area.x, y: area.y, zoom: 1 }, size: area, pixelRatio: 1, theme, ruler });

  return pen.print(scale);
};

/** Nothing is collapsed or selected. */
const drawWholeTree = (request: WholeTree): ReturnType<Drawer> => {
  const tree = createTree({ ...request, display: getTreeDisplay(request.options) });
  const look = { color: getTreeColor(request, request.path), selected: new Set<never>() };
  return { area: tree?.boundaries, paint: (sheet) => tree && paintTree({ ...sheet, ...look }, tree) };
};
