import type { ReferenceDiff, ReferenceDiffEntry, TreeItem } from '../../../model/field.ts';
import { indexById } from '../../../model/indexById.ts';
import { mergeOrder } from '../../../model/mergeThreeWay.ts';
import type { Model } from '../../../model/model.ts';
import { isAddedInReference } from '../../../model/referenceDiff.ts';
import { getDefinitionByReference, isReference } from '../../navigation.ts';
import { filterRedundantReferenceDiff } from '../../references/editDiff.ts';
import type { Place } from './places.ts';

/**
 * Where a derived model differs from one item of its source. References store these differences nested, like the items.
 */
export interface Difference extends Place {
  readonly values: ReferenceDiff;
  /**
   * Set where items were added in the derived model: all items that are shown, in their order, and those of the source.
   */
  readonly children?: Readonly<Record<'shown' | 'given', readonly ReferenceDiffEntry[]>>;
}

/** Lists the differences of an item and of all items below it, also through references. */
export const listDifferences = (
  model: Model,
  { item, path }: Place,
  difference: ReferenceDiff,
): readonly Difference[] => {
  const listBelow = (below: TreeItem | undefined, inside: unknown): readonly Difference[] =>
    below && inside ? listDifferences(model, { item: below, path: [...path, below.id] }, inside as ReferenceDiff) : [];
  const { properties: given = [] } = item;
  // Fields that were deleted with their parent stay deleted wherever they move.
  if (difference.referenceDiffDeleted) {
    const deleted = { referenceDiffDeleted: true };
    return [{ item, path, values: deleted }, ...given.flatMap((child) => listBelow(child, deleted))];
  }
  if (replacesContent(item, difference)) return [{ item, path, values: difference }];

  const { id: _id, properties: entries = [], definitions, referenceDiff, ...values } = difference;
  const below = entries.filter((entry) => !isAddedInReference(entry));

  return [
    { item, path, values, ...(below.length < entries.length && { children: { shown: entries, given } }) },
    ...below.flatMap((entry) => listBelow(indexById(given).get(entry.id), entry)),
    ...listBelow(item.definitions, definitions),
    ...listBelow(getDefinition(model, item), referenceDiff),
  ];
};

/**
 * Nests the differences as the reference to an item stores them. The first one wins where two concern the same value.
 */
export const nestDifferences = (
  model: Model,
  { item, path }: Place,
  differences: readonly Difference[],
): ReferenceDiff => {
  const own = differences.filter((each) => each.path.length === path.length);
  const values: ReferenceDiff = Object.assign({}, ...own.map((each) => each.values).toReversed());
  const isAlone = own.length === differences.length && !own.some((each) => each.children);
  if (isAlone || values.referenceDiffDeleted || replacesContent(item, values)) return values;

  const byChild = Map.groupBy(differences, (each) => each.path[path.length] ?? '');
  const nestBelow = (below: TreeItem): ReferenceDiffEntry => ({
    ...nestDifferences(model, { item: below, path: [...path, below.id] }, byChild.get(below.id) ?? []),
    id: below.id,
  });
  const definition = getDefinition(model, item);
  if (definition) {
    const inside = byChild.has(definition.id) && { referenceDiff: nestBelow(definition) };
    return filterRedundantReferenceDiff({ ...values, ...inside } as TreeItem);
  }

  const { definitions, properties: children = [] } = item;
  const shown = own.flatMap((each) => each.children?.shown ?? []);
  const given = own.flatMap((each) => each.children?.given ?? []);
  const added = indexById(shown.filter(isAddedInReference));
  const ids = added.size > 0 ? mergeOrder({ base: given, ours: shown, theirs: children }) : [...byChild.keys()];
  const properties = ids.flatMap((id) => {
    const child = indexById(children).get(id);
    return added.get(id) ?? (child ? nestBelow(child) : []);
  });

  return {
    ...values,
    ...(properties.length > 0 && { properties }),
    ...(definitions && byChild.has(definitions.id) && { definitions: nestBelow(definitions) }),
  };
};

const getDefinition = (model: Model, item: TreeItem): TreeItem | undefined =>
  isReference(item) ? getDefinitionByReference(item, model, 'stored') : undefined;

/**
 * Whether the item was replaced by a reference, or a reference by something else. Its content then has no counterpart
 * in the source.
 */
const replacesContent = (item: TreeItem, { type }: ReferenceDiff): boolean =>
  type !== undefined && (isReference(item) || type === 'reference');
