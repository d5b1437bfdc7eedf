import type {
  Column,
  Constraint,
  DdlProvider,
  ForeignKey,
  Schema,
  SchemaObject,
  SqlView,
  Statement,
} from '../../provider.ts';
import { clause, joinFilled, numberOf, oneOf, rowsOf, when } from '../../values.ts';
import { writeSequenceSteps } from '../standard.ts';
import { getBaseType } from './columns.ts';
import { createIndex } from './indexes.ts';
import {
  defaultSchemaName,
  describe,
  findObject,
  inOwnBatch,
  quote,
  quoteText,
  standard,
  writeBatches,
} from './spelling.ts';
import { createKeyConstraint, createTable } from './tables.ts';

const createDatabase = (schema: Schema): string => {
  const existing = `sys.databases WHERE name = ${quoteText(schema.databaseName)}`;
  return `${writeBatches(`CREATE DATABASE ${quote(schema.databaseName)}`, [], existing)}\n${enterDatabase(schema)}`;
};

const enterDatabase = ({ databaseName }: Schema): string => writeBatches(`USE ${quote(databaseName)}`);

const createSchema = (schema: Schema): string => {
  const { name, properties } = schema;
  const statement = `CREATE SCHEMA ${quote(name)}`;
  const description = describe(properties['description'], schema);
  // Every database has this one.
  if (name.toLowerCase() === defaultSchemaName) return description.map((each) => writeBatches(each.statement)).join('');

  return properties['ifNotExist']
    ? writeBatches(inOwnBatch(statement), description, `sys.schemas WHERE name = ${quoteText(name)}`)
    : writeBatches(statement, description);
};

const createSchemaObjects = (schema: Schema): readonly Statement[] => [
  ...standard.createEach(schema, ['sequences'], (fullName, sequence) => {
    const { dataType, minValue, maxValue, cycle } = sequence;
    const statement =
      `CREATE SEQUENCE ${fullName}` +
      clause(' AS ', oneOf(dataType, ['TINYINT', 'SMALLINT', 'INT', 'BIGINT', 'DECIMAL', 'NUMERIC'])) +
      writeSequenceSteps(sequence) +
      clause(' MINVALUE ', numberOf(minValue)) +
      clause(' MAXVALUE ', numberOf(maxValue)) +
      when(cycle === true || cycle === 'cycle', ' CYCLE');
    return writeBatches(statement, [], when(schema.properties['ifNotExist'], findObject(fullName)));
  }),
  ...standard.createRoutines(schema, ({ kind, fullName, parameters, result, body }) => {
    const head = kind === 'FUNCTION' ? `(${parameters})\nRETURNS ${result}` : clause(' ', parameters);
    return writeBatches(`CREATE OR ALTER ${kind} ${fullName}${head}\nAS ${body}`);
  }),
];

const createUdt = (type: Column, schema: Schema): string => {
  const base = getBaseType(type);
  if (!base) return '';

  const name = standard.getFullName({ name: type.name, schema });
  const existing = when(schema.properties['ifNotExist'], `sys.types WHERE user_type_id = TYPE_ID(${quoteText(name)})`);
  return writeBatches(`CREATE TYPE ${name} FROM ${base}${when(type.isRequired, ' NOT NULL')}`, [], existing);
};

const createForeignKeyConstraint = (key: ForeignKey): Constraint => {
  const constraint = standard.createForeignKeyConstraint(key);
  const said = { ...rowsOf(key.properties['customProperties'])[0], ...key.properties };
  const actions =
    clause(' ON DELETE ', oneOf(said['relationshipOnDelete'], referentialActions)) +
    clause(' ON UPDATE ', oneOf(said['relationshipOnUpdate'], referentialActions));
  return { ...constraint, statement: constraint.statement + actions };
};

const referentialActions = ['NO ACTION', 'CASCADE', 'SET NULL', 'SET DEFAULT'];

const addConstraint = (constraint: Constraint, table: SchemaObject): string => {
  const isGuarded = table.properties['ifNotExist'] && constraint.name;
  const existing = isGuarded ? findObject(standard.getFullName({ name: constraint.name, schema: table.schema })) : '';
  return writeBatches(standard.addConstraint(constraint, table), [], existing);
};

/** An index is what materializes a view here, and only one that is bound to its tables can have any. */
const createView = (view: SqlView): string => {
  const { viewAttrbute, materialized, withCheckOption, ifNotExist, description } = view.properties;
  const attributes = new Set([
    oneOf(viewAttrbute, ['ENCRYPTION', 'SCHEMABINDING', 'VIEW_METADATA']),
    when(materialized, 'SCHEMABINDING'),
  ]);
  const statement =
    `CREATE VIEW ${standard.writeViewName(view)}${clause('\nWITH ', joinFilled([...attributes], ', '))}` +
    `\nAS ${standard.writeQuery(view)}${when(withCheckOption, '\nWITH CHECK OPTION')}`;
  const descriptions = describe(description, view.schema, ['VIEW', view.name]);

  return ifNotExist
    ? writeBatches(inOwnBatch(statement), descriptions, findObject(standard.getFullName(view)))
    : writeBatches(statement, descriptions);
};

export const mssqlProvider: DdlProvider = {
  createDatabase,
  enterDatabase,
  createSchema,
  createSchemaObjects,
  createUdt,
  createTable,
  createKeyConstraint,
  createCheckConstraint: standard.createCheckConstraint,
  createForeignKeyConstraint,
  addConstraint,
  createIndex: (index, table) => (table.properties['memory_optimized'] ? '' : createIndex(index, table)),
  createView,
  createViewIndex: createIndex,
};
