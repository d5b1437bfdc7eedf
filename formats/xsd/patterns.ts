import { isExpression } from '../../config/values/checks/expressions.ts';

/**
 * The regular expression for the patterns of a type, of which a value has to match one. Nothing if it can't be written:
 * another one would refuse valid values without notice.
 */
export const toExpression = (patterns: readonly string[]): string | undefined => {
  const sources = patterns.map(rewrite);
  const source = sources.join('|');
  // In XML Schema, a pattern applies to the whole value.
  const expression = source.includes('|') ? `^(${source})$` : `^${source}$`;
  return !sources.includes(undefined) && isExpression(expression) ? expression : undefined;
};

/** Replaces what only XML Schema has: classes for the characters of names, and classes without some characters. */
const rewrite = (pattern: string): string | undefined => {
  // Only XML Schema has names for the blocks of Unicode.
  if (/\\p\{Is/i.test(pattern)) return undefined;
  let written = '';
  for (let at = 0; at < pattern.length;) {
    const part = pattern[at] === '[' ? readClass(pattern, at) : readCharacter(pattern, at);
    if (!part) return undefined;
    written += part.text;
    at = part.end;
  }
  return written;
};

interface Part {
  readonly text: string;
  readonly end: number;
}

const readCharacter = (pattern: string, at: number): Part => {
  const text = pattern[at] === '\\' ? pattern.slice(at, at + 2) : (pattern[at] ?? '');
  const [, isNegated, name = ''] = /^\\([IC])?([ic])?$/.exec(text) ?? [];
  const characters = nameClasses[isNegated?.toLowerCase() ?? name];
  if (characters) return { text: `[${isNegated ? '^' : ''}${characters}]`, end: at + 2 };
  const end = at + text.length;
  // XML Schema has no anchors: there, these are characters like any other.
  if (text === '$' || text === '^') return { text: `\\${text}`, end };
  // In Unicode mode, a hyphen may only be escaped within a class.
  return { text: text === '\\-' ? '-' : text, end };
};

/** `[\i-[:]]` is a character of \i except the colon. */
const readClass = (pattern: string, start: number): Part | undefined => {
  let text = '[';
  let excluded = '';
  for (let at = start + 1; at < pattern.length;) {
    if (pattern[at] === ']') return { text: excluded ? `(?:${excluded}${text}])` : `${text}]`, end: at + 1 };
    if (pattern.startsWith('-[', at)) {
      const inner = readClass(pattern, at + 1);
      if (!inner) return undefined;
      excluded = `(?!${inner.text})`;
      at = inner.end;
      continue;
    }
    const character = pattern[at] === '\\' ? pattern.slice(at, at + 2) : (pattern[at] ?? '');
    // All others can't be combined in a class.
    if (/^\\[IC]$/.test(character)) return undefined;
    text += (/^\\[ic]$/.test(character) && nameClasses[character.slice(1)]) || character;
    at += character.length;
  }
  return undefined;
};

const nameClasses: Readonly<Record<string, string>> = { i: '_:A-Za-z', c: '._:A-Za-z0-9\\-' };
