import { memoize } from '../../common/memoize.ts';
import type { Extended, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, omit, pick } from '../../model/objects.ts';
import { contentKeys, relationshipEndKeys } from '../../model/propertyRoles.ts';
import { resolveDiffOfTree } from '../../model/referenceDiff.ts';
import { isReference } from '../../modelling/navigation.ts';
import { createDerivedObject } from '../../modelling/polyglot/updating/derivedObjects.ts';
import { getSurroundings } from '../../modelling/polyglot/updating/ownWork.ts';
import { changeObjects, getOriginId, type ObjectDefinition, type ObjectKind } from '../../modelling/polyglot/links.ts';

// In memory, containers, views, relationships and annotations from a polyglot model have all their values. In a file
// they are references, which may only have their differences, so that other programs can read them.

const isOnlyNamed = (kind: ObjectKind): boolean => kind !== 'collection' && kind !== 'modelDefinition';

/** The model with its derived objects, and all entities that refer to a definition, as in a file. */
export const markDerivedObjects = (model: Model): Model => {
  const isDerived = Boolean(model.vodaravoDefinitions?.properties?.length);
  return changeObjects(model, (objects, kind) => {
    if (kind === 'collection') return mapList(objects, addNamePath);
    return isDerived && isOnlyNamed(kind) ? mapList(objects, mark) : objects;
  });
};

/** Other programs find the definition of an entity by another key than that of a field. */
const addNamePath = memoize((entity: TreeItem): TreeItem =>
  isReference(entity) && entity.$ref ? ({ ...entity, refNamePath: entity.$ref } as Extended<TreeItem>) : entity,
);

const removeNamePath = (entity: TreeItem): TreeItem => {
  const { refNamePath, ...own } = entity as Extended<TreeItem>;
  if (typeof refNamePath !== 'string') return entity;
  return own.$ref === undefined ? { ...own, $ref: refNamePath } : own;
};

/** The type of an annotation in a file says what it looks like. */
const mark = memoize((object: TreeItem): TreeItem =>
  getOriginId(object) && !['annotation', 'rectangle'].includes(object.type ?? '')
    ? { ...object, type: 'reference' }
    : object,
);

/** The model with its derived objects as in memory, for files that have all their values. */
export const unmarkDerivedObjects = (model: Model): Model => {
  const definitions = indexById(model.vodaravoDefinitions?.properties);
  const unmark = (object: TreeItem): TreeItem => {
    const definition = isReference(object) ? definitions.get(getOriginId(object) ?? '') : undefined;
    return definition ? { ...omit(object, ['type']), ...pick(definition, ['type']) } : object;
  };
  return changeObjects(model, (objects, kind) => {
    if (kind === 'collection') return mapList(objects, removeNamePath);
    return isOnlyNamed(kind) ? mapList(objects, unmark) : objects;
  });
};

/** In files of earlier versions, derived objects only have what differs from their definitions. */
export const completeDerivedObjects = (model: Model): Model => {
  const definitions = indexById(model.vodaravoDefinitions?.properties);
  const complete = (object: TreeItem): TreeItem => {
    const definition = isReference(object) ? definitions.get(getOriginId(object) ?? '') : undefined;
    if (!definition) return object;

    const shown = resolveDiffOfTree(definition, object.referenceDiff) as ObjectDefinition;
    const own = omit(object, [
      'type',
      'referenceDiff',
      ...keysOfEmptyPlace.filter((key) => isBlank(getProperty(object, key))),
    ]);
    return { ...createDerivedObject(shown, object.id, getSurroundings(model)), ...own };
  };
  return changeObjects(model, (objects, kind) => (isOnlyNamed(kind) ? mapList(objects, complete) : objects));
};

/** References only have these for their place. */
const keysOfEmptyPlace = [...contentKeys, ...relationshipEndKeys];
