import { mergeDeep } from '../../model/objects.ts';
import type { DescriptorsByType } from '../descriptors/fieldLevelConfig.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { jsonEntityKeywords } from '../types/jsonSchema/entityKeywords.ts';
import { createConfig, type JsonSchemaProps, type KeywordKinds } from '../types/jsonSchema/jsonSchemaProps.ts';

interface Sources {
  readonly entity: readonly PropertyDescriptor[];
  /** By type of field. */
  readonly structure: DescriptorsByType;
  /** What the folder says of schemas beyond its properties. */
  readonly additions: Partial<JsonSchemaProps> | undefined;
}

/** What schemas of a plugin's target may say: all that its entities and fields have. */
export const buildSchemaKeywords = ({ entity, structure, additions }: Sources): JsonSchemaProps => {
  const collectionProps = { ...keywordsOf(entity), ...jsonEntityKeywords };
  return addKeywords(createConfig({ collectionProps, propertiesByType: structure }), additions);
};

/** The same for a target that the application brings, and that a person gave more properties: those of `entity`. */
export const extendSchemaKeywords = (
  known: JsonSchemaProps | undefined,
  { entity, structure, additions }: Sources,
): JsonSchemaProps => {
  const fieldsTypes = known?.fieldsTypes ?? Object.keys(structure);
  const propertiesByType = Object.fromEntries(
    fieldsTypes.map((type) => {
      const own = [type, ...(namesOfTargets[type] ?? [])].find((name) => Object.hasOwn(structure, name));
      return [type, structure[own ?? ''] ?? []];
    }),
  );
  const all = createConfig({ collectionProps: keywordsOf(entity), propertiesByType });
  return addKeywords(addKeywords(all, known), additions);
};

/** Schemas may also call a target's types as JSON Schema does. */
const namesOfTargets: Readonly<Record<string, readonly string[]>> = {
  integer: ['numeric'],
  long: ['numeric'],
  number: ['numeric'],
  object: ['document', 'map'],
  array: ['list'],
};

const keywordsOf = (entity: readonly PropertyDescriptor[]): KeywordKinds =>
  createConfig({ collectionProps: {}, propertiesByType: { entity } }).fieldProps['entity'] ?? {};

const addKeywords = (known: JsonSchemaProps, additions: Partial<JsonSchemaProps> = {}): JsonSchemaProps => ({
  ...(mergeDeep(known, additions) as unknown as JsonSchemaProps),
  fieldsTypes: [...new Set([...known.fieldsTypes, ...(additions.fieldsTypes ?? [])])],
});
