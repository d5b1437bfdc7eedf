/*
 * Checks which status, footer and groups `getLocalStorageStatus` derives from the disk and the
 * folders.
 */
import { expect, test } from 'vitest';
import { getLocalStorageStatus } from './statusBlocks.ts';

const folder = { path: '/data', isWritable: true };

// 89 and 90 lie on either side of the limit for a full disk, and -1 stands for a usage that isn't
// known.
test.each([
  [89, true, 'ok', true, 'Settings can be saved'],
  [90, true, 'warning', true, 'repeatedly full'],
  [95, false, 'warning', true, 'write into these folders'],
  [-1, true, 'ok', false, 'Settings can be saved'],
])(
  'a disk at %d percent, custom properties writable: %s',
  (usedPercentage, isWritable, status, canBeCleared, footer) => {
    const customProperties = { ...folder, isWritable };
    const block = getLocalStorageStatus({ models: folder, settings: folder, customProperties, usedPercentage });
    expect(block).toMatchObject({ status, canBeCleared, footer: expect.stringContaining(footer) });
    // Of the four features, three depend on the custom properties: when that folder can't be
    // written to, one line stays in the first group and three move to the second.
    expect(block.groups.map(({ lines }) => lines.length)).toEqual(isWritable ? [4] : [1, 3]);
  },
);
