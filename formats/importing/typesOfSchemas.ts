import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { digestStatement, findEntry } from '../../model/sourceDigest.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { listNotes, note, placeOf } from '../reading/objectNotes.ts';
import { listNames, withNamesOf } from './namesOfModel.ts';

// A database may have a type `status` in each schema, and XML Schemas one in each namespace, but definitions have no
// containers. So the second one has another name in the model, and stays the same type whichever of them the next file
// has.

/** The types of a file with the names that the model has for them, or with new ones where another schema has the name. */
export const nameTypesOfSchemas = (
  model: Model,
  existing: readonly Field[],
  read: readonly Definition[] = [],
): readonly Definition[] => {
  const known = existing.filter(getSchema);
  if (known.length === 0) return read;

  const owners = findOwners(model, known, read);
  const taken = new Set(known.flatMap(listNames));
  const nameApart = createNameChecker({ fieldKeyword: 'name', siblings: existing });
  return read.map((type) => {
    const own = owners.get(type);
    if (own) return withNamesOf(own, type);
    const { name = '' } = type;
    const schema = getSchema(type);
    if (!schema || !taken.has(name)) return type;
    return { ...type, name: nameApart(type.quorvelanMeta?.schemaOfType ? `${schema}_${name}` : name) };
  });
};

/** The model's types for those that were read, if both are known to be of the same schema. */
const findOwners = (
  model: Model,
  known: readonly Field[],
  read: readonly Definition[],
): ReadonlyMap<Definition, Field> => {
  const printPlace = (type: Field, name: string): string => `${getSchema(type)} ${name}`;
  const printName = (name: string): string => digestStatement(note('name', name));
  const inSource = known.flatMap((own) => {
    const noted = listNotes(model, own.id, placeOf('name')).map((notes) => findEntry(notes, placeOf('name')));
    const names = [...listNames(own), getPlainName(own)].map(printName);
    return [...noted, ...names].map((name) => [printPlace(own, name), own] as const);
  });
  const types = Map.groupBy(inSource, ([place]) => place);
  const owners = new Map<Definition, Field>();
  const taken = new Set<Field>();
  const match = (listSpellings: (type: Definition) => readonly string[]): void => {
    for (const type of read) {
      if (!getSchema(type) || owners.has(type)) continue;
      const found = listSpellings(type).flatMap((name) => types.get(printPlace(type, printName(name))) ?? []);
      const own = found.map(([, each]) => each).find((each) => !taken.has(each));
      if (own) owners.set(type, own);
      if (own) taken.add(own);
    }
  };
  match(listNames);
  match((type) => [getPlainName(type), `${getSchema(type)}_${getPlainName(type)}`]);
  return owners;
};

const getSchema = ({ quorvelanMeta }: TreeItem): string | undefined =>
  quorvelanMeta?.schemaOfType?.name ?? quorvelanMeta?.namespaceOfType;

/** Whether two types can be one. Nobody says a schema of those that people have made themselves. */
export const canShareSchema = (...types: readonly [TreeItem, TreeItem]): boolean => {
  const [one, other] = types.map((type) => getSchema(type)?.toLowerCase());
  return !one || !other || one === other;
};

/** The name without what was added to tell it apart. */
const getPlainName = (type: Field): string => {
  const { name = '' } = type;
  const beginning = `${getSchema(type)}_`;
  if (name.startsWith(beginning)) return name.slice(beginning.length);
  return type.quorvelanMeta?.namespaceOfType ? name.replace(/_\d+$/, '') : name;
};
