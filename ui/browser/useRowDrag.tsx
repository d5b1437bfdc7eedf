/*
 * Turns the browser's drag events on rows into store actions and a mark at the place of a drop.
 * The start puts the dragged items into the store; each move over a row measures the pointer
 * against it, and `findDropPlace` tells whether and where a drop fits; the drop dispatches
 * `dropRows`, and the end empties the dragged items. Just the mark is kept in React; the rest is
 * read from the store at the moment of the event.
 */
import { useState, type DragEvent } from 'react';
import { getSelectedItems } from '../editing/selection/selectObjects.ts';
import { useWindowStore } from '../frame/hooks.tsx';
import { isOnlyShown } from '../frame/readOnlyMode.ts';
import { getCollapsedKeys } from './rows/collapsing.ts';
import { dropRows, findDropPlace, isDraggable, type DropPosition, type RowDrop } from './dropRows.ts';
import { rowsDragged } from './navigationPane.ts';
import { selectRow } from './rowActions.ts';
import { findShownRow } from './rowOfEvent.tsx';
import { getSelectedWords, isRowSelected } from './rowSelection.ts';
import { getCollapsedNodes } from './shownRows.ts';

interface ShownDrop {
  readonly key: string;
  readonly position: DropPosition;
}

/** Carries rows to other rows, and out of the pane. */
export const useRowDrag = () => {
  const { dispatch, getState } = useWindowStore();
  const [drop, setDrop] = useState<ShownDrop>();

  const readDrop = (event: DragEvent): RowDrop | undefined => {
    const { row, element } = findShownRow(getState(), event) ?? {};
    if (!row || !element) return undefined;

    const { top, height } = element.getBoundingClientRect();
    const isOpen = row.size > 0 && !getCollapsedKeys(getCollapsedNodes(getState())).has(row.key);
    // A share of the row's height, counted from its top: with `top` 100 and `height` 24, a pointer
    // at 106 gives 0.25.
    return { row, isOpen, height: (event.clientY - top) / height };
  };
  const isCopy = (event: DragEvent): boolean => event.ctrlKey || event.metaKey;
  const offerDrop = (event: DragEvent): void => {
    const over = readDrop(event);
    const place = over && findDropPlace(getState(), over);
    setDrop(place && { key: over.row.key, position: place.position });
    if (!place) return;
    // The browser allows a drop only where this event is cancelled, so a place that takes nothing
    // must return before.
    event.preventDefault();
    event.dataTransfer.dropEffect = isCopy(event) && place.kind === 'fields' ? 'copy' : 'move';
  };

  return {
    drop,
    onDragStart: (event: DragEvent) => {
      const { row, element } = findShownRow(getState(), event) ?? {};
      if (!row?.selection || !isDraggable(row) || isOnlyShown(getState())) return event.preventDefault();

      // What is selected together is dragged together; anything else alone.
      const { selection } = getState();
      const isSelected = isRowSelected(row, getSelectedWords(selection));
      dispatch(rowsDragged(isSelected ? getSelectedItems(selection) : [row.selection]));
      // With a key held, it may still become a click that adds the row to the selected ones.
      if (!isSelected && !isCopy(event) && !event.shiftKey) dispatch(selectRow(row.selection));
      event.dataTransfer.effectAllowed = 'copyMove';
      // Text for a drop outside of the tree, such as in an input.
      event.dataTransfer.setData('text/plain', element?.title ?? '');
    },
    // If something is dropped in the moment of entering a row, there is no "dragover" before it.
    onDragEnter: offerDrop,
    onDragOver: offerDrop,
    onDragLeave: () => setDrop(undefined),
    onDrop: (event: DragEvent) => {
      const over = readDrop(event);
      setDrop(undefined);
      if (!over) return;
      event.preventDefault();
      dispatch(dropRows(over, isCopy(event)));
    },
    onDragEnd: () => {
      setDrop(undefined);
      // Comes after `onDrop`, and also when a drag is given up, so the items are still there when
      // `dropRows` is dispatched.
      dispatch(rowsDragged([]));
    },
  };
};
