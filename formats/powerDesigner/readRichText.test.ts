import { expect, test } from 'vitest';
import { readRichText } from './readRichText.ts';

const head = String.raw`{\rtf1\ansi\ansicpg1252\deff0{\fonttbl{\f0\fnil Arial;}{\f1\fnil\fcharset134 SimSun;}}`;

test.each([
  [String.raw`{\rtf1\ansi\fs20 Hello\par}`, 'Hello'],
  [
    String.raw`${head}{\*\generator Riched20;}\f0\fs17 First line\par` + '\n' + String.raw`Second caf\'e9 line\par}`,
    'First line\nSecond café line',
  ],
  [String.raw`${head}\uc1 5 \u8364?, {\b bold} \{1\}, a\~b, \f1\'ce\'c4\'d5\'c2}`, '5 €, bold {1}, a b, 文章'],
  [String.raw`{\rtf1\ansi\ansicpg1251{\fonttbl{\f0 Arial;}}\'cf\'f0\'e8\'e2\'e5\'f2}`, 'Привет'],
  ['  Stored on nfs4 share, keep\n', 'Stored on nfs4 share, keep'],
])('%s', (written, text) => {
  expect(readRichText(written)).toBe(text);
});
