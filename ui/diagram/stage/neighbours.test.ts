/*
 * Checks which box an arrow leads to among three boxes in a fixed layout.
 */
import { expect, test } from 'vitest';
import { findNeighbour } from './neighbours.ts';

test('an arrow leads to what stands there, not to a wider box right above or below', () => {
  const products = { id: 'products', x: 0, y: 300, width: 150, height: 80 };
  // Its centre lies 10 to the right and 140 below: 4 * 10 isn't more than 140, so it doesn't count
  // as right.
  const shipments = { id: 'shipments', x: 0, y: 440, width: 170, height: 80 };
  const orders = { id: 'orders', x: 230, y: 0, width: 160, height: 400 };
  const find = (direction: 'left' | 'right' | 'down') =>
    findNeighbour([products, shipments, orders], products, direction)?.id;

  expect([find('right'), find('down'), find('left')]).toEqual(['orders', 'shipments', undefined]);
});
