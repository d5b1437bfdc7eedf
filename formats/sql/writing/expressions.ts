import { isRecord } from '../../../model/objects.ts';
import { readNumber } from '../commands/readNumber.ts';

/** Texts, names in quotes and comments: no sign in them means anything. */
const opaque = /'[^']*'|"[^"]*"|\[[^\]]*(?:\]\][^\]]*)*\]|--[^\n]*|\/\*[^]*?(?:\*\/|$)/g;

/** Without a pair of brackets that encloses the whole: `(a) AND (b)` has none. */
export const withoutEnclosingBrackets = (expression: string): string => {
  const text = expression.trim();
  if (!text.startsWith('(') || !text.endsWith(')')) return text;

  const inside = text.slice(1, -1);
  return isBalanced(inside.replace(opaque, '')) ? inside.trim() : text;
};

const isBalanced = (code: string): boolean => {
  let depth = 0;
  for (const sign of code) {
    if (sign === '(') depth += 1;
    if (sign === ')' && --depth < 0) return false;
  }
  return depth === 0;
};

/** A comment in its last line would swallow what follows. */
export const endComment = (sql: string): string =>
  /--|\/\//.test(sql.slice(sql.lastIndexOf('\n') + 1)) ? `${sql}\n` : sql;

export const inBrackets = (expression: string): string => `(${endComment(withoutEnclosingBrackets(expression))})`;

export interface Literals {
  readonly quoteText: (text: string) => string;
  readonly truthValues: readonly [no: string, yes: string];
}

/** One property holds values and expressions alike. What doesn't look like an expression is a value. */
export const writeDefault = (value: unknown, family: string, { quoteText, truthValues }: Literals): string => {
  if (value === undefined || value === '') return '';
  if (value === null) return 'NULL';
  if (isRecord(value) || Array.isArray(value)) return quoteText(JSON.stringify(value));

  const text = String(value);
  const isTruth = typeof value === 'boolean' || family === 'boolean';
  if (isTruth && /^(?:true|false|0|1)$/i.test(text)) return truthValues[/^[t1]/i.test(text) ? 1 : 0];
  if (typeof value === 'number' || (family === 'numeric' && readNumber(text) !== undefined)) return text;
  if (/^N?'[^'\\]*(?:''[^'\\]*)*'$/.test(text))
    return quoteText(text.slice(text.indexOf("'") + 1, -1).replaceAll("''", "'"));
  return isExpression(text.trim(), family) ? text.trim() : quoteText(text);
};

const isExpression = (text: string, family: string): boolean => {
  const code = text.replace(opaque, (found) => (/^[-/]/.test(found) ? ';' : 'x'));
  if (/[;'"[]/.test(code) || text.includes('\\')) return false;

  // One call, or one pair of brackets, and nothing behind it.
  const [, name, inside = ')'] = /^([\w.]*)\((.*)\)(?:::\w+)?$/s.exec(code) ?? [];
  const isCall = isBalanced(inside) && (Boolean(name) || family !== 'string');
  return isCall || withoutArguments.test(code) || (family === 'binary' && /^0x[\da-f]*$/i.test(code));
};

const withoutArguments =
  /^(?:NULL|CURRENT_(?:DATE|TIME|TIMESTAMP|USER)|(?:SESSION|SYSTEM)_USER|SYSDATE|NEXT VALUE FOR [\w.]+|[\w.]+\.NEXTVAL)$/i;

/** In small letters, all that could be a name. */
export const findNames = (sql: string): ReadonlySet<string> => new Set(splitIntoTokens(sql).map(toName));

/** What a query reads from, each as its name and that of its schema, in small letters. Some may be columns. */
export const getDependentEntityNames = (query: string): readonly { name: string; schemaName?: string }[] => {
  const tokens = splitIntoTokens(query);
  return tokens.flatMap((token, place) => {
    if (!/^(?:from|join|,)$/i.test(token)) return [];
    let last = place + 1;
    while (tokens[last] === '(') last += 1;
    const first = last;
    while (tokens[last + 1] === '.') last += 2;
    return [{ name: toName(tokens[last]), ...(last > first && { schemaName: toName(tokens[last - 2]) }) }];
  });
};

const tokenPattern = new RegExp(String.raw`(?:"[^"]*")+|${opaque.source}|[\p{L}\p{N}_$#@]+|\S`, 'gu');

const splitIntoTokens = (sql: string): readonly string[] =>
  (sql.match(tokenPattern) ?? []).filter((token) => !/^(?:'|--|\/\*)/.test(token));

const toName = (token = ''): string => {
  const closing = token[0] === '[' ? ']' : token[0] === '"' ? '"' : '';
  return (closing ? token.slice(1, -1).replaceAll(closing + closing, closing) : token).toLowerCase();
};
