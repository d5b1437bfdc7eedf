import type { DdlProperties } from '../parsedDdl.ts';
import { memoize } from '../../../common/memoize.ts';
import { readNumber } from '../../../common/readNumber.ts';
import { asExpression } from '../textLiterals.ts';
import { asDefault } from '../writing/defaults.ts';
import type { Cursor } from './cursor.ts';

/** Readers of clauses by the words that begin them. Each gives values for the model's properties. */
export type Clauses = Readonly<Record<string, Clause>>;

/** Reads the text behind the words. */
export type Clause = (cursor: Cursor) => DdlProperties;

/** Reads the clause that begins here. If two match, the one with more words counts: NOT NULL before NOT. */
export const readClause = (cursor: Cursor, clauses: Clauses): DdlProperties | undefined =>
  byFirstWord(clauses)
    .get(cursor.word)
    ?.find(([phrase]) => cursor.takes(phrase))?.[1](cursor);

/** Reads clauses up to the first token that begins none. */
export const readLeadingClauses = (cursor: Cursor, clauses: Clauses): DdlProperties => {
  const said = {};
  for (let read = readClause(cursor, clauses); read; read = readClause(cursor, clauses)) Object.assign(said, read);
  return said;
};

/** Reads the options that count, among others that nobody misses or may see. */
export const readSomeClauses = (cursor: Cursor, clauses: Clauses): DdlProperties => {
  const said = {};
  for (; !cursor.isDone; cursor.skip()) Object.assign(said, readLeadingClauses(cursor, clauses));
  return said;
};

/** Reads all clauses that are left. Each version of a database has new ones, which are passed over. */
export const readAllClauses = (cursor: Cursor, clauses: Clauses): DdlProperties => {
  const said = {};
  while (!cursor.isDone) {
    Object.assign(said, readLeadingClauses(cursor, clauses));
    if (!cursor.takes(',')) cursor.passOver();
  }
  return said;
};

export const beginsClause = (cursor: Cursor, clauses: Clauses): boolean => byFirstWord(clauses).has(cursor.word);

const byFirstWord = memoize((clauses: Clauses) =>
  Map.groupBy(
    Object.entries(clauses).toSorted(([one], [other]) => other.length - one.length),
    ([phrase]) => phrase.split(' ')[0],
  ),
);

// The kinds of clauses that the dialects' tables consist of.

export const sets =
  (values: DdlProperties): Clause =>
  () =>
    values;
export const flag = (keyword: string): Clause => sets({ [keyword]: true });
export const nothing: Clause = sets({});

/** Skips the value, which could be taken for another clause. */
export const ignored: Clause = (cursor) => {
  cursor.value();
  return {};
};

/** Clauses that nobody misses in a model, divided by "|". They have no values, unless these are `ignored`. */
export const harmless = (phrases: string, clause = nothing): Clauses =>
  Object.fromEntries(phrases.split('|').map((phrase) => [phrase, clause]));

export const text =
  (keyword: string, change = (value: string): unknown => value): Clause =>
  (cursor) => {
    const value = cursor.value();
    return value === undefined ? {} : { [keyword]: change(value) };
  };

export const capitals = (keyword: string): Clause => text(keyword, (value) => value.toUpperCase());
export const number = (keyword: string): Clause => text(keyword, readNumber);
export const toggle = (keyword: string): Clause => text(keyword, (value) => !/^(?:false|off|no|0)$/i.test(value));
export const expression =
  (keyword: string): Clause =>
  (cursor) => ({ [keyword]: cursor.expression() });

/** Some texts keep their quotes: without them, NULL would mean that there is no default. */
export const columnDefault: Clause = (cursor) => {
  let first = cursor.peek();
  while (first?.items?.length === 1) [first] = first.items;
  const value = cursor.expression();
  return { default: first?.kind === 'text' && first.value === value ? asDefault(value) : asExpression(value) };
};

/** Reads a list of names or texts in brackets, or a single one without them. */
export const names =
  (keyword: string): Clause =>
  (cursor) => {
    cursor.takes('=');
    const members = cursor.peek()?.items ? cursor.list() : [cursor];
    return { [keyword]: members.flatMap((member) => member.name() ?? []) };
  };

/** Reads further clauses in brackets: `WITH (FILLFACTOR = 80)`. */
export const inBrackets =
  (clauses: Clauses): Clause =>
  (cursor) => {
    const inside = cursor.group();
    return inside ? readAllClauses(inside, clauses) : {};
  };

/** Options whose keyword in the model is the same as in SQL. */
export const byOwnName = (kind: (keyword: string) => Clause, words: string): Clauses =>
  Object.fromEntries(words.split(' ').map((word) => [word, kind(word)]));

/** `(a = 'x', b = 'y')` as rows with these two keywords. */
export const pairs =
  (keyword: string, [nameKeyword, valueKeyword]: readonly [string, string]): Clause =>
  (cursor) => ({
    [keyword]: (cursor.peek()?.items ? cursor.list() : cursor.members()).map((member) => ({
      [nameKeyword]: member.path().join('.'),
      [valueKeyword]: member.value(),
    })),
  });

/** `(1, 5)` or `START 1 INCREMENT 5`. */
export const counter =
  (keyword: string): Clause =>
  (cursor) => {
    const [start_num, step_num] = cursor.list().map((member) => member.number());
    const { start = start_num, increment = step_num } = readLeadingClauses(cursor, counterClauses);
    return { [keyword]: { start_num: start, step_num: increment } };
  };

export const counterClauses: Clauses = {
  ...harmless('ORDER|NOORDER|CYCLE|NOCYCLE|NO CYCLE|NO CACHE|NO MINVALUE|NO MAXVALUE'),
  ...harmless('MINVALUE|MAXVALUE|CACHE', ignored),
  START: number('start'),
  'START WITH': number('start'),
  INCREMENT: number('increment'),
  'INCREMENT BY': number('increment'),
};
