/**
 * Turns the bytes of one file into text, piece by piece. Few files say how they are encoded. A byte-order mark decides
 * first, then the zero bytes of UTF-16, then an XML declaration. All others count as UTF-8, until their letters prove
 * to be those of ISO 8859-1 and its Windows form.
 */
export const createDecoder = (): ((bytes: Uint8Array, isLast: boolean) => string) => {
  let decoder: TextDecoder | undefined;
  let isCertain = false;

  return (bytes, isLast) => {
    if (!decoder) {
      const stated = findStatedEncoding(bytes);
      isCertain = stated !== undefined;
      decoder = new TextDecoder(stated ?? 'utf-8');
    }
    const text = decoder.decode(bytes, { stream: !isLast });
    if (isCertain || !text.includes(unreadable) || !isMostlyUnreadable(text)) return text;

    isCertain = true;
    decoder = new TextDecoder('windows-1252');
    return decoder.decode(bytes, { stream: !isLast });
  };
};

const findStatedEncoding = (bytes: Uint8Array): string | undefined => {
  const [first, second, third] = bytes;
  if (first === 0xef && second === 0xbb && third === 0xbf) return 'utf-8';
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  if (first === 0xfe && second === 0xff) return 'utf-16be';
  // All formats begin with an ASCII character.
  if (first && second === 0) return 'utf-16le';
  if (first === 0 && second) return 'utf-16be';

  const head = String.fromCharCode(...bytes.subarray(0, 200));
  const declared = /^\s*<\?xml[^>]*\sencoding\s*=\s*["']([\w.:-]+)/.exec(head)?.[1];
  // Editors save a file in another form of Unicode and leave its declaration as it was.
  return declared && !/^(utf|ucs|unicode)/i.test(declared) && isKnown(declared) ? declared : undefined;
};

const isKnown = (encoding: string): boolean => {
  try {
    return Boolean(new TextDecoder(encoding));
  } catch {
    return false;
  }
};

const unreadable = '\ufffd';

/** A dump in UTF-8 may contain a few raw bytes, which must not spoil all other letters. */
const isMostlyUnreadable = (text: string): boolean => {
  let balance = 0;
  for (let index = 0; index < text.length; index++) {
    if (text.charCodeAt(index) > 0x7f) balance += text[index] === unreadable ? 1 : -1;
  }
  return balance > 0;
};
