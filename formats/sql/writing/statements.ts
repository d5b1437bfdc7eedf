import { getText } from '../../../config/texts/getText.ts';
import type { WrittenDialect } from '../../../config/writtenDialect.ts';
import type { Field } from '../../../model/field.ts';
import { commentLines } from '../../writing/comments.ts';
import { isItemActivated } from '../../writing/deactivated.ts';
import {
  describeColumn,
  describeType,
  isEmptyTable,
  isKeySeparate,
  isSeparate,
  listOwnTypes,
} from './describeTable.ts';
import { describeGuesses, findSourcesOfQuery } from './describeView.ts';
import { getDialectRules } from '../../../modelling/columnTypes/dialectRules.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { isJsonType } from '../../../modelling/fieldTypes/jsonTypes.ts';
import { getShownDefinition } from '../../../modelling/references/chains.ts';
import { relationshipsOf } from '../../../modelling/relationships/relationshipsOf.ts';
import { explainUnfinishedKey, writeForeignKey } from './foreignKeys.ts';
import { isActive } from './lists.ts';
import { listRefusedParts } from './materializedViews.ts';
import { findBusinessNames } from './missingNames.ts';
import type { DdlJob } from './provider.ts';
import type { Constraint, ForeignKey, Index, Schema, Statement, SqlView, Table } from './sqlObjects.ts';
import { nameFully } from './order.ts';
import { explainForeign, explainLost, listRefusals } from './providers/common.ts';
import { joinFilled } from './values.ts';

// Functions that write all statements of one object, with those of deactivated items as comments.

export const joinStatements = (statements: readonly string[]): string => joinFilled(statements, '\n\n');

/** @param isThere whether the script has created the schema before, for its types */
export const createSchemaDdl = ({ provider }: DdlJob, schema: Schema, isThere = false): string =>
  provider.commentIfDeactivated(
    joinStatements([
      schema.databaseName && provider.createDatabase(provider.hydrateDatabase(schema)),
      schema.name && !isThere ? provider.createSchema(schema) : '',
    ]),
    schema,
  );

/** Each object comes with the tables and views that must exist before it. */
export const createSchemaObjectsDdl = (job: DdlJob, schema: Schema) =>
  job.provider.createSchemaObjects(schema).map(({ statement, isActivated, query = '' }) => ({
    statement: writeStatement(job, { statement, isActivated: isActivated && schema.isActivated }),
    needs: findSourcesOfQuery(job, query, schema).map(({ id }) => id),
  }));

/**
 * @param schema the one that uses the types, and that has those for which no script has named another
 * @param isShared whether the script of another schema may have created the others
 */
export const createTypesDdl = (
  job: DdlJob,
  definitions: readonly Field[],
  schema: Schema,
  { isShared = false } = {},
): string =>
  joinStatements(
    definitions.map((definition) => {
      const type = describeType(job, definition);
      return job.provider.commentIfDeactivated(
        job.provider.createUdt(
          type,
          type.schema && isShared
            ? { ...type.schema, properties: { ...type.schema.properties, ifNotExist: true } }
            : (type.schema ?? schema),
        ),
        schema.isActivated ? type : schema,
      );
    }),
  );

/** Types that no column has. */
export const createFreeTypesDdl = (job: DdlJob, definitions: readonly Field[], schema: Schema): string =>
  joinStatements(
    definitions.map((definition) => {
      const type = describeType(job, definition);
      const tableType = writeTableType(job, definition, type.schema ?? schema);
      return tableType
        ? job.provider.commentIfDeactivated(tableType, schema.isActivated ? type : schema)
        : createTypesDdl(job, [definition], schema);
    }),
  );

/** A type with columns describes whole rows, if no column has it. The parts of a JSON text are no columns. */
export const writeTableType = (job: DdlJob, definition: Field, schema: Schema): string => {
  const { properties = [] } = getShownDefinition(job.model, definition);
  const isText = properties.some((field) => isJsonType(job.target, typeOf(field)));
  const columns = isText ? [] : properties.map((field) => describeColumn(job, field)).filter(isActive);
  return columns.length > 0 ? job.provider.createTableType(describeType(job, definition), columns, schema) : '';
};

/** The table's own types, the table with these foreign keys inside, the separate constraints, and its indexes. */
export const createTableDdl = (job: DdlJob, table: Table, foreignKeys: readonly ForeignKey[]): string => {
  const { provider } = job;
  warnOfLostParts(job, table);
  const inside: Constraint[] = [];
  const behind: Constraint[] = [];
  for (const key of table.keys)
    (isKeySeparate(job, key) ? behind : inside).push(provider.createKeyConstraint(key, table));
  for (const check of table.checks) {
    (isSeparate(job, 'checkConstraints') ? behind : inside).push(provider.createCheckConstraint(check, table));
  }
  for (const key of foreignKeys) inside.push(provider.createForeignKeyConstraint(key));

  const statements = [
    createTypesDdl(job, listOwnTypes(job, table.properties), { ...table.schema, isActivated: true }),
    provider.createTable(table, inside),
    ...behind.map((constraint) => provider.commentIfDeactivated(provider.addConstraint(constraint, table), constraint)),
    provider.hasIndexesInside(table)
      ? ''
      : createIndexesDdl(job, table.indexes, (index) => provider.createIndex(index, table)),
  ];
  const script = provider.commentIfDeactivated(warnOfBusinessNames(job, table) + joinStatements(statements), table);
  const isRefused = isEmptyTable(table.properties) && isItemActivated(table.properties);
  const reason = isRefused ? warnOfRefusal(job, getText('SCRIPTS___TABLE_WITHOUT_COLUMNS', { table: table.name })) : '';
  const unfinished = relationshipsOf(job.model, table.id).flatMap((relationship) =>
    relationship.childCollection === table.id ? explainUnfinishedKey(job, relationship) : [],
  );
  return joinStatements([reason + script, ...unfinished.map((each) => writeStatement(job, each))]);
};

const warnOfBusinessNames = (job: DdlJob, table: Table): string => {
  const names = isActive(table) ? findBusinessNames(table) : [];
  if (names.length === 0) return '';

  return warnOfRefusal(job, getText('SCRIPTS___BUSINESS_NAMES', { table: table.name, names: names.join(', ') }));
};

/** Warns of what the database doesn't take of a table. Comments in the script say the same. */
export const warnOfLostParts = ({ warn, dialect }: DdlJob, table: Table, known: readonly string[] = []): void => {
  if (!isActive(table)) return;
  for (const refusal of listLostParts(dialect, table)) if (!known.includes(refusal)) warn?.(nameFully(table) + refusal);
};

/** What of a table the database doesn't take, or not as people may expect. Each belongs behind the name of the table. */
export const listLostParts = (dialect: WrittenDialect, table: Table): readonly string[] => {
  const { columns, keys } = table;
  const mayBeEmpty = new Set(columns.flatMap(({ isRequired, name }) => (isRequired ? [] : name)));
  const unique = [
    ...columns.filter(({ isUnique }) => isUnique).map((column) => [column]),
    ...keys.flatMap((key) => (isActive(key) && key.keyType === 'UNIQUE' ? [key.parts.filter(isActive)] : [])),
  ].map((parts) => parts.map(({ name }) => name));
  const narrow = getDialectRules(dialect).takesOneEmptyRow
    ? unique.filter((names) => names.some((name) => mayBeEmpty.has(name)))
    : [];
  return [
    ...listRefusals(table),
    ...narrow.map((names) => `: ${getText('SCRIPTS___ONE_EMPTY_ROW', { columns: names.join(', ') })}`),
  ];
};

/** Gives the reason why the database refuses a statement, both in the script and as a warning. */
export const warnOfRefusal = ({ warn }: DdlJob, reason: string): string => {
  warn?.(reason);
  return `${commentLines(reason, '-- ')}\n`;
};

export const createForeignKeyDdl = (job: DdlJob, key: ForeignKey): string =>
  writeStatement(job, writeForeignKey(job, key));

/** @param statement changes an existing view instead, which has lost its indexes by then */
export const createViewDdl = (job: DdlJob, view: SqlView, statement?: string): string => {
  const { provider } = job;
  const statements = view.properties.duality
    ? [warnOfGuesses(job, view) + provider.createDualityView(view)]
    : [
        warnOfGuesses(job, view) + warnOfQuery(job, view) + (statement ?? provider.createView(view)),
        createIndexesDdl(job, view.indexes, (index) => provider.createViewIndex(index, view)),
      ];
  return warnOfMissing(job, view) + provider.commentIfDeactivated(joinStatements(statements), view);
};

/** If a person has deactivated the view, there is no reason to report. */
const warnOfMissing = (
  job: DdlJob,
  { name: view, foreign, switchedOff = [], lostNames = [], refusedSource: source, properties }: SqlView,
): string => {
  if (!isItemActivated(properties)) return '';
  if (foreign) return warnOfRefusal(job, getText('SCRIPTS___FOREIGN_IN_VIEW', { view, foreign }));
  const names = switchedOff.join(', ');
  if (names) return warnOfRefusal(job, getText('SCRIPTS___SWITCHED_OFF_IN_VIEW', { view, names }));
  const lost = lostNames.join(', ');
  if (lost) return warnOfRefusal(job, getText('SCRIPTS___LOST_NAMES_IN_VIEW', { view, names: lost }));
  return source ? warnOfRefusal(job, getText('SCRIPTS___VIEW_OF_REFUSED', { view, source })) : '';
};

/**
 * Warns of a view with a guessed query, both in the script and in the messages. It runs without an error, and may give
 * wrong rows.
 */
const warnOfGuesses = ({ warn }: DdlJob, view: SqlView): string => {
  const guesses = describeGuesses(view);
  if (guesses.length === 0) return '';

  warn?.([getText('SCRIPTS___NAMED_VIEW_WITHOUT_QUERY', { name: view.name }), ...guesses].join(' '));
  return [getText('SCRIPTS___VIEW_WITHOUT_QUERY'), ...guesses].map((line) => `-- ${line}\n`).join('');
};

/** Warns of a query that may give other values here than elsewhere, and of one that the database may refuse. */
const warnOfQuery = (job: DdlJob, view: SqlView): string => {
  if (!view.isActivated) return '';
  const columns = view.otherMeanings?.join(', ');
  const parts = listRefusedParts(job, view).join(', ');
  const reasons = [
    columns && getText('SCRIPTS___OTHER_MEANING', { view: view.name, columns }),
    parts && getText('SCRIPTS___REFUSED_IN_MATERIALIZED_VIEW', { view: view.name, parts }),
  ];
  return reasons.map((reason) => (reason ? warnOfRefusal(job, reason) : '')).join('');
};

const createIndexesDdl = ({ provider }: DdlJob, indexes: readonly Index[], create: (index: Index) => string): string =>
  joinFilled(
    indexes.map((index) => {
      const foreign = index.foreign ? `${explainForeign(index.foreign)}\n` : '';
      const reason = index.lost === undefined ? foreign : `${explainLost(index.lost)}\n`;
      return provider.commentIfDeactivated(reason + create(index), index);
    }),
    '\n',
  );

const writeStatement = ({ provider }: DdlJob, given: Statement): string =>
  provider.commentIfDeactivated(given.statement, given);
