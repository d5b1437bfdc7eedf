import { toSelectedItem } from '../../../diagrams/tree/selectNodes.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import type { SelectionState } from '../../store/selection.ts';

/** What a click leaves selected, and from where the next Shift-click selects. */
export type SeveralObjects = Pick<SelectionState, 'selectedObjects' | 'lastSelectedElement'>;

/**
 * Ctrl-click: takes a thing into the selection or out of it. In a tree, only siblings of one kind can be selected
 * together, since commands work on all of them at once.
 */
export const handleCtrlSelection = (
  state: SelectionState,
  clicked: SelectedItem,
  canBeTogether = areSiblings,
): SeveralObjects => {
  const { selectedObject, selectedObjects, lastSelectedElement } = state;
  const rest = selectedObjects.filter(({ path }) => !isSamePath(path, clicked.path));
  if (rest.length < selectedObjects.length) {
    return { selectedObjects: rest, ...(rest.length > 0 && { lastSelectedElement: rest.at(-1) as SelectedItem }) };
  }

  const [first = selectedObject] = selectedObjects;
  if (canBeTogether(first, clicked) && !isSamePath(first.path, clicked.path)) {
    const before = selectedObjects.length > 0 ? selectedObjects : [toSelectedItem(selectedObject)];
    return { selectedObjects: [...before, clicked], lastSelectedElement: clicked };
  }
  return selectedObjects.length > 1
    ? { selectedObjects, ...(lastSelectedElement && { lastSelectedElement }) }
    : { selectedObjects: [clicked], lastSelectedElement: clicked };
};

/**
 * Shift-click: selects all from the last selected thing to the clicked one, in the order in which they are shown.
 * @param shown the rows of the pane, from top to bottom
 */
export const handleShiftSelection = (
  state: SelectionState,
  clicked: SelectedItem,
  shown: readonly SelectedItem[],
): SeveralObjects => {
  const { selectedObject, selectedObjects, lastSelectedElement: anchor = toSelectedItem(selectedObject) } = state;
  const find = ({ path }: SelectedItem): number => shown.findIndex((row) => isSamePath(row.path, path));
  const [from, to] = [find(anchor), find(clicked)].toSorted((one, other) => one - other) as [number, number];
  if (from < 0 || !areSiblings(anchor, clicked)) {
    // An empty list would select nothing at all.
    return {
      selectedObjects: selectedObjects.length > 0 ? selectedObjects : [toSelectedItem(selectedObject)],
      lastSelectedElement: anchor,
    };
  }

  // References and patterns between two fields belong to the range, too.
  const between = shown
    .slice(from, to + 1)
    .filter((row) => kindOf(row) === kindOf(anchor) && isSamePath(parentOf(row), parentOf(anchor)));
  return { selectedObjects: between.map(toSelectedItem), lastSelectedElement: anchor };
};

const areSiblings = (one: SelectedItem, other: SelectedItem): boolean =>
  one.category === other.category && isSamePath(parentOf(one), parentOf(other));

const kindOf = ({ category }: SelectedItem): ItemCategory =>
  category === 'referenceRoot' || category === 'patternField' ? 'field' : category;

/** A reference is selected by way of its definition. */
const parentOf = ({ category, path }: SelectedItem): IdPath => path.slice(0, category === 'referenceRoot' ? -2 : -1);
