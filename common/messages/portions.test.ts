/*
 * Writes values as portions and reads them back, checking that they arrive unchanged, that no
 * portion grows too large and that known text isn't sent twice. One `Crossed` record goes with one
 * reader: both sides must remember the same first text, or repeats would point into the wrong one.
 */
import { expect, test } from 'vitest';
import { createPortionReader, forgetText, writePortions, type Crossed } from './portions.ts';

const long = 'é'.repeat(700_000);
const rows = (count: number) =>
  Array.from({ length: count }, (_, number) => ({ number, text: `row ${number}`, tags: [null, true] }));

/**
 * About 389,000 characters: only texts longer than 262,144 are remembered for comparison.
 */
const before = rows(40_000)
  .map(({ text }) => `${text}\n`)
  .join('');
/**
 * One line deleted, one changed, one inserted, and the 11,111 lines that begin with "row 3"
 * removed.
 */
const after = before
  .replace('row 100\n', '')
  .replace('row 2000\n', 'row 2000 😀\nrow 2000a\n')
  .replace(/row 3.*\n/g, '')
  .replace('row 39999', '');

test.each([
  ['a small record', { a: [1, { b: 'two' }], c: null }],
  ['a long text', long],
  ['a long text of characters in two halves', `x${'😀'.repeat(300_000)}`],
  [
    'a list of texts',
    ['x', long.slice(0, 200_000), `${long.slice(0, 100_000)}\ud800`, '', long, long.slice(0, 99_999), 1],
  ],
  ['a long list of rows', rows(60_000)],
  ['large values inside small ones', { first: 1, deep: [{ long, rows: rows(20_000), last: 'x' }, 2], end: [] }],
  [
    'versions of a text',
    { before, after, texts: [long, before, `${before}!`, before.slice(0, 300_000), before.slice(0, 99) + long] },
  ],
  ['a member called __proto__', JSON.parse(`{ "__proto__": { "a": 1 }, "long": "${long}" }`)],
])('%s arrives as it was sent', (_, value) => {
  const read = createPortionReader();
  const portions = [...writePortions(value)];
  const results = portions.map(read);
  expect(results.at(-1)).toEqual({ value });
  expect(results.slice(0, -1).every((result) => result === undefined)).toBe(true);
  // Above the portion size of 262,144, since the rough count leaves out what escaping adds.
  expect(Math.max(...portions.map(({ length }) => length))).toBeLessThan(600_000);
});

test('of a second version of a text, only the changes cross', () => {
  const measure = (value: unknown): number => [...writePortions(value)].join('').length;
  expect(measure({ before, after: before.replace('row 5000\n', 'row 5000 and more\n') })).toBeLessThan(
    measure({ before }) + 5000,
  );
});

test('what has crossed before doesn’t cross again, until it is forgotten', () => {
  const crossed: Crossed = {};
  const read = createPortionReader();
  const send = (value: unknown): number => {
    const portions = [...writePortions(value, crossed)];
    expect(portions.map(read).at(-1)).toEqual({ value });
    return portions.join('').length;
  };
  const second = before.replace('row 5000\n', 'row 5000 and more\n');
  send(before);
  // `second` is compared with the `before` of the last message and then takes its place, so
  // `before` is compared with `second`.
  expect(send([second, before])).toBeLessThan(5000);
  expect(send({ before, second })).toBeLessThan(5000);
  // The spread throws before a portion is read, so only the writing side forgets here. The next
  // message makes `long` the first text on both sides.
  expect(() => [...writePortions([long, 5n], crossed)].forEach(read)).toThrow('BigInt');

  send([long, before]);
  send([...rows(60_000), second]);
  expect(send(`${second}!`)).toBeLessThan(5000);
  // Forgetting takes two steps: the call clears the writer's text, and reading the portion it
  // returns clears the reader's.
  read(forgetText(crossed));
  expect(send(second)).toBeGreaterThan(second.length);
});
