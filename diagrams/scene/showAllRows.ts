import type { Id } from '../../model/ids.ts';
import { changeBoxes } from '../layout/boxes.ts';
import { makeRoom } from '../layout/makeRoom.ts';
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
  const layout = makeRoom({ model, layout: changeBoxes(before, heights, diagramId), before, diagramId });
  return withLineShapes({ ...source, layout }, getMovedLineShapes({ model, layout, before, diagramId }), diagramId);
};
