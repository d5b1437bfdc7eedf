/*
 * Rebuilds the list of users on each definition it visits from the references that the model
 * really has. The references are first grouped by the path they point to, and then the definitions
 * are walked and each takes the group filed under its own path. Both sides join the ids to one
 * text, so the paths have to be built alike.
 */
import type { Definition, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks } from '../../model/modelParts.ts';
import { omit, withChanges } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions, type Place } from '../../model/treeWalks.ts';
import { isReference } from '../navigation.ts';
import { findAllReferences, isListedUser } from './allReferences.ts';

type DefinitionBlock = (typeof definitionBlocks)[number];

/**
 * Lets every definition know the references that lead to it, and no others.
 * @param blocks those of the model that are meant; the definitions of its entities always are
 */
export const noteAllUsers = (model: Model, blocks: readonly DefinitionBlock[] = definitionBlocks): Model => {
  const { collections = [], views = [], graphConnections = [], definitions } = model;
  const objects = [...collections, ...views, ...graphConnections];
  const hasDefinitions = [...objects.map((item) => item.definitions), ...blocks.map((name) => model[name])].some(
    (block) => block?.properties?.length,
  );
  // Blocks without any items count as none, and the search for references is spared.
  if (!hasDefinitions) return model;

  const { buckets = [], relationships = [] } = model;
  const named: readonly TreeItem[] = [...objects, ...(buckets as readonly TreeItem[]), ...relationships];
  // Top-level items can be references themselves, with just their id as path. Those inside the
  // model's definitions are searched whichever blocks were asked for, since one definition can use
  // another.
  const found = [
    ...named.filter(isReference).map((reference) => ({ reference, path: [reference.id] })),
    ...objects.flatMap((item) => findAllReferences(item)),
    ...(definitions ? findAllReferences(definitions, [model.id]) : []),
  ];
  const toDefinitions = found.filter(({ reference }) => isListedUser(reference));
  const users = Map.groupBy(toDefinitions, ({ reference: { refIdPath = [] } }) => refIdPath.join());
  // A reference to m1, d1, f1 is found under "m1,d1,f1". A definition without a group gets an
  // empty list, which clears users that are gone.
  const repair = <Item extends TreeItem>(item: Item, { path }: Place): Item =>
    withUsers(item, users.get(path.join())?.map((user) => user.path) ?? []);

  // Only what stands among definitions can be referred to, and most entities have none of their own.
  const repairOwn = <Item extends TreeItem>(item: Item): Item =>
    item.definitions?.properties?.length ? mapPropertiesWithDefinitions(item, repair) : item;

  return withChanges(model, {
    ...(model.collections && { collections: mapList(collections, repairOwn) }),
    ...(model.graphConnections && { graphConnections: mapList(graphConnections, repairOwn) }),
    ...Object.fromEntries(
      blocks.map((name) => [
        name,
        model[name] && mapPropertiesWithDefinitions(model[name], repair, { path: [model.id] }),
      ]),
    ),
  });
};

const withUsers = <Item extends TreeItem>(item: Item, users: readonly IdPath[]): Item => {
  const { definitionRefs = [] } = item as TreeItem & Partial<Definition>;
  const known = new Set(definitionRefs.map(String));
  // Order doesn't matter: stored a, b and found b, a leave the item the same object, so unchanged
  // definitions aren't replaced.
  if (known.size === users.length && users.every((user) => known.has(String(user)))) return item;

  return users.length > 0 ? { ...item, definitionRefs: users } : omit(item, ['definitionRefs']);
};
