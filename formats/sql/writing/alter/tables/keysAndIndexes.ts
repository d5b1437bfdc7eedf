import { findNames, withoutSpelling } from '../../expressions.ts';
import { listActiveNames } from '../../lists.ts';
import type { Change, DdlJob } from '../../provider.ts';
import type { Constraint, Index, Key, Properties, Table } from '../../sqlObjects.ts';
import { type ColumnPair, needsFilling, needsValues, repeatsValue } from '../common/columnPairs.ts';

/** A key, a check or an index: a part of a table that uses some of its columns. */
export interface KeyOrIndex {
  /** Empty if the database generates one. */
  readonly name: string;
  /** The complete definition in one spelling: two with the same text are the same. */
  readonly statement: string;
  readonly isActivated: boolean;
  /** Whether its columns must have values. */
  readonly isPrimaryKey: boolean;
  /** The names of its columns in small letters. */
  readonly columns: readonly string[];
  /** The names of its columns that are used in an expression. */
  readonly named: readonly string[];
  /** The columns of a key or a unique index, to which foreign keys can refer. */
  readonly referable?: readonly string[] | undefined;
  /** Set for checks on the same columns with generated names: they can only be removed together. */
  readonly twins?: string | undefined;
  readonly drop: readonly Change[];
  readonly add: Change;
}

/** Creates a function that tells whether a primary key has to wait until a person has filled its columns. */
export const createFillCheck = ({ provider }: DdlJob, table: Table, pairs: readonly ColumnPair[]) => {
  const unfilled = new Set(
    provider.canRequireValues(table)
      ? []
      : pairs.flatMap((pair) => (needsValues(pair, provider) ? (pair.new?.name.toLowerCase() ?? []) : [])),
  );
  return ({ isActivated, isPrimaryKey, columns }: KeyOrIndex): boolean =>
    isActivated && isPrimaryKey && columns.some((name) => unfilled.has(name));
};

/**
 * Creates a function that finds the columns for which the rows that there are break a key: these have no values yet in
 * them, or all have the same.
 * @param old the existing keys, by the new names of their columns
 */
export const createRepetitionSearch = (
  { provider }: DdlJob,
  pairs: readonly ColumnPair[],
  old: readonly KeyOrIndex[],
) => {
  const list = (test: typeof needsFilling): ReadonlySet<string> =>
    new Set(pairs.flatMap((pair) => (test(pair, provider) ? (pair.new?.name.toLowerCase() ?? []) : [])));
  const [empty, repeated] = [list(needsFilling), list(repeatsValue)];
  const keys = old.filter(({ isActivated, referable }) => isActivated && referable);
  return ({ isActivated, isPrimaryKey, referable, columns }: KeyOrIndex): readonly string[] => {
    if (!isActivated || !referable) return [];
    const others = new Set(columns.filter((name) => !repeated.has(name)));
    // With the columns of another key, it is unique in any case.
    const isUnique = !provider.enforcesKeys || keys.some((key) => key.columns.every((name) => others.has(name)));
    return columns.filter((name) => (isPrimaryKey && empty.has(name)) || (!isUnique && repeated.has(name)));
  };
};

/** The list in which the model has it, and its row there. */
export interface PlaceInModel {
  readonly list: 'primaryKey' | 'uniqueKey' | 'chkConstr' | 'Indxs';
  readonly row: Properties;
}

export const listKeysAndIndexes = (job: DdlJob, table: Table): readonly (KeyOrIndex & PlaceInModel)[] => [
  ...table.keys.map((key) => ({ ...describeKey(job, table, key), ...placeKey(key) })),
  ...table.checks.map((check) => ({
    ...describeConstraint(job, table, {
      kind: 'CHECK',
      constraint: job.provider.createCheckConstraint(check, table),
      columns: [...findNames(check.expression)],
    }),
    list: 'chkConstr' as const,
    row: check.properties,
  })),
  ...table.indexes
    .map((index) => ({ ...describeIndex(job, table, index), list: 'Indxs' as const, row: index.properties }))
    .filter(({ statement }) => statement !== ''),
];

const placeKey = ({ keyType, properties: row }: Key): PlaceInModel => ({
  list: keyType === 'PRIMARY KEY' ? 'primaryKey' : 'uniqueKey',
  row,
});

const describeKey = (job: DdlJob, table: Table, key: Key): KeyOrIndex => {
  const columns = key.parts.map(({ name }) => name);
  const keys = listActiveNames(key.parts);
  return describeConstraint(job, table, {
    kind: key.keyType,
    constraint: job.provider.createKeyConstraint(key, table),
    identity: job.provider.createKeyConstraint(withDefaults(key), table).statement,
    columns,
    members: keys,
  });
};

/**
 * The key with default options. Scripts of the database say that a primary key is clustered, and a person's model may
 * not.
 */
const withDefaults = (key: Key): Key =>
  key.keyType === 'PRIMARY KEY' ? { ...key, properties: { clustered: true, ...key.properties } } : key;

interface ConstraintOfTable {
  readonly kind: Key['keyType'] | 'CHECK';
  readonly constraint: Constraint;
  /** A more complete text than the statement, where that may leave something out. */
  readonly identity?: string;
  readonly columns: readonly string[];
  /** Those that the database has in it, if some are switched off. */
  readonly members?: readonly string[];
}

const describeConstraint = (
  { provider }: DdlJob,
  table: Table,
  { kind, constraint, identity = constraint.statement, columns, members = columns }: ConstraintOfTable,
): KeyOrIndex => {
  const { name, isActivated } = constraint;
  const isCheck = kind === 'CHECK';
  const own = table.columns.map((column) => column.name).filter((each) => columns.includes(each.toLowerCase()));
  const write = (): string => {
    // All its columns are switched off.
    if (!isCheck && members.length === 0) return '';
    // Without a name, nothing else would stop a second run.
    const mayBeThere = isActivated && kind === 'UNIQUE' && name === '';
    return mayBeThere
      ? provider.addMissingKey(constraint, { kind, columns: isCheck ? own : members }, table)
      : provider.addConstraint(constraint, table);
  };
  return {
    name,
    statement: withoutSpelling(identity),
    isActivated,
    isPrimaryKey: kind === 'PRIMARY KEY',
    columns: inSmallLetters(columns),
    named: isCheck ? columns : [],
    referable: isCheck ? undefined : members,
    twins: isCheck && name === '' ? JSON.stringify(own) : undefined,
    drop: provider.dropConstraint({ kind, name, columns: isCheck ? own : members, isActivated }, table),
    add: { statement: write(), isActivated: isActivated && table.isActivated },
  };
};

const describeIndex = ({ provider }: DdlJob, table: Table, index: Index): KeyOrIndex => {
  const statement = provider.createIndex(index, table);
  const columns = [...index.keys, ...index.include].map(({ name }) => name);
  const named = [...findNames(index.filterExpression)];
  const isUnique = index.properties['uniqueIndx'] === true;
  const isReferable = isUnique && !index.filterExpression;
  const keys = listActiveNames(index.keys);
  return {
    name: index.name,
    statement: withoutSpelling(statement),
    isActivated: index.isActivated,
    isPrimaryKey: false,
    // Only an index on all columns lists none.
    columns: inSmallLetters([...(columns.length > 0 ? columns : table.columns.map(({ name }) => name)), ...named]),
    named,
    referable: isReferable ? keys : undefined,
    drop: provider.dropIndex(index, table),
    add: { statement, isActivated: index.isActivated && table.isActivated },
  };
};

const inSmallLetters = (names: readonly string[]): readonly string[] => names.map((name) => name.toLowerCase());
