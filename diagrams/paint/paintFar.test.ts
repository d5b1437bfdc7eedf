/*
 * Checks what can be read in a diagram at zooms from 0.2 to 0.33. Each test builds a scene from
 * the example shop, paints some of its items into an SVG string through paintItems, and reads
 * texts or font sizes back with regular expressions. The expected values therefore depend on the
 * zoom, the measured text widths and the layout given in each test.
 */
import { expect, test } from 'vitest';
import { createShopSource } from '../../testing/exampleShop.ts';
import { calculateAnnotationSize } from '../scene/boxGeometry.ts';
import { fontRuler } from '../scene/fonts.ts';
import { getDiagramContent } from '../scene/diagramContent.ts';
import { getHighlights, noSelection } from '../scene/highlights.ts';
import { createScene } from '../scene/scene.ts';
import type { Sheet } from './pen.ts';
import { paintItems } from './paintScene.ts';
import { themes } from './theme.ts';
import { writeSvg } from './writeSvg.ts';

// A separator stays with the word before it, so order_ keeps its underscore. A single word wider
// than the room is cut, not broken. The last name needs more than three lines, so everything from
// the third on is joined and then cut, which leaves Product… of ProductDescriptionCultures.
test.each([
  ['ProductCategoryHistory', ['Product', 'Category', 'History']],
  ['order_lines', ['order_', 'lines']],
  ['vendor', ['vendor']],
  ['authorizations', ['authoriz…']],
  ['ProductModelProductDescriptionCultures', ['Product', 'Model', 'Product…']],
])('from afar, the name %s is broken between its words, and cut at its end', (title, lines) => {
  const shop = createShopSource();
  // At zoom 0.2 this is 48 by 35 pixels: 44 are left for the width of the text, and floor((35 - 3)
  // / 10.35) = 3 lines fit.
  const erd = [{ id: 'customers', x: 0, y: 0, width: 240, height: 175 }];
  const scene = createScene(getDiagramContent({ ...shop, layout: { ...shop.layout, erd } }, undefined));
  const box = { ...scene.boxes.find(({ id }) => id === 'customers')!, title };
  const look = { highlights: getHighlights(scene, noSelection), lineNames: undefined };
  const svg = writeSvg(
    {
      area: box,
      paint: (sheet) => paintItems({ ...sheet, ...look, view: { x: 0, y: 0, zoom: 0.2 } }, [box]),
    },
    { theme: themes.light },
  );
  expect([...svg.matchAll(/>([^<]+)<\/text>/g)].map(([, text]) => text)).toEqual(lines);
});

test('from afar, the selected box and the one with the most lines have their whole names, over those beside them', () => {
  const shop = createShopSource();
  // The hub is an end of both relationships, so it has two lines, while one and two have one each.
  // A box that isn't selected needs more than one line to get its whole name.
  const ids = ['hub', 'one', 'two', 'alone', 'chosen'];
  const collections = ids.map((id) => ({ id, type: 'object', collectionName: `${id}_of_all_warehouses` }));
  const relationships = ['one', 'two'].map((id) => ({
    id,
    name: '',
    parentCollection: 'hub',
    childCollection: id,
  }));
  // At zoom 0.2 the boxes start 60 pixels apart and a landmark is 14 high, so none is dropped for
  // overlapping another.
  const erd = ids.map((id, index) => ({ id, x: 0, y: 300 * index, width: 150, height: 60 }));
  const scene = createScene(
    getDiagramContent({
      ...shop,
      model: { ...shop.model, buckets: [], collections, relationships },
      layout: { ...shop.layout, erd, buckets: [], decorativeSymbols: [] },
    }),
  );
  const look = { highlights: getHighlights(scene, { ...noSelection, itemIds: ['chosen'] }), lineNames: undefined };
  const area = { x: 0, y: 0, width: 150, height: 1500 };
  const paint = (sheet: Sheet) =>
    paintItems({ ...sheet, ...look, view: { x: 0, y: 0, zoom: 0.2 } }, [...scene.lines, ...scene.boxes]);
  const svg = writeSvg({ area, paint }, { theme: themes.light });
  const names = [...svg.matchAll(/>([^<]+)<\/text>/g)].map(([, text]) => text);
  expect(names.filter((name) => name?.endsWith('warehouses'))).toEqual(
    expect.arrayContaining(['hub_of_all_warehouses', 'chosen_of_all_warehouses']),
  );
  // Its name may still be there in a cut form, only the whole one is ruled out.
  expect(names).not.toContain('alone_of_all_warehouses');
});

test('from afar, notes and the names of rectangles are as large as the names of containers', () => {
  const shop = createShopSource();
  const decorativeSymbols = [
    { id: 'note', type: 'annotation' as const, name: 'Ask' },
    { id: 'area', type: 'rectangle' as const, name: 'Core' },
  ];
  const places = decorativeSymbols.map(({ id }, index) => ({ id, x: 0, y: 300 * index, width: 240, height: 100 }));
  const scene = createScene(
    getDiagramContent({
      ...shop,
      model: { ...shop.model, decorativeSymbols },
      layout: { ...shop.layout, erd: [], decorativeSymbols: places },
    }),
  );
  const look = { highlights: getHighlights(scene, noSelection), lineNames: undefined };
  const svg = writeSvg(
    {
      area: { x: 0, y: 0, width: 100, height: 100 },
      paint: (sheet) =>
        paintItems({ ...sheet, ...look, view: { x: 0, y: 0, zoom: 0.25 } }, [
          ...scene.containers,
          ...scene.annotations,
        ]),
    },
    { theme: themes.light },
  );
  // The size on the screen is the font size times the first factor of the matrix: 36 under a
  // factor of 0.25 gives 9. Without a matrix the factor is 1, and without a font size 12 is taken.
  const sizes = [...svg.matchAll(/<text [^>]*>/g)].map(([text]) => {
    const scale = /matrix\(([\d.]+)/.exec(text)?.[1] ?? 1;
    return Math.round(Number(scale) * Number(/font-size="(\d+)"/.exec(text)?.[1] ?? 12));
  });
  expect(sizes).toEqual([9, 9, 9, 9]);
});

test('a long note that is seen at a third of its size has its whole text', () => {
  const shop = createShopSource();
  const text = 'Orders are kept for ten years after the last payment, since the law wants it. '.repeat(3).trim();
  const decorativeSymbols = [{ id: 'note', type: 'annotation' as const, name: text }];
  const place = { id: 'note', x: 0, y: 0, ...calculateAnnotationSize(text, fontRuler) };
  const content = getDiagramContent({
    ...shop,
    model: { ...shop.model, decorativeSymbols },
    layout: { ...shop.layout, erd: [], decorativeSymbols: [place] },
  });
  const scene = createScene(content);
  const look = { highlights: getHighlights(scene, noSelection), lineNames: undefined };
  const paint = (sheet: Sheet) =>
    paintItems({ ...sheet, ...look, view: { x: 0, y: 0, zoom: 0.33 } }, scene.annotations);
  const svg = writeSvg({ area: place, paint }, { theme: themes.light });
  // Where the lines break is left open: their words are joined by single spaces, as in the text
  // itself, so a missing or cut word fails the comparison.
  const words = [...svg.matchAll(/>([^<]+)<\/text>/g)].flatMap(([, line = '']) => line.trim().split(/\s+/));
  expect(words.join(' ')).toBe(text);
});
