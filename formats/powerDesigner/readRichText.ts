/**
 * The text of a description. The tool's editor stores it as RTF: `\par` ends a line, `\'e9` is a byte in the font's
 * character set, `\u233` a Unicode character, and tables of fonts and colours contain no text.
 */
export const readRichText = (written: string): string => {
  if (!written.startsWith('{\\rtf')) return written.trim();

  const fonts = new Map<string, string>();
  const groups: Group[] = [{ isHidden: false, font: '', standIns: 1 }];
  let text = '';
  let bytes: number[] = [];
  /** The character set of fonts without their own. */
  let alphabet = 'windows-1252';
  let passedOver = 0;
  const add = (letters: string): void => {
    if (groups.at(-1)?.isHidden) return;
    text += letters.slice(passedOver);
    passedOver = Math.max(0, passedOver - letters.length);
  };

  for (const { groups: token = {} } of written.matchAll(tokens)) {
    const { brace, hex, word = '', number = '', sign, plain } = token;
    const group = groups.at(-1) ?? { isHidden: false, font: '', standIns: 1 };
    if (hex) {
      if (passedOver > 0) passedOver -= 1;
      else bytes.push(Number.parseInt(hex, 16));
      continue;
    }
    // A character may consist of two bytes.
    if (bytes.length > 0) add(new TextDecoder(fonts.get(group.font) ?? alphabet).decode(Uint8Array.from(bytes)));
    bytes = [];

    if (brace) passedOver = 0;
    if (brace === '{') groups.push({ ...group });
    else if (brace === '}') groups.pop();
    else if (plain) add(plain.replaceAll(/[\r\n]/g, ''));
    else if (sign === '*' || tables.has(word)) group.isHidden = true;
    else if (sign) add(signs.get(sign) ?? sign);
    else if (word === 'f' || word === 'deff') group.font = number;
    else if (word === 'fcharset') fonts.set(group.font, alphabets.get(number) ?? 'windows-1252');
    else if (word === 'ansicpg') alphabet = codePages.get(number) ?? alphabet;
    else if (word === 'uc') group.standIns = Number(number);
    else if (word === 'u') {
      passedOver = 0;
      add(String.fromCharCode(Number(number) & 0xffff));
      passedOver = group.standIns;
    } else add(letters.get(word) ?? '');
  }
  return text.trim();
};

interface Group {
  isHidden: boolean;
  font: string;
  /** How many characters behind a Unicode one are meant for readers without Unicode. */
  standIns: number;
}

const tokens =
  /(?<brace>[{}])|\\'(?<hex>[\da-f]{2})|\\(?<word>[a-z]+)(?<number>-?\d+)? ?|\\(?<sign>[^a-z])|(?<plain>[^\\{}]+)/gis;

const tables: ReadonlySet<string> = new Set(['fonttbl', 'colortbl', 'stylesheet', 'info', 'pict', 'object']);

/** Character sets by their numbers in fonts. */
const alphabets: ReadonlyMap<string, string> = new Map(
  Object.entries({
    128: 'shift_jis',
    129: 'euc-kr',
    134: 'gbk',
    136: 'big5',
    161: 'windows-1253',
    162: 'windows-1254',
    177: 'windows-1255',
    178: 'windows-1256',
    186: 'windows-1257',
    204: 'windows-1251',
    222: 'windows-874',
    238: 'windows-1250',
  }),
);

/** Character sets by their numbers in Windows. */
const codePages: ReadonlyMap<string, string> = new Map([
  ...[...alphabets.values()].map((name) => [name.replace('windows-', ''), name] as const),
  ['932', 'shift_jis'],
  ['936', 'gbk'],
  ['949', 'euc-kr'],
  ['950', 'big5'],
]);

const signs: ReadonlyMap<string, string> = new Map(
  Object.entries({ '~': ' ', '-': '', _: '-', '\n': '\n', '\r': '\n' }),
);

const letters: ReadonlyMap<string, string> = new Map(
  Object.entries({
    par: '\n',
    line: '\n',
    row: '\n',
    tab: '\t',
    cell: '\t',
    bullet: '•',
    endash: '–',
    emdash: '—',
    lquote: '‘',
    rquote: '’',
    ldblquote: '“',
    rdblquote: '”',
  }),
);
