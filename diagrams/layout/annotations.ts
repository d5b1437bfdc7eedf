/*
 * Reads the annotation boxes of a diagram and changes the order in which they are painted. The
 * diagram type decides which list of the layout is meant, and a diagram view also needs its id.
 * Layouts are not changed in place: a reordering returns the next layout, or the given one if
 * there is nothing to move.
 */
import type { Id } from '../../model/ids.ts';
import { move } from '../../model/lists.ts';
import { withChanges } from '../../model/objects.ts';
import { changeDiagramView, changeErdDefinitions, findDiagramView } from '../../model/layoutLists.ts';
import type { AnnotationBox, DiagramType, ErdBox, ErdLayout } from '../../model/layout.ts';

/** The boxes of annotations and rectangles, and the order in which they are painted. */

/** Returns the boxes of annotations on one diagram. On a diagram view, they are stored with the other boxes. */
export const getDecorativeSymbolsSettings = (
  layout: ErdLayout,
  { diagramType, diagramId }: { readonly diagramType: DiagramType; readonly diagramId?: Id },
): readonly (AnnotationBox | ErdBox)[] => {
  switch (diagramType) {
    case 'graph':
      return layout.graphView?.decorativeSymbols ?? [];
    case 'graphDiagramView':
      return findDiagramView(layout, diagramId)?.graphView?.decorativeSymbols ?? [];
    case 'diagramView':
      // This list mixes entity boxes with annotations, so callers get both kinds.
      return findDiagramView(layout, diagramId)?.entities ?? [];
    default:
      return layout.decorativeSymbols;
  }
};

const changeAnnotations = (
  layout: ErdLayout,
  change: (boxes: readonly AnnotationBox[]) => readonly AnnotationBox[],
  isForDefinitions: boolean,
): ErdLayout =>
  isForDefinitions
    ? changeErdDefinitions(layout, (definitions) =>
        withChanges(definitions, { decorativeSymbols: change(definitions.decorativeSymbols) }),
      )
    : withChanges(layout, { decorativeSymbols: change(layout.decorativeSymbols) });

/**
 * Both indexes count within the one list that the diagram type selects. On a diagram view, entity
 * boxes count too.
 */
interface OrderChange {
  readonly dbLevel: ErdLayout;
  readonly currentIndex: number;
  readonly newIndex: number;
  readonly diagramType: DiagramType;
  readonly diagramId?: Id;
}

export const changeDecorativeSymbolRenderingOrder = (change: OrderChange): ErdLayout => {
  const { dbLevel: layout, currentIndex, newIndex, diagramType, diagramId } = change;
  // Negative indexes, such as the -1 of a failed search, end here before they reach the list.
  if (newIndex === currentIndex || newIndex < 0 || currentIndex < 0) return layout;
  // With a, b and c, moving index 2 to 0 gives c, a, b. A current index past the end leaves the
  // list as it is; the new index is not compared with the length here.
  const reorder = <Item>(list: readonly Item[]): readonly Item[] =>
    currentIndex < list.length ? move(list, currentIndex, newIndex) : list;

  switch (diagramType) {
    case 'erd':
    case 'graph':
    case 'erdDefinitions':
      return changeAnnotations(layout, reorder, diagramType === 'erdDefinitions');
    default:
      // Without an id no view can be chosen, so the layout stays the same.
      if (!diagramId) return layout;
      return changeDiagramView(layout, diagramId, (view) => withChanges(view, { entities: reorder(view.entities) }));
  }
};
