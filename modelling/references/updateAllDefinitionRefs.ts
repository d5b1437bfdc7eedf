/*
 * Writes into each definition the paths of the references that lead to it. A first pass gathers
 * these users from the whole of the entities, views, graph connections and model definitions,
 * keyed by the path of the definition. Only then does a second pass walk the definitions and
 * compare their lists with what was found, since a user may come after its definition. The work is
 * a generator that pauses between items, and the plain function runs it in one go.
 */
import { atOnce, type Sliced } from '../../common/breathe.ts';
import type { Definition, Definitions, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks } from '../../model/modelParts.ts';
import { omit, withChanges } from '../../model/objects.ts';
import { mapBlockInSlices, mapPropertiesWithDefinitions, type Place } from '../../model/treeWalks.ts';
import { isSamePath } from '../itemPaths.ts';
import { findAllReferences, isListedUser, type FoundReference } from './allReferences.ts';

type DefinitionBlock = (typeof definitionBlocks)[number];

/**
 * Updates the lists of references in all definitions.
 * @param blocks the blocks of the model to update; the definitions of its entities are always updated
 */
export const updateAllDefinitionRefs = (model: Model, blocks: readonly DefinitionBlock[] = definitionBlocks): Model =>
  atOnce(updateAllDefinitionRefsInSlices(model, blocks));

/** Does the same in slices, for imports of thousands of definitions. */
export function* updateAllDefinitionRefsInSlices(
  model: Model,
  blocks: readonly DefinitionBlock[] = definitionBlocks,
): Sliced<Model> {
  const { collections = [], views = [], graphConnections = [], definitions } = model;
  const objects = [...collections, ...views, ...graphConnections];
  // Without any definition there is no list to update, which saves the search for references.
  const hasDefinitions = [...objects.map((item) => item.definitions), ...blocks.map((name) => model[name])].some(
    (block) => block?.properties?.length,
  );
  if (!hasDefinitions) return model;

  const { buckets = [], relationships = [] } = model;
  const named: readonly TreeItem[] = [...objects, ...buckets, ...relationships];
  // The key is the joined refIdPath, such as "m,D,address". The second pass looks users up by the
  // joined path of the item it has reached, so both must start at the same root: the model for its
  // blocks, the entity for its own definitions.
  const users = new Map<string, IdPath[]>();
  const addUser = ({ reference, path }: FoundReference): void => {
    if (!isListedUser(reference)) return;
    const definition = reference.refIdPath.join();
    const known = users.get(definition);
    if (known) known.push(path);
    else users.set(definition, [path]);
  };
  // An object can be a reference itself, and then its path is just its own id.
  for (const reference of named) addUser({ reference, path: [reference.id] });
  for (const item of objects) {
    findAllReferences(item).forEach(addUser);
    yield;
  }
  // References in model definitions are gathered even if blocks leaves that block out: blocks
  // limits which lists are written, not where users are looked for.
  const above = [model.id, definitions?.id ?? ''];
  for (const definition of definitions?.properties ?? []) {
    addUser({ reference: definition, path: [...above, definition.id] });
    findAllReferences(definition, above).forEach(addUser);
    yield;
  }
  const repair = <Item extends TreeItem>(item: Item, { path }: Place): Item =>
    withUsers(item, users.get(path.join()) ?? []);

  // Only definitions can be referred to, and most entities have none of their own.
  const repairOwn = <Item extends TreeItem>(item: Item): Item =>
    item.definitions?.properties?.length ? mapPropertiesWithDefinitions(item, repair) : item;

  // Blocks that the model lacks get no entry, so the result doesn't gain empty ones.
  const repaired: Partial<Record<DefinitionBlock, Definitions>> = {};
  for (const name of blocks)
    if (model[name]) repaired[name] = yield* mapBlockInSlices(model[name], repair, { path: [model.id] });

  return withChanges(model, {
    ...(model.collections && { collections: mapList(collections, repairOwn) }),
    ...(model.graphConnections && { graphConnections: mapList(graphConnections, repairOwn) }),
    ...repaired,
  });
}

const withUsers = <Item extends TreeItem>(item: Item, users: readonly IdPath[]): Item => {
  const { definitionRefs = [] } = item as TreeItem & Partial<Definition>;
  // Items without users and without a list end here too, as two empty lists are equal.
  const isAsBefore =
    definitionRefs.length === users.length &&
    users.every((user, index) => isSamePath(user, definitionRefs[index] ?? []));
  if (isAsBefore) return item;

  // The order of the users doesn't matter. A list that has the same paths in another order stays,
  // and so does the item object.
  const known = new Set(definitionRefs.map(String));
  if (known.size === users.length && users.every((user) => known.has(String(user)))) return item;

  // The last user takes the whole property with it, so no empty list is left behind.
  return users.length > 0 ? { ...item, definitionRefs: users } : omit(item, ['definitionRefs']);
};
