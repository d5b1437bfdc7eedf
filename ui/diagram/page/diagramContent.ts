import { rememberLast } from '../../../common/memoize.ts';
import { createContentReader } from '../../../diagrams/scene/diagramContent.ts';
import type { DiagramContent } from '../../../diagrams/scene/scene.ts';
import type { Id } from '../../../model/ids.ts';
import { getDiagramSource } from '../../editing/diagramViews/diagramSource.ts';
import { getHiddenContainers } from '../../editing/diagramViews/hiddenContainers.ts';
import type { WindowState } from '../../store/state.ts';

/** What one diagram of the open model shows. Each on the page has its own selector, which keeps its last result. */
export const createContentSelector = (diagramId: Id | undefined): ((state: WindowState) => DiagramContent) => {
  const readContent = createContentReader(diagramId);
  const hide = rememberLast((content: DiagramContent, hiddenContainers: readonly Id[]) =>
    hiddenContainers.length > 0 ? { ...content, hiddenContainers } : content,
  );
  return (state) => hide(readContent(getDiagramSource(state)), getHiddenContainers(state, diagramId));
};
