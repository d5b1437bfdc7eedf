import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks, treeLists } from '../../model/modelParts.ts';
import { isReferenceToPolyglot } from '../references/referenceKinds.ts';
import { getShownIds } from '../references/shownIds.ts';
import { getEntityIdsAffectedByDefinition } from '../references/usage.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';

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

/** The ids of these trees, and of the entities that show anything of a definition among them. */
export const findAffectedOwners = ({ target, model }: ModelOfTarget, trees: readonly ChangedTree[]): Set<Id> => {
  const getPath = ({ before, after, above }: ChangedTree): IdPath => [...above, (after ?? before)?.id ?? ''];
  const definitions = trees.filter(({ above }) => above.length > 0);
  return new Set([
    ...trees.flatMap((tree) => (tree.above.length === 0 ? getPath(tree) : [])),
    ...getEntityIdsAffectedByDefinition(target, model, ...definitions.map(getPath)),
    ...definitions.flatMap(({ before, after }) => findShowing(model, after ?? before)),
  ]);
};

/** The entities that show a derived model definition: where it differs from its polyglot definition, they do, too. */
const findShowing = (model: Model, definition: TreeItem | undefined): readonly Id[] =>
  isReferenceToPolyglot(definition)
    ? (model.collections ?? [])
        .filter((entity) => getShownIds(model, entity).has(definition?.ref ?? ''))
        .map(({ id }) => id)
    : [];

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
