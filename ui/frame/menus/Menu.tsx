/*
 * Shows a menu as a popover, places it beside its anchor and lets pointer and keys choose from it.
 * An entry with groups opens another menu of the same kind inside this one's element, so events of
 * a submenu bubble up through its parents, and each handler first checks which menu they belong
 * to. A chosen command goes through the same onRun at every depth, while closing a submenu only
 * leads back to the entry that opened it. The owner of the outermost menu decides what happens
 * when that one closes.
 */
import { Fragment, useEffect, useLayoutEffect, useRef, useState, type KeyboardEvent, type PointerEvent } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import type { Rectangle } from '../../../model/layout.ts';
import { afterTyping } from '../../host/typing.tsx';
import { Icon } from '../../look/Icon.tsx';
import type { ShownItem, ShownMenu } from '../commands/commands.ts';
import { showShortcut } from '../commands/shortcuts.ts';
import { isMac } from '../isMac.tsx';
import { findTypedRow, typeOn, type Typing } from '../typedRow.ts';
import { placeMenu } from './placeMenu.ts';

interface MenuProps {
  readonly label: string;
  readonly groups: ShownMenu;
  /**
   * In window coordinates. It should keep its identity between renders: a new object places the
   * menu again and may move the focus.
   */
  readonly anchor: Rectangle;
  readonly side?: 'below' | 'beside';
  /** The menu was opened by a key, so its first entry gets the focus. */
  readonly isByKeyboard?: boolean;
  readonly onRun: (item: ShownItem) => void;
  readonly onClose: () => void;
}

/** How long the pointer may cross other entries on its way into an open submenu. */
const patience = 160;

/** A list of commands over everything else. The arrows walk through it, and into its submenus and out again. */
export const Menu = ({ label, groups, anchor, side = 'below', isByKeyboard = false, onRun, onClose }: MenuProps) => {
  // Also tells this menu from a submenu inside it, when an event has bubbled up.
  const element = useRef<HTMLDivElement>(null);
  const [open, setOpen] = useState<OpenSubmenu>();
  // The timer of the entry that the pointer rests on while a submenu is open. Clearing the initial
  // 0 does nothing.
  const waiting = useRef(0);
  // The entry that was pointed at last, so that further moves over it neither restart the timer
  // nor take the focus again.
  const pointed = useRef<HTMLElement>(undefined);
  const typing = useRef<Typing>({ text: '', time: 0 });

  // A popover has no size until it is shown, so it is shown first, then measured and placed. As a
  // layout effect this happens before the browser paints, and the menu isn't seen to jump.
  useLayoutEffect(() => {
    const menu = element.current;
    if (!menu) return;
    menu.showPopover();
    const { width, height } = menu.getBoundingClientRect();
    const place = placeMenu({
      anchor,
      side,
      size: { width, height },
      window: { width: innerWidth, height: innerHeight },
    });
    Object.assign(menu.style, { left: `${place.x}px`, top: `${place.y}px` });
    // A submenu opened by the pointer takes no focus: it stays on the parent entry, and the arrows
    // go on working in the parent menu.
    if (isByKeyboard) findItems(menu)[0]?.focus();
    else if (side === 'below') menu.focus();
  }, [anchor, side, isByKeyboard]);
  useEffect(() => () => clearTimeout(waiting.current), []);

  // An item without groups sets undefined, which closes the submenu of another entry.
  const openItem = (button: HTMLElement, { id, groups: inner }: ShownItem, byKeyboard = false) =>
    setOpen(inner && { id, anchor: toRectangle(button.getBoundingClientRect()), isByKeyboard: byKeyboard });

  const press = (button: HTMLElement, item: ShownItem, byKeyboard: boolean) =>
    item.groups ? openItem(button, item, byKeyboard) : afterTyping(() => onRun(item));

  const point = (button: HTMLElement, item: ShownItem) => {
    if (pointed.current === button) return;
    pointed.current = button;
    clearTimeout(waiting.current);
    const enter = () => {
      // The pointer has come back to the entry whose submenu is open, which stays as it is.
      if (open?.id === item.id) return;
      button.focus();
      openItem(button, item);
    };
    // With no submenu open there is nothing to protect, so the entry is entered at once.
    if (open) waiting.current = window.setTimeout(enter, patience);
    else enter();
  };

  /** Once the pointer is in the submenu, the entries that it has crossed on its way don't count. */
  const arrive = ({ target }: PointerEvent) => {
    // The nearest menu around the target is this one, so the pointer is not in a submenu.
    if ((target as Element).closest('[role=menu]') === element.current) return;
    pointed.current = undefined;
    clearTimeout(waiting.current);
  };

  const pressKey = (event: KeyboardEvent) => {
    const menu = element.current;
    const focused = document.activeElement;
    // A key pressed in a submenu arrives here too, but only the menu that holds the focus acts on
    // it.
    if (!menu || !(focused instanceof HTMLElement) || focused.closest('[role=menu]') !== menu) return;
    // These keys mean something else than the menu, which closes before they do it.
    if (event.key === 'Tab' || isWithCtrl(event)) return onClose();
    const items = findItems(menu);
    // This is -1 while the menu itself has the focus.
    const index = items.indexOf(focused);
    // Space is left to the browser, which presses the focused button with it.
    const isTyped = event.key.length === 1 && event.key !== ' ';
    if (isTyped) typing.current = typeOn(typing.current, event);
    const next = isTyped ? findTyped(items, index, typing.current.text) : findNext(items, index, event.key);
    if (next) next.focus();
    else if (event.key === 'ArrowRight' && focused.ariaHasPopup) focused.click();
    else if (event.key === 'Escape' || (event.key === 'ArrowLeft' && side === 'beside')) onClose();
    else return;
    event.preventDefault();
    // Closing a submenu has already moved the focus to its parent entry. Without this stop, the
    // parent would take the same Escape or ArrowLeft as its own.
    event.stopPropagation();
  };

  return (
    <div
      ref={element}
      className="menu"
      role="menu"
      popover="manual"
      tabIndex={-1}
      aria-label={label}
      onKeyDown={pressKey}
      onPointerOver={arrive}
    >
      {groups.map((items, index) => (
        <Fragment key={items[0]?.id}>
          {index > 0 && <hr />}
          {items.map((item) => (
            <Fragment key={item.id}>
              <MenuItem item={item} isOpen={open?.id === item.id} onPress={press} onPoint={point} />
              {item.groups && open?.id === item.id && (
                <Menu
                  label={item.text}
                  groups={item.groups}
                  anchor={open.anchor}
                  isByKeyboard={open.isByKeyboard}
                  side="beside"
                  onRun={onRun}
                  onClose={() => {
                    setOpen(undefined);
                    // The entry is still marked as expanded, since the new state is not rendered
                    // yet. It stands before its submenu in the document, so it is found before an
                    // expanded entry inside that.
                    element.current?.querySelector<HTMLElement>('[aria-expanded=true]')?.focus();
                  }}
                />
              )}
            </Fragment>
          ))}
        </Fragment>
      ))}
    </div>
  );
};

/**
 * The one submenu that is open, by the id of its entry, with the place of that entry when it was
 * opened.
 */
interface OpenSubmenu {
  readonly id: string;
  readonly anchor: Rectangle;
  readonly isByKeyboard: boolean;
}

interface MenuItemProps {
  readonly item: ShownItem;
  readonly isOpen: boolean;
  readonly onPress: (button: HTMLElement, item: ShownItem, isByKeyboard: boolean) => void;
  readonly onPoint: (button: HTMLElement, item: ShownItem) => void;
}

/**
 * A click from a key or from click() has a detail of 0, so Enter, Space and ArrowRight count as
 * keyboard and put the focus on the first entry of a submenu. A mouse click has a detail of 1 or
 * more.
 */
const MenuItem = ({ item, isOpen, onPress, onPoint }: MenuItemProps) => (
  <button
    type="button"
    className="menu-item"
    role={item.isTicked === undefined ? 'menuitem' : 'menuitemcheckbox'}
    aria-checked={item.isTicked}
    aria-haspopup={item.groups && 'menu'}
    aria-expanded={item.groups && isOpen}
    disabled={!item.isEnabled}
    tabIndex={-1}
    onClick={({ currentTarget, detail }) => onPress(currentTarget, item, detail === 0)}
    // A menu may open under a pointer that rests, while the person uses the keyboard: only a move chooses.
    onPointerMove={({ currentTarget }) => onPoint(currentTarget, item)}
  >
    {item.isTicked ? <Icon name="check" /> : <i className="icon" />}
    {/* Texts end in different dots, those of plugins too: in a menu they all end alike. */}
    <span className="name">{item.text.replace(/…$/, '...')}</span>
    {item.isComingSoon && (
      <span className="coming-soon-badge push">{getText('GIT_CONTEXT_MENU___COMING_SOON_TITLE')}</span>
    )}
    {item.shortcut && <kbd>{showShortcut(item.shortcut, isMac)}</kbd>}
    {item.groups && <Icon name="chevronRight" className="icon push" />}
  </button>
);

/** A press of Ctrl itself doesn't count, since it tells nothing yet. */
export const isWithCtrl = ({ key, ctrlKey, metaKey }: KeyboardEvent): boolean =>
  (ctrlKey || metaKey) && key !== 'Control' && key !== 'Meta';

/**
 * A submenu lies inside the element of its parent, so only direct children are taken. Disabled
 * entries are left out, and the arrows pass over them.
 */
const findItems = (menu: HTMLElement): readonly HTMLElement[] => [
  ...menu.querySelectorAll<HTMLElement>(':scope > .menu-item:enabled'),
];

/** "de" goes to "decimal", also past "date". */
const findTyped = (items: readonly HTMLElement[], index: number, typed: string): HTMLElement | undefined => {
  const getName = (place: number): string => items[place]?.textContent.trim() ?? '';
  // Without a focused entry the last index is handed over instead of -1. When nothing matches,
  // items[-1] gives undefined.
  return items[findTypedRow(items.length, index < 0 ? items.length - 1 : index, typed, getName) ?? -1];
};

/**
 * Both arrows wrap around. Of four entries, ArrowDown goes from 3 to (3 + 1) % 4 = 0, and ArrowUp
 * from 0 to at(-1), the last. From the menu itself, at -1, they lead to the first and to the last.
 * An empty list gives undefined.
 */
const findNext = (items: readonly HTMLElement[], index: number, key: string): HTMLElement | undefined => {
  switch (key) {
    case 'ArrowDown':
      return items[(index + 1) % items.length];
    case 'ArrowUp':
      return items.at(Math.max(index, 0) - 1);
    case 'Home':
      return items[0];
    case 'End':
      return items.at(-1);
    default:
      return undefined;
  }
};

export const toRectangle = ({ x, y, width, height }: DOMRect): Rectangle => ({ x, y, width, height });
