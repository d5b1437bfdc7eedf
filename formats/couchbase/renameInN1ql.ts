import { splitTokens, toName } from './splitTokens.ts';
import { quoteName } from './writeIndexes.ts';

/** @param names the old path to a field in its document. Nothing if it has the same path now */
export type GetNewPath = (names: readonly string[]) => readonly string[] | undefined;

/** The present path. Names below a field that isn't known stay as they are. */
export const renameNames = (names: readonly string[], getNewPath: GetNewPath): readonly string[] => {
  for (let length = names.length; length > 0; length -= 1) {
    const renamed = getNewPath(names.slice(0, length));
    if (renamed) return [...renamed, ...names.slice(length)];
  }
  return names;
};

/** Renames fields in an expression, also those that are reached by a variable for the items of an array. */
export const renameInN1ql = (expression: string, getNewPath: GetNewPath): string => {
  const tokens = [...splitTokens(expression)];
  const chains = findChains(tokens);
  const sources = new Map(
    chains.flatMap((chain, index) => {
      const source = chains[index + 1];
      return chain.isVariable && source ? [[chain.names[0] ?? '', source] as const] : [];
    }),
  );
  /** The array that the variable at the beginning of a path runs through. */
  const findSource = ({ names: [head = ''] }: Chain, passed: ReadonlySet<Chain>): readonly string[] | undefined => {
    const source = sources.get(head);
    if (!source || passed.has(source)) return undefined;
    const above = findSource(source, new Set([...passed, source]));
    return above ? [...above, ...source.names.slice(1)] : source.names;
  };

  for (const chain of chains) {
    const above = findSource(chain, new Set([chain]));
    const written = renameChain(chain, above, getNewPath);
    for (const [index, names] of written.entries()) {
      const place = chain.places[index] ?? 0;
      const isSame = names.length === 1 && names[0] === chain.names[index];
      if (!isSame) tokens[place] = names.map((name) => writeName(name, tokens[place])).join('.');
      // The dot behind a name that is left out.
      if (names.length === 0) tokens[tokens.indexOf('.', place)] = '';
    }
  }
  return tokens.join('');
};

/**
 * What stands at the place of each name now: several names where the field has moved into a document, none where it has
 * left one.
 */
const renameChain = (
  { names, hasIndexes }: Chain,
  above: readonly string[] | undefined,
  getNewPath: GetNewPath,
): readonly (readonly string[])[] => {
  const unchanged = names.map((name) => [name]);
  const written: (readonly string[])[] = above ? [[names[0] ?? '']] : [];
  let last = above ? renameNames(above, getNewPath) : [];
  for (let index = written.length; index < names.length; index += 1) {
    const path = renameNames([...(above ?? []), ...names.slice(above ? 1 : 0, index + 1)], getNewPath);
    const isBelow = last.every((name, place) => path[place] === name) && path.length > last.length;
    // The field has left the array that the variable runs through, or one of which the path takes an item.
    if (!isBelow && (above || hasIndexes)) return unchanged;
    if (!isBelow) written.fill([]);
    written.push(isBelow ? path.slice(last.length) : path);
    last = path;
  }
  return written;
};

/** A path within a document: `address.city`, `schedule[0].day`. */
interface Chain {
  readonly names: readonly string[];
  /** The places of these names among the tokens. */
  readonly places: readonly number[];
  /** Whether a variable is declared, as in `FOR flight IN schedule`. */
  readonly isVariable: boolean;
  /** Whether there is an index among the names: `schedule[0].day`. */
  readonly hasIndexes: boolean;
}

const findChains = (tokens: readonly string[]): readonly Chain[] => {
  const places = tokens.flatMap((token, place) => (/^(?:\s|--|\/\*)/.test(token) ? [] : [place]));
  const read = (at: number): string => tokens[places[at] ?? -1] ?? '';
  const isName = (at: number): boolean => /^[`\p{L}_$]/u.test(read(at));
  const isWord = (at: number, words: ReadonlySet<string>): boolean => words.has(read(at).toUpperCase());

  return places.flatMap((_, start) => {
    if (!isName(start) || isWord(start, keywords) || read(start - 1) === '.') return [];

    const own = [start];
    let end = start + 1;
    while (read(end) === '[' || (read(end) === '.' && isName(end + 1))) {
      if (read(end) === '.') own.push(end + 1);
      end = read(end) === '.' ? end + 2 : findClosing(read, end);
    }
    // The name belongs to a function.
    if (read(end) === '(') return [];

    const isVariable = isWord(end, new Set(['IN', 'WITHIN'])) && isWord(start - 1, declaring);
    const names = own.map((at) => toName(read(at)));
    const hasIndexes = own.length > 0 && (own.at(-1) ?? 0) - start > 2 * (own.length - 1);
    return [{ names, places: own.map((at) => places[at] ?? 0), isVariable, hasIndexes }];
  });
};

/** The place behind the bracket that closes the given one. */
const findClosing = (read: (at: number) => string, start: number): number => {
  let depth = 0;
  for (let at = start; read(at); at += 1) {
    if (read(at) === '[') depth += 1;
    if (read(at) === ']') depth -= 1;
    if (depth === 0) return at + 1;
  }
  return Infinity;
};

const writeName = (name: string, old = ''): string =>
  old.startsWith('`') || !/^[a-z_]\w*$/i.test(name) || keywords.has(name.toUpperCase()) ? quoteName(name) : name;

const declaring: ReadonlySet<string> = new Set(['FOR', 'ANY', 'SOME', 'EVERY', ',', ':']);

/** Keywords that occur in expressions. */
const keywords: ReadonlySet<string> = new Set(
  `ALL AND ANY ARRAY AS ASC BETWEEN BY CASE DESC DISTINCT ELSE END ESCAPE EVERY EXISTS FALSE FIRST FOR FROM IN INCLUDE IS
  KEY LIKE MISSING NOT NULL OBJECT OR SATISFIES SELECT SELF SOME THEN TRUE UNKNOWN VALUED WHEN WHERE WITHIN`.split(
    /\s+/,
  ),
);
