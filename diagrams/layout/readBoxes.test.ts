/*
 * Checks how boxes of unknown content are repaired, and which are dropped.
 */
import { expect, test } from 'vitest';
import { readBoxes } from './readBoxes.ts';

// The text '12' becomes the default 10, not 12. Only text with too many digits for a number is
// converted.
test('members of the wrong kind get a default, missing ones stay missing, unknown ones are kept', () => {
  expect(readBoxes([{ id: 'a', x: '12', y: 5, color: null, isPined: true }, 'no box'])).toEqual([
    { id: 'a', x: 10, y: 5, color: {}, isPined: true },
  ]);
  expect(readBoxes(undefined)).toEqual([]);
  expect(readBoxes([{ x: '12.3456789012345678901' }])).toEqual([{ x: 12.345678901234567 }]);
});

test('of two boxes for one object, the first counts', () => {
  expect(readBoxes([{ id: 'a', x: 1 }, { id: 'b' }, { id: 'a', x: 2 }])).toEqual([{ id: 'a', x: 1 }, { id: 'b' }]);
});
