/*
 * Checks how typed letters grow into a word and which row of a list that word leads to.
 */
import { expect, test } from 'vitest';
import { findTypedRow, typeOn } from './typedRow.ts';

test('letters lead to the next row that begins with them', () => {
  const names = ['Orders', 'Offers', 'Other', 'Prices'];
  const type = (index: number, typed: string) => findTypedRow(names.length, index, typed, (place) => names[place]!);

  expect([type(0, 'o'), type(1, 'oo'), type(2, 'o'), type(0, 'ot'), type(0, 'OR'), type(0, 'x')]).toEqual([
    1,
    2,
    0,
    2,
    0,
    undefined,
  ]);
});

test('letters that follow each other are one word, until the person pauses', () => {
  // The keys come at 5000, 5200 and 5400. The first is far from time 0, so "x" is dropped, and
  // 9000 is 3600 after the last.
  const word = [...'dec'].reduce((typing, key, index) => typeOn(typing, { key, timeStamp: 5000 + 200 * index }), {
    text: 'x',
    time: 0,
  });
  expect([word.text, typeOn(word, { key: 'f', timeStamp: 9000 }).text]).toEqual(['dec', 'f']);
});
