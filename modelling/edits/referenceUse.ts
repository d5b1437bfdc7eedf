import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Definitions, Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id, type IdMap, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick } from '../../model/objects.ts';
import { convertReferenceToAttribute } from '../convert/references.ts';
import { isSamePath } from '../itemPaths.ts';
import { renewIds } from '../items/duplicate.ts';
import { getRelationshipLinks } from '../items/relationshipLinks.ts';
import { hasCompositeKey, leaveCompositeKeys } from '../keys/fieldKeys.ts';
import { type KeyRow, mapKeyRows } from '../keys/keyLinks.ts';
import { markKeyFieldsInModel } from '../keys/markKeyFields.ts';
import { getDefinitionByReferenceWithoutReferenceDiffResolving, getItemByPath, isReference } from '../navigation.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { referenceOnlyKeys } from '../references/referenceKeys.ts';
import { isExternalReference } from '../references/referenceKinds.ts';
import { getStoredPath } from './changeItemAt.ts';
import { changeField, findChild, getParent } from './fieldTree.ts';
import { followMoves } from './followMoves.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';
import { changeShownItem } from './shownItems.ts';

/** Notes in a definition that the reference at a path points to it: whoever changes it must know whom it concerns. */
export const addReferencePathToDefinition = (model: Model, referencePath: IdPath): Model => {
  const path = getStoredPath(model, referencePath);

  return changeUsers(model, findUser(model, referencePath), (users) =>
    users.some((user) => isSamePath(user, path)) ? users : [...users, path],
  );
};

/** A reference that is gone, or about to go, is no user of its definition any more. */
export const removeReferencePathFromDefinition = (model: Model, referencePath: IdPath): Model =>
  changeUsers(model, findUser(model, referencePath), (users) =>
    users.filter((user) => !isSamePath(user, getStoredPath(model, referencePath))),
  );

/** A whole entity, view or container may be a reference, too. */
const findUser = (model: Model, path: IdPath): TreeItem | undefined =>
  path.length === 1 ? getItemByPath(model, path) : findChild(model, path);

const changeUsers = (
  model: Model,
  reference: TreeItem | undefined,
  change: (users: readonly IdPath[]) => readonly IdPath[],
): Model => {
  // Entities are referred to as well, but don't list who does.
  if (!isReference(reference) || !reference?.refIdPath || reference.refType === 'collectionReference') return model;

  return changeField(model, reference.refIdPath, (definition: Definition) => {
    const { definitionRefs = [] } = definition;
    const users = change(definitionRefs);
    return users.length === definitionRefs.length ? definition : { ...definition, definitionRefs: users };
  });
};

/** The paths of the field, if it is a reference, and of all references below it. */
export const getReferencePaths = (field: TreeItem, path: IdPath): readonly IdPath[] => [
  ...(isReference(field) ? [path] : []),
  ...findAllReferences(field, path.slice(0, -1)).map((found) => found.path),
];

/**
 * Puts the content of the definition in place of a reference. Its fields get ids of their own: other references show
 * the same definition.
 */
export const replaceReferenceByAttributes = (target: TargetConfigs, model: Model, path: IdPath): Model => {
  const reference = findChild(model, path);
  if (!reference || !isReference(reference)) return model;

  // A definition that contains itself has this very reference among its fields: that one needs another id.
  const content = { ...convertReferenceToAttribute(target, reference, model), id: reference.ref ?? '' };
  const { item, idMap } = renewIds(content, { id: reference.id });
  // The reference has carried the marks of keys for all that it showed.
  const isInKey = hasCompositeKey(reference);
  const field = { ...(isInKey ? leaveCompositeKeys(item) : item), ...getRelationshipLinks(reference) };
  const replaced = changeField(removeReferencePathFromDefinition(model, path), path, () => field);
  // What led to the definition's fields through this reference leads to the copies.
  const followed = followMoves(target, replaced, [{ oldPath: [...path, reference.ref ?? ''], newPath: path, idMap }]);
  const keyed = followInKeys({ target, model: followed }, path, idMap);
  const marked = isInKey ? markAgain({ target, model: keyed }, path) : keyed;
  return getReferencePaths(field, path).reduce(addReferencePathToDefinition, marked);
};

const markAgain = ({ target, model }: ModelOfTarget, [entityId = '']: IdPath): Model => {
  const entity = indexById(model.collections).get(entityId);
  const owners = [
    ['collection', entity],
    ['bucket', indexById(model.buckets).get(entity?.bucketId ?? '')],
  ] as const;

  return owners.reduce(
    (changed, [category, after]) =>
      after ? markKeyFieldsInModel(changed, { target, category, before: undefined, after }) : changed,
    model,
  );
};

/** The keys of the entity that a path begins with name fields by their new ids. */
export const followInKeys = ({ target, model }: ModelOfTarget, [entityId = '']: IdPath, idMap: IdMap): Model => {
  const change = (row: KeyRow): KeyRow => (row.keyId && idMap[row.keyId] ? { ...row, keyId: idMap[row.keyId] } : row);
  const { collections } = model;

  return collections
    ? {
        ...model,
        collections: changeById(
          collections,
          entityId,
          (entity) =>
            changeShownItem(model, entity, (item) =>
              mapKeyRows({ target, item, category: 'collection', change }),
            ) as Entity,
        ),
      }
    : model;
};

/** The definitions of one entity are unknown to all others: a field that came from there takes their content along. */
export const leaveInternalDefinitions = (target: TargetConfigs, model: Model, path: IdPath): Model => {
  const [ownerId] = getStoredPath(model, path);

  return replaceReferences(
    { target, model },
    path,
    ({ refType, refIdPath }) => refType === 'internal' && refIdPath?.[0] !== ownerId,
  );
};

/** Puts content in the place of certain references at a path or below it, also of those that this content has. */
export const replaceReferences = (
  { target, model }: ModelOfTarget,
  path: IdPath,
  isMeant: (reference: TreeItem) => boolean,
): Model => {
  const replaceAt = (present: Model, place: IdPath, passed: ReadonlySet<Id | undefined>): Model => {
    const field = findChild(present, place);

    return (field ? getReferencePaths(field, place) : []).reduce((changed, each) => {
      const reference = findChild(changed, each);
      if (!reference || !isMeant(reference)) return changed;

      const replaced = replaceReferenceByAttributes(target, changed, each);
      if (!passed.has(reference.ref)) return replaceAt(replaced, each, new Set([...passed, reference.ref]));
      // A definition that contains itself has no end.
      const shown: Partial<Field> = getParent(replaced, each) ?? {};
      return changeField(replaced, each, (content) => ({
        ...omit(content, referenceOnlyKeys),
        ...pick(shown, ['childType']),
        type: shown.type ?? 'string',
        properties: [],
      }));
    }, present);
  };

  return replaceAt(model, path, new Set());
};

/**
 * Gives a copied reference a copy of its definition from another file: each use of that can be refreshed, and pointed
 * to another place in the file, by itself.
 */
export const duplicateExternalDefinition = (model: Model, referencePath: IdPath): Model => {
  const reference = findChild(model, referencePath);
  const definition = reference && getDefinitionByReferenceWithoutReferenceDiffResolving(reference, model);
  const { externalDefinitions } = model;
  if (!isExternalReference(reference) || !definition || !externalDefinitions) return model;

  const copy: Definition = { ...definition, id: getNewGuid(), definitionRefs: [referencePath] };
  const block: Definitions = { ...externalDefinitions, properties: [...(externalDefinitions.properties ?? []), copy] };
  const refIdPath = [model.id, block.id, copy.id];
  return changeField({ ...model, externalDefinitions: block }, referencePath, (field) => ({
    ...field,
    ref: copy.id,
    refIdPath,
  }));
};
