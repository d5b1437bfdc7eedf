import { mapValues } from '../../../common/records.ts';
import { isRecord } from '../../../model/objects.ts';
import { renameInExpression, hasRenamed, type Scope } from './renameInExpression.ts';
import { renamePath, getBelow, type Paths, UnclearRename, withKeys } from './paths.ts';
import { isNested } from './shape.ts';

/**
 * Renames fields in the query of a "$match" or the filter of an index. Fields are keys there, and values are constants,
 * even those that begin with a dollar sign.
 */
export const renameInQuery = (scope: Scope, query: unknown): unknown => {
  if (!isRecord(query)) return query;

  return withKeys(
    Object.entries(query).map(([key, value]) => {
      if (key === '$expr') return [key, renameInExpression(scope, value).value];
      if (key === '$jsonSchema') return [key, renameInSchema(scope.paths, value)];
      if (key.startsWith('$')) return [key, renameInOperators(scope, key, value)];
      return [renamePath(scope.paths, key), renameInCondition({ ...scope, paths: getBelow(scope.paths, key) }, value)];
    }),
  );
};

const renameInOperators = (scope: Scope, operator: string, value: unknown): unknown => {
  // The value is a program, which may use the old names.
  if (operator === '$where' && hasRenamed(scope, scope.paths)) throw new UnclearRename();
  return Array.isArray(value) ? value.map((each) => renameInQuery(scope, each)) : value;
};

/** The condition on one field. Documents that it compares with have the names of the documents in that field. */
const renameInCondition = (scope: Scope, condition: unknown): unknown => {
  if (Array.isArray(condition)) return condition.map((each) => renameInCondition(scope, each));
  if (!isRecord(condition) || scope.paths.size === 0) return condition;
  if (isNested(condition)) return renameInQuery(scope, condition);

  return mapValues(condition, (value, operator) =>
    (operator === '$elemMatch' ? renameInQuery : renameInCondition)(scope, value),
  );
};

const renameInSchema = (paths: Paths, schema: unknown): unknown => {
  if (Array.isArray(schema)) return schema.map((each) => renameInSchema(paths, each));
  if (!isRecord(schema)) return schema;

  return mapValues(schema, (value, keyword) => {
    if (keyword === 'required' && Array.isArray(value)) return value.map((name) => renamePath(paths, String(name)));
    if (keyword !== 'properties' || !isRecord(value)) return renameInSchema(paths, value);
    return withKeys(
      Object.entries(value).map(([name, each]) => [
        renamePath(paths, name),
        renameInSchema(getBelow(paths, name), each),
      ]),
    );
  });
};
