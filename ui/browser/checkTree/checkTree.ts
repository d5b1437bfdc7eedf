import { getText } from '../../../config/texts/getText.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Id } from '../../../model/ids.ts';

/** What a row of a tree of checkboxes shows, wherever it stands. */
export interface CheckNode {
  readonly id: Id;
  readonly name: string;
  readonly checkbox?: boolean;
  readonly checked?: boolean;
  /** Some of what is below is checked, and some is not. Then `checked` is true as well. */
  readonly indeterminate?: boolean;
  readonly collapsible?: boolean;
  readonly collapsed?: boolean;
  /** Below a collapsed row, or not what is searched. */
  readonly hidden?: boolean;
  /** Taken out while views are hidden: it counts for nothing. */
  readonly filtered?: boolean;
  /** Matches the search, or lies below a match. */
  readonly filteredToBeSeen?: boolean;
  readonly isView?: boolean;
  readonly disabled?: boolean;
  readonly disabledCheckbox?: boolean;
  /** Though disabled, it follows the rows around it. */
  readonly behaveAsParentOnDisable?: boolean;
  readonly childrenType?: ChildrenType;
  readonly labelElement?: string;
  readonly lastItem?: boolean;
  readonly type?: string;
  /** Stands for more rows that can be asked for; always the last one. */
  readonly loadMore?: boolean;
  readonly hasLoadMoreButton?: boolean;
  readonly [property: string]: unknown;
}

export type ChildrenType =
  | 'collection'
  | 'bucket'
  | 'view'
  | 'graphConnection'
  | 'collectionVersion'
  | 'diagramView'
  | 'other';

/** The tree as it is built: nodes by key, in the order in which they are shown. */
export type CheckTree = Readonly<Record<string, CheckTreeNode>>;

export interface CheckTreeNode extends CheckNode {
  readonly children?: CheckTree;
}

/** The tree as it is shown: each row is followed by those below it. Everything a person does works on this form. */
export type CheckList = readonly CheckTreeItem[];

/** A row that somebody pressed, and the text that the list is searched for. */
export interface RowPress {
  readonly index: number;
  readonly list: CheckList;
  readonly searchFilter?: string;
}

export interface CheckTreeItem extends CheckNode {
  readonly parentId?: Id | undefined;
  readonly level?: number;
  readonly children?: readonly Id[];
}

export const convertTreeToExpandedList = (tree: CheckTree, parentId?: Id, level = 0): CheckList =>
  Object.values(tree).flatMap(({ children, ...node }) => [
    { ...node, parentId, level, ...(children && { children: Object.values(children).map(({ id }) => id) }) },
    ...(children ? convertTreeToExpandedList(children, node.id, level + 1) : []),
  ]);

export const convertExpandedListToTree = (
  list: CheckList,
  decorate: (node: CheckNode, item: CheckTreeItem) => CheckNode = (node) => node,
): CheckTree => {
  const index = indexList(list);
  const convert = (items: CheckList): CheckTree =>
    Object.fromEntries(
      items.map((item) => {
        const { children, parentId: _parentId, level: _level, ...node } = item;
        const converted = decorate({ ...node, filteredToBeSeen: true }, item);
        return [item.id, children ? { ...converted, children: convert(index.getChildren(item)) } : converted];
      }),
    );

  return convert(index.tops);
};

export interface ListIndex {
  readonly tops: CheckList;
  readonly getChildren: (item: CheckTreeItem) => CheckList;
}

/** Made once for each operation: looked up in the list, the children of all rows would cost its square. */
export const indexList = (list: CheckList): ListIndex => {
  const ids = new Set(list.map(({ id }) => id));
  const byParent = Map.groupBy(list, ({ parentId }) =>
    parentId !== undefined && ids.has(parentId) ? parentId : undefined,
  );

  return {
    tops: byParent.get(undefined) ?? [],
    getChildren: ({ id, children = [] }) => {
      const listed = new Set(children);
      return (byParent.get(id) ?? []).filter((child) => listed.has(child.id));
    },
  };
};

export const isItemDisabled = ({ disabled, disabledCheckbox, behaveAsParentOnDisable }: CheckNode): boolean =>
  !behaveAsParentOnDisable && Boolean(disabled || disabledCheckbox);

export const isItemVisible = ({ hidden, filtered }: CheckNode): boolean => !hidden && !filtered;

const countWords = {
  collection: ['MODAL_WINDOW___CONTAIN_COLLECTION', 'MODAL_WINDOW___CONTAIN_COLLECTIONS'],
  bucket: ['MODAL_WINDOW___CONTAIN_BUCKET', 'MODAL_WINDOW___CONTAIN_BUCKETS'],
  view: ['MODAL_WINDOW___CONTAIN_VIEW', 'MODAL_WINDOW___CONTAIN_VIEWS'],
  graphConnection: ['TOOLTIPS___RELATIONSHIP', 'PROPERTIES_PANE___RELATIONSHIP'],
  collectionVersion: ['MODAL_WINDOW___CONTAIN_COLLECTION_VERSION', 'MODAL_WINDOW___CONTAIN_COLLECTION_VERSIONS'],
  diagramView: ['MODAL_WINDOW___ITEM', 'MODAL_WINDOW___ITEMS'],
  other: ['MODAL_WINDOW___ITEM', 'MODAL_WINDOW___ITEMS'],
} as const satisfies Readonly<Record<ChildrenType, readonly [string, string]>>;

/** What stands behind a row's name: " (3 collections)". */
export const getChildrenCountLabel = (
  target: TargetConfigs,
  { children, childrenType = 'other' }: Pick<CheckTreeItem, 'children' | 'childrenType'>,
): string => {
  const count = children?.length ?? 0;
  const [one, many] = countWords[childrenType];

  return count === 0 ? '' : ` (${count} ${getText(target, count === 1 ? one : many)})`;
};
