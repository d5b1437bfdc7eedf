/*
 * Checks how a target's own cells are merged with the standard ones: by shared order, by override
 * and by fixed place.
 */
import { expect, test } from 'vitest';
import { addDefaultErdStyles, type RowStyle } from './fieldRowStyles.ts';

const length = { value: { key: 'length' }, override: { value: 'indexes' } };
const first = { value: '!', position: { index: 0 } };
/**
 * The index lies beyond the end of the row, so this cell becomes the last one.
 */
const last = { value: '?', position: { index: 99 } };

/**
 * Each case has a title, the standard cells, the target's cells and the expected row.
 */
const merges: readonly [string, readonly RowStyle[], readonly RowStyle[], readonly RowStyle[]][] = [
  ['keeps the order of both', ['keys', 'indexes', 'type'], ['keys', 'type'], ['keys', 'type', 'indexes']],
  ['an override takes the place of a standard cell', ['keys', 'indexes'], ['keys', length], ['keys', length]],
  ['cells with a place go there', ['keys', 'type'], ['keys', last, first], [first, 'keys', 'type', last]],
];
test.each(merges)('%s', (_, standard, own, expected) => {
  expect(addDefaultErdStyles(standard, own)).toEqual(expected);
});
