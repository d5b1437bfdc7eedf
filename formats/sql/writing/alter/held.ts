import { findNames } from '../expressions.ts';
import { isActive } from '../lists.ts';
import type { Change, DdlJob, Table } from '../provider.ts';

/** A key, a check or an index: what a table has besides its columns, and what holds on to some of them. */
export interface Held {
  /** Empty where the database makes one up. */
  readonly name: string;
  /** Says all about it, so two of the same text are the same. */
  readonly statement: string;
  readonly isActivated: boolean;
  /** Its columns must be filled. */
  readonly isPrimaryKey: boolean;
  /** In small letters. */
  readonly columns: readonly string[];
  /** Those of them that an expression calls by their names. */
  readonly named: readonly string[];
  readonly drop: readonly Change[];
  readonly add: Change;
}

export const listHeld = (job: DdlJob, table: Table): readonly Held[] => {
  const { provider } = job;
  const constraints = [
    ...table.keys.map((key) => ({
      kind: key.keyType,
      columns: key.parts.map(({ name }) => name),
      constraint: provider.createKeyConstraint(key, table),
      demand: {
        kind: 'key' as const,
        tableId: table.id,
        name: key.name,
        columns: key.parts.filter(isActive).map(({ name }) => name),
      },
    })),
    ...table.checks.map((check) => ({
      kind: 'CHECK' as const,
      columns: [...findNames(check.expression)],
      constraint: provider.createCheckConstraint(check, table),
      demand: { kind: 'check' as const, tableId: table.id, name: check.name, expression: check.expression },
    })),
  ].map(({ kind, columns, constraint, demand }): Held => {
    const { name, statement, isActivated } = constraint;
    return {
      name,
      statement,
      isActivated,
      isPrimaryKey: kind === 'PRIMARY KEY',
      columns: inSmallLetters(columns),
      named: kind === 'CHECK' ? columns : [],
      drop: provider.dropConstraint({ kind, name, columns, isActivated }, table),
      add: {
        statement: provider.addConstraint(constraint, table),
        isActivated: isActivated && table.isActivated,
        demand,
      },
    };
  });
  const indexes = table.indexes.map((index): Held => {
    const statement = provider.createIndex(index, table);
    const columns = [...index.keys, ...index.include].map(({ name }) => name);
    const named = [...findNames(index.filterExpression)];
    const isUnique = index.properties['uniqueIndx'] === true && named.length === 0;
    const keys = index.keys.filter(isActive).map(({ name }) => name);
    return {
      name: index.name,
      statement,
      isActivated: index.isActivated,
      isPrimaryKey: false,
      // Only one that holds all columns names none.
      columns: inSmallLetters([...(columns.length > 0 ? columns : table.columns.map(({ name }) => name)), ...named]),
      named,
      drop: provider.dropIndex(index, table),
      add: {
        statement,
        isActivated: index.isActivated && table.isActivated,
        ...(isUnique && { demand: { kind: 'key', tableId: table.id, name: index.name, columns: keys } }),
      },
    };
  });
  return [...constraints, ...indexes.filter(({ statement }) => statement !== '')];
};

const inSmallLetters = (names: readonly string[]): readonly string[] => names.map((name) => name.toLowerCase());
