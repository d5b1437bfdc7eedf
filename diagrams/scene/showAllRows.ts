import type { Id } from '../../model/ids.ts';
import { changeBoxes } from '../layout/boxes.ts';
import { isAnythingCovered } from '../layout/makeRoom.ts';
import { stretchDiagram } from '../layout/stretch.ts';
import { getScrollRange } from './boxGeometry.ts';
import { getDiagramContent, type DiagramSource } from './diagramContent.ts';
import { createBoxFiller } from './scene.ts';
import { getMovedLineShapes, withLineShapes } from './shapedLines.ts';

/**
 * Returns the diagram for printing, where rows can't be scrolled: all boxes are high enough for their rows, and others
 * that they would cover are moved.
 */
export const showAllRows = <Source extends DiagramSource>(source: Source, diagramId: Id | undefined): Source => {
  const content = getDiagramContent(source, diagramId);
  const fillBox = createBoxFiller(content);
  const heights = new Map(
    content.boxes.flatMap((stored) => {
      const box = fillBox(stored);
      const hidden = box ? getScrollRange(box) : 0;
      return hidden > 0 ? [[stored.id, { height: stored.height + hidden }] as const] : [];
    }),
  );
  if (heights.size === 0) return source;

  const { model, layout: before } = source;
  const grown = { model, layout: changeBoxes(before, heights, diagramId), diagramId };
  const layout = isAnythingCovered({ ...grown, before }) ? stretchDiagram(grown, before) : grown.layout;
  return withLineShapes({ ...source, layout }, getMovedLineShapes({ model, layout, before, diagramId }), diagramId);
};
