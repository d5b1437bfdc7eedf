import { atOnce, mapSliced, type Sliced } from '../../common/breathe.ts';
import { memoizeFew } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import type { View } from '../../model/view.ts';
import { getContainerId } from '../checks/checkAllNames.ts';
import { checkChangedNamesInSlices } from '../checks/checkChangedNames.ts';
import { renewIds } from '../items/duplicate.ts';
import { getNamePropertyConfig } from '../items/newEntities.ts';
import type { BusinessKey } from '../names/coupledNames.ts';
import { replacePropertySourceIds } from '../pane/propertySources.ts';
import { createConstraintNamer } from '../names/constraintNames.ts';
import { createNamer } from '../names/freeNames.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { rewriteIds } from '../paths/rewritePaths.ts';
import { getOriginId, originKeys } from '../polyglot/links.ts';
import { withContainerKeys } from './containerKeyFields.ts';
import { updateDefinitionRefs } from './updateDefinitionRefs.ts';
import { copyDefinitionIntoEntity } from './polyglotItems.ts';
import { changeShownContent } from './shownContent.ts';
import { withContainer, withNested } from '../entities/membership.ts';
import { getParentIds } from '../entities/nesting.ts';
import type { NamingConvention } from '../names/conventions/namingOptions.ts';
import { findTyingSource } from '../views/tiedViews.ts';
import { createCarrier } from './carryDefinitions.ts';
import { copyRelationships } from './copyRelationships.ts';
import { addContainerLinks, fitEntity, fitKeys, fitReferences, fitView } from './fitCopies.ts';

export interface CopyRequest {
  readonly target: TargetConfigs;
  /** The model that the objects are in: this one as it was when they were copied, or another one of the same target. */
  readonly source: Model;
  readonly model: Model;
  /**
   * The ids of containers, entities, views, annotations and relationships. The objects in a container and nested entities
   * are copied, too.
   */
  readonly ids: readonly Id[];
  /** Where objects go whose own container isn't copied. */
  readonly bucketId?: Id | undefined;
  readonly convention?: NamingConvention;
}

export interface CopiedObjects {
  readonly model: Model;
  /** From the ids of the originals and of their fields to those of the copies. */
  readonly idMap: IdMap;
  /** The ids of the copied objects, without those of their fields. */
  readonly copies: ReadonlySet<Id>;
}

/** Puts copies of whole objects into a model, under other ids and names, with the relationships between them. */
export const copyObjects = (request: CopyRequest): CopiedObjects => atOnce(copyObjectsInSlices(request));

/** The same for thousands of objects, in a window that must not halt meanwhile. */
export function* copyObjectsInSlices(request: CopyRequest): Sliced<CopiedObjects> {
  const { target, model, bucketId, convention } = request;
  const { source, ...originals } = pickOriginals(request);
  const idMap: Record<Id, Id> = {};
  const { buckets, collections, views, decorativeSymbols } = yield* renewObjects(originals, request, idMap);

  const carrier = createCarrier({ target, source, model });
  const fit = { target, source, model, idMap, carrier };
  const placed = carrier.addTo({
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
  });
  const listCopies = (originalItems: readonly { readonly id: Id }[]): ReadonlySet<Id> =>
    new Set(originalItems.flatMap(({ id }) => idMap[id] ?? []));
  yield;
  const keyed = withContainerKeys(
    { target, model: nestCopies(placed, listCopies(originals.collections), idMap) },
    collections.map(({ id }) => id),
  );
  yield;
  const checked = yield* checkChangedNamesInSlices({ target, model: keyed }, model);
  yield;
  const joined = yield* copyRelationships(checked, { ...fit, lineIds: new Set(request.ids) }, convention);
  yield;
  const copies = listCopies([...Object.values(originals).flat(), ...(source.graphConnections ?? [])]);

  return { idMap, copies, model: registerReferences(joined, copies, model) };
}

type ModelObjects = Required<Pick<Model, 'buckets' | 'collections' | 'views' | 'decorativeSymbols'>>;

/**
 * The objects to copy, and the model that they are in. A derived object whose definition is missing here is copied as
 * an ordinary one.
 */
const pickOriginals = ({
  target,
  source: original,
  model,
  ids,
}: CopyRequest): ModelObjects & { readonly source: Model } => {
  const chosen = withNested(original, ids);
  const isCopied = (item: { readonly id: Id; readonly bucketId?: Id }): boolean =>
    chosen.has(item.id) || chosen.has(item.bucketId ?? '');
  const source = (original.collections ?? [])
    .filter((entity) => isCopied(entity) && isReference(entity) && !getDefinitionByReference(entity, model, 'shown'))
    .reduce((changed, { id }) => copyDefinitionIntoEntity(target, changed, id), original);

  const withoutLostOrigin = <Item extends TreeItem>(item: Item): Item =>
    getOriginId(item) && !getDefinitionByReference(item, model, 'shown') ? omit(item, originKeys) : item;
  return {
    source,
    buckets: (source.buckets ?? []).filter(({ id }) => chosen.has(id)).map(withoutLostOrigin),
    collections: (source.collections ?? []).filter(isCopied),
    views: (source.views ?? []).filter(isCopied).map(withoutLostOrigin),
    decorativeSymbols: (source.decorativeSymbols ?? []).filter(isCopied).map(withoutLostOrigin),
  };
};

/**
 * Copies the objects with new ids and names, in their new containers. They still refer to what the originals referred
 * to.
 * @param idMap gets the new ids
 */
function* renewObjects(
  originals: ModelObjects,
  { target, model, bucketId, convention }: CopyRequest,
  idMap: Record<Id, Id>,
): Sliced<ModelObjects> {
  const renewAll = <Item extends TreeItem>(
    items: readonly Item[],
    { siblings = [], place = (copy) => copy, key = 'name' }: Renewing<Item>,
  ): Sliced<readonly Item[]> => {
    // Names must differ within a container.
    const neighbours = Map.groupBy(siblings, getContainerId);
    const getNamer = memoizeFew((id: Id) => createNamer(key, neighbours.get(id), convention));
    return mapSliced(items, (item) => {
      const copy = place(renewIds(item, { idMap }).item);
      // Names that are chosen from a list may stand several times.
      const isChosen = key === 'collectionName' && getNamePropertyConfig(target, copy)?.fieldType === 'select';
      return isChosen ? copy : getNamer(getContainerId(copy))(copy);
    });
  };
  const place = <Item extends { readonly bucketId?: Id }>(item: Item): Item =>
    withContainer(item, idMap[item.bucketId ?? ''] ?? bucketId);
  const placeView = (view: View): View => {
    const source = idMap[view.viewOn ?? ''] ? undefined : findTyingSource({ target, model }, view);
    return source ? withContainer(view, source.bucketId) : place(view);
  };
  const replaceChosenRows =
    (category: ItemCategory) =>
    <Item extends TreeItem>(item: Item): Item =>
      replacePropertySourceIds({ target, item, category }, idMap);
  const nameConstraints = createConstraintNamer(model);

  // Containers first: the others are placed in them.
  const buckets = yield* renewAll(originals.buckets, { siblings: model.buckets });
  const collections = yield* renewAll(originals.collections, {
    siblings: model.collections,
    place,
    key: 'collectionName',
  });
  const views = yield* renewAll(originals.views, { siblings: model.views, place: placeView });
  return {
    buckets: buckets.map(replaceChosenRows('bucket')),
    collections: yield* mapSliced(collections, (entity) =>
      changeShownContent(model, replaceChosenRows('collection')(entity), nameConstraints),
    ),
    views: views.map(replaceChosenRows('view')),
    decorativeSymbols: yield* renewAll(originals.decorativeSymbols, { siblings: model.decorativeSymbols, place }),
  };
}

interface Renewing<Item> {
  readonly siblings: readonly Item[] | undefined;
  readonly place?: (copy: Item) => Item;
  readonly key?: BusinessKey;
}

/** Definitions know who refers to them: fields of the copies, and copies that are references as a whole. */
const registerReferences = (model: Model, copies: ReadonlySet<Id>, { definitions }: Model): Model =>
  atOnce(
    updateDefinitionRefs(model, [
      ...[model.buckets, model.collections, model.views, model.graphConnections]
        .flatMap((items: readonly TreeItem[] = []) => items.filter(({ id }) => copies.has(id)))
        .map((after) => ({ before: undefined, after, above: [] })),
      ...(model.definitions?.properties ?? [])
        .filter(({ id }) => !indexById(definitions?.properties).has(id))
        .map((after) => ({ before: undefined, after, above: [model.id, model.definitions?.id ?? ''] })),
    ]),
  );

const listMembers = <Bucket extends { readonly id: Id; readonly collectionIds?: readonly Id[] }>(
  bucket: Bucket,
  entities: readonly { readonly id: Id; readonly bucketId?: Id }[],
): Bucket => {
  const members = entities.filter((entity) => entity.bucketId === bucket.id).map(({ id }) => id);
  return members.length > 0 ? { ...bucket, collectionIds: [...(bucket.collectionIds ?? []), ...members] } : bucket;
};

/** Nests a copy in the copies of its parents, or in the parents themselves where they lie in the same container. */
const nestCopies = (model: Model, copies: ReadonlySet<Id>, idMap: IdMap): Model => {
  const { collections = [] } = model;
  const entities = indexById(collections);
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
