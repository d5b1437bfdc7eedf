import { locateTokens, type PlacedToken, toName } from '../writing/expressions.ts';
import { reservedWords } from '../writing/providers/reservedWords.ts';

/** A part of a text. */
interface Range {
  readonly start: number;
  readonly end: number;
}

/** An item of a select list: one column, or all columns of a table. */
export interface SelectItem extends Range {
  /** The name of the column, as it is written. Undefined for a star, and where each database invents one: `count(*)`. */
  readonly name?: string | undefined;
  /** The name that the query gives to the column, with the `AS` before it. */
  readonly label?: Range | undefined;
  /** The column of a table that it shows as it is, in small letters. */
  readonly column?: ColumnName | undefined;
  /** Whose columns a star means: those of this table, or of all. */
  readonly star?: { readonly owner?: string | undefined; readonly isWhole: boolean } | undefined;
  /** Whether it sums up several rows: `count(*)`. */
  readonly isAggregated?: boolean;
}

export interface ColumnName {
  readonly owner?: string | undefined;
  readonly name: string;
}

/** What a query shows, and what else in it depends on that. */
export interface SelectList {
  /** The place of the query's SELECT among its tokens, without texts. */
  readonly select: number;
  readonly items: readonly SelectItem[];
  /** Whether other queries must have the same columns: UNION and the like. */
  readonly isCombined: boolean;
  /** Whether its rows depend on which columns it shows. */
  readonly isDistinct: boolean;
  /** Whether a new column would have to be in its groups. */
  readonly isGrouped: boolean;
  /** The columns of tables that make its groups. */
  readonly groupedBy: readonly ColumnName[];
  /** Whether all columns without an aggregate make its groups: `GROUP BY ALL`. */
  readonly isGroupedByAll: boolean;
  /** The places by which it names columns, from 1: `ORDER BY 2`. */
  readonly places: readonly number[];
  /** In small letters, the names by which it sorts. */
  readonly sortedBy: ReadonlySet<string>;
  /** The places where it may use a name that it gives to a column. */
  readonly uses: readonly NameUse[];
}

interface NameUse {
  /** In small letters. */
  readonly name: string;
  readonly start: number;
}

/** Reads the select list of a query. Of queries that are combined, the first one names the columns. */
export const readSelectList = (query: string): SelectList | undefined => {
  const tokens = withDepths(locateTokens(query));
  const first = tokens.findIndex(({ word, depth }, place) => word === 'select' && isOuter(tokens, place, depth));
  const select = tokens[first];
  if (!select) return undefined;

  const begin = skipModifiers(tokens, first + 1);
  const length = tokens
    .slice(begin)
    .findIndex((token, place, rest) =>
      endsList(token, { depth: select.depth, before: rest[place - 1], next: rest[place + 1] }),
    );
  const end = length < 0 ? tokens.length : begin + length;
  const listed = tokens.slice(begin, end);
  const items = split(listed, select.depth).map(readItem);
  if (items.some((item) => item === undefined)) return undefined;

  const behind = tokens.slice(end);
  const isLabel = ({ start }: Token): boolean =>
    items.some((item) => item?.label && item.label.start <= start && start < item.label.end);
  const uses = [...listed, ...behind].filter((token, place, all) => !isLabel(token) && mayBeColumn(all, place));
  const outside = behind.filter(({ depth }) => depth <= select.depth);
  const sorting = findClause(behind, 'order', select.depth);
  const grouping = findClause(behind, 'group', select.depth);
  return {
    select: tokens.slice(0, first).filter(({ token }) => !token.startsWith("'")).length,
    items: items as readonly SelectItem[],
    isCombined: outside.some(({ word }, place) => combines(word, outside[place + 1]?.word)),
    isDistinct: tokens.slice(first, begin).some(({ word }) => word === 'distinct'),
    isGrouped: grouping.length > 0 || withoutInnerQueries(listed).some(isAggregate),
    groupedBy: split(grouping, select.depth).flatMap((value) => readColumn(value) ?? []),
    isGroupedByAll: grouping[0]?.word === 'all' && grouping[1]?.token !== '(',
    places: [sorting, grouping].flatMap(listPlaces),
    sortedBy: new Set(sorting.filter((token) => uses.includes(token)).map(({ token }) => toName(token))),
    uses: uses.map(({ token, start }) => ({ name: toName(token), start })),
  };
};

/** The item without the name that the query gives to it. */
export const getValue = (query: string, { start, end, label = { start: end, end } }: SelectItem): string =>
  query.slice(start, label.start) + query.slice(label.end, end);

interface Token extends PlacedToken {
  /** The token in small letters. Empty for a name in quotes, and behind a dot: `o.order`. */
  readonly word: string;
  readonly depth: number;
}

const withDepths = (tokens: readonly PlacedToken[]): readonly Token[] => {
  let depth = 0;
  return tokens.map((token, place) => {
    if (/^[)}\]]$/.test(token.token)) depth -= 1;
    const isWord = tokens[place - 1]?.token !== '.';
    const placed = { ...token, word: isWord ? token.token.toLowerCase() : '', depth };
    if (/^[({[]$/.test(token.token)) depth += 1;
    return placed;
  });
};

/** Whether the whole query begins here: behind a WITH, or in brackets. */
const isOuter = (tokens: readonly Token[], place: number, depth: number): boolean =>
  depth === 0 || tokens.slice(0, place).every(({ token }) => token === '(');

/** Skips `DISTINCT ON (a)`, `TOP (5) PERCENT WITH TIES`, `ALL`. */
const skipModifiers = (tokens: readonly Token[], start: number): number => {
  let place = start;
  const skipBrackets = (): void => {
    const depth = tokens[place]?.depth;
    if (tokens[place]?.token !== '(') return;
    place += 1;
    while (place < tokens.length && tokens[place]?.depth !== depth) place += 1;
    place += 1;
  };
  while (/^(?:all|distinct|top|straight_join|sql_\w+)$/.test(tokens[place]?.word ?? '')) {
    const word = tokens[place]?.word;
    place += 1;
    if (word === 'distinct' && tokens[place]?.word === 'on') {
      place += 1;
      skipBrackets();
    }
    if (word !== 'top') continue;
    if (tokens[place]?.token === '(') skipBrackets();
    else place += 1;
    if (tokens[place]?.word === 'percent') place += 1;
    if (tokens[place]?.word === 'with') place += 2;
  }
  return place;
};

interface Neighbors {
  /** The depth of the query. */
  readonly depth: number;
  readonly before: Token | undefined;
  readonly next: Token | undefined;
}

const endsList = (token: Token, { depth, before, next }: Neighbors): boolean => {
  if (token.depth < depth || token.token === ';') return true;
  if (token.depth > depth) return false;
  // `a IS DISTINCT FROM b` is a comparison.
  if (token.word === 'from') return before?.word !== 'distinct';
  return beginsClause(token, next) || combines(token.word, next?.word);
};

/** `listagg(a) WITHIN GROUP (ORDER BY b)` is a value. */
const beginsClause = ({ word }: Token, next: Token | undefined): boolean =>
  /^(?:group|order)$/.test(word) ? next?.word === 'by' : clauseWords.has(word);

const clauseWords: ReadonlySet<string> = new Set('into where having limit fetch qualify window'.split(' '));

/** `* EXCEPT (a)` leaves out a column. */
const combines = (word: string, next = ''): boolean =>
  word === 'union' ||
  word === 'intersect' ||
  (/^(?:except|minus)$/.test(word) && /^(?:select|all|distinct)$/.test(next));

const findClause = (tokens: readonly Token[], name: string, depth: number): readonly Token[] => {
  const start = tokens.findIndex((token, place) => {
    return token.depth === depth && token.word === name && tokens[place + 1]?.word === 'by';
  });
  if (start < 0) return [];
  const clause = tokens.slice(start + 2);
  const end = clause.findIndex(
    (token, place) => token.depth < depth || (token.depth === depth && beginsClause(token, clause[place + 1])),
  );
  return end < 0 ? clause : clause.slice(0, end);
};

const listPlaces = (clause: readonly Token[]): readonly number[] =>
  clause.flatMap(({ token }, place) => {
    const isPlace =
      /^\d+$/.test(token) &&
      /^[,(]?$/.test(clause[place - 1]?.token ?? '') &&
      /^(?:|[,);]|asc|desc|nulls)$/i.test(clause[place + 1]?.token ?? '');
    return isPlace ? Number(token) : [];
  });

/** Whether it may be a column, and so one to which the query has given the name: no `t.a`, `a(b)` or `FROM a`. */
const mayBeColumn = (tokens: readonly Token[], place: number): boolean => {
  let opening = place - 1;
  while (tokens[opening]?.token === '(') opening -= 1;
  const isTable = /^(?:from|join)$/.test(tokens[opening]?.word ?? '');
  return !isTable && tokens[place - 1]?.token !== '.' && !/^[.(]$/.test(tokens[place + 1]?.token ?? '');
};

const withoutInnerQueries = (tokens: readonly Token[]): readonly Token[] => {
  let bracket: number | undefined;
  return tokens.filter(({ token, depth }, place) => {
    if (bracket !== undefined && depth > bracket) return false;
    bracket = token === '(' && /^(?:select|with)$/.test(tokens[place + 1]?.word ?? '') ? depth : undefined;
    return true;
  });
};

const isAggregate = ({ word }: Token, place: number, tokens: readonly Token[]): boolean => {
  const bracket = tokens[place + 1];
  if (!aggregates.test(word) || bracket?.token !== '(') return false;
  const end = tokens.findIndex((token, other) => other > place + 1 && token.depth === bracket.depth);
  return tokens[end + 1]?.word !== 'over';
};

const aggregates =
  /^(?:count|sum|min|max|avg|median|(?:string|array|json|jsonb|xml|object)_?agg|listagg|group_concat)$/;

/** Splits at the commas that stand in no brackets. */
const split = (tokens: readonly Token[], depth: number): readonly (readonly Token[])[] => {
  const commas = tokens.flatMap((token, place) => (token.token === ',' && token.depth === depth ? place : []));
  return [...commas, tokens.length].map((end, place) => tokens.slice((commas[place - 1] ?? -1) + 1, end));
};

const readItem = (tokens: readonly Token[]): SelectItem | undefined => {
  const [first, last] = [tokens[0], tokens.at(-1)];
  if (!first || !last) return undefined;
  const range = { start: first.start, end: last.end };
  const star = readStar(tokens);
  if (star) return { ...range, star };

  const { label, value } = splitOffLabel(tokens);
  const column = readColumn(value);
  return {
    ...range,
    name: label?.name ?? (column && value.at(-1)?.token),
    label: label?.range,
    column,
    isAggregated: withoutInnerQueries(value).some(isAggregate),
  };
};

const readStar = (tokens: readonly Token[]): SelectItem['star'] => {
  const place = tokens.findIndex(({ token }) => token === '*');
  const isStar = place === 0 || tokens[place - 1]?.token === '.';
  if (place < 0 || !isStar) return undefined;
  return { owner: place > 0 ? toName(tokens[place - 2]?.token) : undefined, isWhole: place === tokens.length - 1 };
};

interface LabelledValue {
  readonly value: readonly Token[];
  readonly label?: { readonly name: string; readonly range: Range };
}

/** Splits off the name in `a AS b`, `a b`, and SQL Server's `b = a`. In `a = b AS c`, the value is a comparison. */
const splitOffLabel = (tokens: readonly Token[]): LabelledValue => {
  const [before, last] = tokens.slice(-2);
  if (!before || !last) return { value: tokens };
  const hasAs = before.word === 'as' && tokens.length > 2;
  if (hasAs || (isLabelWord(last) && endsValue(tokens))) {
    const value = tokens.slice(0, hasAs ? -2 : -1);
    return { value, label: { name: last.token, range: { start: value.at(-1)?.end ?? 0, end: last.end } } };
  }

  const [name, equals, first] = tokens;
  return name && first && equals?.token === '=' && isName(name)
    ? { value: tokens.slice(2), label: { name: name.token, range: { start: name.start, end: first.start } } }
    : { value: tokens };
};

/** Behind a value, most databases take many words as its name that are reserved elsewhere. */
const isLabelWord = ({ token, word }: Token): boolean =>
  /^[\p{L}_"`[#@]/u.test(token) && !/^(?:end|isnull|notnull)$/.test(word);

const isName = (token: Token | undefined): boolean =>
  token !== undefined &&
  /^[\p{L}_"`[#@]/u.test(token.token) &&
  !reservedWords.has(token.word.toUpperCase()) &&
  token.word !== 'end';

/** Whether the last word can only be a name, since the value ends before it. */
const endsValue = (tokens: readonly Token[]): boolean => {
  const [beforeThat, before] = tokens.slice(-3, -1);
  const end = before ?? beforeThat;
  if (!end || /^interval$/i.test(beforeThat?.token ?? '')) return false;
  // `a::double precision`, `a::timestamp with time zone`, `a AT TIME ZONE b`, `a COLLATE b`.
  // `sum(a) OVER b`, `a DIV b`.
  if (/^(?:double|character|char|bit|national|time|zone|collate|at|is|escape|over|div|mod|xor)$/.test(end.word))
    return false;
  return (
    /^(?:end|null|true|false|current_\w+)$/.test(end.word) ||
    isName(end) ||
    /^(?:[\p{N})\]}'"`]|.*['"`\]]$)/u.test(end.token)
  );
};

/** `a`, `t.a`, `s.t.a`. */
const readColumn = (value: readonly Token[]): ColumnName | undefined => {
  const isPath = value.every(({ token }, place) => (place % 2 === 1 ? token === '.' : /^[\p{L}_"`[#@]/u.test(token)));
  const last = value.at(-1);
  if (!isPath || value.length % 2 === 0 || !last || (value.length === 1 && !isName(last))) return undefined;
  return { owner: value.length > 1 ? toName(value.at(-3)?.token) : undefined, name: toName(last.token) };
};
