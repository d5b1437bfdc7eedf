/*
 * Checks which byte ranges are requested from a remote file, and that the bytes put together from
 * them suffice to read its schema. A file in memory takes the place of the remote one and records
 * each request.
 */
import { expect, test } from 'vitest';
import { createAvroFile, createParquetFile } from '../../testing/dataFiles.ts';
import { convertParquetSchema } from './parquetSchema.ts';
import { type ByteRange, loadAvroHeader, loadParquetFooter } from './portions.ts';

const serve = (bytes: Uint8Array) => {
  const ranges: string[] = [];
  const readRange = async ({ fromByte, toByte }: ByteRange) => {
    ranges.push(`${fromByte}-${toByte}`);
    // The end of a range is included, but subarray excludes its own.
    return bytes.subarray(fromByte, toByte + 1);
  };
  return { size: bytes.length, readRange, ranges };
};

// A header of 600,000 characters doesn't fit the first 524,288 bytes, so a second portion follows.
test.each([
  [10, ['0-524287']],
  [600_000, ['0-524287', '524288-1048575']],
])('of an Avro file, only the portions with its header are read', async (length, ranges) => {
  const schema = { type: 'string', doc: 'x'.repeat(length) };
  const file = serve(createAvroFile(schema, 3_000_000));

  expect(JSON.parse((await loadAvroHeader(file)).schema)).toEqual(schema);
  expect(file.ranges).toEqual(ranges);
});

// The first range starts at 1,000,000 - 1 - 524,288 = 475,711. A footer of 600,000 bytes, with 8
// for its length and magic, starts at 399,992, so the gap before 475,711 is fetched too.
test.each([
  [1_000_000, 300, ['475711-999999']],
  [1000, 300, ['0-999']],
  [1_000_000, 600_000, ['475711-999999', '399992-475710']],
])('a Parquet file of %i bytes with a footer of %i loses its pages', async (size, length, ranges) => {
  const footer = Uint8Array.from({ length }, (_, place) => place % 251);
  const file = serve(createParquetFile(size - length - 12, footer));

  expect(createParquetFile(0, footer).join() === (await loadParquetFooter(file)).join()).toBe(true);
  expect(file.ranges).toEqual(ranges);
});

test('what is left of a Parquet file tells its columns', async () => {
  expect(convertParquetSchema(await loadParquetFooter(serve(createParquetFile(100))))).toMatchObject({
    properties: { id: { type: 'integer' }, name: { type: 'string' } },
    required: ['id'],
  });
});

test.each([loadAvroHeader, loadParquetFooter])(
  'a large file of another kind is refused after one range',
  async (load) => {
    const file = serve(new Uint8Array(3_000_000));

    await expect(load(file)).rejects.toThrow(/^This is no/);
    expect(file.ranges).toHaveLength(1);
  },
);
