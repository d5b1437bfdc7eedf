import type { Definition, TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { omit, withChanges } from '../../../model/objects.ts';
import { mapPropertiesWithDefinitions, type Place } from '../../../model/treeWalks.ts';
import { findAllReferences } from '../../../modelling/references/allReferences.ts';

/** Lets every definition of the model know the references that lead to it, and no others. */
export const repairReferences = (model: Model): Model => {
  const { collections = [], views = [], definitions } = model;
  const hasDefinitions = [...collections, model].some((item) => item.definitions?.properties?.length);
  if (!hasDefinitions) return model;

  const found = [
    ...[...collections, ...views].flatMap((item) => findAllReferences(item)),
    ...(definitions ? findAllReferences(definitions, [model.id]) : []),
  ];
  // Entities are referred to as well, but don't list who does.
  const toDefinitions = found.filter(({ reference }) => reference.refType !== 'collectionReference');
  const users = Map.groupBy(toDefinitions, ({ reference: { refIdPath = [] } }) => refIdPath.join());
  const repair = <Item extends TreeItem>(item: Item, { path }: Place): Item =>
    withUsers(item, users.get(path.join())?.map((user) => user.path) ?? []);

  return withChanges(model, {
    ...(model.collections && {
      // Only what stands among definitions can be referred to, and most entities have none of their own.
      collections: mapList(collections, (entity) =>
        entity.definitions?.properties?.length ? mapPropertiesWithDefinitions(entity, repair) : entity,
      ),
    }),
    ...(definitions && { definitions: mapPropertiesWithDefinitions(definitions, repair, { path: [model.id] }) }),
  });
};

const withUsers = <Item extends TreeItem>(item: Item, users: readonly IdPath[]): Item => {
  const { definitionRefs = [] } = item as TreeItem & Partial<Definition>;
  const known = new Set(definitionRefs.map(String));
  if (known.size === users.length && users.every((user) => known.has(String(user)))) return item;

  return users.length > 0 ? { ...item, definitionRefs: users } : omit(item, ['definitionRefs']);
};
