/*
 * Reads and changes the boxes that annotations and rectangles occupy in a layout. Each diagram
 * type keeps them in its own place: a list of the layout, of its definitions or of a graph view,
 * or among the entities of a diagram view. The functions first choose that place, then build a new
 * layout around the changed list. Layouts are not modified, and an edit that alters nothing gives
 * back the very same layout, so callers may compare by identity.
 */
import type { Id } from '../../../model/ids.ts';
import { without } from '../../../model/lists.ts';
import { withChanges } from '../../../model/objects.ts';
import { changeDiagramView, findDiagramView, hasId, mergeById } from './lists.ts';
import type { AnnotationBox, DiagramType, ErdBox, ErdLayout } from './record.ts';

/** The boxes of annotations and rectangles, and the order in which they are painted. */

/** The annotation boxes of one diagram. On a diagram view they stand among its other boxes. */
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
      return findDiagramView(layout, diagramId)?.entities ?? [];
    default:
      return layout.decorativeSymbols;
  }
};

/** Drops an annotation from every diagram but the graphs. */
export const dropDecorativeSymbol = (layout: ErdLayout, annotationId: Id): ErdLayout => {
  // Also serves for options, since those entries carry the id of the box they belong to.
  const isDropped = ({ id }: { readonly id: Id }): boolean => id === annotationId;
  const definitions = layout.erdDefinitions;
  const erdDefinitions =
    definitions &&
    withChanges(definitions, {
      entities: without(definitions.entities, (id) => id === annotationId),
      decorativeSymbols: without(definitions.decorativeSymbols, isDropped),
    });
  // Mapping the views makes a new array even if no view changes, and the layout would then count
  // as changed. So the views are mapped only when one of them holds the annotation; views without
  // it remain the same objects.
  const holdsIt = layout.diagramViews?.some(({ entities }) => hasId(entities, annotationId)) ?? false;

  return withChanges(layout, {
    decorativeSymbols: without(layout.decorativeSymbols, isDropped),
    diagramViews: holdsIt
      ? layout.diagramViews?.map((view) => withChanges(view, { entities: without(view.entities, isDropped) }))
      : layout.diagramViews,
    erdDefinitions,
    options: layout.options && without(layout.options, isDropped),
  });
};

type AnnotationSettings = Partial<AnnotationBox> & { readonly id: Id };

/** Takes over the size, colour and place of each annotation that the list names. */
export const updateDecorativeSymbolErd = (
  layout: ErdLayout,
  settings: readonly AnnotationSettings[],
  isForDefinitions = false,
): ErdLayout => {
  // Keyed by id, so if the list names an annotation twice, the later entry wins. Ids that match no
  // box are ignored by the merge.
  const changes = new Map(settings.map((each) => [each.id, pickGeometry(each)]));
  const definitions = layout.erdDefinitions;
  if (!isForDefinitions) {
    return withChanges(layout, { decorativeSymbols: mergeById(layout.decorativeSymbols, changes) });
  }
  if (!definitions) return layout;

  const decorativeSymbols = mergeById(definitions.decorativeSymbols, changes);
  return withChanges(layout, { erdDefinitions: withChanges(definitions, { decorativeSymbols }) });
};

/**
 * Other members of the settings, such as a text, are left out of the update on purpose of this
 * list; add a key here to let it through.
 */
const geometryKeys = ['width', 'height', 'color', 'x', 'y'] as const;

/**
 * Copies just the keys that are present, so a setting of { id, x: 40 } becomes { x: 40 } and the
 * width, height, colour and y of the box survive the merge. A key that is present but undefined is
 * copied and does overwrite.
 */
const pickGeometry = (settings: AnnotationSettings): Partial<AnnotationBox> =>
  Object.fromEntries(geometryKeys.filter((key) => key in settings).map((key) => [key, settings[key]]));

/**
 * Lays any members over a single annotation, not just its geometry. The main list is tried first,
 * and the definitions get the change only if that list lacks the id. Boxes on diagram views are
 * not reached from here.
 */
export const updateDecorativeSymbol = (
  layout: ErdLayout,
  annotationId: Id,
  data: Partial<AnnotationBox>,
): ErdLayout => {
  const changes = new Map([[annotationId, data]]);
  const definitions = layout.erdDefinitions;
  // Without definitions the merge runs on the main list even if the id is missing there; it then
  // finds nothing and the layout comes back as it was.
  if (hasId(layout.decorativeSymbols, annotationId) || !definitions) {
    return withChanges(layout, { decorativeSymbols: mergeById(layout.decorativeSymbols, changes) });
  }

  const decorativeSymbols = mergeById(definitions.decorativeSymbols, changes);
  return withChanges(layout, { erdDefinitions: withChanges(definitions, { decorativeSymbols }) });
};

interface OrderChange {
  readonly dbLevel: ErdLayout;
  readonly currentIndex: number;
  readonly newIndex: number;
  readonly diagramType: DiagramType;
  readonly diagramId?: Id;
}

export const changeDecorativeSymbolRenderingOrder = (change: OrderChange): ErdLayout => {
  const { dbLevel: layout, currentIndex, newIndex, diagramType, diagramId } = change;
  // Negative indexes must stop here, because slice and toSpliced count them from the end and would
  // move some other box.
  if (newIndex === currentIndex || newIndex < 0 || currentIndex < 0) return layout;
  // The new index is a position in the list after the box has been taken out. With [a, b, c],
  // moving 0 to 2 first leaves [b, c] and then gives [b, c, a]. A current index past the end picks
  // nothing and returns the same list; a new index past the end appends.
  const reorder = <Item>(list: readonly Item[]): readonly Item[] => {
    const moved = list.slice(currentIndex, currentIndex + 1);
    return moved.length > 0 ? list.toSpliced(currentIndex, 1).toSpliced(newIndex, 0, ...moved) : list;
  };

  switch (diagramType) {
    case 'erd':
    case 'graph':
      return withChanges(layout, { decorativeSymbols: reorder(layout.decorativeSymbols) });
    case 'erdDefinitions': {
      const definitions = layout.erdDefinitions;
      if (!definitions) return layout;
      const decorativeSymbols = reorder(definitions.decorativeSymbols);
      return withChanges(layout, { erdDefinitions: withChanges(definitions, { decorativeSymbols }) });
    }
    default:
      // On a diagram view the indexes count all its entities, not annotations alone.
      if (!diagramId) return layout;
      return changeDiagramView(layout, diagramId, (view) => withChanges(view, { entities: reorder(view.entities) }));
  }
};
