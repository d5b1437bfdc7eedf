/*
 * Builds a DDL provider by spreading the SQL Server one and overriding the members whose
 * statements differ. The hydrate methods return copies of the model's objects without the parts
 * that the dialect lacks, and the create methods write SQL from such objects. Keys that are marked
 * on columns move into the table's list of keys on the way. Foreign keys are written only as
 * deactivated statements that carry a reason. Where the dialect has nothing to say, a member
 * returns an empty list or an empty text.
 */
import { getProperty, omit } from '../../../../model/objects.ts';
import { isActive, writeKeyList, writeOptions } from '../lists.ts';
import type { Change, DdlProvider } from '../provider.ts';
import type { Column, ForeignKey, Key, Table } from '../sqlObjects.ts';
import { clause, oneOf, when } from '../values.ts';
import { type Catalogue, findSign } from './catalogue.ts';
import { changesOf, refuseDefault, refuseExpression, withoutChecks } from './common.ts';
import { alterTable } from './mssql/alterations.ts';
import { getDefaultValue, isConstant } from './mssql/columns.ts';
import { hydrateIndex } from './mssql/indexes.ts';
import { mssqlProvider } from './mssql/mssqlProvider.ts';
import { defaultSchemaName, quote, standard, writeBatches } from './mssql/spelling.ts';
import { quoteText } from './mssql/texts.ts';
import { createTable } from './mssql/tables.ts';
import { writeWhole } from './mssql/wholeBatch.ts';

/**
 * Here the current schema is a fixed text, made from the default schema's name, and not a function
 * that the server evaluates.
 */
const catalogue: Catalogue = {
  write: quoteText,
  currentSchema: quoteText(defaultSchemaName),
  schemas: ['INFORMATION_SCHEMA.SCHEMATA', 'SCHEMA_NAME'],
};

/**
 * The condition goes in as plain SQL, so callers must quote its parts themselves, while the
 * message is quoted here. THROW accepts numbers from 50000 upwards for errors of a script; the
 * final 1 is the state.
 */
const stopIf = (condition: string, message: string): readonly Change[] =>
  changesOf([], [writeBatches(`IF ${condition} THROW 50000, ${quoteText(message)}, 1`)]);

/**
 * SQL Server's dialect for tables that are spread over many machines. Keys aren't enforced, and there are no other
 * constraints, computed columns or computed defaults.
 */
export const synapseProvider: DdlProvider = {
  ...mssqlProvider,
  // The order matters: the default is computed from `plain`, whose user type is already gone and
  // whose expression has been through `refuseExpression`, so it is judged in the form that this
  // dialect would write. A constant default stays as it is, and a column without a default needs
  // no refusal.
  hydrateColumn: (column) => {
    const properties = refuseExpression(column.properties, 'computed columns');
    const plain: Column = { ...column, userType: undefined, properties };
    const value = getDefaultValue(plain);
    return value && !isConstant(value) ? { ...plain, properties: refuseDefault(plain.properties) } : plain;
  },
  // These parts must be gone before SQL Server's own hydration runs, since that would otherwise
  // work with included columns, a filter and uniqueness.
  hydrateIndex: (index) =>
    hydrateIndex({ ...index, include: [], filterExpression: '', properties: omit(index.properties, ['uniqueIndx']) }),
  // The flags of the columns become keys of the table, ahead of those that it has already.
  // `getKeysOfColumns` must read the original table: from the copies with cleared flags it would
  // find no keys. A column `id` that is marked as primary, for example, ends up unmarked, next to
  // a PRIMARY KEY whose only part is `id`.
  hydrateTable: (table) => ({
    ...withoutChecks(table),
    properties: omit(table.properties, ['memory_optimized']),
    columns: table.columns.map((column) => ({ ...column, isPrimaryKey: false, isUnique: false })),
    keys: [...getKeysOfColumns(table), ...table.keys],
  }),
  // Views have no options there.
  hydrateView: (view) => {
    const properties = omit(view.properties, ['viewAttrbute', 'withCheckOption']);
    return mssqlProvider.hydrateView({ ...view, properties });
  },
  createTable: (table, constraints) => createTable(table, constraints, getTableOptions(table)),
  // No type is ever created, which is why `hydrateColumn` clears the user type: a column that
  // still named one would refer to something that the script doesn't define.
  createUdt: () => '',
  createTableType: () => '',
  // SQL Server's alterations take the way of renaming as a function. The new name has no schema,
  // because RENAME OBJECT keeps the object where it is and accepts only a single name there.
  alterTable: (tables) => alterTable(tables, (fullName, newName) => `RENAME OBJECT ${fullName} TO ${quote(newName)}`),
  // A sign that the script creates proves an earlier run when it exists, and one that the script
  // removes does so when it is absent. So `isNew` gives `IF EXISTS (...) THROW`, and otherwise the
  // condition becomes `NOT EXISTS`.
  refuseSecondRun: (sign, message) =>
    stopIf(`${when(!sign.isNew, 'NOT ')}EXISTS (SELECT * FROM ${findSign(sign, catalogue)})`, message),
  refuseRows: ({ table, column, message }) => {
    // Without a column, a single row in the table is enough to stop the script. With one, only
    // rows that have NULL in this column count, so a filled table passes if the column has values
    // throughout.
    const rows = standard.getFullName(table) + when(column, ` WHERE ${quote(column?.name ?? '')} IS NULL`);
    return stopIf(`EXISTS (SELECT * FROM ${rows})`, message);
  },
  enforcesKeys: false,
  refuseLostValues: () => [],
  undoesFailures: false,
  // The server refuses such statements inside of a transaction.
  keepTogether: (statements) => [writeWhole(statements, { canUndo: false })],
  createSchemaObjects: () => [],
  // The server accepts a primary key only as NONCLUSTERED and NOT ENFORCED, so both are part of
  // the statement. The key's own flag alone decides about the listing: an active key leaves its
  // columns to `writeKeyList`, and a deactivated one lists just its active columns.
  createKeyConstraint: (key, table) => {
    const columns = standard.listKeys(key.parts, key.isActivated, ({ name }) => quote(name));
    return standard.nameConstraint(key, table, `${key.keyType} NONCLUSTERED ${columns} NOT ENFORCED`);
  },
  // Only the result is deactivated. The key keeps its own flag while the statement is written, and
  // that flag still decides how its columns are listed.
  createForeignKeyConstraint: (key) => ({ ...standard.createForeignKeyConstraint(refuse(key)), isActivated: false }),
  // Foreign keys are never active here, so the database has none to drop. Other constraints are
  // dropped as in SQL Server.
  dropConstraint: (constraint, table) =>
    constraint.kind === 'FOREIGN KEY' ? [] : mssqlProvider.dropConstraint(constraint, table),
  dropPossibleKey: () => [],
  // The server only renames tables and columns.
  renameConstraint: () => [],
  createForeignKey: (key) => ({ ...mssqlProvider.createForeignKey(refuse(key)), isActivated: false }),
};

/**
 * A text in `foreign` makes `nameConstraint` append a comment with the reason, unless the key is
 * also `lost`: that explanation comes first. The key itself isn't changed, since this returns a
 * copy.
 */
const refuse = (key: ForeignKey): ForeignKey => ({ ...key, foreign: 'foreign keys' });

/**
 * A column with both flags gives one PRIMARY KEY and no second UNIQUE key. The empty name makes
 * `nameConstraint` leave out the CONSTRAINT part, so that the server chooses a name. The spread
 * comes first so that name and type replace the column's, while its `isActivated` carries over to
 * the key.
 */
const getKeysOfColumns = ({ columns }: Table): readonly Key[] =>
  columns
    .filter(({ isPrimaryKey, isUnique }) => isPrimaryKey || isUnique)
    .map((column) => ({
      ...column,
      name: '',
      keyType: column.isPrimaryKey ? 'PRIMARY KEY' : 'UNIQUE',
      parts: [column],
    }));

/**
 * HASH with an active hash column gives `DISTRIBUTION = HASH(...)` with that column in the
 * parentheses, whereas REPLICATE stands without any.
 */
const getTableOptions = ({ properties, findKeys }: Table): string => {
  /** A kind that needs columns is left out if none remain. */
  const writeKind = (value: unknown, kinds: Readonly<Record<string, string>>): string => {
    const kind = oneOf(value, Object.keys(kinds));
    const list = kinds[kind];
    // Kinds without a list of columns, such as HEAP, are complete at this point. A value that has
    // no entry in `kinds` also returns here, before any columns are looked up.
    if (!list) return kind;
    const columns = findKeys(getProperty(properties, list));
    return when(columns.some(isActive), `${kind}(${writeKeyList(columns, { write: ({ name }) => quote(name) })})`);
  };

  return writeOptions([
    writeKind(properties.indexing, indexings),
    clause('DISTRIBUTION = ', writeKind(properties.distribution, distributions)),
    when(properties.forAppend, 'FOR_APPEND'),
  ]);
};

// The kinds, each with the property that lists its columns.
const indexings = {
  'CLUSTERED COLUMNSTORE INDEX ORDER': 'indexingOrderColumn',
  'CLUSTERED INDEX': 'clusteringColumn',
  'CLUSTERED COLUMNSTORE INDEX': '',
  HEAP: '',
};
const distributions = { HASH: 'hashColumn', ROUND_ROBIN: '', REPLICATE: '' };
