import { joinBytes } from '../../common/joinBytes.ts';
import { createReadFailure } from '../reading/readFailure.ts';

/** Both ends are included. */
export interface ByteRange {
  readonly fromByte: number;
  readonly toByte: number;
}

export interface RemoteFile {
  readonly size: number;
  readonly readRange: (range: ByteRange) => Promise<Uint8Array>;
}

const portionByteLength = 524_288;

/** No schema is this long. A file that claims so is damaged, and would be loaded as a whole. */
const longestMetadata = 256 * portionByteLength;

export interface AvroHeader {
  /** A complete Avro file without records. */
  readonly bytes: Uint8Array;
  readonly schema: string;
}

/** Reads portions from the start until the header is complete. */
export const loadAvroHeader = async ({ size, readRange }: RemoteFile): Promise<AvroHeader> => {
  let bytes: Uint8Array = new Uint8Array();
  for (let fromByte = 0; fromByte < Math.min(size, longestMetadata); fromByte += portionByteLength) {
    bytes = joinBytes(bytes, await readRange({ fromByte, toByte: Math.min(fromByte + portionByteLength, size) - 1 }));
    if (decode(bytes.subarray(0, 4)) !== 'Obj\u0001') break;
    const header = readAvroHeader(bytes);
    if (header) return header;
  }
  throw createReadFailure('This is no Avro file, or its header is damaged.');
};

/** The header after the magic bytes: a map in blocks, and a marker of 16 bytes. Nothing if the bytes end too early. */
const readAvroHeader = (bytes: Uint8Array): AvroHeader | undefined => {
  let place = 4;
  const readNumber = (): number => {
    let zigzag = 0;
    for (let weight = 1, byte = 0x80; byte >= 0x80; weight *= 0x80) {
      byte = bytes[place++] ?? 0;
      zigzag += (byte & 0x7f) * weight;
    }
    return zigzag % 2 === 0 ? zigzag / 2 : -(zigzag + 1) / 2;
  };
  const readBytes = (): Uint8Array => {
    const length = Math.abs(readNumber());
    return bytes.subarray(place, (place += length));
  };

  let schema = '';
  for (let count = readNumber(); count !== 0 && place < bytes.length; count = readNumber()) {
    // Such a block also has its length.
    if (count < 0) readNumber();
    for (let left = Math.abs(count); left > 0 && place < bytes.length; left--) {
      const key = readBytes();
      const value = readBytes();
      if (decode(key) === 'avro.schema') schema = decode(value);
    }
  }
  return place + 16 <= bytes.length ? { bytes: bytes.subarray(0, place + 16), schema } : undefined;
};

/** A complete Parquet file without data pages, made of one or two ranges at its end. */
export const loadParquetFooter = async ({ size, readRange }: RemoteFile): Promise<Uint8Array> => {
  const failure = createReadFailure('This is no Parquet file, or its footer is damaged.');
  if (size < 12) throw failure;
  const start = Math.max(0, size - 1 - portionByteLength);
  const end = await readRange({ fromByte: start, toByte: size - 1 });

  const magic = end.subarray(-4);
  if (decode(magic) !== 'PAR1') throw failure;
  const length = new DataView(end.buffer, end.byteOffset).getUint32(end.length - 8, true) + 8;
  if (length > Math.min(size - magic.length, longestMetadata)) throw failure;

  return length <= end.length
    ? joinBytes(magic, end.subarray(-length))
    : joinBytes(magic, await readRange({ fromByte: size - length, toByte: start - 1 }), end);
};

const decode = (bytes: Uint8Array): string => new TextDecoder().decode(bytes);
