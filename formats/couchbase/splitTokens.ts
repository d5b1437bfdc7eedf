/**
 * Splits N1QL into texts, quoted names, comments, words, numbers, blanks and signs. Joined again, they are the whole
 * expression.
 */
export const splitTokens = (expression: string): readonly string[] => expression.match(tokenPattern) ?? [];

const tokenPattern =
  /'(?:''|\\.|[^'\\])*'|"(?:""|\\.|[^"\\])*"|`(?:``|[^`])*`|--[^\n]*|\/\*[^]*?\*\/|[\p{L}_$][\p{L}\p{N}_$]*|\d[\w.]*|\s+|[^]/gu;

/** The name without its quotes, if it has any. */
export const toName = (token: string): string =>
  token.startsWith('`') ? token.slice(1, -1).replaceAll('``', '`') : token;
