import { findFreeName } from '../../../delta/madeUpNames.ts';
import { getText } from '../../../../config/texts/getText.ts';
import { getProperty, textOrEmpty } from '../../../../model/objects.ts';
import type { Versions } from '../../../delta/delta.ts';
import { isComment } from '../../../writing/comments.ts';
import { canConvertSilently, holdsLess } from '../../../../modelling/columnTypes/narrowing.ts';
import { commentIfDeactivated, isActive, writeElements, writeKeyList } from '../lists.ts';
import { readSelectList } from '../../views/selectList.ts';
import { getDependentEntityNames } from '../queries.ts';
import { nameFully } from '../order.ts';
import type { Change, ColumnDifference, DdlProvider, ExistingConstraint } from '../provider.ts';
import type { Column, Database, KeyPart, Schema, SchemaObject, SqlView, Statement, Table } from '../sqlObjects.ts';
import { clause, joinFilled, oneOf, trimmedText, when, wordOf } from '../values.ts';
import {
  awaitValues,
  changesOf,
  differ,
  hasCertainName,
  isSameWithoutCase,
  leaveOut,
  refuseChanges,
  refuseExpression,
  writeRefusal,
  withoutChecks,
} from './common.ts';
import { findRows } from './catalogue.ts';
import { redshiftWords } from './reservedWords.ts';
import { getIdentity, quoteBody, quoteEscapedText, quoteUnlessPlain, type Routine } from './standard.ts';
import { redshiftTypes } from '../../../../modelling/columnTypes/typeTables.ts';
import { redshiftWordings } from './wordings.ts';
import { commentOn, createWarehouseSql } from './warehouse.ts';

const quote = (name: string): string => quoteUnlessPlain(name, redshiftWords);

/** A block only runs as a procedure. */
const runBlock = (block: string, schema: Schema): string => {
  const name = `${standard.getFullName({ name: 'run_once', schema })}()`;
  return joinLines([
    `CREATE OR REPLACE PROCEDURE ${name} AS ${quoteBody(block)} LANGUAGE PLPGSQL;`,
    `CALL ${name};`,
    `DROP PROCEDURE ${name};`,
  ]);
};

const { standard, getType, getDefault, catalogue, addIfMissing, operations } = createWarehouseSql(
  quote,
  redshiftTypes,
  {
    key: 'redshift',
    wordings: redshiftWordings,
    hasLists: false,
    // The standard's list only has the user's own schemas.
    schemas: ['pg_namespace', 'nspname'],
    runBlock,
    jsonReader: (document, keys) =>
      `JSON_EXTRACT_PATH_TEXT(JSON_SERIALIZE(${document}), ${keys.map((key) => `'${key}'`).join(', ')})`,
    fitDefault: (value, type) => {
      if (value === 'CURRENT_TIMESTAMP' && type === 'DATE') return 'CURRENT_DATE';
      const [, digits] = /^0x([\da-f]*)$/i.exec(value) ?? [];
      return digits === undefined ? value : `FROM_HEX('${digits.length % 2 === 0 ? digits : `0${digits}`}')`;
    },
  },
);

/** A script can't switch to another database, so this is a comment for the person who runs it. */
const enterDatabase = ({ name }: Database): string =>
  commentIfDeactivated(`In the database ${quote(name)}:`, { isActivated: false });

const createSchema = ({ name, properties }: Schema): string => {
  const owner = trimmedText(properties['authorizationUsername']);
  return joinLines([
    `CREATE SCHEMA${when(properties['ifNotExist'], ' IF NOT EXISTS')} ${quote(name)}${owner && ` AUTHORIZATION ${quote(owner)}`};`,
    describe(`SCHEMA ${quote(name)}`, properties['description']),
  ]);
};

const createRoutine = ({ kind, fullName, parameters, result, body, properties }: Routine): string => {
  const isFunction = kind === 'FUNCTION';
  const returns = when(isFunction, `\nRETURNS ${result}\n${wordOf(properties['volatility']) || 'VOLATILE'}`);
  const language = isFunction ? wordOf(properties['language']) || 'SQL' : 'PLPGSQL';
  return `CREATE OR REPLACE ${kind} ${fullName}(${parameters})${returns}\nAS ${quoteBody(body)} LANGUAGE ${language};`;
};

/** A temporary table can't be in a schema. */
const hydrateTable = (table: Table): Table =>
  withoutChecks(table.properties.temporary ? { ...table, schema: { ...table.schema, name: '' } } : table);

const createTable = (table: Table, constraints: readonly Statement[]): string => {
  const { temporary, ifNotExist, description } = table.properties;
  const name = standard.getFullName(table);
  const columns = table.columns.map((column) => ({
    statement: convertColumnDefinition(column),
    isActivated: column.isActivated,
  }));
  return joinLines([
    `CREATE${when(temporary, ' TEMPORARY')} TABLE${when(ifNotExist, ' IF NOT EXISTS')} ${name} ` +
      `${writeElements([...columns, ...constraints])}${clause('\n', getTableOptions(table))};`,
    describe(`TABLE ${name}`, description),
    ...table.columns.map((column) => commentIfDeactivated(describeColumn(column, table), column)),
  ]);
};

const convertColumnDefinition = (column: Column): string => {
  const { properties: field } = column;
  const type = getType(column);
  const identity = getIdentity(field.identity);
  // Only these two types can be numbered.
  const start = identity
    ? (/^(?:SMALLINT|INT[24]?|INTEGER)$/.test(type) ? 'INT' : 'BIGINT') + identity
    : type + clause(' DEFAULT ', getDefault(column)) + writeRefusal(field);
  return (
    `${quote(column.name)} ${start}${clause(' ENCODE ', wordOf(field.encoding))}${when(column.isRequired, ' NOT NULL')}` +
    `${when(column.isPrimaryKey, ' PRIMARY KEY')}${when(column.isUnique, ' UNIQUE')}`
  );
};

const findListed = ({ properties, columns, findKeys }: Table, keyword: string, flag = keyword): readonly KeyPart[] => {
  const listed = findKeys(getProperty(properties, keyword));
  return listed.length > 0 ? listed : columns.filter((column) => getProperty(column.properties, flag) === true);
};

/** Whether the table is distributed or sorted by the column, which keeps it from being dropped. */
const isPlaced = ({ name }: Column, table: Table): boolean =>
  [...findListed(table, 'distKey'), ...findListed(table, 'sortKey', 'compoundSortKey')].some(
    (part) => part.name === name,
  );

const getTableOptions = (table: Table): string =>
  joinLines([
    when(table.properties.BACKUP === false, 'BACKUP NO'),
    clause('DISTSTYLE ', getDistribution(table).replace(/ DISTKEY ([^]*)/, '\nDISTKEY ($1)')),
    getSorting(table),
  ]);

const getDistribution = (table: Table): string => {
  // Another style hides the key in the properties pane, but the model still has it.
  const otherStyle = oneOf(table.properties.DISTSTYLE, ['AUTO', 'EVEN', 'ALL']);
  const distKey = findListed(table, 'distKey').find(isActive);
  return otherStyle || (distKey ? `KEY DISTKEY ${quote(distKey.name)}` : '');
};

const getSorting = (table: Table): string => {
  const sortKey = findListed(table, 'sortKey', 'compoundSortKey');
  const sorting = joinFilled([oneOf(table.properties.sortStyle, ['COMPOUND', 'INTERLEAVED']), 'SORTKEY'], ' ');
  return when(sortKey.some(isActive), `${sorting} (${writeKeyList(sortKey, { write: ({ name }) => quote(name) })})`);
};

const isInterleaved = (table: Table): boolean => getSorting(table).startsWith('INTERLEAVED');

/** The server moves the rows by itself. */
const alterOptions: DdlProvider['alterOptions'] = ({ old, new: table }) => {
  const start = `ALTER TABLE ${standard.getFullName(table)} ALTER`;
  const [distribution, sorting] = [getDistribution(table), getSorting(table)];
  const isSorted = getSorting(old) !== sorting && ![old, table].some(isInterleaved);
  const statements = [
    when(getDistribution(old) !== distribution, `${start} DISTSTYLE ${distribution || 'AUTO'};`),
    when(isSorted, `${start} ${sorting || 'SORTKEY AUTO'};`),
  ];
  return changesOf([table], statements).map((change) => ({ ...change, runsAlone: true }));
};

/** There is no IF NOT EXISTS for views. Replacing the view also allows the script to run twice. */
const hydrateView = (view: SqlView): SqlView =>
  view.properties.ifNotExist ? { ...view, properties: { ...view.properties, orReplace: true } } : view;

const createView = (view: SqlView): string => {
  const { materialized, autoRefresh, orReplace, withNoSchema, description } = view.properties;
  const name = standard.writeViewName(view);
  const query = standard.writeQuery(view);
  const findsTables = isInPath(view);
  return joinLines([
    when(!findsTables, `SET search_path TO ${quote(view.schema.name)}, public;`),
    materialized
      ? `CREATE MATERIALIZED VIEW ${name}${when(autoRefresh, '\nAUTO REFRESH YES')}\nAS ${query};`
      : `CREATE${when(orReplace, ' OR REPLACE')} VIEW ${name}\nAS ${query}${when(withNoSchema, '\nWITH NO SCHEMA BINDING')};`,
    when(!findsTables, 'RESET search_path;'),
    describe(`VIEW ${standard.getFullName(view)}`, description),
  ]);
};

/** Another query can only take the place of the old one if it shows the same columns with the same types. */
const alterView: DdlProvider['alterView'] = ({ old, new: view }, needsQuery) => {
  const { materialized, description } = view.properties;
  const isKept = (keyword: 'materialized' | 'withNoSchema'): boolean =>
    Boolean(old.properties[keyword]) === Boolean(view.properties[keyword]);
  if (!isKept('materialized') || !isKept('withNoSchema')) return undefined;
  if (!needsQuery) return commentOn(`VIEW ${standard.getFullName(view)}`, textOrEmpty(description));

  const [shown, wanted] = [old, view].map(({ selectStatement: query, columns }) => {
    const items = readSelectList(query)?.items ?? [];
    const names = columns.map(({ name }) => name);
    return JSON.stringify([names, query.slice(items[0]?.start, items.at(-1)?.end), getDependentEntityNames(query)]);
  });
  const canReplace = !materialized && view.selectStatement !== '' && shown === wanted;
  return canReplace ? createView({ ...view, properties: { ...view.properties, orReplace: true } }) : undefined;
};

/**
 * Whether the view's tables are found without setting the search path. Other databases also look for them in the view's
 * own schema, so their dumps leave that out.
 */
const isInPath = ({ schema, selectStatement }: SqlView): boolean =>
  /^(?:|public)$/i.test(schema.name) ||
  getDependentEntityNames(selectStatement).every(({ schemaName }) => schemaName !== undefined);

/** A new column that is required needs a default, even if there are no rows. Otherwise only a new table has it. */
const addColumn = (column: Column, table: Table): readonly Change[] => {
  // Only a new table numbers its rows.
  if (isCounting(column))
    return awaitValues(
      leaveOut('SCRIPTS___UNALTERABLE_TABLE', `${nameFully(table)}: ${convertColumnDefinition(column)}`),
    );
  const isFilled = !column.isRequired || getDefault(column) !== '';
  const definition = convertColumnDefinition(isFilled ? column : { ...column, isRequired: false });
  return [
    ...changesOf(
      [table, column],
      [`ALTER TABLE ${standard.getFullName(table)} ADD COLUMN ${definition};`, describeColumn(column, table)],
    ),
    ...(isFilled ? [] : changeWithTable(column, table)),
  ];
};

const changeWithTable = (column: Column, table: Table): readonly Change[] =>
  canRemake(table)
    ? [{ statement: '', isActivated: table.isActivated && column.isActivated, needsNewTable: true }]
    : refuseChanges(`${nameFully(table)}: ${convertColumnDefinition(column)}`);

/** A new table would refuse the numbers of the old one in a column that numbers itself. */
const canRemake = ({ columns }: Table): boolean => !columns.some(isCounting);

const isCounting = ({ properties }: Column): boolean => getIdentity(properties.identity) !== '';

/**
 * Redshift only changes the name of an existing column, and the length of a text without a default. For anything else, a
 * new column gets the values and the name of the old one, or a new table gets those of the old table.
 */
const alterColumn = (difference: ColumnDifference, table: Table): readonly Change[] => {
  const { old, new: column, types, defaults, isRenamed, isDescribedAnew } = difference;
  const tableName = standard.getFullName(table);
  const name = quote(column.name);
  const isFilledOtherwise = differ(defaults) || old.isRequired !== column.isRequired;
  // A key would have to make room for that outside of the transaction.
  const canResize = !defaults.old && table.isUsedByKey?.(column) !== true && !holdsLess(types, 256);
  const isResized = !isFilledOtherwise && canResize && [types.old, types.new].every(isText);
  const isNew = (differ(types) && !isResized) || isFilledOtherwise;
  const isReplaced = isNew && canReplace(column, table) && !isCounting(old);
  return [
    ...changesOf(
      [table, column],
      [
        when(isRenamed, `ALTER TABLE ${tableName} RENAME COLUMN ${quote(old.name)} TO ${name};`),
        when(isDescribedAnew && !isReplaced, commentOn(`COLUMN ${tableName}.${name}`, column.description)),
      ],
    ),
    ...wholly(changesOf([table, column], [when(isReplaced, replaceColumn(difference, table))])),
    ...changesOf(
      [table, column],
      [when(differ(types) && isResized, `ALTER TABLE ${tableName} ALTER COLUMN ${name} TYPE ${types.new};`)],
    ).map((change) => ({ ...change, runsAlone: true })),
    ...(isNew && !isReplaced ? changeWithTable(column, table) : []),
  ];
};

const isText = (type: string): boolean => type.startsWith('VARCHAR');

/** Rows need a value at once in a new column that is required, and a table can't lose what it is distributed by. */
const canReplace = (column: Column, table: Table): boolean =>
  (!column.isRequired || getDefault(column) !== '') && !isCounting(column) && !isPlaced(column, table);

const replaceColumn = ({ new: column, types }: ColumnDifference, table: Table): string => {
  const alter = `ALTER TABLE ${standard.getFullName(table)}`;
  const next = { ...column, name: findFreeName(`new_${column.name}`, table.takenNames) };
  return joinLines([
    `${alter} ADD COLUMN ${convertColumnDefinition(next)};`,
    `UPDATE ${standard.getFullName(table)} SET ${quote(next.name)} = ${convert(column, types.new)};`,
    `${alter} DROP COLUMN ${quote(column.name)};`,
    `${alter} RENAME COLUMN ${quote(next.name)} TO ${quote(column.name)};`,
    describeColumn(column, table),
  ]);
};

/** The old value of a column. A cast would cut a text that is too long, and the server refuses it otherwise. */
const convert = ({ name }: Column, type: string): string =>
  isText(type) ? quote(name) : `CAST(${quote(name)} AS ${type})`;

/** Only if the new table has all columns of the old one: a deleted column may have stayed in the database. */
const remakeTable = (table: Table): readonly Change[] => {
  const { columns, schema } = table;
  const name = standard.getFullName(table);
  const old = findFreeName(`old_${table.name}`, table.takenNames);
  const oldName = standard.getFullName({ name: old, schema });
  const answer = `CASE COUNT(*) WHEN ${columns.length} THEN '0' ELSE ${quoteEscapedText(getText('SCRIPTS___UNKNOWN_COLUMNS', { table: name }))} END`;
  const properties = { ...table.properties, ifNotExist: false };
  return [
    ...changesOf([{ isActivated: false }], [getText('SCRIPTS___TABLE_MADE_ANEW', { table: name })]),
    ...wholly(
      changesOf(
        [table],
        [
          joinLines([
            `SELECT CAST(${answer} AS INT) FROM INFORMATION_SCHEMA.COLUMNS WHERE ${findRows(table, catalogue)};`,
            `ALTER TABLE ${name} RENAME TO ${quote(old)};`,
            createTable({ ...table, properties }, []),
            `INSERT INTO ${name} (${columns.map((column) => quote(column.name)).join(', ')})`,
            `SELECT ${columns.map((column) => convert(column, getType(column))).join(', ')} FROM ${oldName};`,
            `DROP TABLE ${oldName};`,
          ]),
        ],
      ),
    ),
  ];
};

/** No statement moves a table to another schema, so a new one there gets its rows. */
const alterTable = ({ old, new: table }: Versions<Table>): readonly Change[] => {
  const [before, description] = [old, table].map(({ properties }) => textOrEmpty(properties.description));
  const [from, to] = [old, table].map((each) => standard.getFullName(each)) as [string, string];
  const isMoved = !isSameWithoutCase(old.schema.name, table.schema.name);
  const move = [
    `CREATE TABLE ${to} (LIKE ${from} INCLUDING DEFAULTS);`,
    `INSERT INTO ${to} SELECT * FROM ${from};`,
    `DROP TABLE ${from};`,
    ...old.columns.filter(isActive).map((column) => describeColumn(column, table)),
  ];
  return [
    ...changesOf([{ isActivated: false }], [when(isMoved, getText('SCRIPTS___MOVED_WITHOUT_RIGHTS', { names: from }))]),
    ...wholly(changesOf([table], [when(isMoved, joinLines(move))])),
    ...changesOf(
      [table],
      [
        when(
          !isMoved && !isSameWithoutCase(old.name, table.name),
          `ALTER TABLE ${from} RENAME TO ${quote(table.name)};`,
        ),
        when(isMoved ? description : before !== description, commentOn(`TABLE ${to}`, description ?? '')),
      ],
    ),
  ];
};

/** A column whose values can't be converted is replaced by an empty one. */
const refuseLostValues: DdlProvider['refuseLostValues'] = ({ old, new: column }, table) => {
  const rows = `${standard.getFullName(table)} WHERE ${quote(old.name)} IS NOT NULL`;
  const isLost = !canConvertSilently({ old: getType(old), new: getType(column) });
  return changesOf([table, column], [when(isLost, `SELECT 1 / (1 - SIGN(COUNT(*))) FROM ${rows};`)]);
};

/** A transaction, and then what can't run in one. */
const keepTogether: DdlProvider['keepTogether'] = (statements) => {
  const inside = statements.flatMap((each) => (each.runsAlone ? [] : each.statement));
  const alone = statements.flatMap((each) => (each.runsAlone ? each.statement : []));
  return [...(inside.every(isComment) ? inside : ['BEGIN;', ...inside, 'COMMIT;']), ...alone];
};

/** The server makes such names of those that the table and its columns have at that time. */
const isGeneratedName: DdlProvider['isGeneratedName'] = ({ kind, name }) => endings[kind].test(name);

const endings = { 'PRIMARY KEY': /_pkey\d*$/i, UNIQUE: /_key\d*$/i, 'FOREIGN KEY': /_fkey\d*$/i, CHECK: /_check\d*$/i };

const dropConstraint = (constraint: ExistingConstraint, table: SchemaObject): readonly Change[] => {
  const start = `ALTER TABLE ${standard.getFullName(table)} DROP CONSTRAINT `;
  const statement = hasCertainName(constraint, isGeneratedName)
    ? `${start}${quote(constraint.name)};`
    : dropNameless(constraint, table, start);
  return changesOf([table, constraint], [statement], { isDrop: true });
};

const dropNameless = (constraint: ExistingConstraint, table: SchemaObject, start: string): string =>
  runForNameless(constraint, table, `EXECUTE ${quoteEscapedText(start)} || QUOTE_IDENT(made.name); END LOOP;`);

const addMissingKey: DdlProvider['addMissingKey'] = (key, place, table) => {
  const constraint = { ...place, name: '', isActivated: true };
  return runForNameless(constraint, table, `RETURN; END LOOP; ${operations.addConstraint(key, table)}`);
};

/**
 * Runs statements for a constraint that only the database can name, which is found by its columns. The server refuses
 * most queries inside of others, and the type that its lists have for names.
 */
const runForNameless = (
  { kind, name, columns }: ExistingConstraint,
  table: SchemaObject,
  statements: string,
): string => {
  const { read, write } = catalogue;
  const names = columns.map((column) => write(column, table)).join(', ');
  const block = joinLines([
    'DECLARE made RECORD; BEGIN FOR made IN',
    'SELECT CAST(CONSTRAINT_NAME AS VARCHAR(128)) AS name FROM INFORMATION_SCHEMA.TABLE_CONSTRAINTS',
    'JOIN INFORMATION_SCHEMA.KEY_COLUMN_USAGE USING (TABLE_SCHEMA, TABLE_NAME, CONSTRAINT_NAME)',
    `WHERE ${findRows(table, catalogue)} AND CONSTRAINT_TYPE = '${kind}' GROUP BY CONSTRAINT_NAME`,
    // A table has one primary key.
    when(
      kind !== 'PRIMARY KEY',
      `HAVING SUM(CASE WHEN ${read('COLUMN_NAME')} IN (${names}) THEN 1 ELSE -1 END) = ${columns.length}`,
    ),
    `${when(name, `ORDER BY CASE ${read('CONSTRAINT_NAME')} WHEN ${write(name, table)} THEN 0 ELSE 1 END `)}LIMIT 1`,
    `LOOP ${statements} END`,
  ]);
  return runBlock(block, table.schema);
};

const describeColumn = ({ name, description }: Column, table: Table): string =>
  description && commentOn(`COLUMN ${standard.getFullName(table)}.${quote(name)}`, description);

const describe = (object: string, description: unknown): string =>
  typeof description === 'string' && description ? commentOn(object, description) : '';

/** Nothing is lost if one of the statements fails, since the script runs as one transaction then. */
const wholly = (changes: readonly Change[]): readonly Change[] =>
  changes.map((change) => ({ ...change, isWhole: true }));

const joinLines = (lines: readonly string[]): string => joinFilled(lines, '\n');

/** Redshift has no sequences and no indexes. */
export const redshiftProvider: DdlProvider = {
  ...operations,
  hydrateColumn: (column) =>
    operations.hydrateColumn({ ...column, properties: refuseExpression(column.properties, 'computed columns') }),
  hydrateIndex: () => undefined,
  hydrateTable,
  hydrateView,
  createDatabase: enterDatabase,
  enterDatabase,
  createSchema,
  createSchemaObjects: (schema) => standard.createRoutines(schema, createRoutine),
  createTable,
  convertColumnDefinition,
  createIndex: () => '',
  createView,
  alterView,
  createDualityView: createView,
  holdsSources: ({ properties }) => (properties.withNoSchema && !properties.materialized ? 'nothing' : 'columns'),
  refuseLostValues,
  keepTogether,
  undoesFailures: true,
  canChangeDatabase: false,
  addColumn,
  addMissingColumn: (column, table) => addIfMissing(addColumn(column, table), column, table),
  alterColumn,
  alterTable,
  dropTable: (table) => changesOf([table], [`DROP TABLE ${standard.getFullName(table)};`], { losesData: true }),
  dropDatabase: (schema) => changesOf([schema], [`DROP SCHEMA ${quote(schema.name)} RESTRICT;`], { losesData: true }),
  addMissingKey,
  dropConstraint,
  isGeneratedName,
  dropIndex: () => [],
  plainLength: 256,
  canConvert: canConvertSilently,
  holdsColumns: 'always',
  canMoveTable: ({ properties = [] }) => !properties.some(({ identity }) => getIdentity(identity)),
  remakeTable,
  alterOptions,
  listAlterableOptions: ({ old, new: table }) => [
    'DISTSTYLE',
    'distKey',
    ...([old, table].some(isInterleaved) ? [] : ['sortKey', 'sortStyle']),
  ],
  canRequireValues: canRemake,
  canNumberRows: false,
};
