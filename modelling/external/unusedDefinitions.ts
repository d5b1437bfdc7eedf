import type { Definition } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';

/**
 * Removes external definitions that have lost their last reference. One that never had any was added on purpose, and
 * stays.
 */
export const removeExternalDefinitionsWithoutReferences = (model: Model, before: Model): Model => {
  const { externalDefinitions: block } = model;
  if (!block?.properties || block === before.externalDefinitions) return model;

  const earlier = indexById(before.externalDefinitions?.properties);
  const isLeft = (definition: Definition) => !isUsed(definition) && isUsed(earlier.get(definition.id));
  return withChanges(model, {
    externalDefinitions: withChanges(block, { properties: without(block.properties, isLeft) }),
  });
};

export const isUsed = (definition: Definition | undefined): boolean =>
  Boolean(definition?.definitionRefs?.length) || (definition?.properties ?? []).some(isUsed);
