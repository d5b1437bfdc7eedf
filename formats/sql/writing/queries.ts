import { splitIntoTokens, toName } from './expressions.ts';

/**
 * In small letters, the names of columns that a query may use: everything but its tables and the names that it defines
 * itself.
 */
export const findUsedColumns = (query: string): ReadonlySet<string> => {
  const tokens = splitIntoTokens(query);
  const sources = new Set(findSources(tokens).map(({ last }) => last));
  const isColumn = (place: number): boolean =>
    tokens[place + 1] !== '.' && !sources.has(place) && !/^as$/i.test(tokens[place - 1] ?? '');
  return new Set(tokens.filter((_, place) => isColumn(place)).map(toName));
};

/** The names that a query may give to its columns: `a AS b`, `a b`, and SQL Server's `b = a`. */
export const findAliases = (query: string): ReadonlySet<string> => {
  const tokens = splitIntoTokens(query);
  const sources = new Set(findSources(tokens).map(({ last }) => last));
  const isAlias = (place: number): boolean =>
    /^(?:select|distinct|,)$/i.test(tokens[place - 1] ?? ',')
      ? tokens[place + 1] === '='
      : /^(?:from|,)$/i.test(tokens[place + 1] ?? ',') && tokens[place - 1] !== '.';
  return new Set(tokens.filter((_, place) => isAlias(place) && !sources.has(place)).map(toName));
};

/** The number of columns that a query shows. Nothing if it shows all columns of a table. */
export const countColumns = (query: string): number | undefined => {
  let depth = 0;
  let count = 0;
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

/** A table or view that a query reads: its name and that of its schema, in small letters. */
export interface QuerySource {
  readonly name: string;
  readonly schemaName?: string | undefined;
  readonly databaseName?: string | undefined;
}

export const getDependentEntityNames = (query: string): readonly QuerySource[] =>
  findSources(splitIntoTokens(query)).flatMap(({ source }) => source ?? []);

/**
 * The queries that are combined with others, as in `SELECT … UNION (SELECT …)`: for the place of each SELECT, that of the
 * first one, which gives all of them their names.
 */
export const findCombined = (tokens: readonly string[]): ReadonlyMap<number, number> => {
  const combined = new Map<number, number>();
  /** Whether a query that ends here goes on with another one. */
  const isGoingOn = (place: number): boolean =>
    /^(?:union|except|intersect|minus)$/i.test(tokens[place] ?? '') ||
    (/^(?:all|distinct)$/i.test(tokens[place] ?? '') && isGoingOn(place - 1));
  /** The first query so far within the present brackets, and those around them. */
  let first: number | undefined;
  const outer: { readonly first: number | undefined; readonly isNext: boolean }[] = [];
  const add = (select: number, isNext: boolean): void => {
    if (isNext && first !== undefined) combined.set(first, combined.get(first) ?? first).set(select, first);
    else first = select;
  };
  for (const [place, token] of tokens.entries()) {
    if (/^select$/i.test(token)) add(place, isGoingOn(place - 1));
    if (token === '(') {
      outer.push({ first, isNext: isGoingOn(place - 1) });
      first = undefined;
    } else if (token === ')') {
      const inner = first;
      const around = outer.pop();
      first = around?.first;
      if (inner !== undefined && (around?.isNext || first === undefined)) add(inner, around?.isNext === true);
    }
  }
  return combined;
};

/**
 * Creates a function that lists a query, by its place, and the queries in whose brackets it stands, as far as it sees their
 * tables: one that is read like a table doesn't.
 */
export const createNesting = (tokens: readonly string[], clauses: readonly Clause[]) => {
  const outer = new Map<number, number>();
  const open: number[] = [];
  for (const [place, token] of tokens.entries()) {
    if (token === '(') open.push(place);
    else if (token === ')') open.pop();
    else if (/^select$/i.test(token)) {
      const bracket = open.at(-1) ?? -1;
      const { clause, select = -1 } = clauses[bracket] ?? {};
      const isTable = clause === 'from' && /^(?:from|join|,)$/i.test(tokens[bracket - 1] ?? '');
      outer.set(place, isTable ? -1 : select);
    }
  }
  return (select: number): readonly number[] => {
    const queries = [select];
    for (let next = outer.get(select); next !== undefined && next >= 0; next = outer.get(next)) queries.push(next);
    return queries;
  };
};

interface SourcePlace {
  /** The places of the first and the last part of its name. */
  readonly first: number;
  readonly last: number;
  /** The place where an alias would be: `o` in `FROM orders o`. */
  readonly alias: number;
  /** Nothing for a query within the same text: `WITH a AS (…) SELECT b FROM a`. */
  readonly source: QuerySource | undefined;
}

export const findSources = (tokens: readonly string[], clauses = readClauses(tokens)): readonly SourcePlace[] => {
  const ownQueries = new Set(tokens.filter((_, place) => isOwnQuery(tokens, place)).map(toName));
  return clauses.flatMap(({ isSource }, first) => {
    if (!isSource) return [];
    const last = findLastPart(tokens, first);
    const alias = last + (/^as$/i.test(tokens[last + 1] ?? '') ? 2 : 1);
    const name = toName(tokens[last]);
    if (last === first) return [{ first, last, alias, source: ownQueries.has(name) ? undefined : { name } }];
    const databaseName = last - first > 2 ? toName(tokens[last - 4]) : undefined;
    return [{ first, last, alias, source: { name, schemaName: toName(tokens[last - 2]), databaseName } }];
  });
};

/** `a AS (…)`, or `a (b, c) AS (…)`. */
const isOwnQuery = (tokens: readonly string[], place: number): boolean => {
  const last = tokens[place + 1] === '(' ? tokens.indexOf(')', place) : place;
  return /^as$/i.test(tokens[last + 1] ?? '') && /^(?:\(|not|materialized)$/i.test(tokens[last + 2] ?? '');
};

export interface InnerQuery {
  /** The places of its brackets. */
  readonly first: number;
  readonly last: number;
  /** The place where it gets its name. */
  readonly name: number;
}

/** The places of the inner queries that have a name: `a AS (SELECT …)`, `(SELECT …) a`, and `b` in `FROM a b`. */
export const findInnerQueries = (
  tokens: readonly string[],
  sources: readonly SourcePlace[],
): ReadonlyMap<string, InnerQuery> => {
  const isAs = (place: number): boolean => /^as$/i.test(tokens[place] ?? '');
  const queries = new Map<string, InnerQuery>();
  const open: number[] = [];
  for (const [last, token] of tokens.entries()) {
    if (token === '(') open.push(last);
    const first = token === ')' ? open.pop() : undefined;
    if (first === undefined || !/^(?:select|with)$/i.test(tokens[first + 1] ?? '')) continue;
    const name = isAs(first - 1) ? first - 2 : last + (isAs(last + 1) ? 2 : 1);
    queries.set(toName(tokens[name]), { first, last, name });
  }
  for (const { last, alias, source } of sources) {
    const query = source ? undefined : queries.get(toName(tokens[last]));
    if (query) queries.set(toName(tokens[alias]), query);
  }
  return queries;
};

/** The places of each USING, and of the columns behind it. */
export const listJoined = (tokens: readonly string[]) =>
  tokens.flatMap((token, using) => {
    if (!/^using$/i.test(token) || tokens[using + 1] !== '(') return [];
    const places = [...tokens.keys()].slice(using + 2, tokens.indexOf(')', using));
    return { using, places: places.filter((place) => tokens[place] !== ',') };
  });

/** Where queries show all columns, or those of one table: `*`, `o.*`. */
export const listStars = (tokens: readonly string[], clauses: readonly Clause[]) =>
  tokens.flatMap((token, place) => {
    const { clause, select } = clauses[place] ?? {};
    const isStar =
      token === '*' && clause === 'select' && /^(?:select|distinct|all|[,.])$/i.test(tokens[place - 1] ?? '');
    const owner = tokens[place - 1] === '.' ? toName(tokens[place - 2]) : undefined;
    return isStar ? [{ select, owner }] : [];
  });

/** The place of the last part of a dotted name. */
const findLastPart = (tokens: readonly string[], first: number): number => {
  let last = first;
  while (tokens[last + 1] === '.') last += 2;
  return last;
};

export interface Clause {
  /** The word that begins the clause. Empty in brackets, and `names` where a query names columns: `a (b, c) AS (…)`. */
  readonly clause: string;
  /** The place where the clause's query begins. */
  readonly select: number;
  /** Whether a source of the query begins here. */
  readonly isSource?: boolean;
}

/**
 * The clause of each token. Each pair of brackets has a clause of its own, since commas also separate columns, and
 * `EXTRACT(YEAR FROM day)` reads no table.
 */
export const readClauses = (tokens: readonly string[]): readonly Clause[] => {
  const outer: Clause[] = [];
  let clause = '';
  let select = 0;
  let isSourceNext = false;
  return tokens.map((token, place) => {
    const word = token.toLowerCase();
    if (word === '(') {
      outer.push({ clause, select });
      const namesColumns = /^as$/i.test(tokens[place - 2] ?? '') || isOwnQuery(tokens, place - 1);
      clause = namesColumns ? 'names' : isSourceNext ? 'from' : '';
      return { clause, select };
    }
    // `OVER (ORDER BY day)` sorts by columns, not by the query's names for them.
    const isOther = (word === 'order' && clause === '') || (word === 'from' && clause !== 'select');
    // No clause begins in `LISTAGG(name) WITHIN GROUP (ORDER BY day)`, `a IS DISTINCT FROM b` and `o.order`.
    const isInside = /^(?:within|distinct|\.)$/i.test(tokens[place - 1] ?? '');
    const isWord = clauseWords.has(word) && !isOther && !isInside;
    const isSource = isSourceNext && !isWord && word !== ')';
    if (word === ')') ({ clause, select } = outer.pop() ?? { clause: '', select });
    else if (isWord) clause = word;
    if (word === 'select') select = place;
    isSourceNext = clause === 'from' && ['from', 'join', ','].includes(word);
    return { clause, select, isSource };
  });
};

const clauseWords = new Set('select from where group having qualify window order'.split(' '));
