import type { Sliced } from '../../common/breathe.ts';
import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { alignSiblings, type Aligned } from './alignSiblings.ts';
import { getComparedProperties } from './comparedProperties.ts';
import type {
  ComparedRow,
  Comparison,
  ComparisonRequest,
  DifferenceType,
  HeadingKind,
  PropertyDifference,
} from './comparison.ts';

/** Compares two models of one target. The layout of their diagrams doesn't count. */
export function* compareModelObjects({ target, left, right, options = {} }: ComparisonRequest): Sliced<Comparison> {
  const comparing: Comparing = { target, conflicts: new Set(options.guidsToTreatAsGitConflicts), differences: [] };
  const root = yield* compareRoots(comparing, left.model, right.model);

  return { target, options, left, right, root, differences: listDifferences(root) };
}

interface Comparing {
  readonly target: TargetConfigs;
  readonly conflicts: ReadonlySet<string>;
  readonly differences: ComparedRow[];
}

function* compareRoots(comparing: Comparing, left: Model, right: Model): Sliced<ComparedRow> {
  const lists: readonly (readonly [HeadingKind, ItemCategory, string])[] = [
    ['diagramViews', 'diagramView', 'diagramViews'],
    ['collections', 'collection', 'collections'],
    ['views', 'view', 'views'],
    ['relationships', 'relationship', 'relationships'],
    ['decorativeSymbols', 'decorativeSymbol', 'decorativeSymbols'],
  ];
  const children: ComparedRow[] = [];
  for (const container of alignSiblings(left.buckets, right.buckets))
    children.push(compareItem(comparing, { ...container, category: 'bucket', above: [] }));
  for (const [heading, category, key] of lists) {
    const rows: ComparedRow[] = [];
    for (const aligned of alignSiblings(left[key] as readonly TreeItem[], right[key] as readonly TreeItem[])) {
      rows.push(compareItem(comparing, { ...aligned, category, above: [] }));
      yield;
    }
    if (rows.length > 0) children.push(createHeading(heading, [left.id, key], rows));
  }
  const own = compareItem(comparing, { category: 'model', above: [], item: right, left, right });
  return { ...own, children, below: gather(children) };
}

const createHeading = (heading: HeadingKind, path: IdPath, children: readonly ComparedRow[]): ComparedRow => ({
  key: path.join('/'),
  category: 'heading',
  heading,
  path,
  item: { id: path.join('/') },
  types: [],
  properties: [],
  isConflict: false,
  below: gather(children),
  children,
});

interface Pair extends Aligned<TreeItem> {
  readonly category: ItemCategory;
  readonly above: IdPath;
}

const compareItem = (comparing: Comparing, { category, above, item, left, right, isMoved }: Pair): ComparedRow => {
  const { id } = item;
  const path = [...above, id];
  const key = path.join('/');
  const row = { key, category, path, item, ...(left && { left }), ...(right && { right }), properties: [], below: [] };
  const isConflict = comparing.conflicts.has(id);
  if (isMoved === 'left') return { ...row, key: `${key} before`, types: ['moved'], isConflict, movedTo: key };
  if (!left || !right) return { ...row, types: [left ? 'deleted' : 'added'], isConflict };
  if (!isMoved && left === right) return { ...row, types: [], isConflict: false };

  const properties = compareProperties(comparing, category, left, right);
  const children =
    category === 'model' || isEqual(left.properties, right.properties)
      ? undefined
      : alignSiblings(left.properties, right.properties).map((aligned) =>
          compareItem(comparing, { ...aligned, category: 'field', above: path }),
        );
  const types: readonly DifferenceType[] = [
    ...(isMoved ? (['moved'] as const) : []),
    ...(properties.length > 0 ? (['modified'] as const) : []),
  ];
  return {
    ...row,
    types,
    properties,
    isConflict: isConflict && types.length > 0,
    ...(children && { children, below: gather(children) }),
  };
};

const compareProperties = (
  { target }: Comparing,
  category: ItemCategory,
  left: TreeItem,
  right: TreeItem,
): readonly PropertyDifference[] => {
  const compared = getComparedProperties(target, category);
  return [...new Set([...Object.keys(left), ...Object.keys(right)])]
    .filter((keyword) => compared.has(keyword) && !isEqual(left[keyword], right[keyword]))
    .map((keyword) => ({
      key: keyword,
      keyword,
      type: 'modified',
      oldValue: left[keyword],
      currentValue: right[keyword],
    }));
};

const gather = (rows: readonly ComparedRow[]): ComparedRow['below'] => [
  ...new Set(
    rows.flatMap(({ types, isConflict, below }) => [
      ...types,
      ...below,
      ...(isConflict ? ['conflicted' as const] : []),
    ]),
  ),
];

const listDifferences = (row: ComparedRow): readonly ComparedRow[] => [
  ...(row.types.length > 0 && row.movedTo === undefined ? [row] : []),
  ...(row.children ?? []).flatMap(listDifferences),
];
