import { nameInSource } from '../lexemes.ts';

/**
 * Whether a statement that can't be read may be skipped. Databases have more clauses than a grammar, and only those of
 * a table justify refusing the script. If the first word begins no statement, it may belong to a table.
 */
export const canPassOver = (statement: string): boolean => dispensable.test(statement) && !tableInside.test(statement);

/** The name of the table that a statement creates. Nothing if the statement contains another one. */
export const findNameOfTable = (statement: string): string | undefined =>
  tableInside.test(statement) ? undefined : createdTable.exec(statement)?.[1];

const kinds = [
  'alias|audit|bufferpool|cast|cluster|collection|context|database|directory|event|extension|foreign data wrapper|function|index|indextype|java',
  'library|mask|module|operator|outline|package|permission|policy|procedure|profile|publication|role|rule|security',
  'sequence|server|statistics|subscription|synonym|tablespace|text search|trigger|type|user|variable|view',
].join('|');
const dispensable = new RegExp(
  String.raw`^(?:begin|declare|do|call|grant|revoke|insert|update|delete|merge|select|with|values|lock|(?:no)?audit|` +
    String.raw`set|drop\s+table|analyze|explain|comment\s+on|alter\s+(?:${kinds}|session|system|table)|` +
    String.raw`(?:create|drop)\s+(?:[a-z]+\s+){0,5}?(?:${kinds}))\b`,
  'i',
);

/** A second CREATE TABLE inside was meant as its own statement: the first one lacks its end. */
const tableInside = /\n\s*create\s(?:[\w\s]{0,40}\s)?table\s/i;
const createdTable = new RegExp(
  String.raw`^create\s+(?:[a-z]+\s+){0,4}?table\s+(?:if\s+not\s+exists\s+)?(${nameInSource}(?:\.${nameInSource})*)`,
  'i',
);
