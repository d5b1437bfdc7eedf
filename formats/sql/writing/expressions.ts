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
  if (quotedText.test(text)) return quoteText(text.slice(text.indexOf("'") + 1, -1).replaceAll("''", "'"));
  if (isExpression(text.trim(), family)) return writeExpression(text.trim());
  return isCompound(text) ? inBrackets(writeExpression(text)) : quoteText(text);
};

/**
 * On one line: at the beginning of others, clients have commands of their own. Only Db2 knows `CURRENT DATE` without an
 * underscore.
 */
const writeExpression = (sql: string): string =>
  sql.replace(
    new RegExp(String.raw`(${opaque.source})|[\r\n]\s*|(?<=\bCURRENT) (?=(?:DATE|TIME|TIMESTAMP|USER)\b)`, 'gi'),
    (found, quoted?: string) => quoted ?? (found === ' ' ? '_' : ' '),
  );

const quotedText = /^N?'[^'\\]*(?:''[^'\\]*)*'$/;

/** A text as it must stand in that property to come out as itself: in quotes, where it would pass for something else. */
export const asDefault = (text: string): string =>
  text === '' || quotedText.test(text) || isExpression(text.trim(), 'string') || isCompound(text)
    ? `'${text.replaceAll("'", "''")}'`
    : text;

/** What is left when its texts and names in quotes are taken for one sign each. Nothing where they may hide a statement. */
const getCode = (text: string): string | undefined => {
  // Looking for the end of each bracket takes the square of its length.
  if (text.length > 20_000) return undefined;
  const code = text.replace(opaque, (found) => {
    // Square brackets quote in one dialect only: in the others, what is in them counts.
    if (/^[-/]|^\[.*[^\w\s[\]]/s.test(found)) return ';';
    return found.startsWith("'") ? '¤' : 'x';
  });
  return hiding.test(code) || text.includes('\\') ? undefined : code;
};

/** Half a pair of quotes, or what begins a text or a comment in one dialect only: `$$`, `//`. */
const hiding = /[;'"[]|\$[^\s$]*\$|\/\//;

const isExpression = (text: string, family: string): boolean => {
  const code = getCode(text);
  if (code === undefined) return false;

  // One call, or one pair of brackets, and nothing behind it but another type.
  const uncast = code.replace(cast, '');
  const [, name, inside = ')'] = /^([\w.]*)\((.*)\)$/s.exec(uncast) ?? [];
  const isCall = isBalanced(inside) && (Boolean(name) || family !== 'string' || uncast !== code);
  return isCall || withoutArguments.test(code) || (family === 'binary' && /^0x[\da-f]*$/i.test(code));
};

/** PostgreSQL writes `(now())::timestamp without time zone`. */
const cast = /(?:::\w+(?: varying| precision| with(?:out)? time zone)?(?:\(\d+\))?)+$/i;

const constants =
  'CURRENT[ _](?:DATE|TIME|TIMESTAMP|USER)|LOCALTIME(?:STAMP)?|(?:SESSION|SYSTEM)_USER|SYSDATE|SYSTIMESTAMP';
const withoutArguments = new RegExp(
  String.raw`^(?:NULL|${constants}|(?:DATE|TIMESTAMP) ?¤|NEXT VALUE FOR [\w.]+|[\w.]+\.NEXTVAL)$`,
  'i',
);

/** `GETDATE() + 1`, `now() AT TIME ZONE 'utc'`, `CASE WHEN … END`. In brackets, nothing in it can end the statement. */
const isCompound = (text: string): boolean => {
  // Nobody writes such a long one, and the search below would take its time.
  if (text.length > 4000) return false;
  const code = getCode(withoutEnclosingBrackets(text));
  if (code === undefined || !isBalanced(code)) return false;

  let flat = code;
  let nested = '';
  while (nested !== flat) {
    nested = flat;
    flat = flat.replaceAll(/([\w.]*)\([^()]*\)/g, (_, name: string) => (name ? '¤' : '0'));
  }
  return /^CASE\s.*\bWHEN\s.*\sTHEN\s.*\sEND$/is.test(flat) || (joinedValues.test(flat) && hasValue.test(flat));
};

const value = String.raw`(?:INTERVAL\s+)?(?:¤+|-?\d+(?:\.\d+)?|${constants})(?:\s+(?:YEAR|MONTH|DAY|HOUR|MINUTE|SECOND))?(?:::\w+)*`;
const joinedValues = new RegExp(String.raw`^${value}(?:\s*(?:\|\||[-+*/%]|AT\s+TIME\s+ZONE)\s*${value})+$`, 'i');
/** Numbers alone could be a telephone's. */
const hasValue = new RegExp(`¤|${constants}`, 'i');

/** In small letters, all that could be a name. */
export const findNames = (sql: string): ReadonlySet<string> => new Set(splitIntoTokens(sql).map(toName));

/** @param getNewName for a name in small letters: how to write another one in its place */
export const replaceNames = (sql: string, getNewName: (name: string) => string | undefined): string =>
  sql.replace(tokenPattern, (token: string, ...rest: readonly unknown[]) => {
    const end = Number(rest.find((each) => typeof each === 'number')) + token.length;
    // A function, or the letter before a text: `year(x)`, `N'x'`.
    const isName = !/^(?:'|--|\/\*)/.test(token) && !/^(?:'|\s*\()/.test(sql.slice(end));
    return (isName && getNewName(toName(token))) || token;
  });

/** In small letters, what a query may read of its tables: neither they, nor the names that it gives itself. */
export const findUsedColumns = (query: string): ReadonlySet<string> => {
  const tokens = splitIntoTokens(query);
  const sources = new Set(findSourcePlaces(tokens).map((first) => findLastPart(tokens, first)));
  const isColumn = (place: number): boolean =>
    tokens[place + 1] !== '.' && !sources.has(place) && !/^as$/i.test(tokens[place - 1] ?? '');
  return new Set(tokens.filter((_, place) => isColumn(place)).map(toName));
};

/** Where a name with the names of its owners ends. */
const findLastPart = (tokens: readonly string[], first: number): number => {
  let last = first;
  while (tokens[last + 1] === '.') last += 2;
  return last;
};

/** What a query may call its columns: `a AS b`, `a b`, and SQL Server's `b = a`. */
export const findAliases = (query: string): ReadonlySet<string> => {
  const tokens = splitIntoTokens(query);
  const isAlias = (place: number): boolean =>
    /^(?:select|distinct|,)$/i.test(tokens[place - 1] ?? ',')
      ? tokens[place + 1] === '='
      : /^(?:from|,)$/i.test(tokens[place + 1] ?? ',') && tokens[place - 1] !== '.';
  return new Set(tokens.filter((_, place) => isAlias(place)).map(toName));
};

/** Nothing for a query that shows all columns of a table. */
export const countColumns = (query: string): number | undefined => {
  let [depth, count] = [0, 0];
  let previous = '';
  for (const token of splitIntoTokens(query)) {
    const word = token.toLowerCase();
    if (word === '(') depth += 1;
    else if (word === ')') depth -= 1;
    else if (depth === 0 && count > 0 && word === 'from') break;
    else if (depth === 0 && (word === 'select' || (count > 0 && word === ','))) count += 1;
    else if (depth === 0 && count > 0 && word === '*' && /^(?:select|distinct|all|[.,])$/.test(previous))
      return undefined;
    previous = word;
  }
  return count;
};

/** In small letters, the columns that a query shows under other names only: `a` in `SELECT a AS b, c`. */
export const findHiddenColumns = (query: string): ReadonlySet<string> => {
  const tokens = splitIntoTokens(query);
  const isShown = (place: number): boolean => /^(?:from|,)$/i.test(tokens[place + 1] ?? '');
  const shown = new Set(tokens.filter((_, place) => isShown(place)).map(toName));
  const renamed = tokens.filter((_, place) => /^as$/i.test(tokens[place + 1] ?? '') && isShown(place + 2));
  return new Set(renamed.map(toName).filter((name) => !shown.has(name)));
};

/** What a query reads from, each as its name and that of its schema, in small letters. */
export const getDependentEntityNames = (query: string): readonly { name: string; schemaName?: string }[] => {
  const tokens = splitIntoTokens(query);
  const ownQueries = new Set(
    tokens.filter((_, place) => /^as$/i.test(tokens[place + 1] ?? '') && tokens[place + 2] === '(').map(toName),
  );
  return findSourcePlaces(tokens).flatMap((first) => {
    const last = findLastPart(tokens, first);
    const name = toName(tokens[last]);
    if (last > first) return [{ name, schemaName: toName(tokens[last - 2]) }];
    return ownQueries.has(name) ? [] : [{ name }];
  });
};

/** A comma parts columns too, and `EXTRACT(YEAR FROM day)` reads no table: each pair of brackets is in a clause of its own. */
const findSourcePlaces = (tokens: readonly string[]): readonly number[] => {
  const places: number[] = [];
  const outer: string[] = [];
  let clause = '';
  let isSourceNext = false;
  for (const [place, token] of tokens.entries()) {
    const word = token.toLowerCase();
    if (word === '(') {
      outer.push(clause);
      clause = isSourceNext ? 'from' : '';
      continue;
    }
    if (word === ')') clause = outer.pop() ?? '';
    else if (clauseWords.has(word) || (word === 'from' && clause === 'select')) clause = word;
    else if (isSourceNext) places.push(place);
    isSourceNext = clause === 'from' && ['from', 'join', ','].includes(word);
  }
  return places;
};

const clauseWords = new Set('select where group having qualify window order'.split(' '));

const tokenPattern = new RegExp(String.raw`(?:"[^"]*")+|\x60[^\x60]*\x60|${opaque.source}|[\p{L}\p{N}_$#@]+|\S`, 'gu');

const splitIntoTokens = (sql: string): readonly string[] =>
  (sql.match(tokenPattern) ?? []).filter((token) => !/^(?:'|--|\/\*)/.test(token));

const toName = (token = ''): string => {
  const closing = token[0] === '[' ? ']' : /^["`]/.exec(token)?.[0];
  return (closing ? token.slice(1, -1).replaceAll(closing + closing, closing) : token).toLowerCase();
};
