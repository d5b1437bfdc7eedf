import type { Id } from '../../../model/ids.ts';
import type { Rectangle } from '../../../model/layout.ts';
import type { View } from '../../../diagrams/view.ts';

/** What assistive tools say of a thing on a diagram, and where it is. */
export interface Name extends Rectangle {
  readonly label: string;
  readonly level?: number;
  readonly isExpanded?: boolean | undefined;
}

/** A name that stays the same object costs nothing when the list is shown again. */
export interface BoxName extends Name {
  readonly id: Id;
  /** The places of the rows count from the box's corner. */
  readonly getRows?: () => readonly Name[];
}

/**
 * The diagram for assistive tools and the keyboard: an invisible element for each box, at its place, below the
 * canvases. One of them is a tab stop. The rows of the box that has the focus are there too.
 */
export interface NameList {
  /** When the page has time: a picture doesn't wait for it. */
  readonly show: (getNames: () => readonly BoxName[], selectedIds: readonly Id[], getPart?: GetSelectedPart) => void;
  readonly place: (view: View) => void;
  /** Moves the focus to a box, or to one of its rows. */
  readonly focus: (boxId: Id, row?: number) => void;
  readonly getFocused: () => FocusedName | undefined;
  /** Assistive tools read this out, wherever the focus is. */
  readonly say: (text: string) => void;
  readonly dispose: () => void;
}

/**
 * What keys mean while a box has the focus, if not the box: the place of its selected row, or what a selected line is
 * called. The focus goes to that, so that it is read out.
 */
type GetSelectedPart = (boxId: Id) => number | string | undefined;

export interface FocusedName {
  readonly boxId: Id;
  readonly row?: number;
}

export const createNameList = (host: HTMLElement, label: string): NameList => {
  const element = document.createElement('div');
  element.setAttribute('role', 'tree');
  element.setAttribute('aria-label', label);
  element.setAttribute('aria-multiselectable', 'true');
  // Whatever could be pressed, the browser sorts into layers anew in each frame.
  element.style.cssText = 'position: absolute; top: 0; left: 0; transform-origin: 0 0; pointer-events: none';
  const said = document.createElement('p');
  said.className = 'unseen';
  said.setAttribute('role', 'status');
  host.prepend(element, said);
  // A key means what is selected now, however busy the page was since then.
  element.addEventListener('keydown', () => showWaiting(), { capture: true });

  let names = new Map<Id, { readonly box: BoxName; readonly name: HTMLElement; readonly order: number }>();
  let tabStop: HTMLElement | undefined;
  let selected: ReadonlySet<Id> = new Set();
  let open: { readonly boxId: Id; readonly group: HTMLElement } | undefined;
  const line = createGroup();
  line.append(createName());
  line.firstElementChild?.setAttribute('aria-selected', 'true');

  let idle = 0;
  /** Shows the latest names, as soon as there is time for it. */
  let waiting: (() => void) | undefined;

  const showWaiting = (): void => {
    cancelIdleCallback(idle);
    const showLatest = waiting;
    waiting = undefined;
    showLatest?.();
  };

  const show = (boxes: readonly BoxName[], selectedIds: readonly Id[], getPart?: GetSelectedPart): void => {
    const focused = getFocused();
    const next: typeof names = new Map();
    let last: HTMLElement | undefined;
    let lastOrder = -1;
    for (const box of boxes) {
      const known = names.get(box.id);
      const name = known?.name ?? createName({ id: box.id });
      if (known?.box !== box) describeName(name, box);
      // In the given order, which is that of reading.
      if (!last && !known) element.prepend(name);
      else if (last && (!known || known.order < lastOrder)) last.after(name);
      else lastOrder = known?.order ?? lastOrder;
      last = name;
      next.set(box.id, { box, name, order: next.size });
    }
    for (const [id, { name }] of names) if (!next.has(id)) name.remove();
    names = next;

    const nowSelected = new Set(selectedIds);
    for (const id of selected) if (!nowSelected.has(id)) names.get(id)?.name.removeAttribute('aria-selected');
    for (const id of nowSelected) names.get(id)?.name.setAttribute('aria-selected', 'true');
    const wasReplaced = focused && selected.has(focused.boxId) && !selectedIds.some((id) => selected.has(id));
    selected = nowSelected;
    // The keyboard begins at what is selected.
    const begin = focused ? undefined : names.get(selectedIds.findLast((id) => names.has(id)) ?? '');
    if (begin) setTabStop(begin.name);
    else if (!tabStop?.isConnected) setTabStop(names.values().next().value?.name);
    const opened = open && names.get(open.boxId);
    if (open && opened) fillGroup(open.group, opened.box);
    if (!focused) return;
    moveFocusOn(focused, wasReplaced ? selectedIds.find((id) => names.has(id)) : undefined);
    const boxId = getFocused()?.boxId;
    if (boxId) focusPart(boxId, getPart?.(boxId));
  };

  const focusPart = (boxId: Id, part: number | string | undefined): void => {
    if (typeof part === 'string') {
      line.firstElementChild?.setAttribute('aria-label', part);
      names.get(boxId)?.name.append(line);
      (line.firstElementChild as HTMLElement).focus({ preventScroll: true });
    } else if (part !== undefined && part !== getFocused()?.row) focus(boxId, part);
    else if (line.contains(document.activeElement)) focus(boxId);
    if (typeof part !== 'string') line.remove();
  };

  /** Moves the focus on to what was pasted or duplicated, so that it isn't lost with what was deleted. */
  const moveFocusOn = ({ boxId, row }: FocusedName, nextId: Id | undefined): void => {
    if (nextId) focus(nextId);
    else if (element.contains(document.activeElement)) return;
    else if (!names.has(boxId)) host.focus({ preventScroll: true });
    else focus(boxId, row && open?.group.children.length ? open.group.children.length - 1 : undefined);
  };

  const getFocused = (): FocusedName | undefined => {
    const active = document.activeElement;
    if (!(active instanceof HTMLElement) || !element.contains(active)) return undefined;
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
    if (entry.box.getRows && open?.boxId !== boxId) {
      open?.group.remove();
      const group = createGroup();
      fillGroup(group, entry.box);
      entry.name.append(group);
      open = { boxId, group };
    }
    const target = row === undefined ? entry.name : open?.group.children[row];
    setTabStop(entry.name);
    if (target instanceof HTMLElement) target.focus({ preventScroll: true });
  };

  return {
    show: (getNames, selectedIds, getPart) => {
      waiting = () => show(getNames(), selectedIds, getPart);
      cancelIdleCallback(idle);
      idle = requestIdleCallback(showWaiting, { timeout: longestWait });
    },
    place: ({ x, y, zoom }) => {
      element.style.transform = `matrix(${zoom}, 0, 0, ${zoom}, ${-x}, ${-y})`;
    },
    focus,
    getFocused,
    say: (text) => {
      said.textContent = text;
    },
    dispose: () => {
      cancelIdleCallback(idle);
      element.remove();
      said.remove();
    },
  };
};

const longestWait = 300;

const createName = (data: DOMStringMap = {}): HTMLElement => {
  const name = document.createElement('div');
  name.setAttribute('role', 'treeitem');
  name.setAttribute('tabindex', '-1');
  Object.assign(name.dataset, data);
  return name;
};

const createGroup = (): HTMLElement => {
  const group = document.createElement('div');
  group.setAttribute('role', 'group');
  return group;
};

const describeName = (element: HTMLElement, { label, level, isExpanded, x, y, width, height }: Name): void => {
  element.setAttribute('aria-label', label);
  if (level !== undefined) element.setAttribute('aria-level', String(level));
  if (isExpanded === undefined) element.removeAttribute('aria-expanded');
  else element.setAttribute('aria-expanded', String(isExpanded));
  const place = `left: ${x}px; top: ${y}px; width: ${width}px; height: ${height}px`;
  element.style.cssText = `position: absolute; outline: 0; ${place}`;
};

const fillGroup = (group: HTMLElement, box: BoxName): void => {
  const rows = (box.getRows?.() ?? []).map((row, index) => {
    const element = group.children[index] ?? createName({ row: String(index) });
    describeName(element as HTMLElement, row);

    return element;
  });
  if (rows.length !== group.children.length || rows.some((row, index) => row !== group.children[index])) {
    group.replaceChildren(...rows);
  }
};
