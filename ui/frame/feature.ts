import type { Host } from '../host/host.ts';
import type { WindowStore } from '../store/store.ts';
import { registerActivity, type ActivityOffer } from './activity.ts';
import {
  getCommands,
  listCommands,
  registerCommands,
  registerMenuEntries,
  type Commands,
  type MenuEntries,
} from './commands/commands.ts';
import { boxMenu, contextMenus, treeDiagramMenu, treeMenu } from './commands/contextMenus.ts';
import { mainMenu } from './commands/mainMenu.ts';
import type { HookEntry } from './hook.ts';

/**
 * What a folder brings to a person's window; its `feature.ts` says it. What it draws stands beside that in
 * `screens.tsx`. State and options need no entry: `createSlice` and `defineOptions` are enough. A command has no
 * menus and loads no feature: it imports the operations that it runs, so it starts no slower for all the others.
 */
export interface Feature {
  readonly commands?: Commands;
  /** The entries by the slot of the main menu or of a context menu in which they stand. */
  readonly menus?: MenuEntries;
  readonly activities?: readonly ActivityOffer[];
  readonly hooks?: readonly HookEntry[];
  /** Runs once in the window that a person works in, after the plugins are loaded. */
  readonly start?: (window: { readonly host: Host; readonly store: WindowStore }) => void;
}

/** Fails where two things have one name, or where no menu leads to a command. */
export const registerFeatures = (features: readonly Feature[]): void => {
  for (const { commands = {}, menus = {}, activities = [], hooks = [] } of features) {
    registerCommands(commands);
    registerMenuEntries(menus);
    activities.forEach(registerActivity);
    for (const { register } of hooks) register();
  }

  const listed = new Set(
    [[mainMenu], treeMenu, treeDiagramMenu, boxMenu, ...Object.values(contextMenus)].flatMap(listCommands),
  );
  const lost = [...getCommands().keys()].filter((id) => !listed.has(id));
  if (lost.length > 0) throw new Error(`No menu has the commands ${lost.join(', ')}`);
};
