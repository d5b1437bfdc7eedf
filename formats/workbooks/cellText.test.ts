/*
 * Checks both directions of the cell format: values must survive being written and read back, and
 * the written text must stay close to what people type.
 */
import { expect, test } from 'vitest';
import { readList, readRecord, writeValue } from './cellText.ts';

/**
 * Each text could pass for syntax or another type: a bare 1 would be read as a number, so the text
 * '1' is written in quotes.
 */
const nasty = [
  'a | b',
  'a; b: c',
  '"',
  '{"a":1}',
  '[x',
  ' a ',
  '1',
  'true',
  'null',
  'a|',
  ';',
  'key: value',
  '\n',
  '\\',
  ']',
];

test('what is written into a cell is read as it was, whatever its texts hold', () => {
  // The list [''] becomes a pair of quotes, because an empty cell is read as a list without
  // elements.
  const lists = [
    nasty,
    ['a'],
    [''],
    [1, true, null, '2'],
    [['a', 'b | c'], nasty],
    [{ id: 'x', name: 'a | b', key: nasty }],
  ];
  for (const list of lists) expect(readList(String(writeValue(list))), String(writeValue(list))).toEqual(list);

  const records = [
    Object.fromEntries(nasty.map((text, index) => [`key ${index}`, text])),
    { a: '', b: [nasty], c: 5 },
    { 'a: b': 1 },
  ];
  for (const record of records)
    expect(readRecord(String(writeValue(record))), String(writeValue(record))).toEqual(record);
});

test('cells look like what a person would type', () => {
  expect(writeValue(['red', 'light green', 5])).toBe('red | light green | 5');
  expect(writeValue([['a', 'b'], ['c']])).toBe('[a | b] | [c]');
  expect(writeValue({ name: '', size: 3, keys: ['a', ''] })).toBe('name: ; size: 3; keys: ["a",""]');
  expect(writeValue([{ name: 'first', comment: '', keys: [] }])).toBe('{"name":"first"}');
  expect([writeValue([]), writeValue(null), writeValue(undefined), writeValue(false)]).toEqual([
    '',
    'null',
    null,
    false,
  ]);
  // The part "two" has no key, so it rejoins the description with its semicolon, while 3 is read
  // as a number.
  expect(readRecord('description: one; two; size: 3')).toEqual({ description: 'one; two', size: 3 });
});
