import { splitIntoTokens, toName } from './expressions.ts';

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

/** The names that a query gives by `AS`. */
export const findAliasesAfterAs = (query: string): ReadonlySet<string> => {
  const tokens = splitIntoTokens(query);
  return new Set(tokens.filter((_, place) => /^as$/i.test(tokens[place - 1] ?? '')).map(toName));
};

/** What can stand before the columns of a table, with the table's name: `o` and `orders` in `FROM orders o`. */
export const findTablesByAlias = (query: string): ReadonlyMap<string, string> => {
  const tokens = splitIntoTokens(query);
  return new Map(
    findSourcePlaces(tokens).flatMap((first) => {
      const last = findLastPart(tokens, first);
      const name = toName(tokens[last]);
      const alias = tokens[last + (/^as$/i.test(tokens[last + 1] ?? '') ? 2 : 1)];
      return [
        [name, name],
        [toName(alias), name],
      ];
    }),
  );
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
