import type { Rectangle } from '../../model/layout.ts';
import type { Drawer } from '../drawing.ts';
import { getBoundaries } from '../geometry/rectangles.ts';
import { isSwitchedOn } from '../layout/displayOptions.ts';
import { getDiagramContent } from '../scene/diagramContent.ts';
import { fitToContent } from '../scene/fitToContent.ts';
import { fontRuler as ruler } from '../scene/fonts.ts';
import { createGrid } from '../scene/grid.ts';
import { getHighlights, noSelection } from '../scene/highlights.ts';
import { createScene, getItemBoundaries, type DiagramContent, type Scene } from '../scene/scene.ts';
import { getRectangleName, paintItems } from './paintScene.ts';
import { createSightFinder } from './sightFinder.ts';

export const drawErd: Drawer = (request) => {
  const layout = request.refitsBoxes ? fitToContent(request, request.diagramId) : request.layout;
  const content = getDiagramContent({ ...request, layout }, request.diagramId);
  return drawContent({
    ...content,
    hiddenContainers: [...(content.hiddenContainers ?? []), ...(request.hiddenContainers ?? [])],
  });
};

export const drawContent = (content: DiagramContent): ReturnType<Drawer> => {
  const scene = createScene(content);
  const highlights = getHighlights(scene, noSelection);
  const showsLineNames = !isSwitchedOn(content.displayOptions, 'hideErdRelationshipsNames');
  const area = getExtent(scene);
  // The name of a rectangle may reach far beyond it.
  const findInSight = createSightFinder([...scene.containers, ...scene.lines, ...scene.boxes], createGrid(), area);

  return {
    area,
    paint: (sheet) =>
      paintItems({ ...sheet, highlights, showsLineNames }, [...findInSight(sheet), ...scene.annotations]),
  };
};

/** Also lines that run around the boxes, and the names above rectangles. */
const getExtent = ({ boundaries, lines, annotations }: Scene): Rectangle | undefined => {
  const names = annotations.flatMap((annotation) => getRectangleName(annotation, ruler)?.area ?? []);
  return getBoundaries([...(boundaries ? [boundaries] : []), ...lines.map(getItemBoundaries), ...names]);
};
