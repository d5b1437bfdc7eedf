/** Of N1QL: texts, names in quotes, comments, words, numbers, space, and signs. Together they are the expression. */
export const splitTokens = (expression: string): readonly string[] => expression.match(tokenPattern) ?? [];

const tokenPattern =
  /'(?:''|\\.|[^'\\])*'|"(?:""|\\.|[^"\\])*"|`(?:``|[^`])*`|--[^\n]*|\/\*[^]*?\*\/|[\p{L}_$][\p{L}\p{N}_$]*|\d[\w.]*|\s+|[^]/gu;

/** Of a name with quotes around it, or without. */
export const toName = (token: string): string =>
  token.startsWith('`') ? token.slice(1, -1).replaceAll('``', '`') : token;
