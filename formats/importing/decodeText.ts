/**
 * Turns the bytes of one file into text, piece by piece. Few files say how they are encoded. A byte-order mark decides
 * first, then the zero bytes of UTF-16, then an XML declaration. All others count as UTF-8, until their letters prove
 * to be others: those that a script of a database names, or else those of ISO 8859-1 and its Windows form.
 * @param onGuess called with the encoding if the file says none, and it isn't UTF-8
 */
export const createDecoder = (
  onGuess?: (encoding: string) => void,
): ((bytes: Uint8Array, isLast: boolean) => string) => {
  let decoder: TextDecoder | undefined;
  let isCertain = false;
  let ofScript: string | undefined;

  return (bytes, isLast) => {
    if (!decoder) {
      const stated = findStatedEncoding(bytes);
      isCertain = stated !== undefined;
      ofScript = isCertain ? undefined : findEncodingOfScript(bytes);
      decoder = new TextDecoder(stated ?? 'utf-8');
    }
    const text = decoder.decode(bytes, { stream: !isLast });
    // What a script names is likelier than a guess, but the rows of old databases may be UTF-8 all the same.
    const mostUnreadable = ofScript ? 0.2 : 0.5;
    if (isCertain || !text.includes(unreadable) || getUnreadableShare(text) <= mostUnreadable) return text;

    isCertain = true;
    if (!ofScript) onGuess?.(usual);
    decoder = new TextDecoder(ofScript ?? usual);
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

const usual = 'windows-1252';

/**
 * The encoding that a dump sets for its own rows: `SET client_encoding = 'WIN1251';` or `SET NAMES gbk`. An editor may
 * have saved it as UTF-8 since.
 */
const findEncodingOfScript = (bytes: Uint8Array): string | undefined => {
  const head = String.fromCharCode(...bytes.subarray(0, 10_000));
  const [, name = ''] = /^[^'\n]*\bset\s+(?:client_encoding\s*(?:=|to)|names)\s*'?([\w-]+)/im.exec(head) ?? [];
  const plain = name.toLowerCase().replaceAll(/[-_]/g, '');
  const encoding = encodings[plain] ?? plain.replace(/^(?:win|cp)(?=12\d\d$)/, 'windows-');
  return encoding !== 'utf8' && isKnown(encoding) ? encoding : undefined;
};

/** The databases' names for encodings that have others elsewhere. */
const encodings: Readonly<Record<string, string>> = {
  utf8mb3: 'utf8',
  utf8mb4: 'utf8',
  unicode: 'utf8',
  sqlascii: '',
  // Both databases mean the letters of Western Europe.
  latin1: usual,
  latin9: 'iso-8859-15',
  koi8: 'koi8-r',
  koi8r: 'koi8-r',
  koi8u: 'koi8-u',
  win866: 'ibm866',
  cp866: 'ibm866',
  win874: 'windows-874',
  tis620: 'windows-874',
  sjis: 'shift_jis',
  cp932: 'shift_jis',
  ujis: 'euc-jp',
  eucjp: 'euc-jp',
  eucjpms: 'euc-jp',
  euckr: 'euc-kr',
  uhc: 'euc-kr',
  euccn: 'gbk',
  gb2312: 'gbk',
  greek: 'iso-8859-7',
  hebrew: 'iso-8859-8',
};

const isKnown = (encoding: string): boolean => {
  try {
    return Boolean(new TextDecoder(encoding));
  } catch {
    return false;
  }
};

const unreadable = '\ufffd';

/** Of all letters beyond ASCII. A dump in UTF-8 may contain a few raw bytes, which must not spoil all other letters. */
const getUnreadableShare = (text: string): number => {
  let count = 0;
  let unread = 0;
  for (let index = 0; index < text.length; index++) {
    if (text.charCodeAt(index) <= 0x7f) continue;
    count += 1;
    if (text[index] === unreadable) unread += 1;
  }
  return unread / count;
};
