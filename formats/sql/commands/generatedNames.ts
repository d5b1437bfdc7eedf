/*
 * Gives unnamed constraints and indexes of one table the names that the database would have
 * chosen, so that a later statement can find them. The name that the statement uses decides the
 * naming scheme, and the scheme then applies to foreign keys, indexes, keys and checks in turn.
 * The results are written back into the shared table, its relationships and its indexes, so
 * callers do this before they search by name.
 */
import type { DdlProperties, ParsedTable } from '../parsedDdl.ts';
import { findNames } from '../writing/expressions.ts';
import { liftKeysOfColumns } from './columnKeys.ts';
import { isSameName } from './namedObjects.ts';
import { getColumnsOfIndex, type Table } from './script.ts';

/**
 * PostgreSQL and MySQL give names to constraints without one, and later statements use them: `t_a_key`, `t_ibfk_1`.
 * Once a script does, all constraints of that kind in the table get these names.
 */
export const addGeneratedNames = (table: Table, wanted: string): void => {
  const describe = findWayOfNaming(table, wanted);
  if (!describe) return;
  // Keys written at a column must be in the lists of the table before `data` is read below, or
  // they would get no name.
  liftKeysOfColumns(table);

  const { data, tableContent } = table.current;
  const { primaryKey = [], uniqueKey = [], chkConstr = [] } = data;
  // Collects the given names of all kinds first, so that no generated name can collide with one
  // that is given further on.
  const taken = new Set<unknown>([
    ...[...primaryKey, ...uniqueKey].map((key) => key['constraintName']),
    ...chkConstr.map((check) => check['chkConstrName']),
    ...table.relationships.map(({ relationship }) => relationship.name),
    ...table.indexes.map(({ index }) => index.data['indxName']),
  ]);
  const getName = (given: unknown, kind: Kind, columns: readonly string[] = []): string | undefined => {
    if (typeof given === 'string' && given) return given;
    // Counts up until a name is free: two unnamed unique keys on `a` in table `t` become `t_a_key`
    // and `t_a_key1`.
    for (let count = 0; ; count += 1) {
      const name = describe(kind, columns, count);
      // The check for undefined keeps this loop finite. Kinds that the scheme doesn't name give
      // undefined for any count, and undefined is usually in `taken` already because of the
      // unnamed constraints.
      if (name !== undefined && taken.has(name)) continue;
      taken.add(name);
      return name;
    }
  };
  /** A check is named after its column if it uses only one. */
  const getColumns = ({ constrExpression }: DdlProperties): readonly string[] => {
    // `a > 0` in table `t` leads to `t_a_check`, whereas `a > b` uses two columns and leads to
    // `t_check`.
    const names = findNames(String(constrExpression));
    const columns = tableContent.rows.map(({ name }) => name).filter((name) => names.has(name.toLowerCase()));
    return columns.length === 1 ? columns : [];
  };

  for (const related of table.relationships) {
    const { name, childFields } = related.relationship;
    related.relationship = { ...related.relationship, name: getName(name, 'fkey', childFields) };
  }
  // Indexes come before unique keys, so where both are named after a column `a`, the index gets
  // `a` and the key `a_2`. An empty name, as copied indexes have, counts as none.
  for (const indexed of table.indexes) {
    const { index } = indexed;
    const indxName = getName(index.data['indxName'], 'idx', getColumnsOfIndex(index.data));
    indexed.index = { ...index, data: { ...index.data, indxName } };
  }
  table.current = {
    ...table.current,
    data: {
      ...data,
      primaryKey: primaryKey.map((key) => ({ ...key, constraintName: getName(key['constraintName'], 'pkey') })),
      uniqueKey: uniqueKey.map((key) => ({
        ...key,
        constraintName: getName(key['constraintName'], 'key', key.compositeUniqueKey),
      })),
      chkConstr: chkConstr.map((check) => ({
        ...check,
        chkConstrName: getName(check['chkConstrName'], 'check', getColumns(check)),
      })),
    },
  };
};

/**
 * These words double as the endings of PostgreSQL's names, so changing one changes the generated
 * names.
 */
type Kind = 'pkey' | 'key' | 'fkey' | 'check' | 'idx';

/** Nothing for a kind that doesn't get such names. */
type Describe = (kind: Kind, columns: readonly string[], count: number) => string | undefined;

const findWayOfNaming = ({ current }: Table, wanted: string): Describe | undefined => {
  const { tableName, formerNames = [], tableContent } = current;
  // Former names count too, since a rename of the table leaves its constraints as they were: after
  // `t` becomes `c`, the key is still `t_pkey`.
  const owner = [tableName, ...formerNames.map(({ name }) => name)].find((name) =>
    isNamedAfter({ tableName: name }, wanted),
  );
  if (owner !== undefined && /_(?:ibfk|chk)_\d+$/i.test(wanted)) {
    const words: Partial<Record<Kind, string>> = { fkey: 'ibfk', check: 'chk' };
    // Numbers start at 1 here, so count 0 gives `t_ibfk_1`. Kinds without a word stay unnamed.
    return (kind, _, count) => words[kind] && `${owner}_${words[kind]}_${count + 1}`;
  }
  if (owner !== undefined && /_(?:pkey|key|fkey|check|idx)\d*$/i.test(wanted)) {
    // Count 0 adds nothing, as `0 || ''` is empty; the next ones add 1, 2 and so on without an
    // underscore.
    return (kind, columns, count) => [owner, ...columns, kind].join('_') + (count || '');
  }
  // MySQL names an index after its first column.
  if (!tableContent.rows.some(({ name }) => isSameName(name, wanted))) return undefined;
  return (kind, [first = ''], count) =>
    kind === 'key' || kind === 'idx' ? `${first}${count ? `_${count + 1}` : ''}` : undefined;
};

/**
 * The underscore is part of the comparison, so `t_key` is named after `t` but `total_key` isn't.
 */
export const isNamedAfter = ({ tableName }: Pick<ParsedTable, 'tableName'>, name: string): boolean =>
  isSameName(name.slice(0, tableName.length + 1), `${tableName}_`);
