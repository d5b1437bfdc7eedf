/*
 * Draws the toolbar's command buttons, menu buttons and auto-save switch, which share one stop of
 * the Tab key. An arrow key moves the focus, the focus event stores the index of the newly focused
 * stop, and that index decides which one gets tabIndex 0. What is visible, ticked or enabled is
 * read from the store through the command functions.
 */
import { useRef, useState, type KeyboardEvent } from 'react';
import { shallowEqual } from 'react-redux';
import { findText, getText } from '../../../config/texts/getText.ts';
import type { Rectangle } from '../../diagrams/layout/record.ts';
import { Icon } from '../../look/Icon.tsx';
import type { WindowState } from '../../store/state.ts';
import { findCommand, getShownMenu, isCommandEnabled, isCommandVisible, isMenuVisible } from '../commands/commands.ts';
import { showShortcut } from '../commands/shortcuts.ts';
import { useCommandText } from '../commands/useCommandText.tsx';
import { useRunCommand } from '../commands/useRunCommand.tsx';
import { useWindowState, useWording } from '../hooks.tsx';
import { isMac } from '../isMac.tsx';
import { Menu, toRectangle } from '../menus/Menu.tsx';
import { useDismissal } from '../menus/useDismissal.tsx';
import { useMenuRunner } from '../menus/useMenuRunner.tsx';
import { toolbarItems, type ToolbarItem } from './toolbarItems.tsx';

/** One stop of the Tab key; the arrows walk through it. So no button is ever out of the way, or in it. */
export const Toolbar = () => {
  // Counts the stops in the order of findStops: with 8 items, 0 to 7 are buttons and 8 is the
  // switch. Focus on anything that isn't a stop is found at -1 and counts as 0.
  const [current, setCurrent] = useState(0);
  const wording = useWording();
  // The filter makes a new array each time, so without shallowEqual any change of the state would
  // draw the toolbar again.
  const items = useWindowState((state) => toolbarItems.flat().filter((item) => isShown(state, item)), shallowEqual);
  return (
    <div
      className="band toolbar"
      role="toolbar"
      aria-label={getText(wording, 'MAIN_MENU___TOOLBAR')}
      onKeyDown={walk}
      onFocus={({ currentTarget, target }) => setCurrent(Math.max(0, findStops(currentTarget).indexOf(target)))}
    >
      {items.map((item, index) => {
        const next = items[index + 1];
        // Marks an item whose successor belongs to another group. The last item of all has no
        // successor and stays unmarked.
        const className = next && findGroup(next) !== findGroup(item) ? 'toolbar-item last-in-toolbar-group' : 'toolbar-item';
        return 'command' in item ? (
          <CommandButton key={item.command} item={item} className={className} isCurrent={index === current} />
        ) : (
          <MenuButton key={item.text} item={item} className={className} isCurrent={index === current} />
        );
      })}
      <AutoSaveSwitch isCurrent={current >= items.length} />
    </div>
  );
};

/**
 * Compares by identity, so it needs the very objects of toolbarItems, not copies.
 */
const findGroup = (item: ToolbarItem) => toolbarItems.find((group) => group.includes(item));

const isShown = (state: WindowState, item: ToolbarItem): boolean =>
  'command' in item ? isCommandVisible(state, item.command) : isMenuVisible(state, item.menu);

interface ItemProps<Item> {
  readonly item: Item;
  readonly className: string;
  /** The Tab key stops here. */
  readonly isCurrent: boolean;
}

const CommandButton = ({ item, className, isCurrent }: ItemProps<Extract<ToolbarItem, { command: unknown }>>) => {
  const { command, icon, isExtra } = item;
  const run = useRunCommand();
  // Ends up in aria-disabled rather than disabled, so the button can still take the focus and the
  // arrows don't get stuck at it.
  const isEnabled = useWindowState((state) => isCommandEnabled(state, command));
  // Stays undefined for a command without a ticked state. React then leaves out aria-pressed, and
  // the button isn't announced as a toggle.
  const isTicked = useWindowState((state) => findCommand(command)?.isTicked?.(state));
  const text = useCommandText(command);
  const { shortcut } = findCommand(command) ?? {};
  return (
    <button
      type="button"
      className={isExtra ? `${className} extra` : className}
      title={shortcut ? `${text} (${showShortcut(shortcut, isMac)})` : text}
      aria-label={text}
      aria-pressed={isTicked}
      aria-disabled={!isEnabled}
      tabIndex={isCurrent ? 0 : -1}
      onClick={() => run(command)}
    >
      <Icon name={icon} />
    </button>
  );
};

const MenuButton = ({ item, className, isCurrent }: ItemProps<Extract<ToolbarItem, { menu: unknown }>>) => {
  const { text, menu } = item;
  const wording = useWording();
  // Undefined while the menu is closed. The anchor is measured at the click, and a click made with
  // the keyboard is known by its detail of 0.
  const [open, setOpen] = useState<{ readonly anchor: Rectangle; readonly isByKeyboard: boolean }>();
  const button = useRef<HTMLButtonElement>(null);
  const { run } = useMenuRunner();
  const label = findText(wording, text) ?? '';

  const close = () => setOpen(undefined);
  useDismissal(open !== undefined, close);
  return (
    <>
      <button
        ref={button}
        type="button"
        className={`${className} with-text`}
        aria-haspopup="menu"
        tabIndex={isCurrent ? 0 : -1}
        aria-expanded={open !== undefined}
        onClick={({ currentTarget, detail }) =>
          setOpen({ anchor: toRectangle(currentTarget.getBoundingClientRect()), isByKeyboard: detail === 0 })
        }
      >
        {label}
        <Icon name="chevronDown" />
      </button>
      {open && (
        <DropDown
          label={label}
          menu={menu}
          {...open}
          onRun={(item) => {
            // Closes without returning the focus to the button, unlike onClose, so the focus is
            // free to go where the chosen item leads.
            close();
            run(item);
          }}
          onClose={() => {
            // Nothing was chosen, so the focus returns to the button and the arrows go on from
            // there.
            close();
            button.current?.focus();
          }}
        />
      )}
    </>
  );
};

type DropDownProps = Omit<Parameters<typeof Menu>[0], 'groups'> & Pick<Extract<ToolbarItem, { menu: unknown }>, 'menu'>;

/**
 * A component of its own because it follows the whole state: that costs a redraw at every change,
 * but only while the menu is open.
 */
const DropDown = ({ menu, ...rest }: DropDownProps) => {
  const state = useWindowState((whole) => whole);
  return <Menu groups={getShownMenu(state, menu)} {...rest} />;
};

const AutoSaveSwitch = ({ isCurrent }: { readonly isCurrent: boolean }) => {
  const run = useRunCommand();
  const isVisible = useWindowState((state) => isCommandVisible(state, 'toggleAutoSave'));
  // The fallback to false keeps the checkbox controlled, as React treats an undefined checked as
  // uncontrolled.
  const isOn = useWindowState((state) => findCommand('toggleAutoSave')?.isTicked?.(state) ?? false);
  const text = useCommandText('toggleAutoSave');
  return (
    isVisible && (
      <label className="option push" title={text}>
        <span className="auto-save-text">{text}</span>
        <input
          className="switch"
          type="checkbox"
          role="switch"
          aria-label={text}
          tabIndex={isCurrent ? 0 : -1}
          checked={isOn}
          onChange={() => run('toggleAutoSave')}
        />
      </label>
    )
  );
};

/**
 * The query returns document order, which has to match the order of the items, because Toolbar
 * compares these positions with its own indexes.
 */
const findStops = (toolbar: HTMLElement): readonly HTMLElement[] => [
  ...toolbar.querySelectorAll<HTMLElement>('.toolbar-item, .switch'),
];

/** The arrows go from button to button, as in every toolbar. */
const walk = (event: KeyboardEvent<HTMLElement>) => {
  // Other keys give undefined and keep their usual effect.
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  // Keys pressed inside an open menu bubble up to here too, and are left to the menu.
  if (!step || !(event.target instanceof HTMLElement) || event.target.closest('[role=menu]')) return;
  // Buttons hidden by a style can't take the focus, so the walk skips them.
  const buttons = findStops(event.currentTarget).filter((button) => button.checkVisibility());
  // Wraps at both ends. With 9 buttons, right from 8 gives 9 % 9 = 0, and left from 0 gives -1,
  // which at() reads as the last.
  buttons.at((buttons.indexOf(event.target) + step) % buttons.length)?.focus();
  event.preventDefault();
};
