import { constants, isUtf8 } from 'node:buffer';
import { getText } from '../../config/texts/getText.ts';
import { createDecoder } from '../../formats/importing/decodeText.ts';

/**
 * In one piece: asked for a text, Node.js makes many, which are copied again when they are first read. A file that another
 * program has saved in an encoding of its own would lose its letters when it is written back.
 */
export const decodeFile = (bytes: Buffer, longest = constants.MAX_STRING_LENGTH): string => {
  const readable = bytes.length > longest ? withoutIndentation(bytes) : bytes;
  if (readable.length > longest) {
    const message = getText('IMPORT___FILE_IS_TOO_LARGE');
    throw Object.assign(new Error(message), { code: 'ERR_STRING_TOO_LONG' });
  }
  return isUtf8(readable) ? readable.toString() : createDecoder()(readable, true);
};

const [lineEnd, blank, brace] = [...'\n {'].map((letter) => letter.charCodeAt(0));

/** Models have been saved that are longer than any text can be. More than half of each are the blanks before its lines. */
const withoutIndentation = (bytes: Buffer): Buffer => {
  // Only in JSON do they mean nothing.
  if (bytes[0] !== brace) return bytes;
  let length = 0;
  let isAtStart = false;
  for (const byte of bytes) {
    if (isAtStart && byte === blank) continue;
    isAtStart = byte === lineEnd;
    bytes[length++] = byte;
  }
  return bytes.subarray(0, length);
};
