import { constants, isUtf8 } from 'node:buffer';
import { getText } from '../../config/texts/getText.ts';
import { createDecoder } from '../../formats/importing/decodeText.ts';

/**
 * Decodes the whole file in one piece. Node.js would create a text of many pieces, which are copied again when it is
 * first read. Other encodings than UTF-8 are recognised, since the file would otherwise lose letters when it is saved.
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

/**
 * Some saved models are longer than the longest possible text. More than half of such a file is indentation, which is
 * removed here.
 */
const withoutIndentation = (bytes: Buffer): Buffer => {
  // Indentation may only be removed in JSON.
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
