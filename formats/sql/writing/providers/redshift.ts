import { commentIfDeactivated, isActive, writeElements, writeKeyList } from '../lists.ts';
import { type Literals, writeDefault } from '../expressions.ts';
import type { Column, DdlProvider, Schema, SqlView, Statement, Table } from '../provider.ts';
import { clause, joinFilled, oneOf, rowsOf, trimmedText, when, wordOf } from '../values.ts';
import { decorateType, getTypeNames } from './columnTypes.ts';
import { redshiftWords } from './reservedWords.ts';
import {
  createStandardSql,
  quoteBody,
  quoteEscapedText,
  quoteUnlessPlain,
  readCounter,
  type Routine,
} from './standard.ts';
import { redshiftTypes } from './typeTables.ts';

const quote = (name: string): string => quoteUnlessPlain(name, redshiftWords);

const standard = createStandardSql(quote);
const literals: Literals = { quoteText: quoteEscapedText, truthValues: ['FALSE', 'TRUE'] };

/** A script can't leave the database that it is run in, so this is for whoever runs it. */
const enterDatabase = ({ databaseName }: Schema): string =>
  commentIfDeactivated(`In the database ${quote(databaseName)}:`, { isActivated: false });

const createSchema = ({ name, properties }: Schema): string => {
  // Every database has this one.
  const isGuarded = properties['ifNotExist'] || name.toLowerCase() === 'public';
  const owner = trimmedText(properties['authorizationUsername']);
  return joinLines([
    `CREATE SCHEMA${when(isGuarded, ' IF NOT EXISTS')} ${quote(name)}${owner && ` AUTHORIZATION ${quote(owner)}`};`,
    describe(`SCHEMA ${quote(name)}`, properties['description']),
  ]);
};

const createRoutine = ({ kind, fullName, parameters, result, body, properties }: Routine): string => {
  const isFunction = kind === 'FUNCTION';
  const returns = when(isFunction, `\nRETURNS ${result}\n${wordOf(properties['volatility']) || 'VOLATILE'}`);
  const language = isFunction ? wordOf(properties['language']) || 'SQL' : 'PLPGSQL';
  return `CREATE OR REPLACE ${kind} ${fullName}(${parameters})${returns}\nAS ${quoteBody(body)} LANGUAGE ${language};`;
};

const createTable = (table: Table, constraints: readonly Statement[]): string => {
  const { temporary, ifNotExist, description } = table.properties;
  // A temporary table can't be put into a schema.
  const name = temporary ? quote(table.name) : standard.getFullName(table);
  const columns = table.columns.map((column) => ({
    statement: convertColumnDefinition(column),
    isActivated: column.isActivated,
  }));
  return joinLines([
    `CREATE${when(temporary, ' TEMPORARY')} TABLE${when(ifNotExist, ' IF NOT EXISTS')} ${name} ` +
      `${writeElements([...columns, ...constraints])}${clause('\n', getTableOptions(table))};`,
    describe(`TABLE ${name}`, description),
    ...table.columns.map(
      (column) =>
        column.description &&
        commentIfDeactivated(describe(`COLUMN ${name}.${quote(column.name)}`, column.description), column),
    ),
  ]);
};

const convertColumnDefinition = (column: Column): string => {
  const { properties: field } = column;
  const names = getTypeNames(field);
  const type = decorateType(names, field, redshiftTypes) ?? quote(names[0]?.toUpperCase() ?? '');
  const counter = readCounter(rowsOf(field['identity'])[0]);
  // Only these two can count.
  const start = counter
    ? `${/^(?:SMALLINT|INT[24]?|INTEGER)$/.test(type) ? 'INT' : 'BIGINT'} IDENTITY(${counter.start}, ${counter.step})`
    : type + clause(' DEFAULT ', writeDefault(field.default, field.type, literals));
  return (
    `${quote(column.name)} ${start}${clause(' ENCODE ', wordOf(field['encoding']))}${when(column.isRequired, ' NOT NULL')}` +
    `${when(column.isPrimaryKey, ' PRIMARY KEY')}${when(column.isUnique, ' UNIQUE')}`
  );
};

const getTableOptions = ({ properties, columns, findKeys }: Table): string => {
  const list = (words: string, keyword: string, flag: string): string => {
    const listed = findKeys(properties[keyword]);
    const keys = listed.length > 0 ? listed : columns.filter((column) => column.properties[flag] === true);
    return when(
      keys.some(isActive),
      `${words} (${writeKeyList<(typeof keys)[number]>(keys, { write: ({ name }) => quote(name) })})`,
    );
  };
  const distKey = list('DISTKEY', 'distKey', 'distKey');
  const sortStyle = oneOf(properties['sortStyle'], ['COMPOUND', 'INTERLEAVED']);
  return joinLines([
    when(properties['BACKUP'] === false, 'BACKUP NO'),
    distKey
      ? `DISTSTYLE KEY\n${distKey}`
      : clause('DISTSTYLE ', oneOf(properties['DISTSTYLE'], ['AUTO', 'EVEN', 'ALL'])),
    list(joinFilled([sortStyle, 'SORTKEY'], ' '), 'sortKey', 'compoundSortKey'),
  ]);
};

const createView = (view: SqlView): string => {
  const { materialized, autoRefresh, orReplace, ifNotExist, withNoSchema, description } = view.properties;
  const [name, query] = [standard.writeViewName(view), standard.writeQuery(view)];
  return joinLines([
    materialized
      ? `CREATE MATERIALIZED VIEW ${name}${when(autoRefresh, '\nAUTO REFRESH YES')}\nAS ${query};`
      : `CREATE${when(orReplace || ifNotExist, ' OR REPLACE')} VIEW ${name}\nAS ${query}${when(withNoSchema, '\nWITH NO SCHEMA BINDING')};`,
    describe(`VIEW ${standard.getFullName(view)}`, description),
  ]);
};

const describe = (object: string, description: unknown): string =>
  typeof description === 'string' && description ? `COMMENT ON ${object} IS ${quoteEscapedText(description)};` : '';

const joinLines = (lines: readonly string[]): string => joinFilled(lines, '\n');

/** It has no types of a person's own, no sequences, no indexes and no checks. */
export const redshiftProvider: DdlProvider = {
  createDatabase: enterDatabase,
  enterDatabase,
  createSchema,
  createSchemaObjects: (schema) => standard.createRoutines(schema, createRoutine),
  createUdt: () => '',
  createTable,
  createKeyConstraint: standard.createKeyConstraint,
  createCheckConstraint: (check, table) => ({ ...standard.createCheckConstraint(check, table), isActivated: false }),
  createForeignKeyConstraint: standard.createForeignKeyConstraint,
  addConstraint: (constraint, table) => `${standard.addConstraint(constraint, table)};`,
  createIndex: () => '',
  createView,
  createViewIndex: () => '',
};
