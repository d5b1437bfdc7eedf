/*
 * Checks that the result bounds whole boxes around a well-connected one, and that an empty diagram
 * has none.
 */
import { expect, test } from 'vitest';
import { findCentre } from './findCentre.ts';
import type { Scene } from './scene.ts';

test('a large diagram opens at the tables with the most lines that a pane can show together', () => {
  const places = { lonely: 0, hub: 3000, near: 3300, next: 3600, far: 9000 };
  const boxes = Object.entries(places).map(([id, x]) => ({ id, x, y: 0, width: 200, height: 100 }));
  const lines = [
    ['hub', 'near'],
    ['hub', 'next'],
    ['hub', 'far'],
    ['near', 'next'],
  ].map(([start, end]) => ({
    start: { id: start },
    end: { id: end },
  }));
  const scene = { boxes, lines } as unknown as Scene;

  // Centred on near, the pane spans x from 2900 to 3900 and holds hub, near and next. Centred on
  // hub, it ends at 3600 and loses next.
  expect(findCentre(scene, { width: 1000, height: 800 })).toEqual({ x: 3000, y: 0, width: 800, height: 100 });
  expect(findCentre({ boxes: [], lines: [] }, { width: 1000, height: 800 })).toBeUndefined();
});
