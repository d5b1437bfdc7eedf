import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id, type IdMap, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { getFieldPaths, type GraphConnection, type RelationshipRecord } from '../../model/relationship.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { renewIds } from '../items/duplicate.ts';
import { mapKeyRows } from '../keys/keyLinks.ts';
import { createNameChecker } from '../names/uniqueNames.ts';
import { getItemByPathWithoutResolvedReferenceDiff, isReference } from '../navigation.ts';
import { rewriteIds } from '../paths/rewritePaths.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { bringContent } from './bringContent.ts';
import { addReferencePathToDefinition } from './referenceUse.ts';
import { withRelationships } from '../relationships/fieldLinks.ts';

interface CopyRequest {
  readonly target: TargetConfigs;
  /** The model that the objects are in: this one as it was when they were copied, or another one of the same target. */
  readonly source: Model;
  readonly model: Model;
  /** Containers, entities, views and annotations. The members of a container come along. */
  readonly ids: readonly Id[];
  /** Where objects go whose own container isn't copied. */
  readonly bucketId?: Id | undefined;
}

export interface CopiedObjects {
  readonly model: Model;
  /** From the originals to the copies. */
  readonly idMap: IdMap;
}

/** Puts copies of whole objects into a model, under other ids and names, with the relationships between them. */
export const copyObjects = ({ target, source, model, ids, bucketId }: CopyRequest): CopiedObjects => {
  const chosen = new Set(ids);
  const isCopied = (item: { readonly id: Id; readonly bucketId?: Id }): boolean =>
    chosen.has(item.id) || chosen.has(item.bucketId ?? '');
  const objects = {
    buckets: (source.buckets ?? []).filter(({ id }) => chosen.has(id)),
    collections: (source.collections ?? []).filter(isCopied),
    views: (source.views ?? []).filter(isCopied),
    decorativeSymbols: (source.decorativeSymbols ?? []).filter(isCopied),
  };
  const idMap: Record<Id, Id> = {};
  const renew = <Item extends TreeItem>(item: Item): Item => renewIds(item, { idMap }).item;
  const renewAll = <Item extends TreeItem>(
    items: readonly Item[],
    siblings: readonly Item[] = [],
    key = 'name',
  ): readonly Item[] => {
    const getName = createNameChecker({ fieldKeyword: key, siblings });
    return items.map((item) => ({ ...renew(item), [key]: getName(String(item[key] ?? '')) }));
  };

  const place = <Item extends { readonly bucketId?: Id }>(item: Item): Item => {
    const container = idMap[item.bucketId ?? ''] ?? bucketId;
    return container ? { ...item, bucketId: container } : omit(item, ['bucketId']);
  };
  const buckets = renewAll(objects.buckets, model.buckets);
  const collections = renewAll(objects.collections, model.collections, 'collectionName').map(place);
  const views = renewAll(objects.views, model.views).map(place);
  const decorativeSymbols = renewAll(objects.decorativeSymbols, model.decorativeSymbols).map(place);

  const fit = { target, source, model, idMap };
  const placed: Model = {
    ...model,
    buckets: [
      ...(model.buckets ?? []).map((bucket) => (bucket.id === bucketId ? listMembers(bucket, collections) : bucket)),
      ...buckets.map((bucket) => fitKeys(listMembers({ ...bucket, collectionIds: [] }, collections), fit)),
    ],
    collections: [
      ...(model.collections ?? []),
      ...collections.map((entity) => fitNesting(fitReferences(entity, fit), idMap)),
    ],
    views: [...(model.views ?? []), ...views.map((view) => fitView(fitReferences(view, fit), fit))],
    decorativeSymbols: [...(model.decorativeSymbols ?? []), ...decorativeSymbols],
  };
  const registered = collections
    .flatMap((entity) => findAllReferences(indexById(placed.collections).get(entity.id) ?? entity, []))
    .reduce((changed, { path }) => addReferencePathToDefinition(changed, path), placed);

  return { idMap, model: copyRelationships(registered, source, idMap) };
};

const listMembers = <Bucket extends { readonly id: Id; readonly collectionIds?: readonly Id[] }>(
  bucket: Bucket,
  entities: readonly { readonly id: Id; readonly bucketId?: Id }[],
): Bucket => {
  const members = entities.filter((entity) => entity.bucketId === bucket.id).map(({ id }) => id);
  return members.length > 0 ? { ...bucket, collectionIds: [...(bucket.collectionIds ?? []), ...members] } : bucket;
};

/** The indexes of a container name fields of its entities, which came along. */
const fitKeys = (item: Container, { target, idMap }: Fitting): Container =>
  mapKeyRows({
    target,
    item,
    category: 'bucket',
    change: (row) => (row.path ? { ...row, path: rewriteIds(row.path, idMap) } : row),
  });

/** An entity that was nested in one that isn't copied stands on its own. */
const fitNesting = <Entity extends { readonly parentCollection?: Id; readonly childCollection?: readonly Id[] }>(
  entity: Entity,
  idMap: IdMap,
): Entity => {
  const { parentCollection = '', childCollection } = entity;
  const parent = idMap[parentCollection];

  return {
    ...omit(entity, ['parentCollection', 'parentCollections', 'childCollection']),
    ...(parent && { parentCollection: parent, parentCollections: [parent] }),
    ...(childCollection && { childCollection: childCollection.flatMap((id) => idMap[id] ?? []) }),
  };
};

interface Fitting extends Pick<CopyRequest, 'target' | 'source' | 'model'> {
  readonly idMap: IdMap;
}

/** References lead to definitions that came along, or that the model has. All others take the definition's content. */
const fitReferences = <Object extends TreeItem>(object: Object, { target, source, model, idMap }: Fitting): Object =>
  mapPropertiesWithDefinitions(object, <Item extends TreeItem>(item: Item): Item => {
    const own = omit(item, ['definitionRefs'] satisfies (keyof Definition)[]);
    if (!isReference(item) || !item.refIdPath) return own;

    const refIdPath: IdPath = rewriteIds(item.refIdPath, idMap);
    const isThere =
      refIdPath !== item.refIdPath || getItemByPathWithoutResolvedReferenceDiff(model, refIdPath) !== undefined;
    if (isThere) return { ...own, refIdPath, ref: refIdPath.at(-1) };

    const content = bringContent({ target, source, model }, own as TreeItem as Field);
    return renewIds(content as TreeItem as Item, { id: item.id }).item;
  });

/** A view shows copies of what it showed, or the originals where it has them beside it. */
const fitView = <View extends TreeItem>(view: View, { model, idMap }: Fitting): View => {
  const { viewOn } = view;
  if (typeof viewOn !== 'string' || !viewOn) return view;

  const shown = idMap[viewOn] ?? viewOn;
  const isThere = idMap[viewOn] !== undefined || indexById(model.collections).has(viewOn);
  return { ...view, viewOn: isThere ? shown : '' };
};

/**
 * A copied child refers to the copy of its parent, or to the parent itself where that isn't copied but there. What a
 * relationship carries comes along.
 */
const copyRelationships = (model: Model, source: Model, idMap: Record<Id, Id>): Model => {
  const { relationships = [], collections, graphConnections = [] } = model;
  const entities = indexById(collections);
  const getName = createNameChecker({ fieldKeyword: 'name', siblings: relationships });

  const copies: RelationshipRecord[] = [];
  const connections: GraphConnection[] = [];
  for (const original of source.relationships ?? []) {
    const childCollection = idMap[original.childCollection ?? ''];
    const parentCollection = idMap[original.parentCollection ?? ''] ?? original.parentCollection ?? '';
    if (!childCollection || !entities.has(parentCollection)) continue;

    const follow = (end: RelationshipRecord['childField']): readonly IdPath[] =>
      getFieldPaths(end).map((path) => rewriteIds(path, idMap));
    const id = getNewGuid();
    const name = getName(original.name);
    const connection = indexById(source.graphConnections).get(original.id);
    const bucketId = connection && entities.get(childCollection)?.bucketId;
    const place = bucketId ? { bucketId } : {};
    copies.push({
      // Its line finds a way of its own.
      ...omit(original, ['quorvelanStyles', 'bucketId']),
      ...place,
      id,
      name,
      parentCollection,
      childCollection,
      parentField: follow(original.parentField),
      childField: follow(original.childField),
    });
    if (connection) {
      connections.push({ ...renewIds(omit(connection, ['bucketId']), { id, idMap }).item, ...place, name });
    }
  }
  if (copies.length === 0) return model;

  const joined = withRelationships(model, [...relationships, ...copies]);
  return connections.length > 0 ? { ...joined, graphConnections: [...graphConnections, ...connections] } : joined;
};
