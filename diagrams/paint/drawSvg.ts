import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Id } from '../../model/ids.ts';
import type { Rectangle } from '../../model/layout.ts';
import { enlarge, getBoundaries } from '../geometry/rectangles.ts';
import { isSwitchedOn } from '../layout/displayOptions.ts';
import { getDiagramContent, type DiagramSource } from '../scene/diagramContent.ts';
import { fontRuler as ruler } from '../scene/fonts.ts';
import { getHighlights, noSelection } from '../scene/highlights.ts';
import { createScene, getItemBoundaries, type Scene } from '../scene/scene.ts';
import { getColorText } from '../scene/sceneBoxes.ts';
import { getRectangleName, paintItems } from './paintScene.ts';
import { SvgPen } from './svgPen.ts';
import { themes, withGround, type Theme } from './theme.ts';

interface SvgRequest extends DiagramSource {
  /** Of a diagram view; otherwise the model's own diagram is drawn. */
  readonly diagramId?: Id;
  /** Left out with their members; `noContainer` stands for all that lies in none. */
  readonly hiddenContainers?: readonly Id[];
  readonly theme?: Theme;
  /** Of the file's width and height. All details are drawn at any scale. */
  readonly scale?: number;
}

/** A whole diagram as the text of an SVG file, painted as a window paints it at 100 %. */
export const drawSvg = (request: SvgRequest): string => {
  const { layout, diagramId, hiddenContainers = [], scale } = request;
  const content = getDiagramContent(request, diagramId);
  const scene = createScene({
    ...content,
    hiddenContainers: [...(content.hiddenContainers ?? []), ...hiddenContainers],
  });
  const theme = withGround(request.theme ?? themes.light, getColorText(layout.erdBackgroundColor));
  const area = getExtent(scene);
  const pen = new SvgPen(area);

  pen.fillStyle = theme.canvas;
  pen.fillRect(area.x, area.y, area.width, area.height);
  const picture = {
    pen,
    view: { x: area.x, y: area.y, zoom: 1 },
    size: area,
    pixelRatio: 1,
    theme,
    ruler,
    highlights: getHighlights(scene, noSelection),
    showsLineNames: !isSwitchedOn(content.displayOptions, 'hideErdRelationshipsNames'),
  };
  paintItems(picture, [...scene.containers, ...scene.lines, ...scene.boxes, ...scene.annotations]);

  return pen.print(scale);
};

const emptyArea: Rectangle = { x: 0, y: 0, width: 300, height: 180 };

/** All that is painted, with a margin: also lines that run around the boxes, and the names above rectangles. */
const getExtent = ({ boundaries, lines, annotations }: Scene): Rectangle => {
  const names = annotations.flatMap((annotation) => getRectangleName(annotation, ruler)?.area ?? []);
  const painted = getBoundaries([...(boundaries ? [boundaries] : []), ...lines.map(getItemBoundaries), ...names]);
  const { x, y, width, height } = enlarge(painted ?? emptyArea, erdConfig.padding / 2);

  return { x: Math.floor(x), y: Math.floor(y), width: Math.ceil(width), height: Math.ceil(height) };
};
