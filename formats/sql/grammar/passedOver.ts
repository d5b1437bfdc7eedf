import { nameInSource } from '../lexemes.ts';

/**
 * The table that a statement creates, as it is written there. Without it, the model lacks a table, so this must be
 * reported by name. All other statements that can't be read are passed over.
 */
export const findNameOfTable = (statement: string): string | undefined => createdTable.exec(statement)?.[1];

const createdTable = new RegExp(
  String.raw`^create\s+(?:[a-z]+\s+){0,4}?table\s+(?:if\s+not\s+exists\s+)?(${nameInSource}(?:\.${nameInSource})*|[^\s(;]+)`,
  'i',
);
