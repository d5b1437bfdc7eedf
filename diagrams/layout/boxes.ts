import type { Id } from '../../model/ids.ts';
import { without } from '../../model/lists.ts';
import { withChanges } from '../../model/objects.ts';
import { changeDiagramView, changeErdDefinitions, hasId, mergeById } from '../../model/layoutLists.ts';
import type {
  ColorValue,
  ContainerBox,
  ErdBox,
  ErdLayout,
  ErdMeasures,
  Point,
  Rectangle,
  Size,
} from '../../model/layout.ts';

/** Moving, resizing, colouring, adding and dropping boxes. Each takes a layout and returns the next one. */

type MovedBox = Point & { readonly id: Id };
type ResizedBox = Size & { readonly id: Id };
type BoxList = 'entities' | 'buckets';

/** A box of the definitions' diagram comes first: there and in the model's diagram it may have the same id. */
export const resizeCollection = (layout: ErdLayout, { id, width, height }: ResizedBox): ErdLayout =>
  changeBox(layout, id, { width, height });

export const moveCollection = (layout: ErdLayout, box: MovedBox): ErdLayout => moveCollections(layout, [box]);

/** Each box moves where it is found first: entities, annotations, then those of the definitions' diagram. */
export const moveCollections = (layout: ErdLayout, boxes: readonly MovedBox[]): ErdLayout => {
  const moves = new Map(boxes.map(({ id, x, y }) => [id, { x, y }]));
  const take = <Item extends ErdBox>(list: readonly Item[]): readonly Item[] => {
    const moved = mergeById<ErdBox>(list, moves) as readonly Item[];
    for (const { id } of list) moves.delete(id);
    return moved;
  };

  const erd = take(layout.erd);
  const decorativeSymbols = take(layout.decorativeSymbols);
  const definitions = layout.erdDefinitions;
  const erdDefinitions =
    definitions &&
    withChanges(definitions, {
      erd: take(definitions.erd),
      decorativeSymbols: take(definitions.decorativeSymbols),
    });

  return withChanges(layout, { erd, decorativeSymbols, erdDefinitions });
};

export const moveDiagramViewCollections = (layout: ErdLayout, boxes: readonly MovedBox[], diagramId: Id): ErdLayout =>
  changeBoxes(layout, new Map(boxes.map(({ id, x, y }) => [id, { x, y }])), diagramId);

/** Moves boxes on a diagram view, or else on the diagram that has them. */
export const moveBoxesOn = (layout: ErdLayout, boxes: readonly MovedBox[], diagramId: Id | undefined): ErdLayout =>
  diagramId ? moveDiagramViewCollections(layout, boxes, diagramId) : moveCollections(layout, boxes);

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

export const changeCollectionColor = (
  layout: ErdLayout,
  { id, color, diagramId }: { readonly id: Id; readonly color: ColorValue; readonly diagramId?: Id },
): ErdLayout =>
  diagramId ? changeDiagramCollectionColor(layout, { diagramId, id, color }) : changeBox(layout, id, { color });

/** @param key the setting that changes: a rectangle has more than one colour */
export const changeDiagramCollectionColor = (
  layout: ErdLayout,
  change: { readonly diagramId: Id; readonly id: Id; readonly [key: string]: unknown },
  key = 'color',
): ErdLayout =>
  changeBoxes(layout, new Map([[change.id, { [key]: change[key] } as Partial<ErdBox>]]), change.diagramId);

export interface NewBox extends Partial<Rectangle> {
  readonly id: Id;
  readonly color?: ColorValue;
  /** The box that is being copied. */
  readonly sourceId?: Id;
}

/** Adds the box of a new object, to a diagram view if one is named. A place or size of 0 counts as not given. */
export const createNewCollectionERDSettings = (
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

/** Puts containers into a diagram view, or moves those that are there already. */
export const createNewBucketsDiagramSettings = (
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

/** Drops a box with its options. With a diagram view, only its node in the view's graph goes. */
export const dropCollectionERDSettings = (layout: ErdLayout, id: Id, diagramId?: Id): ErdLayout => {
  const belongsToBox = (entry: { readonly id: Id }): boolean => entry.id.startsWith(id);
  if (!diagramId) {
    if (!hasId(layout.erd, id)) return layout;
    const options = layout.options && without(layout.options, belongsToBox);

    return withChanges(layout, { erd: without(layout.erd, (box) => box.id === id), options });
  }

  return changeDiagramView(layout, diagramId, (view) => {
    const { graphView } = view;
    if (!graphView || !hasId(graphView.erd, id)) return view;
    const erd = without(graphView.erd, (node) => node.id === id);
    const options = graphView.options && without(graphView.options, belongsToBox);

    return { ...view, graphView: options ? { ...graphView, erd, options } : { ...graphView, erd } };
  });
};

const changeBox = (layout: ErdLayout, id: Id, change: Partial<ErdBox>): ErdLayout => {
  const changes = new Map([[id, change]]);
  return hasId(layout.erdDefinitions?.erd, id)
    ? changeErdDefinitions(layout, (definitions) =>
        withChanges(definitions, { erd: mergeById(definitions.erd, changes) }),
      )
    : withChanges(layout, { erd: mergeById(layout.erd, changes) });
};

/** Changes boxes of objects and annotations on one diagram: a diagram view, or else the one that has them. */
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
