/*
 * Builds the part of a DDL provider that two warehouse dialects share, from a quoting function, a
 * table of types and the dialect's manners. The inner functions share the translator, the
 * catalogue and the standard statements made from these. A default passes from `getDefault`
 * through `writeDefault`, which gets the type's family, to `fitDefault`. Conditional statements
 * get their condition from `findColumn` or `findConstraint`, are wrapped by `runIf` and end in the
 * dialect's `runBlock`. The operations are only a partial provider, which a dialect has to
 * complete.
 */
import { memoize } from '../../../../common/memoize.ts';
import type { Field } from '../../../../model/field.ts';
import { type Literals, writeDefault } from '../defaults.ts';
import { type Dialect, escapedQuotes, type NamesOfModel, translate } from '../translate.ts';
import { isActive } from '../lists.ts';
import type { Change, DdlProvider } from '../provider.ts';
import type { Column, Quote, Schema, SchemaObject, Table } from '../sqlObjects.ts';
import { numberOf } from '../../../../common/readNumber.ts';
import { trimmedText, when } from '../values.ts';
import {
  decorateType,
  getFamily,
  getTypeNames,
  type TypeTable,
} from '../../../../modelling/columnTypes/columnTypes.ts';
import {
  changesOf,
  commonOperations,
  compareColumns,
  isSameName,
  isSameWithoutCase,
  refuseDefault,
  withoutChecks,
} from './common.ts';
import { type Catalogue, findRows } from './catalogue.ts';
import { createStandardSql, quoteEscapedText } from './standard.ts';

/**
 * Only `fitDefault` and `runBlock` are called directly here. The rest also flows into the
 * translator's dialect, and `schemas` and `quotesKeepCase` shape the catalogue.
 */
interface Manners extends Pick<Dialect, 'key' | 'wordings' | 'hasLists' | 'quotesKeepCase' | 'jsonReader'> {
  /** Changes a default so that the database accepts it for a column of this type. */
  readonly fitDefault: (value: string, type: string) => string;
  /** The database's list of all schemas, and the column with their names. */
  readonly schemas: readonly [list: string, name: string];
  /** Runs statements that depend on a condition, which scripts can't do by themselves. */
  readonly runBlock: (block: string, schema: Schema) => string;
}

/** Statements that Snowflake and Redshift write alike. Neither has user-defined types, checks, or indexes on views. */
export const createWarehouseSql = (quote: Quote, types: TypeTable, { fitDefault, runBlock, ...manners }: Manners) => {
  const dialect = {
    ...manners,
    quoteName: quote,
    quotedParts: escapedQuotes,
    hasSquareBrackets: false,
    // Behind a plus, these aren't texts: `day + '7 days'`.
    spokenTexts: /^'(?:now|\d+ (?:year|month|week|day|hour|minute|second)s?)'$/i,
    dateWriter: 'to_char',
  } satisfies Dialect;
  const translateSql = (sql: string, names?: NamesOfModel): string => translate(sql, dialect, names);
  const literals: Literals = {
    quoteText: quoteEscapedText,
    truthValues: ['FALSE', 'TRUE'],
    translate: translateSql,
  };
  // It takes the field and not the column, because copies of a column made by spreading still
  // share one properties object. An empty default and NULL skip `fitDefault`, as they need no
  // fitting to a type. `getType` is declared further down, so this must not be called before
  // `createWarehouseSql` has got there.
  const computeDefault = memoize((field: Field): string => {
    const type = getType({ properties: field });
    const value = writeDefault(field.default, getFamily(type, field), literals);
    return value && value !== 'NULL' ? fitDefault(value, type) : value;
  });
  const getDefault = ({ properties }: Column): string => computeDefault(properties);
  /** Names without quotes are stored in one case. */
  const store: Quote = (name, owner) => {
    // If quotes don't keep the case, every name is stored in lower case. Otherwise the quoted form
    // tells the two cases apart: a name that gets quotes stays as it is, and a plain `orders` is
    // stored as `ORDERS`.
    if (!manners.quotesKeepCase) return name.toLowerCase();
    return quote(name, owner).startsWith('"') ? name : name.toUpperCase();
  };
  // `write` and `read` must fold names alike. Where quotes don't keep the case, a lookup compares
  // `LOWER(COLUMN_NAME)` with a text in lower case; if only one side were folded, existing objects
  // wouldn't be found.
  const catalogue = {
    write: (name, owner) => quoteEscapedText(store(name, owner)),
    read: (column: string) => (manners.quotesKeepCase ? column : `LOWER(${column})`),
    currentSchema: 'CURRENT_SCHEMA()',
    schemas: manners.schemas,
  } satisfies Catalogue;
  const isSame = manners.quotesKeepCase ? isSameName : isSameWithoutCase;
  // With overloads, dropping a routine needs its types, so the parameters `a int, b decimal(9, 2)`
  // of a function `f` lead to `DROP FUNCTION f(int, decimal(9, 2));`.
  const standard = createStandardSql(quote, { end: (statement) => `${statement};`, hasOverloads: true });

  /** An unknown type may be newer than this table. */
  const getType = ({ properties: field }: Pick<Column, 'properties'>): string => {
    const names = getTypeNames(field);
    const name = names[0]?.toUpperCase() ?? '';
    // `decorateType` decides first. Only if it yields nothing is the first name used in upper
    // case, bare if it is a single word and quoted if it has spaces or other signs.
    return decorateType(names, field, types) ?? (/^\w+$/.test(name) ? name : quote(name));
  };

  /** Runs the statement if the database has such rows, or if it has none. */
  const runIf = (condition: string, statement: string, schema: Schema): string =>
    runBlock(`BEGIN IF (${condition}) THEN ${statement} END IF; END`, schema);
  // Holds if the table has no such column, so that `runIf` then runs the statement that adds it.
  const findColumn = (name: string, table: SchemaObject): string =>
    `NOT EXISTS (SELECT * FROM INFORMATION_SCHEMA.COLUMNS WHERE ${findRows(table, catalogue)}` +
    ` AND ${catalogue.read('COLUMN_NAME')} = ${catalogue.write(name, table)})`;

  /** Without a name, it is the primary key. */
  const findConstraint = (name: string, table: SchemaObject): string =>
    `EXISTS (SELECT * FROM INFORMATION_SCHEMA.TABLE_CONSTRAINTS WHERE ${findRows(table, catalogue)} AND ` +
    `${name ? `${catalogue.read('CONSTRAINT_NAME')} = ${catalogue.write(name, table.schema)}` : "CONSTRAINT_TYPE = 'PRIMARY KEY'"})`;

  /** Adds a column by these changes if the table lacks it. Otherwise, its values stay as well. */
  const addIfMissing = (changes: readonly Change[], { name }: Column, table: Table): readonly Change[] => {
    // All active statements go into one block with a single check. With a check for each, the
    // first would add the column, and the following ones would find it and be skipped. The block
    // replaces the statement of the first active change and keeps that change's other fields. The
    // statements are joined by spaces, so each must bring its own semicolon. Inactive changes
    // follow unaltered, and without active ones no block is written.
    const { active = [], others = [] } = Object.groupBy(changes, (change) => (isActive(change) ? 'active' : 'others'));
    const statements = active.map(({ statement }) => statement).join(' ');
    return [
      ...active
        .slice(0, 1)
        .map((change) => ({ ...change, statement: runIf(findColumn(name, table), statements, table.schema) })),
      ...others,
    ];
  };

  const operations = {
    ...commonOperations,
    quoteName: quote,
    translate: translateSql,
    speaker: dialect,
    getDefault,
    // Creating `public` without a condition would fail, as the database already has it.
    hydrateSchema: (schema) =>
      isInEveryDatabase(schema) ? { ...schema, properties: { ...schema.properties, ifNotExist: true } } : schema,
    hydrateJsonSchemaColumn: withScale,
    // The default of a document would only be a text, if the database accepts it at all.
    hydrateColumn: (column) => {
      // Only defaults that begin with an apostrophe are refused. A function call that builds the
      // document stays.
      const value = getDefault(column);
      const isText = /^(?:VARIANT|OBJECT|ARRAY|SUPER)$/.test(getType(column)) && value.startsWith("'");
      return isText ? { ...column, properties: refuseDefault(column.properties) } : column;
    },
    hydrateTable: withoutChecks,
    hydrateViewIndex: () => undefined,
    createUdt: () => '',
    createKeyConstraint: standard.createKeyConstraint,
    createCheckConstraint: standard.createCheckConstraint,
    createForeignKeyConstraint: standard.createForeignKeyConstraint,
    // The standard statement has no end of its own, so the semicolon is added here, as in
    // `createForeignKey`.
    addConstraint: (constraint, table) => `${standard.addConstraint(constraint, table)};`,
    createForeignKey: (key) => ({
      statement: `${standard.addConstraint(standard.createForeignKeyConstraint(key), key.foreignTable)};`,
      isActivated: key.isActivated,
    }),
    createViewIndex: () => '',

    // Yields no schema to drop for `public`, the counterpart of its conditional creation in
    // `hydrateSchema`.
    hydrateDropDatabase: (schema) => (isInEveryDatabase(schema) ? undefined : schema),
    // Everything that the model knows of the schema has been dropped by then. The rest must not be deleted by the
    // script.
    dropDatabase: (schema) =>
      changesOf([schema], [`DROP SCHEMA IF EXISTS ${quote(schema.name, schema)} RESTRICT;`], { losesData: true }),
    // The renaming has to come first, because the comment already addresses the schema by its new
    // name.
    alterDatabase: ({ old, new: schema, isRenamed, isDescribedAnew }) => {
      const name = quote(schema.name, schema);
      return changesOf(
        [schema],
        [
          when(isRenamed, `ALTER SCHEMA ${quote(old.name, old)} RENAME TO ${name};`),
          when(isDescribedAnew, commentOn(`SCHEMA ${name}`, schema.description)),
        ],
      );
    },
    // The quoted spellings are compared, by the rule for case that `isSame` has taken from the
    // dialect.
    hydrateAlterDatabase: (schemas) => ({
      ...commonOperations.hydrateAlterDatabase(schemas),
      isRenamed: !isSame(quote(schemas.old.name, schemas.old), quote(schemas.new.name, schemas.new)),
    }),
    // Types and defaults are compared through the same functions that write them.
    hydrateAlterColumn: (columns, table) => ({
      ...compareColumns(columns, { getType, getDefault }),
      isRenamed: !isSame(quote(columns.old.name, table), quote(columns.new.name, table)),
    }),
    // A column with an expression holds only computed values, so dropping it loses no data.
    dropColumn: (column, table) =>
      changesOf(
        [table, column],
        [`ALTER TABLE ${standard.getFullName(table)} DROP COLUMN ${quote(column.name, table)};`],
        { isDrop: true, losesData: trimmedText(column.properties.expression) === '' },
      ),
    dropTable: (table) =>
      changesOf([table], [`DROP TABLE IF EXISTS ${standard.getFullName(table)};`], { losesData: true }),
    // Materialized views need their own form, `DROP MATERIALIZED VIEW`; a plain DROP VIEW is for
    // ordinary ones.
    dropView: (view) => {
      const kind = when(view.properties.materialized, ' MATERIALIZED');
      return changesOf([view], [`DROP${kind} VIEW IF EXISTS ${standard.getFullName(view)};`], { isDrop: true });
    },
    dropUdt: () => [],
    // Dropping a constraint that isn't there would fail, so the block first looks for it in the
    // catalogue. Both the lookup and the statement treat the schema as the owner of the name, so
    // that they agree on its quotes.
    dropPossibleKey: (name, table) => {
      const drop = `ALTER TABLE ${standard.getFullName(table)} DROP CONSTRAINT ${quote(name, table.schema)};`;
      return changesOf([table], [runIf(findConstraint(name, table), drop, table.schema)], { isDrop: true });
    },
    renameConstraint: () => [],
    canRenameSchemas: true,
    beginScript: '',
    canChangeDatabase: true,
    plainLength: Infinity,
    holdsColumns: 'never',
  } satisfies Partial<DdlProvider>;

  // `addIfMissing` isn't among the operations, so a dialect has to wrap its own column changes
  // with it.
  return { standard, getType, getDefault, catalogue, addIfMissing, operations };
};

/**
 * The object must arrive complete with its kind and quoted name, such as `SCHEMA sales`. Only the
 * description is escaped: `it's` becomes `'it''s'`.
 */
export const commentOn = (object: string, description: string): string =>
  `COMMENT ON ${object} IS ${quoteEscapedText(description)};`;

/**
 * Any case counts, so a schema `PUBLIC` is recognised too.
 */
const isInEveryDatabase = ({ name }: Schema): boolean => name.toLowerCase() === 'public';

/**
 * A precision of 10 without a scale becomes 10 and 0. A given scale stays, even if it is 0, and
 * without a precision the field is returned unchanged.
 */
const withScale = (field: Field): Field =>
  numberOf(field.precision) && numberOf(field.scale) === undefined ? { ...field, scale: 0 } : field;
