import { atOnce, mapSliced, type Sliced } from '../../common/breathe.ts';
import { memoize, memoizeWith, rememberLast } from '../../common/memoize.ts';
import type { Container } from '../../model/container.ts';
import type { DecorativeSymbolRecord } from '../../model/decorativeSymbol.ts';
import type { Id } from '../../model/ids.ts';
import { indexById, inheritIndex } from '../../model/indexById.ts';
import { mapListInSlices } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { ErdConfig } from '../../config/defaults/diagramConstants.ts';
import type { EntityIcon } from '../../config/target.ts';
import { superclassSymbolRadius as symbolRadius } from '../geometry/nestingRoutes.ts';
import type { FindBoxes } from '../geometry/detours.ts';
import { indexByCell } from '../geometry/cells.ts';
import { enlarge, getBoundaries, getPointBoundaries, isSameRectangle } from '../geometry/rectangles.ts';
import { createContainerFinder, getContainerRectangle, groupBoxesByContainer } from '../layout/containers.ts';
import { getContainerInset } from '../layout/putPosition.ts';
import { getHiddenSymbols, isSwitchedOn } from '../layout/displayOptions.ts';
import type { NestedLayout } from '../layout/nesting.ts';
import type {
  AnnotationBox,
  BoxOptionEntry,
  ContainerBox,
  DiagramViewRelationshipStyle,
  DisplayOptions,
  ErdBox,
  Rectangle,
} from '../../model/layout.ts';
import { getScrollRange } from './boxGeometry.ts';
import { getDrawnRelationships } from './drawnRelationships.ts';
import type { FieldReader, Holder } from './fieldRows.ts';
import { fontRuler } from './fonts.ts';
import { getSymbolTitle } from './referredSymbols.ts';
import { groupByEntity } from './relationshipsByEntity.ts';
import { getSceneBox, groupCollapsed, type BoxSetting } from './sceneBoxes.ts';
import type { SceneAnnotation, SceneBox, SceneContainer, SceneItem, SceneLine } from './sceneItems.ts';
import { getSceneLines } from './sceneLines.ts';
import { getUsualLines, spreadLines } from './spreadLines.ts';
import { getContainerColors } from './usualColors.ts';

/** The content of one diagram: its objects, and their boxes in the layout. */
export interface DiagramContent {
  readonly model: Pick<
    Model,
    'buckets' | 'collections' | 'views' | 'relationships' | 'graphConnections' | 'decorativeSymbols'
  >;
  readonly boxes: readonly ErdBox[];
  readonly annotations: readonly AnnotationBox[];
  /** The places of containers without members. The others enclose their members. */
  readonly containerBoxes: readonly ContainerBox[];
  readonly hiddenContainers?: readonly Id[];
  /** Entities, views and edges that a copy for others leaves out. */
  readonly hiddenObjects?: ReadonlySet<Id> | undefined;
  readonly relationshipStyles?: readonly DiagramViewRelationshipStyle[];
  readonly displayOptions?: DisplayOptions;
  /** The target's term for entities inside of others. Without it, there are no lines for them. */
  readonly nesting?: 'nested' | 'subclass';
  readonly nestedLayout?: NestedLayout;
  /** Whether there are lines from references to the boxes of their definitions. */
  readonly drawsReferences?: boolean;
  readonly options?: readonly BoxOptionEntry[];
  /** Whether boxes without their own option are as wide as their content. */
  readonly autoWidth?: boolean;
  readonly collapsedNodes?: readonly string[];
  readonly reader: DiagramReader;
  readonly erdConfig: ErdConfig;
}

/** Reads the names and fields of a model for the target, with the kind of names that the person has chosen. */
export interface DiagramReader {
  readonly getTitle: (item: { readonly id: Id }) => string;
  /** Whether all keys of an entity together identify a record, so that a relationship to one of them refers to all. */
  readonly joinsKeys?: boolean;
  readonly isSwitchedOff?: (item: Holder) => boolean;
  /** Returns the icon for the kind of an entity, if the target distinguishes several. */
  readonly getIcon?: (item: Holder) => EntityIcon | undefined;
  /** Says why a relationship is no key in the database. Only the window marks such lines. */
  readonly findFault?: (relationship: RelationshipRecord) => string | undefined;
  /** Returns the reader of an item's fields. It stays the same object as long as name and fields don't change. */
  readonly getFieldReader: (item: Holder) => FieldReader;
}

export interface Scene {
  /** Each list is in the order from back to front. */
  readonly containers: readonly SceneContainer[];
  readonly lines: readonly SceneLine[];
  readonly boxes: readonly SceneBox[];
  readonly annotations: readonly SceneAnnotation[];
  readonly boundaries: Rectangle | undefined;
}

export const emptyScene: Scene = { containers: [], lines: [], boxes: [], annotations: [], boundaries: undefined };

/** The scroll positions of boxes. They belong to the canvas and aren't stored. */
type RowScrolls = ReadonlyMap<Id, number>;

const noContainers: readonly Container[] = [];
const noScrolls: RowScrolls = new Map();

interface SceneOptions {
  readonly scrolls?: RowScrolls;
  /** The previous scene, whose unchanged parts are reused. */
  readonly before?: Scene;
}

export const createScene = (content: DiagramContent, options?: SceneOptions): Scene =>
  atOnce(createSceneInSlices(content, options));

/** The same in slices, so that the window can respond in between. */
export function* createSceneInSlices(
  content: DiagramContent,
  { scrolls = noScrolls, before = emptyScene }: SceneOptions = {},
): Sliced<Scene> {
  const allBoxes = yield* createBoxes(content, scrolls);
  const allAnnotations = createAnnotations(content, scrolls);
  const members = groupBoxesByContainer<SceneBox | SceneAnnotation>([...allBoxes, ...allAnnotations], content.model);
  const hidden = new Set(content.hiddenContainers);
  const hiddenItems = new Set([...hidden].flatMap((id) => members.get(id)?.map((item) => item.id) ?? []));
  const isShown = ({ id }: { readonly id: Id }): boolean => !hiddenItems.has(id);
  const boxes = hiddenItems.size > 0 ? allBoxes.filter(isShown) : allBoxes;
  const annotations = hiddenItems.size > 0 ? allAnnotations.filter(isShown) : allAnnotations;
  inheritIndex(boxes, before.boxes);
  const shown = indexById(boxes);
  const relationships = getDrawnRelationships({ ...content, isShown: (id) => shown.has(id) });
  const lines = yield* createLines(relationships, { boxes, content, before });
  const withLines = addShapedLines(members, lines, content);
  const containers = createContainers(content, withLines).filter(({ id }) => !hidden.has(id));

  return {
    containers,
    lines,
    boxes,
    annotations,
    boundaries: getBoundaries([...containers, ...boxes, ...annotations]),
  };
}

interface LinesOptions {
  readonly boxes: readonly SceneBox[];
  readonly content: Pick<DiagramContent, 'relationshipStyles' | 'erdConfig'> & {
    readonly reader?: Pick<DiagramReader, 'findFault'>;
  };
  readonly before: Pick<Scene, 'boxes' | 'lines'>;
}

function* createLines(
  relationships: readonly RelationshipRecord[],
  { boxes, content, before: { lines: linesBefore, ...before } }: LinesOptions,
): Sliced<readonly SceneLine[]> {
  const former = unmarkedLines.get(linesBefore) ?? linesBefore;
  const findBoxes: FindBoxes = (area) => indexBoxes(boxes)(area);
  const { changedBoxes, changedAreas } = findChanges(before.boxes, boxes);
  const usualLines = yield* getSceneLines({
    relationships,
    boxes: indexById(boxes),
    styles: content.relationshipStyles,
    measures: content.erdConfig,
    findBoxes,
    before: { lines: getUsualLines(former), changedBoxes, changedAreas },
  });
  const lines = yield* spreadLines(usualLines, { findBoxes, before: { lines: former, changedAreas } });
  const { findFault } = content.reader ?? {};
  if (!findFault) return lines;
  const marked = yield* mapListInSlices(lines, (line) => {
    const fault = line.role === 'relationship' ? findFault(line.relationship) : undefined;
    return fault ? withFault(line, fault) : line;
  });
  if (marked !== lines) unmarkedLines.set(marked, lines);
  return marked;
}

/** Marks depend on the fields of both boxes, and the route of a line doesn't change with them. */
const withFault = memoizeWith((line: SceneLine, fault: string): SceneLine => ({ ...line, fault }));

/** What is known of the routes hangs on the very list that was drawn before its lines were marked. */
const unmarkedLines = new WeakMap<readonly SceneLine[], readonly SceneLine[]>();

/**
 * Removes boxes from a part of a large scene, and throws the result away. Until the browser has compiled this code, an
 * edit takes twice as long.
 */
export function* rehearseEdits({ boxes, lines }: Scene, content: LinesOptions['content']): Sliced<void> {
  // What is remembered about the lines of the real relationships stays valid.
  const relationships = lines.slice(0, 300).map(({ relationship }) => ({ ...relationship }));
  const some = boxes.slice(0, 200);
  let before: LinesOptions['before'] = emptyScene;
  for (let removed = 0; removed < 20; removed += 1) {
    const left = some.toSpliced(removed, 1);
    before = { boxes: left, lines: yield* createLines(relationships, { boxes: left, content, before }) };
  }
}

/** The index is only created when a line needs it, since most edits don't change boxes. */
export const indexBoxes = memoize((boxes: readonly SceneBox[]) => indexByCell(boxes));

/** Returns the changed boxes, whatever their positions in the list, and the areas where the diagram looks different. */
const findChanges = (
  before: readonly SceneBox[],
  now: readonly SceneBox[],
): { readonly changedBoxes: ReadonlySet<Id>; readonly changedAreas: readonly Rectangle[] } => {
  const isMoved = (box: SceneBox, place: number): boolean => before[place] !== now[place];
  const former = new Set(before.filter(isMoved));
  const moved = new Set(now.filter(isMoved));
  const gone = new Map([...former].filter((box) => !moved.has(box)).map((box) => [box.id, box]));
  const come = [...moved].filter((box) => !former.has(box));
  const changedBoxes = new Set([...gone.keys(), ...come.map(({ id }) => id)]);
  const changedAreas: SceneBox[] = [];
  for (const box of come) {
    const known = gone.get(box.id);
    if (!known || !isSameRectangle(known, box)) changedAreas.push(box);
    else gone.delete(box.id);
  }
  return { changedBoxes, changedAreas: [...gone.values(), ...changedAreas] };
};

function* createBoxes(content: DiagramContent, scrolls: RowScrolls): Sliced<readonly SceneBox[]> {
  const { boxes, hiddenObjects } = content;
  const shown = hiddenObjects?.size ? boxes.filter(({ id }) => !hiddenObjects.has(id)) : boxes;
  const filled = yield* mapSliced(shown, createBoxFiller(content, scrolls));
  return filled.filter((box) => box !== undefined);
}

/**
 * Creates a function that returns a box with the content of its object. Undefined for objects that the diagram doesn't
 * show.
 */
export const createBoxFiller = (
  content: DiagramContent,
  scrolls = noScrolls,
): ((box: ErdBox) => SceneBox | undefined) => {
  const { model, reader, displayOptions } = content;
  const setting = getBoxSetting(
    groupByEntity(model.relationships),
    content.collapsedNodes,
    scrolls,
    !isSwitchedOn(displayOptions, 'hideDescriptions') || isSwitchedOn(displayOptions, 'hideDetails'),
    content.options,
    displayOptions?.['fontStyle'] as BoxSetting['fontStyle'],
    getContainerColors(model.buckets ?? noContainers),
  );
  const entities = indexById(model.collections);
  const views = indexById(isSwitchedOn(displayOptions, 'hideModelViews') ? undefined : model.views);
  const connections = indexById(model.graphConnections);

  return (box) => {
    const { id } = box;
    const entity = entities.get(id);
    const item = entity ?? views.get(id) ?? connections.get(id);
    if (!item) return undefined;

    const category = entity ? 'collection' : views.has(id) ? 'view' : 'graphConnection';
    return getSceneBox({ item, category, box, reader, setting });
  };
};

const getBoxSetting = rememberLast(
  (
    relationships: BoxSetting['relationships'],
    collapsedNodes: readonly string[] | undefined,
    scrolls: RowScrolls,
    isWithDescription: boolean,
    options: readonly BoxOptionEntry[] | undefined,
    fontStyle: BoxSetting['fontStyle'],
    containerColors: BoxSetting['containerColors'],
  ): BoxSetting => ({
    relationships,
    collapsed: groupCollapsed(collapsedNodes),
    scrolls,
    isWithDescription,
    options: indexById(options),
    fontStyle,
    containerColors,
  }),
);

/** The margin between the edge of a container and a line that was shaped by hand. */
const lineMargin = 16;

/**
 * Enlarges containers for lines that were shaped by hand, if both ends are inside. Other lines are always near their
 * boxes.
 */
const addShapedLines = (
  members: ReadonlyMap<Id, readonly Rectangle[]>,
  lines: readonly SceneLine[],
  { model, erdConfig }: DiagramContent,
): ReadonlyMap<Id, readonly Rectangle[]> => {
  const shaped = lines.filter(({ isHandShaped }) => isHandShaped);
  if (shaped.length === 0) return members;

  const findContainer = createContainerFinder(model);
  const all = new Map(members);
  for (const { start, end, path } of shaped) {
    const id = findContainer(start.id);
    const area = getPointBoundaries(path);
    if (!id || !area || findContainer(end.id) !== id) continue;
    all.set(id, [...(all.get(id) ?? []), enlarge(area, lineMargin - getContainerInset(erdConfig))]);
  }
  return all;
};

const createContainers = (
  { model, containerBoxes, reader, erdConfig }: DiagramContent,
  members: ReadonlyMap<Id, readonly Rectangle[]>,
): readonly SceneContainer[] => {
  const stored = indexById(containerBoxes);
  const colors = getContainerColors(model.buckets ?? noContainers);

  return (model.buckets ?? []).flatMap((container) => {
    const { id } = container;
    const box = stored.get(id);
    const { width, height } = erdConfig.container;
    const rectangle = getContainerRectangle(members.get(id) ?? [], erdConfig) ?? (box && { width, height, ...box });
    if (!rectangle) return [];

    return [getContainer(container, { ...rectangle, title: reader.getTitle(container), color: colors.get(id) ?? '' })];
  });
};

const knownContainers = new WeakMap<Container, SceneContainer>();

const getContainer = (
  container: Container,
  look: Rectangle & Pick<SceneContainer, 'title' | 'color'>,
): SceneContainer => {
  const { x, y, width, height, title, color } = look;
  const known = knownContainers.get(container);
  const isSame =
    known?.title === title &&
    known.color === color &&
    known.x === x &&
    known.y === y &&
    known.width === width &&
    known.height === height;
  if (isSame) return known;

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
    color,
    ...(Array.isArray(fontStyle) ? { fontStyle } : {}),
  };
  knownContainers.set(container, result);

  return result;
};

const annotations = new WeakMap<AnnotationBox, SceneAnnotation>();

/** Returns the notes and rectangles of a diagram. */
export const createAnnotations = (
  { model, annotations: boxes, displayOptions, options }: DiagramContent,
  scrolls = noScrolls,
): readonly SceneAnnotation[] => {
  const isHidden = getHiddenSymbols(displayOptions);
  const symbols = indexById(model.decorativeSymbols);

  return boxes.flatMap((look) => {
    const symbol = symbols.get(look.id);
    if (!symbol || isHidden(symbol)) return [];
    const known = annotations.get(look);
    const fontStyle = getFontStyle(options, look.id);
    const wanted = scrolls.get(look.id) ?? 0;
    if (known?.symbol === symbol && known.fontStyle === fontStyle && known.scroll === wanted) return known;

    const { id, x, y, width, height } = look;
    const text = getAnnotationText(symbol);
    const note = { kind: 'annotation', id, symbol, look, text, x, y, width, height, scroll: 0 } as const;
    const styled: SceneAnnotation = fontStyle ? { ...note, fontStyle } : note;
    const annotation = wanted > 0 ? { ...styled, scroll: Math.min(wanted, getScrollRange(styled)) } : styled;
    annotations.set(look, annotation);
    return annotation;
  });
};

/** The style that a person has chosen for the text of a note. */
export const getFontStyle = (options: DiagramContent['options'], id: Id): readonly string[] | undefined =>
  indexById(options).get(id)?.['fontStyle'] as readonly string[] | undefined;

/** Returns the text of a note, with its name as the heading. */
export const getAnnotationText = (symbol: DecorativeSymbolRecord): string => {
  const name = getSymbolTitle(symbol);
  const { value } = symbol;
  if (typeof value !== 'string' || !value) return name;
  return name ? `# ${name}\n${value}` : value;
};

/** Returns the area of an item. */
export const getItemBoundaries = (item: SceneItem): Rectangle => {
  if (item.kind !== 'line') return item;
  const area = getPointBoundaries(item.path) ?? { x: 0, y: 0, width: 0, height: 0 };
  if (item.role !== 'superclass') return area;

  // Returns the area of the symbol with the name beside it.
  return { ...area, x: area.x - symbolRadius, width: 3 * symbolRadius + fontRuler.measure(item.name, 'label') };
};
