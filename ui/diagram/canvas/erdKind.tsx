import type { Id, IdPath } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { isSwitchedOn } from '../../../diagrams/layout/displayOptions.ts';
import type { Point, Rectangle } from '../../../model/layout.ts';
import { getRowArea, getRowTop, getScrollRange, rowHeight, rowsTop } from '../../../diagrams/scene/boxGeometry.ts';
import { findRow } from '../../../diagrams/scene/fieldRows.ts';
import { findSizes, hasFixedWidth } from '../../../diagrams/scene/findSizes.ts';
import { createGrid, joinChanges, type Change } from '../../../diagrams/scene/grid.ts';
import {
  getHighlights,
  isSameHighlights,
  noSelection,
  type DiagramSelection,
} from '../../../diagrams/scene/highlights.ts';
import { hitTest, readableZoom, type Hit } from '../../../diagrams/scene/hitTest.ts';
import {
  createScene,
  emptyScene,
  getItemBoundaries,
  type DiagramContent,
  type Scene,
} from '../../../diagrams/scene/scene.ts';
import type { SceneAnnotation, SceneBox, SceneContainer, SceneItem } from '../../../diagrams/scene/sceneItems.ts';
import { fontRuler as ruler } from '../../../diagrams/scene/fonts.ts';
import type { DiagramActions } from '../../../diagrams/actions.ts';
import { loadEntityImages } from '../stage/canvasPen.tsx';
import type { OverlayContent } from './gesture.ts';
import { createKeyboard } from './keyboard.tsx';
import type { DiagramKind } from '../stage/kind.tsx';
import { getBoxNames } from './boxNames.tsx';
import { findPaintedName } from './nameEdit.ts';
import { isEmptyOverlay, paintOverlay } from './paintOverlay.tsx';
import { paintItems, type PaintSettings } from '../../../diagrams/paint/paintScene.ts';
import type { Picture } from '../../../diagrams/paint/pen.ts';
import { createLineNames, type LineNames } from '../../../diagrams/scene/lineNames.ts';
import { createPointing, type PointerStage } from './pointer.tsx';
import type { DiagramTexts } from './texts.ts';
import { revealBetweenBars, toCanvas } from '../../../diagrams/view.ts';

/** Everything that a diagram of entities shows. */
export interface ErdProps {
  readonly texts: DiagramTexts;
  readonly content: DiagramContent;
  /** The same content, or nearly the same, as a scene that was made in slices. */
  readonly drawnAhead?: Scene | undefined;
  readonly selection: DiagramSelection;
  /** On: dragging on the empty canvas selects with a frame. Off: it moves the view. */
  readonly isPointerMode: boolean;
  readonly showsLineNames: boolean;
  /** Up to this zoom boxes are drawn as a sketch, even if their texts could be read. */
  readonly sketchyZoom?: number;
  /** Boxes whose size should follow their content. */
  readonly boxesToFit?: readonly Id[];
  readonly actions: DiagramActions;
}

export interface ErdExtras {
  readonly getHit: (place: Point) => Hit;
  readonly getScene: () => Scene;
  readonly focus: (boxId: Id, row?: number) => void;
}

/** Entities, their relationships, containers and annotations, on the stage. */
export const erdKind: DiagramKind<ErdProps, SceneItem, ErdExtras> = (stage) => {
  const { host, names, signal } = stage;
  const grid = createGrid();
  let props: ErdProps | undefined;
  let scene: Scene = emptyScene;
  let items: readonly SceneItem[] = [];
  let look: Pick<Picture, 'highlights' | 'lineNames'> = {
    highlights: getHighlights(scene, noSelection),
    lineNames: undefined,
  };
  let scrolls: ReadonlyMap<Id, number> = new Map();
  let failureCheck = 0;
  /** What was to be brought into sight before the scene had it. */
  let sought: Id | undefined;
  const reported = new WeakSet<object>();

  /** What the overlay shows when no gesture does. */
  let hover: OverlayContent['hover'];
  let gestureOverlay: OverlayContent | undefined;

  const show = (next: ErdProps): void => {
    const isSceneKept = props && isSameContent(props.content, next.content);
    const before = scene;
    const isSketchKept = props?.sketchyZoom === next.sketchyZoom;
    const selectedBefore = props?.selection.fieldPaths?.at(-1);
    const isDrawnAhead = next.drawnAhead !== props?.drawnAhead;
    props = next;
    const changed = isSceneKept ? 'nothing' : updateScene(isDrawnAhead ? next.drawnAhead : scene);
    updateStock(isSketchKept ? changed : 'everything');
    showSelectedRow(selectedBefore);
    if (isDrawnAhead && sought && next.selection.itemIds.includes(sought)) reveal(sought);
    fitBoxes(before);
  };

  const reveal = (id: Id): void => {
    const area = getArea(id);
    if (area) stage.setView(revealBetweenBars(stage.getView(), area, stage.getSize()));
    sought = area ? undefined : id;
  };

  /** A box with more rows than room scrolls to the field that was selected or added elsewhere. */
  const showSelectedRow = (before: IdPath | undefined): void => {
    const path = props?.selection.fieldPaths?.at(-1);
    if (!path || (before && isSamePath(path, before))) return;
    const box = indexById(scene.boxes).get(path[0] ?? '');
    const row = box && findRow(box.list, path);
    if (box && row !== undefined) showRow(box.id, row);
  };

  const updateScene = (similar = scene): Change => {
    if (!props) return 'nothing';
    scene = createScene(props.content, { scrolls, before: similar });
    items = [...scene.containers, ...scene.lines, ...scene.boxes, ...scene.annotations];
    const changed = grid.update(items);
    const hovered = hover && indexById(scene.boxes).get(hover.box.id);
    hover = hover && hovered ? { ...hover, box: hovered } : undefined;
    void loadEntityImages(scene.boxes).then((isNew) => {
      if (isNew && !signal.aborted) updateStock('everything');
    });
    return changed;
  };

  const updateStock = (changed: Change): void => {
    if (!props) return;
    const { selection, showsLineNames, texts } = props;
    const highlights = getHighlights(scene, selection);
    const lineNames = showsLineNames ? getLineNames() : undefined;
    const movedNames = lineNames && lineNames !== look.lineNames ? lineNames.changed : 'nothing';
    const isSameLook = Boolean(look.lineNames) === showsLineNames && isSameHighlights(look.highlights, highlights);
    look = { highlights, lineNames };
    stage.setPainting(
      {
        grid,
        items,
        boundaries: scene.boundaries,
        paint: (sheet, some) => paintItems({ ...sheet, ...look }, some, getPaintSettings()),
      },
      isSameLook ? joinChanges(changed, movedNames) : 'everything',
    );
    names.show(() => getBoxNames(scene, texts), selection.itemIds);
    updateOverlay();
    cancelIdleCallback(failureCheck);
    failureCheck = requestIdleCallback(reportFailures);
  };

  let named: { readonly lines: Scene['lines']; readonly names: LineNames } | undefined;
  /** Whenever a box has moved, there is a new list of lines. */
  const getLineNames = (): LineNames => {
    if (named?.lines !== scene.lines) named = { lines: scene.lines, names: createLineNames(scene, named?.names) };
    return named.names;
  };

  const getPaintSettings = (): PaintSettings =>
    props
      ? {
          describeHiddenRows: props.texts.describeHiddenRows,
          ...(props.sketchyZoom !== undefined && { sketchyZoom: props.sketchyZoom }),
        }
      : {};

  /** After the picture: most texts are read only when they are painted. */
  const reportFailures = (): void => {
    for (const { item, title, list } of scene.boxes) {
      const failure = list.getFailure();
      if (failure === undefined || reported.has(item)) continue;
      reported.add(item);
      props?.actions.onFailure(title, failure);
    }
  };

  const fitBoxes = (before: Scene): void => {
    const keepsWidth = (id: Id): boolean => hasFixedWidth(getShown().content, id);
    const sizes = findSizes({ scene, before, boxesToFit: props?.boxesToFit, keepsWidth, ruler });
    // Not before whoever shows the diagram is done with that.
    if (sizes.length > 0) queueMicrotask(() => props?.actions.onFitBoxes(sizes));
  };

  const updateOverlay = (): void => {
    const focused = stage.isKeyboardUsed() ? names.getFocused() : undefined;
    const focus = focused && getArea(focused.boxId, focused.row);
    const content = {
      ...(focus ? { focus } : {}),
      ...(gestureOverlay ?? (hover ? { hover: { ...hover, hasDots: hasDots() } } : {})),
    };
    stage.setOverlay(
      isEmptyOverlay(content) ? undefined : (sheet) => paintOverlay({ ...sheet, ...look }, content, getPaintSettings()),
    );
  };

  const getArea = (itemId: Id, row?: number): Rectangle | undefined => {
    const item = findItem(itemId);
    return item?.kind === 'box' && row !== undefined ? getRowArea(item, row) : item;
  };

  const findItem = (id: Id): SceneBox | SceneContainer | SceneAnnotation | undefined =>
    findInLists<SceneBox | SceneContainer | SceneAnnotation>([scene.boxes, scene.containers, scene.annotations], id);

  const hasDots = (): boolean => !isSwitchedOn(props?.content.displayOptions, 'hideDragHandles');

  const getHit = (point: Point): Hit => {
    const selected = new Set(props?.selection.itemIds);
    const { zoom } = stage.getView();
    return hitTest({ grid, point, ruler, zoom, selected, hoveredId: hover?.box.id, hasDots: hasDots() });
  };

  const scrollRows = (boxId: Id, scroll: number): void => {
    scrolls = new Map(scrolls).set(boxId, scroll);
    updateStock(updateScene());
  };

  const showRow = (boxId: Id, row: number): void => {
    const box = indexById(scene.boxes).get(boxId);
    if (!box || getScrollRange(box) === 0) return;
    const top = getRowTop(box.list, row);
    const room = box.height - rowsTop - 1;
    const scroll = Math.min(top, Math.max(box.scroll, top + rowHeight - room));
    if (scroll !== box.scroll) scrollRows(boxId, scroll);
  };

  const focus = (boxId: Id, row?: number): void => {
    if (row !== undefined) showRow(boxId, row);
    names.focus(boxId, row);
    const area = getArea(boxId, row);
    if (area && stage.isKeyboardUsed()) stage.setView(revealBetweenBars(stage.getView(), area, stage.getSize()));
    updateOverlay();
  };

  const editName = (itemId: Id, row?: number): boolean => {
    const item = findItem(itemId);
    const painted = item && findPaintedName({ item, row, ruler });
    if (!painted) return false;

    const giveFocusBack = (): void => {
      host.focus({ preventScroll: true });
      if (item.kind === 'box') focus(itemId, row);
    };
    const onRename = (name: string): void => props?.actions.onRename(painted.target, name);
    const choices = props?.actions.getNameChoices?.(painted.target);
    stage.editName({ ...painted, key: painted.target.path.join(), choices, onRename, giveFocusBack });
    return true;
  };

  const pointerStage: PointerStage = {
    host,
    getTexts: () => getShown().texts,
    getProps: () => props,
    getScene: () => scene,
    getContent: () => getShown().content,
    getSelection: () => props?.selection ?? noSelection,
    getActions: () => getShown().actions,
    getView: stage.getView,
    setView: stage.setView,
    getSize: stage.getSize,
    getHit,
    setMoved: stage.setMoved,
    setOverlay: (overlay) => {
      gestureOverlay = overlay;
      updateOverlay();
    },
    getHover: () => hover,
    setHover: (next) => {
      if (!hover && !next) return;
      hover = next;
      updateOverlay();
    },
    scrollRows,
    getFocused: names.getFocused,
    findItem,
    focus,
    editName,
  };

  const getShown = (): ErdProps => {
    if (!props) throw new Error('The diagram has not been shown yet');
    return props;
  };

  signal.addEventListener('abort', () => cancelIdleCallback(failureCheck));
  const keyboard = createKeyboard(pointerStage);

  return {
    show,
    pointing: createPointing(pointerStage),
    pressKey: keyboard.pressKey,
    showFocus: () => {
      updateOverlay();
      keyboard.showConnection();
    },
    getArea: (id) => {
      const line = indexById(scene.lines).get(id);
      return line ? getItemBoundaries(line) : getArea(id);
    },
    onReveal: reveal,
    getSelectedArea: () => getArea(props?.selection.itemIds[0] ?? ''),
    showsSelected: () => {
      const { itemIds, relationshipIds, fieldPaths = [] } = props?.selection ?? noSelection;
      const rows = look.highlights.selectedRows;
      return (
        itemIds.every(findItem) &&
        fieldPaths.every(([boxId = '']) => rows.has(boxId)) &&
        (relationshipIds.length === 0 || look.highlights.lines.size > 0)
      );
    },
    editNameAt: (path) => {
      const [id = ''] = path;
      const box = indexById(scene.boxes).get(id);
      const row = path.length > 1 ? box?.list.rows.findIndex((each) => isSamePath(each.path, path)) : undefined;
      return row !== -1 && stage.getView().zoom >= readableZoom && editName(id, row);
    },
    extras: { getHit: (place) => getHit(toCanvas(stage.getView(), place)), getScene: () => scene, focus },
  };
};

const isSameContent = (one: DiagramContent, other: DiagramContent): boolean =>
  (Object.keys({ ...one, ...other }) as (keyof DiagramContent)[]).every((key) => one[key] === other[key]);
