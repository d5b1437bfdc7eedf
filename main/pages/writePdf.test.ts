/*
 * Prints small documents with a real browser and searches the finished PDF as text, which works
 * because its dictionaries aren't compressed. The tests of books take the file apart with
 * readPart, the same reader that prepares parts for joining. Every test writes into a temporary
 * folder of its own.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createCancellation } from '../../common/cancellation.ts';
import { partBreak } from '../../common/channels/pages.ts';
import { readPart } from './joinPdfs.ts';
import { writePdf } from './writePdf.ts';

/**
 * Each paragraph ends its page, so "<p>1</p>2" takes two pages.
 */
const pageOf = (body: string) =>
  `<!doctype html><html><head><style>@page { size: A5 landscape } p { break-after: page }</style></head><body>${body}</body></html>`;

test('prints a page on the paper that it asks for, and runs none of its scripts', async () => {
  const path = join(mkdtempSync(join(tmpdir(), 'pdf-')), 'a.pdf');
  await writePdf({ path, html: pageOf('<p>1</p>2<script>document.write("<p>3</p><p>4</p>")</script>') });

  // A5 landscape is 210 by 148 mm, or about 595 by 420 points. The text makes two pages, and the
  // paragraphs of a script that ran would add to them.
  expect(readFileSync(path, 'latin1').match(/\/MediaBox \[0 0 59\d[\d.]* 4[12]\d/g)).toHaveLength(2);
}, 60_000);

test('joins the parts of a book, with its links, bookmarks and page numbers', async () => {
  const path = join(mkdtempSync(join(tmpdir(), 'pdf-')), 'a.pdf');
  // Shows by its room whether it got its number.
  const front =
    '<a href="#b">b</a><style>i:not(:empty) { display: block; break-before: page }</style><i data-page-of="b"></i>';
  const parts = [front, '<h2 id="a">a</h2><p>1</p>2', '<h2 id="b">b</h2>'];
  await writePdf({ path, html: pageOf(parts.join(partBreak)), bookmarks: [{ title: 'Ü', anchor: 'a', depth: 0 }] });

  const { pages, places, objects } = readPart(readFileSync(path));
  // The front grows to two pages once its number is filled in, followed by two pages and one.
  // Counted from 0, "a" is on page 2 and "b" on page 4.
  expect([pages.length, places.get('a')?.page, places.get('b')?.page]).toEqual([5, 2, 4]);
  // The link to "b" became a destination inside the file, as a link left pointing outside would
  // show up as URI. The first page has no number, and the last entry is the bookmark.
  expect(objects.flatMap((object) => /\/Dest \/\w|\(\d\) Tj|URI/.exec(object)?.[0] ?? []).join()).toBe(
    '/Dest /b,(2) Tj,(3) Tj,(4) Tj,(5) Tj,/Dest /a',
  );
}, 60_000);

test('the parts of a book have their tags in one document, so that it can be read aloud', async () => {
  const path = join(mkdtempSync(join(tmpdir(), 'pdf-')), 'a.pdf');
  const table = '<table><thead><tr><th>x<tbody><tr><td>1</table>';
  const parts = [`<a href="#b">b</a>${table}`, `<h2 id="b">b</h2>${table}`];
  await writePdf({ path, html: pageOf(parts.join(partBreak)), bookmarks: [{ title: 'b', anchor: 'b', depth: 0 }] });

  const { objects, tags } = readPart(readFileSync(path));
  const find = (place: RegExp) => objects.flatMap((object) => place.exec(object)?.[1] ?? []);
  const [listed = ''] = /(?<=Nums \[)[^\]]*/.exec(objects[tags] ?? '') ?? [];
  const keys = find(/\/StructParents? (\d+)/);
  // One key for each of the two pages, and one for the link.
  expect(keys).toHaveLength(3);
  expect([...listed.matchAll(/(\d+) \d+ 0 R/g)].map(([, key]) => key)).toEqual(expect.arrayContaining(keys));
  // Each part counts its keys anew. Joining adds 1,000,000 to those of the second part, or they
  // would clash with the first.
  expect(new Set(keys).size).toBe(3);
  // The root tag of each part has turned from Document into Part, below a single new Document.
  expect(find(/\/S \/(Document|Part|H2|Table)\b/).toSorted()).toEqual([
    'Document',
    'H2',
    'Part',
    'Part',
    'Table',
    'Table',
  ]);
}, 60_000);

test('leaves what was there after a cancel, after its time limit, and where a folder has the name', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'pdf-'));
  const path = join(folder, 'a.pdf');
  // One page per paragraph makes 50,000 pages. At some eighty per second that takes about ten
  // minutes, so the cancel comes long before the end.
  const html = pageOf('<p>1</p>'.repeat(50_000));
  writeFileSync(path, 'old');
  mkdirSync(join(folder, 'b.pdf'));
  const controller = new AbortController();
  setTimeout(() => controller.abort(createCancellation()), 1500);

  await expect(writePdf({ path, html }, controller.signal)).rejects.toMatchObject({ code: 'CANCELLED' });
  // So short a limit passes while the browser is still starting, when there is no process to kill
  // yet. The check after the launch then stops the work.
  await expect(writePdf({ path, html, timeLimit: 10 })).rejects.toMatchObject({ code: 'TIME_LIMIT' });
  await expect(writePdf({ path: join(folder, 'b.pdf'), html })).rejects.toThrow('is a folder');
  // The listing also shows that no half-written file stays beside the old one.
  expect([readFileSync(path, 'utf8'), readdirSync(folder)]).toEqual(['old', ['a.pdf', 'b.pdf']]);
}, 60_000);
