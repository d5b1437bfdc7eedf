import { findColumnUses } from './columnUses.ts';
import { replaceNames, toName } from './expressions.ts';
import { readClauses } from './queries.ts';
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
  const joins = findJoins(tokens, tables);
  const joined = new Set(joins.flatMap(({ columns }) => columns.map(({ place }) => place)));
  const { texts, owners } = writeConditions({ tokens, clauses }, joins);
  const listQueriesAround = createNesting({ tokens, clauses });
  // USING can't tell the new names of inner queries apart, and queries around them know the old ones.
  const joinedNames = findJoinedNames(tokens, joined);

  for (const { place, name, owner, meant } of uses) {
    if (joined.has(place)) continue;
    const around = listQueriesAround(clauses[place]?.select ?? 0);
    const having = tables.filter(({ source }) => meant.includes(source));
    const near = around.find((select) => having.some((table) => table.select === select));
    if (near === undefined) continue;
    const [table, ...others] = having.filter(({ select }) => select === near);
    const visible = new Set(around.slice(0, around.indexOf(near) + 1));
    const isShared = others.length === 0 && table && isTaken(tables, { own: table, column: name, visible });
    const merged = owner === undefined ? owners.get(`${near} ${name}`) : undefined;
    const own = merged ?? (owner === undefined && isShared ? table : undefined);

    const isRenamed = (merged ?? table)?.source.columns.get(name)?.toLowerCase() !== name;
    const keepsName = isRenamed && (merged || joinedNames.has(name)) && isShownByInnerQuery({ tokens, clauses }, place);
    const text = `${own ? `${own.written}.` : ''}${tokens[place]}${keepsName ? ` AS ${tokens[place]}` : ''}`;
    if (text !== tokens[place]) texts.set(place, text);
  }
  return texts.size === 0 ? query : replaceNames(query, (_, place) => texts.get(place)).replaceAll(conditions, writeOn);
};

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
  tokens.some(
    (token, place) =>
      token === '*' &&
      clauses[place]?.select === select &&
      clauses[place].clause === 'select' &&
      /^(?:select|distinct|all|,)$/i.test(tokens[place - 1] ?? ''),
  );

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

/** The joins with USING of which both tables are known. */
const findJoins = (tokens: readonly string[], tables: readonly Table[]): readonly Join[] =>
  tokens.flatMap((token, using): Join | readonly [] => {
    const right = tables.find(({ end }) => end === using - 1);
    if (!/^using$/i.test(token) || tokens[using + 1] !== '(' || !right) return [];
    const { select, first } = right;
    const places = [...tokens.keys()]
      .slice(using + 2, tokens.indexOf(')', using))
      .filter((place) => tokens[place] !== ',');
    const columns = places.flatMap((place): JoinedColumn | readonly [] => {
      const name = toName(tokens[place]);
      const left = tables.find((each) => each.select === select && each.first < first && each.source.columns.has(name));
      return left && right.source.columns.has(name) ? { place, name, left, right } : [];
    });
    const kind = tokens.slice(Math.max(0, first - 3), first).join(' ');
    const isWhole = columns.length === places.length;
    return isWhole ? { select, columns, isRight: /\bright\b/i.test(kind), isFull: /\bfull\b/i.test(kind) } : [];
  });

const isTorn = ({ name, left, right }: JoinedColumn): boolean => {
  const [one, other] = [left, right].map(({ source }) => source.columns.get(name)?.toLowerCase());
  return one !== other;
};

/** In small letters, the columns of the other joins with USING, which read inner queries. */
const findJoinedNames = (tokens: readonly string[], joined: ReadonlySet<number>): ReadonlySet<string> =>
  new Set(
    tokens.flatMap((token, using) => {
      if (!/^using$/i.test(token) || tokens[using + 1] !== '(' || joined.has(using + 2)) return [];
      return tokens.slice(using + 2, tokens.indexOf(')', using)).map(toName);
    }),
  );

/** Whether this is a column that an inner query shows under its own name. */
const isShownByInnerQuery = ({ tokens, clauses }: ReadQuery, place: number): boolean => {
  const { clause, select = 0 } = clauses[place] ?? {};
  const first = tokens[place - 1] === '.' ? place - 2 : place;
  return (
    clause === 'select' &&
    tokens[select - 1] === '(' &&
    /^(?:select|distinct|,)$/i.test(tokens[first - 1] ?? '') &&
    /^(?:from|,)$/i.test(tokens[place + 1] ?? '')
  );
};

interface Use {
  readonly own: Table;
  readonly column: string;
  /** The query that uses the column, and those around it up to the one that reads its table. */
  readonly visible: ReadonlySet<number>;
}

/** Whether the query could take the new name for that of another table's column. */
const isTaken = (tables: readonly Table[], { own, column, visible }: Use): boolean => {
  const name = own.source.columns.get(column)?.toLowerCase() ?? '';
  return tables.some(
    ({ select, source }) => source !== own.source && visible.has(select) && (source.names?.has(name) ?? false),
  );
};

/** Creates a function that lists a query, by its place, and the queries in whose brackets it stands. */
const createNesting = ({ tokens, clauses }: ReadQuery) => {
  const outer = new Map<number, number>();
  const open: number[] = [];
  for (const [place, token] of tokens.entries()) {
    if (token === '(') open.push(place);
    else if (token === ')') open.pop();
    else if (/^select$/i.test(token)) outer.set(place, clauses[open.at(-1) ?? -1]?.select ?? -1);
  }
  return (select: number): readonly number[] => {
    const queries = [select];
    for (let next = outer.get(select); next !== undefined && next >= 0; next = outer.get(next)) queries.push(next);
    return queries;
  };
};

const isAlias = (token = ''): boolean => /^[\p{L}_"`[]/u.test(token) && !behindTable.test(token);

const behindTable =
  /^(?:on|using|join|inner|left|right|full|outer|cross|natural|straight_join|where|group|having|order|limit|offset|fetch|for|window|qualify|union|except|intersect|minus|with|tablesample|pivot|unpivot|lateral|connect|start|set|as|asof|match_condition|end)$/i;

/** `USING (a.id = b.nr, a.x = b.x)`, which is a condition now. */
const conditions = /\busing(\s*\([^()]*=[^()]*\))/gi;
const writeOn = (_: string, list: string): string => `ON${list.replaceAll(/\s*,\s*/g, ' AND ')}`;
