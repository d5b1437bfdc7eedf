import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { createOriginFinder, listNames, withNamesOf } from './namesOfModel.ts';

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

  const groupOf = (type: TreeItem): string => String(getSchema(type));
  const findOrigin = createOriginFinder(model, known, { incoming: read, groupOf });
  const findNamesake = (type: Definition): Field | undefined =>
    known.find((own) => groupOf(own) === groupOf(type) && listNames(own).includes(type.name ?? ''));
  const taken = new Set(known.flatMap(listNames));
  const nameApart = createNameChecker({ fieldKeyword: 'name', siblings: existing });
  return read.map((type) => {
    const own = getSchema(type) && (findOrigin(type) ?? findNamesake(type));
    if (own) return withNamesOf(own, type);
    const { name = '' } = type;
    const schema = getSchema(type);
    if (!schema || !taken.has(name)) return type;
    return { ...type, name: nameApart(type.quorvelanMeta?.schemaOfType ? `${schema}_${name}` : name) };
  });
};

const getSchema = ({ quorvelanMeta }: TreeItem): string | undefined =>
  quorvelanMeta?.schemaOfType?.name ?? quorvelanMeta?.namespaceOfType;

/** Whether two types can be one. Nobody says a schema of those that people have made themselves. */
export const canShareSchema = (...types: readonly [TreeItem, TreeItem]): boolean => {
  const [one, other] = types.map((type) => getSchema(type)?.toLowerCase());
  return !one || !other || one === other;
};
