import { chooseKey, findText, type TextKey } from '../../../config/texts/getText.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk, WindowStore } from '../../store/store.ts';
import { findTarget } from '../../store/targets.ts';
import { isLockedFor, type ReadOnlyMode } from '../readOnlyMode.ts';
import type { CommandId, CommandMenu, MenuSlot } from './commandId.ts';
import type { MenuEntry } from './menu.ts';
import type { PlaceTexts } from './placeTexts.ts';

/** One thing that a person can ask of the window, wherever they ask: in a menu, on the toolbar, with a key. */
export interface Command {
  readonly text: TextKey | ((state: WindowState) => string);
  /** "Ctrl+Shift+S"; Ctrl stands for the Command key on a Mac. */
  readonly shortcut?: string;
  /** A second habit that people have. Menus show the first. */
  readonly otherShortcut?: string;
  /** Whether it makes sense at all, for this target and this page. Where it doesn't, nobody sees it. */
  readonly isVisible?: (state: WindowState) => boolean;
  /** Whether it can run now, with what is selected. */
  readonly isEnabled?: (state: WindowState) => boolean;
  /** The read-only modes in which it is disabled, since it would change what is only shown. */
  readonly readOnly?: readonly ReadOnlyMode[];
  /** It works on all that is selected, so its key means that only where the selection is. */
  readonly isOfSelection?: boolean;
  /** Its key means the page in front. For the rest of the window, it does what it does in a browser. */
  readonly isOfPage?: boolean;
  /** It goes one step further each time: a key that is held repeats it, and a double click means it twice. */
  readonly isStep?: boolean;
  /** For what is on or off. */
  readonly isTicked?: (state: WindowState) => boolean;
  /** In place of running, it opens a menu that depends on the state: recent files, types of a new field. */
  readonly getItems?: (state: WindowState) => readonly ShownItem[];
  /** The same, for entries that stand in groups. Nothing where there is no choice: then it runs. */
  readonly getGroups?: (state: WindowState) => ShownMenu | undefined;
  /** What its key does, and a press where it opens no menu. */
  readonly run: Thunk<unknown>;
}

/** An entry as a menu shows it. */
export interface ShownItem {
  readonly id: string;
  readonly text: string;
  readonly shortcut?: string | undefined;
  readonly isEnabled: boolean;
  /** The entry can't be used yet, but will be. */
  readonly isComingSoon?: boolean;
  readonly isTicked?: boolean | undefined;
  /** The file that the entry opens: the welcome page shows where it is, and when it was changed last. */
  readonly path?: string;
  /** In place of a path: the repository, or the server, from which it comes. */
  readonly place?: string;
  readonly groups?: ShownMenu;
  readonly run?: Thunk<unknown>;
}

export type ShownMenu = readonly (readonly ShownItem[])[];

const commands = new Map<CommandId, Command>();
/** Which command each shortcut means. */
const owners = new Map<string, string>();

export type Commands = Readonly<Partial<Record<CommandId, Command>>>;

/** Menus, toolbar and keys all ask this one table. */
export const registerCommands = (added: Commands): void => {
  for (const [id, command] of Object.entries(added)) {
    if (commands.has(id)) throw new Error(`Two commands are called "${id}"`);
    for (const shortcut of [command?.shortcut, command?.otherShortcut].filter((each) => each !== undefined)) {
      const other = owners.get(shortcut);
      if (other) throw new Error(`The commands "${other}" and "${id}" have one shortcut: ${shortcut}`);
      owners.set(shortcut, id);
    }
    if (command) commands.set(id, command);
  }
};

export type MenuEntries = Readonly<Partial<Record<MenuSlot, readonly MenuEntry<CommandId>[]>>>;

const slots = new Map<string, readonly MenuEntry<CommandId>[]>();

export const registerMenuEntries = (added: MenuEntries): void => {
  for (const [slot, entries] of Object.entries(added)) slots.set(slot, [...(slots.get(slot) ?? []), ...entries]);
};

const fillSlots = (group: readonly MenuEntry<CommandId>[]): readonly MenuEntry<CommandId>[] =>
  group.flatMap((entry) => (typeof entry === 'string' && slots.get(entry)) || [entry]);

/** All commands that a menu names, whether they can be seen or not. */
export const listCommands = (menu: CommandMenu): readonly CommandId[] =>
  menu.flatMap(fillSlots).flatMap((entry) => (typeof entry === 'string' ? [entry] : listCommands(entry.groups)));

export const findCommand = (id: CommandId): Command | undefined => commands.get(id);

export const getCommands = (): ReadonlyMap<CommandId, Command> => commands;

export const isCommandVisible = (state: WindowState, id: CommandId): boolean => {
  const command = commands.get(id);
  return command !== undefined && (command.isVisible?.(state) ?? true);
};

export const isCommandEnabled = (state: WindowState, id: CommandId): boolean =>
  isCommandVisible(state, id) &&
  !isLockedFor(state, commands.get(id)?.readOnly) &&
  (commands.get(id)?.isEnabled?.(state) ?? true);

/**
 * Does nothing where the command can't run now: a key may be pressed at any time. This is no operation itself, so that
 * the step of the history is called after the command's own.
 */
export const runCommand = (
  { dispatch, getState }: Pick<WindowStore, 'dispatch' | 'getState'>,
  id: CommandId,
): unknown => {
  const command = commands.get(id);
  return command && isCommandEnabled(getState(), id) ? dispatch(command.run) : undefined;
};

/** The menu with what can be seen now: no empty groups, no menus without entries. */
export const getShownMenu = (state: WindowState, menu: CommandMenu, texts: PlaceTexts = {}): ShownMenu =>
  menu
    .map((group) => fillSlots(group).flatMap((entry) => showEntry(state, entry, texts) ?? []))
    .filter(({ length }) => length > 0);

/** Whether that menu has any entry. Menu bars ask at every change of the window, so this stops at the first. */
export const isMenuVisible = (state: WindowState, menu: CommandMenu): boolean =>
  menu.some((group) =>
    fillSlots(group).some((entry) =>
      typeof entry === 'string' ? isCommandVisible(state, entry) : isMenuVisible(state, entry.groups),
    ),
  );

const showEntry = (state: WindowState, entry: MenuEntry<CommandId>, texts: PlaceTexts): ShownItem | undefined => {
  const wording = findTarget(state);
  if (typeof entry !== 'string') {
    const groups = getShownMenu(state, entry.groups, texts);
    return groups.length > 0
      ? {
          id: entry.text,
          text: capitalize(findText(wording, entry.text) ?? ''),
          isEnabled: groups.flat().some(({ isEnabled }) => isEnabled),
          groups,
        }
      : undefined;
  }
  const command = commands.get(entry);
  if (!command || !isCommandVisible(state, entry)) return undefined;

  const items = command.getItems?.(state);
  const groups = items ? [items] : command.getGroups?.(state);
  return {
    id: entry,
    text: capitalize(getCommandText(state, command, texts[entry])),
    shortcut: command.shortcut,
    isEnabled: isCommandEnabled(state, entry) && groups?.flat().length !== 0,
    isTicked: command.isTicked?.(state),
    ...(groups ? { groups } : { run: command.run }),
  };
};

const shortWords: ReadonlySet<string> = new Set('a an and as at by for from in of on or the to with'.split(' '));
/** Names that begin with a small letter wherever they stand. */
const smallNames: ReadonlySet<string> = new Set(['dbt']);

/** Texts come from many places, those of plugins too: in one menu they are all written like "Fit to Pane". */
const capitalize = (text: string): string =>
  text.replace(/(?<![\p{L}\p{N}'’(])\p{Ll}+/gu, (word, at: number) =>
    smallNames.has(word) || (at > 0 && at + word.length < text.length && shortWords.has(word))
      ? word
      : `${word.charAt(0).toUpperCase()}${word.slice(1)}`,
  );

/**
 * `placeText` is the wording of the place where the command stands. A plugin's wording of the main menu holds
 * everywhere, unless it words the place, too.
 */
export const getCommandText = (state: WindowState, { text }: Command, placeText?: TextKey): string => {
  if (typeof text === 'function') return text(state);
  const target = findTarget(state);
  return findText(target, (placeText && chooseKey(target, [placeText, text])) ?? text) ?? '';
};
