import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { convertReferenceToCollection } from '../convert/references.ts';
import { keyListKinds } from '../keys/keyLinks.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { followMoves } from './followMoves.ts';
import { asOwnField } from '../polyglot/breakLink.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { addReferencePathToDefinition, followInKeys, removeReferencePathFromDefinition } from './referenceUse.ts';

/** Gives an entity the content of its definition for its own. From then on it is edited like any other. */
export const replaceCollectionByAttributes = (target: TargetConfigs, model: Model, id: Id): Model => {
  const entity = indexById(model.collections).get(id);
  const definition = entity && isReference(entity) ? getDefinitionByReference(entity, model) : undefined;
  if (!entity || !definition) return model;

  const { collection, idMap } = convertReferenceToCollection(entity, definition);
  const own = mapFieldsBelow(withoutKeyMarks(target, collection), asOwnField);
  const unused = removeReferencePathFromDefinition(model, [id]);
  const replaced = { ...unused, collections: changeById(model.collections ?? [], id, () => own) };
  const keyed = followInKeys({ target, model: replaced }, [id], idMap);
  return findAllReferences(collection).reduce(
    (changed, { path }) => addReferencePathToDefinition(changed, path),
    followMoves(target, keyed, [{ oldPath: [id, definition.id], newPath: [id], idMap }]),
  );
};

/** Under the keyword where an entity lists the parts of a key, a field says whether it is one. The definition was a field. */
const withoutKeyMarks = (target: TargetConfigs, entity: Entity): Entity => {
  const marks = getConfigStructureByItemAndCategory({ target, item: entity, category: 'collection' }).flatMap(
    ({ fieldType, fieldKeyword = '' }) =>
      (fieldType === 'group' || keyListKinds.has(fieldType)) && typeof entity[fieldKeyword] === 'boolean'
        ? fieldKeyword
        : [],
  );
  return omit(entity, marks);
};
