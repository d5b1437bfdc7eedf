import type { Id } from '../../model/ids.ts';
import type { ErdLayout } from '../../model/layout.ts';
import { changeBoxes } from '../layout/boxes.ts';
import { getBoxOptions, getFreeSides } from '../layout/boxOptions.ts';
import { getDiagramContent, type DiagramSource } from './diagramContent.ts';
import { createMeasure } from './findSizes.ts';

/**
 * Returns the layout with all boxes of a diagram in the size of their content, except for dimensions that a person has
 * set.
 */
export const fitToContent = (source: DiagramSource, diagramId: Id | undefined): ErdLayout => {
  const { layout, options } = source;
  const content = getDiagramContent(source, diagramId);
  const measure = createMeasure(content);
  const changes = content.boxes.flatMap(({ id }) => {
    const size = measure(id);
    return size ? [[id, getFreeSides(size, getBoxOptions(layout, id, options.general))] as const] : [];
  });
  return changeBoxes(layout, new Map(changes), diagramId);
};
