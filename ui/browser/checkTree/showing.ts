/*
 * Decides which rows of the check tree are seen, by setting flags on a flat list and returning a
 * new one. Toggling a row touches only what lies below it, a search marks the whole tree, and the
 * views can be taken out or brought back. Search and view filter end by recomputing the parents'
 * boxes, which needs the new flags to be in the list already. Reordering changes the places of the
 * rows instead of their flags.
 */
import type { Id } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import { getUpdatedParentsCheckAndIndeterminateStatus } from './checking.ts';
import { indexList, isItemVisible, type CheckList, type CheckTreeItem, type RowPress } from './checkTree.ts';

/** Collapses or expands a row. Of what was below a collapsed row, a search goes on hiding what doesn't match. */
export const onItemToggled = ({ index, list, searchFilter = '' }: RowPress): CheckList => {
  const toggled = list[index];
  if (!toggled) return list;

  const tree = indexList(list);
  const collapsed = !toggled.collapsed;
  // Undefined without a search. The comparison with false below then fails for every child, so
  // expanding hides nothing.
  const matching = searchFilter === '' ? undefined : findMatching(list);
  const hidden = new Map<Id, boolean>();
  const visit = (item: CheckTreeItem): void => {
    for (const child of tree.getChildren(item)) {
      hidden.set(child.id, collapsed || matching?.has(child.id) === false);
      // What is below a row that is itself collapsed keeps its flag, so expanding an outer row
      // doesn't open the inner ones.
      if (!child.collapsed) visit(child);
    }
  };
  visit(toggled);

  return list.map((item, place) => {
    if (place === index) return { ...item, collapsed };
    return hidden.has(item.id) ? { ...item, hidden: hidden.get(item.id) === true } : item;
  });
};

/** The rows that match, and those that lead to them. */
const findMatching = (list: CheckList): ReadonlySet<Id> => {
  const parents = new Map(list.map(({ id, parentId }) => [id, parentId]));
  const found = new Set<Id>();
  for (const { id, filteredToBeSeen } of list) {
    for (
      let above: Id | undefined = filteredToBeSeen ? id : undefined;
      above !== undefined && !found.has(above);
      above = parents.get(above)
    ) {
      // The climb stops at an id already found, since the climb that added it has also added
      // everything above it.
      found.add(above);
    }
  }
  return found;
};

/** Shows what has the text in its name, with all below it and the rows that lead to it. Everything, without a text. */
export const onItemSearch = (text: string, list: CheckList): CheckList => {
  const tree = indexList(list);
  // A text of blanks alone counts as no search. Otherwise the text is compared with its blanks, in
  // lower case on both sides.
  const isSearching = text.trim() !== '';
  const searched = text.toLowerCase();
  const shown = new Map<Id, Pick<CheckTreeItem, 'hidden' | 'collapsed' | 'filteredToBeSeen'>>();

  const visit = (item: CheckTreeItem, isBelowMatch: boolean): boolean => {
    const isMatch = isBelowMatch || item.name.toLowerCase().includes(searched);
    const children = tree.getChildren(item);
    // All children are visited before some looks at the results. Calling some directly would stop
    // at the first match and leave its later siblings without an entry in shown.
    const leadsToMatch = children.map((child) => visit(child, isMatch)).some(Boolean);
    const isShown = isMatch || leadsToMatch;
    shown.set(item.id, { hidden: !isShown, filteredToBeSeen: isMatch, ...(item.children && { collapsed: !isShown }) });
    return isShown;
  };
  // Without a search, each top row is treated as lying below a match, so the whole tree is shown
  // and expanded.
  for (const top of tree.tops) visit(top, !isSearching);

  const found = list.map((item) => ({ ...item, ...shown.get(item.id) }));
  return isSearching ? updateParents(found) : found;
};

/**
 * Only visible children count, so a parent's box tells about the rows a person can see.
 */
const updateParents = (list: CheckList): CheckList =>
  getUpdatedParentsCheckAndIndeterminateStatus({
    itemsList: list,
    originalList: list,
    optionalChildrenPredicates: [isItemVisible],
  });

/**
 * Only the rows without a parent stay visible. Items without children get no collapsed flag.
 */
export const onTreeCollapseAll = (list: CheckList): CheckList =>
  mapList(list, (item) => ({
    ...item,
    ...(item.children && { collapsed: true }),
    hidden: item.parentId !== undefined,
  }));

/** Turns the order around on every level. What stands for more rows stays last. */
export const onTreeOrderChange = (list: CheckList): CheckList => {
  const tree = indexList(list);
  // Each item is followed by its own reversed branch, so children stay below their parent: A, A1,
  // A2, B becomes B, A, A2, A1. The ids in children are reversed too, to agree with the rows.
  const reverse = (items: CheckList): CheckList =>
    items
      .toReversed()
      .flatMap((item) => [
        item.children ? { ...item, children: item.children.toReversed() } : item,
        ...reverse(tree.getChildren(item)),
      ]);
  const more = tree.tops.filter(({ loadMore }) => loadMore);

  return [...reverse(tree.tops.filter(({ loadMore }) => !loadMore)), ...more];
};

/** Hides the views, or brings them back unchecked. Hidden ones count for nothing. */
export const onTreeFilterViews = (showViews: boolean, list: CheckList): CheckList => {
  const views = new Set(list.flatMap(({ id, isView }) => (isView ? [id] : [])));
  // The list still holds every item, views included, so the full children can be rebuilt from the
  // parent ids after an earlier call has cut the views out of children.
  const idsByParent = Map.groupBy(list, ({ parentId }) => parentId);

  const filtered = list.map((item): CheckTreeItem => {
    if (item.isView)
      return { ...item, filtered: showViews, ...(!showViews && { checked: false, indeterminate: false }) };
    if (item.childrenType !== 'collection' || !item.children) return item;

    const children = (idsByParent.get(item.id) ?? []).map(({ id }) => id);
    return { ...item, children: showViews ? children.filter((id) => !views.has(id)) : children };
  });
  return updateParents(filtered);
};
