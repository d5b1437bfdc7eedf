/*
 * Removes deactivated items from a model or a single entity, along with what depended on them. For
 * a whole model, containers first pass their state down to collections and views. The ids of
 * removed items and fields then gather in one set, which decides about views and relationships at
 * the end. `filterEntity` does the work within one item and reports the ids it removed, so that
 * keys and references to them can go too. Some results are memoized, which relies on the same
 * objects and sets being passed again.
 */
import { memoizeWith } from '../../common/memoize.ts';
import { checkStrictlyFeatureByPath, type FeatureOwner } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { isList, mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isRecord, withChanges } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { getKeyLinksOf, type KeyLink } from '../../modelling/keys/keyLinks.ts';

/** Items without the property are activated. */
export const isItemActivated = (item: object): boolean => !('isActivated' in item) || item.isActivated !== false;

/** Whether a plugin supports comments: in all its scripts, or for some versions of the database and some formats. */
export const isFEScriptCommentsSupported = (target: FeatureOwner, dbVersion = '', keyword = ''): boolean => {
  const feature: unknown = checkStrictlyFeatureByPath(target, 'FEScriptCommentsSupported');
  if (!isRecord(feature)) return feature === true;

  // A list that is missing allows every value. `{ versions: ['2.0'] }` allows any format, but
  // neither the version '1.0' nor the default ''.
  const allows = (list: unknown, value: string): boolean => !Array.isArray(list) || list.includes(value);
  return allows(feature['versions'], dbVersion) && allows(feature['formats'], keyword);
};

/** For writers that comment: deactivates everything in deactivated containers. */
export const inheritDeactivation = (model: Model): Model => {
  const containers = indexById(model.buckets);
  // Goes one way: an active container doesn't activate its items, and items without a known
  // container stay the same objects.
  const inherit = <Item extends TreeItem & { readonly bucketId?: Id }>(item: Item): Item =>
    containers.get(item.bucketId ?? '')?.isActivated === false ? { ...item, isActivated: false } : item;

  return withChanges(model, {
    ...(model.collections && { collections: mapList(model.collections, inherit) }),
    ...(model.views && { views: mapList(model.views, inherit) }),
  });
};

/**
 * The model without everything that is deactivated, and without the keys, relationships and views that depended on it.
 */
export const filterModelDeactivatedItems = (target: TargetConfigs, whole: Model): Model => {
  const model = inheritDeactivation(whole);
  const { buckets, collections, views, graphConnections, relationships, definitions, externalDefinitions } = model;
  const gone = new Set<Id>();
  // `gone.add` returns the set, so the predicate notes the id and stays true in one step.
  const removeInactive = <Item extends { readonly id: Id }>(items: readonly Item[]): readonly Item[] =>
    without(items, (item) => !isItemActivated(item) && Boolean(gone.add(item.id)));
  const filter = <Item extends TreeItem>(item: Item): Item => {
    // A remembered result doesn't run the filter again, so its ids are copied to `gone` each time.
    const { filtered, deactivatedIds } = filterOnce(item, target, getLostDefinitionIds(target, model));
    for (const id of deactivatedIds) gone.add(id);
    return filtered as Item;
  };

  // These run before views and relationships, which are judged by the ids that these steps put
  // into `gone`.
  const withoutFields = withChanges(model, {
    ...(buckets && { buckets: removeInactive(buckets) }),
    ...(collections && { collections: mapList(removeInactive(collections), filter) }),
    ...(graphConnections && { graphConnections: mapList(removeInactive(graphConnections), filter) }),
    ...(definitions && { definitions: filter(definitions) }),
    ...(externalDefinitions && { externalDefinitions: filter(externalDefinitions) }),
  });
  const keptViews = views && without(removeInactive(views), ({ viewOn = '' }) => gone.has(viewOn));

  // Views use `filterEntity` directly: `gone` is a new set for each call, so remembering results
  // by it would never help.
  return withChanges(withoutFields, {
    ...(keptViews && { views: mapList(keptViews, (view) => filterEntity(target, view, gone).filtered) }),
    ...(relationships && { relationships: without(relationships, (each) => !isRelationshipKept(each, gone)) }),
  });
};

const isRelationshipKept = (relationship: RelationshipRecord, gone: ReadonlySet<Id>): boolean => {
  const { parentCollection = '', childCollection = '', parentField, childField } = relationship;
  // The two collections are checked like a path: one removed id anywhere is enough. With the field
  // b removed, the path [a, b, c] ends the relationship.
  const paths = [[parentCollection, childCollection], ...getFieldPaths(parentField), ...getFieldPaths(childField)];

  return isItemActivated(relationship) && !paths.some((path) => leadsThrough(path, gone));
};

const leadsThrough = (path: IdPath | undefined, ids: ReadonlySet<Id>): boolean =>
  path?.some((id) => ids.has(id)) ?? false;

interface Filtered<Item> {
  readonly filtered: Item;
  /** The ids of the removed fields, and of everything in them. */
  readonly deactivatedIds: ReadonlySet<Id>;
}

const filterOnce = memoizeWith((item: TreeItem, target: TargetConfigs, gone: ReadonlySet<Id>) =>
  filterEntity(target, item, gone),
);

/** The ids of the model's deactivated definitions and their fields. References to them would have no target. */
export const getLostDefinitionIds = (target: TargetConfigs, { definitions }: Model): ReadonlySet<Id> => {
  const ids = definitions && findLostOnce(definitions, target);
  // Always the same set, so that a change of any definition doesn't filter all entities again.
  return ids?.size ? ids : noIds;
};

const findLostOnce = memoizeWith(
  (block: TreeItem, target: TargetConfigs) => filterEntity(target, block).deactivatedIds,
);

const noIds: ReadonlySet<Id> = new Set();

/** `gone` are removed items elsewhere: fields that refer to one of them are removed as well. */
export const filterEntity = <Item extends TreeItem>(
  target: TargetConfigs,
  item: Item,
  gone: ReadonlySet<Id> = noIds,
): Filtered<Item> => {
  const deactivatedIds = new Set<Id>();
  // Returns true so that it can end the condition in `isGone`. Nested fields are noted too, since
  // others may refer to them.
  const markRemoved = ({ id, properties = [] }: Field): true => {
    deactivatedIds.add(id);
    for (const field of properties) markRemoved(field);
    return true;
  };
  // `deactivatedIds` grows during the walk, so a reference to a field removed earlier in the same
  // item counts as well.
  const isGone = (field: Field): boolean =>
    (!isItemActivated(field) || leadsThrough(field.refIdPath, gone) || leadsThrough(field.refIdPath, deactivatedIds)) &&
    markRemoved(field);
  const filterBelow = <Holder extends TreeItem>(holder: Holder): Holder => {
    const { properties, definitions } = holder;
    if (!properties && !definitions) return holder;

    return withChanges<TreeItem>(holder, {
      // Definitions first, since fields that refer to them may be removed then.
      ...(definitions && { definitions: filterBelow(definitions) }),
      ...(properties && { properties: mapList(without(properties, isGone), filterBelow) }),
    }) as Holder;
  };

  const filtered = filterBelow(item);
  // Keys are cleaned up just for items with a `collectionName`, and after the fields, so that all
  // removed ids are known.
  const isEntity = 'collectionName' in item && deactivatedIds.size > 0;
  return { filtered: isEntity ? removeKeys(target, filtered, deactivatedIds) : filtered, deactivatedIds };
};

const removeKeys = <Item extends TreeItem>(target: TargetConfigs, entity: Item, ids: ReadonlySet<Id>): Item => {
  let result = entity;
  // The links are read once, while `result` changes. That works because `removeKey` finds rows and
  // keys by id, not by position.
  for (const [keyId, links] of getKeyLinksOf(target, entity)) {
    if (!ids.has(keyId)) continue;
    for (const link of links) if (link.path.length === 1) result = removeKey(result, link, keyId);
  }
  return result;
};

type Rows = NonNullable<Entity['indexes']>;

/** An index or a key is removed with the last of its fields. */
const removeKey = <Item extends TreeItem>(entity: Item, link: KeyLink, keyId: Id): Item => {
  const { parentFieldKeyword, groupItemId, fieldKeyword, logicType } = link;
  const rows = getProperty(entity, parentFieldKeyword) as Rows | undefined;
  if (!isList(rows) || logicType === 'propertySourceInput') return entity;

  const others = (keys: unknown): Rows => ((keys ?? []) as Rows).filter((key) => key.keyId !== keyId);
  // Without a `fieldKeyword`, the rows are the keys themselves.
  if (fieldKeyword === undefined) return { ...entity, [parentFieldKeyword]: others(rows) };

  // An index with the keys a and b keeps b when a is removed. When b goes too, the index has no
  // keys left and is dropped; other rows stay as they are.
  const kept = rows.flatMap((row) => {
    if (row.id !== groupItemId) return [row];
    const keys = others(row[fieldKeyword]);
    return keys.length > 0 ? [{ ...row, [fieldKeyword]: keys }] : [];
  });
  return { ...entity, [parentFieldKeyword]: kept };
};
