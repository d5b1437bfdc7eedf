/*
 * Links select items to the tables they come from, through any depth of nested queries. `combine`
 * builds the result of one query, and `asSource` prepares it for the query around it, whose own
 * `combine` then replaces references by the inner items. Inner queries must therefore be finished
 * before outer ones, and each lookup goes just one level down. Items are copied, not changed,
 * because several outer queries may share the same inner one.
 */
import { uniqueByContent } from '../../../common/records.ts';
import {
  type ColumnItem,
  type FromItem,
  type SelectItem,
  type SelectStatementAst,
  isColumn,
  mostColumns,
} from './selectStatement.ts';

/** The source of a query: a table, or another query with a name. */
export type Source = FromItem | QuerySource;

export interface QuerySource {
  readonly alias?: string;
  readonly query: SelectStatementAst;
}

/**
 * `columns` are names by position, as in `(SELECT …) AS d (x, y)`.
 */
interface NamedQuery extends QuerySource {
  readonly columns?: readonly string[];
}

interface QueryParts {
  readonly sources: readonly Source[];
  readonly items: readonly SelectItem[];
}

/** Finds the tables behind columns that come from inner queries. */
export const combine = ({ sources, items }: QueryParts): SelectStatementAst => ({
  // Aliases are only valid within their query, and other queries may use the same ones.
  from: uniqueByContent(
    sources.flatMap((source) => (isQuery(source) ? source.query.from.map(withoutAlias) : [source])),
  ),
  selectItems: items.flatMap((item) => (isColumn(item) ? resolve(item, sources) : [item])).slice(0, mostColumns),
});

/**
 * A query as seen from outside, without its aliases. `columns` may rename its columns. For a list of values or a
 * function, nothing else is known.
 */
export const asSource = ({ alias, query, columns = [] }: NamedQuery): QuerySource => {
  const given = query.selectItems.length > 0 ? query.selectItems : columns.map((expression) => ({ expression }));
  // This needs the aliases in `query.from`, which `combine` drops for the outer query.
  const items = given.flatMap<SelectItem>((item) => (isColumn(item) ? withTableNames(item, query.from) : [item]));
  // A star stands for an unknown number of columns, so positions can't be matched and the given
  // names are ignored. If there are fewer names than items, the remaining items keep theirs.
  const hasStar = items.some(isStar);
  const selectItems = items.map((item, position) => {
    const column = hasStar ? undefined : columns[position];
    return column === undefined ? item : renamed(item, column);
  });
  return { ...(alias !== undefined && { alias }), query: { from: query.from, selectItems } };
};

/** The items without the columns of these names. */
export const without = (items: readonly SelectItem[], names: readonly string[] = []): readonly SelectItem[] =>
  names.length === 0
    ? items
    : items.flatMap((item) => {
        // A star can't drop a column itself, so it records the names beside those it already
        // leaves out.
        if (isColumn(item) && isStar(item)) return [{ ...item, except: [...(item.except ?? []), ...names] }];
        return names.some((name) => same(name, outerName(item))) ? [] : [item];
      });

const isQuery = (source: Source): source is QuerySource => 'query' in source;
export const isStar = (item: SelectItem) => isColumn(item) && item.name === '*';
/**
 * Two missing names would count as equal, so callers pass at least one that is defined.
 */
const same = (a: string | undefined, b: string | undefined) => a?.toLowerCase() === b?.toLowerCase();
const withoutAlias = (item: FromItem): FromItem => {
  const { alias: _alias, ...table } = item;
  return table;
};

const withTableNames = (item: ColumnItem, tables: readonly FromItem[]): readonly ColumnItem[] => {
  if (item.tableName !== undefined) {
    // For `SELECT x.a FROM t AS x`, the column gets the table name t. A name that isn't an alias
    // stays as it is.
    const table = tables.find(({ alias }) => same(alias, item.tableName));
    return [table ? { ...item, tableName: table.table } : item];
  }
  // A bare star becomes one star per table, so that each keeps its origin.
  if (isStar(item)) return tables.map(({ table }) => ({ ...item, tableName: table }));
  // With several tables, the origin of a bare column is uncertain and stays open.
  const [onlyTable] = tables.length === 1 ? tables : [];
  return [onlyTable ? { ...item, tableName: onlyTable.table } : item];
};

const resolve = (item: ColumnItem, sources: readonly Source[]): readonly SelectItem[] => {
  if (item.tableName === undefined) return resolveBareName(item, sources);
  const source = sources.find((candidate) => same(candidate.alias, item.tableName));
  // Columns of real tables stay unchanged, and so do those whose qualifier matches no alias.
  if (!source || !isQuery(source)) return [item];
  if (isStar(item)) return without(source.query.selectItems, item.except);
  const column = namedColumn(source, item) ?? starColumn(source, item);
  // The inner query doesn't show such a column, so its text is kept as an expression, under the
  // name that outer queries use.
  return [column ?? { expression: `${item.tableName}.${item.name}`, alias: item.alias ?? item.name }];
};

const resolveBareName = (item: ColumnItem, sources: readonly Source[]): readonly SelectItem[] => {
  const queries = sources.filter(isQuery);
  if (queries.length === 0) return [item];
  if (isStar(item)) {
    // The order of the sources is kept, since it determines the order of the columns. A table's
    // part remains a star, qualified by its alias or name.
    const all = sources.flatMap((source): readonly SelectItem[] =>
      isQuery(source) ? source.query.selectItems : [{ name: '*', tableName: source.alias ?? source.table }],
    );
    const shown = without(all, item.except);
    return item.isMerged ? shown.map((each) => (isColumn(each) ? { ...each, isMerged: true } : each)) : shown;
  }
  // If several queries have a column of this name, the first one counts.
  const named = queries.map((source) => namedColumn(source, item)).find((column) => column !== undefined);
  // If there are other tables, it isn't certain that the star contains the column.
  return [named ?? (sources.length === 1 ? starColumn(queries[0], item) : undefined) ?? item];
};

/** The item of a query with the name that the outer one uses. */
const namedColumn = ({ query }: QuerySource, item: ColumnItem): SelectItem | undefined => {
  const inner = query.selectItems.find((candidate) => same(outerName(candidate), item.name));
  // With `price AS p` inside and `p AS total` outside, the result is price with the alias total.
  return inner && renamed(inner, item.alias ?? item.name);
};

const starColumn = (source: QuerySource | undefined, item: ColumnItem): SelectItem | undefined => {
  // With more than one star, the column could belong to any of their tables.
  const [star, ...otherStars] = source?.query.selectItems.filter(isColumn).filter(isStar) ?? [];
  return star && otherStars.length === 0 ? { ...item, tableName: star.tableName } : undefined;
};

const renamed = (item: SelectItem, name: string): SelectItem => {
  const { alias: _alias, ...unnamed } = item;
  // An alias equal to the column's own name is left out. The comparison is exact, so A for a
  // column a remains as an alias.
  return isColumn(item) && item.name === name ? unnamed : { ...unnamed, alias: name };
};

/**
 * An expression without an alias has no name, so outer queries can't refer to it and `without`
 * keeps it.
 */
const outerName = (item: SelectItem) => item.alias ?? (isColumn(item) ? item.name : undefined);
