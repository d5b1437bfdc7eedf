import type { TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks } from '../../model/modelParts.ts';

/** An entity, a view, a graph connection or a definition of the model that an edit has added, changed or removed. */
export interface ChangedTree {
  readonly before: TreeItem | undefined;
  readonly after: TreeItem | undefined;
  /** The ids that lead to it. */
  readonly above: IdPath;
}

/** What stays as it is stays the same object, so nothing is compared in depth. */
export const findChangedTrees = (before: Model, after: Model): readonly ChangedTree[] => [
  ...treeLists.flatMap((list) => compare(before[list], after[list], [])),
  ...definitionBlocks.flatMap((block) =>
    compare(before[block]?.properties, after[block]?.properties, [after.id, after[block]?.id ?? '']),
  ),
];

const treeLists = ['collections', 'views', 'graphConnections'] as const;

const compare = (before: readonly TreeItem[] = [], after: readonly TreeItem[] = [], above: IdPath): readonly ChangedTree[] => {
  if (before === after) return [];

  const old = indexById(before.filter((item, index) => item !== after[index]));
  const now = indexById(after.filter((item, index) => item !== before[index]));
  return [...new Set([...old.keys(), ...now.keys()])]
    .map((id) => ({ before: old.get(id), after: now.get(id), above }))
    .filter((tree) => tree.before !== tree.after);
};
