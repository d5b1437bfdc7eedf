/*
 * Round-trips workbooks through the writer and the reader by way of real files in temporary
 * directories, and checks how formats of dates are told apart and what gets refused. Several cases
 * alter the finished bytes, or the XML of the first sheet, before reading. Rows arrive in batches
 * after opening, so a refusal can come at either step, and the helpers read sheets to their end to
 * meet both.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import type { CellRow, SheetHead } from '../../formats/workbooks/sheet.ts';
import { isDateFormat, writeDate } from './dateFormats.ts';
import { openXlsx } from './readXlsx.ts';
import { createXlsxWriter } from './writeXlsx.ts';

/**
 * Each call makes a directory of its own, so books never overwrite one another. The portions are
 * joined after finish, so that whatever it hands over is included.
 */
const writeBook = (sheets: readonly (readonly [SheetHead, readonly CellRow[]])[]): string => {
  const bytes: Uint8Array[] = [];
  const writer = createXlsxWriter((portion) => bytes.push(portion));
  for (const [head, rows] of sheets) {
    writer.startSheet(head);
    writer.addRows(rows);
  }
  writer.finish();
  const path = join(mkdtempSync(join(tmpdir(), 'xlsx-')), 'book.xlsx');
  writeFileSync(path, Buffer.concat(bytes));
  return path;
};

const readBook = async (path: string) => {
  const book = await openXlsx(path);
  const sheets: Record<string, CellRow[]> = {};
  for (const name of book.sheetNames) {
    sheets[name] = [];
    for await (const rows of book.readSheet(name)) sheets[name].push(...rows.map(({ cells }) => cells));
  }
  return sheets;
};

test('cells come back as what they were, whatever is in their texts', async () => {
  // '_x000D_' is plain text that looks like an escape: it is written as '_x005F_x000D_', and only
  // the first part is turned back into '_'. The carriage return, the null and the lone surrogate
  // need such escapes too.
  const nasty = ['=1+1', '+cmd', ' two  blanks ', 'a\r\nb\tc', '<&>"\'', '_x000D_', '\0\ud800', '😀', ']]>'];
  const cells: CellRow = [...nasty, 7, 0.1, true, false, null, { error: '#REF!' }];
  const columns = cells.map((_cell, index) => ({ title: `Column ${index}`, note: index === 2 ? 'A <note>' : '' }));
  const path = writeBook([
    [{ name: 'R&D "x"', columns }, [cells]],
    [{ name: 'empty', columns: [{ title: 'A', isText: true, choices: '"yes,no"' }] }, []],
  ]);

  expect(await readBook(path)).toEqual({ 'R&D "x"': [columns.map(({ title }) => title), cells], empty: [['A']] });
});

test('the choices of cells end soon after the data, since some programs read them cell by cell', () => {
  const path = writeBook([[{ name: 'A', columns: [{ title: 'B', choices: '"yes,no"' }] }, [['yes'], ['no']]]]);
  // Without a match, last is undefined and becomes NaN, which fails both comparisons below.
  const [, last] =
    /sqref="A2:A(\d+)"/.exec(strFromU8(unzipSync(readFileSync(path))['xl/worksheets/sheet1.xml']!)) ?? [];

  expect(Number(last)).toBeGreaterThan(1_000);
  expect(Number(last)).toBeLessThan(10_000);
});

// Whole days give a date, a value below 1 gives a time, and 0.3541666667 × 24 is 8.5 hours. The
// second value falls a hair short of 08:30:00, so cutting off instead of rounding would show
// 08:29:59.
test.each([
  [46_159, undefined, 14, '2026-05-17'],
  [46_159.354_166_666_664, 'dd/mm/yy\\ hh:mm', 164, '2026-05-17 08:30:00'],
  [0.354_166_666_7, '[h]:mm', 165, '08:30:00'],
])('%d in a format of dates is what people see there', (days, code, id, shown) => {
  expect([isDateFormat(id, code), writeDate(days, false)]).toEqual([true, shown]);
});

test('numbers, amounts and texts are no dates', () => {
  // Letters of dates also occur in quoted text and in brackets, such as the "d" of [Red], and must
  // not count there.
  const codes = ['General', '0.00E+00', '#,##0.00\\ "days"', '[Red]0;[$-409]0', '@'];
  expect(codes.filter((code) => isDateFormat(170, code))).toEqual([]);
});

test('a file that is no workbook says so', async () => {
  const path = join(mkdtempSync(join(tmpdir(), 'xlsx-')), 'book.xlsx');
  writeFileSync(path, 'name,code\r\n');
  await expect(openXlsx(path)).rejects.toThrow('This is no workbook');
  writeFileSync(path, Buffer.from('d0cf11e0a1b11ae1', 'hex'));
  await expect(openXlsx(path)).rejects.toThrow('has a password');
});

test('a damaged workbook says so, wherever the damage is', async () => {
  const path = writeBook([[{ name: 'One', columns: [{ title: 'A' }] }, Array.from({ length: 99 }, (_, row) => [row])]]);
  const whole = readFileSync(path);
  const files = unzipSync(whole);
  const sheet = Object.keys(files).find((name) => name.includes('sheet1'))!;
  const withEntity = strToU8(strFromU8(files[sheet]!).replace('</row>', '&nothing;</row>'));
  // The first occurrence of the name is in the entry's own header, with the packed data after it;
  // 20 bytes more land inside that data.
  const packed = whole.indexOf(sheet) + sheet.length + 20;

  // A copy is needed, since subarray shares memory with whole, which fill overwrites in place
  // below.
  const cut = Buffer.from(whole.subarray(0, 400));
  for (const damaged of [zipSync({ ...files, [sheet]: withEntity }), cut, whole.fill(0xff, packed, packed + 40)]) {
    writeFileSync(path, damaged);
    await expect(readBook(path)).rejects.toMatchObject({
      code: 'UNREADABLE',
      message: expect.stringContaining('damaged'),
    });
  }
});

// One limit is tight in each case. With the titles there are 5 rows and 10 cells, just above 4 and
// 9.
test.each([
  ['bytes', { bytes: 4000, rows: 100, cells: 100 }],
  ['rows', { bytes: 100_000, rows: 4, cells: 100 }],
  ['cells', { bytes: 100_000, rows: 100, cells: 9 }],
])('a workbook with too many %s is refused while it is read', async (_kind, limits) => {
  const path = writeBook([[{ name: 'One', columns: [{ title: 'A' }, { title: 'B' }] }, Array(4).fill([1, 2])]]);
  const read = async () => {
    const book = await openXlsx(path, limits);
    return Readable.from(book.readSheet('One')).toArray();
  };
  await expect(read()).rejects.toThrow('far more than a model needs');
});

test('neither a wrong size nor a cell that no spreadsheet has fills the memory', async () => {
  const write = () => writeBook([[{ name: 'One', columns: [{ title: 'A' }] }, Array(500).fill([1])]]);
  const path = write();
  const bytes = readFileSync(path);
  // Sets the unpacked size to 0 in each entry of the ZIP directory, so the limit must hold for the
  // bytes that really come out. The 501 rows stay below the other limits.
  for (let place = bytes.indexOf('PK\x01\x02'); place >= 0; place = bytes.indexOf('PK\x01\x02', place + 1))
    bytes.writeUInt32LE(0, place + 24);
  writeFileSync(path, bytes);
  const book = await openXlsx(path, { bytes: 9000, rows: 1000, cells: 1000 });
  await expect(Readable.from(book.readSheet('One')).toArray()).rejects.toThrow('far more than a model needs');

  const other = write();
  // ZZZZZZ is column 321,272,406, so filling the gap before it with empty cells would exhaust the
  // memory.
  editSheet(other, (xml) => xml.replace('r="A2"', 'r="ZZZZZZ2"'));
  await expect(readBook(other)).rejects.toThrow('far more than a model needs');
});

/**
 * If the text to replace is missing, the sheet stays as it was, without an error.
 */
const editSheet = (path: string, edit: (xml: string) => string): void => {
  const files = unzipSync(readFileSync(path));
  const sheet = edit(strFromU8(files['xl/worksheets/sheet1.xml']!));
  writeFileSync(path, zipSync({ ...files, 'xl/worksheets/sheet1.xml': strToU8(sheet) }));
};

test('cells that were merged say the same for all of their rows', async () => {
  const rows = [['a', 'sales'], ['b'], ['c'], ['d']];
  const path = writeBook([[{ name: 'One', columns: [{ title: 'A' }, { title: 'B' }] }, rows]]);
  // Titles take row 1, so B2:B4 covers a, b and c, while d in row 5 keeps its single cell.
  const merged = '</sheetData><mergeCells count="1"><mergeCell ref="B2:B4"/></mergeCells>';
  editSheet(path, (xml) => xml.replace('</sheetData>', merged));
  expect((await readBook(path))['One']?.slice(1)).toEqual([['a', 'sales'], ['b', 'sales'], ['c', 'sales'], ['d']]);
});

test('a formula that nobody has worked out is no empty cell', async () => {
  const path = writeBook([[{ name: 'One', columns: [{ title: 'A' }, { title: 'B' }] }, [[1, 2]]]]);
  // Covers both spellings of an empty value. TRUE() is known without calculating, whereas 1+1 must
  // give an error and not null.
  editSheet(path, (xml) => xml.replace('<v>1</v>', '<f>1+1</f><v></v>').replace('<v>2</v>', '<f>TRUE()</f><v/>'));
  expect((await readBook(path))['One']?.[1]).toEqual([{ error: expect.stringContaining('nothing yet') }, true]);
});

test('a flag among texts has a format of its own, or spreadsheets save it as a number', () => {
  const path = writeBook([[{ name: 'One', columns: [{ title: 'A', isText: true }] }, [['a'], [true]]]]);
  const sheet = strFromU8(unzipSync(readFileSync(path))['xl/worksheets/sheet1.xml']!);
  expect(sheet.match(/r="A[23]" s="\d"/g)).toEqual(['r="A2" s="1"', 'r="A3" s="0"']);
});
