/*
 * Checks what a failed parse reports: its position, excerpt and message, that passwords stay out
 * of them, and that a broken script is refused rather than read in part. The cases share one
 * helper that hands back the thrown error as a value, so that its fields can be compared.
 */
import { expect, test } from 'vitest';
import type { DdlParsingError } from '../ddlParsingError.ts';
import { getCommandsFromDdl } from '../../../testing/testGrammar.ts';

/**
 * If nothing is thrown, the commands come back instead, and the expectations below fail on them.
 */
const fail = (ddl: string, typeOfDb = 'postgres'): unknown => {
  try {
    return getCommandsFromDdl({ ddl, typeOfDb });
  } catch (error) {
    return error;
  }
};

// The emoji takes two UTF-16 units, so an offset counted in code points would end the excerpt at
// `NOT NU`.
test('an error tells the line, the column and the text before it', () => {
  expect(fail("SELECT '😀';\nCREATE TABLE t (\n\tid int,\n  name texxt NOT NUL\n);")).toMatchObject({
    line: 4,
    column: 17,
    notParsedText: expect.stringMatching(/name texxt NOT NUL$/),
  });
});

test('the excerpt has 200 characters at most, on one line', () => {
  const columns = Array.from({ length: 50 }, (_, index) => `column_${index} int`).join(',\n');
  const { notParsedText } = fail(`CREATE TABLE t (${columns}, oops);`) as { readonly notParsedText: string };
  expect(notParsedText).toHaveLength(200);
  expect(notParsedText).toMatch(/column_49 int, oops\)$/);
  expect(notParsedText).not.toContain('\n');
});

// With a blank or a doubled quote inside the password, masking that stopped there would let `cret`
// through.
test.each([
  ['oracle', `CREATE USER ann IDENTIFIED BY 'se cret' x;`],
  ['oracle', `CREATE USER ann IDENTIFIED BY "se cret" REPLACE x x;`],
  ['oracle', `CREATE USER ann IDENTIFIED BY secret x;`],
  ['postgres', `CREATE USER ann WITH PASSWORD "se cret";`],
  ['postgres', `CREATE USER ann WITH PASSWORD 'se''cret' (;`],
  ['db2', `CREATE USER ann WITH (PASSWORD = 'se cret');`],
])('%s: no error quotes the password in %s', (typeOfDb, ddl) => {
  const error = fail(ddl, typeOfDb) as DdlParsingError;
  expect(error.notParsedText).toMatch(/^CREATE USER/);
  expect(JSON.stringify([error, error.message, error.stack])).not.toMatch(/cret/);
});

test('a word that begins no statement is an error as well, not the end of the script', () => {
  expect(fail('CREATE TABLE a (id int);\nCRAETE TABLE b (id int);')).toMatchObject({
    line: 2,
    column: 0,
    antlrMessage: "no statement begins with 'CRAETE'",
  });
});

// Column 8 is the end of the script, just behind the last character.
test('the last statement needs its semicolon', () => {
  expect(fail('SELECT 1')).toMatchObject({ line: 1, column: 8, notParsedText: 'SELECT 1' });
});

// Column 30 is the first of the 200,000 open brackets. The one in `f(a)` is closed, so it isn't
// reported.
test.each(['postgres', 'oracle', 'db2'])(
  '%s: brackets without end are refused before the parser meets them',
  (typeOfDb) => {
    expect(fail(`CREATE VIEW v AS SELECT f(a), ${'('.repeat(200_000)};`, typeOfDb)).toMatchObject({
      column: 30,
      antlrMessage: 'this bracket is never closed',
    });
  },
);
