import { getSnippet } from '../../../config/registry/snippets.ts';
import type { SnippetField, TargetConfigs } from '../../../config/target.ts';
import { textOf } from '../../../model/objects.ts';
import { mapJsonSchema, toPointerStep, type JsonSchema } from '../../jsonSchema/jsonSchema.ts';

/**
 * Fits references to targets with a fixed structure of definitions, whose parts are folders instead of schemas. Their
 * scripts have ".../schemas/Pet" where a schema has ".../schemas/properties/Pet".
 */
export const cleanUpStructuresReferences = (target: TargetConfigs, schema: JsonSchema): JsonSchema => {
  const structures = getSnippet(target, 'definitions').properties;
  if (!structures) return schema;

  return mapJsonSchema(schema, (node) => {
    const [scope, block, ...steps] = textOf(node['$ref'])?.split('/') ?? [];
    if (scope !== '#model' && scope !== '#') return node;

    return { ...node, $ref: [scope, block, ...skipStructures(steps, structures)].join('/') };
  });
};

const skipStructures = (steps: readonly string[], structures: readonly SnippetField[] = []): readonly string[] => {
  const [step = '', keyword, ...rest] = steps;
  const structure = structures.find(({ name = '' }) => toPointerStep(name) === step);

  return structure && keyword === 'properties' ? [step, ...skipStructures(rest, structure.properties)] : steps;
};
