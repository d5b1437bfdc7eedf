/*
 * Feeds small scripts to the tokenizer and compares the texts of the tokens, in order, with
 * expected lists. Blanks and comments show up by their absence, since they yield no tokens. Where
 * a text can't tell two tokens apart, the token types are compared by their symbolic names
 * instead.
 */
import { expect, test } from 'vitest';
import { readPostgresTokens } from './tokens.ts';
import { vocabulary } from './vocabulary.ts';

const readTexts = (script: string): readonly string[] => {
  const tokens = readPostgresTokens(script);
  return Array.from({ length: tokens.size }, (_, index) => tokens.get(index).text ?? '');
};

test.each([
  ['x=-1', ['x', '=', '-', '1']],
  ['a<-1 @-1', ['a', '<', '-', '1', '@-', '1']],
  ['a+-- note\n+/* b /* c */ */b', ['a', '+', '+', 'b']],
  ['${a:b}.x_${c}_${d}e ${f}', ['${a:b}', '.', 'x_${c}_${d}e', '${f}']],
  ['10..1 1.5e-3 .5', ['10', '..', '1', '1.5e-3', '.5']],
  ['a[i:j] :v', ['a', '[', 'i', ':', 'j', ']', ':v']],
  ["'a''b'\n  'c' E'\\'' U&'x'", ["'a''b'\n  'c'", "E'\\''", "U&'x'"]],
  ['"a""b" größe 𝒳', ['"a""b"', 'größe', '𝒳']],
  ["$$a';$$ $f$ $$ $f$ $1", ['$$', "a';", '$$', '$f$', ' $$ ', '$f$', '$1']],
  ['\\restrict x;y\nSELECT 1 \\g \\\\ ;', ['\\restrict x;y', 'SELECT', '1', '\\g ', '\\\\', ';']],
])('%s', (script, texts) => {
  expect(readTexts(script)).toEqual(texts);
});

test('rows behind COPY are data, whatever they hold', () => {
  // The row holds a quote, a `$$` and a semicolon. The last four tokens start with the `;` of
  // COPY, so the test fails if anything of the row becomes a token.
  const script = "COPY t (a) FROM stdin;\nit's $$ ; \\N\n\\.\n\nSELECT 1;";
  expect(readTexts(script).slice(-4)).toEqual([';', 'SELECT', '1', ';']);
});

test('only behind VISIBILITY is a fraction another kind of number', () => {
  const tokens = readPostgresTokens('VISIBILITY 0.5 0.5');
  expect([1, 2].map((index) => vocabulary.getSymbolicName(tokens.typeAt(index)))).toEqual(['FCONST', 'Numeric']);
});
