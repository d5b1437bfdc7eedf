/*
 * Repairs the links between a model and its block of polyglot definitions, from both ends.
 * References in the collections are pointed at the definition that the block has for their `ref`,
 * and the lists of references that the definitions keep lose the entries whose reference no longer
 * exists. A model without that block comes back unchanged.
 */
import type { Definition, TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { without } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { getTopItems } from '../../../model/modelParts.ts';
import { withChanges } from '../../../model/objects.ts';
import { mapProperties } from '../../../model/treeWalks.ts';
import { indexFields } from '../../../modelling/fieldIndex.ts';
import {
  findAllReferences,
  mapReferencesInPropertiesAndDefinitions,
} from '../../../modelling/references/allReferences.ts';
import { isReferenceToPolyglot } from '../../../modelling/references/referenceKinds.ts';

/** Older files call a reference to a polyglot definition an external one. */
export const fixRefType = (model: Model): Model => {
  const { collections, vodaravoDefinitions: block } = model;
  if (!collections || !block) return model;

  const fix = <Item extends TreeItem>(reference: Item): Item => {
    const { ref = '', $ref } = reference;
    const path = indexFields(block).get(ref)?.path;
    // A reference that the index of the block doesn't know keeps its type and path.
    if (!path) return reference;
    // Only the last part of `$ref` is kept: `#/definitions/Address` becomes
    // `#external/definitions/Address`. A reference without `$ref` doesn't get one.
    return {
      ...reference,
      refType: 'vodaravo',
      refIdPath: [model.id, ...path],
      ...($ref && { $ref: `#external/definitions/${$ref.split('/').at(-1)}` }),
    };
  };
  return withChanges(model, { collections: mapReferencesInPropertiesAndDefinitions(collections, ['external'], fix) });
};

/** Removes references that are gone from the lists of polyglot definitions. */
export const cleanReferencesInPolyglotDefinitions = (model: Model): Model => {
  const { vodaravoDefinitions: block } = model;
  if (!block?.properties) return model;

  const references = getTopItems(model).flatMap((item) => [
    item,
    ...findAllReferences(item).map(({ reference }) => reference),
  ]);
  const ids = new Set(references.filter(isReferenceToPolyglot).map(({ id }) => id));
  // Only the last id of a path is compared, so the path of a reference that has moved within the
  // model stays listed.
  const isGone = (path: IdPath): boolean => !ids.has(path.at(-1) ?? '');
  const clean = (definition: Definition): Definition =>
    withChanges(definition, {
      definitionRefs: definition.definitionRefs && without(definition.definitionRefs, isGone),
    });

  return withChanges(model, {
    vodaravoDefinitions: withChanges(block, { properties: mapProperties(block.properties, clean) }),
  });
};
