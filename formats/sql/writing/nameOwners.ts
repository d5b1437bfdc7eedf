import { findColumnUses } from './columnUses.ts';
import { replaceTokens, toName } from './expressions.ts';
import { createNesting, findCombined, findSources, listJoined, listStars, readClauses } from './queries.ts';
import type { NamedSource } from './renameInQuery.ts';

/**
 * Names the tables of columns for which several tables will have the same name, and writes `USING (id)` as a condition
 * if its two sides will have different ones. Where that would change what the query shows, it stays, and scripts tell
 * that a name is missing: `SELECT *` would show the column twice, and a full join has the values of both sides.
 */
export const nameOwners = (query: string, sources: readonly NamedSource[]): string => {
  const { tokens, named, uses } = findColumnUses(query, sources);
  const clauses = readClauses(tokens);
  const tables = named.flatMap(({ first, last, alias, known }): Table | readonly [] => {
    const end = isAlias(tokens[alias]) ? alias : last;
    return known ? { first, end, select: clauses[first]?.select ?? 0, written: tokens[end] ?? '', source: known } : [];
  });
  const namesInJoins = new Set(
    listJoined(tokens).flatMap(({ places }) => places.map((place) => toName(tokens[place]))),
  );
  const innerQueries = listInnerQueries({ tokens, clauses }, namesInJoins);
  const joins = findJoins(tokens, { tables, innerQueries });
  const joined = new Set(joins.flatMap(({ columns }) => columns.map(({ place }) => place)));
  const { texts, owners } = writeConditions({ tokens, clauses }, joins);
  const listQueriesAround = createNesting(tokens, clauses);
  const combined = findCombined(tokens);
  const ownNames = new Set(tokens.map(toName));
  const tablesBySelect = Map.groupBy(tables, ({ select }) => select);
  const readSources = [...new Set(tables.map(({ source }) => source))];

  for (const { place, name, owner, meant } of uses) {
    if (joined.has(place)) continue;
    const { select = 0 } = clauses[place] ?? {};
    const around = listQueriesAround(select);
    const listMeant = (each: number) => tablesBySelect.get(each)?.filter(({ source }) => meant.includes(source)) ?? [];
    const near = around.find((each) => listMeant(each).length > 0);
    const shows = isShown({ tokens, clauses }, place);
    // Whatever reads combined queries goes on with the names of the first one: the others have names of their own.
    const namesAll = shows && combined.get(select) === select && meant.some((source) => isRenamed(source, name));
    if (near === undefined) {
      if (namesAll) texts.set(place, `${tokens[place]} AS ${tokens[place]}`);
      continue;
    }
    const [table, ...others] = listMeant(near);
    const visible = around.slice(0, around.indexOf(near) + 1).flatMap((each) => tablesBySelect.get(each) ?? []);
    const merged = owner === undefined ? owners.get(`${near} ${name}`) : undefined;
    const newName = (merged ?? table)?.source.columns.get(name)?.toLowerCase();
    // An inner query beside the table may show a column of that name.
    const isBesideName =
      newName !== name && ownNames.has(newName ?? '') && innerQueries.some((each) => each.select === near);
    const isShared = table && (isBesideName || isTaken(visible, table, name));
    const own = merged ?? (owner === undefined && others.length === 0 && isShared ? table : undefined);

    // The queries around an inner one go on with its old names where the new ones could mean something else there.
    const isUnclear =
      merged !== undefined ||
      namesInJoins.has(name) ||
      table?.source.columns.has(newName ?? '') ||
      readSources.some((source) => !source.columns.has(name) && source.names?.has(newName ?? ''));
    const keepsName = namesAll || (newName !== name && isUnclear && shows && tokens[select - 1] === '(');
    const text = `${own ? `${own.written}.` : ''}${tokens[place]}${keepsName ? ` AS ${tokens[place]}` : ''}`;
    if (text !== tokens[place]) texts.set(place, text);
  }
  return texts.size === 0
    ? query
    : replaceTokens(query, (_, place) => texts.get(place)).replaceAll(conditions, writeOn);
};

const isRenamed = (source: NamedSource | undefined, column: string): boolean =>
  (source?.columns.get(column)?.toLowerCase() ?? column) !== column;

interface ReadQuery {
  readonly tokens: readonly string[];
  readonly clauses: ReturnType<typeof readClauses>;
}

/**
 * The conditions of joins whose columns get different names, by the places of these, and the tables that have the values
 * which such a join has shown, by their queries and names.
 */
const writeConditions = (read: ReadQuery, joins: readonly Join[]) => {
  const { tokens } = read;
  const torn = new Set(joins.flatMap(({ select, columns }) => (columns.some(isTorn) ? select : [])));
  const isFixed = (select: number): boolean =>
    showsAll(read, select) || joins.some((join) => join.select === select && join.isFull);
  const texts = new Map<number, string>();
  const owners = new Map<string, Table>();
  for (const { select, columns, isRight } of joins) {
    if (!torn.has(select) || isFixed(select)) continue;
    for (const { place, name, left, right } of columns) {
      const before = owners.get(`${select} ${name}`) ?? left;
      texts.set(place, `${before.written}.${tokens[place]} = ${right.written}.${tokens[place]}`);
      owners.set(`${select} ${name}`, isRight ? right : before);
    }
  }
  return { texts, owners };
};

const showsAll = ({ tokens, clauses }: ReadQuery, select: number): boolean =>
  listStars(tokens, clauses).some((star) => star.select === select && star.owner === undefined);

interface Table {
  /** The places of the first part of its name, and of the name by which the query calls it. */
  readonly first: number;
  readonly end: number;
  readonly select: number;
  readonly written: string;
  readonly source: NamedSource;
}

interface JoinedColumn {
  readonly place: number;
  readonly name: string;
  readonly left: Table;
  readonly right: Table;
}

interface Join {
  readonly select: number;
  readonly columns: readonly JoinedColumn[];
  readonly isRight: boolean;
  readonly isFull: boolean;
}

interface Joinable {
  readonly tables: readonly Table[];
  /** Inner queries keep the names of what is joined. */
  readonly innerQueries: readonly Table[];
}

/** The joins with USING of which both sides are known. */
const findJoins = (tokens: readonly string[], { tables, innerQueries }: Joinable): readonly Join[] =>
  listJoined(tokens).flatMap(({ using, places }): Join | readonly [] => {
    const right = [...tables, ...innerQueries].find(({ end }) => end === using - 1);
    if (!right) return [];
    const { select, first } = right;
    const before = [...tables, ...innerQueries].filter((each) => each.select === select && each.first < first);
    const columns = places.flatMap((place): JoinedColumn | readonly [] => {
      const name = toName(tokens[place]);
      const left = before.find(({ source }) => source.columns.has(name));
      return left && right.source.columns.has(name) ? { place, name, left, right } : [];
    });
    const kind = tokens.slice(Math.max(0, first - 3), first).join(' ');
    const isWhole = columns.length === places.length;
    return isWhole ? { select, columns, isRight: /\bright\b/i.test(kind), isFull: /\bfull\b/i.test(kind) } : [];
  });

/** The places where a query reads one of its own: `FROM a`, after `WITH a AS (…)`, and `FROM (SELECT …) a`. */
const listInnerQueries = (read: ReadQuery, namesInJoins: ReadonlySet<string>): readonly Table[] => {
  const { tokens, clauses } = read;
  const sources = findSources(tokens, clauses);
  const columns = new Map([...namesInJoins].map((name) => [name, name]));
  const source = { old: { name: '' }, now: { name: '' }, columns };
  const open: number[] = [];
  const inBrackets = tokens.flatMap((token, last): Table | readonly [] => {
    if (token === '(') open.push(last);
    const first = token === ')' ? (open.pop() ?? 0) : undefined;
    if (first === undefined || !/^select$/i.test(tokens[first + 1] ?? '') || showsAll(read, first + 1)) return [];
    const end = last + (/^as$/i.test(tokens[last + 1] ?? '') ? 2 : 1);
    const { clause, select = 0 } = clauses[last] ?? {};
    return clause === 'from' && isAlias(tokens[end]) ? { first, end, select, written: tokens[end] ?? '', source } : [];
  });
  const named = sources.flatMap(({ first, last, alias, source: table }): Table | readonly [] => {
    const end = isAlias(tokens[alias]) ? alias : last;
    return table ? [] : { first, end, select: clauses[first]?.select ?? 0, written: tokens[end] ?? '', source };
  });
  return [...inBrackets, ...named];
};

const isTorn = ({ name, left, right }: JoinedColumn): boolean => {
  const [one, other] = [left, right].map(({ source }) => source.columns.get(name)?.toLowerCase());
  return one !== other;
};

/** Whether this is a column that its query shows under its own name. */
const isShown = ({ tokens, clauses }: ReadQuery, place: number): boolean => {
  const first = tokens[place - 1] === '.' ? place - 2 : place;
  return (
    clauses[place]?.clause === 'select' &&
    /^(?:select|distinct|,)$/i.test(tokens[first - 1] ?? '') &&
    /^(?:from|,)$/i.test(tokens[place + 1] ?? '')
  );
};

/**
 * Whether the query could take the new name of a column for that of another table's.
 * @param visible the tables of the query that uses the column, and of those around it up to the one that reads its table
 */
const isTaken = (visible: readonly Table[], own: Table, column: string): boolean => {
  const name = own.source.columns.get(column)?.toLowerCase() ?? '';
  return visible.some(({ source }) => source !== own.source && (source.names?.has(name) ?? false));
};

export const isAlias = (token = ''): boolean => /^[\p{L}_"`[]/u.test(token) && !behindTable.test(token);

const behindTable =
  /^(?:on|using|join|inner|left|right|full|outer|cross|natural|straight_join|where|group|having|order|limit|offset|fetch|for|window|qualify|union|except|intersect|minus|with|tablesample|pivot|unpivot|lateral|connect|start|set|as|asof|match_condition|end)$/i;

/** `USING (a.id = b.nr, a.x = b.x)`, which is a condition now. */
const conditions = /\busing(\s*\([^()]*=[^()]*\))/gi;
const writeOn = (_: string, list: string): string => `ON${list.replaceAll(/\s*,\s*/g, ' AND ')}`;
