import { memoize } from '../../../common/memoize.ts';

/**
 * Something to choose, or a heading over such things. An id that stands at several places is checked at all of them.
 */
export interface CheckNode {
  readonly id: string;
  readonly name: string;
  readonly kind?:
    | 'model'
    | 'bucket'
    | 'collection'
    | 'view'
    | 'relationship'
    | 'diagramView'
    | 'key'
    | 'folder'
    | 'file';
  readonly children?: readonly CheckNode[];
  /** The kind of item as which the children are counted. */
  readonly childrenType?: 'collection' | 'bucket' | 'view' | 'graphConnection' | 'collectionVersion';
  /** The node is chosen by itself although it has children, as an entity with nested ones is. */
  readonly isOwnChoice?: boolean;
  /** The children are fetched when the node is opened. Until then it is chosen as a whole. */
  readonly isPending?: boolean;
  /** The text on a button that fetches the children. A node without a name is nothing but that button. */
  readonly loadText?: string;
  readonly checked?: boolean;
  readonly disabled?: boolean;
  /** Stands at the right of its row. */
  readonly note?: string;
  readonly sortProperty?: number;
}

/** Only what the person has decided. What a heading's box shows follows from it, and so can't be out of date. */
export interface CheckTreeState {
  readonly nodes: readonly CheckNode[];
  readonly checked: ReadonlySet<string>;
  /** The collapsed rows, by their keys. */
  readonly collapsed: ReadonlySet<string>;
  readonly searchFilter: string;
  readonly showViews: boolean;
  readonly maxSelectItems?: number | undefined;
}

export interface CheckTreeOptions {
  readonly checkedAll?: boolean;
  readonly collapsedAll?: boolean;
  readonly alphabetical?: boolean;
  /** The highest `sortProperty` stands first. */
  readonly sortProperty?: boolean;
  readonly maxSelectItems?: number;
}

export const createCheckTree = (given: readonly CheckNode[], options: CheckTreeOptions = {}): CheckTreeState => {
  const { checkedAll, collapsedAll = false, alphabetical, sortProperty, maxSelectItems } = options;
  const nodes = sortProperty ? sortNodes(given, byProperty) : alphabetical ? sortNodes(given, byName) : given;
  const checked = new Set(listChoices(nodes).flatMap((node) => (checkedAll || node.checked ? [node.id] : [])));
  const state = { nodes, checked, collapsed: new Set<string>(), searchFilter: '', showViews: true, maxSelectItems };
  return onTreeCollapseAll(state, collapsedAll);
};

/** What was chosen stays so, as far as it is still there. If a node was chosen as a whole, so are its children. */
export const withOtherNodes = (state: CheckTreeState, nodes: readonly CheckNode[]): CheckTreeState => {
  const listChecked = (node: CheckNode): readonly CheckNode[] =>
    state.checked.has(node.id) && !node.isOwnChoice
      ? getChoices(node)
      : [...(state.checked.has(node.id) ? [node] : []), ...(node.children ?? []).flatMap(listChecked)];
  return { ...state, nodes, checked: new Set(nodes.flatMap(listChecked).map(({ id }) => id)) };
};

type Order = (left: CheckNode, right: CheckNode) => number;

const collator = new Intl.Collator(undefined, { numeric: true });
const byName: Order = (left, right) => collator.compare(left.name, right.name);
const byProperty: Order = (left, right) => (right.sortProperty ?? 0) - (left.sortProperty ?? 0);

const sortNodes = (nodes: readonly CheckNode[], order: Order): readonly CheckNode[] =>
  nodes.map((node) => (node.children ? { ...node, children: sortNodes(node.children, order) } : node)).toSorted(order);

/** The nodes among and below these whose boxes are set by a person, not worked out from others. */
const listChoices = (nodes: readonly CheckNode[]): readonly CheckNode[] => nodes.flatMap(getChoices);

const getChoices = memoize((node: CheckNode): readonly CheckNode[] => {
  if (node.disabled) return [];
  const below = listChoices(node.children ?? []);
  return node.isOwnChoice || !node.children ? [node, ...below] : below;
});

/** The ids of all that is checked, and of the headings above it. Hidden views are left out; a search hides nothing. */
export const getChosenEntities = ({ nodes, checked, showViews }: CheckTreeState): ReadonlySet<string> => {
  const chosen = new Set<string>();
  const visit = (node: CheckNode): boolean => {
    if (node.disabled || (node.kind === 'view' && !showViews)) return false;
    const hasChosen = (node.children ?? []).map(visit).includes(true);
    const isChosen = hasChosen || checked.has(node.id);
    if (isChosen) chosen.add(node.id);
    return isChosen;
  };
  nodes.forEach(visit);
  return chosen;
};

export interface CheckCount {
  readonly chosen: number;
  readonly all: number;
}

export const countChosen = ({ checked }: Pick<CheckTreeState, 'checked'>, nodes: readonly CheckNode[]): CheckCount => {
  const ids = [...new Set(listChoices(nodes).map(({ id }) => id))];
  return { chosen: ids.filter((id) => checked.has(id)).length, all: ids.length };
};

/** What the search and the switch for views leave: matches with all below them, and what leads to one. */
export const getShownNodes = ({ nodes, searchFilter, showViews }: CheckTreeState): readonly CheckNode[] => {
  const searched = searchFilter.trim() === '' ? '' : searchFilter.toLowerCase();
  const filter = (siblings: readonly CheckNode[], isBelowMatch: boolean): readonly CheckNode[] =>
    siblings.flatMap((node) => {
      if (!showViews && hasOnlyViews(node)) return [];
      const isMatch = isBelowMatch || node.name.toLowerCase().includes(searched);
      const children = node.children && filter(node.children, isMatch);
      if (!isMatch && !children?.length) return [];
      return [children ? { ...node, children } : node];
    });
  return searched === '' && showViews ? nodes : filter(nodes, false);
};

const hasOnlyViews = ({ kind, children = [] }: CheckNode): boolean =>
  kind === 'view' || (children.length > 0 && children.every(hasOnlyViews));

export interface CheckRow {
  /** Tells apart the places of one id. */
  readonly key: string;
  /** The node with the children that are shown. */
  readonly node: CheckNode;
  readonly lines: string;
  /** Undefined for a row with nothing to open. */
  readonly isExpanded: boolean | undefined;
  /** Itself, or something above it. */
  readonly isDisabled: boolean;
}

export const listRows = (nodes: readonly CheckNode[], collapsed: ReadonlySet<string>): readonly CheckRow[] => {
  const rows: CheckRow[] = [];
  const add = (siblings: readonly CheckNode[], parent?: CheckRow) =>
    siblings.forEach((node, index) => {
      const key = parent ? `${parent.key}/${node.id}` : node.id;
      const lines = parent ? parent.lines + (index < siblings.length - 1 ? '1' : '0') : '';
      const isDisabled = Boolean(node.disabled || parent?.isDisabled);
      const isExpanded = node.isPending ? false : node.children?.length ? !collapsed.has(key) : undefined;
      const row = { key, node, lines, isDisabled, isExpanded };
      rows.push(row);
      if (row.isExpanded) add(node.children ?? [], row);
    });
  add(nodes);
  return rows;
};

/** A click on the box over some shown nodes. One that is partly checked is cleared. */
export const onTreeCheckChange = (state: CheckTreeState, nodes: readonly CheckNode[]): CheckTreeState => {
  const ids = new Set(listChoices(nodes).map(({ id }) => id));
  const kept = [...state.checked].filter((id) => !ids.has(id));
  const checked = new Set(kept.length < state.checked.size ? kept : [...kept, ...ids]);
  const isTooMany = checked.size > state.checked.size && checked.size > (state.maxSelectItems ?? Infinity);
  return isTooMany ? state : { ...state, checked };
};

export const onItemToggled = (state: CheckTreeState, key: string): CheckTreeState => {
  const collapsed = new Set(state.collapsed);
  if (!collapsed.delete(key)) collapsed.add(key);
  return { ...state, collapsed };
};

export const onTreeCollapseAll = (state: CheckTreeState, isCollapsed: boolean): CheckTreeState => {
  const rows = isCollapsed ? listRows(state.nodes, new Set()) : [];
  return { ...state, collapsed: new Set(rows.flatMap(({ key, isExpanded }) => (isExpanded ? [key] : []))) };
};

/** Whatever is found is in sight. */
export const onItemSearch = (state: CheckTreeState, searchFilter: string): CheckTreeState => ({
  ...state,
  searchFilter,
  collapsed: new Set(),
});

export const onTreeOrderChange = (state: CheckTreeState): CheckTreeState => {
  const reverse = (nodes: readonly CheckNode[]): readonly CheckNode[] =>
    nodes.map((node) => (node.children ? { ...node, children: reverse(node.children) } : node)).toReversed();
  return { ...state, nodes: reverse(state.nodes) };
};

export const hasViews = (nodes: readonly CheckNode[]): boolean =>
  nodes.some(({ kind, children = [] }) => kind === 'view' || hasViews(children));

/** Hides the views, or brings them back unchecked. */
export const onTreeFilterViews = (state: CheckTreeState): CheckTreeState => {
  const views = new Set(listChoices(state.nodes).flatMap(({ id, kind }) => (kind === 'view' ? [id] : [])));
  return { ...state, showViews: !state.showViews, checked: new Set([...state.checked].filter((id) => !views.has(id))) };
};
