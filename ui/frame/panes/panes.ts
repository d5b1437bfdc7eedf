import type { TextKey } from '../../../config/texts/getText.ts';
import type { Size } from '../../../model/layout.ts';
import { saveSetting } from '../../store/savedSettings.ts';
import { createSlice } from '../../store/slice.ts';
import type { Thunk } from '../../store/store.ts';

export type SidePane = 'objectBrowser' | 'propertiesPane';

interface PaneState {
  /** In pixels. Absent until the person has dragged: the window then chooses by its own width. */
  readonly width?: number | undefined;
  readonly isVisible: boolean;
}

export interface PanesState {
  readonly objectBrowser: PaneState;
  readonly propertiesPane: PaneState;
  readonly isToolbarVisible: boolean;
  /** Absent in a command, which has no window. */
  readonly windowWidth?: number;
  /** The one that a person has opened or widened last. In a narrow window it stays, and the other one makes room. */
  readonly latest?: SidePane;
}

const initial: PanesState = {
  objectBrowser: { isVisible: true },
  propertiesPane: { isVisible: true },
  isToolbarVisible: true,
};

declare module '../../store/state.ts' {
  interface WindowState {
    readonly panes: PanesState;
  }
}

/** What stands beside the diagram, and how wide. */
const panes = createSlice('panes', initial, {
  paneChanged: (state, { pane, ...change }: Partial<PaneState> & { readonly pane: SidePane }): PanesState => ({
    ...state,
    [pane]: { ...state[pane], ...change },
    ...(change.isVisible && { latest: pane }),
  }),
  windowResized: (state, windowWidth: number): PanesState => ({ ...state, windowWidth }),
  toolbarToggled: (state): PanesState => ({ ...state, isToolbarVisible: !state.isToolbarVisible }),
  panesRestored: ({ windowWidth }, kept: PanesState): PanesState => ({ ...kept, ...(windowWidth && { windowWidth }) }),
});

const { paneChanged, panesRestored, toolbarToggled } = panes.actions;
export const { windowResized } = panes.actions;

export const paneNames = {
  objectBrowser: 'MAIN_MENU___OBJECT_BROWSER',
  propertiesPane: 'MAIN_MENU___PROPERTIES_PANE',
} as const satisfies Readonly<Record<SidePane, TextKey>>;

/** In a narrower pane names are cut, and a wider one leaves too little of the diagram. */
export const paneLimits = { least: 180, most: 640 } as const;

/** Under these keys the settings have always kept them. */
const settingsKeys = {
  objectBrowser: 'navigation-pane-container',
  propertiesPane: 'right-sidebar-container',
  toolbar: 'toolbarOn',
  isVisible: { objectBrowser: 'objectBrowserOn', propertiesPane: 'propertiesPaneOn' },
} as const;

export const restorePanes: Thunk = function restorePanesAction(dispatch, _getState, { host }) {
  const { settings } = host.start;
  const restore = (pane: SidePane): PaneState => {
    const width = Number(settings[settingsKeys[pane]]);
    const isVisible = settings[settingsKeys.isVisible[pane]] !== false;
    return { isVisible, ...(width > 0 && { width: limitWidth(width) }) };
  };
  dispatch(
    panesRestored({
      objectBrowser: restore('objectBrowser'),
      propertiesPane: restore('propertiesPane'),
      isToolbarVisible: settings[settingsKeys.toolbar] !== false,
    }),
  );
};

/** Sets the width while the person drags. A pane that was hidden comes back. */
export const resizePane = ({ pane, width }: { readonly pane: SidePane; readonly width: number }): Thunk =>
  function resizePaneAction(dispatch) {
    dispatch(paneChanged({ pane, width: limitWidth(width), isVisible: true }));
  };

/** Saves the width when the drag has ended: the next start shows the same. */
export const savePaneWidth = (pane: SidePane): Thunk =>
  function savePaneWidthAction(dispatch, getState) {
    void dispatch(saveSetting(settingsKeys[pane], getState().panes[pane].width));
    dispatch(saveVisibility(pane));
  };

export const togglePane = (pane: SidePane): Thunk =>
  function togglePaneAction(dispatch, getState) {
    dispatch(paneChanged({ pane, isVisible: !isPaneShown(getState().panes, pane) }));
    dispatch(saveVisibility(pane));
  };

const saveVisibility = (pane: SidePane): Thunk =>
  function saveVisibilityAction(dispatch, getState) {
    void dispatch(saveSetting(settingsKeys.isVisible[pane], getState().panes[pane].isVisible));
  };

export const toggleToolbar: Thunk = function toggleToolbarAction(dispatch, getState) {
  dispatch(toolbarToggled());
  void dispatch(saveSetting(settingsKeys.toolbar, getState().panes.isToolbarVisible));
};

const limitWidth = (width: number): number => Math.round(Math.max(paneLimits.least, Math.min(paneLimits.most, width)));

/** The page keeps at least this width: it is what a person works on. */
const leastPageWidth = 350;
const activityBarWidth = 44;
const gap = 6;
/** What panes have in a narrow window until somebody drags them. */
const usualWidths = { objectBrowser: 244, propertiesPane: 300 } as const;

/** Whether there is room for a pane that a person wants to see. */
export const isPaneShown = (panes: PanesState, pane: SidePane): boolean => {
  const { latest, windowWidth = Infinity } = panes;
  if (!panes[pane].isVisible || pane === latest) return panes[pane].isVisible;

  const other = pane === 'objectBrowser' ? 'propertiesPane' : 'objectBrowser';
  const isOtherFirst = panes[other].isVisible && (other === latest || other === 'objectBrowser');
  const getWidth = (each: SidePane): number => gap + (panes[each].width ?? usualWidths[each]);
  const taken = activityBarWidth + 2 * gap + getWidth(pane) + (isOtherFirst ? getWidth(other) : 0);
  return windowWidth - taken >= leastPageWidth;
};

/** The columns of the window's grid. A hidden pane takes none. */
export const getPaneColumns = (panes: PanesState): string =>
  [
    'var(--activity-bar-width)',
    ...(isPaneShown(panes, 'objectBrowser') ? [toLength(panes.objectBrowser.width, 'var(--browser-width)')] : []),
    'minmax(0, 1fr)',
    ...(isPaneShown(panes, 'propertiesPane') ? [toLength(panes.propertiesPane.width, 'var(--properties-width)')] : []),
  ].join(' ');

/** Undefined in a command, which has no window. */
export const measureDiagramPane: Thunk<Size | undefined> = function measureDiagramPaneAction(
  _dispatch,
  getState,
  { host },
) {
  return host?.measurePage?.(getPaneColumns(getState().panes));
};

const toLength = (width: number | undefined, usual: string): string => (width === undefined ? usual : `${width}px`);
