import { navigationPane } from '../browser/navigationPane.ts';
import { dialogs } from '../frame/dialogs/dialogs.ts';
import { lastFolders } from '../frame/dialogs/files/lastFolders.ts';
import { grabbedDiagrams, sight } from '../editing/diagramViews/sight.ts';
import { clipboard } from '../editing/items/clipboard.ts';
import { selection } from './selection.ts';
import { centralPane } from './centralPane.ts';
import { openFile } from '../lifecycle/openFile.ts';
import { recent } from '../lifecycle/recent/recentFiles.ts';
import { propertiesPane } from '../properties/propertiesPane.ts';
import { activity } from '../frame/activity.ts';
import { appearance } from '../frame/appearance.ts';
import { contextMenu } from '../frame/menus/contextMenu.ts';
import { panes } from '../frame/panes/panes.ts';
import { toast } from '../frame/toast/toast.ts';
import { history } from './history.ts';
import { layout } from './layout.ts';
import { mainModel } from './mainModel.ts';
import { options } from './options.ts';
import type { PlainAction } from './slice.ts';
import { targets } from './targets.ts';

/** Every part of the window's state, each in the file that owns it. */
const slices = {
  mainModel,
  layout,
  history,
  options,
  targets,
  navigationPane,
  sight,
  grabbedDiagrams,
  clipboard,
  selection,
  centralPane,
  dialogs,
  lastFolders,
  openFile,
  recent,
  propertiesPane,
  activity,
  appearance,
  contextMenu,
  panes,
  toast,
};

type Slices = typeof slices;

export type WindowState = { readonly [Name in keyof Slices]: ReturnType<Slices[Name]['reducer']> };

/** An action that changes nothing gives back the same state. */
export const reduceWindow = (state: Partial<WindowState>, action: PlainAction): WindowState => {
  const changes: Record<string, unknown> = {};
  for (const [name, { reducer }] of Object.entries(slices)) {
    const before = state[name as keyof WindowState];
    const after = (reducer as (state: unknown, action: PlainAction) => unknown)(before, action);
    if (after !== before) changes[name] = after;
  }
  return Object.keys(changes).length > 0 ? ({ ...state, ...changes } as WindowState) : (state as WindowState);
};
