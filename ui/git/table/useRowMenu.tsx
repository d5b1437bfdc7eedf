/*
 * Keeps which row of a table has its menu open, and builds that menu. The table calls openMenu
 * with a row and an anchor, puts the returned menu into its output, and can tell by menuRow which
 * row it belongs to.
 */
import { useState, type ReactNode } from 'react';
import type { Rectangle } from '../../../model/layout.ts';
import type { ShownMenu } from '../../frame/commands/commands.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { Menu } from '../../frame/menus/Menu.tsx';
import { useDismissal } from '../../frame/menus/useDismissal.tsx';

interface RowMenuRequest<Row> {
  readonly label: string;
  readonly getMenu: ((row: Row) => ShownMenu) | undefined;
  /** Where the keyboard goes on when the menu is gone. */
  readonly focusRow: (row: Row) => void;
}

interface OpenMenu<Row> {
  readonly row: Row;
  readonly anchor: Rectangle;
  readonly isByKeyboard?: boolean;
}

/** What can be done with the row of a table. */
export const useRowMenu = <Row,>({
  label,
  getMenu,
  focusRow,
}: RowMenuRequest<Row>): {
  readonly menu: ReactNode;
  readonly menuRow: Row | undefined;
  readonly openMenu: (open: OpenMenu<Row>) => void;
} => {
  const dispatch = useWindowDispatch();
  const [open, setOpen] = useState<OpenMenu<Row>>();
  // Closing this way doesn't call focusRow, unlike close below.
  useDismissal(open !== undefined, () => setOpen(undefined));
  if (!open || !getMenu) return { menu: null, menuRow: undefined, openMenu: setOpen };

  const { row, anchor, isByKeyboard = false } = open;
  // Uses the row captured in this render, so clearing the state first doesn't lose it.
  const close = () => {
    setOpen(undefined);
    focusRow(row);
  };
  const menu = (
    <Menu
      label={label}
      groups={getMenu(row)}
      anchor={anchor}
      isByKeyboard={isByKeyboard}
      onRun={({ run }) => {
        // Before the command, so that focusRow doesn't take the focus away from something the
        // command opens.
        close();
        if (run) dispatch(run);
      }}
      onClose={close}
    />
  );
  return { menu, menuRow: row, openMenu: setOpen };
};
