/*
 * Checks how Markdown becomes styled lines of limited width, with the styles written as marks so
 * that expected lines are plain strings.
 */
import { expect, test } from 'vitest';
import { createTextRuler } from './textRuler.ts';
import { wrapText } from './wrapText.ts';

/**
 * Each letter is 10 wide, so a room of 120 holds 12: "see all of" takes 100, and " the" would make
 * it 140, which starts a new line.
 */
const ruler = createTextRuler(() => 10);

/** Bold runs stand between stars, italic ones between slashes. */
const wrap = (text: string, room: number): readonly string[] =>
  wrapText({ text, room, ruler }).map((line) =>
    line.map((run) => ({ bold: `*${run.text}*`, italic: `/${run.text}/`, note: run.text })[run.style]).join(''),
  );

const texts: readonly [string, string, number, readonly string[]][] = [
  ['a heading', '## Paid `orders`', 300, ['*Paid orders*']],
  ['a list', '- **paid** and [sent](https://example.org)', 300, ['• *paid* and sent']],
  ['names with underscores', 'snake_case_name is _one_ name', 300, ['snake_case_name is /one/ name']],
  ['a style across two lines', 'see **all of the rules**', 120, ['see *all of*', '*the rules*']],
  ['a style within a word', '**re**paid', 60, ['*re*paid']],
  ['a word without room', 'incomprehensible', 100, ['incompreh…']],
];
test.each(texts)('wraps %s', (_, text, room, expected) => {
  expect(wrap(text, room)).toEqual(expected);
});
