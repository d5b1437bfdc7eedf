/*
 * Draws the titles of the main menu and opens the menu of one title at a time, by pointer or by
 * keyboard. Which menu is open is local state, while the visible titles come from the window
 * state. useMenuRunner remembers the focus before the bar takes it and gives it back on closing.
 * Keys reach the bar by two paths: useMenuKeys for those that enter it from the window, and a
 * handler on the header for those pressed inside, including inside an open menu.
 */
import { useRef, useState, type KeyboardEvent } from 'react';
import { shallowEqual } from 'react-redux';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Rectangle } from '../../model/layout.ts';
import { ToolButton } from '../look/ToolButton.tsx';
import { toggleAppearance } from '../frame/appearance.ts';
import { getShownMenu, isMenuVisible, type ShownMenu } from '../frame/commands/commands.ts';
import { mainMenu } from '../frame/commands/mainMenu.ts';
import { enableTextCommands, isTextInput } from '../frame/commands/textCommands.tsx';
import { useWindowDispatch, useWindowState, useWording } from '../frame/hooks.tsx';
import { Logo } from '../frame/Logo.tsx';
import { isWithCtrl, Menu, toRectangle } from '../frame/menus/Menu.tsx';
import { useDismissal } from '../frame/menus/useDismissal.tsx';
import { useMenuRunner } from '../frame/menus/useMenuRunner.tsx';
import { useMenuKeys } from './useMenuKeys.tsx';

type Title = (typeof mainMenu)[number];

interface OpenMenu {
  /**
   * Compared by identity with the entries of mainMenu, so it must be one of those objects and not
   * a copy.
   */
  readonly title: Title;
  readonly isByKeyboard: boolean;
  /**
   * Measured once, when the menu opens.
   */
  readonly anchor: Rectangle;
}

/** The main menu, with the logo before it. Alt or F10 goes into it and out again. */
export const MenuBar = () => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const bar = useRef<HTMLElement>(null);
  const [open, setOpen] = useState<OpenMenu>();
  const { rememberFocus, restoreFocus, run } = useMenuRunner();
  // The filter makes a new array on every call. shallowEqual compares the entries, so the bar
  // renders again only when a title appears or goes.
  const titles = useWindowState((state) => mainMenu.filter(({ groups }) => isMenuVisible(state, groups)), shallowEqual);

  const close = () => {
    setOpen(undefined);
    restoreFocus();
  };
  // Dismissal clears the open menu without restoreFocus, unlike close, so the focus stays where it
  // is.
  useDismissal(open !== undefined, () => setOpen(undefined));
  const openTitle = (button: HTMLElement, title: Title, isByKeyboard = false) => {
    rememberFocus();
    setOpen({ title, isByKeyboard, anchor: toRectangle(button.getBoundingClientRect()) });
  };
  // Without a letter, the key leaves the bar if the focus is in it, and otherwise goes to the
  // first title without opening it. With a letter, the matching title opens at once. A letter that
  // fits no title gives the index -1, for which there is neither a button nor a title, so no menu
  // opens.
  useMenuKeys((letter) => {
    if (letter === undefined && bar.current?.contains(document.activeElement)) return close();
    const buttons = findTitles(bar.current);
    const index = letter === undefined ? 0 : (findLetter(buttons, letter) ?? -1);
    const button = buttons[index];
    const title = titles[index];
    if (button && title && letter) return openTitle(button, title, true);
    rememberFocus();
    button?.focus();
  });
  const pressKey = (event: KeyboardEvent) => {
    if (isWithCtrl(event)) return close();
    const buttons = findTitles(bar.current);
    // An open menu has the focus outside of the titles, so the position comes from the open title.
    // With none open, it is that of the focused button, or -1 if the focus is elsewhere in the
    // header, such as on the button for the appearance.
    const index = open ? titles.indexOf(open.title) : buttons.indexOf(document.activeElement as HTMLElement);
    const nextTitle =
      nextIndex(event.key, index, buttons.length) ?? (open ? undefined : findLetter(buttons, event.key));
    // Without this check, ArrowRight at -1 would count as a move to title 0. As it is, both
    // lookups below use -1, find nothing, and the key is left alone.
    const next = index < 0 ? undefined : nextTitle;
    const button = buttons[next ?? index];
    const title = titles[next ?? index];
    if (!button || !title) return;

    // The order matters: Escape and ArrowDown act on the current title, and after them only a key
    // that names another title goes on. With a menu open, the neighbour's menu replaces it; with
    // none, just the focus moves. Other keys return before preventDefault and keep their normal
    // effect.
    if (event.key === 'Escape') close();
    else if (event.key === 'ArrowDown' && !open) openTitle(button, title, true);
    else if (next === undefined) return;
    else if (open) openTitle(button, title, true);
    else button.focus();
    event.preventDefault();
  };

  return (
    <header className="menu-bar" ref={bar} onKeyDown={pressKey}>
      <Logo />
      <div className="menu-titles" role="menubar">
        {titles.map((title, index) => (
          <button
            key={title.text}
            type="button"
            className="menu-title"
            role="menuitem"
            aria-haspopup="menu"
            aria-expanded={open?.title === title}
            tabIndex={index === 0 ? 0 : -1}
            onPointerDown={(event) => {
              // Otherwise the press would take the focus from the text that "Paste" is meant for.
              event.preventDefault();
              // A second press on the same title closes its menu and gives the focus back.
              if (open?.title === title) close();
              else openTitle(event.currentTarget, title);
            }}
            onKeyDown={(event) => {
              // Other keys, such as the arrows, bubble on to pressKey on the header.
              if (event.key !== 'Enter' && event.key !== ' ') return;
              // Otherwise the key would also press the entry that has the focus by then.
              event.preventDefault();
              openTitle(event.currentTarget, title, true);
            }}
            onPointerEnter={({ currentTarget }) => open && open.title !== title && openTitle(currentTarget, title)}
          >
            {getTargetText(wording, title.text)}
          </button>
        ))}
      </div>
      <ToolButton
        icon="contrast"
        className="tool push"
        text={getTargetText(wording, 'MAIN_MENU___LIGHT_OR_DARK')}
        onPress={() => dispatch(toggleAppearance)}
      />
      {open && (
        <TitleMenu
          key={open.title.text}
          {...open}
          onRun={(item) => {
            // The menu is cleared without restoreFocus, and the chosen item goes to the run
            // function of the same useMenuRunner that remembered the focus.
            setOpen(undefined);
            run(item);
          }}
          onClose={close}
        />
      )}
    </header>
  );
};

/**
 * The anchor and isByKeyboard pass through to Menu unchanged; only the title is used up here.
 */
type TitleMenuProps = OpenMenu & Pick<Parameters<typeof Menu>[0], 'onRun' | 'onClose'>;

/** Looks at the whole state, but only while it is open. */
const TitleMenu = ({ title, ...rest }: TitleMenuProps) => {
  const state = useWindowState((whole) => whole);
  const wording = useWording();
  // Read once, during the first render, before the menu can take the focus. Reading it on later
  // renders could find the menu's own entry focused and would lose the text commands. The key on
  // TitleMenu makes another title read it afresh.
  const [isTyping] = useState(() => isTextInput(document.activeElement));
  const groups: ShownMenu = getShownMenu(state, title.groups);
  return (
    <Menu
      label={getTargetText(wording, title.text)}
      groups={isTyping ? enableTextCommands(groups) : groups}
      {...rest}
    />
  );
};

/**
 * The buttons come in document order, which is the order of titles, so one index serves for both
 * lists.
 */
const findTitles = (bar: HTMLElement | null): readonly HTMLElement[] => [
  ...(bar?.querySelectorAll<HTMLElement>('.menu-title') ?? []),
];

/** While no menu is open, a letter goes to the title that begins with it. */
const findLetter = (titles: readonly HTMLElement[], key: string): number | undefined => {
  const index = titles.findIndex(({ textContent }) => textContent.toLowerCase().startsWith(key));
  return index < 0 ? undefined : index;
};

/**
 * Wraps around at both ends. With five titles, ArrowRight at 4 gives 5 % 5 = 0, and ArrowLeft at 0
 * gives (0 + 5 - 1) % 5 = 4; adding the count keeps the remainder from being negative. Other keys
 * give undefined.
 */
const nextIndex = (key: string, index: number, count: number): number | undefined => {
  if (key === 'ArrowRight') return (index + 1) % count;
  return key === 'ArrowLeft' ? (index + count - 1) % count : undefined;
};
