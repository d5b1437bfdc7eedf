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
  const propertiesByType = { ...getNumberKinds(structure), ...structure };
  return addKeywords(createConfig({ collectionProps, propertiesByType }), additions);
};

/** Where a target has modes of one numeric type, schemas have types: what such a type says holds for each of them. */
const getNumberKinds = ({ multiple: _multiple, ...types }: DescriptorsByType): DescriptorsByType => {
  const kinds: Record<string, readonly PropertyDescriptor[]> = { integer: types['numeric'] ?? [] };
  for (const properties of Object.values(types)) {
    const modes = properties.find(({ fieldKeyword }) => fieldKeyword === 'mode')?.options ?? [];
    for (const mode of modes) {
      const kind = numberKinds.get(typeof mode === 'object' ? mode.value : mode);
      if (kind && !kinds[kind]?.length) kinds[kind] = properties;
    }
  }
  return kinds;
};

const numberKinds: ReadonlyMap<unknown, string> = new Map(
  Object.entries({
    integer: ['byte', 'short', 'long', 'count', 'bigint', 'varint', 'integer', 'smallint', 'integer32'],
    long: ['integer64'],
    number: ['double', 'scaled_float', 'half_float', 'float', 'decimal', 'decimal128'],
  }).flatMap(([kind, modes]) => modes.map((mode) => [mode, kind])),
);

/** The same for a target that the application brings, and that a person gave more properties: those of `entity`. */
export const extendSchemaKeywords = (
  known: JsonSchemaProps | undefined,
  { entity, structure, additions, newTypes }: Sources & { readonly newTypes: readonly string[] },
): JsonSchemaProps => {
  const fieldsTypes = known ? [...known.fieldsTypes, ...newTypes] : Object.keys(structure);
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
