import { atOnce, type Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { changeByIds, mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { indexFields } from '../fieldIndex.ts';
import { removeFromCompositeKeys } from '../keys/compositeKeys.ts';
import { findWayToKey } from '../keys/keyFieldNames.ts';
import { getKeyLinksOf, mapAllKeyRows, mapKeyRows, type KeyRow } from '../keys/keyLinks.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';
import { relationshipsOf } from '../relationships/relationshipsOf.ts';
import { withRelationships } from '../relationships/fieldLinks.ts';
import { changeShownItem } from './shownItems.ts';

/** Removes fields, and everything below them, from the keys and indexes of their entities and containers. */
export const removeFromKeys = (target: TargetConfigs, model: Model, fields: readonly FieldAtPath[]): Model => {
  const isGone = createPathTest(fields.map(({ path }) => path));
  const removeRowsOf = (ids: ReadonlySet<Id>) => (row: KeyRow) =>
    (row.path ? isGone(row.path) : ids.has(row.keyId ?? '')) ? undefined : row;
  const byOwner = Map.groupBy(fields, ({ path: [ownerId = ''] }) => ownerId);
  const removeFromEntity = (entity: Entity): Entity => {
    const lost = byOwner.get(entity.id) ?? [];
    const lostIds = listIds(lost);
    const shownFields = resolveEntityReferenceDiff({ model, reference: entity })?.properties;
    // Several uses of one definition show the same ids. A key means one of these uses, and is removed with that one
    // only.
    const isLost = (keyId: Id): boolean => {
      const way = findWayToKey({ fields: shownFields, keyId, model }).map(({ item }) => item.id);
      if (way.length === 0) return lostIds.has(keyId);
      return lost.some(({ field, path }) => {
        const depth = way.indexOf(field.id);
        return depth >= 0 && way.slice(0, depth).every((id) => path.includes(id));
      });
    };

    return changeShownItem(model, entity, (shown) => {
      const keyIds = [...getKeyLinksOf(target, shown).keys()];
      const kept = new Set(keyIds.filter((id) => !isLost(id)));
      const ids = new Set([...lostIds, ...keyIds].filter((id) => !kept.has(id)));
      const change = removeRowsOf(ids);
      // A field that has moved is no longer in its entity.
      const former = { ...shown, properties: [...(shown.properties ?? []), ...lost.map(({ field }) => field)] };
      const item = removeFromCompositeKeys(target, shown as Entity, ids, former);
      return mapAllKeyRows({ target, item, category: 'collection', former, change });
    }) as Entity;
  };
  const change = removeRowsOf(listIds(fields));
  const { collections, buckets } = model;

  return {
    ...model,
    ...(collections && { collections: changeByIds(collections, new Set(byOwner.keys()), removeFromEntity) }),
    ...(buckets && { buckets: mapList(buckets, (item) => mapKeyRows({ target, item, category: 'bucket', change })) }),
  };
};

const listIds = (fields: readonly FieldAtPath[] = []): ReadonlySet<Id> =>
  new Set(fields.flatMap(({ field }) => [field.id, ...indexFields(field).keys()]));

/** Tests whether a path leads to one of these fields, or to something in it. */
export const createPathTest = (fields: readonly IdPath[]): ((path: IdPath) => boolean) => {
  const keys = new Set(fields.map((path) => path.join()));
  return (path) => path.some((_, index) => keys.has(path.slice(0, index + 1).join()));
};

export interface FieldAtPath {
  readonly field: Field;
  readonly path: IdPath;
}

/**
 * Removes fields, and everything below them, from relationships, each with the field that it is paired with. A
 * relationship without pairs is removed.
 */
export const removeFromRelationships = (model: Model, paths: readonly IdPath[]): Model => {
  const ownerIds = new Set(paths.map(([ownerId = '']) => ownerId));
  const relationships = atOnce(withoutLostEnds(model, ownerIds, createPathTest(paths)));
  return relationships ? withRelationships(model, relationships) : model;
};

/** The relationships of the model without the fields of these entities that are gone, in the same way. */
export function* withoutLostEnds(
  model: Model,
  ownerIds: Iterable<Id>,
  isGone: (end: IdPath) => boolean,
): Sliced<readonly RelationshipRecord[] | undefined> {
  const joined = new Set([...ownerIds].flatMap((id) => relationshipsOf(model, id)));
  const affected = new Set<RelationshipRecord>();
  for (const each of joined) {
    if (getEnds(each).some(isGone)) affected.add(each);
    yield;
  }
  return affected.size > 0
    ? model.relationships?.flatMap((each) => (affected.has(each) ? (withoutPairs(each, isGone) ?? []) : each))
    : model.relationships;
}

const getEnds = ({ parentField, childField }: RelationshipRecord): readonly IdPath[] => [
  ...getFieldPaths(parentField),
  ...getFieldPaths(childField),
];

const withoutPairs = (
  relationship: RelationshipRecord,
  isGone: (path: IdPath) => boolean,
): RelationshipRecord | undefined => {
  const parents = getFieldPaths(relationship.parentField);
  const children = getFieldPaths(relationship.childField);
  const isKept = (path: IdPath | undefined): boolean => !path || !isGone(path);
  const stays = (_path: IdPath, index: number): boolean => isKept(parents[index]) && isKept(children[index]);
  const childField = children.filter(stays);
  // A relationship between whole entities needs no fields.
  return childField.length > 0 || relationship.level === 'entity'
    ? { ...relationship, parentField: parents.filter(stays), childField }
    : undefined;
};

/** Removes the fields of views that show these fields. */
export const removeFromViews = (model: Model, paths: readonly IdPath[]): Model => {
  const { views } = model;
  const isLost = createPathTest(paths);
  const changed = mapList(views ?? [], (view) => withoutShownFields(view, isLost));

  return views && changed !== views ? { ...model, views: changed } : model;
};

/** A view without the fields that show these, also inside of its lookups and subqueries. */
export const withoutShownFields = <Item extends TreeItem>(item: Item, isLost: (path: IdPath) => boolean): Item => {
  const { properties } = item;
  if (!properties) return item;

  const kept = without<Field>(properties, ({ refIdPath }) => refIdPath !== undefined && isLost(refIdPath));
  const changed = mapList(kept, (field) => withoutShownFields(field, isLost));
  return changed === properties ? item : { ...item, properties: changed };
};
