import { memoize } from '../../common/memoize.ts';
import type { Container } from '../../model/container.ts';
import type { Model } from '../../model/model.ts';
import { textOrEmpty } from '../../model/objects.ts';

/** The database in which a schema lies. One that names none belongs to that of all others. Empty if nothing tells it. */
export const getDatabaseName = (model: Model, schema?: Container): string =>
  readName(schema) || readName(model) || findOnlyDatabase(model.buckets ?? []);

/** Two databases may have a schema of one name. One that names no database lies in that of the others. */
export const groupByDatabase = (schemas: readonly Container[]): readonly (readonly Container[])[] => {
  const nameDatabase = (schema: Container): string => readName(schema).toLowerCase();
  const [first = ''] = schemas.map(nameDatabase).filter(Boolean);
  return [...Map.groupBy(schemas, (schema) => nameDatabase(schema) || first).values()];
};

const readName = (owner?: { readonly databaseName?: unknown }): string => textOrEmpty(owner?.databaseName).trim();

const findOnlyDatabase = memoize((schemas: readonly Container[]): string => {
  const active = schemas.filter(({ isActivated }) => isActivated !== false);
  const names = new Set(active.map(readName).filter(Boolean));
  const [name = ''] = names.size === 1 ? names : [];
  return name;
});
