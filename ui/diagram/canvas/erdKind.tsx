/*
 * Keeps the picture of an entity diagram in step with its props, and connects the stage with
 * pointer, keyboard and name editing. show stores the new props, updates the scene if the content
 * differs, hands the painting to the stage, and then lets boxes fit their content or scroll to a
 * selected field. Scene, look, hover and gesture overlay live in the closure of one erdKind call.
 * The handlers are made once, so they read props when they are called instead of keeping a copy.
 * show has to run first: what goes through getShown throws until then.
 */
import type { DiagramActions } from '../../../diagrams/actions.ts';
import { isSwitchedOn } from '../../../diagrams/layout/displayOptions.ts';
import { paintItems, type PaintSettings } from '../../../diagrams/paint/paintScene.ts';
import type { Sheet } from '../../../diagrams/paint/pen.ts';
import { findRow } from '../../../diagrams/scene/fieldRows.ts';
import { findSizes, hasFixedWidth } from '../../../diagrams/scene/findSizes.ts';
import { fontRuler as ruler } from '../../../diagrams/scene/fonts.ts';
import { joinChanges, type Change } from '../../../diagrams/scene/grid.ts';
import { noSelection, type DiagramSelection } from '../../../diagrams/scene/highlights.ts';
import { findCentre } from '../../../diagrams/scene/findCentre.ts';
import { hitTest, readableZoom, type Hit } from '../../../diagrams/scene/hitTest.ts';
import { getItemBoundaries, type DiagramContent, type Scene } from '../../../diagrams/scene/scene.ts';
import type { SceneItem } from '../../../diagrams/scene/sceneItems.ts';
import { revealBetweenBars, toCanvas } from '../../../diagrams/view.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Point, Rectangle } from '../../../model/layout.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { loadEntityImages, type CanvasPen } from '../stage/canvasPen.tsx';
import type { DiagramKind } from '../stage/kind.tsx';
import { getBoxNames, getLineName } from './boxNames.tsx';
import { createErdLook } from './erdLook.ts';
import { createErdScene, getScrollToRow, type DrawnAhead } from './erdScene.ts';
import { createFailureReport } from './failures.tsx';
import type { OverlayContent } from './gesture.ts';
import { createKeyboard, findSelectedRow } from './keyboard.tsx';
import { findPaintedName } from './nameEdit.ts';
import { isEmptyOverlay, paintOverlay } from './paintOverlay.tsx';
import { createPointing, type PointerStage } from './pointer.tsx';
import type { DiagramTexts } from './texts.ts';

/** Everything that a diagram of entities shows. */
export interface ErdProps {
  readonly texts: DiagramTexts;
  readonly content: DiagramContent;
  /** The same content, or nearly the same, as a scene that was made in slices. */
  readonly drawnAhead?: DrawnAhead | undefined;
  /**
   * Apart from the content, so that a new selection leads to a new painting but not to a new
   * scene.
   */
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
  /**
   * Takes a place in the view and converts it to canvas coordinates; the getHit that gestures use
   * expects canvas coordinates already.
   */
  readonly getHit: (place: Point) => Hit;
  readonly getScene: () => Scene;
  readonly focus: (boxId: Id, row?: number) => void;
}

/** Entities, their relationships, containers and annotations, on the stage. */
export const erdKind: DiagramKind<ErdProps, SceneItem, ErdExtras> = (stage) => {
  const { host, names, signal } = stage;
  const scene = createErdScene();
  const look = createErdLook();
  const failures = createFailureReport(signal);
  let props: ErdProps | undefined;
  /** The item that was to be brought into sight before the scene had it. */
  let sought: Id | undefined;

  /** What the overlay shows when no gesture does. */
  let hover: OverlayContent['hover'];
  // While this is set it replaces the hover marks; the keyboard focus is still painted beside it.
  let gestureOverlay: OverlayContent | undefined;
  /** Whether a line has just been drawn, and nothing was done since. */
  let hasNewLine = false;

  // For code that makes no sense before the first show. What may be asked earlier reads props
  // directly and falls back to an empty selection.
  const getShown = (): ErdProps => {
    if (!props) throw new Error('The diagram has not been shown yet');
    return props;
  };

  const show = (next: ErdProps): void => {
    const previous = props;
    // Has to be taken before updateScene replaces the scene, since fitBoxes compares the two.
    const before = scene.get();
    const isDrawnAhead = next.drawnAhead !== previous?.drawnAhead;
    // Content is compared field by field, so a new wrapper object around the same values still
    // keeps the scene. On the first show there is no previous content, and the scene is built.
    const isSceneKept = previous && isSameContent(previous.content, next.content);
    props = next;
    // A scene drawn ahead is handed over only in the show that brings it. Handing it over again
    // later would put an older scene in place of the one that has been updated since.
    const changed = isSceneKept ? 'nothing' : updateScene(isDrawnAhead ? next.drawnAhead : undefined);
    // Another sketchy zoom changes how boxes look without changing any item, so the scene's own
    // report of changes wouldn't cover it.
    updatePainting(previous?.sketchyZoom === next.sketchyZoom ? changed : 'everything');
    const rowBefore = previous?.selection.fieldPaths?.at(-1);
    // A box that gets higher for a new field needn't scroll to it, which would move all its lines back and forth.
    const isFitting = fitBoxes(before, () => showSelectedRow(rowBefore));
    if (!isFitting) showSelectedRow(rowBefore);
    // An item may be asked for while its scene is still being made. It is brought into sight when
    // that scene arrives, unless the selection has moved on to something else.
    if (isDrawnAhead && sought && next.selection.itemIds.includes(sought)) reveal(sought);
  };

  const updateScene = (drawnAhead?: DrawnAhead): Change => {
    const changed = scene.update(getShown().content, drawnAhead);
    // The hovered box is an object of the old scene. It is exchanged for the new one with the same
    // id, keeping the row, or the hover ends if the box is gone.
    const hovered = hover && scene.findBox(hover.box.id);
    hover = hover && hovered ? { ...hover, box: hovered } : undefined;
    // The picture doesn't wait for images: it is painted without them first, and again when at
    // least one new image has loaded. The stage may have been given up by then, hence the look at
    // the signal.
    void loadEntityImages(scene.get().boxes).then((isNew) => {
      if (isNew && !signal.aborted) updatePainting('everything');
    });
    return changed;
  };

  // Expects the scene to be up to date, because highlights, line names and box names are all
  // derived from it. What changed in the scene and what changed in the look are joined into one
  // report for the stage.
  const updatePainting = (changed: Change): void => {
    const { selection, texts } = getShown();
    const shown = scene.get();
    const changedLook = look.update(shown, getShown());
    stage.setPainting(
      {
        grid: scene.getGrid(),
        items: scene.getItems(),
        boundaries: shown.boundaries,
        // Look and settings are read at the time of painting, so a repaint that comes later uses
        // the newest ones.
        paint: (sheet, some) => paintItems({ ...sheet, ...look.get() }, some, getPaintSettings()),
      },
      joinChanges(changed, changedLook),
    );
    names.show(
      () => getBoxNames(shown, texts),
      selection.itemIds,
      (boxId) => {
        const box = scene.findBox(boxId);
        // A line is named only while no item is selected; of several selected lines it is the
        // first.
        const [lineId] = selection.itemIds.length === 0 ? selection.relationshipIds : [];
        return (box && findSelectedRow(box, selection)) ?? getLineName(shown, lineId);
      },
    );
    updateOverlay();
    failures.reportWhenIdle(shown.boxes, (title, failure) => getShown().actions.onFailure(title, failure));
  };

  const getPaintSettings = (): PaintSettings => {
    const { texts, sketchyZoom } = getShown();
    return { describeHiddenRows: texts.describeHiddenRows, ...(sketchyZoom !== undefined && { sketchyZoom }) };
  };

  /** Returns whether there is anything to fit. */
  const fitBoxes = (before: Scene, onFitted: () => void): boolean => {
    const { content, boxesToFit } = getShown();
    const keepsWidth = (id: Id): boolean => hasFixedWidth(content, id);
    // The scene from before the update goes along, so that sizes can be found by comparing old and
    // new boxes.
    const sizes = findSizes({ scene: scene.get(), before, boxesToFit, keepsWidth, ruler });
    if (sizes.length === 0) return false;
    // The page has to be done with showing this diagram first, and then with showing the boxes in their new sizes.
    queueMicrotask(() => {
      // The actions are read inside the microtask, as props may have been replaced since it was
      // queued.
      getShown().actions.onFitBoxes(sizes);
      // Microtasks run in the order they were queued, so this one comes after those that
      // onFitBoxes has queued itself.
      queueMicrotask(() => {
        if (!signal.aborted) onFitted();
      });
    });
    return true;
  };

  // Focus shows only while the keyboard is in use. A gesture's marks take precedence over hover
  // marks, and with nothing to show the stage gets no overlay at all.
  const updateOverlay = (): void => {
    const focused = stage.isKeyboardUsed() ? names.getFocused() : undefined;
    const focus = focused && scene.getArea(focused.boxId, focused.row);
    const content = {
      ...(focus ? { focus } : {}),
      ...(gestureOverlay ?? (hover ? { hover: { ...hover, hasDots: hasDots() } } : {})),
    };
    const paint = (sheet: Sheet<CanvasPen>): void =>
      paintOverlay({ ...sheet, ...look.get() }, content, getPaintSettings());
    stage.setOverlay(isEmptyOverlay(content) ? undefined : paint);
  };

  const hasDots = (): boolean => !isSwitchedOn(props?.content.displayOptions, 'hideDragHandles');

  // The point is in canvas coordinates. Selection, hover and zoom go into the test, so the same
  // point can give another hit after any of them has changed.
  const getHit = (point: Point): Hit => {
    const { itemIds, relationshipIds } = props?.selection ?? noSelection;
    const { zoom } = stage.getView();
    return hitTest({
      grid: scene.getGrid(),
      point,
      ruler,
      zoom,
      selected: new Set([...itemIds, ...relationshipIds]),
      hoveredId: hover?.box.id,
      hasDots: hasDots(),
    });
  };

  const showArea = (area: Rectangle): void => stage.setView(revealBetweenBars(stage.getView(), area, stage.getSize()));

  // An id that the scene doesn't have yet is remembered in sought, and show tries it again with
  // the next scene drawn ahead. Finding an area clears what was remembered.
  const reveal = (id: Id): void => {
    const area = scene.getArea(id);
    if (area) showArea(area);
    sought = area ? undefined : id;
  };

  const scrollRows = (boxId: Id, scroll: number): void => {
    // A new scroll is seen only after an update of the scene, which is why updateScene follows
    // although the content is the same.
    scene.scrollBox(boxId, scroll);
    updatePainting(updateScene());
  };

  const showRow = (boxId: Id, row: number): void => {
    const box = scene.findBox(boxId);
    const scroll = box && getScrollToRow(box, row);
    // For a row that is in sight already, the scroll found is the present one, and nothing is
    // updated or painted.
    if (scroll !== undefined && scroll !== box?.scroll) scrollRows(boxId, scroll);
  };

  /** A box with more rows than room scrolls to the field that was selected or added elsewhere. */
  const showSelectedRow = (before: IdPath | undefined): void => {
    const path = props?.selection.fieldPaths?.at(-1);
    // An unchanged selection doesn't scroll again. Otherwise any later show would pull the box
    // back after someone has scrolled away from the field.
    if (!path || (before && isSamePath(path, before))) return;
    const box = scene.findBox(path[0] ?? '');
    const row = box && findRow(box.list, path);
    if (box && row !== undefined) showRow(box.id, row);
  };

  const focus = (boxId: Id, row?: number): void => {
    // Comes before the area is looked up, because the area of a row depends on how far its box is
    // scrolled.
    if (row !== undefined) showRow(boxId, row);
    names.focus(boxId, row);
    const area = scene.getArea(boxId, row);
    // The view follows the focus only for the keyboard; with the pointer the canvas stays where it
    // is.
    if (area && stage.isKeyboardUsed()) showArea(area);
    updateOverlay();
  };

  const editName = (itemId: Id, row?: number): boolean => {
    const item = scene.findItem(itemId);
    // The editor needs a name that is painted. Without one this returns false, and neither the
    // stage nor the focus is touched.
    const painted = item && findPaintedName({ item, row, ruler });
    if (!painted) return false;

    const restoreFocus = (): void => {
      host.focus({ preventScroll: true });
      if (item.kind === 'box') focus(itemId, row);
    };
    // The target stays the one found at the start, while the actions are those of the latest props
    // when the new name comes in.
    const onRename = (name: string): void => props?.actions.onRename(painted.target, name);
    const choices = props?.actions.getNameChoices?.(painted.target);
    stage.editName({ ...painted, key: painted.target.path.join(), choices, onRename, restoreFocus });
    return true;
  };

  // Hands out functions instead of values, so that pointing and keyboard, which are created once,
  // see the present scene, selection and view.
  const pointerStage: PointerStage = {
    host,
    getTexts: () => getShown().texts,
    getProps: () => props,
    getScene: scene.get,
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
      // Moving over empty canvas sends no hover again and again; this keeps the overlay from being
      // set anew each time.
      if (!hover && !next) return;
      hover = next;
      updateOverlay();
    },
    scrollRows,
    connect: (connection) => {
      getShown().actions.onConnect(connection);
      hasNewLine = true;
    },
    // Asking uses up the mark: after one new line this answers true at most once, and only if a
    // line is still selected.
    leaveNewLine: () => {
      const hadNewLine = hasNewLine;
      hasNewLine = false;
      return hadNewLine && getShown().selection.relationshipIds.length > 0;
    },
    getFocused: names.getFocused,
    say: names.say,
    findItem: scene.findItem,
    focus,
    editName,
  };
  const keyboard = createKeyboard(pointerStage);

  return {
    show,
    pointing: createPointing(pointerStage),
    pressKey: keyboard.pressKey,
    showFocus: () => {
      updateOverlay();
      keyboard.showConnection();
    },
    // Lines are looked up separately, because the scene's own getArea knows boxes, containers and
    // annotations but no lines.
    getArea: (id) => {
      const line = indexById(scene.get().lines).get(id);
      return line ? getItemBoundaries(line) : scene.getArea(id);
    },
    onReveal: reveal,
    findCentre: (room) => findCentre(scene.get(), room),
    getSelectedArea: () => scene.getArea(props?.selection.itemIds[0] ?? ''),
    // Tells whether the scene has caught up with the selection. Items and the boxes of selected
    // fields must all be there, while for lines one highlighted line is enough. An empty selection
    // counts as shown.
    showsSelected: () => {
      const { itemIds, relationshipIds, fieldPaths = [] } = props?.selection ?? noSelection;
      const { selectedRows, lines } = look.get().highlights;
      return (
        itemIds.every(scene.findItem) &&
        fieldPaths.every(([boxId = '']) => selectedRows.has(boxId)) &&
        (relationshipIds.length === 0 || lines.size > 0)
      );
    },
    editNameAt: (path) => {
      const [id = ''] = path;
      const box = scene.findBox(id);
      // A path of one id means the name of the item itself and leaves the row undefined. A longer
      // path means a field, and -1 says that the box has no such row, so no editor opens.
      const row = path.length > 1 ? box?.list.rows.findIndex((each) => isSamePath(each.path, path)) : undefined;
      return row !== -1 && stage.getView().zoom >= readableZoom && editName(id, row);
    },
    extras: { getHit: (place) => getHit(toCanvas(stage.getView(), place)), getScene: scene.get, focus },
  };
};

/**
 * Goes through the keys of both, so a field that was added or dropped is noticed too. Values are
 * compared by identity: a list that was changed in place would pass as the same.
 */
const isSameContent = (one: DiagramContent, other: DiagramContent): boolean =>
  (Object.keys({ ...one, ...other }) as (keyof DiagramContent)[]).every((key) => one[key] === other[key]);
