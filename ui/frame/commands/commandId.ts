import type { contextMenus, treeMenu } from './contextMenus.ts';
import type { mainMenu } from './mainMenu.ts';
import type { Menu } from './menu.ts';

type IdsIn<Entry> = Entry extends string
  ? Entry
  : Entry extends { readonly groups: readonly (readonly (infer Inner)[])[] }
    ? IdsIn<Inner>
    : never;

type MenusByCategory = typeof contextMenus;

/** Every command of the window. A new one gets its place in a menu first; so no command is out of reach. */
export type CommandId =
  | IdsIn<(typeof mainMenu)[number]>
  | MenusByCategory[keyof MenusByCategory][number][number]
  | (typeof treeMenu)[number][number];

export type CommandMenu = Menu<CommandId>;
