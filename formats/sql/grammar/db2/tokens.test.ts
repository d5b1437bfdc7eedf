/*
 * Checks how readDb2Tokens cuts a script, by the texts of the tokens or by the names of their
 * types. The cases are those where the same characters mean different things depending on what
 * stands around them.
 */
import { expect, test } from 'vitest';
import { readDb2Tokens } from './tokens.ts';
import { vocabulary } from './vocabulary.ts';

const readTexts = (script: string): readonly string[] => {
  const tokens = readDb2Tokens(script);
  return Array.from({ length: tokens.size }, (_, index) => tokens.get(index).text ?? '');
};

const readTypes = (script: string): readonly (string | null)[] => {
  const tokens = readDb2Tokens(script);
  return Array.from({ length: tokens.size }, (_, index) => vocabulary.getSymbolicName(tokens.typeAt(index)));
};

// Comments vanish even when nested, and 1..10 is two numbers around a range sign. A colon starts a
// variable in :b but stands alone behind a quoted text. An @ belongs to a name only if a word
// character follows, so the one behind größe is separate.
test.each([
  ['1..10 1.5E3 .5', ['1', '..', '10', '1.5E3', '.5']],
  ['\'it\'\'s\' X\'00FF\' "a ""b"""', ["'it''s'", "X'00FF'", '"a ""b"""']],
  ["a:=:b 'id':e.id ?", ['a', ':=', ':b', "'id'", ':', 'e', '.', 'id', '?']],
  ['a /* /* nested */ */ / b -- c\n!= d', ['a', '/', 'b', '!=', 'd']],
  ['${a:b}.x_${c}_${d}e ${f}', ['${a:b}', '.', 'x_${c}_${d}e', '${f}']],
  ['a@b #a @c größe@', ['a@b', '#a', '@c', 'größe', '@']],
])('%s', (script, texts) => {
  expect(readTexts(script)).toEqual(texts);
});

// The M and G behind a size are units, while k before INT is a plain name. The replacements only
// shorten the expected text.
test('a letter is a unit only behind a size, and types of several words are one token', () => {
  const types = readTypes('BLOB(10 M), k INT, long BINARY LARGE  OBJECT(2G)').join(' ');
  expect(types.replaceAll('LEFT_PAREN UNSIGNED_INTEGER', '(n').replaceAll('RIGHT_PAREN', ')')).toBe(
    'BLOB (n BYTE_ABBREVIATION ) COMMA REGULAR_ID INT COMMA LONG BINARY_LARGE_OBJECT (n BYTE_ABBREVIATION )',
  );
});

// ECHO takes its whole line, with the apostrophe and the semicolon. The ECHO behind SET and the
// START within CREATE SEQUENCE are ordinary words, because a statement is already under way.
test('a command of the client takes its line, where a statement can begin', () => {
  const script = `ECHO it's a text;
SET ECHO OFF
@create.sql
CREATE SEQUENCE s
START WITH 207;`;
  expect(readTexts(script).join('|')).toBe(
    "ECHO it's a text;|SET|ECHO|OFF|@create.sql|CREATE|SEQUENCE|s|START|WITH|207|;",
  );
});

// The sign @ ends statements from the start, and the comment in the second script changes it to an
// exclamation mark. A slash alone on its line keeps a type of its own.
test.each([
  ['DROP TABLE t@\nDROP TABLE u @', 'SEMICOLON'],
  ['--#SET TERMINATOR !\nDROP TABLE t!\nDROP TABLE u!', 'SEMICOLON'],
  ['DROP TABLE t\n/\nDROP TABLE u\n/', 'LONE_SOLIDUS'],
])('statements may end otherwise: %s', (script, end) => {
  const statement = ['DROP', 'TABLE', 'REGULAR_ID', end];
  expect(readTypes(script)).toEqual([...statement, ...statement]);
});

// An END that closes CASE, IF, a loop or an inner BEGIN must not end the body.
test.each([
  ['BEGIN IF a = 1 THEN SET b = CASE WHEN 1 = 1 THEN 2 END; END IF; BEGIN SET c = 1; END; END'],
  ['BEGIN ATOMIC WHILE a < 3 DO SET a = a + 1; END WHILE; REPEAT SET a = 1; UNTIL a = 1 END REPEAT; END'],
])('the body of a routine is one token: %s', (body) => {
  // Seven tokens stand before the body in both statements. The label or semicolon behind it must
  // remain a token of its own.
  expect(readTexts(`CREATE TRIGGER t AFTER INSERT ON u ${body} l1; DROP TABLE t;`).slice(7, 9)).toEqual([body, 'l1']);
  expect(readTexts(`CREATE PROCEDURE p () LANGUAGE SQL ${body}; DROP TABLE t;`).slice(7, 9)).toEqual([body, ';']);
});

test('in PL/SQL, the declarations belong to the body', () => {
  const body = 'x INTEGER; PROCEDURE q IS BEGIN COMMIT; END; BEGIN RETURN x; END';
  // The body starts behind IS, the sixth token, and the END of the inner procedure q doesn't
  // finish it.
  expect(readTexts(`CREATE FUNCTION f RETURN INTEGER IS ${body} f; DROP TABLE t;`).slice(6, 8)).toEqual([body, 'f']);
});
