import { expect, test } from 'vitest';
import { resizeToContent } from '../../editing/diagramViews/fitBoxes.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { openTab } from '../../editing/tabs/tabActions.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { countOverlaps } from '../../../diagrams/geometry/rectangles.ts';
import { bringToFront } from './canvasInFront.ts';
import { diagramCommands } from './diagramCommands.ts';

test('an arrangement that is ready too late leaves the next model alone', async () => {
  const { dispatch, getState } = createShopStore();
  let isFitted = false;
  const putAway = bringToFront({
    getView: () => ({ x: 0, y: 0, zoom: 1 }),
    zoomTo: () => {},
    fit: () => (isFitted = true),
    editNameAt: () => false,
    whenShown: async () => {},
    arrangeInLayers: async (boxes) => boxes,
  });
  const { layout } = getState();
  const arranging = dispatch(diagramCommands.arrange!.run);
  dispatch(modelReplaced({ model: { ...getState().mainModel, id: 'next' } }));
  await arranging;
  expect([getState().layout === layout, isFitted]).toEqual([true, false]);

  await dispatch(diagramCommands.arrange!.run);
  expect([getState().layout === layout, isFitted]).toEqual([false, true]);
  putAway();
});

test('zooming and arranging need a diagram in front', () => {
  const { dispatch, getState } = createShopStore();
  const { zoomIn, fitToPane, arrange } = diagramCommands;
  const areEnabled = () => [zoomIn, fitToPane, arrange].map((command) => command?.isEnabled?.(getState()));
  expect(areEnabled()).toEqual([true, true, true]);

  dispatch(openTab({ id: 'orders' }));
  expect(areEnabled()).toEqual([false, false, false]);
});

test('boxes are arranged anew when their details make them cover others', async () => {
  const { dispatch, getState } = createShopStore();
  let height = 50;
  const putAway = bringToFront({
    getView: () => ({ x: 0, y: 0, zoom: 1 }),
    zoomTo: () => {},
    fit: () => {},
    editNameAt: () => false,
    whenShown: async () => dispatch(resizeToContent([{ id: 'orders', width: 240, height }])),
    arrangeInLayers: async (boxes) => boxes.map(({ id }, place) => ({ id, x: place * 300, y: 0 })),
  });
  const places = () => getState().layout.erd.map(({ x, y }) => ({ x, y }));
  const before = places();
  await dispatch(diagramCommands.toggleDetails!.run);
  expect(places()).toEqual(before);

  height = 400;
  await dispatch(diagramCommands.toggleDetails!.run);
  expect(countOverlaps(getState().layout.erd)).toBe(0);
  putAway();
});
