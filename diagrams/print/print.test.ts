/*
 * Checks printing from the division of an area into pages up to the finished HTML. The first tests
 * need only numbers and texts: paper sizes, page areas and typed page ranges. The later ones draw
 * the example shop, write its pages and search the resulting HTML for names.
 */
import { expect, test } from 'vitest';
import { createBreather } from '../../common/breathe.ts';
import { createShopSource } from '../../testing/exampleShop.ts';
import { getDrawing } from '../drawing.ts';
import { themes } from '../paint/theme.ts';
import { readPageRanges, writePageRanges } from './pageRanges.ts';
import { cutIntoPages, getFittingScale, getPageArea, getRoom } from './paper.ts';
import { writePrintedPages } from './printedPages.ts';

const paper = { pageSize: 'A4', layout: 'landscape' } as const;

test('pages cover a diagram row by row, and one that fits stands in the middle of its page', () => {
  const area = { x: 100, y: 50, width: 1200, height: 400 };
  expect(getRoom(paper)).toEqual({ width: 1031, height: 702 });

  // At scale 2, the area needs 2400 / 1031 and 800 / 702 pages, rounded up to 3 and 2. Page 5 is
  // the second in the second row, so it starts at 100 + 515.5 and 50 + 351.
  const pages = cutIntoPages(area, paper, 2);
  expect(pages).toMatchObject({ columns: 3, rows: 2 });
  expect(getPageArea(pages, 5)).toEqual({ x: 615.5, y: 401, width: 515.5, height: 351 });

  const fitted = cutIntoPages(area, paper, getFittingScale(area, paper));
  expect(fitted).toMatchObject({ columns: 1, rows: 1 });
  expect(fitted.area.y + fitted.area.height / 2).toBeCloseTo(250);
});

// An open range ends at the last of the nine pages, and a single invalid range empties the whole
// result.
test.each([
  ['7, 1-3, 2', '1-3, 7'],
  ['8-', '8-9'],
  ['1, 10', ''],
  ['3-2', ''],
  ['1, two', ''],
])('of nine pages, "%s" are "%s"', (typed, expected) => {
  expect(writePageRanges(readPageRanges(typed, 9))).toBe(expected);
});

test('a page holds only what is on it, and a header is only a text, with the page’s number', async () => {
  const source = createShopSource();
  const [first, second] = source.layout.erd;
  // Each area is a strip of 10 units within one box, yet its page must contain the table's whole
  // name.
  const html = await writePrintedPages(
    {
      drawing: getDrawing(source),
      theme: themes.light,
      paper,
      scale: 1,
      areas: [first!, second!].map((box) => ({ ...box, x: box.x + 70, width: 10 })),
      title: 'Shop',
      header: '<img>',
      footer: '{page}/{pages}, {date}, {other}',
      date: '3 March',
    },
    createBreather(),
  );

  const pages = html.split('<section>').slice(1);
  expect(pages.map((page) => page.match(/>(customers|orders)</g))).toEqual([['>customers<'], ['>orders<']]);
  expect(html).toContain('<header>&#60;img&#62;</header><footer>1/2, 3 March, {other}</footer>');
  expect(html).toContain('<footer>2/2, ');
});

test('where details are too small to read on paper, containers have large names, which cover no table', async () => {
  const drawing = getDrawing(createShopSource());
  const print = (scale: number) =>
    writePrintedPages(
      {
        drawing,
        theme: themes.light,
        paper,
        scale,
        areas: [drawing.area],
        title: '',
        header: '',
        footer: '',
        date: '',
      },
      createBreather(),
    );
  // Splitting at a name gives one piece more than it has occurrences.
  const countNames = (html: string) =>
    ['sales', 'customers', 'buyer'].map((name) => html.split(`>${name}<`).length - 1);
  // The scale reaches the drawing only as readingZoom, so the level of detail is the same in both
  // prints. An enlarged name must replace the usual one, not be added to it.
  expect(countNames(await print(1))).toEqual([1, 1, 1]);
  expect(countNames(await print(0.2))).toEqual([1, 1, 1]);
  expect(await print(0.2)).toMatch(/3\.75.*>sales</);
});
