/*
 * Takes a model whose rows were already applied and runs a fixed chain of steps over it, each
 * taking the model that the one before returned. Names and reference targets are settled first,
 * then containers and their keys, then the ids in key lists, and last the links and types that
 * depend on all of these. Throughout, the earlier model serves for comparison: an item that is the
 * same object in both counts as unchanged, so the steps must keep the identity of what they don't
 * touch. The work is a generator, whose caller has to run it to the end to get the model.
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
import { getProperty, omit, pick, textOrEmpty, withChanges } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { getContainerLevelKeyConfig } from '../../modelling/convert/containerKeys.ts';
import { followContainerKeys } from '../../modelling/edits/containerKeyFields.ts';
import { changeFields } from '../../modelling/edits/fieldTree.ts';
import { isNameShared, listInAlternatives } from '../../modelling/edits/sameFields.ts';
import { fitToContainer } from '../../modelling/edits/fitToContainer.ts';
import { repairLinksOfMany } from '../../modelling/edits/repairLinks.ts';
import { getItemById, indexFields } from '../../modelling/fieldIndex.ts';
import { mapKeyRows, type KeyRow } from '../../modelling/keys/keyLinks.ts';
import { markKeyFields } from '../../modelling/keys/markKeyFields.ts';
import { findItemByNames, isMeant } from '../../modelling/names/namePaths.ts';
import { getItemByPath, isReference, isThere } from '../../modelling/navigation.ts';
import { updateReferenceNames } from '../../modelling/references/referenceNames.ts';
import { withEdges } from '../../modelling/relationships/edges.ts';
import { followKeyTypes } from '../../modelling/relationships/followKeys.ts';
import { indexPaths, indexPlacedFields } from './fieldPaths.ts';
import { withKeyIds } from './keyNames.ts';
import { getObjectNames } from './objectNames.ts';

export interface ChangesByRows {
  readonly target: TargetConfigs;
  /**
   * The model before the rows were applied. Items without changes must be the same objects here
   * and in the new model, since many steps compare by identity and not by value.
   */
  readonly before: Model;
  /** Whether the model had no objects before. */
  readonly isNew: boolean;
  /**
   * Without this, the names that references hold are left as they are, so it must be set if a
   * referenced item has another name now.
   */
  readonly isRenamed: boolean;
  /** New ids of fields whose GUID another item has already. */
  readonly renewedIds: IdMap;
  /** Containers, entities and views that a person has added. */
  readonly typedIds: readonly Id[];
  /** References whose `$ref` a person has changed: their new target is given by names. */
  readonly redirectedIds: ReadonlySet<Id>;
  /** Called with references that have no target. */
  readonly onBroken: (reference: TreeItem) => void;
}

/** Updates values that items repeat of each other, after rows have changed some of them. */
export function* makeConsistent(model: Model, changes: ChangesByRows): Sliced<Model> {
  const { target, before, isNew, isRenamed, typedIds } = changes;
  // Renaming comes first, so that targets given by names are looked up among the new names. A new
  // model has no earlier names to compare with.
  const resolved = resolveReferences(isNew ? model : renameInAlternatives(model, before), changes);
  const moved = new Set([...typedIds, ...findMoved(model, before)]);
  // Buckets are compared as a list: if it was rebuilt, entities are fitted to their containers
  // even when none of them was added or moved.
  const isContained = moved.size === 0 && (isNew || resolved.buckets === before.buckets);
  // Has to run before fitToContainer, which relies on these marks to see that a new entity has its
  // container's keys already.
  const keyedNew = markContainerKeys({ target, model: resolved, before });
  const placed = isContained ? keyedNew : fitToContainer({ target, model: keyedNew }, moved);
  const contained = yield* followContainerKeys({ target, model: placed }, [before]);
  // From here on, key lists hold ids where a name could be resolved, which the repair of links
  // below builds on. Entities and views that are the same objects as before pass through as they
  // are.
  const keyed = withChanges<Model>(withEdges({ target, model: contained }), {
    collections:
      contained.collections &&
      mapList(contained.collections, (entity) => markNewKeys({ target, model: contained, before }, entity)),
    views:
      contained.views &&
      mapList(contained.views, (view) =>
        indexById(before.views).get(view.id) === view ? view : withKeyIds({ target, model: contained }, view),
      ),
  });
  yield;
  const owners = listEntitiesAndViews(keyed).map(({ id }) => id);
  const linked = isNew ? keyed : yield* repairLinksOfMany({ target, model: keyed }, owners);
  // Old objects are put back only after names are updated, since a value may become equal to its
  // old one through that step.
  const changed = reuseUnchanged(isRenamed ? updateReferenceNames(linked) : linked, before);
  return isNew ? changed : followKeyTypes({ target, model: changed }, before).model;
}

/** What alternatives say of a field that a person has renamed goes with it, unless their own row says otherwise. */
const renameInAlternatives = (model: Model, before: Model): Model => {
  const now = indexById(model.collections);
  // An entity that was removed is walked as well, but has no effect: its paths lead to nothing in
  // the new model, so none of its fields counts as renamed.
  const trees = (before.collections ?? [])
    .filter((entity) => now.get(entity.id) !== entity)
    .flatMap((entity) => [
      { above: [], tree: entity as TreeItem },
      ...(entity.definitions ? [{ above: [entity.id], tree: entity.definitions }] : []),
    ]);
  const shared = before.definitions === model.definitions ? undefined : before.definitions;
  const all = [...trees, ...(shared ? [{ above: [before.id], tree: shared }] : [])];
  const isRenamed = (path: IdPath): boolean => {
    // Both versions are read at the same path of ids. A field that was added, removed or moved is
    // missing in one of them and isn't taken for renamed.
    const [old, item] = [before, model].map((version) => getItemByPath(version, path));
    return old !== undefined && item !== undefined && !isEqual(pick(old, names), pick(item, names));
  };
  const changes = all.flatMap(({ above, tree }) =>
    [...indexFields(tree).values()].flatMap(({ path: below }) => {
      // Paths in an entity start with the id of the entity, while those in a block of definitions
      // lack their owner. So a field f of entity e has [e, f] with nothing above, and a definition
      // d gets the id of its entity or model in front.
      const path = [...above, ...below];
      const field = isRenamed(path) && !isNameShared(model, path) ? getItemByPath(model, path) : undefined;
      // Both names are removed before the new ones are set, so a name that was cleared disappears
      // here, too. If { name: 'a', code: 'x' } became { name: 'b' }, the counterpart gets the name
      // b and loses the code x.
      const change = <Item extends TreeItem>(item: Item): Item =>
        ({ ...omit<TreeItem>(item, names), ...pick(field ?? {}, names) }) as Item;
      // Counterparts are searched in the earlier model, where the field still has its old name.
      // Those with a rename of their own are left out, or this one would overwrite it.
      const others = field ? listInAlternatives(before, path).filter((each) => !isRenamed(each)) : [];
      return others.map((each) => ({ path: each, change }));
    }),
  );
  // Without changes, the same model object is returned.
  return changes.length > 0 ? changeFields(model, changes) : model;
};

/**
 * The two names are compared and copied together: a change of either one counts as a rename and
 * carries both over.
 */
const names = ['name', 'code'] as const;

/** Reuses the old items where values are equal, since a cell may have the same value in another form. */
const reuseUnchanged = (model: Model, before: Model): Model => {
  // Works from the inside out: items, then their lists, then the model. If one of 50 entities
  // differs, the other 49 are old objects in a new list. If nothing differs, the result is the
  // earlier model itself.
  const reuse = <Value>(value: Value, old: unknown): Value => (isEqual(value, old) ? (old as Value) : value);
  const lists = itemLists.map((name) => {
    const old = indexById<TreeItem>(before[name]);
    const items = model[name] && mapList<TreeItem>(model[name], (item) => reuse(item, old.get(item.id)));
    return [name, reuse(items, before[name])];
  });
  const definitions = reuse(model.definitions, before.definitions);
  return reuse(
    withChanges<Model>(model, { ...Object.fromEntries(lists), ...(definitions && { definitions }) }),
    before,
  );
};

/** Entities and views that were moved to another container. */
const findMoved = (model: Model, before: Model): readonly Id[] =>
  (['collections', 'views'] as const).flatMap((list) => {
    const old = indexById<TreeItem>(before[list]);
    const isMoved = (item: TreeItem): boolean => {
      // A new item has no earlier version and isn't found here. It gets to its container through
      // typedIds.
      const was = old.get(item.id);
      return was !== undefined && was !== item && was.bucketId !== item.bucketId;
    };
    return (model[list] ?? []).filter(isMoved).map(({ id }) => id);
  });

/** Updates the marks of keys on the fields of an entity. Fields of a new entity don't have them yet. */
const markNewKeys = ({ target, model, before }: Changed, entity: Entity): Entity => {
  const old = indexById(before.collections).get(entity.id);
  if (old === entity) return entity;
  // Names are turned into ids first, then ids of other entities into own ones, because
  // markKeyFields finds the fields of a key by id. For a new entity, it compares with one that has
  // no fields, so each of its keys counts as new.
  const keyed = replaceCopiedKeyIds({ target, model }, withKeyIds({ target, model }, entity));
  return markKeyFields({ target, entity: keyed, before: old ?? { id: entity.id } });
};

/** The fields of new entities that their container names are its keys there, so it gives them no others. */
const markContainerKeys = ({ target, model, before }: Changed): Model => {
  const keys = getContainerLevelKeyConfig(target);
  const known = indexById(before.collections);
  if (keys.length === 0 || !model.collections) return model;

  const mark = (entity: Entity): Entity => {
    // Stays empty for entities that existed before, which are then returned as they are.
    const container = known.has(entity.id) ? undefined : indexById(model.buckets).get(entity.bucketId ?? '');
    const markField = (field: Field): Field => {
      // If the keyword is shardKey and the container's shardKeyName is tenant, the field tenant
      // gets shardKey: true. A field without a name would equal a missing property of the
      // container, so its name is checked as well below.
      const key = keys.find(({ fieldKeyword }) => field.name === getProperty(container, `${fieldKeyword}Name`));
      return key && field.name
        ? { ...field, ...(!key.isInDocuments && { containerLevelKey: true }), [key.fieldKeyword]: true }
        : field;
    };
    return container
      ? withChanges<Entity>(entity, { properties: mapList(entity.properties ?? [], markField) })
      : entity;
  };
  return withChanges<Model>(model, { collections: mapList(model.collections, mark) });
};

/**
 * Replaces the ids in copied keys. A person who copies the row of an entity, or the cell of its keys, means the fields
 * with the same names here.
 */
const replaceCopiedKeyIds = ({ target, model }: Omit<Changed, 'before'>, entity: Entity): Entity => {
  const own = indexPlacedFields(entity);
  const change = (row: KeyRow): KeyRow => {
    const { keyId = '' } = row;
    if (!keyId || own.has(keyId)) return row;
    // The first id of a path is that of the entity around the field. For a field in the model's
    // definitions it is the model's id, which finds no entity, and the row stays as it is.
    const [ownerId = ''] = listDefinitionPaths(model).get(keyId) ?? [];
    const original = indexById(model.collections).get(ownerId);
    // The way over the path finds the counterpart: the id of address.city in the original becomes
    // the id of address.city here. If there is no such field, the row keeps its id.
    const path = original && indexPlacedFields(original).get(keyId)?.path;
    const field = path && indexPaths(entity).get(path);
    return field ? { ...row, keyId: field.id } : row;
  };
  return mapKeyRows({ target, item: entity, category: 'collection', change });
};

interface Changed {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly before: Model;
}

/**
 * Finds the targets of references. Rows have the ids that definitions had in another model, or only names, if a person
 * has typed them.
 */
const resolveReferences = (model: Model, { before, renewedIds, redirectedIds, onBroken }: ChangesByRows): Model => {
  const findById = ({ refIdPath, ref = '' }: TreeItem): IdPath | undefined => {
    // The last id of the path is the target itself. If it is b and b was renewed as c, the path of
    // c is returned.
    const id = refIdPath?.at(-1) ?? ref;
    return listDefinitionPaths(model).get(renewedIds[id] ?? id);
  };
  const resolve =
    (owner: TreeItem) =>
    <Item extends TreeItem>(item: Item): Item => {
      const isRedirected = redirectedIds.has(item.id);
      if (!isReference(item) || (!isRedirected && isThere(model, item.refIdPath ?? []))) return item;
      // The ids of a redirected reference still lead to its old target, so only its names are
      // used. For others, names are the last resort.
      const refIdPath = (!isRedirected && findById(item)) || findByNames(model, owner, item);
      if (refIdPath) return { ...item, refIdPath, ref: refIdPath.at(-1), refType: getReferenceType(item) };
      onBroken(item);
      // A reference without a target goes back to the one it had before. If it wasn't a reference
      // then, it stays as typed.
      const old = getItemById(before, item.id);
      return isReference(old) ? { ...item, ...pick(old ?? {}, ['$ref', 'ref', 'refIdPath', 'refType']) } : item;
    };
  // Items that are the same objects as before are skipped with everything inside of them.
  const resolveAll = <Item extends TreeItem>(items: readonly Item[] | undefined, old: readonly Item[] | undefined) =>
    items &&
    mapList(items, (item) =>
      indexById(old).get(item.id) === item ? item : mapPropertiesWithDefinitions(item, resolve(item)),
    );

  const { collections, views, graphConnections, definitions } = model;
  return withChanges<Model>(model, {
    collections: resolveAll(collections, before.collections),
    views: resolveAll(views, before.views),
    graphConnections: resolveAll(graphConnections, before.graphConnections),
    definitions:
      definitions && definitions !== before.definitions
        ? mapPropertiesWithDefinitions(definitions, resolve(definitions))
        : definitions,
  });
};

/**
 * Paths from the root of the model, by the id of their last step. The result is kept for each
 * model object, so a model must not be changed in place. If an id occurs twice, the later entry
 * wins, and the model's definitions come last.
 */
const listDefinitionPaths = memoize((model: Model): ReadonlyMap<Id, IdPath> => {
  const paths = new Map<Id, IdPath>();
  for (const entity of model.collections ?? []) {
    paths.set(entity.id, [entity.id]);
    for (const [id, { path }] of indexFields(entity)) paths.set(id, path);
  }
  if (model.definitions)
    for (const [id, { path }] of indexFields(model.definitions)) paths.set(id, [model.id, ...path]);
  return paths;
});

const getReferenceType = ({ $ref, refType }: TreeItem): Field['refType'] => {
  // This prefix decides even against a type that the item has already.
  if ($ref?.startsWith('#collection')) return 'collectionReference';
  return refType ?? ($ref?.startsWith('#model') ? 'model' : 'internal');
};

const findByNames = (model: Model, owner: TreeItem, item: TreeItem): IdPath | undefined => {
  // The group in the pattern keeps what follows the first /definitions/, which split would drop
  // otherwise: #model/definitions/Address/street gives #model and Address/street. Without that
  // part, names is undefined and nothing is found.
  const [scope, names] = textOrEmpty(item.$ref).split(/\/definitions\/(.*)/s);
  if (scope === '#collection') return findInEntities(model, item, names?.split('/'));
  const block = scope === '#model' ? model.definitions : owner.definitions;
  const found = names && block ? findItemByNames(block, names.split('/')) : undefined;
  const path = found && block && indexFields(block).get(found.id)?.path;
  // Paths in a block lack their owner, so the id of the model or of the owning item is put in
  // front.
  return path && [scope === '#model' ? model.id : owner.id, ...path];
};

/** The columns of a view are fields of entities, whose names come first. */
const findInEntities = (
  model: Model,
  { refIdPath: [oldId = ''] = [] }: TreeItem,
  [name = '', ...names]: readonly string[] = [],
): IdPath | undefined => {
  const entities = indexById(model.collections);
  const old = entities.get(oldId);
  // Entities in two containers may have the same name.
  const isStillMeant = old && isMeant({ name: old.collectionName, code: old.code }, 0, name);
  // The former entity is preferred while it still has the given name. Otherwise the name decides,
  // in which %2F stands for a slash, as a plain one separates steps: a%2Fb/id means the field id
  // of the entity a/b.
  const id = isStillMeant ? oldId : getObjectNames(model, 'collections').ids.get(name.replaceAll('%2F', '/'));
  const found = id && findItemByNames(entities.get(id), names);
  return found ? listDefinitionPaths(model).get(found.id) : undefined;
};
