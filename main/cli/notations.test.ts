/*
 * Pins down how typed selections, file lists, models in commits and whole commands are read or
 * written by notations.ts. The tables pair a typed text with its expected result.
 */
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import {
  generateCommandString,
  isModelFromCommit,
  parseServerSelection,
  parseFileList,
  parseModelFromCliArg,
  parseSelectedObjects,
} from './notations.ts';

// A container without names means all of it, even with empty brackets, and views get the mark
// "(v)". A bare "[]" holds no names, so it is taken as the name of a container.
test.each([
  ['sales:[orders, items][monthly];crm', { sales: ['orders', 'items', 'monthly (v)'], crm: 'all' }],
  ['"[a, b]"', { a: 'all', b: 'all' }],
  ['sales:;crm:[];shop:[][monthly]', { sales: 'all', crm: 'all', shop: ['monthly (v)'] }],
  ['sales:orders;sales:[items]', { sales: ['orders', 'items'] }],
  ['[]', { '[]': 'all' }],
  [String.raw`a\;b:[c\, d\]][e\[1\]]`, { 'a;b': ['c, d]', 'e[1] (v)'] }],
])('on a server, %s is selected', (typed, selected) => {
  expect(parseServerSelection(typed, { withViews: true })).toEqual(selected);
});

// Here an empty list stands for a whole container. A backslash only vanishes before a separator, a
// quote or another backslash, so f\g keeps its own.
test.each([
  ['sales: [orders, items]; crm', { sales: ['orders', 'items'], crm: [] }],
  ['"[a, b]"', { a: [], b: [] }],
  ['sales:orders;sales:[items]', { sales: ['orders', 'items'] }],
  ['sales:;crm:[]', { sales: [], crm: [] }],
  [' ', undefined],
  [String.raw`a\:b:[c\, d, \[e\], f\g];[h\:i]`, { 'a:b': ['c, d', '[e]', 'f\\g'], 'h:i': [] }],
])('in a model, %s is selected', (typed, selected) => {
  expect(parseSelectedObjects(typed)).toEqual(selected);
});

test('files are listed in several ways', () => {
  expect(parseFileList(['[a.json, b c.json]', '"~/d.json"'])).toEqual([
    resolve('a.json'),
    resolve('b c.json'),
    join(homedir(), 'd.json'),
  ]);
});

test('a model may be taken from a commit', () => {
  const typed = ['main:package.json', 'package.json', resolve('/gone/10:30.json')];
  expect(typed.map(isModelFromCommit)).toEqual([true, false, false]);
  // The outer quotes go before the split at the colon, the inner ones when the path is resolved.
  expect(parseModelFromCliArg(`"main:'package.json'"`)).toEqual({
    commitRef: 'main',
    modelPath: resolve('package.json'),
  });
});

test('a command is written down without its secrets', () => {
  const options = { model: 'my model.json', logLevel: 2, secretAccessKey: 'sesame' };
  // Options are sorted by their lowercase names, so loglevel comes before model.
  expect(generateCommandString({ words: ['reveng'], options })).toBe(
    'reveng --loglevel 2 --model "my model.json" --secretaccesskey *****',
  );
});
