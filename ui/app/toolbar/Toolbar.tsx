/*
 * Shows the commands and menus of the toolbar, as many as there is room for, and the switch for
 * saving automatically. The state decides which items are offered, the measured width which of
 * them fit. Both feed `fitItems`, whose groups are then rendered in one flat row. Focus is shared
 * by position: `current` counts the elements that `findStops` returns, so the order of rendering
 * and the order of stops have to agree.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import { shallowEqual } from 'react-redux';
import { checkFeature } from '../../../config/features/features.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { addAtPoint, commandDragged } from '../../editing/items/addAtPoint.ts';
import { Icon } from '../../look/Icon.tsx';
import type { WindowState } from '../../store/state.ts';
import { getTarget } from '../../store/targets.ts';
import {
  findCommand,
  getShownMenu,
  isCommandEnabled,
  isCommandVisible,
  isMenuVisible,
  listCommands,
} from '../../frame/commands/commands.ts';
import { toolbarTexts } from '../../frame/commands/placeTexts.ts';
import { withShortcut } from '../../frame/commands/shortcuts.ts';
import { useCommandText } from '../../frame/commands/useCommandText.tsx';
import { useRunCommand } from '../../frame/commands/useRunCommand.tsx';
import { useWindowDispatch, useWindowState, useWording } from '../../frame/hooks.tsx';
import { isMac } from '../../frame/isMac.tsx';
import { MenuButton } from '../../frame/menus/MenuButton.tsx';
import { walk } from '../../frame/walk.tsx';
import { fitItems } from './fitItems.ts';
import { toolbarItems, type ToolbarItem } from './toolbarItems.tsx';

/** The Tab key stops once at the toolbar, and the arrows walk through it. */
export const Toolbar = () => {
  // Index of the one stop with `tabIndex` 0. With five items, 0 to 4 are buttons and 5 is the
  // switch. Focus on something that is no stop gives -1, which is raised to 0.
  const [current, setCurrent] = useState(0);
  const wording = useWording();
  const { bar, width } = useWidth();
  // The filter builds a new array each time; `shallowEqual` compares its items, so that only a
  // real change renders again.
  const offered = useWindowState((state) => toolbarItems.flat().filter((item) => isShown(state, item)), shallowEqual);
  // Filtering by group keeps the grouping that `flat` took away. Widths are added last, as they
  // depend on the icon that is used.
  const sized = toolbarItems.map((group) =>
    group.filter((item) => offered.includes(item)).map((item) => withWidth(item, width < narrow)),
  );
  // A bar of 1000 pixels leaves 888 for the items.
  const groups = fitItems(sized, width - roomOfSwitch);
  const items = groups.flat();
  return (
    <div
      ref={bar}
      className="band toolbar"
      role="toolbar"
      aria-label={getTargetText(wording, 'MAIN_MENU___TOOLBAR')}
      onKeyDown={(event) => {
        // A key that is held would press the button again and again.
        if (event.key === 'Enter' && event.repeat) event.preventDefault();
        walk(event, findStops(event.currentTarget));
      }}
      onFocus={({ currentTarget, target }) => setCurrent(Math.max(0, findStops(currentTarget).indexOf(target)))}
    >
      {items.map((item, index) => {
        // Compares objects, which works because `items` holds the very objects of `groups`. The
        // last item of all gets no mark, as no group follows it.
        const endsGroup = item !== items.at(-1) && groups.some((group) => group.at(-1) === item);
        const className = endsGroup ? 'toolbar-item last-in-toolbar-group' : 'toolbar-item';
        return 'command' in item ? (
          <CommandButton key={item.command} item={item} className={className} isCurrent={index === current} />
        ) : (
          <DropDown key={item.text} item={item} className={className} isCurrent={index === current} />
        );
      })}
      <AutoSaveSwitch isCurrent={current >= items.length} />
    </div>
  );
};

/** In such a bar, texts would take the room of buttons that people need all day. */
const narrow = 560;

/**
 * In a bar of 500 pixels, an item with a text and a `narrowIcon` counts 28 instead of 128. The
 * numbers have to agree with the styles, or `fitItems` reckons with the wrong room.
 */
const withWidth = (item: ToolbarItem, isNarrow: boolean): ToolbarItem & { readonly width: number } => {
  const shown = isNarrow && 'narrowIcon' in item ? { ...item, icon: item.narrowIcon } : item;
  return { ...shown, width: shown.icon ? 28 : 128 };
};

/** The width includes the padding of the bar. */
const roomOfSwitch = 112;

/**
 * The width is 0 in the first render. The layout effect measures before the browser paints, so
 * that state isn't seen; later changes come from the observer.
 */
const useWidth = () => {
  const bar = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const measure = () => setWidth(bar.current?.clientWidth ?? 0);
    const observer = new ResizeObserver(measure);
    if (bar.current) observer.observe(bar.current);
    measure();
    return () => observer.disconnect();
  }, []);
  return { bar, width };
};

/**
 * An item has either a `command` or a `menu`, and the `in` check tells the type which.
 */
const isShown = (state: WindowState, item: ToolbarItem): boolean =>
  'command' in item ? isCommandVisible(state, item.command) : isMenuVisible(state, item.menu);

interface ItemProps<Item> {
  readonly item: Item;
  readonly className: string;
  /** The Tab key stops here. */
  readonly isCurrent: boolean;
}

/**
 * Disabled buttons have `aria-disabled` rather than `disabled`, so they can still take the focus
 * and the arrows don't skip them. Only commands with an entry in `addAtPoint` can be dragged; the
 * store holds the command while the drag lasts, and `null` after it.
 */
const CommandButton = ({ item, className, isCurrent }: ItemProps<Extract<ToolbarItem, { command: unknown }>>) => {
  const { command } = item;
  const isGraph = useWindowState((state) => checkFeature(getTarget(state), 'graphDB'));
  // An item without a `graphIcon` keeps its usual one for graph targets too.
  const icon = (isGraph && item.graphIcon) || item.icon;
  const run = useRunCommand();
  const dispatch = useWindowDispatch();
  const isEnabled = useWindowState((state) => isCommandEnabled(state, command));
  // Stays `undefined` for commands that can't be ticked. React then omits `aria-pressed`, and the
  // button isn't announced as a toggle.
  const isTicked = useWindowState((state) => findCommand(command)?.isTicked?.(state));
  const text = useCommandText(command, toolbarTexts);
  const { shortcut, isStep } = findCommand(command) ?? {};
  return (
    <button
      type="button"
      className={className}
      title={withShortcut(text, shortcut, isMac)}
      aria-label={text}
      aria-pressed={isTicked}
      aria-disabled={!isEnabled}
      tabIndex={isCurrent ? 0 : -1}
      draggable={command in addAtPoint}
      onDragStart={() => dispatch(commandDragged(command))}
      onDragEnd={() => dispatch(commandDragged(null))}
      data-step={isStep}
      onClick={() => run(command)}
    >
      <Icon name={icon} />
    </button>
  );
};

const DropDown = ({ item, className, isCurrent }: ItemProps<Extract<ToolbarItem, { menu: unknown }>>) => {
  const label = getTargetText(useWording(), item.text);
  // One enabled command is enough to enable the whole menu.
  const isEnabled = useWindowState((state) => listCommands(item.menu).some((id) => isCommandEnabled(state, id)));
  return (
    <MenuButton
      label={label}
      className={item.icon ? className : `${className} with-text`}
      title={item.icon && label}
      aria-disabled={!isEnabled}
      tabIndex={isCurrent ? 0 : -1}
      getMenu={(state) => getShownMenu(state, item.menu, toolbarTexts)}
    >
      {!item.icon && label}
      <Icon name={item.icon ?? 'chevronDown'} />
    </MenuButton>
  );
};

/**
 * Without the command it renders nothing, and `findStops` finds no switch either.
 */
const AutoSaveSwitch = ({ isCurrent }: { readonly isCurrent: boolean }) => {
  const run = useRunCommand();
  const isVisible = useWindowState((state) => isCommandVisible(state, 'toggleAutoSave'));
  // The fallback keeps the checkbox controlled: `checked` must not be `undefined`.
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
 * Returns the stops in document order, whatever the order of the selectors. Each item must carry
 * the class `toolbar-item` exactly once, or `current` would point to the wrong button.
 */
const findStops = (toolbar: HTMLElement): readonly HTMLElement[] => [
  ...toolbar.querySelectorAll<HTMLElement>('.toolbar-item, .switch'),
];
