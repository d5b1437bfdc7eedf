import type { KeyboardEvent } from 'react';
import { matchesShortcut } from '../frame/commands/shortcuts.ts';
import { isMac } from '../frame/isMac.tsx';

/** For the row of a list: after a click on it, "Delete" means this row, and then the next one. */
export const deletableRow = (remove: (() => unknown) | undefined) => ({
  'data-list-row': true,
  tabIndex: -1,
  onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
    const isInput = event.target instanceof Element && event.target.closest('input, select');
    if (!remove || isInput || !matchesShortcut(event, 'Delete', isMac)) return;
    event.preventDefault();
    if (event.repeat) return;
    const list = event.currentTarget.closest('.group, .key-list');
    const index = listRows(list).indexOf(event.currentTarget);
    remove();
    requestAnimationFrame(() => (listRows(list)[index] ?? list?.querySelector('button'))?.focus());
  },
});

/** The rows of a list, without those of the lists inside of them. */
const listRows = (list: Element | null): readonly HTMLElement[] =>
  [...(list?.querySelectorAll<HTMLElement>('[data-list-row]') ?? [])].filter(
    (row) => row.closest('.group, .key-list') === list,
  );
