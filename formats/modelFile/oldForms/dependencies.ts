import { memoize } from '../../../common/memoize.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { mapList } from '../../../model/lists.ts';
import { mapFieldsBelow, mapTrees } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, isRecord, omit, ownValue } from '../../../model/objects.ts';

/**
 * A field lists the siblings that it needs. Older files have that list under `_dependencies`, and under `dependencies`
 * what JSON Schema has there: the lists of the field's children, by their names.
 */
export const fixInvalidDependencies = (model: Model): Model =>
  mapTrees(model, <Item extends TreeItem>(item: Item) => fixOnce(item) as Item);

/** Kept because versions of a model share most of their items. */
const fixOnce = memoize((item: TreeItem) => mapFieldsBelow(item, handleFieldDependencies));

const handleFieldDependencies = (field: Field): Field => {
  const { dependencies, _dependencies: former, properties } = field;
  if (former === undefined && !isRecord(dependencies)) return field;

  const own = [former, dependencies].find(Array.isArray);
  const isKept = own && (Array.isArray(dependencies) || !properties || own.length > 0);
  return {
    ...omit(field, ['dependencies', '_dependencies']),
    ...(isKept && { dependencies: own }),
    ...(properties && isRecord(dependencies) && handleChildDependencies(field, dependencies)),
  };
};

const handleChildDependencies = (
  { properties = [], dependentSchemas }: Field,
  byName: Readonly<Record<string, unknown>>,
): Partial<Field> => {
  const ids = new Map(properties.map(({ id, name }) => [name, id]));
  const schemas = Object.entries(byName).filter(([, needed]) => isRecord(needed));

  return {
    properties: mapList(properties, (child) => {
      const names = ownValue(byName, child.name ?? '');
      // The walk looks for the child's own list in this place first.
      return Array.isArray(names) ? { ...child, _dependencies: names.flatMap((name) => ids.get(name) ?? []) } : child;
    }),
    ...(schemas.length > 0 &&
      isBlank(dependentSchemas) && { dependentSchemas: JSON.stringify(Object.fromEntries(schemas), null, 2) }),
  };
};
