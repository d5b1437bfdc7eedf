import type { WrittenDialect } from '../../../config/writtenDialect.ts';
import { decorateType } from '../../../modelling/columnTypes/columnTypes.ts';
import { getDialectRules } from '../../../modelling/columnTypes/dialectRules.ts';
import {
  commonWords,
  redshiftWords,
  reservedWords,
  snowflakeWords,
} from '../../sql/writing/providers/reservedWords.ts';
import type { SchemaNode } from '../plugins/ddlFeUtils.ts';

type Values = Readonly<Record<string, unknown>>;

/** A column of the model, in words that all relational targets share. */
export interface ColumnDefinition extends Values {
  readonly name: string;
  readonly type: string;
}

interface ColumnOfType {
  readonly type: string;
  readonly columnDefinition: ColumnDefinition;
}

/** The types and constraints of a target in dbt. */
export interface DbtProvider {
  readonly getDefaultType: (type: string) => string;
  readonly getTypesDescriptors: () => Values;
  readonly hasType: (type: string) => boolean;
  /** The type with its length, its precision and so on. */
  readonly decorateType: (column: ColumnOfType) => string;
  readonly getCompositeKeyConstraints: (table: {
    readonly jsonSchema: SchemaNode;
    /** Writes the name of a column as the database wants it in a statement. */
    readonly quoteName?: (name: string) => string;
  }) => readonly unknown[];
  readonly getColumnConstraints: (column: {
    readonly columnDefinition: ColumnDefinition;
    readonly jsonSchema: SchemaNode;
  }) => readonly unknown[];
}

export interface DialectProvider extends DbtProvider {
  /** Whether the database refuses the name of a column without quotes. */
  readonly needsQuotes: (name: string, table: SchemaNode) => boolean;
}

/** A plugin may implement any part of it. Where it says nothing of types, they are those of the dialect. */
export const createDbtProvider = (
  pluginDbtProvider: Partial<DbtProvider> = {},
  dialect?: WrittenDialect,
): DialectProvider => ({
  needsQuotes: (name, table) => needsQuotes(dialect, name, table),
  getDefaultType: (type) => pluginDbtProvider.getDefaultType?.(type) ?? type,
  getTypesDescriptors: () => pluginDbtProvider.getTypesDescriptors?.() ?? {},
  hasType: (type) => pluginDbtProvider.hasType?.(type) ?? false,
  decorateType: (column) =>
    pluginDbtProvider.decorateType?.(column) ?? (dialect ? spellColumn(dialect, column) : column.type),
  getCompositeKeyConstraints: (table) =>
    pluginDbtProvider.getCompositeKeyConstraints?.({ ...table, quoteName: getQuote(dialect, table.jsonSchema) }) ?? [],
  getColumnConstraints: (column) => pluginDbtProvider.getColumnConstraints?.(column) ?? [],
});

const spellColumn = (dialect: WrittenDialect, { type, columnDefinition }: ColumnOfType): string =>
  decorateType([type], { ...columnDefinition, id: '' }, getDialectRules(dialect).types)?.toLowerCase() ?? type;

const getQuote = (dialect: WrittenDialect | undefined, table: SchemaNode) => (name: string) => {
  if (!needsQuotes(dialect, name, table)) return name;
  const hasBrackets = dialect === 'mssql' || dialect === 'synapse';
  return hasBrackets ? `[${name.replaceAll(']', ']]')}]` : `"${name.replaceAll('"', '""')}"`;
};

/**
 * Snowflake tells `"userId"` from `userId`, so names there only have quotes if they need them, or if their table is
 * marked.
 */
const needsQuotes = (dialect: WrittenDialect | undefined, name: string, table: SchemaNode): boolean =>
  !isPlainName(name) ||
  (dialect ? wordsOfDialects[dialect] : commonWords).has(name.toUpperCase()) ||
  (dialect === 'snowflake' && table['isCaseSensitive'] === true);

const wordsOfDialects: Readonly<Record<WrittenDialect, ReadonlySet<string>>> = {
  mssql: reservedWords,
  synapse: reservedWords,
  snowflake: snowflakeWords,
  redshift: redshiftWords,
};

/** Whether every database accepts the name without quotes, unless it is a reserved word. */
export const isPlainName = (name: string): boolean => /^[a-z_]\w*$/i.test(name);
