/*
 * Rewrites a filter so that its field names are those that hold now. Queries and conditions call
 * each other by turns: a query renames its keys, and each condition gets the paths below its
 * field, so depth in the filter matches depth in the document. Values stay constants except under
 * $expr, and a JSON schema has a walk of its own.
 */
import { mapValues } from '../../../common/records.ts';
import { isRecord } from '../../../model/objects.ts';
import { followInExpression, hasRenamed, type Scope } from './followInExpression.ts';
import { follow, getBelow, type Paths, UnclearRename, withKeys } from './paths.ts';
import { isNested } from './shape.ts';

/** What "$match" and the filters of indexes say: fields are keys, and values are constants, whatever they begin with. */
export const followInQuery = (scope: Scope, query: unknown): unknown => {
  if (!isRecord(query)) return query;

  // With address.city now called address.town, { address: { city: 'Rome' } } keeps its outer key,
  // and the condition, knowing city as town, becomes { town: 'Rome' }.
  return withKeys(
    Object.entries(query).map(([key, value]) => {
      if (key === '$expr') return [key, followInExpression(scope, value).value];
      if (key === '$jsonSchema') return [key, followInSchema(scope.paths, value)];
      if (key.startsWith('$')) return [key, followInOperators(scope, key, value)];
      return [follow(scope.paths, key), followInCondition({ ...scope, paths: getBelow(scope.paths, key) }, value)];
    }),
  );
};

/**
 * $and and $or list queries about the same document, so each goes back with the scope unchanged. A
 * value that is no list stays.
 */
const followInOperators = (scope: Scope, operator: string, value: unknown): unknown => {
  // It is a program.
  if (operator === '$where' && hasRenamed(scope, scope.paths)) throw new UnclearRename();
  return Array.isArray(value) ? value.map((each) => followInQuery(scope, each)) : value;
};

/** What is asked of one field. Documents that it is compared with have the names of those that it holds. */
const followInCondition = (scope: Scope, condition: unknown): unknown => {
  if (Array.isArray(condition)) return condition.map((each) => followInCondition(scope, each));
  // Without paths below the field, nothing in its condition can have another name.
  if (!isRecord(condition) || scope.paths.size === 0) return condition;
  if (isNested(condition)) return followInQuery(scope, condition);

  return mapValues(condition, (value, operator) =>
    (operator === '$elemMatch' ? followInQuery : followInCondition)(scope, value),
  );
};

const followInSchema = (paths: Paths, schema: unknown): unknown => {
  if (Array.isArray(schema)) return schema.map((each) => followInSchema(paths, each));
  if (!isRecord(schema)) return schema;

  return mapValues(schema, (value, keyword) => {
    // Names are values under "required" but keys under "properties"; other keywords speak of the
    // same level.
    if (keyword === 'required' && Array.isArray(value)) return value.map((name) => follow(paths, String(name)));
    if (keyword !== 'properties' || !isRecord(value)) return followInSchema(paths, value);
    return withKeys(
      Object.entries(value).map(([name, each]) => [follow(paths, name), followInSchema(getBelow(paths, name), each)]),
    );
  });
};
