import { mergeDeep } from '../../model/objects.ts';
import type { DescriptorsByType } from '../descriptors/fieldLevelConfig.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { jsonEntityKeywords } from '../types/jsonSchema/entityKeywords.ts';
import { createConfig, type JsonSchemaProps, type KeywordKinds } from '../types/jsonSchema/jsonSchemaProps.ts';

interface Sources {
  readonly entity: readonly PropertyDescriptor[];
  /** Descriptors by type of field. */
  readonly structure: DescriptorsByType;
  /** Additional settings of the folder for schemas. */
  readonly additions: Partial<JsonSchemaProps> | undefined;
}

/** The keywords in schemas of a plugin's target: all properties of its entities and fields. */
export const buildSchemaKeywords = ({ entity, structure, additions }: Sources): JsonSchemaProps => {
  const collectionProps = { ...keywordsOf(entity), ...jsonEntityKeywords };
  const propertiesByType = { ...getNumberKinds(structure), ...structure };
  return addKeywords(createConfig({ collectionProps, propertiesByType }), additions);
};

/** If a target has one numeric type with modes, schemas have several types, each with the properties of that one. */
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

/** The same for a built-in target with additional properties: those of `entity`. */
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

/** Schemas may also use JSON Schema's names for a target's types. */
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
