/*
 * Rebuilds lists that repeat what is said elsewhere in a model: the entity ids of a container
 * follow from the bucketId of the entities, and the definitionRefs of a definition from the
 * references whose refIdPath leads to it. Neither function needs the other to have run first. A
 * container or item whose list agrees already is handed back as the same object.
 */
import { isEqual } from '../../common/records.ts';
import type { TreeItem } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { treeLists } from '../../model/modelParts.ts';
import { omit } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions, type Place } from '../../model/treeWalks.ts';
import { isReference } from '../navigation.ts';
import { findAllReferences } from '../references/allReferences.ts';

// What a model says twice, made to agree again after many of its objects were replaced at once.

/** Each container lists the entities that name it. */
export const listMembers = (model: Model): Model => {
  const members = Map.groupBy(model.collections ?? [], ({ bucketId }) => bucketId);
  const buckets = mapList(model.buckets ?? [], (container) => {
    const ids = new Set(members.get(container.id)?.map(({ id }) => id));
    // Ids that are still right keep their order, stale ones go, and new ones are put at the end: a
    // list of b, x, a with the members a, b, c becomes b, a, c.
    const collectionIds = [...new Set([...(container.collectionIds ?? []).filter((id) => ids.has(id)), ...ids])];
    return isEqual(collectionIds, container.collectionIds) ? container : { ...container, collectionIds };
  });

  return { ...model, buckets };
};

/** Each definition lists the references that lead to it from outside of the polyglot definitions. */
export const noteAllUsers = (model: Model): Model => {
  const { collections = [], definitions, externalDefinitions, vodaravoDefinitions } = model;
  const objects = [...treeLists, 'buckets' as const].flatMap((name): readonly TreeItem[] => model[name] ?? []);
  const found = [
    ...objects.filter(isReference).map((reference) => ({ reference, path: [reference.id] })),
    ...objects.flatMap((object) => findAllReferences(object)),
    ...(definitions ? findAllReferences(definitions, [model.id]) : []),
  ].filter(({ reference }) => reference.refType !== 'collectionReference');
  // The last id of a path only narrows the search. The same id may end another path, so the whole
  // path is compared below.
  const users = Map.groupBy(found, ({ reference }) => reference.refIdPath?.at(-1));
  const note = <Item extends TreeItem>(item: Item, { path }: Place): Item => {
    const paths = users.get(item.id)?.filter(({ reference }) => isEqual(reference.refIdPath, path));
    // Without users the property is removed, or a list from before the replacement would stay.
    if (!paths?.length) return omit(item, ['definitionRefs']);
    const definitionRefs = paths.map((user) => user.path);
    return isEqual(definitionRefs, item['definitionRefs']) ? item : { ...item, definitionRefs };
  };
  // Paths into these blocks begin with the id of the model, while those into an entity's own
  // definitions don't, hence the different start.
  const noteIn = <Block extends TreeItem>(block: Block): Block =>
    mapPropertiesWithDefinitions(block, note, { path: [model.id] });

  return {
    ...model,
    collections: mapList(collections, (entity) =>
      entity.definitions?.properties?.length ? mapPropertiesWithDefinitions(entity, note) : entity,
    ),
    ...(definitions && { definitions: noteIn(definitions) }),
    ...(externalDefinitions && { externalDefinitions: noteIn(externalDefinitions) }),
    ...(vodaravoDefinitions && { vodaravoDefinitions: noteIn(vodaravoDefinitions) }),
  };
};
