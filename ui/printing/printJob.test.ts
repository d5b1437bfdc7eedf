/*
 * Checks which pages planPrint chooses for a wide diagram with blank pages: the filled ones by
 * default, and the typed ones if there are ranges.
 */
import { expect, test } from 'vitest';
import { getDrawing } from '../../diagrams/drawing.ts';
import { createShopSource } from '../../testing/exampleShop.ts';
import { planPrint } from './printJob.ts';

const paper = { pageSize: 'A4', layout: 'landscape', outputFormat: 'pdf', header: '', footer: '' } as const;

test('pages that show nothing are only printed if the person asks for them', () => {
  const { model, layout, ...source } = createShopSource();
  const [first, second] = layout.erd;
  const drawing = getDrawing({
    ...source,
    model: { ...model, buckets: model.buckets!.slice(0, 1), views: [], relationships: [], decorativeSymbols: [] },
    layout: {
      ...layout,
      buckets: [{ id: 'sales', x: 60, y: 60, width: 2700, height: 960 }],
      decorativeSymbols: [],
      erd: [first!, { ...second!, x: 2500, y: 900 }],
    },
  });

  // The container reaches across the pages in between, yet these count as blank.
  expect(planPrint({ ...paper, drawing, zoom: 1 }).chosenPages).toEqual([1, 6]);
  // Typed ranges aren't filtered, so the blank pages 2 and 3 stay.
  expect(planPrint({ ...paper, drawing, zoom: 1, pageRanges: '1-3' }).chosenPages).toEqual([1, 2, 3]);
});
