import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Definitions, Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, getNewGuid, type Id, type IdMap, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById, mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick, withChanges } from '../../model/objects.ts';
import { copyNotesOfFields } from '../../model/sourceDigest.ts';
import { referenceOnlyKeys } from '../../model/propertyRoles.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { convertReferenceToAttribute, withOpenEnd } from '../convert/references.ts';
import { isSamePath } from '../itemPaths.ts';
import { renewIds } from '../items/duplicate.ts';
import { getRelationshipLinks } from '../items/relationshipLinks.ts';
import { hasCompositeKey, resetEntityKeys } from '../keys/fieldKeys.ts';
import { findWayToKey } from '../keys/keyFieldNames.ts';
import { type KeyRow, mapAllKeyRows } from '../keys/keyLinks.ts';
import { markKeyFieldsInModel } from '../keys/markKeyFields.ts';
import { getDefinitionByReference, getItemByPath, isReference } from '../navigation.ts';
import type { PathChange } from '../paths/rewritePaths.ts';
import { findAllReferences, isListedUser } from '../references/allReferences.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';
import { isExternalReference } from '../references/referenceKinds.ts';
import { createUsageSearch } from '../references/usage.ts';
import { getStoredPath } from './changeItemAt.ts';
import { changeField, changeFields, findChild, getParent } from './fieldTree.ts';
import { replaceMovedPaths } from './replaceMovedPaths.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';
import { changeShownItem } from './shownItems.ts';

/** Lists the reference at a path among the users of its definition. */
export const addReferencePathToDefinition = (model: Model, referencePath: IdPath): Model =>
  changeUsers(model, findUse(model, referencePath, true));

/** Removes the reference at a path from the users of its definition. */
export const removeReferencePathFromDefinition = (model: Model, referencePath: IdPath): Model =>
  changeUsers(model, findUse(model, referencePath, false));

/** A reference that its definition is to list from now on, or no more. */
interface Use {
  readonly path: IdPath;
  readonly definitionPath: IdPath;
  readonly isListed: boolean;
}

const findUse = (model: Model, path: IdPath, isListed: boolean): readonly Use[] => {
  // A whole entity, view or container may be a reference, too.
  const reference = path.length === 1 ? getItemByPath(model, path) : findChild(model, path);
  return reference && isListedUser(reference)
    ? [{ path: getStoredPath(model, path), definitionPath: reference.refIdPath, isListed }]
    : [];
};

/** Each definition gets its list once: it may have thousands of users. */
const changeUsers = (model: Model, uses: readonly Use[]): Model => {
  const byDefinition = Map.groupBy(uses, ({ definitionPath }) => definitionPath.join('/'));
  return changeFields(
    model,
    [...byDefinition.values()].map((own) => ({
      path: own[0]?.definitionPath ?? [],
      change: (definition) => withUses(definition as Definition, own),
    })),
  );
};

const withUses = (definition: Definition, uses: readonly Use[]): Definition => {
  const { definitionRefs = [] } = definition;
  const byLastId = Map.groupBy(uses, ({ path }) => path.at(-1));
  const findMeant = (path: IdPath): Use | undefined =>
    byLastId.get(path.at(-1))?.find((use) => isSamePath(use.path, path));
  const known = new Set(definitionRefs.map(findMeant));
  const added = uses.filter((use) => use.isListed && !known.has(use) && findMeant(use.path) === use);
  const left = definitionRefs.filter((path) => findMeant(path)?.isListed ?? true);

  return added.length === 0 && left.length === definitionRefs.length
    ? definition
    : { ...definition, definitionRefs: [...left, ...added.map(({ path }) => path)] };
};

/** The paths of the field, if it is a reference, and of all references below it. */
export const getReferencePaths = (field: TreeItem, path: IdPath): readonly IdPath[] => [
  ...(isReference(field) ? [path] : []),
  ...findAllReferences(field, path.slice(0, -1)).map((found) => found.path),
];

/** Puts the content of the definition in place of a reference. */
export const replaceReferenceByAttributes = (
  target: TargetConfigs,
  model: Model,
  path: IdPath,
  takenIds?: Set<Id>,
): Model => {
  const left = removeReferencePathFromDefinition(model, path);
  const replaced = putContentInField({ target, model: left }, path, undefined, takenIds);
  if (!replaced) return model;

  const { idMap, newPath } = replaced.replacement;
  const copies = Object.fromEntries(Object.entries(idMap).filter(([, id]) => id !== newPath.at(-1)));
  const noted = copyNotesOfFields(
    replaced.model,
    [...newPath.slice(0, 1), ...replaced.replacement.oldPath.slice(-1)],
    copies,
  );
  const redirected = redirectLinks({ target, model: noted }, [replaced.replacement]);
  return getReferencePaths(replaced.content, path).reduce(addReferencePathToDefinition, redirected);
};

/** A model in which a reference has been replaced by its content, while links still lead to the reference. */
export interface Replaced {
  readonly model: Model;
  readonly content: TreeItem;
  readonly replacement: Replacement;
}

/** Links to the definition's fields through the reference, which are to lead to the copies. */
export interface Replacement extends PathChange {
  readonly idMap: IdMap;
  /** Whether the reference had the marks of keys for all that it showed. */
  readonly isInKey?: boolean;
}

/**
 * Replaces a reference by a copy of its definition's content. The fields get new ids, since other references show the
 * same definition: whoever does the same has the same fields.
 */
export const putContentInField = (
  { target, model }: ModelOfTarget,
  path: IdPath,
  fit = (content: Field): Field => content,
  /** All ids of the model. Whoever does this for many references collects them once, and new ones are added. */
  takenIds: Set<Id> = collectIds(model),
): Replaced | undefined => {
  const reference = findChild(model, path);
  if (!reference || !isReference(reference)) return undefined;

  // A definition that contains itself has this very reference among its fields, so the content gets another id.
  const shown = { ...fit(convertReferenceToAttribute(target, reference, model)), id: reference.ref ?? '' };
  const createId = (id: Id): Id => {
    const own = getAssociatedId(id, reference.id);
    const newId = takenIds.has(own) ? getNewGuid() : own;
    takenIds.add(newId);
    return newId;
  };
  const { item, idMap } = renewIds(shown, { id: reference.id, createId });
  const isInKey = hasCompositeKey(reference);
  const content = { ...(isInKey ? resetEntityKeys(item) : item), ...getRelationshipLinks(reference) };
  const newPath = getStoredPath(model, path);
  return {
    model: changeField(model, path, () => content),
    content,
    replacement: { oldPath: [...newPath, shown.id], newPath, idMap, isInKey },
  };
};

/**
 * Redirects paths, keys and their marks from replaced references to the copies, in one pass for all of them. No
 * replaced reference may stand inside of another.
 */
export const redirectLinks = ({ target, model }: ModelOfTarget, replacements: readonly Replacement[]): Model => {
  const redirected = replaceMovedPaths(target, model, replacements);
  const findUsers = createUsageSearch(target, model);
  const findEntityIds = ({ newPath }: Replacement): readonly Id[] =>
    newPath[0] === model.id ? findUsers(newPath) : newPath.slice(0, 1);
  const byEntity = Map.groupBy(
    replacements.flatMap((replacement) => findEntityIds(replacement).map((id) => ({ id, idMap: replacement.idMap }))),
    ({ id }) => id,
  );
  const replaceKeyIds = (entity: Entity): Entity => {
    const copies = Map.groupBy(
      (byEntity.get(entity.id) ?? []).flatMap(({ idMap }) => Object.entries(idMap)),
      ([keyId]) => keyId,
    );
    const findCopy = (keyId: Id): Id | undefined =>
      copies.get(keyId)?.find(([, copyId]) => !hasEarlierUse(redirected, entity, keyId, copyId))?.[1];
    return copies.size > 0 ? withKeyIds({ target, model: redirected }, entity, findCopy) : entity;
  };
  const keyed = withChanges(redirected, {
    collections: redirected.collections && mapList(redirected.collections, replaceKeyIds),
  });

  const marked = new Set(replacements.flatMap(({ isInKey, newPath }) => (isInKey ? newPath.slice(0, 1) : [])));
  return [...marked].reduce((changed, id) => markAgain({ target, model: changed }, id), keyed);
};

/** Whether a key names the use of the definition that stands before the copies. A key always means the first use. */
const hasEarlierUse = (model: Model, entity: Entity, keyId: Id, copyId: Id): boolean => {
  const fields = resolveEntityReferenceDiff({ model, reference: entity })?.properties;
  const other = findWayToKey({ fields, keyId, model });
  const copy = findWayToKey({ fields, keyId: copyId, model });
  const fork = other.findIndex(({ item }, depth) => item.id !== copy[depth]?.item.id);

  return (other[fork]?.index ?? Infinity) < (copy[fork]?.index ?? Infinity);
};

const markAgain = ({ target, model }: ModelOfTarget, entityId: Id): Model => {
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

/** Replaces ids of fields in the keys of the entity that a path begins with. */
export const replaceIdsInKeys = ({ target, model }: ModelOfTarget, [entityId = '']: IdPath, idMap: IdMap): Model =>
  withChanges(model, {
    collections:
      model.collections &&
      changeById(model.collections, entityId, (each) => withKeyIds({ target, model }, each, (id) => idMap[id])),
  });

export const withKeyIds = (
  { target, model }: ModelOfTarget,
  entity: Entity,
  findNew: (keyId: Id) => Id | undefined,
): Entity => {
  const change = (row: KeyRow): KeyRow => {
    // Paths have followed already.
    const [ownId = row.keyId] = row.path?.slice(-1) ?? [];
    if (row.path) return ownId === row.keyId ? row : { ...row, keyId: ownId ?? '' };
    const newId = row.keyId && findNew(row.keyId);
    return newId ? { ...row, keyId: newId } : row;
  };
  return changeShownItem(model, entity, (item) =>
    mapAllKeyRows({ target, item, category: 'collection', change }),
  ) as Entity;
};

/**
 * Replaces certain references at or below these paths by their content, and those in that content as well. It works
 * level by level, since each search for links to replaced references reads the whole model, and in slices, since a
 * definition may have thousands of users.
 */
export function* replaceReferencesInSlices(
  { target, model }: ModelOfTarget,
  paths: readonly IdPath[],
  isMeant: (reference: TreeItem) => boolean,
): Sliced<Model> {
  const takenIds = collectIds(model);
  function* replaceIn(present: Model, places: readonly ContentPlace[]): Sliced<Model> {
    let changed = present;
    const replacements: Replacement[] = [];
    const uses: Use[] = [];
    const unfolded: ContentPlace[] = [];

    for (const { path: each, passed } of places.flatMap((place) => findReferences(present, place))) {
      // References in replaced content aren't listed among the users of their definitions yet.
      const isListed = passed.size === 0;
      yield;
      const reference = findChild(changed, each);
      if (!reference || !isMeant(reference)) {
        if (!isListed) uses.push(...findUse(changed, each, true));
        continue;
      }
      if (isListed) uses.push(...findUse(changed, each, false));
      const before = changed;
      // The content of a definition that contains itself ends at the second round.
      const isEnd = passed.has(reference.ref);
      const endHere = (content: Field): Field => withoutFields(before, each, content);
      const replaced = putContentInField({ target, model: before }, each, isEnd ? endHere : undefined, takenIds);
      if (!replaced) continue;

      changed = replaced.model;
      replacements.push(replaced.replacement);
      if (!isEnd) unfolded.push({ path: each, passed: new Set([...passed, reference.ref]) });
    }
    yield;
    const listed = changeUsers(changed, uses);
    yield;
    return replacements.length > 0
      ? yield* replaceIn(redirectLinks({ target, model: listed }, replacements), unfolded)
      : listed;
  }

  return yield* replaceIn(
    model,
    paths.map((path) => ({ path, passed: new Set() })),
  );
}

interface ContentPlace {
  readonly path: IdPath;
  /** The definitions whose content has been put there. */
  readonly passed: ReadonlySet<Id | undefined>;
}

const findReferences = (model: Model, { path, passed }: ContentPlace): readonly ContentPlace[] => {
  const field = findChild(model, path);
  return field ? getReferencePaths(field, path).map((each) => ({ path: each, passed })) : [];
};

const withoutFields = (model: Model, path: IdPath, content: Field): Field => {
  // The definition may be a reference itself.
  const shown: Partial<Field> = (isReference(content) ? getParent(model, path) : content) ?? {};

  return withOpenEnd({
    ...omit(content, referenceOnlyKeys),
    ...pick(shown, ['childType']),
    type: shown.type ?? 'string',
    properties: [],
  });
};

/**
 * Gives a copied reference its own copy of an external definition: each can then be refreshed by itself, and pointed to
 * another place in the file.
 */
export const duplicateExternalDefinition = (model: Model, referencePath: IdPath): Model => {
  const reference = findChild(model, referencePath);
  const definition = reference && getDefinitionByReference(reference, model, 'stored');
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
