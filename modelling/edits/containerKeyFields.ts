import type { Container } from '../../model/container.ts';
import type { Field } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import {
  addContainerLevelKeysToCollection,
  type ContainerKeyConfig,
  getContainerLevelKeyConfig,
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
import { withoutField } from './withoutField.ts';

/** Entities that have come into a container get its keys. A key field that they bring along takes the name it has here. */
export const withContainerKeys = ({ target, model }: ModelOfTarget, entityIds: Iterable<Id>): Model => {
  if (getContainerLevelKeyConfig(target).length === 0) return model;

  const ids = new Set(entityIds);
  const moves: PathChange[] = [];
  const collections = mapList(model.collections ?? [], (entity) => {
    const container = ids.has(entity.id) ? indexById(model.buckets).get(entity.bucketId ?? '') : undefined;
    if (!container || isReference(entity)) return entity;

    const keyed = addContainerLevelKeysToCollection({ target, entity, container });
    // A key may take the entity's fields below it.
    for (const { id } of entity.properties ?? []) {
      const newPath = indexFields(keyed).get(id)?.path ?? [];
      if (newPath.length > 2) moves.push({ oldPath: [entity.id, id], newPath });
    }
    return keyed;
  });
  return moves.length > 0 ? replaceFieldPaths(target, { ...model, collections }, moves) : { ...model, collections };
};

interface KeyOfContainer {
  readonly container: Container;
  readonly before: Container;
  readonly fieldKeyword: string;
}

/** Lets an entity follow a key of its container that got another name or type. */
export const applyKey = (
  { target, model }: ModelOfTarget,
  entityId: Id,
  { container, before, fieldKeyword }: KeyOfContainer,
): Model => {
  const key = getContainerLevelKeyConfig(target).find(
    (each) => fieldKeyword.slice(0, -'Name'.length) === each.fieldKeyword,
  );
  if (!key) return model;

  const value = container[fieldKeyword];
  const entity = indexById(model.collections).get(entityId);
  // The fields of a derived entity are reached through its definition.
  const parentPath = isReference(entity) ? [entityId, entity?.ref ?? ''] : [entityId];
  const field = getItemByPath(model, parentPath)?.properties?.find((each) => isKeyField(each, key));
  if (!value) return field ? withoutKeyField({ target, model }, parentPath, field, key) : model;

  const isType = fieldKeyword.endsWith('Type');
  // The first type of a key says nothing yet: the key is there once it has a name.
  if (isType && !before[fieldKeyword]) return model;

  const chosenType = container[`${key.fieldKeyword}Type`];
  const type = typeof chosenType === 'string' && chosenType ? chosenType : getDefaultType(target);
  const data = getFieldContainerLevelKeyProperties({ target, container, key, type });
  if (!field) {
    const made = key.entityType ? getPatternField({ target, type, data }) : getField({ target, type, data });
    return insertFields(model, { parentPath, index: 0 }, [made]);
  }
  return changeField(model, [...parentPath, field.id], (present) => {
    const typed = typeOf(present) === type ? present : changeFieldType({ target, field: present, type });
    return isType ? { ...typed, ...data } : { ...present, name: String(value) };
  });
};

/** Where the key stands above all other fields, those stay, and whatever leads to them goes on doing so. */
const withoutKeyField = (
  { target, model }: ModelOfTarget,
  parentPath: IdPath,
  field: Field,
  { propertiesRoot }: ContainerKeyConfig,
): Model => {
  const path = [...parentPath, field.id];
  const kept = propertiesRoot ? (field.properties ?? []) : [];
  if (kept.length === 0) return withoutField({ target, model }, path);

  const emptied = changeField(model, path, (key) => ({ ...key, properties: [] }));
  const lifted = insertFields(emptied, { parentPath }, kept);
  const moves = kept.map(({ id }) => ({ oldPath: [...path, id], newPath: [...parentPath, id] }));
  return withoutField({ target, model: replaceFieldPaths(target, lifted, moves) }, path);
};
