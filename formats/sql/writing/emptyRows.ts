/*
 * Collects a table's unique keys from the three places that can hold one: a single field, the
 * table's list of composite keys, and its unique indexes. One shared function works out the
 * condition for each. A key that gets a condition leaves its old place and joins the table's
 * indexes, while a key without one stays where it was. The result is a copy, or the given table
 * itself when nothing can apply.
 */
import type { TreeItem } from '../../../model/field.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { isBlank, listRows, omit, textOf } from '../../../model/objects.ts';
import { getFieldPaths } from '../../../model/relationship.ts';
import { getDialectRules } from '../../../modelling/columnTypes/dialectRules.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { relationshipsOf } from '../../../modelling/relationships/relationshipsOf.ts';
import type { DdlJob } from './provider.ts';
import type { Properties } from './sqlObjects.ts';

/**
 * The table as a database gets it that takes only one row without a value in a unique key, while the source of these
 * columns takes any number: the key is an index on the rows that have values. Foreign keys only refer to whole keys, so
 * theirs stay.
 */
export const withConditionalKeys = <Table extends TreeItem>(job: DdlJob, table: Table): Table => {
  const { properties = [], id, uniqueKey, Indxs } = table as Table & Properties;
  const open = indexById(properties.filter(({ required, quorvelanMeta }) => !required && quorvelanMeta?.repeatsEmpty));
  if (open.size === 0 || !getDialectRules(job.dialect).takesOneEmptyRow) return table;

  // Holds each referenced key as one string of sorted ids, so only the whole key matches: a
  // foreign key to column a alone doesn't hold back a unique key on a and b.
  const referred = new Set(
    relationshipsOf(job.model, id).flatMap(({ parentCollection, parentField }) =>
      parentCollection === id ? sortIds(getFieldPaths(parentField).flatMap((path) => path.at(-1) ?? [])) : [],
    ),
  );
  /** The condition under which rows are compared. Empty for a key that stays. */
  const findCondition = (parts: unknown): string => {
    const ids = listRows(parts).flatMap(({ keyId }) => textOf(keyId) ?? []);
    if (referred.has(sortIds(ids))) return '';
    // Only the open columns are tested. For a key on a required a and an open b, the condition
    // names b alone.
    const names = ids.flatMap((keyId) => open.get(keyId) ?? []).map(getNameInDatabase);
    return names.map((name) => `${job.provider.quoteName(name, { properties: table })} IS NOT NULL`).join(' AND ');
  };
  const toIndex = (row: Properties, indxKey: unknown): readonly Properties[] => {
    const indxFilterExpression = findCondition(indxKey);
    const columns = listRows(indxKey).flatMap(({ keyId }) => indexById(properties).get(textOf(keyId) ?? '') ?? []);
    const indxName = row['constraintName'] || ['UQ', ...[table, ...columns].map(getNameInDatabase)].join('_');
    return indxFilterExpression
      ? [{ id: row['id'], isActivated: row['isActivated'], indxName, uniqueIndx: true, indxKey, indxFilterExpression }]
      : [];
  };

  const listed = listRows(uniqueKey).map((row) => ({ row, index: toIndex(row, row['compositeUniqueKey']) }));
  // The field's options are spread after the made-up id, so an id of their own wins, and their
  // constraint name is used if there is one.
  const marked = new Map(
    properties.flatMap((field) => {
      const [options = {}] = listRows(field['uniqueKeyOptions']);
      const index =
        field.unique === true ? toIndex({ id: `${field.id} unique`, ...options }, [{ keyId: field.id }]) : [];
      return index.length > 0 ? [[field.id, index] as const] : [];
    }),
  );
  // An index that already has a filter keeps it unchanged, as does one that isn't unique.
  const indexes = listRows(Indxs).map((row) => {
    const isPlain = row['uniqueIndx'] === true && isBlank(row['indxFilterExpression']);
    const indxFilterExpression = isPlain ? findCondition(row['indxKey']) : '';
    return indxFilterExpression ? { ...row, indxFilterExpression } : row;
  });
  // A converted key must go from its field or key list, or the table would still get the strict
  // key beside the index.
  return {
    ...table,
    properties: mapList(properties, (field) =>
      marked.has(field.id) ? (omit(field, ['unique', 'uniqueKeyOptions']) as typeof field) : field,
    ),
    uniqueKey: listed.flatMap(({ row, index }) => (index.length > 0 ? [] : row)),
    Indxs: [...indexes, ...listed.flatMap(({ index }) => index), ...[...marked.values()].flat()],
  };
};

/**
 * Makes the order of columns irrelevant: both b, a and a, b give "a,b".
 */
const sortIds = (ids: readonly string[]): string => ids.toSorted().join();
