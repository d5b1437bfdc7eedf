import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks, treeLists } from '../../model/modelParts.ts';

/** An entity, a view, a graph connection or a definition of the model that an edit has added, changed or removed. */
export interface ChangedTree {
  readonly before: TreeItem | undefined;
  readonly after: TreeItem | undefined;
  /** The ids that lead to the tree. */
  readonly above: IdPath;
}

/** Finds what has changed by comparing object identities: an edit copies only what it changes. */
export const findChangedTrees = (before: Model, after: Model): readonly ChangedTree[] => [
  ...treeLists.flatMap((list) => compare(before[list], after[list], [])),
  ...definitionBlocks.flatMap((block) =>
    compare(before[block]?.properties, after[block]?.properties, [after.id, after[block]?.id ?? '']),
  ),
];

const compare = (
  before: readonly TreeItem[] = [],
  after: readonly TreeItem[] = [],
  above: IdPath,
): readonly ChangedTree[] => {
  if (before === after) return [];

  const old = findDiffering(before, after);
  const now = findDiffering(after, before);
  return [...new Set([...old.keys(), ...now.keys()])]
    .map((id) => ({ before: old.get(id), after: now.get(id), above }))
    .filter((tree) => tree.before !== tree.after);
};

const findDiffering = (items: readonly TreeItem[], others: readonly TreeItem[]): ReadonlyMap<Id, TreeItem> =>
  new Map(items.filter((item, index) => item !== others[index]).map((item) => [item.id, item]));
