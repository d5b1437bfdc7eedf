import { memoize } from '../../../common/memoize.ts';
import type { Field } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { nameInSmallLetters } from '../../../modelling/items/idToNames.ts';

// A schema has only one type of a name. So what has that of another one isn't created, and its columns have the type
// behind it.

interface NamedTypes {
  /** The ids of the types that have their names, by these with their schemas. */
  readonly owners: ReadonlyMap<string, Id>;
  /** Types of tables that have the name of another one. */
  readonly repeated: ReadonlySet<Id>;
}

/** @param former the types that the database has already. They keep their names. */
export const nameTypes = (
  { buckets, collections = [], definitions }: Model,
  former: NamedTypes['owners'] = new Map(),
): NamedTypes => {
  const nameWithSchema = (type: Field, containerId: Id = ''): string => {
    const { bucketId = containerId, name = '' } = type.quorvelanMeta?.schemaOfType ?? {};
    const schema = indexById(buckets).get(bucketId);
    return `${schema ? nameInSmallLetters(schema) : name.toLowerCase()}.${nameInSmallLetters(type)}`;
  };
  const shared = definitions?.properties ?? [];
  const owners = new Map([...former, ...shared.map((type) => [nameWithSchema(type), type.id] as const)]);
  // Without a schema of its own, a type of the model is created for all tables that use it.
  const inAllSchemas = new Set(
    shared.flatMap((type) => (type.quorvelanMeta?.schemaOfType ? [] : nameInSmallLetters(type))),
  );
  const repeated = new Set<Id>();
  for (const { bucketId, definitions: own } of collections) {
    for (const type of own?.properties ?? []) {
      const name = nameWithSchema(type, bucketId);
      if ((owners.get(name) ?? type.id) !== type.id || inAllSchemas.has(nameInSmallLetters(type)))
        repeated.add(type.id);
      else owners.set(name, type.id);
    }
  }
  return { owners, repeated };
};

export const findRepeatedTypes = memoize((model: Model): ReadonlySet<Id> => nameTypes(model).repeated);
