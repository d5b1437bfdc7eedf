import { memoize } from '../../../common/memoize.ts';
import { isEqual } from '../../../common/records.ts';
import { replaceNames, splitIntoTokens, toName } from './expressions.ts';
import { findInnerQueries, findSources, listJoined, type QuerySource, readClauses } from './queries.ts';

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
    clauses[place]?.clause === 'names' || /^as$/i.test(tokens[place - 1] ?? '');
  const labels = new Set(tokens.filter((_, place) => isLabel(place)).map(toName));
  const places = findSources(tokens, clauses);
  const innerQueries = findInnerQueries(tokens, places);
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

  const uses = [...clauses.entries()].flatMap(([place, { clause, select }]): ColumnUse<Source> | readonly [] => {
    const name = toName(tokens[place]);
    // SQL Server has methods on columns: `o.notes.value('…')`. But `sales.total(id)` is a function of a schema.
    const isColumn = tokens[place - 1] === '.' || xmlMethods.has(toName(tokens[place + 2]));
    const hasMethod = isColumn && tokens[place + 3] === '(' && tables.every((table) => table.name !== name);
    if (done.has(place) || isLabel(place) || (tokens[place + 1] === '.' && !hasMethod)) return [];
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
    if (owners.length === 0 && labels.has(name) && (!near || clause === 'order')) return [];
    const meant = near ?? found.filter((table) => table.select !== select);
    return { place, name, owner, isOfInnerQuery, meant: meant.map(({ known }) => known) };
  });
  return { tokens, named, uses };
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
