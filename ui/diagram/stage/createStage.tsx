import { rememberLast } from '../../../common/memoize.ts';
import { getCentre, intersects } from '../../../diagrams/geometry/rectangles.ts';
import { themes, withGround, type Theme } from '../../../diagrams/paint/theme.ts';
import { fonts } from '../../../diagrams/scene/fonts.ts';
import {
  centreOn,
  fitBesidePanel,
  getRoom,
  getSight,
  reveal,
  revealBetweenBars,
  toScreen,
  zoomAt,
  type View,
} from '../../../diagrams/view.ts';
import { readableZoom } from '../../../diagrams/scene/hitTest.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import type { Rectangle, Size } from '../../../model/layout.ts';
import { waitingForRest } from '../../host/arrivals.ts';
import type { DiagramKind, StageTools } from './kind.tsx';
import type { Painting } from './layer.tsx';
import { createLayers } from './layers.tsx';
import type { NameEdit } from './NameEditor.tsx';
import { createNameList } from './nameList.tsx';
import { listenToPointer } from './pointer.tsx';

/** What buttons and menus around any diagram ask of it. */
export interface StageHandle {
  readonly getView: () => View;
  readonly setView: (view: View) => void;
  /** Shows the whole diagram. */
  readonly fit: () => void;
  /** Shows what a person sees first: all of it if that can be read. */
  readonly open: () => void;
  /** Shows a part of the diagram; all of it where there is nothing in that part. */
  readonly showAgain: (view: View) => void;
  /** Brings an item into sight. */
  readonly reveal: (itemId: Id) => void;
  readonly getSize: () => Size;
  /** Zooms without a pointer: what is selected and in sight stays there, or else what is in the middle. */
  readonly zoomTo: (zoom: number) => void;
  /** Where the diagram is in the window. */
  readonly getPlace: () => DOMRect;
  /** Lets the person type the name of an item or field; not when the diagram doesn't show it. */
  readonly editNameAt: (path: IdPath) => boolean;
  /** A person works in the diagram, not beside it. */
  readonly hasFocus: () => boolean;
  /** Nothing that is selected is hidden, or on another page. */
  readonly showsSelected: () => boolean;
  readonly isSharp: () => boolean;
}

export interface Surroundings {
  /** The colour of the canvas, in place of the usual one. */
  readonly groundColor?: string | undefined;
  /** The view has come to rest. */
  readonly onView: (view: View) => void;
}

/** One diagram on the page: its view, its colours, and all that listens. What it shows is up to its kind. */
export interface LiveStage<Props, Extras> {
  readonly show: (props: Props, surroundings: Surroundings) => void;
  /** Something else is being drawn. Until that is shown, the diagram stays as it is. */
  readonly waitForNext: () => void;
  readonly handle: StageHandle & Extras;
  readonly dispose: () => void;
}

interface StageSettings {
  readonly host: HTMLElement;
  /** Holds what one types into; it follows the view. */
  readonly near: HTMLElement;
  readonly label: string;
  readonly onEditName: (edit: NameEdit) => void;
}

const viewRestTime = 150;
/** Names can be read well at this size, and a pane still shows some twenty tables. */
const openingZoom = 0.5;
const modifiers: ReadonlySet<string> = new Set(['Control', 'Meta', 'Alt', 'Shift']);

export const createStage = <Props, Item, Extras>(
  kind: DiagramKind<Props, Item, Extras>,
  { host, near, label, onEditName }: StageSettings,
): LiveStage<Props, Extras> => {
  const stop = new AbortController();
  const { signal } = stop;
  const names = createNameList(host, label);
  const colorGround = rememberLast(withGround);
  let surroundings: Surroundings | undefined;
  let painting: Painting<Item> | undefined;
  let theme = readTheme(host);
  let viewTimer = 0;
  /** The ring shows where the keyboard acts. It isn't needed while the pointer is used. */
  let isKeyboardUsed = true;
  let isWaiting = false;
  let showNext: (() => void) | undefined;

  const layers = createLayers<Item>(host, (view) => {
    near.style.transform = `matrix(${view.zoom}, 0, 0, ${view.zoom}, ${-view.x}, ${-view.y})`;
    diagram.showView?.();
    clearTimeout(viewTimer);
    viewTimer = window.setTimeout(reportView, viewRestTime);
  });
  const reportView = (): void => {
    clearTimeout(viewTimer);
    viewTimer = 0;
    names.place(layers.getView());
    surroundings?.onView(layers.getView());
  };
  const reportNow = (): void => {
    if (viewTimer) reportView();
  };
  waitingForRest.add(reportNow);
  signal.addEventListener('abort', () => waitingForRest.delete(reportNow));
  host.append(near);
  const { getView, setView, getSize, setMoved, setOverlay, isSharp } = layers;

  const findFittingView = (area: Rectangle | undefined): View => {
    const pane = host.getBoundingClientRect();
    const panel = host.parentElement?.querySelector('.container-list')?.getBoundingClientRect();
    const { right, bottom } = panel ?? { right: pane.left, bottom: pane.top };
    return fitBesidePanel(area, getSize(), { width: right - pane.left, height: bottom - pane.top });
  };

  const tools: StageTools<Item> = {
    host,
    near,
    signal,
    names,
    getView,
    setView,
    getSize,
    setMoved,
    setOverlay,
    setPainting: (next, changed) => {
      painting = next;
      layers.setStock({ ...next, theme: colorGround(theme, surroundings?.groundColor) }, changed);
    },
    findFittingView,
    isKeyboardUsed: () => isKeyboardUsed,
    editName: (edit) => onEditName({ ...edit, scale: Math.max(1, 1 / getView().zoom) }),
  };
  const diagram = kind(tools);

  const rememberPointer = (): void => {
    isKeyboardUsed = false;
  };
  const rememberKey = ({ key, ctrlKey, metaKey }: KeyboardEvent): void => {
    // A shortcut for undoing or copying is also pressed by people who use the pointer, so it doesn't count.
    const isShortcut = (ctrlKey || metaKey) && !key.startsWith('Arrow');
    if (!isShortcut && !modifiers.has(key)) isKeyboardUsed = true;
  };
  const listen = (): void => {
    host.addEventListener('pointerdown', rememberPointer, { signal, capture: true });
    host.addEventListener('keydown', rememberKey, { signal, capture: true });
    host.addEventListener('focusin', diagram.showFocus, { signal });
    host.addEventListener('focusout', () => queueMicrotask(diagram.showFocus), { signal });
    host.addEventListener('keydown', (event) => near.contains(event.target as Node) || diagram.pressKey(event), {
      signal,
    });
    listenToPointer(tools, diagram.pointing);
  };
  watchLook(signal, () => {
    // Always another object: after fonts have come, no picture may be kept either.
    theme = { ...readTheme(host) };
    if (painting) tools.setPainting(painting, 'everything');
  });

  const getRoomAt = (zoom: number): Size => {
    const { width, height } = getRoom(getSize());
    return { width: width / zoom, height: height / zoom };
  };
  const fit = (): void => {
    setView(findFittingView(painting?.boundaries));
    diagram.onFit?.();
    if (isWaiting) showNext = fit;
  };
  const open = (): void => {
    const whole = findFittingView(painting?.boundaries);
    const centre = whole.zoom < readableZoom ? diagram.findCentre?.(getRoomAt(openingZoom)) : undefined;
    if (centre) setView(centreOn(centre, getSize(), openingZoom));
    else fit();
    if (isWaiting) showNext = open;
  };

  return {
    show: (props, next) => {
      if (!surroundings) listen();
      surroundings = next;
      diagram.show(props);
      if (painting) tools.setPainting(painting, 'nothing');
      isWaiting = false;
      showNext?.();
      showNext = undefined;
    },
    waitForNext: () => {
      isWaiting = true;
    },
    handle: {
      ...diagram.extras,
      getView,
      setView,
      getSize,
      isSharp,
      fit,
      open,
      showAgain: (view) => {
        const area = painting?.boundaries;
        if (area && !intersects(area, getSight(view, getSize()))) fit();
        else setView(view);
      },
      reveal: (itemId) => {
        const area = diagram.getArea(itemId);
        if (area) setView(revealBetweenBars(getView(), area, getSize()));
        diagram.onReveal?.(itemId);
      },
      zoomTo: (zoom) => {
        const view = getView();
        const size = getSize();
        const area = diagram.getSelectedArea();
        if (area && reveal(view, area, size) === view) {
          setView(reveal(zoomAt(view, toScreen(view, getCentre(area)), zoom), area, size));
        } else setView(zoomAt(view, { x: size.width / 2, y: size.height / 2 }, zoom));
      },
      getPlace: () => host.getBoundingClientRect(),
      editNameAt: diagram.editNameAt,
      hasFocus: () => host.contains(document.activeElement),
      showsSelected: diagram.showsSelected,
    },
    dispose: () => {
      stop.abort();
      clearTimeout(viewTimer);
      names.dispose();
      near.remove();
      layers.dispose();
    },
  };
};

/** Reports another colour scheme, and fonts that have been loaded. */
const watchLook = (signal: AbortSignal, onChange: () => void): void => {
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', onChange, { signal });
  const appearance = new MutationObserver(onChange);
  appearance.observe(document.documentElement, { attributes: true, attributeFilter: ['data-appearance'] });
  signal.addEventListener('abort', () => appearance.disconnect());
  void loadFonts().then((isNew) => {
    if (isNew && !signal.aborted) onChange();
  });
};

const readTheme = (host: HTMLElement): Theme => {
  const { colorScheme } = getComputedStyle(host);
  const followsSystem = colorScheme.includes('light') && colorScheme.includes('dark');
  const isDark = followsSystem ? matchMedia('(prefers-color-scheme: dark)').matches : colorScheme.includes('dark');
  return isDark ? themes.dark : themes.light;
};

/** @returns whether some font had to be loaded first, so that texts painted before are in another */
const loadFonts = async (): Promise<boolean> => {
  const missing = Object.values(fonts).filter((font) => !document.fonts.check(font));
  await Promise.all(missing.map((font) => document.fonts.load(font)));

  return missing.length > 0;
};
