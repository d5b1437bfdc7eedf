import { useRef, useState, type KeyboardEvent } from 'react';
import { shallowEqual } from 'react-redux';
import { findText } from '../../../config/texts/getText.ts';
import type { Rectangle } from '../../diagrams/layout/record.ts';
import { Icon } from '../../look/Icon.tsx';
import type { WindowState } from '../../store/state.ts';
import { findCommand, getCommandText, getShownMenu, isCommandEnabled, isCommandVisible, isMenuVisible } from '../commands/commands.ts';
import { showShortcut } from '../commands/shortcuts.ts';
import { useRunCommand } from '../commands/useRunCommand.tsx';
import { useWindowState, useWording } from '../hooks.tsx';
import { isMac } from '../isMac.tsx';
import { Menu, toRectangle } from '../menus/Menu.tsx';
import { useDismissal } from '../menus/useDismissal.tsx';
import { useMenuRunner } from '../menus/useMenuRunner.tsx';
import { toolbarItems, type ToolbarItem } from './toolbarItems.tsx';

export const Toolbar = () => {
  const items = useWindowState((state) => toolbarItems.flat().filter((item) => isShown(state, item)), shallowEqual);
  return (
    <div className="band toolbar" role="toolbar" onKeyDown={walk}>
      {items.map((item, index) => {
        const next = items[index + 1];
        const className = next && findGroup(next) !== findGroup(item) ? 'toolbar-item last-in-toolbar-group' : 'toolbar-item';
        return 'command' in item ? (
          <CommandButton key={item.command} item={item} className={className} />
        ) : (
          <MenuButton key={item.text} item={item} className={className} />
        );
      })}
      <AutoSaveSwitch />
    </div>
  );
};

const findGroup = (item: ToolbarItem) => toolbarItems.find((group) => group.includes(item));

const isShown = (state: WindowState, item: ToolbarItem): boolean =>
  'command' in item ? isCommandVisible(state, item.command) : isMenuVisible(state, item.menu);

interface ItemProps<Item> {
  readonly item: Item;
  readonly className: string;
}

const CommandButton = ({ item: { command, icon }, className }: ItemProps<Extract<ToolbarItem, { command: unknown }>>) => {
  const run = useRunCommand();
  const isEnabled = useWindowState((state) => isCommandEnabled(state, command));
  const isTicked = useWindowState((state) => findCommand(command)?.isTicked?.(state));
  const text = useCommandText(command);
  const { shortcut } = findCommand(command) ?? {};
  return (
    <button
      type="button"
      className={className}
      title={shortcut ? `${text} (${showShortcut(shortcut, isMac)})` : text}
      aria-label={text}
      aria-pressed={isTicked}
      disabled={!isEnabled}
      onClick={() => run(command)}
    >
      <Icon name={icon} />
    </button>
  );
};

const MenuButton = ({ item: { text, menu }, className }: ItemProps<Extract<ToolbarItem, { menu: unknown }>>) => {
  const wording = useWording();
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
            close();
            run(item);
          }}
          onClose={() => {
            close();
            button.current?.focus();
          }}
        />
      )}
    </>
  );
};

type DropDownProps = Omit<Parameters<typeof Menu>[0], 'groups'> & Pick<Extract<ToolbarItem, { menu: unknown }>, 'menu'>;

const DropDown = ({ menu, ...rest }: DropDownProps) => {
  const state = useWindowState((whole) => whole);
  return <Menu groups={getShownMenu(state, menu)} {...rest} />;
};

const AutoSaveSwitch = () => {
  const run = useRunCommand();
  const isVisible = useWindowState((state) => isCommandVisible(state, 'toggleAutoSave'));
  const isOn = useWindowState((state) => findCommand('toggleAutoSave')?.isTicked?.(state) ?? false);
  const text = useCommandText('toggleAutoSave');
  return (
    isVisible && (
      <label className="option push">
        {text}
        <input className="switch" type="checkbox" role="switch" checked={isOn} onChange={() => run('toggleAutoSave')} />
      </label>
    )
  );
};

const useCommandText = (id: Parameters<typeof findCommand>[0]): string =>
  useWindowState((state) => {
    const command = findCommand(id);
    return command ? getCommandText(state, command) : '';
  });

/** The arrows go from button to button, as in every toolbar. */
const walk = (event: KeyboardEvent<HTMLElement>) => {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  if (!step || !(event.target instanceof HTMLElement) || event.target.closest('[role=menu]')) return;
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>('.toolbar-item:enabled, .switch')];
  buttons.at((buttons.indexOf(event.target) + step) % buttons.length)?.focus();
  event.preventDefault();
};
