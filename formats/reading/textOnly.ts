import { getText, type TextKey } from '../../config/texts/getText.ts';
import { createReadFailure } from './readFailure.ts';
import type { SourceFile } from './sourceFile.ts';

/** The file for readers of texts: if it is compressed or binary, reading it says what it is, and what to do. */
export const asTextFile = (file: SourceFile): SourceFile => ({
  ...file,
  readText: async () => {
    const text = await file.readText();
    refuseBinary(file.name, text);
    return text;
  },
  readPieces: async function* () {
    let isFirst = true;
    for await (const piece of file.readPieces()) {
      if (isFirst) refuseBinary(file.name, piece);
      isFirst = false;
      yield piece;
    }
  },
});

const refuseBinary = (name: string, text: string): void => {
  const [, key] =
    kinds.find(([beginning, , ending]) => text.startsWith(beginning) && (!ending || ending.test(name))) ?? [];
  // The reader of scripts knows what to do with a binary dump.
  const isBinary = text.slice(0, 1000).includes('\0') && !text.startsWith('PGDMP');
  if (key || isBinary) throw createReadFailure(getText(key ?? 'READING___BINARY_FILE'));
};

/** The beginnings of files, as they are decoded. */
const kinds: readonly (readonly [string, TextKey, RegExp?])[] = [
  ['\u001F', 'READING___COMPRESSED_FILE'],
  ['PK\u0003\u0004', 'READING___WORKBOOK', /\.xls[xm]$/i],
  ['PK\u0003\u0004', 'READING___COMPRESSED_FILE'],
  ['PAR1', 'READING___PARQUET_FILE'],
  ['Obj\u0001', 'READING___AVRO_FILE'],
];
