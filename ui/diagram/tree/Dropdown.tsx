/*
 * Renders the menu for one node. Its groups are worked out from the state read when the node or
 * the store changes, not on each render. Choosing an item and leaving the menu both go through
 * onClose, with which the page takes it away; only leaving also puts the focus back.
 */
import { useMemo } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { useWindowStore, useWording } from '../../frame/hooks.tsx';
import { Menu } from '../../frame/menus/Menu.tsx';
import { useDismissal } from '../../frame/menus/useDismissal.tsx';
import { useMenuRunner } from '../../frame/menus/useMenuRunner.tsx';
import { getNodeDropdown } from './nodeDropdown.ts';
import type { NodeDropdown } from './treeActions.ts';

/** The types that a node may take, where it was clicked. */
export const Dropdown = ({ node, place, isByKeyboard, onClose }: NodeDropdown & { readonly onClose: () => void }) => {
  const { getState } = useWindowStore();
  const wording = useWording();
  const { restoreFocus, run } = useMenuRunner();
  const groups = useMemo(() => getNodeDropdown(getState(), node), [getState, node]);
  // The menu needs a rectangle, so the place becomes one without extent, kept as the same object
  // between renders.
  const anchor = useMemo(() => ({ ...place, width: 0, height: 0 }), [place]);
  useDismissal(true, onClose);

  return (
    <Menu
      label={getTargetText(wording, 'PROPERTIES_PANE___TYPE')}
      groups={groups}
      anchor={anchor}
      isByKeyboard={isByKeyboard}
      onRun={(item) => {
        onClose();
        run(item);
      }}
      onClose={() => {
        onClose();
        restoreFocus();
      }}
    />
  );
};
