import type { Rectangle } from '../../model/layout.ts';
import type { Drawer } from '../drawing.ts';
import { getBoundaries } from '../geometry/rectangles.ts';
import { isSwitchedOn } from '../layout/displayOptions.ts';
import { getDiagramContent } from '../scene/diagramContent.ts';
import { fontRuler as ruler } from '../scene/fonts.ts';
import { getHighlights, noSelection } from '../scene/highlights.ts';
import { createScene, getItemBoundaries, type Scene } from '../scene/scene.ts';
import { getRectangleName, paintItems } from './paintScene.ts';

export const drawErd: Drawer = (request) => {
  const content = getDiagramContent(request, request.diagramId);
  const scene = createScene({
    ...content,
    hiddenContainers: [...(content.hiddenContainers ?? []), ...(request.hiddenContainers ?? [])],
  });
  const highlights = getHighlights(scene, noSelection);
  const showsLineNames = !isSwitchedOn(content.displayOptions, 'hideErdRelationshipsNames');
  const items = [...scene.containers, ...scene.lines, ...scene.boxes, ...scene.annotations];

  return { area: getExtent(scene), paint: (sheet) => paintItems({ ...sheet, highlights, showsLineNames }, items) };
};

/** Also lines that run around the boxes, and the names above rectangles. */
const getExtent = ({ boundaries, lines, annotations }: Scene): Rectangle | undefined => {
  const names = annotations.flatMap((annotation) => getRectangleName(annotation, ruler)?.area ?? []);
  return getBoundaries([...(boundaries ? [boundaries] : []), ...lines.map(getItemBoundaries), ...names]);
};
