/*
 * Compares two short texts and checks the whole list in both layouts, including where changes
 * begin and that the place after the last row gives nothing.
 */
import { expect, test } from 'vitest';
import { compareLines } from '../../compare/lines/compareLines.ts';
import { createLineList, getLineAt, listChanges } from './lineList.ts';

// One line replaced by two takes two rows when split, with a ghost on the left, but three inline.
test.each([
  ['split', ['1 a | 1 a', '2 b - | 2 x +', '~ | 3 y +', '3 c | 4 c'], [1]],
  ['inline', ['1 a', '2 b -', '2 x +', '3 y +', '4 c'], [1]],
] as const)('lines are shown %s, each with its number', async (layout, expected, changes) => {
  const list = createLineList(await compareLines('a\nb\nc', 'a\nx\ny\nc'), layout);
  const signs = { added: ' +', deleted: ' -', ghost: '~' };
  const lines = Array.from({ length: list.length }, (_, place) =>
    getLineAt(list, place)!
      .map(({ number, text, mark }) => (number ? `${number} ${text}` : '') + (mark ? signs[mark] : ''))
      .join(' | '),
  );

  expect([lines, listChanges(list), getLineAt(list, list.length)]).toEqual([expected, changes, undefined]);
});
