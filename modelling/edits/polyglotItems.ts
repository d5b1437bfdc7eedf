import type { TargetConfigs } from '../../config/target.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import { convertReferenceToCollection } from '../convert/references.ts';
import { getDefinitionByReference, getDefinitionByReferenceWithoutReferenceDiffResolving } from '../navigation.ts';
import { replaceFieldPaths } from '../paths/rewritePaths.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { getNotDuplicatedValues } from '../references/generateDiff.ts';
import { resolveVodaravoReferenceByDefinition } from '../references/polyglot.ts';
import { isVodaravoReference } from '../references/referenceKinds.ts';
import type { AnyItem } from '../../model/field.ts';
import { addReferencePathToDefinition, removeReferencePathFromDefinition } from './referenceUse.ts';

/**
 * Lets an edit work on an entity, view or container as it is shown. One whose content comes from a polyglot model keeps
 * of its groups (indexes, keys, users) only the rows in which it differs, so that the others go on following that
 * model.
 */
export const changeShownItem = (model: Model, item: AnyItem, change: (item: AnyItem) => AnyItem): AnyItem => {
  const definition = isVodaravoReference(item)
    ? getDefinitionByReferenceWithoutReferenceDiffResolving(item, model)
    : undefined;
  if (!definition) return change(item);

  const shown: AnyItem = { ...resolveVodaravoReferenceByDefinition(item, definition), type: 'reference' };
  const changed = change(shown);
  const keys = [...new Set([...Object.keys(shown), ...Object.keys(changed)])].filter(
    (key) => changed[key] !== shown[key],
  );

  return keys.reduce((reference, key): AnyItem => {
    if (!isGroup(changed[key] ?? shown[key])) {
      return Object.hasOwn(changed, key) ? { ...reference, [key]: changed[key] } : omit(reference, [key]);
    }
    const rows = getNotDuplicatedValues({ [key]: changed[key] ?? [] }, { [key]: definition[key] ?? [] });
    return { ...reference, referenceDiff: { ...omit(reference.referenceDiff ?? {}, [key]), ...rows } };
  }, item);
};

/** Gives an entity the content of its polyglot definition for its own. From then on it is edited like any other. */
export const replaceCollectionByAttributes = (target: TargetConfigs, model: Model, id: Id): Model => {
  const entity = indexById(model.collections).get(id);
  const definition = entity && isVodaravoReference(entity) ? getDefinitionByReference(entity, model) : undefined;
  if (!entity || !definition) return model;

  const { collection, idMap } = convertReferenceToCollection(entity, definition);
  const unused = removeReferencePathFromDefinition(model, [id]);
  const replaced = { ...unused, collections: changeById(model.collections ?? [], id, () => collection) };
  return findAllReferences(collection).reduce(
    (changed, { path }) => addReferencePathToDefinition(changed, path),
    replaceFieldPaths(target, replaced, [{ oldPath: [id, definition.id], newPath: [id], idMap }]),
  );
};
