import { memoize, memoizeFew } from '../../../common/memoize.ts';
import { isEqual } from '../../../common/records.ts';
import { listColumnPlaces, replaceNames, splitIntoTokens, toName } from './expressions.ts';
import {
  type Clause,
  createNesting,
  findCombined,
  findInnerQueries,
  findSources,
  type InnerQuery,
  listJoined,
  listStars,
  type QuerySource,
  readClauses,
} from './queries.ts';

/** A table or view that a query reads. */
export interface KnownSource<Column = unknown> {
  /** The name in the query. */
  readonly old: QuerySource;
  /** What is known of its columns, by their names in small letters. */
  readonly columns: ReadonlyMap<string, Column>;
}

/** A name in a query that may be that of a column. */
export interface ColumnUse<Source> {
  readonly place: number;
  readonly name: string;
  /** In small letters, what stands before the dot: `o` in `o.id`. */
  readonly owner: string | undefined;
  /** Whether that is a query within the same text, which may have the name of a table that it reads. */
  readonly isOfInnerQuery: boolean;
  /** Where the query may find the column. Nothing stands for a source that isn't known. */
  readonly meant: readonly (Source | undefined)[];
}

/** Finds for each name in a query which of its sources may have a column of that name there. */
export const findColumnUses = <Source extends KnownSource>(query: string, sources: readonly Source[]) => {
  const tokens = splitIntoTokens(query);
  const clauses = readClauses(tokens);
  const isLabel = (place: number): boolean =>
    clauses[place]?.clause === 'names' ||
    /^as$/i.test(tokens[place - 1] ?? '') ||
    (clauses[place]?.clause === 'select' && isNameBehindValue(tokens, place));
  const labels = Map.groupBy(
    [...tokens.keys()].filter(isLabel).map((place) => ({ place, ...clauses[place] })),
    ({ place }) => toName(tokens[place]),
  );
  const places = findSources(tokens, clauses);
  const innerQueries = findInnerQueries(tokens, places);
  const listRead = createReading({ clauses, places, innerQueries, tokens });
  const listQueriesAround = createNesting(tokens, clauses);
  const outerBrackets = findOuterBrackets(tokens);
  const combined = findCombined(tokens);
  const columnPlaces = listColumnPlaces(query);
  const namesOfQueries = [...innerQueries.values()].map(({ name }) => name);
  const done = new Set([...places.flatMap(({ last, alias }) => [last, alias]), ...namesOfQueries]);
  const named = places.flatMap(({ source, ...place }) =>
    source ? { ...place, source, known: sources.find(({ old }) => isEqual(old, source)) } : [],
  );
  const tables = named.flatMap(({ first, alias, source, known }) =>
    [source.name, toName(tokens[alias])].map((name) => ({ name, known, first, select: clauses[first]?.select })),
  );
  // A query of a hundred kilobytes may read thousands of tables, so that no name looks at all of them.
  const tablesByName = Map.groupBy(tables, (table) => table.name);
  const tablesByColumn = new Map<string, typeof tables>();
  const findHaving = (column: string): typeof tables => {
    const having = tablesByColumn.get(column) ?? tables.filter(({ known }) => known?.columns.has(column));
    tablesByColumn.set(column, having);
    return having;
  };
  const groupBySelect = memoize((some: typeof tables) => Map.groupBy(some, ({ select }) => select));
  const listReadBy = memoizeFew((select: number) => listRead(select));
  const withUnknown = new Set(named.flatMap(({ first, known }) => (known?.columns.size ? [] : clauses[first]?.select)));
  /** A query that finds a column in none of its tables, nor in its inner queries, looks in those around it. */
  const findAround = (found: typeof tables, select: number): typeof tables => {
    for (const query of listQueriesAround(select)) {
      const read = listReadBy(query);
      const isRead = (at: number): boolean => read.some(({ first, last }) => at > first && at < last);
      const inside = read.length > 0 ? found.filter(({ first }) => isRead(first)) : [];
      const meant = [...(groupBySelect(found).get(query) ?? []), ...inside];
      // A table whose columns nobody knows may have it.
      if (meant.length > 0 || withUnknown.has(query)) return meant;
    }
    return [];
  };

  const uses = [...clauses.entries()].flatMap(([place, { clause, select }]): ColumnUse<Source> | readonly [] => {
    const name = toName(tokens[place]);
    // SQL Server has methods on columns: `o.notes.value('…')`. But `sales.total(id)` is a function of a schema.
    const isColumn = tokens[place - 1] === '.' || xmlMethods.has(toName(tokens[place + 2]));
    const hasMethod = isColumn && tokens[place + 3] === '(' && tables.every((table) => table.name !== name);
    if (done.has(place) || isLabel(place) || !columnPlaces.has(place) || (tokens[place + 1] === '.' && !hasMethod))
      return [];
    const owner = tokens[place - 1] === '.' ? toName(tokens[place - 2]) : undefined;
    // `a.b` may be a column of an inner query. Such a column can also be named without its owner.
    const inner = owner === undefined ? undefined : innerQueries.get(owner);
    const isInside = (at: number): boolean => inner !== undefined && at > inner.first && at < inner.last;
    const namesakes = (owner !== undefined && tablesByName.get(owner)) || [];
    const isOfInnerQuery = inner !== undefined && !isInside(place) && namesakes.every((each) => each.select !== select);
    const owners = isOfInnerQuery ? [] : namesakes;
    const having = owners.length > 0 ? owners : findHaving(name);
    const inside = inner ? having.filter(({ first }) => isInside(first)) : [];
    const found = inside.length > 0 ? inside : having;
    const near = owner === undefined || owners.length > 0 ? groupBySelect(found).get(select) : undefined;
    // A query names its columns for its own ORDER BY, and for the queries around it.
    const sameLabels = (owners.length === 0 && labels.get(name)) || [];
    const isOwn = (label: Partial<Clause>): boolean =>
      label.clause !== 'names' && outerBrackets[label.select ?? 0] === outerBrackets[select];
    // Combined queries are sorted by the names that the first one gives, behind the last one.
    const first = combined.get(select) ?? select;
    const sortsAll = first !== select && outerBrackets[first] === outerBrackets[select];
    if (clause === 'order' && (sortsAll || sameLabels.some(isOwn))) return [];
    if (!near && sameLabels.length > 0) {
      const read = listRead(inner ?? select);
      const isRead = (at: number): boolean => read.some(({ first, last }) => at > first && at < last);
      const isShown = (label: (typeof sameLabels)[number]): boolean =>
        label.clause === 'names' ||
        (isRead(label.place) && (combined.get(label.select ?? 0) ?? label.select) === label.select);
      if (sameLabels.some(isShown) || !found.some(({ first }) => isRead(first))) return [];
    }
    const meant =
      near ?? (owner === undefined ? findAround(found, select) : found.filter((table) => table.select !== select));
    return { place, name, owner, isOfInnerQuery, meant: meant.map(({ known }) => known) };
  });
  return { tokens, named, uses };
};

/** Whether a column of the list gets its name here, without an AS: `o.tax total`. */
const isNameBehindValue = (tokens: readonly string[], place: number): boolean => {
  const [first = '', before = '', , next = ','] = tokens.slice(Math.max(0, place - 2), place + 2);
  const endsValue = /[\p{L}\p{N}_"'`\])]$/u.test(before) && !opensValue.test(before) && !/^top$/i.test(first);
  return place > 1 && endsValue && /^(?:,|\)|from|into)$/i.test(next) && /^[\p{L}_"`[]/u.test(tokens[place] ?? '');
};

const opensValue =
  /^(?:select|distinct|all|top|percent|and|or|not|case|when|then|else|in|is|like|between|escape|interval)$/i;

interface ReadSources {
  readonly tokens: readonly string[];
  readonly clauses: readonly Clause[];
  readonly places: ReturnType<typeof findSources>;
  readonly innerQueries: ReadonlyMap<string, InnerQuery>;
}

/** Creates a function that lists the inner queries which a query reads, also through others. */
const createReading = ({ tokens, clauses, places, innerQueries }: ReadSources) => {
  const inBrackets = Map.groupBy(new Set(innerQueries.values()), ({ first }) =>
    clauses[first]?.clause === 'from' ? clauses[first].select : undefined,
  );
  const byName = places.flatMap(({ first, last, source }) => {
    const query = source ? undefined : innerQueries.get(toName(tokens[last]));
    return query ? { first, query } : [];
  });
  const addRead = (query: InnerQuery, known: Set<InnerQuery>): void => {
    if (known.has(query)) return;
    known.add(query);
    for (const each of byName) if (each.first > query.first && each.first < query.last) addRead(each.query, known);
  };
  return (reader: InnerQuery | number): readonly InnerQuery[] => {
    const own = byName.filter(({ first }) => clauses[first]?.select === reader).map(({ query }) => query);
    const read = new Set<InnerQuery>();
    for (const query of typeof reader === 'number' ? [...own, ...(inBrackets.get(reader) ?? [])] : [reader])
      addRead(query, read);
    return [...read];
  };
};

/** For each token, the place of the bracket around it. */
const findOuterBrackets = (tokens: readonly string[]): readonly (number | undefined)[] => {
  const open: number[] = [];
  return tokens.map((token, place) => {
    if (token === ')') open.pop();
    const outer = open.at(-1);
    if (token === '(') open.push(place);
    return outer;
  });
};

const xmlMethods: ReadonlySet<string> = new Set(['exist', 'nodes', 'query', 'value']);

/** The columns that a query uses, and of which something is true wherever the query may find them. */
export const filterUsedColumns = <Column>(
  query: string,
  sources: readonly KnownSource<Column>[],
  isTrue: (column: Column) => boolean,
): readonly Column[] => {
  if (!sources.some(({ columns }) => [...columns.values()].some(isTrue))) return [];

  const { tokens, named, uses } = findColumnUses(query, sources);
  const rightTables = new Map(
    listJoined(tokens).flatMap(({ using, places }) => {
      const right = named.findIndex(({ last, alias }) => last === using - 1 || alias === using - 1);
      return right === -1 ? [] : places.map((place) => [place, right] as const);
    }),
  );
  const found = new Map<number, readonly Column[]>();
  for (const { place, name, meant } of uses) {
    const right = rightTables.get(place);
    const listMeant = (tables: typeof named) => tables.flatMap(({ known }) => (meant.includes(known) ? [known] : []));
    // Both sides of a join must have the columns of its USING.
    const sides = right === undefined ? [meant] : [named.slice(right, right + 1), named.slice(0, right)].map(listMeant);
    for (const side of sides) {
      const columns = side.flatMap((source) => source?.columns.get(name) ?? []);
      if (columns.length === side.length && columns.every(isTrue) && columns.length > 0) found.set(place, columns);
    }
  }
  const used = new Set<Column>();
  // Functions and types may have the names of columns.
  replaceNames(query, (_, place) => {
    const [column] = found.get(place) ?? [];
    if (column !== undefined) used.add(column);
    return undefined;
  });
  return [...used];
};

/**
 * The names of the columns that a query reads of each source, in small letters, and `*` where it shows all of them. A name
 * whose table isn't certain counts for all.
 */
export const listReadColumns = <Source extends KnownSource>(
  query: string,
  sources: readonly Source[],
): ReadonlyMap<Source, ReadonlySet<string>> => {
  const { tokens, named, uses } = findColumnUses(query, sources);
  const clauses = readClauses(tokens);
  const read = new Map(sources.map((source) => [source, new Set<string>()]));
  const add = (meant: readonly (Source | undefined)[], name: string): void => {
    for (const source of meant) if (source) read.get(source)?.add(name);
  };
  for (const { name, meant } of uses) add(meant.length > 0 ? meant : sources, name);
  for (const { select, owner } of listStars(tokens, clauses)) {
    const shown = named.filter(({ first, last, alias }) => {
      const isMeant = owner === undefined || [last, alias].some((place) => toName(tokens[place]) === owner);
      return clauses[first]?.select === select && isMeant;
    });
    add(
      shown.map(({ known }) => known),
      '*',
    );
  }
  return read;
};
