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
  const searched = text.trim();
  if (searched === '') return undefined;

  const source = isRegExp
    ? `(?:${spellOutEscapes(searched)})`
    : searched.replace(/[$()*+./?[\\\]^{|}]/g, String.raw`\$&`);
  const before = isCompleteWord || position === 'beginning' ? String.raw`(?<![\p{L}\p{N}_])` : '';
  const after = isCompleteWord || position === 'end' ? String.raw`(?![\p{L}\p{N}_])` : '';
  try {
    return new RegExp(`${before}${source}${after}`, isCaseSensitive ? 'gu' : 'giu');
  } catch {
    return undefined;
  }
};

/** People put a backslash before any sign. The flag "u", which words of all scripts need, refuses most of those. */
const spellOutEscapes = (source: string): string =>
  source.replace(/\\([^\dA-Za-z])/gu, (_, sign: string) => `\\u{${sign.codePointAt(0)?.toString(16)}}`);

/** An expression that looks for all matches remembers where it stopped; a question about a text must begin anew. */
export const matches = (expression: RegExp, text: string): boolean => text.search(expression) >= 0;

export interface TextPart {
  readonly text: string;
  readonly isMatch: boolean;
}

/** A text cut at its matches. Parts without a character are left out. */
export const splitAtMatches = (text: string, expression: RegExp | undefined): readonly TextPart[] => {
  if (!expression) return text ? [{ text, isMatch: false }] : [];

  const parts: TextPart[] = [];
  let end = 0;
  for (const { 0: found, index } of text.matchAll(expression)) {
    parts.push({ text: text.slice(end, index), isMatch: false }, { text: found, isMatch: true });
    end = index + found.length;
  }
  return [...parts, { text: text.slice(end), isMatch: false }].filter((part) => part.text !== '');
};

/** What a person types as replacement stands as it is typed: "$1" costs a dollar. */
export const replaceMatches = (text: string, expression: RegExp, replacement: string): string =>
  text.replace(expression, () => replacement);
