/*
 * Keeps a tree of invisible, focusable elements in step with the scene, so that the browser's own
 * focus tells which box or row is meant. A new scene or selection waits for idle time, and a later
 * one takes its place. Moving the focus first applies what is waiting, since the box may be new.
 * Elements are reused by box id and by row index, so that the focus can stay on them while labels
 * and places change. Moving or zooming the view only changes one transform on the whole tree.
 */
import type { Id } from '../../../model/ids.ts';
import { getRowOffset, rowHeight } from '../../../diagrams/scene/boxGeometry.ts';
import type { DiagramSelection } from '../../../diagrams/scene/highlights.ts';
import type { Scene } from '../../../diagrams/scene/scene.ts';
import type { SceneBox } from '../../../diagrams/scene/sceneItems.ts';
import type { DiagramTexts } from './texts.ts';
import type { View } from '../../../diagrams/view.ts';

/**
 * The diagram for assistive tools and the keyboard: an invisible element for each box, at its place, below the
 * canvases. One of them is a tab stop. The rows of the box that has the focus are there too.
 */
interface NameList {
  /** When the page has time: a picture doesn't wait for it. */
  readonly show: (scene: Scene, selection: DiagramSelection) => void;
  readonly place: (view: View) => void;
  /** Moves the focus to a box, or to one of its rows. */
  readonly focus: (boxId: Id, row?: number) => void;
  readonly getFocused: () => FocusedName | undefined;
  readonly dispose: () => void;
}

export interface FocusedName {
  readonly boxId: Id;
  readonly row?: number;
}

export const createNameList = (host: HTMLElement, texts: DiagramTexts): NameList => {
  const element = document.createElement('div');
  element.setAttribute('role', 'tree');
  element.setAttribute('aria-label', texts.diagram);
  element.setAttribute('aria-multiselectable', 'true');
  element.style.cssText = 'position: absolute; top: 0; left: 0; transform-origin: 0 0';
  host.prepend(element);

  // Holds what each element was last described from, so that unchanged boxes can be skipped.
  let names = new Map<Id, { readonly box: SceneBox; readonly lines: number; readonly name: HTMLElement }>();
  let tabStop: HTMLElement | undefined;
  let selected: ReadonlySet<Id> = new Set();
  let open: { readonly boxId: Id; readonly group: HTMLElement } | undefined;

  let idle = 0;
  /** What was given to show, until there is time for it. */
  let waiting: (() => void) | undefined;
  let last: { readonly scene: Scene; readonly selection: DiagramSelection } | undefined;

  const showWaiting = (): void => {
    cancelIdleCallback(idle);
    waiting?.();
    waiting = undefined;
  };

  const show = (scene: Scene, selection: DiagramSelection): void => {
    const counts = new Map<Id, number>();
    for (const { start, end } of scene.lines) {
      counts.set(start.id, (counts.get(start.id) ?? 0) + 1);
      // A line from a box to itself counts once: with the lines a to b and a to a, a has 2 and b
      // has 1.
      if (end.id !== start.id) counts.set(end.id, (counts.get(end.id) ?? 0) + 1);
    }
    // This is read before any element is removed, because afterwards the document no longer tells
    // where the focus was.
    const focused = getFocused();
    const next: typeof names = new Map();
    const added = document.createDocumentFragment();
    for (const box of scene.boxes) {
      const lines = counts.get(box.id) ?? 0;
      const known = names.get(box.id);
      const name = known?.name ?? createName(box.id);
      // Boxes are compared by identity: one that was changed in place, with as many lines as
      // before, would keep its old label and position.
      if (known?.box !== box || known.lines !== lines)
        describeName(name, box, texts.describeBox({ fields: box.list.rows.length, relationships: lines }));
      if (!known) added.append(name);
      next.set(box.id, { box, lines, name });
    }
    for (const [id, { name }] of names) if (!next.has(id)) name.remove();
    element.append(added);
    names = next;

    const nowSelected = new Set(selection.itemIds);
    for (const id of selected) if (!nowSelected.has(id)) names.get(id)?.name.removeAttribute('aria-selected');
    // A selected id that belongs to no box has no element here and is passed over.
    for (const id of nowSelected) names.get(id)?.name.setAttribute('aria-selected', 'true');
    // When the selection goes from a to b and c while a has the focus, the focus moves to b. From
    // a to a and b it isn't moved on, nor when the selection becomes empty, as there is no next id
    // then.
    const wasReplaced = focused && selected.has(focused.boxId) && !selection.itemIds.some((id) => selected.has(id));
    selected = nowSelected;
    // All other elements have a tabindex of -1, so if the tab stop went away with its box, the Tab
    // key could no longer reach the tree.
    if (!tabStop?.isConnected) setTabStop(names.values().next().value?.name);
    const opened = open && names.get(open.boxId);
    // The rows are brought up to date before the focus is settled, because keepFocus counts them.
    if (open && opened) fillGroup(open.group, opened.box);
    if (focused) keepFocus(focused, wasReplaced ? selection.itemIds.find((id) => names.has(id)) : undefined);
  };

  /** It goes on to what was pasted or duplicated, and isn't lost with what was deleted. */
  const keepFocus = ({ boxId, row }: FocusedName, nextId: Id | undefined): void => {
    if (nextId) focus(nextId);
    else if (element.contains(document.activeElement)) return;
    else if (!names.has(boxId)) host.focus({ preventScroll: true });
    else focus(boxId, row && open?.group.children.length ? open.group.children.length - 1 : undefined);
  };

  const getFocused = (): FocusedName | undefined => {
    const active = document.activeElement;
    if (!(active instanceof HTMLElement) || !element.contains(active)) return undefined;
    // A row lies inside the element of its box, so the search upwards finds the box's id from
    // either.
    const boxId = active.closest<HTMLElement>('[data-id]')?.dataset['id'];
    const row = active.dataset['row'];
    return boxId ? { boxId, ...(row === undefined ? {} : { row: Number(row) }) } : undefined;
  };

  const setTabStop = (name: HTMLElement | undefined): void => {
    tabStop?.setAttribute('tabindex', '-1');
    name?.setAttribute('tabindex', '0');
    tabStop = name;
  };

  const focus: NameList['focus'] = (boxId, row) => {
    showWaiting();
    const entry = names.get(boxId);
    if (!entry) return;
    if (open?.boxId !== boxId) {
      open?.group.remove();
      const group = document.createElement('div');
      group.setAttribute('role', 'group');
      fillGroup(group, entry.box);
      entry.name.append(group);
      open = { boxId, group };
    }
    // An index past the last row finds no element: the focus doesn't move then, though the box is
    // open and becomes the tab stop.
    const target = row === undefined ? entry.name : open?.group.children[row];
    setTabStop(entry.name);
    if (target instanceof HTMLElement) target.focus({ preventScroll: true });
  };

  return {
    show: (scene, selection) => {
      if (last?.scene === scene && last.selection === selection) return;
      last = { scene, selection };
      waiting = () => show(scene, selection);
      cancelIdleCallback(idle);
      // The timeout is in milliseconds, and starts again with each new scene or selection because
      // the earlier request is cancelled.
      idle = requestIdleCallback(showWaiting, { timeout: longestWait });
    },
    place: ({ x, y, zoom }) => {
      // The shift comes after the scaling: at zoom 2 with x at 100, a box whose left is 80 appears
      // at 80 * 2 - 100 = 60.
      element.style.transform = `matrix(${zoom}, 0, 0, ${zoom}, ${-x}, ${-y})`;
    },
    focus,
    getFocused,
    dispose: () => {
      // Otherwise a waiting update could still run after the tree has been removed.
      cancelIdleCallback(idle);
      element.remove();
    },
  };
};

const longestWait = 300;

const createName = (id: Id): HTMLElement => {
  const name = document.createElement('div');
  name.setAttribute('role', 'treeitem');
  name.setAttribute('tabindex', '-1');
  name.dataset['id'] = id;
  return name;
};

const describeName = (name: HTMLElement, box: SceneBox, description: string): void => {
  name.setAttribute('aria-label', `${box.title}, ${description}`);
  setPlace(name, [box.x, box.y, box.width, box.height]);
};

const fillGroup = (group: HTMLElement, box: SceneBox): void => {
  const rows = box.list.rows.map((row, index) => {
    const element = group.children[index] ?? document.createElement('div');
    element.setAttribute('role', 'treeitem');
    element.setAttribute('tabindex', '-1');
    element.setAttribute('data-row', String(index));
    const { name, type, keys, marks } = box.list.getTexts(index);
    element.setAttribute('aria-label', [name, type, keys, marks].filter(Boolean).join(', '));
    // Boxes are the first level of the tree, so a row of depth 0 is on level 2 and one nested in
    // it on level 3.
    element.setAttribute('aria-level', String(row.depth + 2));
    // A reused element may still carry this from the row it stood for before.
    if (row.isExpanded === undefined) element.removeAttribute('aria-expanded');
    else element.setAttribute('aria-expanded', String(row.isExpanded));
    // The group has no position of its own, so the offset counts from the top of the box's
    // element.
    setPlace(element as HTMLElement, [0, getRowOffset(box, index), box.width, rowHeight]);

    return element;
  });
  // Putting the rows in again takes them out of the document for a moment, which would lose the
  // focus. With as many rows as before, the same elements are already in place.
  if (rows.length !== group.children.length || rows.some((row, index) => row !== group.children[index])) {
    group.replaceChildren(...rows);
  }
};

const setPlace = (
  { style }: HTMLElement,
  [left, top, width, height]: readonly [number, number, number, number],
): void => {
  const place = `left: ${left}px; top: ${top}px; width: ${width}px; height: ${height}px`;
  // This replaces the whole inline style, so nothing else that is set there would last.
  style.cssText = `position: absolute; outline: 0; ${place}`;
};
