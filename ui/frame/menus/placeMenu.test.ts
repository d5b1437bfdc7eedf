/*
 * Places one menu of a fixed size in one window, with anchors that leave too little room on
 * different sides.
 */
import { expect, test } from 'vitest';
import { placeMenu } from './placeMenu.ts';

const window = { width: 1000, height: 600 };
const size = { width: 200, height: 240 };

// In the third case the menu would end at 400 + 240 = 640, below the window, and 200 above is too
// little as well, so y is pushed back to 600 - 240 = 360.
test.each([
  ['below a title', 'below', { x: 40, y: 0, width: 50, height: 30 }, { x: 40, y: 30 }],
  ['above the pointer when there is no room below', 'below', { x: 40, y: 500, width: 0, height: 0 }, { x: 40, y: 260 }],
  [
    'where it fits when there is none above either',
    'below',
    { x: 900, y: 200, width: 0, height: 200 },
    { x: 700, y: 360 },
  ],
  [
    'ending where its anchor does at the end of the window',
    'below',
    { x: 880, y: 40, width: 100, height: 30 },
    { x: 780, y: 70 },
  ],
  ['to the right of its entry', 'beside', { x: 40, y: 100, width: 200, height: 24 }, { x: 240, y: 100 }],
  ['to the left where the window ends', 'beside', { x: 700, y: 500, width: 200, height: 24 }, { x: 500, y: 360 }],
] as const)('%s', (_, side, anchor, place) => expect(placeMenu({ anchor, size, window, side })).toEqual(place));
