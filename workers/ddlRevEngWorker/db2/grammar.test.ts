/*
 * Checks the Db2 grammar against two lists of scripts, one that must be read and one that must be
 * refused, and checks the position in an error message. Each line of a list is a script of its
 * own, so a script there can't span lines.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { parseDb2Ddl } from './parseDb2Ddl.ts';

const readScripts = (file: string): readonly string[] =>
  readFileSync(join(import.meta.dirname, file), 'utf8')
    .split('\n')
    .filter((line) => line && !line.startsWith('--'));

/**
 * Only the parser's own error counts as a refusal. Anything else is thrown on, as a crash would
 * otherwise pass for a refused script.
 */
const isRead = (ddl: string): boolean => {
  try {
    parseDb2Ddl({ ddl, typeOfDb: 'db2' });
    return true;
  } catch (error) {
    if (error instanceof Error && error.name === 'DdlParsingError') return false;
    throw error;
  }
};

test('every statement of the language is read, alone and in one long script', () => {
  const scripts = readScripts('accepted.sql');
  // Comparing the scripts that failed with an empty list makes the test show which ones they are.
  expect(scripts.filter((script) => !isRead(script))).toEqual([]);
  expect(isRead(scripts.join('\n/\n'))).toBe(true);
});

test('what is no statement of the language is refused', () => {
  expect(readScripts('refused.sql').filter(isRead)).toEqual([]);
});

test('a typo behind a routine is reported where it stands', () => {
  // Columns count from 0, so `TABEL` behind `CREATE ` is at column 7. The routines before and
  // after it have semicolons of their own, which must not move the reported place.
  const ddl = `CREATE PROCEDURE p () LANGUAGE SQL BEGIN SET a = 1; END;
CREATE TABEL b (a INTEGER);
CREATE TRIGGER t AFTER INSERT ON a BEGIN SET a = 1; END;`;
  expect(() => parseDb2Ddl({ ddl, typeOfDb: 'db2' })).toThrow(
    expect.objectContaining({ name: 'DdlParsingError', line: 2, column: 7 }),
  );
});
