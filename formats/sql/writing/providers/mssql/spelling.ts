import type { Versions } from '../../../../delta/delta.ts';
import type { Literals } from '../../defaults.ts';
import { splitPath } from '../../expressions.ts';
import { commentIfDeactivated } from '../../lists.ts';
import type { Schema, Statement } from '../../sqlObjects.ts';
import { joinFilled, when } from '../../values.ts';
import { type Dialect, type NamesOfModel, plainQuotes, translate } from '../../translate.ts';
import { createStandardSql } from '../standard.ts';
import { mssqlWordings } from '../wordings.ts';
import { keepWhole, quoteData, quoteText } from './texts.ts';

export const quote = (name: string): string => `[${name.replaceAll(']', ']]')}]`;

export const quotePath = (path: string, schema: Schema): string => {
  const names = splitPath(path);
  return (names.length === 1 ? [schema.name || defaultSchemaName, ...names] : names).map(quote).join('.');
};

/** The schema that every database has. */
export const defaultSchemaName = 'dbo';

export const isDefaultSchema = ({ name }: Schema): boolean => name.toLowerCase() === defaultSchemaName;

export const dialect: Dialect = {
  key: 'mssql',
  wordings: mssqlWordings,
  quoteName: quote,
  quotedParts: plainQuotes,
  hasSquareBrackets: true,
  hasLists: false,
  lacksTruthValues: true,
  joinsByPlus: true,
  dateWriter: 'format',
  jsonReader: (document, keys) => `JSON_VALUE(${document}, '$.${keys.join('.')}')`,
  spokenTexts: /^'(?:now|year|quarter|month|week|day|hour|minute|second|mm|yyyy|yyyy-mm-dd(?: hh24:mi:ss)?)'$/i,
};

/** PostgreSQL prints a time zone without its minutes, which SQL Server needs. */
const zoneWithoutMinutes = /(?<=:[\d.]{2,9}[+-]\d\d)(?='::timestamp with time zone)/g;

/** Writes `'7 days'::interval` and `interval '1 mon'` in MySQL's form, which the wordings know: `interval 7 day`. */
const writeInterval = (sql: string): string =>
  sql.replaceAll(
    interval,
    (all, before: string | undefined, count, unit: string, hours, behind: string | undefined) => {
      if (!before && !behind) return all;
      return hours ? `interval ${hours} hour` : `interval ${count} ${/^mon/i.test(unit) ? 'month' : unit}`;
    },
  );

const interval =
  /(\binterval )?'(?:(\d+) (year|mon|week|day|hour|minute|second)(?:th)?s?|0?(\d+):00:00)'(::interval\b)?/gi;

export const translateSql = (sql: string, names?: NamesOfModel): string =>
  translate(writeInterval(sql.replaceAll(zoneWithoutMinutes, ':00')), dialect, names);

/** MySQL writes a byte of zeros as `\0`. */
const quoteBytes = (text: string): string =>
  `0x${[...new TextEncoder().encode(text.replaceAll(String.raw`\0`, '\0'))].map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;

export const literals: Literals = {
  quoteText: quoteData,
  quoteBytes,
  truthValues: ['0', '1'],
  translate: translateSql,
};

export const standard = createStandardSql(quote, { end: (statement) => writeBatches(statement), hasOverloads: false });

/** Ends a batch. It must stand alone on its line. */
const terminator = '\nGO';

/**
 * Writes a statement and those that complete it. With the query `existing`, they only run if it finds nothing. Nothing
 * here is indented, since a name may contain a line break.
 */
export const writeBatches = (first: string, others: readonly Statement[] = [], existing = ''): string => {
  const ending = existing ? ';' : terminator;
  const end = (statement: string): string => keepWhole(statement) + ending;
  const rest = others.map((each) => commentIfDeactivated(end(each.statement), each)).join('\n');
  const statements = joinFilled([end(first), rest], '\n\n');
  return existing ? `IF NOT EXISTS (SELECT * FROM ${existing})\nBEGIN\n${statements}\nEND${terminator}` : statements;
};

export const findObject = (fullName: string, catalogue = 'objects'): string =>
  `sys.${catalogue} WHERE object_id = OBJECT_ID(${quoteText(fullName)})`;

/** Writes a description. `levels` lead from the schema to the described object: TABLE, orders, COLUMN, id. */
export const describe = (
  description: unknown,
  schema: Schema,
  levels: readonly string[] = [],
): readonly Statement[] => {
  if (typeof description !== 'string' || !description) return [];

  return [{ statement: changeDescription({ old: '', new: description }, schema, levels), isActivated: true }];
};

const changeDescription = (texts: Versions<string>, schema: Schema, levels: readonly string[] = []): string => {
  const action = texts.new ? (texts.old ? 'update' : 'add') : 'drop';
  const value = when(texts.new, `, ${quoteData(texts.new)}`);
  const place = ['SCHEMA', schema.name || defaultSchemaName, ...levels].map(quoteText).join(', ');
  return `EXEC sp_${action}extendedproperty ${quoteText('MS_Description')}${value}, ${place}`;
};

/** Changes the description of something in the owner, or of that itself. */
export const redescribe = (texts: Versions<string>, schema: Schema, levels: readonly string[] = []): string =>
  texts.old === texts.new ? '' : setDescription(texts.new, schema, levels);

/** Somebody may have changed it since. That is no reason to stop. */
export const setDescription = (text: string, schema: Schema, levels: readonly string[]): string => {
  const names = ['MS_Description', 'SCHEMA', schema.name || defaultSchemaName, ...levels].map(quoteText);
  const places = [...names, ...Array<string>(7 - names.length).fill('NULL')].join(', ');
  const write = (old: string): string => changeDescription({ old, new: text }, schema, levels);
  const condition = `IF EXISTS (SELECT * FROM sys.fn_listextendedproperty(${places}))`;
  return `${condition} ${write('old')}${when(text, `\nELSE ${write('')}`)}`;
};
