import { boundedMatch, boundedMatches } from '../../../common/boundedMatch.ts';
import { escapeExpression } from '../../../common/escape.ts';

/** Where in a word a match may stand. */
type MatchPosition = 'anywhere' | 'beginning' | 'end';

export interface SearchOptions {
  readonly text: string;
  readonly isCaseSensitive: boolean;
  readonly isCompleteWord: boolean;
  readonly isRegExp: boolean;
  readonly position: MatchPosition;
}

/** Nothing without a text, and for an expression that isn't finished yet. */
export const createSearchExpression = ({
  text,
  isCaseSensitive,
  isCompleteWord,
  isRegExp,
  position,
}: SearchOptions): RegExp | undefined => {
  if (text.trim() === '') return undefined;

  const { 0: beginning = '', 1: on = '', 2: off = '' } = (isRegExp && leadingFlags.exec(text)) || [];
  const source = isRegExp ? `(?:${spellOutEscapes(text.slice(beginning.length))})` : escapeExpression(text);
  const before = isCompleteWord || position === 'beginning' ? String.raw`(?<![\p{L}\p{N}_])` : '';
  const after = isCompleteWord || position === 'end' ? String.raw`(?![\p{L}\p{N}_])` : '';
  const flags = [...new Set(`${isCaseSensitive ? '' : 'i'}${on}u`)].filter((flag) => !off.includes(flag));
  try {
    return new RegExp(`${before}${source}${after}`, flags.join(''));
  } catch {
    return undefined;
  }
};

/** "(?i)" and its like, which the expressions of many databases and languages begin with. Here they are no part of one. */
const leadingFlags = /^\(\?([ims]*)(?:-([ims]+))?\)/;

/** People put a backslash before any sign. The flag "u", which words of all scripts need, refuses most of those. */
const spellOutEscapes = (source: string): string =>
  source.replace(/\\([^\dA-Za-z])/gu, (_, sign: string) => `\\u{${sign.codePointAt(0)?.toString(16)}}`);

/** While it is typed, an expression may be one that would keep the window busy for years. */
export const matches = ({ source, flags }: RegExp, text: string): boolean => boundedMatch(source, text, flags) ?? false;

export interface TextPart {
  readonly text: string;
  readonly isMatch: boolean;
}

/** A text cut at its matches. Parts without a character are left out. */
export const splitAtMatches = (text: string, expression: RegExp | undefined): readonly TextPart[] => {
  if (!expression) return text ? [{ text, isMatch: false }] : [];

  const parts: TextPart[] = [];
  let end = 0;
  for (const found of boundedMatches(expression.source, text, expression.flags)) {
    parts.push(
      { text: text.slice(end, found.start), isMatch: false },
      { text: text.slice(found.start, found.end), isMatch: true },
    );
    ({ end } = found);
  }
  return [...parts, { text: text.slice(end), isMatch: false }].filter((part) => part.text !== '');
};

/**
 * What a person types as replacement stands as it is typed: "$1" costs a dollar. Only that of an expression, where it is
 * the text of the first pair of parentheses, "$&" all that was found, and "$$" a dollar.
 */
export const replaceMatches = (
  text: string,
  { source, flags }: RegExp,
  { replacement, isRegExp }: Pick<SearchOptions, 'isRegExp'> & { readonly replacement: string },
): string =>
  boundedMatches(source, text, flags).reduceRight((replaced, { start, end, groups }) => {
    const inserted = isRegExp ? fillIn(replacement, [text.slice(start, end), ...groups]) : replacement;
    return replaced.slice(0, start) + inserted + replaced.slice(end);
  }, text);

const fillIn = (replacement: string, found: readonly (string | undefined)[]): string =>
  replacement.replace(/\$(?:([$&])|([1-9]\d?))/g, (typed, sign: string | undefined, digits = '') => {
    if (sign) return sign === '$' ? '$' : (found[0] ?? '');
    // With fewer than twelve pairs, "$12" is the first one and a 2.
    const number = [digits, digits.slice(0, 1)].find((each) => Number(each) < found.length);
    return number ? (found[Number(number)] ?? '') + digits.slice(number.length) : typed;
  });
