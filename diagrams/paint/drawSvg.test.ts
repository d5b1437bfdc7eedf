/*
 * Draws variants of the example shop as SVG and checks the resulting text: sizes, visible names,
 * positions and escaping. Most tests replace parts of the shop's model or layout and keep the
 * rest, so they depend on its ids, such as `customers`, `sales` and `note`. `getTexts` lists the
 * texts in the order in which they were painted.
 */
import { XMLValidator } from 'fast-xml-parser';
import { expect, test } from 'vitest';
import { createShopSource } from '../../testing/exampleShop.ts';
import { drawSvg } from './drawSvg.ts';

const shop = createShopSource();
const getTexts = (svg: string) => [...svg.matchAll(/>([^<]+)<\/text>/g)].map(([, text]) => text);

test('a diagram is drawn with all its details, whatever the scale, and types end in one line', () => {
  const svg = drawSvg({ ...shop, scale: 0.1 });

  expect(XMLValidator.validate(svg)).toBe(true);
  // The scale changes the outer size alone: 1244 × 0.1 = 124.4 and 708 × 0.1 = 70.8. The `viewBox`
  // stays in the units of the diagram.
  expect(svg).toContain('width="124.4" height="70.8" viewBox="-4 -4 1244 708"');
  expect(getTexts(svg)).toEqual(expect.arrayContaining(['sales', 'customers', 'street', 'PK', 'FK', 'note']));
  // The set removes repeated values, so however many types there are, they must end at one of
  // these two positions.
  expect(new Set(svg.match(/x="\d+"(?=.*text-anchor="end")/g))).toEqual(new Set(['x="331"', 'x="731"']));
});

test('a picture with fewer details has the same size, and the names of its boxes', () => {
  // The size is that of the full picture, but names of fields such as `street` are gone.
  const svg = drawSvg({ ...shop, detailZoom: 0.2 });
  expect(svg).toContain('width="1244" height="708"');
  expect(getTexts(svg)).toEqual(expect.arrayContaining(['sales', 'orders']));
  expect(getTexts(svg)).not.toContain('street');
});

test('a picture shows every row of a box that is too low for them, and what they would cover makes room', () => {
  const properties = Array.from({ length: 90 }, (_, index) => ({
    id: `f${index}`,
    name: `column${index}`,
    type: 'string',
  }));
  const entities = ['customers', 'openOrders'].map((id) => ({ id, type: 'object', collectionName: id, properties }));
  // The boxes are 300 high and start at 100 and 500, which leaves a gap of 100 between them. With
  // 90 rows, the first one grows far beyond it.
  const erd = entities.map(({ id }, index) => ({ id, x: 100, y: 100 + 400 * index, width: 240, height: 300 }));
  const picture = { model: { ...shop.model, buckets: [], collections: entities }, layout: { ...shop.layout, erd } };
  const svg = drawSvg({ ...shop, ...picture });

  // The last row must appear once in each of the two boxes.
  expect(getTexts(svg).filter((text) => text === 'column89')).toHaveLength(2);
  // The matches are `column0` and `column89` of the first box, then the same of the second.
  // Without the first match, `one` is the last row of the upper box and `other` the first row of
  // the lower one.
  const [one = 0, other = 0] = [...svg.matchAll(/y="([\d.]+)"[^>]*>column(?:89|0)</g)]
    .map(([, y]) => Number(y))
    .slice(1);
  expect(other).toBeGreaterThan(one);
});

test('a picture shows every line of notes and descriptions, in the style of the note', () => {
  const text = (name: string) => Array.from({ length: 70 }, (_, line) => `${name} ${line + 1}.`).join('\n');
  // The collection has no properties, so its box shows the description in place of rows.
  const collections = [{ id: 'customers', type: 'object', collectionName: 'customers', description: text('told') }];
  const decorativeSymbols = [{ id: 'note', type: 'annotation', name: '', value: text('noted') } as const];
  const options = [{ id: 'note', fontStyle: ['bold', 'italic', 'underline'] }];
  const svg = drawSvg({
    ...shop,
    model: { ...shop.model, buckets: [], collections, decorativeSymbols },
    layout: { ...shop.layout, options },
  });

  expect(getTexts(svg)).toEqual(expect.arrayContaining(['told 70.', 'noted 70.']));
  // The lookahead finds the weight anywhere in the tag, so the order of the two attributes doesn't
  // matter.
  expect(svg.match(/<text[^>]*>noted 70\./)?.[0]).toMatch(/(?=.*font-weight="600").*italic/);
});

test('a diagram view, or the diagram without a container, shows only its part', () => {
  expect(getTexts(drawSvg({ ...shop, hiddenContainers: ['sales'] }))).toEqual(['archive']);
  const ofView = getTexts(drawSvg({ ...shop, diagramId: 'overview' }));
  expect([ofView.includes('customers'), ofView.includes('orders')]).toEqual([true, false]);
});

test("a stranger's names and colours stay what they are, and the name above a rectangle isn't cut off", () => {
  const name = '</text><script>&\u0001';
  const color = { hex: 'url(http://example.com/a)" onload="alert(1)' };
  const svg = drawSvg({
    ...shop,
    model: { ...shop.model, buckets: [], decorativeSymbols: [{ id: 'area', type: 'rectangle', name }] },
    layout: {
      erd: [],
      buckets: [],
      decorativeSymbols: [{ id: 'area', x: 0, y: 0, width: 900, height: 90, color, fontSize: 60 }],
    },
  });

  expect(XMLValidator.validate(svg)).toBe(true);
  expect(svg).not.toMatch(/<script|example\.com|onload/);
  expect(svg).not.toContain('\u0001');
  // The rectangle starts at 0, so the negative start at the top shows that the name above it
  // counts towards the area.
  expect(svg).toContain('viewBox="-40 -124 ');
});

test.each([
  ['the space after a bold word', 'a **bold** word', 'xml:space="preserve"> word<'],
  ['the direction of a sentence', 'شارع 5.', '>\u2067شارع 5.\u2069<'],
])('a note keeps %s', (_what, value, shown) => {
  const decorativeSymbols = [{ id: 'note', type: 'annotation', name: '', value }] as const;
  expect(drawSvg({ ...shop, model: { ...shop.model, decorativeSymbols } })).toContain(shown);
});

test('a reference to a rectangle of a polyglot model is drawn as that one, and says so', () => {
  const properties = [{ id: 'area', type: 'rectangle', name: 'Billing' }];
  // The name of the reference is empty, so `Billing` can only come from the definition that `ref`
  // points to.
  const decorativeSymbols = [{ id: 'note', type: 'reference', name: '', refType: 'vodaravo', ref: 'area' }] as const;
  const vodaravoDefinitions = { id: 'polyglot', type: 'definitions', properties } as const;
  const svg = drawSvg({ ...shop, model: { ...shop.model, decorativeSymbols, vodaravoDefinitions } });
  expect(svg).toMatch(/<rect x="100" y="500" width="240" height="100"[^]*>Billing \(polyglot\)</);
});
