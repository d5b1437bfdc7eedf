/*
 * Checks that what a context menu adds stands at the clicked point, and that other commands pass
 * through untouched.
 */
import { expect, test } from 'vitest';
import { createShopStore } from '../../testing/exampleShop.ts';
import { selectionChanged } from '../store/selection.ts';
import type { OpenContextMenu } from '../frame/menus/contextMenu.ts';
import { runWhereOpened } from './runWhereOpened.ts';

/**
 * The two pairs of numbers differ on purpose: taking `x` and `y` instead of `point` would fail.
 */
const opened: OpenContextMenu = { x: 500, y: 400, category: 'model', point: { x: 1200, y: 640 } };
/**
 * Its `run` does nothing, so an added object can only come from the replaced one.
 */
const item = (id: string) => ({ id, text: '', isEnabled: true, run: () => undefined });

test.each([
  ['addEntity', 'erd'],
  ['addView', 'erd'],
  ['addContainer', 'buckets'],
  ['addAnnotation', 'decorativeSymbols'],
  ['addRectangle', 'decorativeSymbols'],
] as const)('what %s adds stands where the menu was opened', (id, list) => {
  const store = createShopStore();
  store.dispatch(selectionChanged({ selectedObject: { category: 'model', path: [] }, selectedObjects: [] }));
  store.dispatch(runWhereOpened(item(id), opened).run!);

  expect(store.getState().layout[list].at(-1)).toMatchObject({ x: 1200, y: 640 });
});

// `toBe` asks for the same object, not an equal copy.
test('commands that mean no place stay as they are', () => {
  const copy = item('copy');
  expect(runWhereOpened(copy, opened)).toBe(copy);
});
