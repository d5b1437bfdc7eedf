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
  const isFixed = (select: number): boolean =>
    joins.some((join) => join.select === select && join.isFull) ||
    tokens.some((token, place) => {
      const { clause, select: own } = clauses[place] ?? {};
      return (
        token === '*' &&
        own === select &&
        clause === 'select' &&
        /^(?:select|distinct|all|,)$/i.test(tokens[place - 1] ?? '')
      );
    });
  const torn = new Set(
    joins.flatMap(({ select, columns }) => (columns.some(isTorn) && !isFixed(select) ? select : [])),
  );

  const listQueriesAround = createNesting(tokens, clauses);
  const texts = new Map<number, string>();
  const owners = new Map<string, Table>();
  const joined = joins.flatMap(({ columns }) => columns.map(({ place }) => place));
  for (const { select, columns, isRight } of joins.filter((join) => torn.has(join.select))) {
    for (const { place, name, left, right } of columns) {
      const key = `${select} ${name}`;
      const before = owners.get(key) ?? left;
      texts.set(place, `${before.written}.${tokens[place]} = ${right.written}.${tokens[place]}`);
      owners.set(key, isRight ? right : before);
    }
  }
  // Queries around an inner one know its columns by their old names, and USING can't tell two new ones apart.
  const isNeeded = findJoinedNames(tokens, joined);
  const keepName = (place: number, text: string, table: Table | undefined): string => {
    const name = toName(tokens[place]);
    const isRenamed = table?.source.columns.get(name)?.toLowerCase() !== name;
    return table && isRenamed && isShownByInnerQuery(tokens, clauses, place) ? `${text} AS ${tokens[place]}` : text;
  };
  for (const { place, name, owner, meant } of uses) {
    if (joined.includes(place)) continue;
    if (owner !== undefined) {
      const text = tokens[place] ?? '';
      const kept = isNeeded.has(name)
        ? keepName(
            place,
            text,
            tables.find(({ source }) => meant.includes(source)),
          )
        : text;
      if (kept !== text) texts.set(place, kept);
      continue;
    }
    const around = listQueriesAround(clauses[place]?.select ?? 0);
    const having = tables.filter(({ source }) => meant.includes(source));
    const near = around.find((select) => having.some((table) => table.select === select));
    const [table, ...others] = near === undefined ? having : having.filter(({ select }) => select === near);
    const merged = table && owners.get(`${table.select} ${name}`);
    if (near === undefined) continue;
    const visible = new Set(around.slice(0, around.indexOf(near) + 1));
    const isShared = others.length === 0 && table && isTaken(tables, { own: table, column: name, visible });
    const own = merged ?? (isShared ? table : undefined);
    const text = `${own ? `${own.written}.` : ''}${tokens[place]}`;
    const kept = merged || isNeeded.has(name) ? keepName(place, text, merged ?? table) : text;
    if (kept !== tokens[place]) texts.set(place, kept);
  }
  return texts.size === 0 ? query : replaceNames(query, (_, place) => texts.get(place)).replaceAll(conditions, writeOn);
};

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
const findJoinedNames = (tokens: readonly string[], joined: readonly number[]): ReadonlySet<string> =>
  new Set(
    tokens.flatMap((token, using) => {
      if (!/^using$/i.test(token) || tokens[using + 1] !== '(' || joined.includes(using + 2)) return [];
      return tokens.slice(using + 2, tokens.indexOf(')', using)).map(toName);
    }),
  );

/** Whether this is a column that an inner query shows under its own name. */
const isShownByInnerQuery = (
  tokens: readonly string[],
  clauses: ReturnType<typeof readClauses>,
  place: number,
): boolean => {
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
const createNesting = (tokens: readonly string[], clauses: ReturnType<typeof readClauses>) => {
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
