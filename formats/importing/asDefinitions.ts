/*
 * Moves what was read as entities into the definitions block of the model. Each entity becomes a
 * definition under its old id, with its own definitions beside it, and then every reference into
 * an entity is pointed at the new place. The result holds definitions alone, so the warnings about
 * views and relationships have to be drawn from the file's parts before they are replaced by this
 * result.
 */
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Field } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { pick } from '../../model/objects.ts';
import { convertEntityToField } from '../../modelling/convert/references.ts';
import { getChildType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { deleteRelationshipLinks } from '../../modelling/items/relationshipLinks.ts';
import { resetCompositeKey } from '../../modelling/keys/fieldKeys.ts';
import { createRefText } from '../../modelling/references/definitions.ts';
import type { ReadFile } from './channels.ts';
import type { ModelParts } from '../reading/reader.ts';

/**
 * Turns entities into definitions of the model, and adds their own definitions. Everything that only entities can have
 * is dropped: containers, views, relationships, composite keys.
 */
export const asDefinitions = (target: TargetConfigs, model: Model, parts: ModelParts): ModelParts => {
  const { collections = [], definitions = [] } = parts;
  const entities = indexById(collections);
  const blockPath = [model.id, model.definitions?.id ?? ''];

  const withDefinitionPath = (field: Field): Field => {
    const { refIdPath = [], refType, $ref = '' } = field;
    // A field without a reference has an empty path and ends here too, losing only its
    // relationship links.
    if (!entities.has(refIdPath[0] ?? '')) return deleteRelationshipLinks(field);

    // An internal path begins with the entity and its block, so [entity, block, address] becomes
    // [model, model's block, address]. Other paths keep the entity's id, which is now the id of a
    // definition. Of "#/definitions/address" only "address" remains for the new text.
    return {
      ...deleteRelationshipLinks(field),
      refType: 'model',
      refIdPath: [...blockPath, ...refIdPath.slice(refType === 'internal' ? 2 : 0)],
      $ref: createRefText('model', $ref.split('/').slice(2)),
    };
  };
  const converted = collections.flatMap((entity) => {
    const type = getChildType(target, entity.type === 'array' ? 'array' : 'document');
    const definition = resetCompositeKey(convertEntityToField({ target, entity, id: entity.id, type }));
    // The converted definition comes last, so its values win over the limits picked from the
    // entity.
    return [{ ...pick(entity, limits), ...definition }, ...(entity.definitions?.properties ?? [])];
  });

  // Definitions that were there before are mapped as well, since they may refer to an entity that
  // has just moved.
  return {
    definitions: [...definitions, ...converted].map((each) =>
      mapFieldsBelow(withDefinitionPath(each), withDefinitionPath),
    ),
  };
};

/** Limits of a document as a whole. */
const limits = ['minProperties', 'maxProperties', 'propertyNames', 'dependentSchemas', 'unevaluatedProperties'];

/** Adds a warning to the file for each view and relationship that can't become a definition. */
export const warnOfLostObjects = (file: ReadFile): ReadFile => {
  const { parts, warnings = [] } = file.result;
  const lost = Object.entries({ view: parts.views, relationship: parts.relationships }).flatMap(([kind, items = []]) =>
    items.map(({ name }) => ({
      message: getText('IMPORT___NO_PLACE_IN_DEFINITIONS', { kind, name }),
      skipped: kind,
      names: [name],
    })),
  );
  return { ...file, result: { ...file.result, warnings: [...warnings, ...lost] } };
};
