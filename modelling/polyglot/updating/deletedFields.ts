/*
 * Finds the fields that derived objects have deleted from what their source gives them, and can
 * take those deletions back. A derived object stores a deletion as a marked entry in its nested
 * referenceDiff, so both directions rely on the same walk through these entries. Finding returns
 * the source's own fields, keyed by the ids of the source's objects. Restoring takes field ids and
 * removes the marked entries, so that nothing hides these fields any longer.
 */
import type { Field, ReferenceDiff, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { getFieldPaths } from '../../../model/relationship.ts';
import { findFieldById } from '../../fieldIndex.ts';
import { filterRedundantReferenceDiff } from '../../references/editDiff.ts';
import { changeObjects, findDerivedObjects, getObjects, objectKinds } from '../links.ts';
import { findEmbeddedRelationships, type Source } from '../source.ts';

/**
 * The fields that were deleted from derived objects, by the ids of the source's objects, which still have them. Where
 * entities were embedded into each other, the model doesn't need the fields that joined them.
 */
export const findDeletedFields = (model: Model, source: Source): ReadonlyMap<Id, readonly Field[]> => {
  const derivedObjects = findDerivedObjects(model);
  const embedded = findEmbeddedRelationships(model, source);
  const needless = new Set(
    (source.model.relationships ?? [])
      .filter(({ id }) => embedded.has(id))
      .flatMap(({ parentField, childField }) => [...getFieldPaths(parentField), ...getFieldPaths(childField)])
      .map((path) => path.at(-1)),
  );
  const objects = objectKinds.flatMap((kind) => getObjects(source.model, kind));
  const found = objects.map((object): readonly [Id, readonly Field[]] => {
    // Several objects may derive from one source object, so a field that two of them deleted is
    // listed once.
    const ids = new Set(
      (derivedObjects.get(object.id) ?? []).flatMap(({ referenceDiff }) => listDeletedIds(referenceDiff)),
    );
    // An id drops out when it belongs to a joining field or isn't found in the source's object.
    return [object.id, [...ids].flatMap((id) => (needless.has(id) ? undefined : findFieldById(object, id)) ?? [])];
  });
  return new Map(found.filter(([, fields]) => fields.length > 0));
};

/**
 * Stops at a deleted entry, so a deleted parent gives one id and nothing from below it.
 */
const listDeletedIds = ({ properties = [], definitions }: ReferenceDiff = {}): readonly Id[] =>
  [...properties, ...(definitions?.properties ?? [])].flatMap((entry) =>
    entry.referenceDiffDeleted ? entry.id : listDeletedIds(entry),
  );

/** Brings back fields that were deleted from derived objects. */
export const restoreFields = (model: Model, ids: ReadonlySet<Id> | undefined): Model => {
  if (!ids?.size) return model;

  const restore = <Difference extends ReferenceDiff>(difference: Difference): Difference => {
    const { properties, definitions } = difference;
    return {
      ...difference,
      ...(properties && { properties: restoreIn(properties) }),
      ...(definitions?.properties && {
        definitions: { ...definitions, properties: restoreIn(definitions.properties) },
      }),
    };
  };
  // An entry goes only if it is marked as deleted and its id is asked for; others stay and are
  // searched further down.
  const restoreIn = (entries: NonNullable<ReferenceDiff['properties']>) =>
    entries.filter(({ id, referenceDiffDeleted }) => !(referenceDiffDeleted && ids.has(id))).map(restore);
  const restoreInObject = (object: TreeItem): TreeItem => {
    const { referenceDiff } = object;
    const isConcerned = listDeletedIds(referenceDiff).some((id) => ids.has(id));
    return referenceDiff && isConcerned
      ? filterRedundantReferenceDiff({ ...object, referenceDiff: restore(referenceDiff) })
      : object;
  };
  return changeObjects(model, (objects) => mapList(objects, restoreInObject));
};
