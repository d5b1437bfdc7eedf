import { atOnce, type Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Definition, Field } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getUsers } from '../external/copies.ts';
import { beginsWith, isSamePath } from '../itemPaths.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';
import { changeItemsAt, getStoredPath } from './changeItemAt.ts';
import { changeChildren, findChild, getChildren, isInForeignContent } from './fieldTree.ts';
import {
  createPathTest,
  type FieldAtPath,
  removeFromKeys,
  removeFromRelationships,
  removeFromViews,
} from './removeFieldUses.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';
import { copyDefinitionIntoEntity } from './polyglotItems.ts';
import { getReferencePaths, removeReferencePathFromDefinition, replaceReferencesInSlices } from './referenceUse.ts';

/** Removes a field with its relationships, its parts of keys and indexes, and the fields of views that show it. */
export const withoutField = (edited: ModelOfTarget, path: IdPath): Model => withoutFields(edited, [path]);

/**
 * Removes many fields. Fields without references from or to them are removed together, which takes hardly longer than
 * one.
 */
export const withoutFields = (edited: ModelOfTarget, paths: readonly IdPath[]): Model =>
  atOnce(withoutFieldsInSlices(edited, paths));

/** The same in slices, for definitions with thousands of users. */
export function* withoutFieldsInSlices({ target, model }: ModelOfTarget, paths: readonly IdPath[]): Sliced<Model> {
  const users = new Map(paths.map((path) => [path, findUsersAt(model, path)]));
  // References among them go, too. Where definitions refer to each other, replacing those as well would fill one
  // definition after the other with copies of copies.
  const isRemoved = createPathTest(paths.map((path) => getStoredPath(model, path)));
  const outside = [...users.values()].flatMap((each) => each.filter((user) => !isRemoved(user)));
  let rest = outside.length > 0 ? yield* replaceReferencesOf({ target, model }, outside, paths) : model;
  let together: FieldAtPath[] = [];
  const removeTogether = (): void => {
    if (together.length === 0) return;

    const byParent = Map.groupBy(together, ({ path }) => path.slice(0, -1).join());
    rest = changeItemsAt(
      removeUses(target, rest, together),
      [...byParent.values()].map((fields) => {
        const ids = new Set(fields.map(({ field }) => field.id));
        return {
          path: fields[0]?.path.slice(0, -1) ?? [],
          change: (parent) => ({ ...parent, properties: parent.properties?.filter(({ id }) => !ids.has(id)) ?? [] }),
        };
      }),
    );
    together = [];
  };

  // What refers to a definition goes before it: until then, its keys may name fields of the definition.
  const isUsed = (path: IdPath): boolean => Boolean(users.get(path)?.length);
  for (const path of paths.toSorted((one, other) => Number(isUsed(one)) - Number(isUsed(other)))) {
    yield;
    const field = findChild(rest, path);
    // It may have been removed with its parent.
    if (!field) continue;
    if (isUnrelated(rest, field, path)) {
      together.push({ field, path });
      continue;
    }
    removeTogether();
    const unlisted = getReferencePaths(field, path).reduce(removeReferencePathFromDefinition, rest);
    const unlinked = removeUses(target, unlisted, [{ field, path }]);
    rest = changeChildren(unlinked, path.slice(0, -1), (children) => children.filter(({ id }) => id !== field.id));
  }
  removeTogether();
  return rest;
}

const isUnrelated = (model: Model, field: Field, path: IdPath): boolean =>
  getStoredPath(model, path) === path &&
  !isInForeignContent(model, path.slice(0, -1)) &&
  getUsers(field).length === 0 &&
  getReferencePaths(field, path).length === 0;

const removeUses = (target: TargetConfigs, model: Model, fields: readonly FieldAtPath[]): Model => {
  const paths = fields.map(({ path }) => path);
  return removeFromKeys(target, removeFromViews(removeFromRelationships(model, paths), paths), fields);
};

/** Replaces all references to the definition at a path, or to something in it, by its content. */
export const replaceReferencesTo = ({ target, model }: ModelOfTarget, path: IdPath): Model => {
  const stored = getStoredPath(model, path);
  // References inside of the definition come last, so that the others copy it unchanged.
  const users = findUsersAt(model, path).toSorted(
    (left, right) => Number(beginsWith(left, stored)) - Number(beginsWith(right, stored)),
  );
  return atOnce(replaceReferencesOf({ target, model }, users, [path]));
};

/** Replaces these references, and all in their content that lead to the same definitions. */
function* replaceReferencesOf(
  { target, model }: ModelOfTarget,
  users: readonly IdPath[],
  definitions: readonly IdPath[],
): Sliced<Model> {
  const leadsThere = createPathTest(
    definitions.flatMap((path) => {
      const origin = getOriginOfDerived(model, path);
      return [getStoredPath(model, path), ...(origin ? [origin] : [])];
    }),
  );
  // The fields that are copied into a whole entity may refer to the definition once more.
  const entityIds = users.flatMap((user) => (user.length === 1 ? user : []));
  const copied = entityIds.reduce((changed, id) => copyDefinitionIntoEntity(target, changed, id), model);
  const fields = [
    ...entityIds.flatMap((id) => getChildren(copied, [id]).map((field) => [id, field.id])),
    ...users.filter((user) => user.length > 1),
  ];
  return yield* replaceReferencesInSlices({ target, model: copied }, fields, ({ refIdPath = [] }) =>
    leadsThere(refIdPath),
  );
}

const findUsersAt = (model: Model, path: IdPath): readonly IdPath[] => {
  const field = findChild(model, path);
  return field ? findUsers(model, field, path) : [];
};

/** The references that lead to a definition, or to something in it. Those of a derived entity aren't listed there. */
export const findUsers = (model: Model, field: Definition, path: IdPath): readonly IdPath[] => {
  const listed = getUsers(field);
  const origin = getOriginOfDerived(model, path);
  const entity = indexById(model.collections).get(path[0] ?? '');
  const shown = origin && entity && resolveEntityReferenceDiff({ model, reference: entity });
  if (!shown) return listed;

  const found = findAllReferences(shown, path.slice(0, 1))
    .filter(({ reference: { refIdPath = [] } }) => beginsWith(refIdPath, origin))
    .map((each) => each.path);
  return [...listed, ...found.filter((user) => !listed.some((each) => isSamePath(each, user)))];
};

/** For a definition that belongs to a derived entity: its path in the polyglot definition of that entity. */
const getOriginOfDerived = (model: Model, path: IdPath): IdPath | undefined => {
  const entity = indexById(model.collections).get(path[0] ?? '');
  const isDefinition = path.length > 3 && getItemByPath(model, path.slice(0, 3))?.type === 'definitions';
  return isReference(entity) && entity?.refIdPath && isDefinition ? [...entity.refIdPath, ...path.slice(2)] : undefined;
};
