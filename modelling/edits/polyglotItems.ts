import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';
import { getProperty, omit } from '../../model/objects.ts';
import { convertReferenceToAttributeByDefinition, convertReferenceToEntity } from '../convert/references.ts';
import { listNames } from '../items/idToNames.ts';
import { keyListKinds } from '../keys/keyLinks.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { asOwnField } from '../polyglot/breakLink.ts';
import { findAllReferences } from '../references/allReferences.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';
import {
  addReferencePathToDefinition,
  redirectLinks,
  removeReferencePathFromDefinition,
  type Replaced,
} from './referenceUse.ts';

/** Copies the content of an entity's definition into the entity, which is edited like any other from then on. */
export const copyDefinitionIntoEntity = (target: TargetConfigs, model: Model, id: Id): Model => {
  const replaced = putContentInEntity({ target, model: removeReferencePathFromDefinition(model, [id]) }, id);
  if (!replaced) return model;

  return findAllReferences(replaced.content).reduce(
    (changed, { path }) => addReferencePathToDefinition(changed, path),
    redirectLinks({ target, model: replaced.model }, [replaced.replacement]),
  );
};

export const putContentInEntity = (
  { target, model }: ModelOfTarget,
  id: Id,
  /** Callers that do this for many entities, each in a model of its own, pass the ids once. */
  takenIds = listIds(model),
): Replaced | undefined => {
  const entity = indexById(model.collections).get(id);
  const definition = entity && isReference(entity) ? getDefinitionByReference(entity, model, 'shown') : undefined;
  if (!entity || !definition) return undefined;

  const { content: shown, path } = openChain({ target, model }, definition);
  const { collection, idMap } = convertReferenceToEntity(entity, shown, (each) => takenIds.has(each));
  const content = mapFieldsBelow(withoutKeyMarks(target, collection), asOwnField);
  return {
    model: { ...model, collections: changeById(model.collections ?? [], id, () => content) },
    content,
    replacement: { oldPath: [id, ...path], newPath: [id], idMap },
  };
};

/**
 * The ids to avoid. A model that was derived from this one may have brought the ids that the entity's fields would get.
 */
export const listIds = (model: Model): Set<Id> => new Set(listNames(getTopItems(model)).map(([id]) => id));

/** A definition may refer to another one itself, and has its fields from there. */
const openChain = (
  { target, model }: ModelOfTarget,
  definition: Definition,
  above: IdPath = [],
): { readonly content: Definition; readonly path: IdPath } => {
  const path = [...above, definition.id];
  const next = isReference(definition) ? getDefinitionByReference(definition, model, 'shown') : undefined;
  if (!next || path.includes(next.id)) return { content: definition, path };

  const opened = openChain({ target, model }, next, path);
  const content = convertReferenceToAttributeByDefinition({
    target,
    reference: definition,
    definition: opened.content,
  });
  return { content, path: opened.path };
};

/**
 * Removes the marks of key fields from what was a field: in an entity, the same keywords hold the lists of the keys'
 * parts.
 */
const withoutKeyMarks = (target: TargetConfigs, entity: Entity): Entity => {
  const marks = getConfigStructureByItemAndCategory({ target, item: entity, category: 'collection' }).flatMap(
    ({ fieldType, fieldKeyword = '' }) =>
      (fieldType === 'group' || keyListKinds.has(fieldType)) && typeof getProperty(entity, fieldKeyword) === 'boolean'
        ? fieldKeyword
        : [],
  );
  return omit(entity, marks);
};
