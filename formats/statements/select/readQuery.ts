/*
 * Walks the parse tree of a SELECT statement and collects its tables and select items, from the
 * outer query into the nested ones. Control goes from an expression to its first operand, to that
 * operand's FROM clause, and from derived tables back to expressions. The queries of WITH clauses
 * are read first and passed down as `known`, so a table name can lead to one of them. Each level
 * hands its sources and items to `combine`, which links the columns to tables.
 */
import { type ParseTree, ParserRuleContext } from 'antlr4ng';
import {
  type ColumnsClauseContext,
  type CommonTableExpressionContext,
  DerivedTableContext,
  type IdentifierContext,
  JoinConditionContext,
  NaturalJoinTypeContext,
  OpenSubqueryContext,
  type QualifiedIdentifierContext,
  type QueryContext,
  type QueryExpressionContext,
  type QueryExpressionParensContext,
  type QueryPrimaryContext,
  type QuerySpecificationContext,
  SelectItemContext,
  SingleTableContext,
  TableFunctionContext,
  type UnpivotClauseContext,
  type WithClauseContext,
} from '../../../build/parsers/select/SQLSelectParser.js';
import { sourceOf } from '../parsing.ts';
import { nameOf, namesOf } from './names.ts';
import { readPivot } from './readPivot.ts';
import { changeStar, readSelectItem } from './readSelectItem.ts';
import { type FromItem, isColumn, type SelectItem, type SelectStatementAst } from './selectStatement.ts';
import { type Source, asSource, combine, isStar, without } from './sources.ts';

/** The queries that WITH defines, by their names in lower case. */
type KnownQueries = ReadonlyMap<string, SelectStatementAst>;

/**
 * The result for a part that is lacking or has no readable columns. The outer query can still be
 * read.
 */
const nothing: SelectStatementAst = { from: [], selectItems: [] };

// After an error any node may lack children, despite its type. That is why there are so many question marks.

/** Of a UNION only the first query counts, since it names the columns. */
export const readQuery = (query: QueryContext): SelectStatementAst =>
  readExpression(query.selectStatement()?.queryExpression(), readWith(query.withClause(), new Map()));

/**
 * If both kinds of operand are lacking, `readPrimary` gets undefined and returns `nothing`.
 */
const readExpression = (
  expression: QueryExpressionContext | null | undefined,
  known: KnownQueries,
): SelectStatementAst => {
  const first = expression?.queryExpressionBody()?.queryOperand(0);
  const parentheses = first?.queryExpressionParens();
  return parentheses ? readParentheses(parentheses, known) : readPrimary(first?.queryPrimary(), known);
};

const readParentheses = (
  query: QueryExpressionParensContext | null | undefined,
  known: KnownQueries,
): SelectStatementAst => {
  if (!query) return nothing;
  // Definitions in these parentheses are added to those from outside and hide outer ones of the
  // same name. The caller's map stays as it was, so they end with the parentheses.
  const clause = query.withClause();
  return readExpression(query.queryExpression(), readWith(clause ? [clause] : [], known));
};

/**
 * The map grows with each definition, so in `WITH a AS (…), b AS (SELECT * FROM a)` the query b
 * already finds a. A definition isn't in the map while its own query is read, so a recursive one
 * can't loop.
 */
const readWith = (clauses: readonly WithClauseContext[], known: KnownQueries): KnownQueries =>
  clauses.flatMap((clause) => clause.commonTableExpression()).reduce(withQuery, known);

const withQuery = (known: KnownQueries, definition: CommonTableExpressionContext): KnownQueries => {
  const name = definition.identifier();
  if (!name) return known;
  const columns = definition.columnInternalRefList()?.identifier().map(nameOf);
  // The column list renames by position: `q (x) AS (SELECT a FROM t)` gives column a of t with the
  // alias x.
  const { query } = asSource({ query: readParentheses(definition.queryExpressionParens(), known), columns });
  return new Map([...known, [nameOf(name).toLowerCase(), query]]);
};

const readPrimary = (query: QueryPrimaryContext | null | undefined, known: KnownQueries): SelectStatementAst => {
  const specification = query?.querySpecification();
  if (specification) return readSpecification(specification, known);
  // The first row of VALUES is enough, since it shows how many columns there are. `VALUES (1, 2)`
  // gives the expressions 1 and 2, named column1 and column2.
  const values = query?.tableValueConstructor()?.rowValueExplicit(0)?.values()?.expr();
  if (values) {
    const items = values.map((value, place) => ({ expression: sourceOf(value), alias: `column${place + 1}` }));
    return combine({ sources: [], items });
  }
  // `TABLE t` is read like `SELECT * FROM t`.
  const table = query?.explicitTable()?.qualifiedIdentifier();
  return table ? combine({ sources: [readTable(table, known)], items: [{ name: '*' }] }) : nothing;
};

const readSpecification = (query: QuerySpecificationContext, known: KnownQueries): SelectStatementAst => {
  const pivots = query.unpivotClause();
  // Tables inside the pivot clauses count as sources too, behind those of the FROM clause.
  const tables = [query.fromClause() ?? [], pivots].flat().flatMap(tablesIn);
  const pivotNames = pivots.flatMap((pivot) => pivot.tableAlias()?.identifier() ?? []).map(nameOf);
  const isMerged = mergesColumns(query.fromClause());
  // The pivot's name has to go first: `p.*` then is a bare star, which can be marked as merged. A
  // star of one table isn't marked, since it shows all columns of that table.
  const items = readItems(query)
    .map((item) => withoutQualifier(item, pivotNames))
    .map((item) => (isMerged && isColumn(item) && isStar(item) && !item.tableName ? { ...item, isMerged } : item));
  const sources = tables.map((table) => readSource(table, known));
  const result = combine({ sources, items: pivots.reduce(pivotStar, items) });

  // The column list behind a pivot names the pivot's whole result. That is the same as the query's
  // result if its one item is a star, so in other cases the list is ignored.
  const columns = pivots.at(-1)?.columnInternalRefList()?.identifier().map(nameOf);
  return columns && items.length === 1 && items.some(isStar) ? asSource({ query: result, columns }).query : result;
};

/** In `* … PIVOT (…)` and `* … UNPIVOT (…)`, new columns replace those that they are made of. */
const pivotStar = (items: readonly SelectItem[], pivot: UnpivotClauseContext): readonly SelectItem[] => {
  if (!items.some(isStar)) return items;
  const pivoted = pivot.anyParentheses();
  // With `(SUM(price) FOR year IN (2020, 2021))`, the star leaves out price and year, and the
  // items 2020 and 2021 follow it.
  const { replaced, added } = pivoted ? readPivot(sourceOf(pivoted)) : readUnpivot(pivot);
  const newItems = added.map((name) => ({ expression: name, alias: name }));
  return items.flatMap((item) => (isStar(item) ? [...without([item], replaced), ...newItems] : [item]));
};

const readUnpivot = (pivot: UnpivotClauseContext) => ({
  replaced: pivot.identifierListWithParentheses()?.identifierList().identifier().map(nameOf) ?? [],
  added: pivot.identifier().map(nameOf),
});

/** `FROM t PIVOT (…) AS p` names the whole source, including the new columns. */
const withoutQualifier = (item: SelectItem, names: readonly string[]): SelectItem => {
  if (!isColumn(item) || !names.some((name) => name.toLowerCase() === item.tableName?.toLowerCase())) return item;
  // No source has the pivot's name as its alias, so `combine` couldn't find it. Without a
  // qualifier, the column is looked for in all sources.
  const { tableName: _tableName, ...column } = item;
  return column;
};

const readItems = (query: QuerySpecificationContext): readonly SelectItem[] => {
  // Items behind an error are attached beside the list.
  const items = [...(query.selectItemList()?.selectItem() ?? []), ...query.getRuleContexts(SelectItemContext)];
  // One item may become several: a star that renames a to b becomes a star without a, followed by
  // a with the alias b.
  return items.flatMap((item) => changeStar(readSelectItem(item), item.starChange()));
};

/**
 * The nodes at which `tablesIn` stops and which `readSource` can read. A further kind needs a
 * branch in both.
 */
type TableNode = SingleTableContext | DerivedTableContext | TableFunctionContext | OpenSubqueryContext;

/** The tables of a FROM clause in their order, from all joins and parentheses. */
const tablesIn = (node: ParseTree): readonly TableNode[] => {
  // The search doesn't go into these nodes, since the tables of an inner query belong to that
  // query. `readSource` reads them later.
  if (node instanceof SingleTableContext || node instanceof DerivedTableContext) return [node];
  if (node instanceof TableFunctionContext || node instanceof OpenSubqueryContext) return [node];
  // A condition may contain queries, as in `ON a.id IN (SELECT …)`, but their tables don't supply
  // columns to this one.
  if (node instanceof JoinConditionContext || !(node instanceof ParserRuleContext)) return [];
  return node.children.flatMap(tablesIn);
};

/** Whether a query joins tables by columns of the same name: `JOIN b USING (id)`, `NATURAL JOIN b`. */
const mergesColumns = (node: ParseTree | null): boolean => {
  if (node instanceof JoinConditionContext) return node.USING_SYMBOL() !== null;
  if (node instanceof NaturalJoinTypeContext) return true;
  // Joins within a derived table don't change which columns the outer star shows.
  if (node instanceof DerivedTableContext || !(node instanceof ParserRuleContext)) return false;
  return node.children.some(mergesColumns);
};

const readSource = (table: TableNode, known: KnownQueries): Source => {
  if (table instanceof OpenSubqueryContext) {
    return asSource({ query: readPrimary(table.queryPrimary(), readWith(table.withClause(), known)) });
  }
  const aliasName = table.tableAlias()?.identifier();
  // Without an alias this must be an empty object. A key with the value undefined would erase the
  // alias that `readTable` sets for a query from WITH.
  const alias = aliasName ? { alias: nameOf(aliasName) } : {};
  if (table instanceof SingleTableContext) {
    const name = table.qualifiedIdentifier();
    return name ? { ...readTable(name, known), ...alias } : { query: nothing };
  }
  if (table instanceof TableFunctionContext) {
    // The query has no items, so `asSource` makes items of the column names. That lets `t.a` be
    // found for `f() AS t (a, b)`.
    return asSource({ query: nothing, columns: columnsOf(table).map(nameOf), ...alias });
  }
  const columns = table.columnInternalRefList()?.identifier().map(nameOf);
  return asSource({ query: readParentheses(table.queryExpressionParens(), known), columns, ...alias });
};

/** `JSON_TABLE(… COLUMNS (a INT PATH '$.a'))`, `f() AS t (a, b)`. */
const columnsOf = (table: TableFunctionContext): readonly IdentifierContext[] => {
  // A column without a name of its own has a nested COLUMNS clause, whose columns take its place
  // in the order.
  const ofClause = (clause: ColumnsClauseContext | null): readonly IdentifierContext[] =>
    clause?.jtColumn().flatMap((column) => column.identifier() ?? ofClause(column.columnsClause())) ?? [];
  return table.columnDefinitions()?.identifier() ?? ofClause(table.columnsClause());
};

const readTable = (name: QualifiedIdentifierContext, known: KnownQueries): Source => {
  const names = namesOf(name);
  // `db..t` has as many dots as names. The added entry moves db from the place of the schema to
  // that of the database.
  if (name.DOT_SYMBOL().length === names.length) names.splice(-1, 0, '');
  const [databaseName, schemaName, table = ''] = [names.at(-3), names.at(-2), names.at(-1)];
  // A qualified name like `s.q` means a real table, even if WITH defines a q.
  const query = names.length === 1 ? known.get(table.toLowerCase()) : undefined;
  // The name serves as the alias, so that `q.a` finds the query. `readSource` replaces it if the
  // statement gives another alias.
  if (query) return { alias: table, query };
  const item: FromItem = { table };
  return {
    ...item,
    ...(schemaName && { schemaName }),
    ...(databaseName !== undefined && { databaseName }),
  };
};
