import { getText } from '../../../config/texts/getText.ts';
import type { Field } from '../../../model/field.ts';
import { commentLines } from '../../writing/comments.ts';
import { isItemActivated } from '../../writing/deactivated.ts';
import { describeColumn, isEmptyTable, isKeySeparate, isSeparate } from './describeTable.ts';
import { describeGuesses, findSourcesOfQuery } from './describeView.ts';
import { writeForeignKey } from './foreignKeys.ts';
import { isActive } from './lists.ts';
import { findBusinessNames } from './missingNames.ts';
import type { Constraint, DdlJob, ForeignKey, Index, Schema, Statement, SqlView, Table } from './provider.ts';
import { explainForeign } from './providers/common.ts';
import { joinFilled } from './values.ts';

// All statements of one object, with those of deactivated items as comments.

export const joinStatements = (statements: readonly string[]): string => joinFilled(statements, '\n\n');

export const createSchemaDdl = ({ provider }: DdlJob, schema: Schema): string =>
  provider.commentIfDeactivated(
    joinStatements([
      schema.databaseName && provider.createDatabase(provider.hydrateDatabase(schema)),
      schema.name && provider.createSchema(schema),
    ]),
    schema,
  );

/** Each with the tables and views that must stand before it. */
export const createSchemaObjectsDdl = (job: DdlJob, schema: Schema) =>
  job.provider.createSchemaObjects(schema).map(({ statement, isActivated, query = '' }) => ({
    statement: writeStatement(job, { statement, isActivated: isActivated && schema.isActivated }),
    needs: findSourcesOfQuery(job, query, schema).map(({ id }) => id),
  }));

export const createTypesDdl = (job: DdlJob, definitions: readonly Field[], schema: Schema): string =>
  joinStatements(
    definitions.map((definition) => {
      const type = describeColumn(job, definition);
      return job.provider.commentIfDeactivated(
        job.provider.createUdt(type, schema),
        schema.isActivated ? type : schema,
      );
    }),
  );

/** No column has one of these as its type. One with columns of its own is a type of whole rows. */
export const createFreeTypesDdl = (job: DdlJob, definitions: readonly Field[], schema: Schema): string =>
  joinStatements(
    definitions.map((definition) => {
      const type = describeColumn(job, definition);
      const columns = (definition.properties ?? []).map((field) => describeColumn(job, field)).filter(isActive);
      const tableType = columns.length > 0 ? job.provider.createTableType(type, columns, schema) : '';
      return tableType
        ? job.provider.commentIfDeactivated(tableType, schema.isActivated ? type : schema)
        : createTypesDdl(job, [definition], schema);
    }),
  );

/** Its own types, the table with these foreign keys inside, the constraints that are to be separate, its indexes. */
export const createTableDdl = (job: DdlJob, table: Table, foreignKeys: readonly ForeignKey[]): string => {
  const { provider } = job;
  const inside: Constraint[] = [];
  const behind: Constraint[] = [];
  for (const key of table.keys)
    (isKeySeparate(job, key) ? behind : inside).push(provider.createKeyConstraint(key, table));
  for (const check of table.checks) {
    (isSeparate(job, 'checkConstraints') ? behind : inside).push(provider.createCheckConstraint(check, table));
  }
  for (const key of foreignKeys) inside.push(provider.createForeignKeyConstraint(key));

  const statements = [
    createTypesDdl(job, table.properties.definitions?.properties ?? [], { ...table.schema, isActivated: true }),
    provider.createTable(table, inside),
    ...behind.map((constraint) => provider.commentIfDeactivated(provider.addConstraint(constraint, table), constraint)),
    createIndexesDdl(job, table.indexes, (index) => provider.createIndex(index, table)),
  ];
  const script = provider.commentIfDeactivated(noteBusinessNames(job, table) + joinStatements(statements), table);
  const isRefused = isEmptyTable(table.properties) && isItemActivated(table.properties);
  return isRefused
    ? noteRefusal(job, getText('SCRIPTS___TABLE_WITHOUT_COLUMNS', { table: table.name })) + script
    : script;
};

const noteBusinessNames = (job: DdlJob, table: Table): string => {
  const names = isActive(table) ? findBusinessNames(table) : [];
  if (names.length === 0) return '';

  return noteRefusal(job, getText('SCRIPTS___BUSINESS_NAMES', { table: table.name, names: names.join(', ') }));
};

/** Of a statement that the database refuses, both the script and its run tell why. */
export const noteRefusal = ({ warn }: DdlJob, reason: string): string => {
  warn?.(reason);
  return `${commentLines(reason, '-- ')}\n`;
};

export const createForeignKeyDdl = (job: DdlJob, key: ForeignKey): string =>
  writeStatement(job, writeForeignKey(job, key));

export const createViewDdl = (job: DdlJob, view: SqlView): string => {
  const { provider } = job;
  const statements = view.properties.duality
    ? [provider.createDualityView(view)]
    : [
        noteGuesses(job, view) + provider.createView(view),
        createIndexesDdl(job, view.indexes, (index) => provider.createViewIndex(index, view)),
      ];
  return noteForeign(job, view) + provider.commentIfDeactivated(joinStatements(statements), view);
};

/** What a person has switched off needs no reason. */
const noteForeign = (job: DdlJob, { name: view, foreign, refusedSource: source, properties }: SqlView): string => {
  if (!isItemActivated(properties)) return '';
  if (foreign) return noteRefusal(job, getText('SCRIPTS___FOREIGN_IN_VIEW', { view, foreign }));
  return source ? noteRefusal(job, getText('SCRIPTS___VIEW_OF_REFUSED', { view, source })) : '';
};

/** Such a view runs without an error, and may give wrong rows: both the script and its run say so. */
const noteGuesses = ({ warn }: DdlJob, view: SqlView): string => {
  const guesses = describeGuesses(view);
  if (guesses.length === 0) return '';

  warn?.([getText('SCRIPTS___NAMED_VIEW_WITHOUT_QUERY', { name: view.name }), ...guesses].join(' '));
  return [getText('SCRIPTS___VIEW_WITHOUT_QUERY'), ...guesses].map((line) => `-- ${line}\n`).join('');
};

const createIndexesDdl = ({ provider }: DdlJob, indexes: readonly Index[], create: (index: Index) => string): string =>
  joinFilled(
    indexes.map((index) => {
      const reason = index.foreign ? `${explainForeign(index.foreign)}\n` : '';
      return provider.commentIfDeactivated(reason + create(index), index);
    }),
    '\n',
  );

const writeStatement = ({ provider }: DdlJob, given: Statement): string =>
  provider.commentIfDeactivated(given.statement, given);
