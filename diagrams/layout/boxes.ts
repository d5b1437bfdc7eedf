import type { Id } from '../../model/ids.ts';
import { withChanges } from '../../model/objects.ts';
import { intersects } from '../geometry/rectangles.ts';
import { changeDiagramView, hasId, mergeById } from '../../model/layoutLists.ts';
import type { ColorValue, ContainerBox, ErdBox, ErdLayout, ErdMeasures, Point, Rectangle } from '../../model/layout.ts';

/** Moving, resizing, colouring, adding and dropping boxes. Each takes a layout and returns the next one. */

type MovedBox = Point & { readonly id: Id };
type BoxList = 'entities' | 'buckets';

/**
 * Moves boxes. Each is moved on the first diagram that contains it: entities, annotations, then the diagram of
 * definitions.
 */
export const moveLayoutBoxes = (layout: ErdLayout, boxes: readonly MovedBox[]): ErdLayout => {
  const moves = new Map(boxes.map(({ id, x, y }) => [id, { x, y }]));
  const moveListed = <Item extends ErdBox>(list: readonly Item[]): readonly Item[] => {
    const moved = mergeById<ErdBox>(list, moves) as readonly Item[];
    for (const { id } of list) moves.delete(id);
    return moved;
  };

  const erd = moveListed(layout.erd);
  const decorativeSymbols = moveListed(layout.decorativeSymbols);
  const definitions = layout.erdDefinitions;
  const erdDefinitions =
    definitions &&
    withChanges(definitions, {
      erd: moveListed(definitions.erd),
      decorativeSymbols: moveListed(definitions.decorativeSymbols),
    });

  return withChanges(layout, { erd, decorativeSymbols, erdDefinitions });
};

const moveBoxesOfView = (layout: ErdLayout, boxes: readonly MovedBox[], diagramId: Id): ErdLayout =>
  changeBoxes(layout, new Map(boxes.map(({ id, x, y }) => [id, { x, y }])), diagramId);

/** Moves boxes on a diagram view, or otherwise on the diagram that contains them. */
export const moveBoxesOn = (layout: ErdLayout, boxes: readonly MovedBox[], diagramId: Id | undefined): ErdLayout =>
  diagramId ? moveBoxesOfView(layout, boxes, diagramId) : moveLayoutBoxes(layout, boxes);

/** What was put onto other boxes lies in front of them. Lists run from back to front. */
export const putInFront = (layout: ErdLayout, ids: ReadonlySet<Id>, diagramId: Id | undefined): ErdLayout =>
  diagramId
    ? changeDiagramView(layout, diagramId, (view) => withChanges(view, { entities: raise(view.entities, ids) }))
    : withChanges(layout, { erd: raise(layout.erd, ids) });

/** Where nothing is covered the order stays, since colleagues see it as a change in the file. */
const raise = (boxes: readonly ErdBox[], ids: ReadonlySet<Id>): readonly ErdBox[] => {
  const put = boxes.filter(({ id }) => ids.has(id));
  const first = boxes.findIndex(({ id }) => ids.has(id));
  const others = boxes.filter(({ id }) => !ids.has(id));
  const isCovered = (by: ErdBox): boolean => put.some((box) => intersects(box, by));
  return put.length > 0 && others.slice(first).some(isCovered) ? [...others, ...put] : boxes;
};

export const moveContainersOn = (
  layout: ErdLayout,
  boxes: readonly MovedBox[],
  diagramId: Id | undefined,
): ErdLayout => {
  const changes = new Map(boxes.map(({ id, x, y }) => [id, { x, y }]));
  return diagramId
    ? changeViewBoxes({ layout, diagramId, list: 'buckets', changes })
    : withChanges(layout, { buckets: mergeById<ContainerBox>(layout.buckets, changes) });
};

export interface NewBox extends Partial<Rectangle> {
  readonly id: Id;
  readonly color?: ColorValue;
  /** The box from which the new one is copied. */
  readonly sourceId?: Id;
}

/** Adds the box of a new object, also to a diagram view if one is given. Places and sizes of 0 count as missing. */
export const addNewBox = (
  layout: ErdLayout,
  { box, diagramId, measures }: { readonly box: NewBox; readonly diagramId?: Id; readonly measures: ErdMeasures },
): ErdLayout => {
  if (hasId(layout.erd, box.id)) return layout;

  const source = box.sourceId ? layout.erd.find(({ id }) => id === box.sourceId) : undefined;
  const added: ErdBox = {
    id: box.id,
    x: box.x || (source && source.x + source.width / 4) || measures.padding,
    y: box.y || (source && source.y + source.height / 4) || measures.padding,
    width: box.width || Math.abs(source?.width ?? 0) || measures.defaultCollectionWidth,
    height: box.height || Math.abs(source?.height ?? 0) || measures.defaultCollectionHeight,
    color: { ...(source?.color ?? box.color) },
  };
  if (!diagramId) return { ...layout, erd: [...layout.erd, added] };

  return changeDiagramView(layout, diagramId, (view) => ({ ...view, entities: [...view.entities, added] }));
};

/** Adds containers to a diagram view, or moves existing ones. */
export const addContainerBoxes = (
  layout: ErdLayout,
  containerBoxes: readonly ContainerBox[],
  diagramId: Id,
): ErdLayout =>
  changeDiagramView(layout, diagramId, (view) => {
    const known = view.buckets ?? [];
    const moves = new Map(containerBoxes.map(({ id, x, y }) => [id, { x, y }]));
    const added = [...moves].filter(([id]) => !hasId(known, id)).map(([id, { x, y }]) => ({ x, y, id }));
    const moved = mergeById(known, moves);

    return withChanges(view, { buckets: added.length > 0 ? [...moved, ...added] : moved });
  });

/**
 * Changes boxes of objects and annotations on one diagram: on a diagram view, or otherwise on the one that contains
 * them.
 */
export const changeBoxes = (layout: ErdLayout, changes: ReadonlyMap<Id, Partial<ErdBox>>, diagramId?: Id): ErdLayout =>
  diagramId
    ? changeViewBoxes({ layout, diagramId, list: 'entities', changes })
    : withChanges(layout, {
        erd: mergeById(layout.erd, changes),
        decorativeSymbols: mergeById<ErdBox>(layout.decorativeSymbols, changes),
        erdDefinitions:
          layout.erdDefinitions &&
          withChanges(layout.erdDefinitions, {
            erd: mergeById(layout.erdDefinitions.erd, changes),
            decorativeSymbols: mergeById<ErdBox>(layout.erdDefinitions.decorativeSymbols, changes),
          }),
      });

interface ViewBoxChanges {
  readonly layout: ErdLayout;
  readonly diagramId: Id;
  readonly list: BoxList;
  readonly changes: ReadonlyMap<Id, Partial<ErdBox>>;
}

const changeViewBoxes = ({ layout, diagramId, list, changes }: ViewBoxChanges): ErdLayout =>
  changeDiagramView(layout, diagramId, (view) =>
    list === 'entities'
      ? withChanges(view, { entities: mergeById<ErdBox>(view.entities, changes) })
      : withChanges(view, { buckets: mergeById<ContainerBox>(view.buckets ?? [], changes) }),
  );
