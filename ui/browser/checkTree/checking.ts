/*
 * Works out which boxes are checked in a flat list whose items name their parents. After a click,
 * the clicked item and the descendants that may follow it get one state, then the parents are
 * recomputed one by one up to the top. When the shown rows change, the open parents are recomputed
 * from below in a single pass over the list instead. Both ways use the same rule to turn the
 * children's boxes into the parent's. Lists and items are copied where they change, not altered in
 * place.
 */
import type { Id } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import {
  indexList,
  isItemDisabled,
  isItemVisible,
  type CheckList,
  type CheckTreeItem,
  type RowPress,
  type ListIndex,
} from './checkTree.ts';

type Predicate = (item: CheckTreeItem) => boolean;

/** A click on a checkbox: what is below follows, and what is above tells whether all of it is checked. */
export const onTreeCheckChange = ({ index, list, searchFilter = '' }: RowPress): CheckList => {
  const clicked = list[index];
  if (!clicked) return list;

  // One index serves all tests of this click, since hasMatchBelow walks the tree again for each
  // item asked about.
  const tree = indexList(list);
  const canFollow: Predicate = (item) =>
    !isItemDisabled(item) && !item.filtered && (searchFilter === '' || leadsToMatch(tree, item));
  // Clicking a box that is partly checked clears it.
  const checked = !clicked.checked && !clicked.indeterminate;
  // The clicked item is added without passing canFollow; the test applies only to what lies below
  // it.
  const changed = new Set([
    clicked.id,
    ...getAllItemChildrenIds({ item: clicked, list, optionalChildrenPredicates: [canFollow] }),
  ]);

  return updateAncestors(
    list.map((item) => (changed.has(item.id) ? { ...item, checked, indeterminate: false } : item)),
    clicked,
  );
};

/**
 * An item that doesn't match itself must still follow when a match lies deeper, or the walk down
 * would stop before reaching that match.
 */
const leadsToMatch = (tree: ListIndex, item: CheckTreeItem): boolean =>
  item.filteredToBeSeen === true || hasMatchBelow(tree, item);

/**
 * An item with children counts only through what lies below it. The mark is read on items without
 * children.
 */
const hasMatchBelow = (tree: ListIndex, item: CheckTreeItem): boolean =>
  tree
    .getChildren(item)
    .some((child) => (child.children?.length ? hasMatchBelow(tree, child) : child.filteredToBeSeen === true));

export const hasItemDeepFilteredToBeSeenChildren = ({
  item,
  list,
}: {
  readonly item: CheckTreeItem;
  readonly list: CheckList;
}): boolean => hasMatchBelow(indexList(list), item);

/** What lies below an item. One that fails a test is left out, with everything below it. */
export const getAllItemChildrenIds = ({
  item,
  list,
  optionalChildrenPredicates = [],
}: {
  readonly item: CheckTreeItem;
  readonly list: CheckList;
  readonly optionalChildrenPredicates?: readonly Predicate[];
}): readonly Id[] => {
  const tree = indexList(list);
  // Depth first, with each parent ahead of its own children. The filter comes before the descent,
  // which is why a failing item takes its whole branch with it.
  const collect = (parent: CheckTreeItem): readonly Id[] =>
    tree
      .getChildren(parent)
      .filter((child) => optionalChildrenPredicates.every((passes) => passes(child)))
      .flatMap((child) => [child.id, ...collect(child)]);

  return collect(item);
};

interface CheckState {
  readonly checked: boolean;
  readonly indeterminate: boolean;
}

/** What a parent's box shows of the boxes below it. */
export const getItemSelectionStatusBasedOnSelectionOfFlatVisibleChildren = (
  children: readonly Partial<CheckState>[],
): CheckState => {
  // With two of three boxes checked, isFull is false and isTouched true, so the parent is both
  // checked and indeterminate. Without the length test, an empty list would count as full.
  const isFull = children.length > 0 && children.every(({ checked, indeterminate }) => checked && !indeterminate);
  const isTouched = children.some(({ checked, indeterminate }) => checked || indeterminate);

  return { checked: isTouched, indeterminate: isTouched && !isFull };
};

/**
 * Goes up one level per call and ends where no item has the parent's id: findIndex then gives -1
 * and there is no parent at that place. The index is rebuilt each time, because the next parent
 * must see the state just written. Hidden and disabled children don't count, and a parent left
 * with none becomes unchecked.
 */
const updateAncestors = (list: CheckList, { parentId }: CheckTreeItem): CheckList => {
  const place = list.findIndex(({ id }) => id === parentId);
  const parent = list[place];
  if (!parent) return list;

  const counted = indexList(list)
    .getChildren(parent)
    .filter((child) => isItemVisible(child) && !isItemDisabled(child));
  const state = getItemSelectionStatusBasedOnSelectionOfFlatVisibleChildren(counted);

  return updateAncestors(list.with(place, { ...parent, ...state }), parent);
};

/** The states of all open parents, as the boxes below them have it. Collapsed ones keep theirs. */
export const getUpdatedParentsCheckAndIndeterminateStatus = ({
  itemsList,
  originalList,
  optionalChildrenPredicates = [],
}: {
  readonly itemsList: CheckList;
  readonly originalList: CheckList;
  readonly optionalChildrenPredicates?: readonly Predicate[];
}): CheckList => {
  const tree = indexList(originalList);
  // Remembers each state by item object, so that a branch isn't worked out again when the list
  // reaches the rows inside it.
  const states = new Map<CheckTreeItem, Partial<CheckState>>();
  const getState = (item: CheckTreeItem): Partial<CheckState> => {
    const known = states.get(item);
    if (known) return known;

    const children = item.collapsed
      ? []
      : tree.getChildren(item).filter((child) => optionalChildrenPredicates.every((passes) => passes(child)));
    // An item without counted children, or a collapsed one, stands for itself with the flags it
    // already has.
    const state =
      children.length > 0 ? getItemSelectionStatusBasedOnSelectionOfFlatVisibleChildren(children.map(getState)) : item;
    states.set(item, state);
    return state;
  };

  return mapList(itemsList, (item) => {
    const { checked = false, indeterminate = false } = getState(item);
    // A missing flag equals false here, so an item that only lacks the flags is returned as the
    // same object.
    const isSame = checked === (item.checked ?? false) && indeterminate === (item.indeterminate ?? false);
    return isSame ? item : { ...item, checked, indeterminate };
  });
};
