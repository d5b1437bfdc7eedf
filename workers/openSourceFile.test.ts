/*
 * Checks how files are opened and decoded, using real files in one temporary folder that is
 * removed at the end. `open` writes the bytes and opens the result, so a later call with the same
 * name replaces the file.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { readLines } from '../formats/reading/sourceFile.ts';
import { openSourceFile } from './openSourceFile.ts';

const folder = mkdtempSync(join(tmpdir(), 'source-files-'));
afterAll(() => rmSync(folder, { recursive: true }));

const open = (name: string, bytes: Buffer | string) => {
  writeFileSync(join(folder, name), bytes);
  return openSourceFile(join(folder, name));
};

const utf16 = (text: string) => Buffer.from(text, 'utf16le');
const declaration = (encoding: string) => `<?xml version="1.0" encoding='${encoding}'?>`;

// Each row has a title, the bytes in the file and the text expected. Several rows hang on a single
// byte: 0x80 is € in Windows-1252 but a control character in ISO 8859-1, 0xb3 is ł in ISO 8859-2,
// and 0xc8 is И in Windows-1251. The last rows show that valid UTF-8 wins over a declaration.
test.each([
  ['UTF-8 with a mark', Buffer.from('\ufeffGröße'), 'Größe'],
  ['UTF-16 with a mark', utf16('\ufeffGröße'), 'Größe'],
  ['UTF-16 without one', utf16('Größe'), 'Größe'],
  ['UTF-16, high byte first', utf16('\ufeffGröße').swap16(), 'Größe'],
  ['ISO 8859-1 and its Windows form', Buffer.from('Größe \x80', 'latin1'), 'Größe €'],
  ['UTF-8 with a raw byte', Buffer.concat([Buffer.from('Größe '), Buffer.of(0xff), Buffer.from(';')]), 'Größe \ufffd;'],
  ['ISO 8859-1 that ends in a letter', Buffer.from('café', 'latin1'), 'café'],
  ['lines that end as on Windows', Buffer.from('a\r\nb'), 'a\nb'],
  ['as XML declares it', Buffer.from(`${declaration('ISO-8859-2')}\xb3`, 'latin1'), `${declaration('ISO-8859-2')}ł`],
  [
    'as a dump says it',
    Buffer.from("\nSET client_encoding = 'WIN1251';\n\xc8", 'latin1'),
    "\nSET client_encoding = 'WIN1251';\nИ",
  ],
  [
    'as a dump says it in a comment',
    Buffer.from('/*!40101 SET NAMES gbk */;\xd6\xd0', 'latin1'),
    '/*!40101 SET NAMES gbk */;中',
  ],
  ['as UTF-8, which a dump no longer says', Buffer.from('SET NAMES latin1;ł'), 'SET NAMES latin1;ł'],
  [
    'as UTF-8 with a raw byte, against what a dump says',
    Buffer.concat([Buffer.from('SET NAMES latin1;Größe łódź '), Buffer.of(0xff)]),
    'SET NAMES latin1;Größe łódź \ufffd',
  ],
  ['against a declaration that is out of date', Buffer.from(`${declaration('UTF-16')}ł`), `${declaration('UTF-16')}ł`],
])('%s', async (_, bytes, text) => {
  expect(await (await open('text', bytes)).readText()).toBe(text);
});

test('lines stay whole where a piece ends inside a letter', async () => {
  // The single-byte "a" shifts each two-byte "ö" to an odd offset. A piece of 1,048,576 bytes
  // therefore ends after the first half of a letter, and the text of 1,200,001 bytes needs a
  // second piece.
  const long = `a${'ö'.repeat(600_000)}`;
  const lines = [];
  for await (const some of readLines(await open('lines', `${long}\r\nb\nc`))) lines.push(...some);

  expect(lines).toEqual([long, 'b', 'c']);
});

test('a file opens its neighbours, and nothing of the web or without an end', async () => {
  await open('b c.xsd', 'neighbour');
  const file = await open('a.xsd', '');

  expect(await (await file.open('./b%20c.xsd')).readText()).toBe('neighbour');
  // The first two are refused by their form, the third doesn't exist, and the last two exist but
  // are no regular files.
  for (const reference of ['https://example.org/a.xsd', '//server/share/a.xsd', 'missing.xsd', '/dev/zero', '.']) {
    await expect(file.open(reference)).rejects.toMatchObject({ code: 'UNREADABLE' });
  }
});
