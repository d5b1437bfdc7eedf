/*
 * Paints boxes of the example shop through `paintItems` and reads the SVG text to see what the
 * header and the colours became. The tests set the zoom or the active box themselves, because
 * these decide which details are painted.
 */
import { expect, test } from 'vitest';
import { createShopSource } from '../../testing/exampleShop.ts';
import { getDiagramContent } from '../scene/diagramContent.ts';
import { getHighlights, noSelection } from '../scene/highlights.ts';
import { createScene } from '../scene/scene.ts';
import { paintItems } from './paintScene.ts';
import { themes } from './theme.ts';
import { writeSvg } from './writeSvg.ts';

// `getHeader` returns the first two texts in the order of painting. The note is painted before the
// name, so it comes first if there is room for it. Otherwise the name is followed by the first
// row.
test('a box that is too low says how many rows it hides, but its name goes first when buttons take the room', () => {
  const shop = createShopSource();
  const getHeader = (width: number, activeBoxId?: string): string => {
    const erd = [{ id: 'customers', x: 0, y: 0, width, height: 60 }];
    const scene = createScene(getDiagramContent({ ...shop, layout: { ...shop.layout, erd } }, undefined));
    const box = scene.boxes.find(({ id }) => id === 'customers')!;
    const settings = { describeHiddenRows: (count: number) => `${count} hidden`, ...(activeBoxId && { activeBoxId }) };
    const look = { highlights: getHighlights(scene, noSelection), lineNames: undefined };
    const svg = writeSvg(
      { area: box, paint: (sheet) => paintItems({ ...sheet, ...look }, [box], settings) },
      { theme: themes.light },
    );
    return [...svg.matchAll(/>([^<]+)<\/text>/g)]
      .map(([, text]) => text)
      .slice(0, 2)
      .join();
  };

  expect(getHeader(160)).toBe('3 hidden,customers');
  // The active box shows buttons, and at a width of 160 the note gives way to them. At 300 there
  // is room for both.
  expect(getHeader(160, 'customers')).toBe('customers,customerId');
  expect(getHeader(300, 'customers')).toBe('3 hidden,customers');
});

// The name has 13 units. At a zoom of 0.69 that is about 9 pixels without any help, but at 0.42 it
// would be 5.5, so it must be enlarged to stay at 9.
test.each([
  [1, 13],
  [0.69, 9],
  [0.42, 9],
  [0.39, 9],
])('at a zoom of %d, the name of a box is %d pixels high', (zoom, size) => {
  const scene = createScene(getDiagramContent(createShopSource(), undefined));
  const look = { highlights: getHighlights(scene, noSelection), lineNames: undefined };
  const svg = writeSvg(
    {
      area: { x: 0, y: 0, width: 800, height: 800 },
      // `view` comes after the sheet's own properties and replaces the view there, so the tested
      // zoom applies.
      paint: (sheet) => paintItems({ ...sheet, ...look, view: { x: 0, y: 0, zoom } }, scene.boxes),
    },
    { theme: themes.light },
  );
  const [, text = ''] = /(<text [^>]*)>customers</.exec(svg) ?? [];
  // The first number of the matrix is the horizontal scale. A text without a matrix counts as
  // unscaled.
  const scale = Number(/matrix\(([\d.]+)/.exec(text)?.[1] ?? 1);
  expect(Math.round(scale * Number(/font-size="(\d+)"/.exec(text)?.[1] ?? 0))).toBe(size);
});

test.each([1, 0.3])(
  'at a zoom of %d, an object that is switched off is grey as a whole, whatever its colour is',
  (zoom) => {
    const shop = createShopSource();
    // The box fills the painted area exactly, and its colour and activation are all that differs
    // between the pictures.
    const draw = (isActivated: boolean, hex = '#ff0000'): string => {
      const collections = shop.model.collections?.map((each) =>
        each.id === 'customers' ? { ...each, isActivated } : each,
      );
      const erd = [{ id: 'customers', x: 0, y: 0, width: 200, height: 90, color: { hex } }];
      const source = { ...shop, model: { ...shop.model, collections }, layout: { ...shop.layout, erd } };
      const scene = createScene(getDiagramContent(source, undefined));
      const look = { highlights: getHighlights(scene, noSelection), lineNames: undefined };
      return writeSvg(
        {
          area: { x: 0, y: 0, width: 200, height: 90 },
          paint: (sheet) => paintItems({ ...sheet, ...look, view: { x: 0, y: 0, zoom } }, scene.boxes),
        },
        { theme: themes.light },
      );
    };
    const [on, off] = [draw(true), draw(false)];
    expect(on).toContain(themes.light.text);
    // The normal text colour must not be left anywhere, neither in the header nor in the rows.
    expect(off).not.toContain(themes.light.text);
    // Comparing whole pictures proves that the box's own colour has no influence once the object
    // is switched off.
    expect(draw(false, '#00ff00')).toBe(off);
  },
);
