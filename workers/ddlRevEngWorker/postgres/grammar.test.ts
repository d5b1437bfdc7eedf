/*
 * Checks which PostgreSQL scripts the parser accepts, with one statement per line in the files of
 * examples.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { getCommandsFromDdl } from '../getCommandsFromDdl.ts';

const readScripts = (file: string): readonly string[] =>
  readFileSync(join(import.meta.dirname, file), 'utf8')
    .split('\n')
    .filter((line) => line && !line.startsWith('--'));

const isRead = (ddl: string): boolean => {
  try {
    getCommandsFromDdl({ ddl, typeOfDb: 'postgres' });
    return true;
  } catch (error) {
    // Only a parsing error counts as a refusal. Anything else is thrown again, so a crash can't
    // pass for a refused statement.
    if (error instanceof Error && error.name === 'DdlParsingError') return false;
    throw error;
  }
};

test('every statement of the language is read, alone and in one long script', () => {
  const scripts = readScripts('accepted.sql');
  expect(scripts.filter((script) => !isRead(script))).toEqual([]);
  expect(isRead(scripts.join('\n'))).toBe(true);
});

test('what is no statement of the language is refused', () => {
  expect(readScripts('refused.sql').filter(isRead)).toEqual([]);
});

test('statements that only begin alike are told apart', () => {
  const insert = (rowCount: number) => `INSERT INTO s.t VALUES ${Array(rowCount).fill('(1)').join()};`;
  // A statement of n rows has 4n + 5 tokens before its semicolon, so these have 993 to 1013, on
  // both sides of the parser's longestShape of 1000. The repetitions let known shapes be met
  // again.
  const lengths = Array.from({ length: 6 }, (_, index) => 247 + index);
  expect(isRead([...lengths, ...lengths, ...lengths].map(insert).join('\n'))).toBe(true);
  expect(isRead(`${insert(300)} ${insert(300)} ${insert(300).replace(/\);$/, ';')}`)).toBe(false);
});
