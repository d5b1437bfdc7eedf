/*
 * Opens a menu at the pointer while the store holds a context menu. Its entries are put together
 * from the selection, the category of the clicked object and the place of the click, and then
 * reduced to the groups to show. Choosing an entry closes the menu in the store first and then
 * runs the command with the details of where it was opened.
 */
import { useEffectEvent, useLayoutEffect, useMemo } from 'react';
import { getTargetText } from '../../config/texts/getText.ts';
import type { CommandMenu } from '../frame/commands/commandId.ts';
import { getShownMenu } from '../frame/commands/commands.ts';
import { boxMenu, contextMenus, menuOfSeveral, treeDiagramMenu, treeMenu } from '../frame/commands/contextMenus.ts';
import { contextMenuTexts } from '../frame/commands/placeTexts.ts';
import { useWindowDispatch, useWindowState, useWording } from '../frame/hooks.tsx';
import { contextMenuClosed, type OpenContextMenu } from '../frame/menus/contextMenu.ts';
import { Menu } from '../frame/menus/Menu.tsx';
import { runWhereOpened } from './runWhereOpened.ts';
import { useDismissal } from '../frame/menus/useDismissal.tsx';
import { useMenuRunner } from '../frame/menus/useMenuRunner.tsx';

/** The commands for the object that was clicked with the other button, at the pointer. */
export const ContextMenu = () => {
  const open = useWindowState(({ contextMenu }) => contextMenu);
  // The key is the pointer's position, so a menu opened at another point mounts anew and its check
  // for emptiness on mounting runs again.
  return open && <ShownContextMenu key={`${open.x} ${open.y}`} open={open} />;
};

const ShownContextMenu = ({ open }: { readonly open: OpenContextMenu }) => {
  // The whole state is read because the entries can depend on any part of it. The cost lasts only
  // while the menu is open.
  const state = useWindowState((whole) => whole);
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const { restoreFocus, run } = useMenuRunner();
  // A rectangle without size stands for the pointer. It is memoized so that the renders caused by
  // changes of state hand the same object to the menu.
  const anchor = useMemo(() => ({ x: open.x, y: open.y, width: 0, height: 0 }), [open]);
  const own: CommandMenu = state.selection.selectedObjects.length > 1 ? menuOfSeveral : contextMenus[open.category];
  const ofDiagram = open.isOnTree ? treeDiagramMenu : boxMenu;
  // The selection or the category gives the first part, the place the second. One object clicked
  // on a tree, with no edited row, gets contextMenus[open.category] followed by treeDiagramMenu;
  // with an edited row, treeMenu follows instead.
  const menu = [...own, ...(open.editedRow === undefined ? ofDiagram : treeMenu)];
  const groups = getShownMenu(state, menu, contextMenuTexts);

  const close = () => dispatch(contextMenuClosed());
  useDismissal(true, close);
  // With no groups nothing is drawn, yet the store would still count the menu as open. This clears
  // it once after mounting.
  const closeEmpty = useEffectEvent(() => groups.length === 0 && close());
  useLayoutEffect(() => void closeEmpty(), []);

  return (
    groups.length > 0 && (
      <Menu
        label={getTargetText(wording, 'MAIN_MENU___ACTIONS')}
        groups={groups}
        anchor={anchor}
        onRun={(item) => {
          // The open object was captured by this render, so the place of the click is still known
          // after close has cleared it from the store.
          close();
          run(runWhereOpened(item, open));
        }}
        onClose={() => {
          // Focus goes back only here. The close given to useDismissal leaves it where it is.
          close();
          restoreFocus();
        }}
      />
    )
  );
};
