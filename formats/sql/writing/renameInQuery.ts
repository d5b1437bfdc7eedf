import { isEqual } from '../../../common/records.ts';
import { quoteLike, replaceNames, splitIntoTokens, toName } from './expressions.ts';
import { findInnerQueries, findSources, type QuerySource, readClauses } from './queries.ts';

/** A table or view that a query reads. */
export interface NamedSource {
  /** The name in the query. */
  readonly old: QuerySource;
  /** The new name. It has no schema if the query needs none. */
  readonly now: QuerySource;
  /** The new names of all columns, by their old ones in small letters. */
  readonly columns: ReadonlyMap<string, string>;
}

/** Renames tables and columns in a query. A name that may mean several things stays as it is. */
export const renameInQuery = (query: string, sources: readonly NamedSource[]): string => {
  const tokens = splitIntoTokens(query);
  const clauses = readClauses(tokens);
  const newNames = new Map<number, string>();
  const rename = (place: number, name = ''): void => {
    if (name && name.toLowerCase() !== toName(tokens[place])) newNames.set(place, quoteLike(query, name));
  };
  const renameSource = (first: number, last: number, { schemaName, name }: QuerySource): void => {
    rename(last, name);
    if (last > first && schemaName) rename(last - 2, schemaName);
    else if (schemaName) newNames.set(last, `${quoteLike(query, schemaName)}.${quoteLike(query, name)}`);
    else for (let place = first; place < last; place += 1) newNames.set(place, '');
  };

  const isLabel = (place: number): boolean =>
    clauses[place]?.clause === 'names' || /^as$/i.test(tokens[place - 1] ?? '');
  const labels = new Set(tokens.filter((_, place) => isLabel(place)).map(toName));
  const places = findSources(tokens, clauses);
  const innerQueries = findInnerQueries(tokens, places);
  const done = new Set<number>();
  const tables = places.flatMap(({ first, last, alias, source }) => {
    done.add(last).add(alias);
    if (!source) return [];
    const named = sources.find(({ old }) => isEqual(old, source));
    if (named) renameSource(first, last, named.now);
    if (toName(tokens[alias]) === source.name) rename(alias, named?.now.name);
    return [source.name, toName(tokens[alias])].map((name) => ({ name, named, first, select: clauses[first]?.select }));
  });

  for (const [place, { clause, select }] of clauses.entries()) {
    const name = toName(tokens[place]);
    // SQL Server has methods on columns: `o.notes.value('…')`. But `sales.total(id)` is a function of a schema.
    const isColumn = tokens[place - 1] === '.' || xmlMethods.has(toName(tokens[place + 2]));
    const hasMethod = isColumn && tokens[place + 3] === '(' && tables.every((table) => table.name !== name);
    if (done.has(place) || isLabel(place) || (tokens[place + 1] === '.' && !hasMethod)) continue;
    const owner = tokens[place - 1] === '.' ? toName(tokens[place - 2]) : undefined;
    const owners = tables.filter((table) => table.name === owner);
    const having = owners.length > 0 ? owners : tables.filter(({ named }) => named?.columns.has(name));
    // `a.b` may be a column of an inner query. Such a column can also be named without its owner.
    const inner = owner === undefined ? undefined : innerQueries.get(owner);
    const inside = having.filter(({ first }) => inner && first > inner.first && first < inner.last);
    const found = inside.length > 0 ? inside : having;
    const { near = [], far = [] } = Object.groupBy(found, (table) => (table.select === select ? 'near' : 'far'));
    const meant = near.length > 0 && (owner === undefined || owners.length > 0) ? near : far;
    if (owners.length === 0 && labels.has(name) && (meant === far || clause === 'order')) continue;

    rename(place, findOnly(meant.flatMap(({ named }) => named?.columns.get(name) ?? [])));
    const source = findOnly(meant.map(({ named }) => named));
    const first = tokens[place - 3] === '.' ? place - 4 : place - 2;
    if (source && source.old.name === owner)
      renameSource(first, place - 2, first < place - 2 ? source.now : { name: source.now.name });
  }
  return replaceNames(query, (_, place) => newNames.get(place));
};

const xmlMethods: ReadonlySet<string> = new Set(['exist', 'nodes', 'query', 'value']);

const findOnly = <Value>(values: readonly Value[]): Value | undefined => {
  const [first, ...others] = new Set(values);
  return others.length === 0 ? first : undefined;
};
