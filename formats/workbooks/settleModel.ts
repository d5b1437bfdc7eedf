/*
 * Runs a changed model through a fixed series of passes, where each takes the model that the one
 * before it returned: references are led to their definitions, entities and views fitted to
 * containers, keys carried over and marked, relationship data named, links repaired and reference
 * names updated. Several passes compare with the model from before the rows by object identity, so
 * an item that is still the same object counts as unchanged. The last pass compares by content and
 * puts old objects back where nothing differs. The work is a generator, so its caller can pause
 * between steps.
 */
import type { Sliced } from '../../common/breathe.ts';
import { memoize } from '../../common/memoize.ts';
import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdMap, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews, itemLists } from '../../model/modelParts.ts';
import { pick, textOrEmpty, withChanges } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { getContainerLevelKeyConfig } from '../../modelling/convert/containerKeys.ts';
import { applyKey } from '../../modelling/edits/containerKeyFields.ts';
import { fitToContainer } from '../../modelling/edits/fitToContainer.ts';
import { repairLinksOfMany } from '../../modelling/edits/repairLinks.ts';
import { getItemById, indexFields } from '../../modelling/fieldIndex.ts';
import { mapKeyRows, type KeyRow } from '../../modelling/keys/keyLinks.ts';
import { markKeyFields } from '../../modelling/keys/markKeyFields.ts';
import { findItemByNames, isMeant } from '../../modelling/names/namePaths.ts';
import { isReference, isThere } from '../../modelling/navigation.ts';
import { updateReferenceNames } from '../../modelling/references/referenceNames.ts';
import { indexPaths, indexPlacedFields } from './fieldPaths.ts';
import { getObjectNames } from './objectNames.ts';

export interface Settling {
  readonly target: TargetConfigs;
  /**
   * Items that no row has changed must be the same objects here and in the model to settle, since
   * identity is how most passes recognise them.
   */
  readonly before: Model;
  /** It had no objects before. */
  readonly isNew: boolean;
  /**
   * When false, the step that updates the names in references is skipped.
   */
  readonly isRenamed: boolean;
  /** Of fields whose GUID another item has: the ids that they got in its place. */
  readonly renewedIds: IdMap;
  /** Containers, entities and views that a person has typed in. */
  readonly typedIds: readonly Id[];
  /** References whose `$ref` somebody has changed: it says by names where they lead now. */
  readonly redirectedIds: ReadonlySet<Id>;
  /** Hears of references that lead nowhere. */
  readonly onBroken: (reference: TreeItem) => void;
}

/** What items repeat of each other, after rows have changed some of them. */
export function* settleModel(model: Model, settling: Settling): Sliced<Model> {
  const { target, before, isNew, isRenamed, typedIds } = settling;
  const led = leadReferences(model, settling);
  // Typed ids are needed beside the rehoused ones, because an item that is new has no old
  // container to compare with and findRehoused passes over it. The set merges ids that are in
  // both.
  const rehoused = new Set([...typedIds, ...findRehoused(model, before)]);
  // leadReferences replaces no containers, so `buckets` is still the old array unless rows changed
  // one. In a new model it always differs, which alone is no reason to fit anything.
  const isContained = rehoused.size === 0 && (isNew || led.buckets === before.buckets);
  const housed = isContained ? led : fitToContainer({ target, model: led }, rehoused);
  const contained = yield* followContainerKeys({ target, model: housed, before });
  // Each entity and edge looks up its container or relationship in `contained`, not in the
  // half-finished result, so the order of the lists doesn't matter.
  const keyed = withChanges<Model>(contained, {
    collections:
      contained.collections &&
      mapList(contained.collections, (entity) => markNewKeys({ target, model: contained, before }, entity)),
    graphConnections:
      contained.graphConnections && mapList(contained.graphConnections, (edge) => nameEdge(contained, edge)),
  });
  yield;
  const owners = listEntitiesAndViews(keyed).map(({ id }) => id);
  const linked = isNew ? keyed : yield* repairLinksOfMany({ target, model: keyed }, owners);
  // This comes last because the passes above may build new objects with the same content as the
  // old ones.
  return keepUnchanged(isRenamed ? updateReferenceNames(linked) : linked, before);
}

/** A cell may say the same in other words. What comes out as it was hasn't changed. */
const keepUnchanged = (model: Model, before: Model): Model => {
  // Returns the old object itself, not just an equal one, so that later comparisons by identity
  // find no change.
  const keep = <Value>(value: Value, old: unknown): Value => (isEqual(value, old) ? (old as Value) : value);
  const lists = itemLists.map((name) => {
    const old = indexById<TreeItem>(before[name]);
    // Works from the inside out: first items, then their list, then the model. If one of three
    // entities has changed, the other two are the old objects again, but the list stays new. An
    // item without an old one stays as it is.
    const items = model[name] && mapList<TreeItem>(model[name], (item) => keep(item, old.get(item.id)));
    return [name, keep(items, before[name])];
  });
  const definitions = keep(model.definitions, before.definitions);
  return keep(withChanges<Model>(model, { ...Object.fromEntries(lists), ...(definitions && { definitions }) }), before);
};

/** Entities and views that are in another container now. */
const findRehoused = (model: Model, before: Model): readonly Id[] =>
  (['collections', 'views'] as const).flatMap((list) => {
    const old = indexById<TreeItem>(before[list]);
    const isRehoused = (item: TreeItem): boolean => {
      const was = old.get(item.id);
      return was !== undefined && was !== item && was.bucketId !== item.bucketId;
    };
    return (model[list] ?? []).filter(isRehoused).map(({ id }) => id);
  });

/** All entities of a container have its keys, by the names and types that it gives them. */
function* followContainerKeys({ target, model, before }: Changed): Sliced<Model> {
  // A key config with the keyword "key" would give "keyName" and "keyType", the two properties of
  // the container that are compared below.
  const keywords = getContainerLevelKeyConfig(target).flatMap(({ fieldKeyword: key }) => [`${key}Name`, `${key}Type`]);
  let changed = model;
  for (const container of model.buckets ?? []) {
    // A new container is compared with itself. So nothing differs, and its entities are left to
    // markNewKeys.
    const old = indexById(before.buckets).get(container.id) ?? container;
    for (const fieldKeyword of keywords) {
      if (textOrEmpty(old[fieldKeyword]) === textOrEmpty(container[fieldKeyword])) continue;
      for (const { id, bucketId } of model.collections ?? []) {
        if (bucketId !== container.id) continue;
        // The loops read the model as it came in, while the changes pile up in `changed`. Passing
        // `model` here would lose what earlier keys and entities have got.
        changed = applyKey({ target, model: changed }, id, { container, before: old, fieldKeyword });
        yield;
      }
    }
  }
  return changed;
}

/** The fields of an entity repeat what its keys say. A new one's don't know it yet. */
const markNewKeys = ({ target, model, before }: Changed, entity: Entity): Entity => {
  const old = indexById(before.collections).get(entity.id);
  if (old === entity) return entity;
  // Must come before markKeyFields, which is to work with the keys as they are after ids have been
  // exchanged.
  const keyed = keepCopiedKeys({ target, model }, entity);
  if (old) return markKeyFields({ target, entity: keyed, before: old });

  const container = indexById(model.buckets).get(entity.bucketId ?? '');
  const marked = getContainerLevelKeyConfig(target).reduce<Entity>((changed, { fieldKeyword }) => {
    const name = container?.[`${fieldKeyword}Name`];
    // A container without a name for this key marks nothing; otherwise a field without a name
    // could match it.
    const mark = (field: Field): Field =>
      name && field.name === name ? { ...field, containerLevelKey: true, [fieldKeyword]: true } : field;
    return withChanges<Entity>(changed, { properties: mapList(changed.properties ?? [], mark) });
  }, keyed);
  // There is no earlier state, so an entity with nothing but the id takes its place.
  return markKeyFields({ target, entity: marked, before: { id: entity.id } });
};

/** Whoever copies the row of an entity, or the cell of its keys, copies ids. They mean the fields that are called so here. */
const keepCopiedKeys = ({ target, model }: Omit<Changed, 'before'>, entity: Entity): Entity => {
  const own = indexPlacedFields(entity);
  const change = (row: KeyRow): KeyRow => {
    const { keyId = '' } = row;
    // Keys without a field and those that already mean a field of this entity stay as they are.
    if (!keyId || own.has(keyId)) return row;
    const [ownerId = ''] = listDefinitionPaths(model).get(keyId) ?? [];
    const original = indexById(model.collections).get(ownerId);
    const path = original && indexPlacedFields(original).get(keyId)?.path;
    const field = path && indexPaths(entity).get(path);
    return field ? { ...row, keyId: field.id } : row;
  };
  return mapKeyRows({ target, item: entity, category: 'collection', change });
};

/**
 * `before` remains the model from before the rows in every pass, while `model` is the result of
 * the latest one.
 */
interface Changed {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly before: Model;
}

/** The data of a relationship have its name and its container. */
const nameEdge = <Edge extends TreeItem>({ relationships }: Model, edge: Edge): Edge => {
  // A relationship and its data share one id. Data without a relationship keep what they have.
  const relationship = indexById(relationships).get(edge.id);
  return relationship
    ? (withChanges<TreeItem>(edge, {
        name: relationship.name,
        bucketId: relationship.bucketId,
      } as Partial<TreeItem>) as Edge)
    : edge;
};

/**
 * Rows bring references by the ids that their definitions had in another model, or, as a person types them, by names
 * alone.
 */
const leadReferences = (model: Model, { before, renewedIds, redirectedIds, onBroken }: Settling): Model => {
  const findById = ({ refIdPath, ref = '' }: TreeItem): IdPath | undefined => {
    // The last id of the path is the definition itself. If the path is ["e1", "d1"] and
    // `renewedIds` turns "d1" into "d9", "d9" is looked up.
    const id = refIdPath?.at(-1) ?? ref;
    return listDefinitionPaths(model).get(renewedIds[id] ?? id);
  };
  const lead =
    (owner: TreeItem) =>
    <Item extends TreeItem>(item: Item): Item => {
      const isRedirected = redirectedIds.has(item.id);
      // A redirected reference goes on even if its ids lead somewhere, because they still mean the
      // old target.
      if (!isReference(item) || (!isRedirected && isThere(model, item.refIdPath ?? []))) return item;
      // Ids are tried before names, as they survive a renaming. For a redirected reference only
      // the names count.
      const refIdPath = (!isRedirected && findById(item)) || findByNames(model, owner, item);
      if (refIdPath) return { ...item, refIdPath, ref: refIdPath.at(-1), refType: getReferenceType(item) };
      onBroken(item);
      // A reference that leads nowhere gets its old target back if it was a reference before. A
      // new one keeps what its row says.
      const old = getItemById(before, item.id);
      return isReference(old) ? { ...item, ...pick(old ?? {}, ['$ref', 'ref', 'refIdPath', 'refType']) } : item;
    };
  const leadAll = <Item extends TreeItem>(items: readonly Item[] | undefined, old: readonly Item[] | undefined) =>
    items &&
    mapList(items, (item) =>
      indexById(old).get(item.id) === item ? item : mapPropertiesWithDefinitions(item, lead(item)),
    );

  const { collections, views, graphConnections, definitions } = model;
  return withChanges<Model>(model, {
    collections: leadAll(collections, before.collections),
    views: leadAll(views, before.views),
    graphConnections: leadAll(graphConnections, before.graphConnections),
    definitions:
      definitions && definitions !== before.definitions
        ? mapPropertiesWithDefinitions(definitions, lead(definitions))
        : definitions,
  });
};

/**
 * Remembered for each model object, since every reference that has to be led looks something up
 * here.
 */
const listDefinitionPaths = memoize((model: Model): ReadonlyMap<Id, IdPath> => {
  const paths = new Map<Id, IdPath>();
  for (const entity of model.collections ?? []) {
    paths.set(entity.id, [entity.id]);
    for (const [id, { path }] of indexFields(entity)) paths.set(id, path);
  }
  // The model's id comes first, just as in the paths that findByNames builds for "#model".
  if (model.definitions)
    for (const [id, { path }] of indexFields(model.definitions)) paths.set(id, [model.id, ...path]);
  return paths;
});

/**
 * A `$ref` to a collection overrules the type that the item has. Without a type, "#model" gives
 * "model" and anything else "internal".
 */
const getReferenceType = ({ $ref, refType }: TreeItem): Field['refType'] => {
  if ($ref?.startsWith('#collection')) return 'collectionReference';
  return refType ?? ($ref?.startsWith('#model') ? 'model' : 'internal');
};

const findByNames = (model: Model, owner: TreeItem, item: TreeItem): IdPath | undefined => {
  // The group keeps the text behind the first "/definitions/": "#model/definitions/a/b" gives
  // "#model" and "a/b". Without that part `names` is undefined, and nothing is found.
  const [scope, names] = textOrEmpty(item.$ref).split(/\/definitions\/(.*)/s);
  if (scope === '#collection') return findInEntities(model, item, names?.split('/'));
  // Any scope but "#model" and "#collection" means the definitions of the entity, view or other
  // owner that contains the reference.
  const block = scope === '#model' ? model.definitions : owner.definitions;
  const found = names && block ? findItemByNames(block, names.split('/')) : undefined;
  const path = found && block && indexFields(block).get(found.id)?.path;
  return path && [scope === '#model' ? model.id : owner.id, ...path];
};

/** A view's columns are fields of entities, whose names come first. */
const findInEntities = (
  model: Model,
  { refIdPath: [oldId = ''] = [] }: TreeItem,
  [name = '', ...names]: readonly string[] = [],
): IdPath | undefined => {
  const entities = indexById(model.collections);
  const old = entities.get(oldId);
  // Entities of two containers may share a name.
  const isStillMeant = old && isMeant({ name: old.collectionName, code: old.code }, 0, name);
  // The names were split at slashes before, so a slash within a name arrives as "%2F": "a%2Fb" is
  // looked up as "a/b".
  const id = isStillMeant ? oldId : getObjectNames(model, 'collections').ids.get(name.replaceAll('%2F', '/'));
  // For "#collection/definitions/Orders/total", "Orders" has chosen the entity, and only "total"
  // is searched for inside it.
  const found = id && findItemByNames(entities.get(id), names);
  return found ? listDefinitionPaths(model).get(found.id) : undefined;
};
