/*
 * Keeps the fields that stand for a container's keys in step with that container. Entities that
 * enter a container first get its keys and are then retyped. After a change of the keys
 * themselves, followContainerKeys picks the entities that lag behind and hands them to
 * applyKeyToAll. Single changes go through applyKey, which handles one name or one type of one
 * entity. Each step returns a model that the next one must build on, and where fields move below a
 * key or out of it, their paths are rewritten along with the move.
 */
import type { Sliced } from '../../common/breathe.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById, mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit, textOrEmpty, withChanges } from '../../model/objects.ts';
import type { TargetConfigs } from '../../config/target.ts';
import {
  addContainerKeysToEntity,
  type ContainerKeyConfig,
  getContainerLevelKeyConfig,
  findFutureKey,
  getFieldContainerLevelKeyProperties,
  isKeyField,
} from '../convert/containerKeys.ts';
import { changeFieldType } from '../convert/fieldType.ts';
import { indexFields } from '../fieldIndex.ts';
import { getDefaultType, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getField, getPatternField } from '../items/newFields.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { type PathChange, replaceFieldPaths } from '../paths/rewritePaths.ts';
import { changeField, insertFields } from './fieldTree.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';
import { withoutField, withoutFields } from './withoutField.ts';

/** Entities that have come into a container get its keys. A key field that they bring along takes the name and type it has here. */
export const withContainerKeys = (
  { target, model }: ModelOfTarget,
  entityIds: Iterable<Id>,
  { isRead = false } = {},
): Model => {
  if (getContainerLevelKeyConfig(target).length === 0) return model;

  const ids = new Set(entityIds);
  const moves: PathChange[] = [];
  const collections = mapList(model.collections ?? [], (entity) => {
    const container = ids.has(entity.id) ? indexById(model.buckets).get(entity.bucketId ?? '') : undefined;
    if (!container || isReference(entity)) return entity;

    const keyed = addContainerKeysToEntity({ target, entity, container, isRead });
    // A key may take the entity's fields below it.
    for (const { id } of entity.properties ?? []) {
      // A path is the entity's id followed by field ids. A field f that stays on top has [e, f],
      // length 2; below a key k it has [e, k, f], length 3, and links to it must be moved.
      const newPath = indexFields(keyed).get(id)?.path ?? [];
      if (newPath.length > 2) moves.push({ oldPath: [entity.id, id], newPath });
    }
    return keyed;
  });
  const keyed = { ...model, collections };
  // Links are moved before the retyping: applyKey may lift fields out of a key again, and then it
  // rewrites paths that start at their place below the key.
  return retypeKeys({ target, model: moves.length > 0 ? replaceFieldPaths(target, keyed, moves) : keyed }, ids);
};

/**
 * Covers key fields that an entity already had when it came in, with a type other than the
 * container's. Keys inside documents keep the type they have, and a key without a name is passed
 * over.
 */
const retypeKeys = ({ target, model }: ModelOfTarget, entityIds: ReadonlySet<Id>): Model =>
  getContainerLevelKeyConfig(target).reduce((changed, key) => {
    const fieldKeyword = `${key.fieldKeyword}Type`;
    // The list is read once for each key, while `changed` is replaced within the loop. So `field`
    // serves just for the comparison; applyKey looks it up anew in the current model.
    for (const entity of changed.collections ?? []) {
      const container = entityIds.has(entity.id) ? indexById(changed.buckets).get(entity.bucketId ?? '') : undefined;
      const field = entity.properties?.find((each) => isKeyField(each, key));
      if (
        key.isInDocuments ||
        !container ||
        !getProperty(container, `${key.fieldKeyword}Name`) ||
        !field ||
        typeOf(field) === getProperty(container, fieldKeyword)
      )
        continue;
      // The container itself hasn't changed, so it is its own `before`. One without the type would
      // make applyKey take this for a first type and do nothing.
      changed = applyKey({ target, model: changed }, entity.id, { container, before: container, fieldKeyword });
    }
    return changed;
  }, model);

/**
 * After a change of a container's keys, each of its entities has them so, whoever has brought the entity.
 * @param versions the model before the change, or both sides of a merge. An entity stays as one of them has it under this
 *   key.
 */
export function* followContainerKeys({ target, model }: ModelOfTarget, versions: readonly Model[]): Sliced<Model> {
  // The name comes before the type. A new key thus has its field made in the name's turn, already
  // with the chosen type.
  const keywords = getContainerLevelKeyConfig(target).flatMap((key) =>
    ['Name', 'Type'].map((end) => ({ key, fieldKeyword: key.fieldKeyword + end })),
  );
  let changed = model;
  for (const container of keywords.length > 0 ? (model.buckets ?? []) : []) {
    for (const { key, fieldKeyword } of keywords) {
      const getValue = (version: Model): string =>
        textOrEmpty(getProperty(indexById(version.buckets).get(container.id), fieldKeyword));
      // A version that had another value for this key can't vouch for an entity: matching it would
      // mean being out of date.
      const others = versions.filter((version) => getValue(version) !== getValue(model));
      // Example of a merge: one side calls the key a, the other b, and the model has b. An entity
      // that still has a matches neither side and is renamed; one that has b is as in the second
      // side and is left alone. Missing on both counts as equal, too, so an entity that had no
      // such field isn't given one.
      const isAsIn = (version: Model, { id }: Entity): boolean => {
        const [former, present] = [version, changed].map((each) => {
          const { field } = findKeyField(each, id, key);
          return field && (fieldKeyword.endsWith('Type') ? typeOf(field) : field.name);
        });
        const isInside = indexById(version.collections).get(id)?.bucketId === container.id;
        return isInside && !others.includes(version) && former === present;
      };
      // An entity that is in none of the versions is new and isn't touched here.
      const isFollowing = (entity: Entity): boolean =>
        entity.bucketId === container.id &&
        versions.some(({ collections }) => indexById(collections).has(entity.id)) &&
        !versions.some((version) => isAsIn(version, entity));
      const ids = (changed.collections ?? []).filter(isFollowing).map(({ id }) => id);
      // Where no version differs, the container stands for its own former state.
      const before = indexById(others[0]?.buckets).get(container.id) ?? container;
      changed = applyKeyToAll({ target, model: changed }, ids, { container, before, fieldKeyword });
      yield;
    }
  }
  return changed;
}

interface KeyOfContainer {
  readonly container: Container;
  /**
   * The container before the change. It is asked just whether it already had a value for
   * `fieldKeyword`.
   */
  readonly before: Container;
  /**
   * The keyword of the key with Name or Type at its end; it selects both the key and the property
   * that changed.
   */
  readonly fieldKeyword: string;
}

/** Updates the fields that these entities have for a key of their container, after that key has changed. */
export const applyKeyToAll = (
  { target, model }: ModelOfTarget,
  entityIds: readonly Id[],
  change: KeyOfContainer,
): Model => {
  const key = findKey(target, change.fieldKeyword);
  // A key that has lost its value takes its fields along, in one call for all entities. This is
  // ruled out for keys that hold other fields, which must be lifted first, and for keys in
  // documents, whose fields stay.
  if (key && !key.propertiesRoot && !key.isInDocuments && !getProperty(change.container, change.fieldKeyword)) {
    const fields = entityIds.map((id) => findKeyField(model, id, key));
    return withoutFields(
      { target, model },
      fields.flatMap(({ parentPath, field }) => (field ? [[...parentPath, field.id]] : [])),
    );
  }

  // Entities are struck off this set as they are done in the pass below. What is left, such as
  // references, is then applied one after the other to the whole model.
  const ids = new Set(entityIds);
  // No other part of the model depends on a field that comes or gets another name, so each entity is changed by itself.
  const isAlone = (entity: Entity): boolean => !key?.propertiesRoot && !isReference(entity);
  const collections = mapList(model.collections ?? [], (entity) => {
    if (!ids.has(entity.id) || !isAlone(entity)) return entity;
    ids.delete(entity.id);
    const alone = { ...model, collections: [entity] };
    return applyKey({ target, model: alone }, entity.id, change).collections?.[0] ?? entity;
  });

  return [...ids].reduce(
    (changed, id) => applyKey({ target, model: changed }, id, change),
    withChanges(model, { collections }),
  );
};

/**
 * Name and Type are equally long, so cutting four characters works for both: xName and xType each
 * give x.
 */
const findKey = (target: TargetConfigs, fieldKeyword: string): ContainerKeyConfig | undefined =>
  getContainerLevelKeyConfig(target).find((key) => fieldKeyword.slice(0, -'Name'.length) === key.fieldKeyword);

/** Changes the field that an entity has for a key of its container, after that key got another name or type. */
export const applyKey = (
  { target, model }: ModelOfTarget,
  entityId: Id,
  { container, before, fieldKeyword }: KeyOfContainer,
): Model => {
  const key = findKey(target, fieldKeyword);
  if (!key) return model;

  const value = getProperty(container, fieldKeyword);
  const { parentPath, field } = findKeyField(model, entityId, key);
  const isType = fieldKeyword.endsWith('Type');
  const unmark = (): Model =>
    field ? changeField(model, [...parentPath, field.id], (present) => omit(present, [key.fieldKeyword])) : model;
  // A field in documents is data of its own: without the key's name it loses just the mark, and a
  // missing type changes nothing.
  if (!value && key.isInDocuments) return isType ? model : unmark();
  if (!value) return field ? withoutKeyField({ target, model }, parentPath, field, key) : model;

  // The first type of a key says nothing yet: the key is there once it has a name.
  if (isType && !getProperty(before, fieldKeyword)) return model;

  const chosenType = getProperty(container, `${key.fieldKeyword}Type`);
  const type = typeof chosenType === 'string' && chosenType ? chosenType : getDefaultType(target);
  const data = getFieldContainerLevelKeyProperties({ target, container, key, type });
  const siblings = getItemByPath(model, parentPath)?.properties;
  // Another field that fits the new name becomes the key instead of a second one being made. The
  // old field is unmarked first, so that two fields don't carry the mark at once.
  const known = findFutureKey(siblings, key, data['name']);
  if (known && known !== field)
    return changeField(unmark(), [...parentPath, known.id], (present) => ({ ...present, [key.fieldKeyword]: true }));
  if (!field) {
    const made = key.entityType ? getPatternField({ target, type, data }) : getField({ target, type, data });
    const keyed = insertFields(model, { parentPath, index: key.isInDocuments ? countKeys(siblings) : 0 }, [made]);
    return withFieldsBelowKey({ target, model: keyed }, entityId, key);
  }
  if (!isType) return changeField(model, [...parentPath, field.id], (present) => ({ ...present, name: String(value) }));

  const retype = (present: Field): Field =>
    typeOf(present) === type ? present : changeFieldType({ target, field: present, type });
  // The new type may have no room for fields below it. They are lifted before the change, as
  // retyping would drop them.
  const losesFields = key.propertiesRoot && !retype(field).properties?.length;
  const free = losesFields ? liftFields({ target, model }, parentPath, field) : model;
  // The key's data is spread last and wins over what the retyping leaves.
  const changed = changeField(free, [...parentPath, field.id], (present) => ({ ...retype(present), ...data }));
  return withFieldsBelowKey({ target, model: changed }, entityId, key);
};

/** Keys that may stand outside of documents come first. */
const countKeys = (fields: readonly Field[] = []): number =>
  fields.filter(({ containerLevelKey }) => containerLevelKey).length;

/**
 * Returns the parent's path even if there is no key field, since applyKey needs it to insert one.
 */
const findKeyField = (model: Model, entityId: Id, key: ContainerKeyConfig) => {
  const entity = indexById(model.collections).get(entityId);
  // The fields of a derived entity are reached through its definition.
  const parentPath = isReference(entity) ? [entityId, entity?.ref ?? ''] : [entityId];
  return { parentPath, field: getItemByPath(model, parentPath)?.properties?.find((each) => isKeyField(each, key)) };
};

/** An entity's own fields stand below such a key as soon as its type can hold them. */
const withFieldsBelowKey = ({ target, model }: ModelOfTarget, entityId: Id, key: ContainerKeyConfig): Model => {
  const { collections = [] } = model;
  const entity = indexById(collections).get(entityId);
  const keyField = entity?.properties?.find((field) => isKeyField(field, key));
  // Fields marked as container keys stay beside this one; the rest moves.
  const own = entity?.properties?.filter((field) => !field.containerLevelKey) ?? [];
  if (!key.propertiesRoot || !keyField?.properties || own.length === 0) return model;

  const holder = { ...keyField, properties: [...keyField.properties, ...own] };
  // Compares by identity, so `keyField` and `own` must come from the same entity object that is
  // changed here.
  const lower = (each: Entity): Entity => ({
    ...each,
    properties: each.properties?.flatMap((field) => (field === keyField ? holder : own.includes(field) ? [] : field)),
  });
  const moves = own.map(({ id }) => ({ oldPath: [entityId, id], newPath: [entityId, keyField.id, id] }));
  return replaceFieldPaths(target, { ...model, collections: changeById(collections, entityId, lower) }, moves);
};

const withoutKeyField = (
  { target, model }: ModelOfTarget,
  parentPath: IdPath,
  field: Field,
  { propertiesRoot }: ContainerKeyConfig,
): Model => {
  // Removing the field would remove what stands below it, so that goes up first.
  const free = propertiesRoot ? liftFields({ target, model }, parentPath, field) : model;
  return withoutField({ target, model: free }, [...parentPath, field.id]);
};

/** Moves the fields below a key up, beside it. Links to them stay intact. */
const liftFields = (
  { target, model }: ModelOfTarget,
  parentPath: IdPath,
  { id: keyId, properties = [] }: Field,
): Model => {
  if (properties.length === 0) return model;

  const path = [...parentPath, keyId];
  // Emptied before the insertion, so that no field stands in two places under one id.
  const emptied = changeField(model, path, (key) => ({ ...key, properties: [] }));
  const lifted = insertFields(emptied, { parentPath }, properties);
  const moves = properties.map(({ id }) => ({ oldPath: [...path, id], newPath: [...parentPath, id] }));
  return replaceFieldPaths(target, lifted, moves);
};
