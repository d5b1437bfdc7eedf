import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { isReference } from '../../modelling/navigation.ts';
import { alignSiblings, type Aligned } from './alignSiblings.ts';
import { hasPrimaryKey } from './columnKeys.ts';
import { compareProperties } from './compareProperties.ts';
import type { ComparedRow, DifferenceType, PropertyDifference } from './comparison.ts';
import {
  createHeading,
  createRow,
  gatherMarks,
  getFieldCategory,
  listRowsOfContent,
  listRowsOfFields,
} from './rows.ts';
import { isOpened, openReference, type ShownItem } from './shownItems.ts';
import { canShareChildren, findTypeDifference } from './typeChanges.ts';

export interface Comparing {
  readonly target: TargetConfigs;
  readonly left: Model;
  readonly right: Model;
  readonly ignoreExtraProperties?: boolean;
  readonly marksExtraProperties?: boolean;
  readonly conflicts: ReadonlySet<Id>;
}

interface Place {
  readonly category: ItemCategory;
  /** The path of what holds it. */
  readonly above: IdPath;
  /** On both sides, it stands in what another model defines. */
  readonly isInDefinition?: boolean;
  /** Of a field: the entity that it is in has a primary key on the right. */
  readonly hasKeyOnRight?: boolean;
}

/** The row of one item, with those below it where anything differs there. */
export const compareItem = (
  comparing: Comparing,
  { item, left, right, isMoved }: Aligned<TreeItem>,
  { category, above, isInDefinition = false, hasKeyOnRight }: Place,
): ComparedRow => {
  const path = [...above, item.id];
  // A definition may have a reference to itself in it, with differences: opened there again, it would have no end.
  const isInItself = [left, right].some((each) => isReference(each) && above.includes(each?.ref ?? ''));
  const isOpen = !isInItself && (isOpened(left, isInDefinition) || isOpened(right, isInDefinition));
  const show = (side: 'left' | 'right', stored: TreeItem | undefined): ShownItem | undefined =>
    stored && (isOpen ? openReference(stored, comparing[side]) : { item: stored });
  const old = show('left', left);
  const current = show('right', right);
  const { item: shown = item, definition = old?.definition } = current ?? old ?? {};
  const contentPath = definition ? [...path, definition.id] : path;

  const row: ComparedRow = {
    ...createRow({ category, path, item: shown, left: old?.item, right: current?.item }),
    ...(definition && { stored: { contentPath, ...(left && { left }), ...(right && { right }) } }),
  };
  const isConflict = comparing.conflicts.has(item.id);
  if (isMoved === 'left') return { ...row, key: `${row.key} before`, types: ['moved'], isConflict, movedTo: row.key };
  if (!left || !right || !old || !current) return { ...row, types: [left ? 'deleted' : 'added'], isConflict };
  if (left === right && !isMoved && !isOpen) return row;

  const isField = category === 'field' || category === 'patternField';
  const ofContent = compareProperties({
    ...comparing,
    category: isField ? 'field' : category,
    left: old.item,
    right: current.item,
    hasKeyOnRight,
  });
  // A reference is one by its type, as it is stored or as it is shown.
  const isByType = isReference(left) !== isReference(right) || isReference(old.item) !== isReference(current.item);
  const leader = isByType ? findTypeDifference(ofContent) : undefined;
  const losesContent = !isField && isReference(current.item) && Boolean(old.item.properties?.length);
  const ofReference = compareReferences(left, right, { leader, startsAs: losesContent ? 'left' : 'right' });
  const properties = [...ofContent, ...ofReference];
  const types: readonly DifferenceType[] = [
    ...(isMoved ? (['moved'] as const) : []),
    ...(properties.length > 0 ? (['modified'] as const) : []),
  ];
  const content = {
    left: old.item,
    right: current.item,
    above: contentPath,
    isInDefinition: isInDefinition || (old.definition !== undefined && current.definition !== undefined),
  };
  const marked = { ...row, ...(types.length > 0 && { types, properties, isConflict }) };
  // The definitions of a model have rows of their own.
  if (category === 'model') return marked;
  const haveSameContent = isField
    ? canShareChildren(comparing.target, old.item, current.item)
    : isReference(old.item) === isReference(current.item);
  if (!haveSameContent) return { ...marked, children: listBothChildren(marked, contentPath) };

  const children = compareContent(comparing, content);
  return children ? { ...marked, children, below: gatherMarks(children) } : marked;
};

/** First those that the item has with its old type, or of its own, then those that it has now. */
const listBothChildren = (item: ComparedRow, path: IdPath): readonly ComparedRow[] => {
  const mark =
    (time: string) =>
    (row: ComparedRow): ComparedRow => ({
      ...row,
      key: `${row.key} ${time}`,
      ...(row.heading ? { children: row.children?.map(mark(time)) ?? [] } : { goesWith: item }),
    });
  const key = path.join('/');
  return [
    ...listRowsOfContent({ left: item.left, right: undefined, path, key }).map(mark('before')),
    ...listRowsOfContent({ left: undefined, right: item.right, path, key }).map(mark('after')),
  ];
};

interface Content extends Omit<Place, 'category'> {
  readonly left: TreeItem;
  readonly right: TreeItem;
}

/** The fields of an item and its internal definitions. Nothing when both sides are alike in them. */
const compareContent = (comparing: Comparing, content: Content): readonly ComparedRow[] | undefined => {
  const { left, right, above } = content;
  const fields = compareFields(comparing, content);
  const { id } = right.definitions ?? left.definitions ?? {};
  const inDefinitions = {
    ...content,
    left: left.definitions ?? noContent,
    right: right.definitions ?? noContent,
    above: [...above, id ?? ''],
  };
  const definitions = id ? compareFields(comparing, inDefinitions) : undefined;
  if (!fields && !definitions) return undefined;

  const path = inDefinitions.above;
  const rows = definitions ?? listRowsOfFields({ ...inDefinitions, path });
  return [
    ...(fields ?? listRowsOfFields({ left, right, path: above })),
    ...(rows.length > 0 ? [createHeading({ heading: 'internalDefinitions', path, children: rows })] : []),
  ];
};

const noContent: TreeItem = { id: '' };

export const compareFields = (
  comparing: Comparing,
  { left, right, ...place }: Content,
): readonly ComparedRow[] | undefined => {
  if (left.properties === right.properties) return undefined;

  const hasKeyOnRight = hasPrimaryKey(right);
  const rows = alignSiblings(left.properties, right.properties).map((aligned) =>
    compareItem(comparing, aligned, { ...place, category: getFieldCategory(aligned.item), hasKeyOnRight }),
  );
  return rows.some(({ types, below }) => types.length + below.length > 0) ? rows : undefined;
};

/** The block that an entity's own definitions lie in tells nothing of them. */
const describeTarget = ({ refType, refIdPath = [] }: TreeItem): string =>
  String(refType === 'internal' ? refIdPath.toSpliced(1, 1) : refIdPath);

/** Where a reference leads is one difference, whatever its definition is called on each side. */
const compareReferences = (
  left: TreeItem,
  right: TreeItem,
  { leader, startsAs }: { readonly leader: PropertyDifference | undefined; readonly startsAs: 'left' | 'right' },
): readonly PropertyDifference[] => {
  const oldValue = left.refIdPath;
  const currentValue = right.refIdPath;
  if (oldValue === currentValue || describeTarget(left) === describeTarget(right)) return [];

  return [
    {
      key: 'refPath',
      keyword: 'refPath',
      type: 'modified',
      startsAs,
      oldValue,
      currentValue,
      ...(leader && { decidedBy: leader.key }),
    },
  ];
};
