import type { Id } from '../../model/ids.ts';
import { changeBoxes } from '../layout/boxes.ts';
import { makeRoom } from '../layout/makeRoom.ts';
import { getScrollRange } from './boxGeometry.ts';
import { getDiagramContent, type DiagramSource } from './diagramContent.ts';
import { createAnnotations, createBoxFiller } from './scene.ts';
import { getMovedLineShapes, withLineShapes } from './shapedLines.ts';

/**
 * Returns the diagram for printing, where nothing can be scrolled: all boxes are high enough for their rows, and notes for
 * their text. Others that they would cover are moved.
 */
export const showAllRows = <Source extends DiagramSource>(source: Source, diagramId: Id | undefined): Source => {
  const content = getDiagramContent(source, diagramId);
  const fillBox = createBoxFiller(content);
  const items = [...content.boxes.flatMap((stored) => fillBox(stored) ?? []), ...createAnnotations(content)];
  const heights = new Map(
    items.flatMap((item) => {
      const hidden = getScrollRange(item);
      return hidden > 0 ? [[item.id, { height: item.height + hidden }] as const] : [];
    }),
  );
  if (heights.size === 0) return source;

  const { model, layout: before } = source;
  const layout = makeRoom({ model, layout: changeBoxes(before, heights, diagramId), before, diagramId });
  return withLineShapes({ ...source, layout }, getMovedLineShapes({ model, layout, before, diagramId }), diagramId);
};
