/*
 * Turns a model and one diagram's layout into the scene to be drawn: boxes, annotations,
 * containers, lines and the area they take up. Boxes and annotations come first, because
 * containers enclose them and lines can only join boxes that are left after hiding. Containers and
 * annotations are remembered in weak maps under their source objects, so what has not changed
 * comes back as the same record. That works only if a source object is replaced, not altered in
 * place, when its content changes.
 */
import type { Container } from '../../../model/container.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { isRecord } from '../../../model/objects.ts';
import type { ErdConfig } from '../../../config/defaults/diagramConstants.ts';
import { getBoundaries, getPointBoundaries } from '../geometry/rectangles.ts';
import { getContainerRectangle, groupByContainer } from '../layout/containers.ts';
import { getHiddenSymbols, isSwitchedOn } from '../layout/displayOptions.ts';
import type {
  AnnotationBox,
  BoxOptionEntry,
  ContainerBox,
  DiagramViewRelationshipStyle,
  DisplayOptions,
  ErdBox,
  Rectangle,
} from '../layout/record.ts';
import { getDrawnRelationships } from './drawnRelationships.ts';
import type { FieldReader, Holder } from './fieldRows.ts';
import { groupByEntity } from './relationshipsByEntity.ts';
import { getColorText, getSceneBox, groupCollapsed } from './sceneBoxes.ts';
import type { SceneAnnotation, SceneBox, SceneContainer, SceneItem, SceneLine } from './sceneItems.ts';
import { getSceneLines } from './sceneLines.ts';

/** One diagram of a model: its objects, and the boxes that the layout gives them on this diagram. */
export interface DiagramContent {
  readonly model: Pick<
    Model,
    'buckets' | 'collections' | 'views' | 'relationships' | 'graphConnections' | 'decorativeSymbols'
  >;
  readonly boxes: readonly ErdBox[];
  readonly annotations: readonly AnnotationBox[];
  /** Where containers stand that hold nothing; the others enclose their members. */
  readonly containerBoxes: readonly ContainerBox[];
  readonly hiddenContainers?: readonly Id[];
  readonly relationshipStyles?: readonly DiagramViewRelationshipStyle[];
  readonly displayOptions?: DisplayOptions;
  /** How the target speaks of entities that lie in others; without it, no line shows them. */
  readonly nesting?: 'nested' | 'subclass';
  /**
   * Found by the id of the box; only the font style is read from them here.
   */
  readonly options?: readonly BoxOptionEntry[];
  /**
   * Keys of folded rows, each beginning with the entity's id: 'e1.f2' folds field f2 of entity e1.
   */
  readonly collapsedNodes?: readonly string[];
  readonly reader: DiagramReader;
  readonly erdConfig: ErdConfig;
}

/** How the model's names and fields read: under its target, and with the names that the person wants to see. */
export interface DiagramReader {
  readonly getTitle: (item: { readonly id: Id }) => string;
  /** The same one as before, as long as the item's fields read as before. */
  readonly getFieldReader: (item: Holder) => FieldReader;
}

export interface Scene {
  /** Each list from back to front. */
  readonly containers: readonly SceneContainer[];
  readonly lines: readonly SceneLine[];
  readonly boxes: readonly SceneBox[];
  readonly annotations: readonly SceneAnnotation[];
  readonly boundaries: Rectangle | undefined;
}

export const emptyScene: Scene = { containers: [], lines: [], boxes: [], annotations: [], boundaries: undefined };

/** How far the rows of boxes are scrolled: the canvas keeps it, nothing stores it. */
type RowScrolls = ReadonlyMap<Id, number>;

export const createScene = (content: DiagramContent, scrolls: RowScrolls = new Map()): Scene => {
  const allBoxes = createBoxes(content, scrolls);
  const allAnnotations = createAnnotations(content);
  // Grouped before anything is hidden, since the members of a hidden container must be known to be
  // hidden with it.
  const members = groupByContainer<SceneBox | SceneAnnotation>([...allBoxes, ...allAnnotations], content.model);
  const hidden = new Set(content.hiddenContainers);
  // Hiding a container hides what it holds. An id without members adds nothing.
  const hiddenItems = new Set([...hidden].flatMap((id) => members.get(id)?.map((item) => item.id) ?? []));
  const isShown = ({ id }: { readonly id: Id }): boolean => !hiddenItems.has(id);
  const boxes = allBoxes.filter(isShown);
  const annotations = allAnnotations.filter(isShown);
  const containers = createContainers(content, members).filter(({ id }) => !hidden.has(id));
  const shown = new Map(boxes.map((box) => [box.id, box]));
  // Both the choice of relationships and the lookup of their ends use the boxes that are still
  // shown, so no line runs to a box that was hidden with its container.
  const lines = getSceneLines({
    relationships: getDrawnRelationships({ ...content, isShown: (id) => shown.has(id) }),
    boxes: shown,
    styles: indexById(content.relationshipStyles),
    measures: content.erdConfig,
  });

  // Lines are left out of the boundaries: a path that swings wide of the boxes does not enlarge
  // them.
  return {
    containers,
    lines,
    boxes,
    annotations,
    boundaries: getBoundaries([...containers, ...boxes, ...annotations]),
  };
};

const noKeys: readonly string[] = [];
/**
 * One shared array, because getSceneBox compares relationships by identity: a fresh [] would
 * rebuild the rows of an unconnected entity for each scene.
 */
const noRelationships: readonly never[] = [];

const createBoxes = (content: DiagramContent, scrolls: RowScrolls): readonly SceneBox[] => {
  const { model, reader, displayOptions } = content;
  // Descriptions go only when 'hideDescriptions' is on and 'hideDetails' is off; with both on they
  // are shown.
  const isWithDescriptions =
    !isSwitchedOn(displayOptions, 'hideDescriptions') || isSwitchedOn(displayOptions, 'hideDetails');
  const options = indexById(content.options);
  const collapsed = groupCollapsed(content.collapsedNodes);
  const relationships = groupByEntity(model.relationships);
  // Tried in this order, and the first kind that knows the box's id wins. When views are hidden
  // their source is left without items, so their boxes find nothing and drop out.
  const sources = [
    ['collection', indexById(model.collections)],
    ['view', indexById(isSwitchedOn(displayOptions, 'hideModelViews') ? undefined : model.views)],
    ['graphConnection', indexById(model.graphConnections)],
  ] as const;

  // The order of the layout's boxes is kept, as it decides which box lies in front. A box whose id
  // belongs to no object of the model is skipped.
  return content.boxes.flatMap((box) => {
    for (const [category, items] of sources) {
      const item = items.get(box.id);
      if (!item) continue;

      return getSceneBox({
        item,
        category,
        title: reader.getTitle(item),
        box,
        reader: reader.getFieldReader(item),
        relationships: relationships.get(box.id) ?? noRelationships,
        collapsed: collapsed.get(box.id) ?? noKeys,
        scroll: scrolls.get(box.id) ?? 0,
        isWithDescription: isWithDescriptions,
        fontStyle: options.get(box.id)?.['fontStyle'] as readonly string[] | undefined,
      });
    }

    return [];
  });
};

const createContainers = (
  { model, containerBoxes, reader, erdConfig }: DiagramContent,
  members: ReadonlyMap<Id, readonly Rectangle[]>,
): readonly SceneContainer[] => {
  const stored = indexById(containerBoxes);

  return (model.buckets ?? []).flatMap((container) => {
    const { id } = container;
    const box = stored.get(id);
    const { width, height } = erdConfig.container;
    // Members decide the rectangle where they yield one. Otherwise the stored box gives the place,
    // and its own width and height go before the configured ones, which are spread first. With
    // neither, the container is not drawn.
    const rectangle = getContainerRectangle(members.get(id) ?? [], erdConfig) ?? (box && { width, height, ...box });
    if (!rectangle) return [];

    return [getContainer(container, reader.getTitle(container), rectangle)];
  });
};

/**
 * The latest record of each container. Title and rectangle are compared on each use because they
 * can change while the container object stays the same; colour and font style come from the
 * container itself and need no check.
 */
const knownContainers = new WeakMap<Container, SceneContainer>();

const getContainer = (container: Container, title: string, { x, y, width, height }: Rectangle): SceneContainer => {
  const known = knownContainers.get(container);
  // Without a known record the title is undefined and never equals a string, so a true result also
  // means that there is a record to return.
  const isSame =
    known?.title === title && known.x === x && known.y === y && known.width === width && known.height === height;
  if (isSame) return known;

  const color = getContainerColor(container);
  const { id, fontStyle } = container;
  const result: SceneContainer = {
    kind: 'container',
    id,
    container,
    title,
    x,
    y,
    width,
    height,
    ...(color ? { color } : {}),
    ...(Array.isArray(fontStyle) ? { fontStyle } : {}),
  };
  knownContainers.set(container, result);

  return result;
};

/** Containers keep the parts of their colour without a record around them. */
const getContainerColor = ({ backgroundColor }: Container): string | undefined => {
  // All three parts must be finite numbers, or the container gets no colour at all. Opacity starts
  // at 1 and gives way to the container's own: { r: 10, g: 20, b: 30 } becomes 'rgba(10, 20, 30,
  // 1)'.
  const isColor = isRecord(backgroundColor) && ['r', 'g', 'b'].every((part) => Number.isFinite(backgroundColor[part]));
  return isColor ? getColorText({ rgba: { a: 1, ...(backgroundColor as object as RedGreenBlue) } }) : undefined;
};

interface RedGreenBlue {
  readonly r: number;
  readonly g: number;
  readonly b: number;
}

/**
 * Kept under the layout's record, so an annotation that gets a new record after a move is built
 * anew. The symbol is a second source and is compared on each use.
 */
const annotations = new WeakMap<AnnotationBox, SceneAnnotation>();

const createAnnotations = ({
  model,
  annotations: boxes,
  displayOptions,
}: DiagramContent): readonly SceneAnnotation[] => {
  const isHidden = getHiddenSymbols(displayOptions);
  const symbols = indexById(model.decorativeSymbols);

  return boxes.flatMap((look) => {
    const symbol = symbols.get(look.id);
    // A layout record can outlast its symbol, and a symbol can be switched off; neither gives an
    // annotation.
    if (!symbol || isHidden(symbol)) return [];
    const known = annotations.get(look);
    if (known?.symbol === symbol) return known;

    const { id, x, y, width, height } = look;
    const value = symbol['value'];
    // A value that is empty or not a string gives way to the symbol's name.
    const text = typeof value === 'string' && value ? value : symbol.name;
    const annotation: SceneAnnotation = { kind: 'annotation', id, symbol, look, text, x, y, width, height };
    annotations.set(look, annotation);
    return annotation;
  });
};

/** The area that an item covers. */
export const getItemBoundaries = (item: SceneItem): Rectangle =>
  item.kind === 'line' ? (getPointBoundaries(item.path) ?? { x: 0, y: 0, width: 0, height: 0 }) : item;
