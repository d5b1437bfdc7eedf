import { endComment, inBrackets } from '../expressions.ts';
import { commentIfDeactivated, isActive, viewColumnsToString, writeKeyList } from '../lists.ts';
import type {
  Check,
  Constraint,
  ForeignKey,
  Key,
  KeyPart,
  Named,
  Properties,
  Schema,
  SchemaObject,
  SqlView,
  ViewSource,
} from '../provider.ts';
import { clause, joinFilled, numberOf, when } from '../values.ts';

/** `owner` is the table or schema that the name belongs to: in some dialects it says whether case counts. */
export type Quote = (name: string, owner?: Pick<Named, 'properties'>) => string;

/** A name in double quotes, where it needs them. */
export const quoteUnlessPlain = (name: string, reservedWords: ReadonlySet<string>): string =>
  /^[a-z_]\w*$/i.test(name) && !reservedWords.has(name.toUpperCase()) ? name : inDoubleQuotes(name);

export const inDoubleQuotes = (name: string): string => `"${name.replaceAll('"', '""')}"`;

/** Where a backslash escapes. */
export const quoteEscapedText = (text: string): string => `'${text.replaceAll('\\', '\\\\').replaceAll("'", "''")}'`;

/** What all dialects write alike, but for their quotes. */
export const createStandardSql = (quote: Quote) => {
  /** With its database only where that is another than the one `from` which it is seen. */
  const getFullName = (object: Pick<SchemaObject, 'name' | 'schema'> & Partial<Named>, from?: Schema): string => {
    const { name, schema, properties = {} } = object;
    const isElsewhere = from?.databaseName && schema.databaseName && from.databaseName !== schema.databaseName;
    const database = when(isElsewhere, `${quote(schema.databaseName, schema)}.`);
    return `${database}${schema.name && `${quote(schema.name, schema)}.`}${quote(name, { properties })}`;
  };

  /** A constraint that becomes a comment lists only the columns that are left. */
  const listKeys = (parts: readonly KeyPart[], isActivated: boolean, write: (part: KeyPart) => string): string =>
    `(${writeKeyList(isActivated ? parts : parts.filter(isActive), { write })})`;

  const nameConstraint = ({ name, isActivated }: Named, owner: Named, statement: string): Constraint => ({
    name,
    isActivated,
    statement: `${name && `CONSTRAINT ${quote(name, owner)} `}${statement}`,
  });

  const createKeyConstraint = (key: Key, table: SchemaObject): Constraint => {
    const columns = listKeys(key.parts, key.isActivated && table.isActivated, ({ name }) => quote(name, table));
    return nameConstraint(key, table, `${key.keyType} ${columns}`);
  };

  const createCheckConstraint = (check: Check, table: SchemaObject): Constraint =>
    nameConstraint(check, table, `CHECK ${inBrackets(check.expression)}`);

  const createForeignKeyConstraint = (key: ForeignKey): Constraint => {
    const { foreignTable, primaryTable, isActivated } = key;
    const own = listKeys(key.foreignKey, isActivated, ({ name }) => quote(name, foreignTable));
    const referenced = listKeys(key.primaryKey, isActivated, ({ name }) => quote(name, primaryTable));
    const parent = getFullName(primaryTable, foreignTable.schema);
    return nameConstraint(key, foreignTable.schema, `FOREIGN KEY ${own} REFERENCES ${parent} ${referenced}`);
  };

  const addConstraint = ({ statement }: Constraint, table: SchemaObject): string =>
    `ALTER TABLE ${getFullName(table)} ADD ${statement}`;

  return {
    getFullName,
    listKeys,
    nameConstraint,
    createKeyConstraint,
    createCheckConstraint,
    createForeignKeyConstraint,
    addConstraint,
    ...createQueryWriter(quote, getFullName),
  };
};

const createQueryWriter = (quote: Quote, getFullName: (table: SchemaObject, from: Schema) => string) => {
  /** The view's name, with the names of its columns where its query has others. */
  const writeViewName = (view: SqlView): string => {
    const names = view.columns.map(({ name }) => quote(name, view));
    return getFullName(view, view.schema) + when(view.renamesColumns, ` (\n\t${names.join(',\n\t')}\n)`);
  };

  const writeQuery = (view: SqlView): string => {
    const { selectStatement, partitionedTables, sources, schema } = view;
    if (selectStatement) return endComment(selectStatement);
    if (partitionedTables.length > 0) return writeUnion(view);

    const getColumnName = (table: SchemaObject, name: string): string =>
      when(sources.length > 1, `${getFullName(table, schema)}.`) + quote(name, table);
    const columns = view.columns.map(({ name, source, isActivated }) => ({
      isActivated,
      statement:
        (source ? getColumnName(source.table, source.name) : 'NULL') +
        when(name !== source?.name, ` AS ${quote(name, view)}`),
    }));
    const writeSource = ({ table, joinedBy: key }: ViewSource, place: number): string => {
      if (!key) return `${place === 0 ? 'FROM' : 'CROSS JOIN'} ${getFullName(table, schema)}`;
      const conditions = key.foreignKey.flatMap(({ name, isActivated }, part) => {
        const parent = getColumnName(key.primaryTable, key.primaryKey[part]?.name ?? '');
        return isActivated ? [`${getColumnName(key.foreignTable, name)} = ${parent}`] : [];
      });
      return `INNER JOIN ${getFullName(table, schema)} ON ${conditions.join(' AND ')}`;
    };
    return [`SELECT\n\t${viewColumnsToString(columns, view.isActivated) || '*'}`, ...sources.map(writeSource)].join(
      '\n',
    );
  };

  const writeUnion = (view: SqlView): string => {
    const columns = writeKeyList(view.columns, { write: ({ name }) => quote(name, view) }) || '*';
    const first = view.partitionedTables.findIndex(isActive);
    const queries = view.partitionedTables.map((table, place) =>
      commentIfDeactivated(
        `${when(place > first, 'UNION ALL ')}SELECT ${columns} FROM ${getFullName(table, view.schema)}`,
        table,
      ),
    );
    return endComment(queries.join('\n'));
  };

  return { writeViewName, writeQuery };
};

/** The start and the step of a column that counts up. Nothing where neither is given. */
export const readCounter = (counter: Properties | undefined): { start: number; step: number } | undefined => {
  const start = numberOf(counter?.['identitySeed'] ?? counter?.['start_num'] ?? counter?.['start']);
  const step = numberOf(counter?.['identityIncrement'] ?? counter?.['step_num'] ?? counter?.['step']);
  return start || step ? { start: start ?? 1, step: step || 1 } : undefined;
};

export const writeSequenceSteps = ({ start, increment }: Properties): string =>
  joinFilled([clause(' START WITH ', numberOf(start)), clause(' INCREMENT BY ', numberOf(increment))], '');
