import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, omit } from '../../model/objects.ts';
import { contentKeys } from '../../model/propertyRoles.ts';
import { createNameChecker } from './uniqueNames.ts';

/**
 * Creates a function that gives the constraints and indexes of copied tables and columns new names. Databases want
 * these names to be unique in a schema, and not only in a table.
 */
export const createConstraintNamer = (model: Model): (<Item extends object>(copy: Item) => Item) => {
  // Most copies have no named constraints, so the model's names are only collected when they are needed.
  let makeUnique: ((name: string) => string) | undefined;

  return (copy) => mapNames(copy, (name) => (makeUnique ??= createCheckerOf(model))(name));
};

const createCheckerOf = ({ collections, vodaravoDefinitions }: Model): ((name: string) => string) => {
  const siblings: { id: string; name: string }[] = [];
  mapNames([collections, vodaravoDefinitions], (name) => {
    siblings.push({ id: name, name });
    return name;
  });
  return createNameChecker({ fieldKeyword: 'name', siblings });
};

const nameKeywords: ReadonlySet<string> = new Set([
  'constraintName',
  'defaultConstraintName',
  'chkConstrName',
  'indxName',
]);

/**
 * The keywords under which a column has its constraints. Their names belong to its table, as do the keys themselves. What
 * stands in the column, or is one of its types, may have others.
 */
export const listConstraintKeywords = (column: object): readonly string[] =>
  Object.entries(omit<object>(column, [...contentKeys, 'multipleTypes'])).flatMap(([keyword, value]) =>
    nameKeywords.has(keyword) || [value].flat().some((row) => isRecord(row) && Object.keys(row).some(isNameKeyword))
      ? keyword
      : [],
  );

const isNameKeyword = (keyword: string): boolean => nameKeywords.has(keyword);

/** Changes the names at any depth: a table has them in its rows, a column in its options. */
const mapNames = <Value>(value: Value, change: (name: string) => string): Value => {
  if (Array.isArray(value)) return mapList(value, (each) => mapNames(each, change)) as Value;
  if (!isRecord(value)) return value;

  let changed = value;
  for (const [key, own] of Object.entries(value)) {
    const next = nameKeywords.has(key) && typeof own === 'string' && own ? change(own) : mapNames(own, change);
    if (next !== own) changed = { ...changed, [key]: next };
  }
  return changed;
};
