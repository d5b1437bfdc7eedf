/*
 * Checks that values written to a data file come back unchanged, and only once.
 */
import { Decimal128, Long, ObjectId } from 'bson';
import { expect, test } from 'vitest';
import { takeDataFile, writeDataFile } from './dataFile.ts';

// The Long is 2^53 + 1, which a JavaScript number can't hold exactly.
test('documents arrive with their database values, once', async () => {
  const documents = [
    {
      _id: new ObjectId('507f1f77bcf86cd799439011'),
      createdAt: new Date('2016-04-08T15:06:21.595Z'),
      total: new Decimal128('24.455'),
      visits: Long.fromString('9007199254740993'),
      ratio: Number.NaN,
      tags: ['a', null],
    },
  ];
  const key = await writeDataFile(documents);
  expect(await takeDataFile(key)).toEqual(documents);
  await expect(takeDataFile(key)).rejects.toThrow('ENOENT');
});

test('functions and members without a value stay behind', async () => {
  const key = await writeDataFile({ name: 'orders', run: () => {}, note: undefined });
  // `toStrictEqual` would also notice a `note` that is there but undefined.
  expect(await takeDataFile(key)).toStrictEqual({ name: 'orders' });
});
