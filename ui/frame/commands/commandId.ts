import type { contextMenus, treeMenu } from './contextMenus.ts';
import type { mainMenu } from './mainMenu.ts';
import type { Menu } from './menu.ts';

type IdsIn<Entry> = Entry extends string
  ? Entry
  : Entry extends { readonly groups: readonly (readonly (infer Inner)[])[] }
    ? IdsIn<Inner>
    : never;

type MenusByCategory = typeof contextMenus;

type ListedId =
  | IdsIn<(typeof mainMenu)[number]>
  | MenusByCategory[keyof MenusByCategory][number][number]
  | (typeof treeMenu)[number][number];

/** Where in the menus features put entries of their own. */
export type MenuSlot = Extract<ListedId, `+${string}`>;

/** A command that the frame's menus name, or one that a feature puts into a slot. */
export type CommandId = Exclude<ListedId, MenuSlot> | (string & {});

export type CommandMenu = Menu<CommandId>;
