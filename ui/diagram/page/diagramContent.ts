import { createContentReader } from '../../../diagrams/scene/diagramContent.ts';
import type { DiagramContent } from '../../../diagrams/scene/scene.ts';
import type { Id } from '../../../model/ids.ts';
import { getDiagramSource } from '../../editing/diagramViews/diagramSource.ts';
import type { WindowState } from '../../store/state.ts';

/** What one diagram of the open model shows. Each on the page has its own selector, which keeps its last result. */
export const createContentSelector = (diagramId: Id | undefined): ((state: WindowState) => DiagramContent) => {
  const readContent = createContentReader(diagramId);
  return (state) => readContent(getDiagramSource(state));
};
