/*
 * Brings the lists of users in definitions up to date after an edit, looking only at the trees
 * that changed. A first pass walks each tree as it was and as it is now, and collects the
 * definitions concerned and the references found. From these, one change per definition is
 * prepared, and all of them are applied to the model together at the end. The work pauses after
 * each tree and once more before the changes are applied.
 */
import type { Sliced } from '../../common/breathe.ts';
import { memoize } from '../../common/memoize.ts';
import type { Definition, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions, withDifferences } from '../../model/treeWalks.ts';
import { getItemByPathWithoutResolvedReferenceDiff } from '../navigation.ts';
import { findAllReferences, isListedUser } from '../references/allReferences.ts';
import { changeItemsAt, type ChangeAt } from './changeItemAt.ts';
import type { ChangedTree } from './changedTrees.ts';

/** Updates the lists of references in all definitions that these trees refer to, or did before the edit. */
export function* updateDefinitionRefs(model: Model, trees: readonly ChangedTree[]): Sliced<Model> {
  // Both maps use the joined path as key, because two arrays with the same ids would count as
  // different keys.
  const definitions = new Map<string, IdPath>();
  const users = new Map<string, IdPath[]>();
  for (const { before, after, above } of trees) {
    // The tree before the edit only names definitions. Without it, a definition that just lost its
    // last reference would keep the outdated entry.
    visit(before, above, (item) => isListedUser(item) && definitions.set(item.refIdPath.join(), item.refIdPath));
    visit(after, above, (item, path) => {
      // A definition that has a list is checked even if nothing in these trees refers to it now.
      if (item.definitionRefs) definitions.set(path.join(), path);
      // References inside of polyglot definitions are listed when the model is updated from its source, not by edits.
      if (!isListedUser(item) || (above.length > 0 && above[1] === model.vodaravoDefinitions?.id)) return;
      const definition = item.refIdPath.join();
      const known = users.get(definition);
      if (known) return void known.push(path);
      definitions.set(definition, item.refIdPath);
      users.set(definition, [path]);
    });
    yield;
  }
  // A removed tree has no `after`, so its id comes from `before`. Its users then count as changed
  // and, as none are found, drop out.
  const roots = new Set(trees.map(({ above, before, after }) => [...above, (after ?? before)?.id].join()));

  const changes = [...definitions].map(([key, path]): ChangeAt => {
    // If only `orders` changed, a listed user `orders,home` stays only if the walk found it, while
    // `shops,place` stays unchecked.
    const present = new Map(users.get(key)?.map((user) => [user.join(), user]));
    // References in other trees haven't changed. They are only checked when the definition itself has changed.
    const isKept = (user: IdPath): boolean =>
      roots.has(getRoot(model, user))
        ? present.has(user.join())
        : !roots.has(getRoot(model, path)) || refersTo(model, user, path.at(-1));
    return { path, change: (item) => (item.id === path.at(-1) ? withUsers(item, isKept, present) : item) };
  });
  yield;
  return changeItemsAt(model, changes);
}

const visit = (tree: TreeItem | undefined, above: IdPath, see: (item: TreeItem, path: IdPath) => unknown): void => {
  const look = <Item extends TreeItem>(item: Item, { path }: { readonly path: IdPath }): Item => {
    see(item, path);
    return item;
  };
  if (tree) mapPropertiesWithDefinitions(tree, withDifferences(look), { path: above });
};

/**
 * `model,definitions,address,city` gives `model,definitions,address` for a model with the id
 * `model`, and `orders,buyer` gives `orders`. This has to match how the roots of the changed trees
 * are joined.
 */
const getRoot = (model: Model, path: IdPath): string => path.slice(0, path[0] === model.id ? 3 : 1).join();

const refersTo = (model: Model, user: IdPath, definitionId: Id | undefined): boolean => {
  const above = user[0] === model.id ? 2 : 0;
  const root = getItemByPathWithoutResolvedReferenceDiff(model, user.slice(0, above + 1));
  return root !== undefined && getReferredIds(root).get(user.slice(above).join()) === definitionId;
};

/** The ids of the definitions that a tree refers to, by the paths of the references, which begin at the tree's root. */
const getReferredIds = memoize(
  (root: TreeItem): ReadonlyMap<string, Id | undefined> =>
    new Map(
      [{ reference: root, path: [root.id] }, ...findAllReferences(root)].map(({ reference, path }) => [
        path.join(),
        reference.refIdPath?.at(-1),
      ]),
    ),
);

const withUsers = (
  item: TreeItem,
  isKept: (user: IdPath) => boolean,
  present: ReadonlyMap<string, IdPath>,
): TreeItem => {
  const { definitionRefs = [] }: Partial<Definition> = item;
  // A user listed twice collapses here, which makes the sizes below differ, so the list is written
  // anew.
  const kept = new Map(definitionRefs.filter(isKept).map((user) => [user.join(), user]));
  const all = [...new Map([...kept, ...present]).values()];
  // Returns the very same object if nobody left or joined.
  if (kept.size === definitionRefs.length && all.length === kept.size) return item;

  return all.length > 0 ? { ...item, definitionRefs: all } : omit(item, ['definitionRefs']);
};
