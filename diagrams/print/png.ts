import { joinBytes } from '../../common/joinBytes.ts';
import type { Size } from '../../model/layout.ts';

interface PngRequest extends Size {
  /** All rows of `toPngRows`, compressed as one stream. */
  readonly compressedRows: Uint8Array;
}

/** Returns a PNG file without transparency. */
export const writePng = ({ width, height, compressedRows }: PngRequest): Uint8Array => {
  const eightBitsInColor = [8, 2, 0, 0, 0];
  return joinBytes(
    Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10),
    ...toChunk('IHDR', Uint8Array.of(...toBytes(width), ...toBytes(height), ...eightBitsInColor)),
    ...toChunk('IDAT', compressedRows),
    ...toChunk('IEND', new Uint8Array()),
  );
};

/** Converts the pixels of a canvas to the rows of a PNG, before they are compressed. */
export const toPngRows = (tiles: readonly (Size & { readonly data: Uint8ClampedArray })[]): Uint8Array<ArrayBuffer> => {
  const height = tiles[0]?.height ?? 0;
  const rows = new Uint8Array(height * tiles.reduce((length, { width }) => length + 3 * width, 1));
  let place = 0;
  for (let row = 0; row < height; row += 1) {
    // The first byte of a row contains its filter. 0 means none.
    place += 1;
    for (const { width, data } of tiles) {
      for (let from = 4 * row * width, end = from + 4 * width; from < end; from += 4, place += 3) {
        rows[place] = data[from] ?? 0;
        rows[place + 1] = data[from + 1] ?? 0;
        rows[place + 2] = data[from + 2] ?? 0;
      }
    }
  }
  return rows;
};

const toChunk = (type: string, data: Uint8Array): readonly Uint8Array[] => {
  const name = Uint8Array.from(type, (letter) => letter.charCodeAt(0));
  return [toBytes(data.length), name, data, toBytes(~addToChecksum(addToChecksum(-1, name), data))];
};

const toBytes = (number: number): Uint8Array => Uint8Array.of(number >>> 24, number >>> 16, number >>> 8, number);

const checksums = Int32Array.from({ length: 256 }, (_, byte) => {
  let sum = byte;
  for (let bit = 0; bit < 8; bit += 1) sum = sum & 1 ? 0xedb88320 ^ (sum >>> 1) : sum >>> 1;
  return sum;
});

const addToChecksum = (before: number, bytes: Uint8Array): number =>
  bytes.reduce((sum, byte) => (checksums[(sum ^ byte) & 255] ?? 0) ^ (sum >>> 8), before);
