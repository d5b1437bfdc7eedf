/*
 * Checks wrapText with a ruler that counts 10 for each character, so a room of 150 holds 15
 * characters.
 */
import { expect, test } from 'vitest';
import { createTextRuler } from './textRuler.ts';
import { wrapText } from './wrapText.ts';

const ruler = createTextRuler(() => 10);

test('Markdown reads as plain text, in lines as wide as there is room', () => {
  const text = '## Orders\n- **paid** and [sent](https://example.org)\nsnake_case_name stays';

  expect(wrapText({ text, style: 'note', room: 150, ruler })).toEqual([
    'Orders',
    '• paid and sent',
    'snake_case_name',
    'stays',
  ]);
  // A word with no space to break at is cut: nine letters and the ellipsis fill the room of 100.
  expect(wrapText({ text: 'incomprehensible', style: 'note', room: 100, ruler })).toEqual(['incompreh…']);
});
