/*
 * Compares the step-counted search with the engine's own, on short texts and under three sets of
 * flags: first whether there is a match, then places and groups. The later tests take expressions
 * that are too costly, unreadable or very long, and a harmless one on a long text.
 */
import { expect, test } from 'vitest';
import { boundedMatch, boundedMatches } from './boundedMatch.ts';

const texts = ['', 'a', 'ab', 'abab', 'aab', 'Ab1', 'b a', 'a-1', 'a{', '12.50', 'x\ny', '😀', 'aA'];

test.each([
  '',
  '^a*$',
  '^(a|ab)+b?$',
  '^(a*)*b',
  String.raw`^(\w+?)\1$`,
  '^(?=.*\\d)[a-z]\\w+$',
  '(?<!a)b',
  '(?<=a+)b$',
  String.raw`\ba\b`,
  String.raw`^\d{1,2}(\.\d{2})?$`,
  '^[^a-c]',
  'a{',
  '^.$',
  '^(?<x>a)\\k<x>',
  '^(?:a?){3}b',
  '^y$',
])('agrees with the engine on /%s/', (source) => {
  // The alternative never matches, and keeps the search from being handed to the engine.
  const risky = `${source}|(?:~+)+~`;
  // Even for 16 characters, the shortest length tried, the added alternative counts 18^18 ways. So
  // `safeLength` is -1, and the empty text takes the bounded search too.
  for (const flags of ['', 'i', 'ms']) {
    expect(texts.filter((text) => boundedMatch(risky, text, flags))).toEqual(
      texts.filter((text) => new RegExp(source, flags).test(text)),
    );
    expect(texts.map((text) => boundedMatches(risky, text, flags))).toEqual(
      texts.map((text) =>
        [...text.matchAll(new RegExp(source, `${flags}g`))].map((found) => ({
          start: found.index,
          end: found.index + found[0].length,
          groups: found.slice(1),
        })),
      ),
    );
  }
});

// 45 letters can be split into groups in 2^44 ways, far beyond 100,000 steps. A lone `(` already
// fails while it is being read.
test.each([
  ['^(a+)+$', `${'a'.repeat(45)}!`],
  ['(?:(?:){9999}){99999}x', 'a'],
  ['a*a*a*a*a*a*a*a*a*b', 'a'.repeat(60)],
  ['(', 'a'],
])('gives up on /%s/', (source, text) => expect(boundedMatch(source, text)).toBeUndefined());

test.each(['a'.repeat(100_000), '(a|b)'.repeat(20_000), 'a?'.repeat(50_000)])(
  'an expression of a hundred thousand letters throws nothing',
  (source) => {
    expect([undefined, false]).toContain(boundedMatch(source, 'b'));
    expect(boundedMatches(source, 'b').filter(({ start, end }) => start !== end)).toEqual([]);
  },
);

// The 8 characters of the source times 65,537 ways stay below 2e6, so texts of up to 65,536
// characters go to the engine.
test('a harmless expression judges a long text', () =>
  expect(['', '!'].map((end) => boundedMatch('^[a-z]*$', 'a'.repeat(20_000) + end))).toEqual([true, false]));
