import type { Sliced } from '../../common/breathe.ts';
import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { haveSameItems, mapList, without } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import type { View } from '../../model/view.ts';
import { listEntitiesAndViews, treeLists } from '../../model/modelParts.ts';
import { pick, withChanges } from '../../model/objects.ts';
import { relationshipEndKeys, shownThroughKeys } from '../../model/propertyRoles.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { followContainerKeys } from '../../modelling/edits/containerKeyFields.ts';
import { changeField } from '../../modelling/edits/fieldTree.ts';
import { repairLinksOfMany } from '../../modelling/edits/repairLinks.ts';
import { withoutObjects } from '../../modelling/edits/withoutObjects.ts';
import { findFieldById, getItemById } from '../../modelling/fieldIndex.ts';
import { getShownItem } from '../../modelling/edits/shownItems.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { setPrimaryMark } from '../../modelling/keys/fieldKeys.ts';
import { listMarkedKeyFields } from '../../modelling/keys/keyOrder.ts';
import { markKeyFieldsInModel } from '../../modelling/keys/markKeyFields.ts';
import { listMembers } from '../../modelling/polyglot/listMembers.ts';
import { mapIdPaths } from '../../modelling/polyglot/mapIdPaths.ts';
import { getCopyId, separateObjects } from '../../modelling/polyglot/separateObjects.ts';
import { isThere } from '../../modelling/navigation.ts';
import { relationshipsOf } from '../../modelling/relationships/relationshipsOf.ts';
import { getParentIds } from '../../modelling/entities/nesting.ts';
import { createPathCorrection, correctPaths } from './correctPaths.ts';
import { isAlike } from '../visual/isAlike.ts';
import { joinMovedKeys } from './joinMovedKeys.ts';
import { keepKeysWhole } from './keepKeysWhole.ts';
import { haveSameDefinitions } from './mergeItems.ts';
import { withoutRepeatedIndexes } from './separateIds.ts';
import { inlineLostDefinitions } from './inlineLostDefinitions.ts';
import { openReference } from '../visual/shownItems.ts';
import { takeKeysToColumns } from './takeKeysToColumns.ts';
import { withoutUnusedDefinitions } from './unusedDefinitions.ts';

interface Merged {
  readonly target: TargetConfigs;
  /** With all objects that either side has. */
  readonly model: Model;
  /** Objects of the model that weren't chosen. */
  readonly gone: ReadonlySet<Id>;
  /** Some items have another type, refer to another definition, or stand elsewhere on each side. */
  readonly hasOtherPlaces: boolean;
  readonly sides: readonly Model[];
  /** The version that both sides come from, where it is known. */
  readonly base?: Model | undefined;
}

/** Updates what items repeat of each other, and removes whatever leads to something that isn't in the merged model. */
export function* makeConsistent({ target, model, gone, hasOtherPlaces, sides, base }: Merged): Sliced<Model> {
  const nested = removeFormerChildren(model.buckets ? listMembers(model) : model);
  yield;
  const isGone = ([ownerId = '']: IdPath): boolean => gone.has(ownerId);
  const reduced =
    gone.size > 0 ? withoutObjects(target, clearEnds(restoreLostEnds(nested, sides, isGone), gone), gone) : nested;
  yield;
  const [, right = reduced] = sides;
  const correct = hasOtherPlaces ? correctPaths : (model: Model): Model => model;
  const corrected = correct(reduced);
  yield;
  const joined = restoreLostEnds(corrected, sides, (path) => !isThere(corrected, path));
  yield;
  const led = joined === corrected ? corrected : correct(joined);
  const separated = yield* separateObjects(
    hasOtherPlaces ? joinMovedKeys({ target, model: led }, sides, base) : led,
    listEntitiesAndViews(right),
    (item) => isOnAllSides(item, sides),
  );
  const inlined = inlineLostDefinitions({ target, model: separated, sources: [...sides].toReversed() });
  yield;
  const contained = yield* followContainerKeys({ target, model: inlined }, sides);
  const placed = hasOtherPlaces
    ? takeKeysToColumns({ target, model: contained }, base ? [...sides, base] : sides)
    : contained;
  const resolved = keepKeysWhole({ target, model: placed }, sides, base);
  yield;
  const owners = listEntitiesAndViews(resolved).filter(createChangeCheck(resolved, sides));
  const linked = yield* repairLinksOfMany(
    { target, model: resolved },
    owners.map(({ id }) => id),
  );
  const marked = yield* updateKeyMarks({ target, model: linked }, { assembled: model, sides });
  return withoutRepeatedIndexes(withoutUnusedDefinitions(marked, sides));
}

/**
 * An object that is the same in the merged model and on both sides needs no update, as long as all that it refers to is
 * the same.
 */
const createChangeCheck = (model: Model, sides: readonly Model[]): ((item: TreeItem) => boolean) => {
  if (!haveSameDefinitions(model, sides)) return () => true;

  return (item) => {
    const relationships = relationshipsOf(model, item.id);
    const hasSameRelationships = (side: Model) => haveSameItems(relationshipsOf(side, item.id), relationships);
    return !(isOnAllSides(item, sides) && sides.every(hasSameRelationships));
  };
};

/** Versions of a large model share what nobody has changed. */
const isOnAllSides = (item: TreeItem, sides: readonly Model[]): boolean =>
  sides.every((side) => treeLists.some((list) => indexById<TreeItem>(side[list]).get(item.id) === item));

/**
 * Fields bring the key marks of their side, which may not fit the merged keys. An entity that was taken whole from one
 * side has the right ones.
 */
function* updateKeyMarks(
  { target, model }: ModelOfTarget,
  { assembled, sides }: { readonly assembled: Model; readonly sides: readonly Model[] },
): Sliced<Model> {
  const findFormer = (list: 'buckets' | 'collections', id: Id) =>
    sides.flatMap((side) => {
      const item: TreeItem | undefined = indexById<TreeItem>(side[list]).get(id);
      return item ? { side, item } : [];
    });
  const isMixed = ({ id }: TreeItem): boolean => {
    const merged = indexById(assembled.collections).get(id);
    return findFormer('collections', id).every(
      ({ side, item }) =>
        merged && item !== merged && !isAlike(openReference(item, side).item, openReference(merged, assembled).item),
    );
  };
  const buckets = model.buckets?.map((item) => ({ category: 'bucket', list: 'buckets', item }) as const) ?? [];
  const entities = model.collections?.map((item) => ({ category: 'collection', list: 'collections', item }) as const);
  // The fields that a container names may be under other paths in the merged model.
  const correct = createPathCorrection(model);
  let marked = model;
  for (const { category, list, item } of [...buckets, ...(entities ?? [])]) {
    yield;
    if (category === 'collection' && !isMixed(item)) continue;

    const after = getShownItem(model, item);
    for (const former of findFormer(list, item.id)) {
      const shown = getShownItem(former.side, former.item);
      const before = category === 'bucket' ? mapIdPaths(shown, correct) : withIdsOfCopies(shown, after);
      marked = markKeyFieldsInModel(marked, { target, category, before, after });
    }
    if (category === 'collection') marked = restoreMarkedKey(marked, item.id, { assembled, sides });
  }
  return restoreOptional(marked, sides);
}

/** A field that the other side has put elsewhere may be here as a copy, with the marks of the key that it was in. */
const withIdsOfCopies = (former: TreeItem, merged: TreeItem): TreeItem => {
  const fields = indexById(merged.properties);
  const copied = (former.properties ?? []).filter(({ id }) => !fields.has(id) && fields.has(getCopyId(id)));
  return copied.length > 0
    ? replaceIdsByMap(Object.fromEntries(copied.map(({ id }) => [id, getCopyId(id)])), former)
    : former;
};

/** A key that wasn't taken leaves its fields as they are on the side that doesn't have it. */
const restoreOptional = (model: Model, sides: readonly Model[]): Model => {
  const restore = (entity: Entity): Entity => {
    const formers = sides.flatMap((side) => indexById(side.collections).get(entity.id) ?? []);
    if (formers.length === 0 || formers.includes(entity)) return entity;
    return mapFieldsBelow(entity, (field) => {
      if (field.primaryKey) return field;
      const before = formers.flatMap((former) => findFieldById(former, field.id) ?? []);
      const [plain] = before.some(({ primaryKey }) => primaryKey)
        ? without(before, ({ primaryKey }) => Boolean(primaryKey))
        : [];
      const { required = false } = plain ?? {};
      const unmarked = setPrimaryMark(field, false);
      return plain && Boolean(unmarked.required) !== required ? { ...unmarked, required } : unmarked;
    });
  };
  return withChanges(model, { ...(model.collections && { collections: mapList(model.collections, restore) }) });
};

/**
 * One side may mark its key on the fields, while the other has a constraint that wasn't taken. Then the marked fields
 * are the key, as before.
 */
const restoreMarkedKey = (
  model: Model,
  entityId: Id,
  { assembled, sides }: { readonly assembled: Model; readonly sides: readonly Model[] },
): Model => {
  const open = (each: Model) => {
    const entity = indexById(each.collections).get(entityId);
    return entity && openReference(entity, each);
  };
  const current = open(model);
  const fields = current?.item.properties ?? [];
  if (!current || fields.some(({ compositePrimaryKey }) => compositePrimaryKey)) return model;

  const chosen = indexById(open(assembled)?.item.properties);
  const formers = sides.flatMap((side) => open(side)?.item ?? []);
  const keyIds = new Set(formers.flatMap(listMarkedKeyFields).map(({ id }) => id));
  const lost = fields.filter(({ id, primaryKey }) => !primaryKey && keyIds.has(id) && chosen.get(id)?.primaryKey);
  const marks = findWholeKey(current.item, formers) ?? lost.flatMap(({ id }) => chosen.get(id) ?? []);
  const place = current.definition ? [entityId, current.definition.id] : [entityId];
  return marks.reduce(
    (changed, { id, primaryKey = false, required = false }) =>
      changeField(changed, [...place, id], (field) => ({ ...field, primaryKey, required })),
    model,
  );
};

/**
 * The fields as they are marked where the key is whole, if the other side's lacks a field that wasn't taken. Nothing
 * where the key is that of a side.
 */
const findWholeKey = (entity: TreeItem, formers: readonly TreeItem[]): readonly Field[] | undefined => {
  const fields = indexById(entity.properties);
  const listIds = (item: TreeItem): readonly Id[] =>
    listMarkedKeyFields(item)
      .map(({ id }) => id)
      .toSorted();
  const isWhole = (item: TreeItem): boolean => listIds(item).every((id) => fields.has(id));
  const isAsBefore = formers.some((former) => isEqual(listIds(former), listIds(entity)));
  if (isAsBefore || formers.every(isWhole)) return undefined;

  const whole = indexById(formers.find((former) => isWhole(former) && listIds(former).length > 0)?.properties);
  return (entity.properties ?? []).flatMap((field) => {
    const former = whole.get(field.id) ?? { ...field, primaryKey: false };
    return Boolean(former.primaryKey) === Boolean(field.primaryKey) ? [] : former;
  });
};

/** The children say what they are nested in; the lists of their parents are made to agree. */
const removeFormerChildren = (model: Model): Model => {
  const { collections } = model;
  const isNested = (id: Id, parentId: Id): boolean => {
    const child = indexById(collections).get(id);
    return child !== undefined && getParentIds(child).includes(parentId);
  };
  const withoutFormerChildren = (entity: Entity): Entity => {
    const childCollection = entity.childCollection?.filter((id) => isNested(id, entity.id));
    return childCollection?.length === entity.childCollection?.length ? entity : { ...entity, childCollection };
  };
  return withChanges(model, { ...(collections && { collections: mapList(collections, withoutFormerChildren) }) });
};

type PathTest = (path: IdPath) => boolean;

/** A relationship that ends at a field that wasn't taken gets the ends that it has on the other side. */
const restoreLostEnds = (model: Model, sides: readonly Model[], isLost: PathTest): Model => {
  const hasFields = ({ parentField, childField }: RelationshipRecord): boolean =>
    ![parentField, childField].flatMap(getFieldPaths).some(isLost);
  const restoreEnds = (relationship: RelationshipRecord): RelationshipRecord => {
    const { id, parentCollection, childCollection } = relationship;
    const others = sides.flatMap(({ relationships }) => indexById(relationships).get(id) ?? []);
    const hasOthers = others.some((other) => other !== relationship);
    if (!hasOthers || !parentCollection || !childCollection || hasFields(relationship)) return relationship;

    const other = others.find((each) => each.parentField?.length && each.childField?.length && hasFields(each));
    return other ? { ...relationship, ...pick(other, relationshipEndKeys) } : relationship;
  };
  const restoreView = (view: View): View => restoreShownFields(view, sides, isLost);
  return withChanges(model, {
    ...(model.relationships && { relationships: mapList(model.relationships, restoreEnds) }),
    ...(model.views && { views: mapList(model.views, restoreView) }),
  });
};

/** In the same way, a column of a view shows what the other side shows there. */
const restoreShownFields = (view: View, sides: readonly Model[], isLost: PathTest): View =>
  mapFieldsBelow(view, (field) => {
    if (!field.refIdPath || !isLost(field.refIdPath)) return field;

    const others = sides.flatMap((side) => getItemById(side, field.id) ?? []);
    const other = others.find(({ refIdPath }) => refIdPath && !isLost(refIdPath));
    return other ? { ...field, ...pick(other, shownThroughKeys) } : field;
  });

/** A relationship without its entity stays in the model: a person can give it another one. */
const clearEnds = (model: Model, gone: ReadonlySet<Id>): Model => {
  const clear = (relationship: RelationshipRecord): RelationshipRecord => {
    const { id, parentCollection = '', childCollection = '' } = relationship;
    if (gone.has(id)) return relationship;
    return withChanges(relationship, {
      ...(gone.has(parentCollection) && { parentCollection: '', parentField: [] }),
      ...(gone.has(childCollection) && { childCollection: '', childField: [] }),
    });
  };
  return withChanges(model, {
    ...(model.relationships && { relationships: mapList(model.relationships, clear) }),
  });
};
