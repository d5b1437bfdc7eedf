/*
 * Writes the DDL of Snowflake and the statements that bring an existing database in line with a
 * changed model. The general work comes from createWarehouseSql, which is given the naming, type
 * and default rules below; what differs here replaces its operations in the provider at the end.
 * Creating functions return finished SQL text, while altering ones return lists of changes, with
 * refused or left out parts set apart. Clustering keys and column definitions are written by one
 * function each, and the altering code compares or searches that text instead of the model. So a
 * change in the wording of either also affects how differences are found.
 */
import { findFreeName } from '../../../delta/madeUpNames.ts';
import { getText } from '../../../../config/texts/getText.ts';
import { getProperty, listRows, omit, textOf, textOrEmpty } from '../../../../model/objects.ts';
import { typeOf } from '../../../../modelling/fieldTypes/fieldTypes.ts';
import { getNameInDatabase } from '../../../../modelling/items/idToNames.ts';
import type { Versions } from '../../../delta/delta.ts';
import { commentLines } from '../../../writing/comments.ts';
import { isItemActivated } from '../../../writing/deactivated.ts';
import { areAlike, holdsLess } from '../../../../modelling/columnTypes/narrowing.ts';
import { endComment, findNames, inBrackets } from '../expressions.ts';
import { isActive, writeElements, writeKeyList } from '../lists.ts';
import { type Change, type ColumnDifference, type DdlProvider, type ExistingConstraint } from '../provider.ts';
import type {
  Column,
  Database,
  Index,
  Named,
  ObjectStatement,
  Properties,
  Quote,
  Schema,
  SchemaObject,
  SqlView,
  Statement,
  Table,
} from '../sqlObjects.ts';
import { numberOf } from '../../../../common/readNumber.ts';
import { clause, joinFilled, trimmedText, when, wordOf } from '../values.ts';
import {
  changesOf,
  differ,
  hasCertainName,
  isSameName,
  leaveOut,
  refuseChanges,
  refuseDefault,
  writeRefusal,
} from './common.ts';
import { findSign } from './catalogue.ts';
import { snowflakeWords } from './reservedWords.ts';
import {
  getNewStart,
  inDoubleQuotes,
  quoteBody,
  quoteEscapedText,
  quoteUnlessPlain,
  readCounter,
  writeSequenceStep,
  writeSequenceSteps,
} from './standard.ts';
import { snowflakeTypes } from '../../../../modelling/columnTypes/typeTables.ts';
import { snowflakeWordings } from './wordings.ts';
import { commentOn, createWarehouseSql } from './warehouse.ts';

/**
 * With isCaseSensitive on the owner every name gets quotes; without it, or without an owner, a
 * name gets them as quoteUnlessPlain decides. The same name can therefore be spelled differently
 * for two owners, which is why callers pass the table or schema that the name belongs to.
 */
const getName: Quote = (name, owner) =>
  owner?.properties['isCaseSensitive'] ? inDoubleQuotes(name) : quoteUnlessPlain(name, snowflakeWords);

/** Snowflake doesn't cast a default to the type of its column, and refuses the table if the two differ. */
const fitDefault = (value: string, type: string): string => {
  // This has to come before the lookup, where the row for dates accepts no written value at all.
  // CURRENT_TIMESTAMP on a DATE becomes CURRENT_DATE, while '2024-01-31' goes on and becomes
  // '2024-01-31'::DATE.
  if (type === 'DATE' && /^CURRENT_(?:DATE|TIMESTAMP)$/i.test(value)) return 'CURRENT_DATE';
  // The first row whose type pattern matches decides alone, so the catch-all has to stay last in
  // the table. For VARCHAR(20), 'a' stays as it is and 5 becomes 5::VARCHAR(20); for NUMBER(5,0),
  // 5 stays and '5' gets the cast.
  const isFitting = ownValues.find(([types]) => types.test(type))?.[1].test(value);
  return isFitting ? value : `${value}::${type}`;
};

/** Types, and expressions that have them without a cast. */
const ownValues: readonly (readonly [RegExp, RegExp])[] = [
  [/^(?:(?:VAR)?CHAR|CHARACTER|STRING|TEXT)\b/, /^(?!-?\d|CURRENT_(?:DATE|TIME)|GETDATE|SYSDATE)/i],
  [/^BOOLEAN$/, /^[^'\d]/],
  [/^(?:DATE|TIME)/, /^$/],
  [/^(?:VARIANT|OBJECT|ARRAY)$/, /^/],
  [/^/, /^[^']/],
];

const { standard, getType, getDefault, catalogue, addIfMissing, operations } = createWarehouseSql(
  getName,
  snowflakeTypes,
  {
    key: 'snowflake',
    wordings: snowflakeWordings,
    hasLists: true,
    schemas: ['INFORMATION_SCHEMA.SCHEMATA', 'SCHEMA_NAME'],
    // For the document data and the keys a and b this gives data:a.b::VARCHAR. The cast turns the
    // VARIANT that a path yields into text.
    jsonReader: (document, keys) => `${document}:${keys.join('.')}::VARCHAR`,
    fitDefault,
    quotesKeepCase: true,
    runBlock: (block) => `EXECUTE IMMEDIATE ${quoteEscapedText(`${block};`)};`,
  },
);

/** A schema only says of its own name that it is in quotes. */
const enterDatabase = ({ name }: Database): string => `USE DATABASE ${getName(name)};`;

const createSchema = (schema: Schema): string => {
  const { name, properties } = schema;
  return (
    `CREATE${when(properties['transient'], ' TRANSIENT')} SCHEMA${when(properties['ifNotExist'], ' IF NOT EXISTS')} ${getName(name, schema)}` +
    `${when(properties['managedAccess'], '\nWITH MANAGED ACCESS')}${writeRetention(schema)}${writeComment(schema)};`
  );
};

/**
 * The SQL for one kind of object is given as separate functions for creating, altering and
 * renaming. Routines have a single form, which replaces what is there, and so they need no
 * separate one for a change.
 */
const createSchemaObjects = (schema: Schema): readonly ObjectStatement[] => [
  ...standard.createEach(schema, {
    kind: 'SEQUENCE',
    keyword: 'sequences',
    create: (name, row) => `CREATE SEQUENCE IF NOT EXISTS ${name}${writeSequenceSteps(row)};`,
    // A new start can't be given to an existing sequence, so it is only mentioned in a comment
    // above the statement. The ALTER itself carries the step, and falls back to INCREMENT BY 1
    // because without any action it wouldn't be valid.
    alter: (name, row, before) => {
      const start = getNewStart(row, before);
      const fixed = start === undefined ? '' : getText('SCRIPTS___UNALTERABLE_SEQUENCE', { start: String(start) });
      return `${when(fixed, `${commentLines(fixed, '-- ')}\n`)}ALTER SEQUENCE ${name}${writeSequenceStep(row) || ' INCREMENT BY 1'};`;
    },
    succeed: (name, _row, oldName) => `ALTER SEQUENCE ${oldName} RENAME TO ${name};`,
  }),
  ...standard.createEach(schema, {
    kind: 'TAG',
    keyword: 'tags',
    create: (name, row) =>
      `CREATE TAG IF NOT EXISTS ${name}${clause(' ALLOWED_VALUES ', listAllowedValues(row))}${writeComment({ properties: row })};`,
    alter: (name, row) => `ALTER TAG ${name}${clause(' ADD ALLOWED_VALUES ', listAllowedValues(row))};`,
    succeed: (name, _row, oldName) => `ALTER TAG ${oldName} RENAME TO ${name};`,
  }),
  ...standard.createRoutines(schema, ({ kind, fullName, parameters, result, body, properties }) => {
    // Snowflake needs a language and a return type, so SQL and VARCHAR stand in where the model
    // has none.
    const language = wordOf(properties['language']) || 'SQL';
    return `CREATE OR REPLACE ${kind} ${fullName}(${parameters})\nRETURNS ${result || 'VARCHAR'}\nLANGUAGE ${language}\nAS ${quoteBody(body)};`;
  }),
];

const listAllowedValues = (tag: Properties): string =>
  listRows(tag['allowedValues'])
    .map(({ value }) => quoteEscapedText(textOf(value) ?? ''))
    .join(', ');

const createTable = (table: Table, constraints: readonly Statement[]): string => {
  const { properties } = table;
  // The order of the list settles a conflict: a table that is both temporary and transient becomes
  // TEMPORARY, since one CREATE takes one kind.
  const kind = ['temporary', 'transient', 'hybrid'].find((keyword) => getProperty(properties, keyword))?.toUpperCase();
  const columns = table.columns.map((column) => ({
    statement: convertColumnDefinition(column, table),
    isActivated: column.isActivated,
  }));
  return (
    `${writeCreate(table, `${clause(' ', kind)} TABLE`)} ${standard.getFullName(table)} ` +
    `${writeElements([...columns, ...constraints])}${writeClustering(table)}${writeRetention(table)}${writeComment(table)};`
  );
};

/**
 * Snowflake doesn't take OR REPLACE and IF NOT EXISTS together, so replacing wins. The kind has to
 * bring its own leading space, as in ' TRANSIENT TABLE'.
 */
const writeCreate = ({ properties: { orReplace, ifNotExist } }: Named, kind: string): string =>
  orReplace ? `CREATE OR REPLACE${kind}` : `CREATE${kind}${when(ifNotExist, ' IF NOT EXISTS')}`;

/** Snowflake refuses the table if an expression has another type than its column, even if it is only a longer text. */
const fitExpression = (expression: string, type: string): string =>
  inBrackets(expression.endsWith(`::${type}`) ? expression : `${inBrackets(expression)}::${type}`);

/**
 * Also serves addColumn and addMissingColumn, which search the returned text for words like
 * DEFAULT to decide how a column can be added. Keep these words in capitals and with a space
 * before them.
 */
const convertColumnDefinition = (column: Column, table: Table): string => {
  const { properties: field, description } = column;
  const type = getType(column);
  const expression = trimmedText(field.expression);
  // A column has one source for its values, taken in this order: expression, identity,
  // autoincrement, default. An identity on a type that can't count gives an empty text, so the
  // choice moves on to the next one. A refusal is written only in the last case, next to the
  // default.
  const value = expression
    ? ` AS ${fitExpression(expression, type)}`
    : getAutoIncrement(type, 'IDENTITY', field.identity) ||
      getAutoIncrement(type, 'AUTOINCREMENT', field.autoincrement) ||
      clause(' DEFAULT ', getDefault(column)) + writeRefusal(field);
  // A computed column gets no NOT NULL, even if the model requires it.
  return (
    `${getName(column.name, table)} ${type}${value}${when(column.isRequired && !expression, ' NOT NULL')}` +
    `${when(column.isPrimaryKey, ' PRIMARY KEY')}${when(column.isUnique, ' UNIQUE')}` +
    (description && ` COMMENT ${quoteEscapedText(description)}`)
  );
};

/**
 * A start of 10 and a step of 5 on NUMBER(38,0) give IDENTITY START 10 INCREMENT 5. An empty
 * result means that the column doesn't count, and the caller relies on that to try the next
 * source.
 */
const getAutoIncrement = (type: string, keyword: string, specification: unknown): string => {
  const counter = readCounter(specification);
  if (!counter || !countingTypes.test(type)) return '';
  return ` ${keyword}${clause(' START ', counter.start)}${clause(' INCREMENT ', counter.step)}`;
};

const countingTypes = /^(?:NUMBER|DECIMAL|NUMERIC|INTEGER|(?:BIG|BYTE|TINY|SMALL)?INT|REAL|FLOAT[48]?|DOUBLE)\b/;

/**
 * Gives an empty text unless at least one key is active, since CLUSTER BY needs a key outside of
 * comments. The text starts with a line break for use in CREATE; alterOptions trims it, and
 * isClustered looks for column names in it.
 */
const writeClustering = (owner: SchemaObject): string => {
  const keys = listRows(owner.properties.clusteringKey).flatMap((row) => composeClusteringKey(row, owner) ?? []);
  return keys.some(isActive) ? `\nCLUSTER BY (${writeKeyList(keys, { write: ({ statement }) => statement })})` : '';
};

/** Writes a column, an expression over one, or the path to a value inside of one. */
const composeClusteringKey = (row: Properties, owner: SchemaObject): Statement | undefined => {
  const expression = endComment(trimmedText(row['expression']));
  const [key] = listRows(row['clusteringKey']);
  // Without a key there is no name to put in place of the placeholder, so an expression that has
  // one is dropped. Any other expression is taken as it stands.
  if (!key)
    return expression && !expression.includes('${name}') ? { statement: expression, isActivated: true } : undefined;

  const way = owner.findWay(key);
  const last = way.at(-1);
  if (!last) return undefined;
  // Array items and fields without a name are no step of the path. For a field city inside of the
  // column data the path is data:city.
  const path = way
    .filter((field) => !field.arrayItem && getNameInDatabase(field))
    .map((field) => getName(getNameInDatabase(field), owner))
    .join(':');
  // A value inside of a document has no type of its own, so a cast is added: data:city with the
  // type string becomes (data:city::string). A column that is used directly needs none.
  const type = wordOf(typeOf(last).replace(/json/i, '')).toLowerCase() || 'variant';
  const plain = way.length > 1 ? `(${path}::${type})` : path;
  // The path is given by a function because replaceAll reads a dollar sign in a replacement text
  // as a pattern, and names may contain one. A key counts as active only if every field on its way
  // is.
  return {
    statement: expression ? expression.replaceAll('${name}', () => path) : plain,
    isActivated: way.every(isItemActivated),
  };
};

const writeRetention = ({ properties }: Named): string =>
  clause('\nDATA_RETENTION_TIME_IN_DAYS = ', numberOf(properties['DATA_RETENTION_TIME_IN_DAYS']));

const writeComment = ({ properties: { description } }: Pick<Named, 'properties'>): string =>
  typeof description === 'string' && description ? `\nCOMMENT = ${quoteEscapedText(description)}` : '';

/**
 * Names of keys and included columns follow the quoting of the table. INCLUDE is left out if all
 * its columns are deactivated, since an empty list isn't valid.
 */
const createIndex = ({ name, keys, include }: Index, table: Table): string => {
  const list = (parts: typeof keys): string =>
    `(${writeKeyList(parts, { write: (part) => getName(part.name, table) })})`;
  const included = when(include.some(isActive), ` INCLUDE ${list(include)}`);
  return `CREATE INDEX IF NOT EXISTS ${getName(name, table)} ON ${standard.getFullName(table)} ${list(keys)}${included};`;
};

const createView = (view: SqlView): string => {
  // Notes on columns are part of the view's name with its list of columns, so they can't be
  // altered apart from it; alterView creates the view anew for them. Only a materialized view can
  // be clustered.
  const { secure, materialized, copyGrants } = view.properties;
  const name = standard.writeViewName(view, ({ description }) =>
    clause(' COMMENT ', description && quoteEscapedText(description)),
  );
  return (
    `${writeCreate(view, `${when(secure, ' SECURE')}${when(materialized, ' MATERIALIZED')} VIEW`)} ${name}` +
    `${when(copyGrants, '\nCOPY GRANTS')}${writeComment(view)}${when(materialized, writeClustering(view))}` +
    `\nAS ${standard.writeQuery(view)};`
  );
};

/** Another query, or notes on columns, need a new view, which takes the place of the old one and keeps its rights. */
const alterView: DdlProvider['alterView'] = ({ old, new: view }, needsQuery) => {
  // The notes are compared as one text, since two arrays are never equal by themselves. A column
  // that was added, removed or moved can therefore also make a difference here.
  const [before, now] = [old, view].map(({ columns }) => JSON.stringify(columns.map(({ description }) => description)));
  // A plain view and a materialized one can't be altered into each other, so undefined tells the
  // caller that there is no statement for it.
  if (Boolean(old.properties.materialized) !== Boolean(view.properties.materialized)) return undefined;
  if (needsQuery || before !== now) {
    const properties = { ...view.properties, ifNotExist: false, orReplace: true, copyGrants: true };
    return createView({ ...view, properties });
  }
  const alter = `ALTER${when(view.properties.materialized, ' MATERIALIZED')} VIEW ${standard.getFullName(view)}`;
  const [note, newNote = ''] = [old, view].map(({ properties }) => textOrEmpty(properties.description));
  const [wasSecure, isSecure] = [old, view].map(({ properties }) => Boolean(properties.secure));
  const statements = [
    when(wasSecure !== isSecure, `${alter} ${isSecure ? 'SET' : 'UNSET'} SECURE;`),
    when(note !== newNote, `${alter} SET COMMENT = ${quoteEscapedText(newNote)};`),
  ];
  return joinFilled(statements, '\n');
};

/** Snowflake has several names for the same type, and reports another one than the model may have. */
const hydrateAlterColumn: DdlProvider['hydrateAlterColumn'] = (columns, table) => {
  const difference = operations.hydrateAlterColumn(columns, table);
  const { old, new: type } = difference.types;
  // With INT in the model and NUMBER(38,0) in the database, both come out as NUMBER(38,0). The old
  // type is then set to the new one, so that alterColumn sees no difference and writes no SET DATA
  // TYPE.
  return toOwnName(old) === toOwnName(type) ? { ...difference, types: { old: type, new: type } } : difference;
};

const toOwnName = (type: string): string => ownNames.reduce((name, [from, to]) => name.replace(from, to), type);

/**
 * The order matters, as each rule works on the result of those before it: NUMERIC(10) becomes
 * NUMBER(10) and then NUMBER(10,0), and STRING(16777216) becomes VARCHAR(16777216) and then
 * VARCHAR. The patterns expect types in capitals.
 */
const ownNames: readonly (readonly [RegExp, string])[] = [
  [/^(?:DECIMAL|NUMERIC)\b/, 'NUMBER'],
  [/^(?:(?:BIG|SMALL|TINY|BYTE)?INT|INTEGER|NUMBER)$/, 'NUMBER(38,0)'],
  [/^(NUMBER\(\d+)\)$/, '$1,0)'],
  [/^(?:FLOAT[48]|DOUBLE(?: PRECISION)?|REAL)$/, 'FLOAT'],
  [/^(?:STRING|TEXT)\b/, 'VARCHAR'],
  [/^VARCHAR\(16777216\)$/, 'VARCHAR'],
  [/^DATETIME\b/, 'TIMESTAMP_NTZ'],
  [/^(TIME\w*)\(9\)$/, '$1'],
];

/**
 * Snowflake changes only the size of an existing column's type, a text's only to a longer one, and a default only from
 * sequence to sequence.
 */
const alterColumn = (difference: ColumnDifference, table: Table): readonly Change[] => {
  const { old, new: column, types, defaults, isRenamed, isDescribedAnew } = difference;
  const tableName = standard.getFullName(table);
  const name = getName(column.name, table);
  // Uses the new name of the column, so the statement that renames it has to stay first in the
  // list below.
  const alter = (action: string): string => `ALTER TABLE ${tableName} ALTER COLUMN ${name} ${action};`;
  const owners = [table, column];
  const setType = when(differ(types), alter(`SET DATA TYPE ${types.new}`));
  const setDefault = when(differ(defaults) && defaults.new, alter(`SET DEFAULT ${defaults.new}`));
  // VARCHAR(20) to VARCHAR(50) is altered in place, but VARCHAR(50) to VARCHAR(20) is refused, as
  // is a change between types that aren't alike.
  const canSetType = areAlike(types) && !(types.new.startsWith('VARCHAR') && holdsLess(types));
  // Both defaults have to be sequences; going from no default to a sequence isn't enough. Removing
  // a default is possible in any case and is written apart from this, as a drop.
  const countsOn = [defaults.old, defaults.new].every((value) => /\.nextval$/i.test(value));
  return [
    ...changesOf(owners, [
      when(isRenamed, `ALTER TABLE ${tableName} RENAME COLUMN ${getName(old.name, table)} TO ${name};`),
      when(canSetType, setType),
      when(old.isRequired !== column.isRequired, alter(`${column.isRequired ? 'SET' : 'DROP'} NOT NULL`)),
      when(countsOn, setDefault),
      when(isDescribedAnew, commentOn(`COLUMN ${tableName}.${name}`, column.description)),
    ]),
    ...changesOf(owners, [when(differ(defaults) && !defaults.new, alter('DROP DEFAULT'))], { isDrop: true }),
    ...refuseChanges(when(!canSetType, setType)),
    // The rows have their values without it.
    ...(setDefault && !countsOn ? leaveOut('SCRIPTS___REFUSED_CHANGES', setDefault) : []),
  ];
};

const alterTable = ({ old, new: table }: Versions<Table>): readonly Change[] => {
  // Columns are paired by id, not by name or position, because the name is what may differ.
  const known = new Map(old.columns.map((column) => [column.properties.id, column]));
  const from = standard.getFullName(old);
  const to = standard.getFullName(table);
  const [before, description] = [old, table].map(({ properties }) => textOrEmpty(properties.description));
  // The table is renamed first, since the statements after it already address it by its new name.
  return changesOf(
    [table],
    [
      when(!isSameName(from, to), `ALTER TABLE ${from} RENAME TO ${to};`),
      ...table.columns.map(({ properties }) => {
        // Only one of the two tables may have its names in quotes.
        const { name } = known.get(properties.id) ?? { name: '' };
        const existing = getName(name, old);
        const plain = getName(name, table);
        return when(!isSameName(existing, plain), `ALTER TABLE ${to} RENAME COLUMN ${existing} TO ${plain};`);
      }),
      when(before !== description, commentOn(`TABLE ${to}`, description ?? '')),
    ],
  );
};

const alterOptions: DdlProvider['alterOptions'] = ({ old, new: table }) => {
  const start = `ALTER TABLE ${standard.getFullName(table)}`;
  const [existing, clustering] = [old, table].map(writeClustering) as [string, string];
  const [before, retention] = [old, table].map(writeRetention) as [string, string];
  // The old key goes with one of its columns, so the new one has to wait for that.
  const kept = new Set(table.columns.map(({ name }) => name));
  // If the old key is (region, day) and region goes, dropColumn drops the key together with the
  // column. A DROP CLUSTERING KEY here would then be one too many, and a new CLUSTER BY (day)
  // written before it would be lost again.
  const goesWithColumn = old.columns.some((column) => !kept.has(column.name) && isClustered(column, old));
  const cluster = existing !== clustering && clustering ? `${start} ${clustering.trim()};` : '';
  return [
    ...changesOf([table], [cluster]).map((change) => ({ ...change, losesData: goesWithColumn })),
    ...changesOf(
      [table],
      [
        when(existing && !clustering && !goesWithColumn, `${start} DROP CLUSTERING KEY;`),
        when(
          before !== retention,
          `${start} ${retention ? `SET${retention.replace('\n', ' ')}` : 'UNSET DATA_RETENTION_TIME_IN_DAYS'};`,
        ),
      ],
    ),
  ];
};

/**
 * Searching the written clause also finds columns that are used only within an expression. Names
 * are compared in lower case.
 */
const isClustered = ({ name }: Column, table: Table): boolean =>
  findNames(writeClustering(table)).has(name.toLowerCase());

/** The server keeps a column as long as the rows are clustered by it. */
const dropColumn: DdlProvider['dropColumn'] = (column, table) => {
  // The key is released in the same statement as the drop, and before it, so that the two can't be
  // separated when changes are sorted or left out. The new key, if there is one, comes from
  // alterOptions.
  const release = `ALTER TABLE ${standard.getFullName(table)} DROP CLUSTERING KEY;`;
  const [change, ...others] = operations.dropColumn(column, table);
  if (!change || !isClustered(column, table)) return operations.dropColumn(column, table);
  return [{ ...change, statement: `${release}\n${change.statement}` }, ...others];
};

const isGeneratedName: DdlProvider['isGeneratedName'] = ({ name }) => /^SYS_CONSTRAINT_[\da-f-]+$/i.test(name);

const dropConstraint = (constraint: ExistingConstraint, table: SchemaObject): readonly Change[] => {
  const { kind, name, columns } = constraint;
  const list = when(kind !== 'PRIMARY KEY', ` (${columns.map((column) => getName(column, table)).join(', ')})`);
  // Nothing tells whether a key has its own name in quotes where its table has.
  const isSpelled = ![table, table.schema].some(({ properties }) => getProperty(properties, 'isCaseSensitive'));
  // An unquoted name is stored in capitals, so PK_ORDERS means the same constraint with quotes or
  // without, and can be used even where quoting is unclear. Otherwise the constraint is addressed
  // by its kind and columns, as in DROP UNIQUE (a, b). A primary key needs no columns, since a
  // table has one at most.
  const isNamed = hasCertainName(constraint, isGeneratedName) && (isSpelled || name === name.toUpperCase());
  const named = isNamed ? `CONSTRAINT ${getName(name, table)}` : kind + list;
  return changesOf([table, constraint], [`ALTER TABLE ${standard.getFullName(table)} DROP ${named};`], {
    isDrop: true,
  });
};

/** One block, which ends at its first error. A transaction wouldn't help, since each change of a table ends it. */
const keepTogether: DdlProvider['keepTogether'] = (statements) => [
  `EXECUTE IMMEDIATE ${quoteBody(
    `BEGIN\n\n${joinFilled(
      statements.map(({ statement }) => statement),
      '\n\n',
    )}\n\nEND;`,
  )};`,
];

/** One block, which ends at its first error. */
const storeValues: DdlProvider['storeValues'] = ({ old, new: column }, table) => {
  // The interim name must not meet another one in the table: total is kept in stored_total, or in
  // a free variation of it.
  const [from, interim] = [old.name, findFreeName(`stored_${old.name}`, table.takenNames)].map((name) =>
    getName(name, table),
  );
  const alter = `ALTER TABLE ${standard.getFullName(table)}`;
  // The values are copied before the old column goes, and the copy then takes over its name. IF
  // NOT EXISTS lets the block run again if it stopped before the DROP, as the UPDATE fills the
  // interim column anew.
  const block = [
    `BEGIN ${alter} ADD COLUMN IF NOT EXISTS ${interim} ${getType(column)}`,
    `UPDATE ${standard.getFullName(table)} SET ${interim} = ${from}`,
    `${alter} DROP COLUMN ${from}`,
    `${alter} RENAME COLUMN ${interim} TO ${from}`,
    'END;',
  ].join('; ');
  return changesOf([table, old], [`EXECUTE IMMEDIATE ${quoteEscapedText(block)};`]);
};

/** Stops the script with this message if the condition holds for the rows: a text is no number. */
const refuse = (condition: string, message: string, rows: string): readonly Change[] => {
  // Both branches are texts, so the cast decides: '0' becomes a number, and the message fails and
  // shows up in the error. Conditions use COUNT(*), which gives one row even for an empty table,
  // so the check takes place there too.
  const answer = `CASE WHEN ${condition} THEN ${quoteEscapedText(message)} ELSE '0' END`;
  return changesOf([], [`SELECT CAST(${answer} AS INT) FROM ${rows};`]);
};

/** The default of a new column can only be a plain value of its own type, and can't be changed later. */
const addColumn = (column: Column, table: Table): readonly Change[] => {
  const tableName = standard.getFullName(table);
  const name = getName(column.name, table);
  const value = getDefault(column);
  const definition = convertColumnDefinition(column, table);
  // The default can stay if it is a plain value, or if it isn't in the definition at all because
  // an expression or a counter took its place. A default that fitDefault had to cast, like
  // '2024-01-31'::DATE, isn't plain.
  const isTaken = plainValue.test(value) || !definition.includes(` DEFAULT ${value}`);
  // Existing rows are empty in the new column at first, so it can't be required yet. It is added
  // without default and NOT NULL, then filled by the UPDATE, and only then set to NOT NULL.
  const plain = { ...column, isRequired: false, properties: omit(column.properties, ['default']) };
  const add = `ALTER TABLE ${tableName} ADD COLUMN ${isTaken ? definition : convertColumnDefinition(plain, table)};`;
  if (isTaken) return changesOf([table, column], [add]);
  return [
    ...changesOf(
      [table, column],
      [
        add,
        // Some clients continue after an error. If the column exists already, the values that people have entered stay.
        `UPDATE ${tableName} SET ${name} = ${value} WHERE ${name} IS NULL;`,
        when(column.isRequired, `ALTER TABLE ${tableName} ALTER COLUMN ${name} SET NOT NULL;`),
      ],
    ),
    ...leaveOut('SCRIPTS___DEFAULT_OF_NEW_COLUMN', definition),
  ];
};

/** The statement only asks by itself for a column that gets no value. */
const addMissingColumn: DdlProvider['addMissingColumn'] = (column, table) => {
  const changes = addColumn(column, table);
  // Looks at the definition before its default was taken out, so a column that addColumn fills
  // afterwards isn't plain either. A word like AS in a column's note also matches, which just
  // leads to the more general way of addIfMissing.
  const isPlain = !/ (?:DEFAULT|IDENTITY|AUTOINCREMENT|AS|PRIMARY KEY|UNIQUE)\b/.test(
    convertColumnDefinition(column, table),
  );
  const ask = (change: Change): Change => ({
    ...change,
    statement: change.statement.replace(' ADD COLUMN ', ' ADD COLUMN IF NOT EXISTS '),
  });
  return isPlain ? changes.map(ask) : addIfMissing(changes, column, table);
};

/**
 * Accepts a single literal from start to end: 'it''s', -1.5, TRUE or NULL, but not 'a' || 'b' or
 * CURRENT_DATE. The empty alternative at the end stands for a column without a default.
 */
const plainValue = /^(?:'[^'\\]*(?:(?:''|\\.)[^'\\]*)*'|-?\d+(?:\.\d+)?|TRUE|FALSE|NULL|)$/i;

/**
 * The shared operations have to be spread first, because members after them replace those of the
 * same name.
 */
export const snowflakeProvider: DdlProvider = {
  ...operations,
  keepTogether,
  storeValues,
  // A default on a binary column is taken out here, before any statement is written.
  hydrateColumn: (column) =>
    /^(?:VAR)?BINARY\b/.test(getType(column)) && getDefault(column)
      ? { ...column, properties: refuseDefault(column.properties) }
      : operations.hydrateColumn(column),
  // Existing rows can't be numbered.
  canNumberRows: false,
  // A new sign must not exist yet, so finding it means that the script has run before. For a sign
  // that the script removes it is the other way round: the script stops if nothing is found.
  refuseSecondRun: (sign, message) =>
    refuse(`COUNT(*) ${sign.isNew ? '>' : '='} 0`, message, findSign(sign, catalogue)),
  // With a column, only rows without a value in it stop the script; without one, any row in the
  // table does.
  refuseRows: ({ table, column, message }) =>
    refuse(
      'COUNT(*) > 0',
      message,
      standard.getFullName(table) + when(column, ` WHERE ${getName(column?.name ?? '', table)} IS NULL`),
    ),
  // Only hybrid tables have indexes.
  hydrateIndex: (index, table) => (table.properties.hybrid && index.keys.length > 0 ? index : undefined),
  createDatabase: (database) => `CREATE DATABASE IF NOT EXISTS ${getName(database.name)};\n${enterDatabase(database)}`,
  enterDatabase,
  createSchema,
  createSchemaObjects,
  createTable,
  convertColumnDefinition,
  createIndex,
  createView,
  alterView,
  createDualityView: createView,
  addColumn,
  addMissingColumn,
  hydrateAlterColumn,
  alterColumn,
  dropColumn,
  alterTable,
  alterOptions,
  // These are the options that alterOptions compares, so the two have to be kept in step.
  listAlterableOptions: () => ['clusteringKey', 'DATA_RETENTION_TIME_IN_DAYS'],
  addMissingKey: (key, _place, table) => operations.addConstraint(key, table),
  dropConstraint,
  isGeneratedName,
  dropIndex: (index, table) =>
    changesOf([table, index], [`DROP INDEX IF EXISTS ${standard.getFullName(table)}.${getName(index.name, table)};`], {
      isDrop: true,
    }),
};
