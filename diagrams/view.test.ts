/*
 * Checks the arithmetic of views with numbers that can be followed by hand: zooming at a point,
 * fitting an area and revealing a box. A view's position counts in zoomed pixels, so a point's
 * place on screen is its canvas place times the zoom, less that position.
 */
import { expect, test } from 'vitest';
import {
  fitBesidePanel,
  fitView,
  getNextZoom,
  reveal,
  revealBetweenBars,
  toCanvas,
  toScreen,
  zoomAt,
  type View,
} from './view.ts';

const pane = { width: 800, height: 600 };
const panel = { width: 250, height: 200 };
const origin = { x: 0, y: 0 };

test('what is under the pointer stays there when the zoom changes', () => {
  const view = { x: 300, y: 0, zoom: 1 };
  const zoomed = zoomAt(view, { x: 100, y: 50 }, 2);

  // The ratio is 2, so x becomes (300 + 100) × 2 − 100 = 700. Both views then map the pointer to
  // the canvas point 400, 50.
  expect(zoomed).toEqual({ x: 700, y: 50, zoom: 2 });
  expect(toCanvas(zoomed, { x: 100, y: 50 })).toEqual(toCanvas(view, { x: 100, y: 50 }));
  expect(zoomAt(view, { x: 0, y: 0 }, 1000).zoom).toBe(4);
});

test('steps of zooming lead through 100 %, and end', () => {
  const out = [1.1, 1, 0.8].map((zoom) => getNextZoom(zoom, 'out'));
  expect(out).toEqual([1, 0.8, 0.67]);
  // From 0.998, level 1 is skipped because it is within 0.005. At 4 no higher level is left, so
  // the zoom stays.
  expect([0.52, 0.998, 4].map((zoom) => getNextZoom(zoom, 'in'))).toEqual([0.67, 1.25, 4]);
});

test('fits an area into the pane, small ones at their size', () => {
  expect(fitView({ x: 0, y: 0, width: 7520, height: 100 }, pane).zoom).toBe(0.1);
  expect(fitView({ x: 100, y: 100, width: 200, height: 100 }, pane)).toEqual({ x: -200, y: -150, zoom: 1 });
});

test.each([
  ['a wide one below it', 3000, 300, (view) => toScreen(view, origin).y >= panel.height],
  ['a high one beside it', 300, 3000, (view) => toScreen(view, origin).x >= panel.width],
  ['one in the middle where it is', 100, 100, (view) => view.zoom === 1 && view.x === -350],
] as readonly [string, number, number, (view: View) => boolean][])(
  'fits an area into what a panel leaves free: %s',
  (_, width, height, isRight) => {
    expect(fitBesidePanel({ ...origin, width, height }, pane, panel)).toSatisfy(isRight);
  },
);

/**
 * The last number is the expected shift with a margin of 24. For the box on the right it is 700 +
 * 200 + 24 − 800 = 124.
 */
const areas: readonly [string, number, number, number][] = [
  ['in sight', 100, 200, 0],
  ['left of it', -100, 200, -124],
  ['right of it', 700, 200, 124],
  ['too wide, from its beginning', 100, 2000, 76],
];
test.each(areas)('moves as little as needed to show a box: %s', (_, x, width, shift) => {
  expect(reveal({ x: 0, y: 0, zoom: 1 }, { x, y: 100, width, height: 10 }, pane).x).toBe(shift);
});

test('nothing that shall be seen stays behind the bars over the pane', () => {
  const view = { x: 0, y: 0, zoom: 1 };
  const show = (y: number) => revealBetweenBars(view, { x: 100, y, width: 100, height: 100 }, pane);
  // Each bar takes 32 pixels beyond the margin. A box at 30 is thus at −2 between the bars and
  // needs −26 to reach 24.
  expect([show(30).y, show(470).y]).toEqual([-26, 26]);
  expect(show(200)).toBe(view);
});
