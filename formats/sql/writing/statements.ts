import type { Field } from '../../../model/field.ts';
import type { ScriptJob } from '../../scripts/writer.ts';
import { describeColumn, isKeySeparate, isSeparate } from './describeTable.ts';
import { commentIfDeactivated } from './lists.ts';
import type { Constraint, DdlProvider, ForeignKey, Index, Schema, SchemaObject, SqlView, Table } from './provider.ts';
import { joinFilled } from './values.ts';

// All statements of one object, with those of deactivated items as comments.

export interface DdlJob extends ScriptJob {
  readonly provider: DdlProvider;
}

export const joinStatements = (statements: readonly string[]): string => joinFilled(statements, '\n\n');

export const createSchemaDdl = ({ provider }: DdlJob, schema: Schema): string =>
  commentIfDeactivated(
    joinStatements([
      schema.databaseName && provider.createDatabase(schema),
      schema.name && provider.createSchema(schema),
    ]),
    schema,
  );

export const createSchemaObjectsDdl = ({ provider }: DdlJob, schema: Schema): string =>
  commentIfDeactivated(
    joinStatements(provider.createSchemaObjects(schema).map((each) => commentIfDeactivated(each.statement, each))),
    schema,
  );

export const createTypesDdl = (job: DdlJob, definitions: readonly Field[], schema: Schema): string =>
  joinStatements(
    definitions.map((definition) => {
      const type = describeColumn(job, definition);
      return commentIfDeactivated(job.provider.createUdt(type, schema), schema.isActivated ? type : schema);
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
    ...behind.map((constraint) => commentIfDeactivated(provider.addConstraint(constraint, table), constraint)),
    createIndexesDdl(table, (index) => provider.createIndex(index, table)),
  ];
  return commentIfDeactivated(joinStatements(statements), table);
};

export const createForeignKey = ({ provider }: DdlJob, key: ForeignKey): string => {
  const constraint = provider.createForeignKeyConstraint(key);
  return commentIfDeactivated(provider.addConstraint(constraint, key.foreignTable), constraint);
};

export const createViewDdl = ({ provider }: DdlJob, view: SqlView): string =>
  commentIfDeactivated(
    joinStatements([
      provider.createView(view),
      createIndexesDdl(view, (index) => provider.createViewIndex(index, view)),
    ]),
    view,
  );

const createIndexesDdl = (
  { indexes }: SchemaObject & Pick<Table, 'indexes'>,
  create: (index: Index) => string,
): string =>
  joinFilled(
    indexes.map((index) => commentIfDeactivated(create(index), index)),
    '\n',
  );
