import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id, type IdMap, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, isRecord, omit } from '../../model/objects.ts';
import { getFieldPaths, type GraphConnection, type RelationshipRecord } from '../../model/relationship.ts';
import { mapPropertiesWithDefinitions, withDifferences } from '../../model/treeWalks.ts';
import { checkChangedNames } from '../checks/checkChangedNames.ts';
import { renewIds } from '../items/duplicate.ts';
import { getNamePropertyConfig } from '../items/newEntities.ts';
import { type KeyRow, mapKeyRows } from '../keys/keyLinks.ts';
import type { BusinessKey } from '../names/coupledNames.ts';
import { followPropertySources } from '../pane/propertySources.ts';
import { createConstraintNamer } from '../names/constraintNames.ts';
import { createNamer } from '../names/freeNames.ts';
import { getDefinitionByReference, isReference, isThere } from '../navigation.ts';
import { rewriteIds } from '../paths/rewritePaths.ts';
import { throughPresentDefinition, toOwnDefinitions } from '../references/presentPath.ts';
import { bringContent } from './bringContent.ts';
import { withContainerKeys } from './containerKeyFields.ts';
import { noteUsers } from './noteUsers.ts';
import { replaceCollectionByAttributes } from './polyglotItems.ts';
import { withKeyIds } from './referenceUse.ts';
import { changeShownContent } from './shownContent.ts';
import { withRelationships } from '../relationships/fieldLinks.ts';
import type { Entity } from '../../model/entity.ts';
import { withNested } from '../entities/membership.ts';
import { getParentIds } from '../entities/nesting.ts';
import type { NamingConvention } from '../names/conventions/namingOptions.ts';

interface CopyRequest {
  readonly target: TargetConfigs;
  /** The model that the objects are in: this one as it was when they were copied, or another one of the same target. */
  readonly source: Model;
  readonly model: Model;
  /** Containers, entities, views and annotations. The members of a container come along, and what is nested. */
  readonly ids: readonly Id[];
  /** Where objects go whose own container isn't copied. */
  readonly bucketId?: Id | undefined;
  readonly convention?: NamingConvention;
}

export interface CopiedObjects {
  readonly model: Model;
  /** From the originals to the copies. */
  readonly idMap: IdMap;
}

/** Puts copies of whole objects into a model, under other ids and names, with the relationships between them. */
export const copyObjects = ({
  target,
  source: original,
  model,
  ids,
  bucketId,
  convention,
}: CopyRequest): CopiedObjects => {
  const chosen = withNested(original, ids);
  const isCopied = (item: { readonly id: Id; readonly bucketId?: Id }): boolean =>
    chosen.has(item.id) || chosen.has(item.bucketId ?? '');
  // A derived entity whose definition this model lacks comes with its content.
  const source = (original.collections ?? [])
    .filter((entity) => isCopied(entity) && isReference(entity) && !getDefinitionByReference(entity, model))
    .reduce((changed, { id }) => replaceCollectionByAttributes(target, changed, id), original);
  const objects = {
    buckets: (source.buckets ?? []).filter(({ id }) => chosen.has(id)),
    collections: (source.collections ?? []).filter(isCopied),
    views: (source.views ?? []).filter(isCopied),
    decorativeSymbols: (source.decorativeSymbols ?? []).filter(isCopied),
  };
  const idMap: Record<Id, Id> = {};
  const renewAll = <Item extends TreeItem>(
    items: readonly Item[],
    siblings?: readonly Item[],
    key: BusinessKey = 'name',
  ) => {
    const giveNames = createNamer(key, siblings, convention);
    return items.map((item) => {
      const copy = renewIds(item, { idMap }).item;
      // Names that are chosen from a list may stand several times.
      return key === 'collectionName' && getNamePropertyConfig(target, item)?.fieldType === 'select'
        ? copy
        : giveNames(copy);
    });
  };

  const place = <Item extends { readonly bucketId?: Id }>(item: Item): Item => {
    const container = idMap[item.bucketId ?? ''] ?? bucketId;
    return container ? { ...item, bucketId: container } : omit(item, ['bucketId']);
  };
  const follow =
    (category: ItemCategory) =>
    <Item extends TreeItem>(item: Item): Item =>
      followPropertySources({ target, item, category }, idMap);
  const buckets = renewAll(objects.buckets, model.buckets).map(follow('bucket'));
  const nameConstraints = createConstraintNamer(model);
  const collections = renewAll(objects.collections, model.collections, 'collectionName')
    .map(place)
    .map(follow('collection'))
    .map((entity) => changeShownContent(model, entity, nameConstraints));
  const views = renewAll(objects.views, model.views).map(place).map(follow('view'));
  const decorativeSymbols = renewAll(objects.decorativeSymbols, model.decorativeSymbols).map(place);

  const fit = { target, source, model, idMap };
  const placed: Model = {
    ...model,
    buckets: [
      ...(model.buckets ?? []).map((bucket) =>
        bucket.id === bucketId ? addContainerLinks(listMembers(bucket, collections), fit) : bucket,
      ),
      ...buckets.map((bucket) => fitKeys(listMembers({ ...bucket, collectionIds: [] }, collections), fit)),
    ],
    collections: [...(model.collections ?? []), ...collections.map((entity) => fitEntity(entity, fit))],
    views: [...(model.views ?? []), ...views.map((view) => fitView(fitReferences(view, fit), fit))],
    decorativeSymbols: [...(model.decorativeSymbols ?? []), ...decorativeSymbols],
  };
  const keyed = withContainerKeys(
    { target, model: nestCopies(placed, idMap) },
    collections.map(({ id }) => id),
  );
  const joined = copyRelationships(checkChangedNames({ target, model: keyed }, model), fit, convention);

  return { idMap, model: registerReferences(joined, new Set(Object.values(idMap))) };
};

/** Definitions know who refers to them: fields of the copies, and copies that are references as a whole. */
const registerReferences = (model: Model, copies: ReadonlySet<Id>): Model =>
  noteUsers(
    model,
    [model.buckets, model.collections, model.views, model.graphConnections]
      .flatMap((items: readonly TreeItem[] = []) => items.filter(({ id }) => copies.has(id)))
      .map((after) => ({ before: undefined, after, above: [] })),
  );

/** The copy of a field that its container lists in a property of its own is listed there by the new container, too. */
const addContainerLinks = (container: Container, { target, source, idMap }: Fitting): Container =>
  getConfigStructureByItemAndCategory({ target, item: {}, category: 'bucket' })
    .filter(({ fieldType }) => fieldType === 'bucketTagInput')
    .reduce((changed, { fieldKeyword = '' }) => {
      const tagsOf = (owner: Container): readonly KeyRow[] => [owner[fieldKeyword]].flat().filter(isRecord);
      const added = (source.buckets ?? [])
        .filter(({ id }) => !idMap[id])
        .flatMap(tagsOf)
        .flatMap(({ path, ...tag }) =>
          path && idMap[path[0] ?? ''] ? { ...tag, id: getNewGuid(), path: rewriteIds(path, idMap) } : [],
        );
      return added.length > 0 ? { ...changed, [fieldKeyword]: [...tagsOf(changed), ...added] } : changed;
    }, container);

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

/** A copy is nested in the copies of its parents, or in these themselves where they lie in the same container. */
const nestCopies = (model: Model, idMap: IdMap): Model => {
  const { collections = [] } = model;
  const entities = indexById(collections);
  const copies = new Set(Object.values(idMap));
  const findParents = (copy: Entity): readonly Id[] =>
    rewriteIds(getParentIds(copy), idMap).filter(
      (id) => entities.has(id) && (entities.get(id)?.bucketId ?? '') === (copy.bucketId ?? ''),
    );
  const adopted = Map.groupBy(
    collections
      .filter(({ id }) => copies.has(id))
      .flatMap((copy) => findParents(copy).map((parentId) => ({ parentId, id: copy.id }))),
    ({ parentId }) => parentId,
  );

  const nest = (entity: Entity): Entity => {
    const { id, parentCollection = '', childCollection } = entity;
    const children = adopted.get(id)?.map((child) => child.id) ?? [];
    if (!copies.has(id))
      return children.length > 0 ? { ...entity, childCollection: [...(childCollection ?? []), ...children] } : entity;

    const parents = findParents(entity);
    const main = parents.find((parent) => parent === (idMap[parentCollection] ?? parentCollection)) ?? parents[0];
    return {
      ...omit(entity, ['parentCollection', 'parentCollections']),
      ...(main && { parentCollection: main }),
      ...(main && entity.parentCollections && { parentCollections: parents }),
      ...(childCollection && {
        childCollection: rewriteIds(childCollection, idMap).filter((child) => children.includes(child)),
      }),
    };
  };
  return { ...model, collections: mapList(collections, nest) };
};

interface Fitting extends Pick<CopyRequest, 'target' | 'source' | 'model'> {
  readonly idMap: Record<Id, Id>;
}

/** Keys may name fields of a definition, and those of its content have ids of their own. */
const fitEntity = (entity: Entity, fit: Fitting): Entity => {
  const contentIds: Record<Id, Id> = {};
  const fitted = fitReferences(entity, fit, contentIds);
  return isBlank(contentIds) ? fitted : withKeyIds(fit, fitted, contentIds);
};

/**
 * References lead to definitions that came along, or that the model has. All others take the definition's content.
 * @param contentIds learns the new ids of what is in that content
 */
const fitReferences = <Object extends TreeItem>(
  object: Object,
  { target, source, model, idMap }: Fitting,
  contentIds: Record<Id, Id> = {},
): Object =>
  mapPropertiesWithDefinitions(
    toOwnDefinitions(model, object),
    withDifferences(<Item extends TreeItem>(item: Item): Item => {
      const own = omit(item, ['definitionRefs'] satisfies (keyof Definition)[]);
      if (!isReference(item) || !item.refIdPath) return own;

      const refIdPath: IdPath = rewriteIds(item.refIdPath, idMap);
      if (refIdPath !== item.refIdPath || isThere(model, refIdPath))
        return { ...own, refIdPath, ref: refIdPath.at(-1) };

      const content = toOwnDefinitions(model, bringContent({ target, source, model }, own as TreeItem as Field));
      const renewed = renewIds(content as TreeItem as Item, { id: item.id });
      Object.assign(contentIds, { ...renewed.idMap, ...contentIds });
      return renewed.item;
    }),
  );

/** A view shows copies of what it showed, or the originals where it has them beside it. */
const fitView = <View extends TreeItem>(view: View, { model, idMap }: Fitting): View => {
  const follow = (id: Id): Id => idMap[id] ?? (indexById(model.collections).has(id) ? id : '');
  const joined = mapFieldsBelow(view, (field) => {
    const { joinedCollectionRefIdPath: tables } = field;
    return Array.isArray(tables) ? { ...field, joinedCollectionRefIdPath: tables.map(follow).filter(Boolean) } : field;
  });
  const { viewOn } = view;

  return typeof viewOn === 'string' ? { ...joined, viewOn: follow(viewOn) } : joined;
};

/**
 * A copied child refers to the copy of its parent, or to the parent itself where that isn't copied but there. What a
 * relationship carries comes along.
 */
const copyRelationships = (model: Model, fit: Fitting, convention?: NamingConvention): Model => {
  const { source, idMap } = fit;
  const { relationships = [], collections, graphConnections = [] } = model;
  const entities = indexById(collections);
  const giveNames = createNamer('name', relationships, convention);

  const copies: RelationshipRecord[] = [];
  const connections: GraphConnection[] = [];
  for (const original of source.relationships ?? []) {
    const childCollection = idMap[original.childCollection ?? ''];
    const parentCollection = idMap[original.parentCollection ?? ''] ?? original.parentCollection ?? '';
    if (!childCollection || !entities.has(parentCollection)) continue;

    const follow = (end: RelationshipRecord['childField']): readonly IdPath[] =>
      getFieldPaths(end).map((path) => throughPresentDefinition(model, rewriteIds(path, idMap)));
    // The parent field may have gone since the child was copied.
    if (!follow(original.parentField).every((path) => isThere(model, path))) continue;

    const id = getNewGuid();
    const { name, code } = giveNames(original);
    const connection = indexById(source.graphConnections).get(original.id);
    const bucketId = connection && entities.get(childCollection)?.bucketId;
    const place = bucketId ? { bucketId } : {};
    copies.push({
      // Its line finds a way of its own.
      ...omit(original, ['quorvelanStyles', 'bucketId']),
      ...place,
      id,
      name,
      ...(code && { code }),
      parentCollection,
      childCollection,
      parentField: follow(original.parentField),
      childField: follow(original.childField),
    });
    if (connection) {
      const copy = renewIds(omit(connection, ['bucketId']), { id, idMap }).item;
      connections.push({ ...fitReferences(copy, fit), ...place, name });
    }
  }
  if (copies.length === 0) return model;

  const joined = withRelationships(model, [...relationships, ...copies]);
  return connections.length > 0 ? { ...joined, graphConnections: [...graphConnections, ...connections] } : joined;
};
