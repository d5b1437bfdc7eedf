/*
 * Tests the tokenizer without the parser: a script is split, and the texts or the type names of
 * its tokens are compared with a list. Most cases concern text whose meaning depends on its
 * neighbours.
 */
import { expect, test } from 'vitest';
import { readOracleTokens } from './tokens.ts';
import { vocabulary } from './vocabulary.ts';

const readTexts = (script: string): readonly string[] => {
  const tokens = readOracleTokens(script);
  return Array.from({ length: tokens.size }, (_, index) => tokens.get(index).text ?? '');
};

// In `1..10` the dots form a range, not two decimals. The first dot of `&owner..emp` ends the
// variable, and the second separates the names.
test.each([
  ['1..10 10M 1.5e3 .5f', ['1', '..', '10', '10', 'M', '1.5e3', '.5f']],
  ["q'[it's]' N'x''y' nq'!a'b!'", ["q'[it's]'", "N'x''y'", "nq'!a'b!'"]],
  ["a:=:b 'id':e.id", ['a', ':=', ':b', "'id'", ':', 'e', '.', 'id']],
  ['a /* / */ / b -- c\n!= d', ['a', '/', 'b', '!=', 'd']],
  ['x%TYPE c%FOUND', ['x', '%TYPE', 'c', '%', 'FOUND']],
  ['${a:b}.x_${c}_${d}e ${f}', ['${a:b}', '.', 'x_${c}_${d}e', '${f}']],
  ['&owner..emp &&1', ['&owner.', '.', 'emp', '&&1']],
  ['\ufeffgröße\u00a0"a ""b"""', ['größe', '"a ""b"""']],
])('%s', (script, texts) => {
  expect(readTexts(script)).toEqual(texts);
});

// The remark leaves no token, and a hyphen at the end of a line continues the command. START
// behind CREATE SEQUENCE begins no command, nor do `rem` and `prompt` as columns or variables.
test('a command of SQL*Plus takes its line, where a statement can begin', () => {
  const script = `REM it's a comment
Prompt Creating; it's...
SET ECHO OFF -
  FEEDBACK OFF
EXEC dbms_stats.gather( -
  'HR');
@create.sql
CREATE SEQUENCE s
START WITH 207;
CREATE TABLE t (
rem NUMBER,
prompt NUMBER)
/
BEGIN
  prompt := 1;
  rem := 2;
END;`;
  expect(readTexts(script).join('|')).toBe(
    "Prompt Creating; it's...|SET ECHO OFF -\n  FEEDBACK OFF|EXEC dbms_stats.gather( -\n  'HR');|@create.sql|CREATE|SEQUENCE|s|START|WITH|207|;|" +
      'CREATE|TABLE|t|(|rem|NUMBER|,|prompt|NUMBER|)|/|BEGIN|prompt|:=|1|;|rem|:=|2|;|END|;',
  );
});

// `long RAW(9)` is a column named `long`, hence two tokens, while `b LONG RAW` has a type of two
// words.
test('a type of several words is one token, but behind a comma stands a name', () => {
  const tokens = readOracleTokens('(a CHARACTER\n VARYING(9), national VARCHAR2(9), long RAW(9), b LONG RAW)');
  const types = Array.from({ length: tokens.size }, (_, index) => vocabulary.getSymbolicName(tokens.typeAt(index)));
  expect(types.filter((type) => /CHAR|LONG|RAW/.test(type ?? ''))).toEqual([
    'CHARACTER_VARYING',
    'VARCHAR2',
    'LONG',
    'RAW',
    'LONG_RAW',
  ]);
});

test.each([
  [
    'IS x NUMBER; PROCEDURE q IS BEGIN NULL; END; BEGIN CASE a WHEN 1 THEN LOOP NULL; END LOOP; END CASE; END p',
    'x NUMBER; PROCEDURE q IS BEGIN NULL; END; BEGIN CASE a WHEN 1 THEN LOOP NULL; END LOOP; END CASE; END p',
  ],
  ["IS LANGUAGE JAVA NAME 'C.p()'", 'LANGUAGE'],
])('the definition of a procedure is one token: %s', (definition, token) => {
  // CREATE, PROCEDURE, `p` and IS are tokens 0 to 3, so 4 is the first one of the definition.
  expect(readTexts(`CREATE PROCEDURE p ${definition}; DROP TABLE t;`)[4]).toBe(token);
});
