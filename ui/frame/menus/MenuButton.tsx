/*
 * Keeps the place of the button while its menu is open, and no state at all while it is closed. A
 * click measures the button and mounts the menu, which reads its entries from the window state;
 * running an entry or closing the menu unmounts it again.
 */
import { useRef, useState, type ComponentProps } from 'react';
import type { Rectangle } from '../../../model/layout.ts';
import type { WindowState } from '../../store/state.ts';
import type { ShownMenu } from '../commands/commands.ts';
import { useWindowDispatch, useWindowState } from '../hooks.tsx';
import { Menu, toRectangle } from './Menu.tsx';
import { useDismissal } from './useDismissal.tsx';

interface MenuButtonProps extends Pick<ComponentProps<'button'>, 'className' | 'title' | 'tabIndex' | 'children'> {
  readonly label: string;
  /** Asked only while the menu is open. */
  readonly getMenu: (state: WindowState) => ShownMenu;
}

/** Opens a menu below itself, and has the focus again when the menu is gone. */
export const MenuButton = ({ label, getMenu, ...rest }: MenuButtonProps) => {
  const dispatch = useWindowDispatch();
  const button = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState<{ readonly anchor: Rectangle; readonly isByKeyboard: boolean }>();
  // A dismissal only closes: the focus is not pulled back from the place that the person has
  // turned to.
  useDismissal(open !== undefined, () => setOpen(undefined));
  const close = () => {
    setOpen(undefined);
    button.current?.focus();
  };

  return (
    <>
      <button
        ref={button}
        type="button"
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={open !== undefined}
        onClick={({ currentTarget, detail }) =>
          setOpen({ anchor: toRectangle(currentTarget.getBoundingClientRect()), isByKeyboard: detail === 0 })
        }
        {...rest}
      />
      {open && (
        <OpenMenu
          label={label}
          getMenu={getMenu}
          {...open}
          onRun={({ run }) => {
            // Closing comes first, so that the button has the focus before the command runs and
            // doesn't take it from whatever the command opens.
            close();
            if (run) dispatch(run);
          }}
          onClose={close}
        />
      )}
    </>
  );
};

type OpenMenuProps = Omit<ComponentProps<typeof Menu>, 'groups'> & Pick<MenuButtonProps, 'getMenu'>;

/**
 * Follows the whole window state, so an open menu is drawn again with each change of it. Being a
 * component of its own, it spares the closed button that work.
 */
const OpenMenu = ({ getMenu, ...rest }: OpenMenuProps) => {
  const state = useWindowState((whole) => whole);
  return <Menu groups={getMenu(state)} {...rest} />;
};
