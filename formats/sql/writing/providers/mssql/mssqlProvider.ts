/*
 * Gathers what is needed to write a model as a script for SQL Server, and adds the statements for
 * databases, schemas, sequences, routines, types, foreign keys and views. The hydrating functions
 * adapt objects to the server's rules, for instance by choosing the clustered index of a view, and
 * the creating functions rely on their result. Most creating functions build a bare statement and
 * pass it to writeBatches, together with its descriptions and, if wanted, a condition that finds
 * an existing object. The provider at the end joins all this with the shared operations.
 */
import type { DdlProvider } from '../../provider.ts';
import type {
  Column,
  Constraint,
  Database,
  ForeignKey,
  Index,
  ObjectStatement,
  Properties,
  Schema,
  SchemaObject,
  SqlView,
  Statement,
} from '../../sqlObjects.ts';
import { getText } from '../../../../../config/texts/getText.ts';
import { textOrEmpty } from '../../../../../model/objects.ts';
import { commentInline } from '../../../../writing/comments.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import { isBalanced, opaque, replaceTokens, splitIntoTokens } from '../../expressions.ts';
import { isActive } from '../../lists.ts';
import { findSources } from '../../queries.ts';
import { numberOf } from '../../../../../common/readNumber.ts';
import { clause, joinFilled, oneOf, when } from '../../values.ts';
import { commonOperations } from '../common.ts';
import { getNewStart, type Routine, writeSequenceStep, writeSequenceSteps } from '../standard.ts';
import { alterations, isBound } from './alterations.ts';
import { type ActionKeyword, isRefused, readAction } from './cascades.ts';
import {
  convertColumnDefinition,
  createType,
  getDefaultValue,
  hydrateColumn,
  hydrateJsonSchemaColumn,
  writeTableType,
} from './columns.ts';
import { historyOperations } from './history.ts';
import { createIndex, hydrateIndex, isInMemory, isRowIndex } from './indexes.ts';
import {
  redescribe,
  setDescription,
  describe,
  dialect,
  findObject,
  isDefaultSchema,
  quote,
  standard,
  translateSql,
  writeBatches,
} from './spelling.ts';
import { hasBatchEnd, inOwnBatch, quoteText } from './texts.ts';
import { createKeyConstraint, createTable, hydrateTable } from './tables.ts';

const createDatabase = (database: Database): string => {
  // The database is always guarded, whatever the model says, and entered in any case, so the
  // script continues in it whether it is new or not.
  const existing = `sys.databases WHERE name = ${quoteText(database.name)}`;
  return `${writeBatches(`CREATE DATABASE ${quote(database.name)}`, [], existing)}\n${enterDatabase(database)}`;
};

const enterDatabase = ({ name }: Database): string => {
  // A USE inside of a text only applies to that text.
  if (hasBatchEnd(name))
    throw new Error(`The database ${JSON.stringify(name)} needs a name without a line that says GO.`);
  return writeBatches(`USE ${quote(name)}`);
};

const createSchema = (schema: Schema): string => {
  const { name, properties } = schema;
  const statement = `CREATE SCHEMA ${quote(name)}`;
  const description = describe(schema.description, schema);
  // The server creates its default schema itself, so only the description is left to write.
  if (isDefaultSchema(schema)) return description.map((each) => writeBatches(each.statement)).join('');

  // CREATE SCHEMA has to be the first statement of its batch. Behind a condition it can't be, so
  // it is wrapped into a batch of its own.
  return properties['ifNotExist']
    ? writeBatches(inOwnBatch(statement), description, `sys.schemas WHERE name = ${quoteText(name)}`)
    : writeBatches(statement, description);
};

const createSchemaObjects = (schema: Schema): readonly ObjectStatement[] => [
  ...standard.createEach(schema, {
    kind: 'SEQUENCE',
    keyword: 'sequences',
    create: (fullName, sequence) => {
      const statement = startSequence(fullName, sequence) + writeSequenceSteps(sequence) + writeBounds(sequence);
      return writeBatches(statement, [], when(schema.properties['ifNotExist'], findObject(fullName)));
    },
    alter: (fullName, sequence, before) => {
      const start = clause(' RESTART WITH ', getNewStart(sequence, before));
      // ALTER SEQUENCE keeps the old increment if none is given. A step that was removed from the
      // model therefore has to be set back to 1 explicitly.
      const step = writeSequenceStep(sequence) || ' INCREMENT BY 1';
      return writeBatches(`ALTER SEQUENCE ${fullName}${start}${step}${writeBounds(sequence)}`);
    },
    succeed: continueSequence,
    leavesPredecessor: true,
  }),
  // Other functions come before the tables, whose columns and checks may call them.
  ...standard.createRoutines(schema, createRoutine, ({ result }) => /^table\b/i.test(result)),
];

/**
 * The name integer is translated, since the list only knows INT. Without a type from the list
 * there is no AS, and the server takes BIGINT.
 */
const startSequence = (fullName: string, { dataType }: Properties): string => {
  const type = oneOf(dataType === 'integer' ? 'int' : dataType, [
    'TINYINT',
    'SMALLINT',
    'INT',
    'BIGINT',
    'DECIMAL',
    'NUMERIC',
  ]);
  return `CREATE SEQUENCE ${fullName}${clause(' AS ', type)}`;
};

/**
 * The new sequence continues with the number of the old one. The old one can't be renamed as long as columns use it in
 * their default.
 */
const continueSequence = (fullName: string, sequence: Properties, oldName: string): string => {
  // The number is only known when the script runs, so it is read from sys.sequences: a current
  // value of 41 and an increment of 1 give START WITH 42. Both columns are of type sql_variant,
  // which can't be added without a cast. START WITH needs a constant, so the whole statement is
  // put together as a text and executed.
  const next = ['current_value', 'increment'].map((column) => `CAST(${column} AS DECIMAL(38))`).join(' + ');
  return writeBatches(
    `DECLARE @statement NVARCHAR(MAX) = (SELECT ${quoteText(`${startSequence(fullName, sequence)} START WITH `)} + CAST(${next} AS NVARCHAR(40))` +
      ` + ${quoteText(writeSequenceStep(sequence) + writeBounds(sequence))}\n` +
      `FROM sys.sequences WHERE object_id = OBJECT_ID(${quoteText(oldName)}));\nEXEC(@statement)`,
  );
};

/**
 * The cycle may be a truth value or the word cycle. Anything else writes nothing.
 */
const writeBounds = ({ minValue, maxValue, cycle, cacheValue }: Properties): string =>
  clause(' MINVALUE ', numberOf(minValue)) +
  clause(' MAXVALUE ', numberOf(maxValue)) +
  when(cycle === true || cycle === 'cycle', ' CYCLE') +
  clause(' CACHE ', numberOf(cacheValue));

const createRoutine = ({ kind, fullName, parameters, result, body }: Routine): string => {
  // A function needs its brackets even without parameters, while a procedure lists its parameters
  // bare, or has none.
  const head = kind === 'FUNCTION' ? `(${parameters})\nRETURNS ${result}` : clause(' ', parameters);
  return writeBatches(`CREATE OR ALTER ${kind} ${fullName}${head}\nAS ${body}`);
};

const createUdt = (type: Column, schema: Schema): string => guardType(createType(type, schema), type, schema);

const createTableType = (type: Column, columns: readonly Column[], schema: Schema): string =>
  guardType(writeTableType(type, columns, schema), type, schema);

/**
 * An empty statement comes from a type that can't have another name, and must stay empty instead
 * of becoming an empty batch. TYPE_ID gives NULL for an unknown name, so the condition then finds
 * no row and the type is created.
 */
const guardType = (statement: string, type: Column, schema: Schema): string => {
  if (!statement) return '';

  const name = standard.getFullName({ name: type.name, schema });
  const existing = when(schema.properties['ifNotExist'], `sys.types WHERE user_type_id = TYPE_ID(${quoteText(name)})`);
  return writeBatches(statement, [], existing);
};

const createForeignKeyConstraint = (key: ForeignKey, { listsAll = key.isActivated } = {}): Constraint => {
  const constraint = standard.createForeignKeyConstraint(key, { listsAll });
  const write = (words: string, keyword: ActionKeyword): string => {
    const action = readAction(key, keyword);
    // The key itself has to be among the others, in the order of the model, because a refusal is
    // looked up by its id and falls on the later key. If two keys from one table to another both
    // say CASCADE, the first keeps it, and the second gets NO ACTION with a comment that names
    // CASCADE.
    if (!isRefused(key.others, key.properties, keyword)) return clause(words, action);
    return `${words}NO ACTION ${commentInline(getText('SCRIPTS___REFUSED_ACTION', { action }))}`;
  };
  const actions = write(' ON DELETE ', 'relationshipOnDelete') + write(' ON UPDATE ', 'relationshipOnUpdate');
  return { ...constraint, statement: constraint.statement + actions };
};

const createForeignKey = (key: ForeignKey): Statement => ({
  statement: addConstraint(createForeignKeyConstraint(key, { listsAll: true }), key.foreignTable),
  isActivated: key.isActivated,
});

const addConstraint = (constraint: Constraint, table: SchemaObject): string => {
  // A constraint without a name can't be looked up, so it is added without a guard. Named ones
  // belong to the schema of their table, and are searched there.
  const isGuarded = table.properties.ifNotExist && constraint.name;
  const existing = isGuarded ? findObject(standard.getFullName({ name: constraint.name, schema: table.schema })) : '';
  return writeBatches(standard.addConstraint(constraint, table), [], existing);
};

/** In a view, SQL Server only allows an order together with a limit of rows. */
const limitRows = (query: string): string => {
  // Each masked part keeps its length, so that positions found in the code also hold in the query,
  // and words inside of such parts aren't taken for keywords.
  const code = query.replace(opaque, (part) => '¤'.repeat(part.length));
  if (/\b(?:top|offset|fetch|for)\b/i.test(code)) return query;
  // For SELECT a FROM t LIMIT 10, the match covers the blank before LIMIT up to the end, and count
  // is 10. Without a limit, the empty text cuts nothing off below.
  const [limit, count] = /\slimit (\d+)\s*$/i.exec(code) ?? [''];
  const rows = query.slice(0, query.length - limit.length);
  const order = code.toLowerCase().lastIndexOf('order by');
  // The order of a window ends with a bracket that was opened before it.
  const isOrdered = order >= 0 && isBalanced(code.slice(order));
  if (!isOrdered && !count) return query;
  // OFFSET requires an ORDER BY, so a query that only has a limit gets one without effect. The
  // example above ends with ORDER BY (SELECT NULL), OFFSET 0 ROWS and FETCH NEXT 10 ROWS ONLY. An
  // order without a limit only gets OFFSET 0 ROWS.
  return `${rows}${when(!isOrdered, '\nORDER BY (SELECT NULL)')}\nOFFSET 0 ROWS${when(count, ` FETCH NEXT ${count} ROWS ONLY`)}`;
};

/** An index on a view requires that the view is bound to its tables. */
const hydrateViewIndex = (index: Index, view: SchemaObject): Index | undefined =>
  hydrateIndex(isBound(view) ? index : { ...index, isActivated: false });

/** The first index of a view stores its rows: it has to be unique and clustered, and only one can be. */
const hydrateView = (view: SqlView): SqlView => {
  const candidates = view.indexes.filter(
    (index) => isActive(index) && index.properties['uniqueIndx'] && !index.filterExpression && isRowIndex(index),
  );
  // An index that is already marked as clustered wins over an earlier one that is merely unique.
  const first = candidates.find(({ properties }) => properties['clusteredIndx']) ?? candidates[0];
  const others = view.indexes.filter((index) => index !== first);
  const withClustering = (index: Index, clusteredIndx: boolean): Index => ({
    ...index,
    properties: { ...index.properties, clusteredIndx },
  });
  // The chosen index moves to the front, since the server refuses any other index on the view
  // before it exists. Its included columns go, because a clustered index can't have any. Without a
  // candidate, all indexes are deactivated.
  return {
    ...view,
    indexes: first
      ? [{ ...withClustering(first, true), include: [] }, ...others.map((index) => withClustering(index, false))]
      : others.map((index) => ({ ...index, isActivated: false })),
  };
};

const createViewIndex = (index: Index, view: SqlView): string => explainOff(index, view) + createIndex(index, view);

const explainOff = (index: Index, view: SqlView): string => {
  if (!isBound(view)) return `${getText('SCRIPTS___INDEX_OF_UNBOUND_VIEW')}\n`;
  // The properties still hold what the model says, while hydration only changes the index itself.
  // So the note appears if the index was meant to be active, but no index of the view is, and not
  // if someone turned it off.
  const isRefused = isItemActivated(index.properties) && !index.foreign && !view.indexes.some(isActive);
  return when(isRefused, `${getText('SCRIPTS___INDEX_WITHOUT_CLUSTERED')}\n`);
};

/** A view that is bound to its tables must name the schema of each table. */
const withSchemas = (view: SqlView): SqlView => {
  // A source of a single token has no schema: in a view of the schema sales, [orders] becomes
  // [sales].[orders], and dbo.orders stays. The places are positions in the list of tokens, so
  // both functions have to split the text in the same way.
  const tokens = splitIntoTokens(view.selectStatement);
  const nameless = findSources(tokens).filter(({ first, last, source }) => source && first === last);
  const places = new Set(nameless.map(({ last }) => last));
  const schemaName = quote(view.schema.name || 'dbo');
  const selectStatement = replaceTokens(view.selectStatement, (_, place) =>
    places.has(place) ? `${schemaName}.${tokens[place]}` : undefined,
  );
  return { ...view, selectStatement };
};

/** In SQL Server, a view is materialized by an index, and only a view that is bound to its tables can have one. */
const writeView = (view: SqlView): string => {
  const { viewAttrbute, materialized, withCheckOption } = view.properties;
  // A set, because a materialized view may also name SCHEMABINDING itself, and the server refuses
  // an attribute that is given twice.
  const attributes = new Set([
    oneOf(viewAttrbute, ['ENCRYPTION', 'SCHEMABINDING', 'VIEW_METADATA']),
    when(materialized, 'SCHEMABINDING'),
  ]);
  return (
    `VIEW ${standard.writeViewName(view)}${clause('\nWITH ', joinFilled([...attributes], ', '))}` +
    `\nAS ${limitRows(standard.writeQuery(isBound(view) ? withSchemas(view) : view))}${when(withCheckOption, '\nWITH CHECK OPTION')}`
  );
};

const createView = (view: SqlView): string => {
  const { ifNotExist, description } = view.properties;
  const statement = `CREATE ${writeView(view)}`;
  const descriptions = [
    ...describe(description, view.schema, ['VIEW', view.name]),
    ...view.columns
      .filter(isActive)
      .flatMap((column) => describe(column.description, view.schema, ['VIEW', view.name, 'COLUMN', column.name])),
  ];

  // Only the guarded form needs the wrapping, for CREATE VIEW must begin its batch too.
  return ifNotExist
    ? writeBatches(inOwnBatch(statement), descriptions, findObject(standard.getFullName(view)))
    : writeBatches(statement, descriptions);
};

/** Whether its columns keep their descriptions isn't certain. */
const alterView: DdlProvider['alterView'] = ({ old, new: view }, needsQuery) => {
  // The key holds both id and name, so a renamed column finds no old description and is treated as
  // one that had none.
  const before = new Map(old.columns.map(({ id, name, description }) => [`${id} ${name}`, description]));
  const [description, wanted] = [old, view].map(({ properties }) => textOrEmpty(properties.description));
  const texts = { old: description ?? '', new: wanted ?? '' };
  return joinBatches([
    when(needsQuery, `ALTER ${writeView(view)}`),
    redescribe(texts, view.schema, ['VIEW', view.name]),
    ...view.columns.filter(isActive).map(({ id, name, description: text }) => {
      const versions = { old: before.get(`${id} ${name}`) ?? '', new: text };
      const levels = ['VIEW', view.name, 'COLUMN', name];
      // Once the view is altered, the old descriptions can't be relied on, so each column that has
      // or had one is set anew. Otherwise only the difference between the versions matters.
      if (needsQuery) return when(versions.old || text, setDescription(text, view.schema, levels));
      return redescribe(versions, view.schema, levels);
    }),
  ]);
};

/**
 * Empty statements stay empty and drop out, so a view without changes gives an empty text.
 */
const joinBatches = (statements: readonly string[]): string =>
  joinFilled(
    statements.map((statement) => statement && writeBatches(statement)),
    '\n\n',
  );

/**
 * Later entries replace earlier ones of the same name, so the shared operations have to come first
 * and the functions of this provider last.
 */
export const mssqlProvider: DdlProvider = {
  ...commonOperations,
  ...alterations,
  ...historyOperations,
  quoteName: quote,
  translate: translateSql,
  speaker: dialect,
  getDefault: getDefaultValue,
  hydrateJsonSchemaColumn,
  hydrateColumn,
  hydrateIndex,
  hydrateTable,
  hydrateView,
  hydrateViewIndex,
  createDatabase,
  enterDatabase,
  createSchema,
  createSchemaObjects,
  createUdt,
  createTableType,
  createTable,
  hasIndexesInside: isInMemory,
  convertColumnDefinition,
  createKeyConstraint,
  createCheckConstraint: standard.createCheckConstraint,
  createForeignKeyConstraint,
  addConstraint,
  createForeignKey,
  createIndex,
  createView,
  alterView,
  createViewIndex,
  createDualityView: createView,
};
