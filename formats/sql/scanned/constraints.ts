import type { DdlProperties } from '../parsedDdl.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { type DdlCommand, relate, type TableConstraint } from '../commands/commands.ts';
import { type Clause, type Clauses, columnDefault, readLeadingClauses, sets } from './clauses.ts';
import type { Cursor } from './cursor.ts';
import { harmlessStates } from './dialects/standard.ts';
import type { InTableReading } from './elements.ts';
import { readKeyList, readKeyPart } from './indexes.ts';
import { locate, toStandardSql } from './reading.ts';

interface Constrained extends InTableReading {
  /** The column whose definition contains the constraint. */
  readonly column?: string;
}

interface NamedConstraint extends Constrained {
  readonly name: string | undefined;
}

/** Reads a key, a check, a foreign key or a default with a name. Nothing if none begins here. */
export const readConstraint = (cursor: Cursor, within: Constrained): readonly DdlCommand[] | undefined => {
  const isNamed = cursor.takes('CONSTRAINT');
  if (!isNamed && !readers.has(cursor.word)) return undefined;
  cursor.takes('IF NOT EXISTS');
  // H2 writes the schema before the name.
  const name = isNamed && !readers.has(cursor.word) ? cursor.path().at(-1) : undefined;
  // Elsewhere KEY may be part of another clause: PARTITION KEY.
  if (cursor.word === 'KEY' && !within.reading.dialect.indexWords?.includes('KEY')) return undefined;
  // In the definition of a column, a default without a name is a plain clause.
  if (cursor.word === 'DEFAULT' && within.column !== undefined && !name) return undefined;

  const read = readers.get(cursor.word);
  return read ? read(cursor, { ...within, name }) : [];
};

type ReadConstraint = (cursor: Cursor, constraint: NamedConstraint) => readonly DdlCommand[];

const readKey: ReadConstraint = (cursor, { reading, table, column, name }) => {
  // In the definition of a column, KEY alone means the primary key.
  const isPrimary = cursor.takes('PRIMARY') || cursor.word === 'KEY';
  cursor.takes('UNIQUE');
  cursor.takesOne(['KEY', 'INDEX']);
  cursor.takes('IF NOT EXISTS');
  const read =
    column === undefined ? readKeyList(cursor, reading) : readKeyOfColumn(cursor, reading.dialect.index, column);
  const { parts, options } = read;
  const constraintName = name ?? options['indxName'];
  if (parts.some(({ isExpression }) => isExpression)) {
    return [
      { type: 'addTableIndex', ...table, data: { ...options, indxName: constraintName, unique: true, indxKey: parts } },
    ];
  }

  const columns = parts.map((part) => part.name);
  const descending = parts.filter(({ type }) => type === 'descending').map((part) => part.name);
  // Where keys can be clustered, a primary key is, unless it says otherwise.
  const clustered = options['clusteredIndx'] ?? ('CLUSTERED' in reading.dialect.index ? isPrimary : undefined);
  const key = {
    id: getNewGuid(),
    ...options,
    constraintName,
    clustered,
    ...(descending.length > 0 && { descending }),
    ...(parts.some(({ prefixLength }) => prefixLength) && { prefixLength: true }),
  };
  const data: TableConstraint = isPrimary
    ? { kind: 'primaryKey', data: { ...key, compositePrimaryKey: columns } }
    : { kind: 'uniqueKey', data: { ...key, compositeUniqueKey: columns } };
  return [{ type: 'addTableConstraint', ...table, data }];
};

/**
 * Reads a key in the definition of a column. Clauses behind it belong to the column again, such as a COMMENT. SQL
 * Server allows the table's key there without a comma, so a list of columns may follow.
 */
const readKeyOfColumn = (cursor: Cursor, clauses: Clauses, name: string): ReturnType<typeof readKeyList> => {
  const options = cursor.word.endsWith('CLUSTERED') ? readLeadingClauses(cursor, clauses) : {};
  const listed = cursor.list().map(readKeyPart);
  return { parts: listed.length > 0 ? listed : [{ name, type: 'ascending' }], options };
};

const readCheck: ReadConstraint = (cursor, { reading, table, name }) => {
  cursor.skip();
  const constrNotForReplication = cursor.takes('NOT FOR REPLICATION');
  const expression = cursor.group()?.rest() ?? readOpenCondition(cursor);
  const data = {
    id: getNewGuid(),
    chkConstrName: name,
    constrExpression: toStandardSql(expression, reading),
    constrEnforcement: cursor.takesOne(['NOT ENFORCED', 'ENFORCED']) ?? '',
    ...(constrNotForReplication && { constrNotForReplication }),
  };
  return [{ type: 'addTableConstraint', ...table, data: { kind: 'chkConstr', data } }];
};

/** H2's `check role in ('a', 'b')` has no brackets. It ends where the words no longer form a comparison. */
const readOpenCondition = (cursor: Cursor): string => {
  const start = cursor.at;
  return cursor.textUntil(
    () => cursor.at > start && !comparesAt(cursor, -1) && !comparesAt(cursor, 0) && cursor.peek()?.kind !== 'group',
  );
};

/** Whether the token at this distance stands between two values. */
export const comparesAt = (cursor: Cursor, ahead: number): boolean => {
  const token = cursor.peek(ahead);
  if (token?.word === 'NOT') {
    return cursor.peek(ahead - 1)?.word === 'IS' || negated.has(cursor.peek(ahead + 1)?.word ?? '');
  }
  return token?.kind === 'sign' || comparing.has(token?.word ?? '');
};

const negated = new Set(['IN', 'LIKE', 'BETWEEN']);
const comparing = new Set([...negated, 'IS', 'AND', 'OR']);

const readForeignKey: ReadConstraint = (cursor, { reading, table, column, name }) => {
  cursor.takes('FOREIGN KEY');
  cursor.takes('IF NOT EXISTS');
  const indexName = cursor.word === 'REFERENCES' ? undefined : cursor.name();
  const listed = readNames(cursor);
  if (!cursor.takes('REFERENCES')) return [];
  cursor.takesOne(['WITH NO CHECK OPTION', 'WITH CHECK OPTION']);

  // Without a current schema, a parent is looked for in the schema of its child.
  const parent = locate(cursor.path(), reading);
  const parentFields = readNames(cursor);
  const relationshipInfo = readLeadingClauses(cursor, referenceClauses);
  return [
    relate(table, {
      name: name ?? indexName,
      childFields: listed.length > 0 || column === undefined ? listed : [column],
      parentDbName: parent.schemaName ?? table.schemaName,
      parentTableName: parent.name,
      parentFields: parentFields.length > 0 ? parentFields : null,
      ...(Object.keys(relationshipInfo).length > 0 && { relationshipInfo }),
    }),
  ];
};

const readNames = (cursor: Cursor): readonly string[] =>
  cursor.list().flatMap((member) => {
    const name = member.name();
    member.passOverRest();
    return name ?? [];
  });

const action =
  (keyword: string): Clause =>
  (cursor): DdlProperties => ({
    [keyword]: cursor.takesOne(['CASCADE', 'RESTRICT', 'SET NULL', 'SET DEFAULT', 'NO ACTION']),
  });

const referenceClauses: Clauses = {
  ...harmlessStates,
  'ON DELETE': action('relationshipOnDelete'),
  'ON UPDATE': action('relationshipOnUpdate'),
  ...Object.fromEntries(
    ['FULL', 'PARTIAL', 'SIMPLE'].map((kind) => [`MATCH ${kind}`, sets({ relationshipMatch: kind })]),
  ),
};

/** `CONSTRAINT df DEFAULT 0` in the definition of a column, or with `FOR column`. */
const readDefault: ReadConstraint = (cursor, { table, column, name }) => {
  cursor.skip();
  const data = { ...columnDefault(cursor), ...(name && { defaultConstraintName: name }) };
  const columnName = cursor.takes('FOR') ? cursor.name() : column;
  return columnName === undefined ? [] : [{ type: 'modifyColumn', ...table, columnName, data }];
};

const readers: ReadonlyMap<string, ReadConstraint> = new Map([
  ['PRIMARY', readKey],
  ['UNIQUE', readKey],
  ['KEY', readKey],
  ['CHECK', readCheck],
  ['FOREIGN', readForeignKey],
  ['REFERENCES', readForeignKey],
  ['DEFAULT', readDefault],
]);
