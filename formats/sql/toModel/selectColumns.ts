import { memoize } from '../../../common/memoize.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import { textOf } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import {
  type ColumnItem,
  type FromItem,
  isColumn,
  mostColumns,
  type SelectItem,
  type SelectStatementAst,
  typeOfCast,
} from '../../statements/select/selectStatement.ts';
import { isSameName, type ObjectName } from '../commands/namedObjects.ts';
import { listQueries } from '../commands/queryColumns.ts';
import { findColumn } from '../commands/relationships.ts';
import { quoteTemplates } from '../lexemes.ts';
import type { ParsedDdl } from '../parsedDdl.ts';
import { isBalanced } from '../writing/expressions.ts';
import { isLikePostgres, nameExpression } from './columnNames.ts';
import { type Conversion, findEntity, findView, withShownColumns } from './conversion.ts';

export interface SelectedColumn {
  readonly name: string;
  /** Nothing for an expression, and for a column of an unknown table. */
  readonly source?: { readonly owner: Entity | View; readonly field: Field };
  /** The type of an expression or a cast, if it names one. */
  readonly type?: string | undefined;
  /** A column with the type of the expression, if it is computed from one. */
  readonly alike?: Field | undefined;
}

interface Selected {
  readonly columns: readonly SelectedColumn[];
  /** Tables of which the query takes all columns, and that nobody knows. */
  readonly missing: readonly string[];
  /** The first table that the query reads. */
  readonly mainTable: Entity | undefined;
}

export type SelectColumns = (query: string, schemaName: string | undefined) => Selected;

export interface Queries {
  readonly selectColumns: SelectColumns;
  /** The tables that a query reads, with the names that it uses. */
  readonly getSources: (query: string) => readonly FromItem[];
}

/** Loads the parser of queries only if a script has any, since that takes a while. */
export const loadQueries = async (conversion: Conversion): Promise<Queries> => {
  const { tableList, views } = conversion.parsed;
  const readsViews = checkFeature(conversion.target, 'views.enabled') && views.length > 0;
  if (!readsViews && !tableList.some((table) => listQueries(table).length > 0)) {
    return { selectColumns: () => ({ columns: [], missing: [], mainTable: undefined }), getSources: () => [] };
  }

  const { parseSelectStatement } = await import('../../statements/select/parseSelectStatement.ts');
  const parsed = new Map<string, SelectStatementAst>();
  const parse = (query: string): SelectStatementAst => {
    // If the parser doesn't understand a query, the reason is mostly a clause of a dialect, and the columns can still
    // be found.
    const statement = parsed.get(query) ?? parseSelectStatement(inCommonWords(query), () => {});
    parsed.set(query, statement);
    return statement;
  };

  return {
    getSources: (query) => parse(query).from,
    selectColumns: (query, schemaName) => {
      const { from, selectItems } = parse(query);
      const sources = from.map((item) => ({ ...item, owner: findOwner(conversion, item, schemaName) }));
      const findColumnOf = (owner: Entity | View, name: string): Field | undefined =>
        findField(owner, name) ??
        owner.properties?.find(({ id }) => conversion.formerNames.get(id)?.some((former) => isSameName(former, name)));
      const { key: dialect } = conversion.dialect;
      let columns: readonly SelectedColumn[] = [];
      for (const [place, item] of selectItems.entries()) {
        if (columns.length >= mostColumns) break;
        const shown = resolveItem({ dialect, item, place, sources, findColumnOf }).slice(0, mostColumns);
        columns = isColumn(item) && item.isMerged ? mergeColumns(columns, shown) : [...columns, ...shown];
      }
      if (columns.length >= mostColumns) {
        conversion.warnings.push({ message: `A query has ${mostColumns} columns or more: the rest is left out.` });
      }
      return {
        columns: columns.slice(0, mostColumns),
        missing: selectItems.flatMap((item) =>
          isColumn(item) && item.name === '*'
            ? findMeant(item, sources).flatMap(({ owner, table }) => (owner ? [] : table))
            : [],
        ),
        mainTable: sources.map(({ owner }) => owner).find(isEntity),
      };
    },
  };
};

/** The place and the reason of the first error in a query. */
export const findSyntaxError = async (query: string): Promise<string | undefined> => {
  const { parseSelectStatement } = await import('../../statements/select/parseSelectStatement.ts');
  const errors: string[] = [];
  parseSelectStatement(inCommonWords(query), (message) => errors.push(message));
  return errors[0];
};

/** Adds the columns of joined tables. Those that they share come first, and only once. */
const mergeColumns = (
  columns: readonly SelectedColumn[],
  added: readonly SelectedColumn[],
): readonly SelectedColumn[] => {
  const tables = [...Map.groupBy(added, ({ source }) => source?.owner).values()];
  return tables.reduce((left, right) => {
    const [leftNames, rightNames] = [left, right].map((side) => new Set(side.map(({ name }) => name.toLowerCase())));
    const isShared = ({ name }: SelectedColumn): boolean =>
      Boolean(leftNames?.has(name.toLowerCase()) && rightNames?.has(name.toLowerCase()));
    return [...left.filter(isShared), ...[...left, ...right].filter((column) => !isShared(column))];
  }, columns);
};

/**
 * Replaces what the parser doesn't know: Teradata's own words for a query and its labels, and SQL Server's labels in
 * single quotes.
 */
const inCommonWords = (query: string): string =>
  quoteTemplates(query)
    .replaceAll(/(?<=^|\()SEL(?=\s+[\w*"])/gi, 'SELECT')
    .replaceAll(/\((?:FORMAT|TITLE)\s'[^']*'\)/gi, '')
    .replaceAll(/\(NAMED\s("[^"]*"|\w+)\)/gi, 'AS $1')
    .replaceAll(/(?<=\sAS\s)N(?=')/gi, '');

export const isEntity = (owner: Entity | View | undefined): owner is Entity => owner?.collectionName !== undefined;

interface Source extends FromItem {
  readonly owner: Entity | View | undefined;
}

export const findOwner = (
  conversion: Conversion,
  item: FromItem,
  ownSchema: string | undefined,
): Entity | View | undefined =>
  getMeanings(conversion, item, ownSchema)
    // A view may have the name that a table had.
    .map((name) => conversion.views.find(name) ?? findEntity(conversion, name) ?? findView(conversion, name))
    .flatMap((owner) => (owner ? withShownColumns(conversion.model, owner) : []))[0];

/**
 * The possible meanings of a name in a query, the likeliest first. Without a schema, it belongs to the query's own, or
 * else to any. If databases have schemas of the same name, the database's name comes before it.
 */
export const getMeanings = (
  { parsed }: Conversion,
  { databaseName, schemaName, table: name }: FromItem,
  ownSchema: string | undefined,
): readonly ObjectName[] => {
  const database = databaseName ?? getDatabases(parsed).get(ownSchema?.toLowerCase());
  const longName = database ? [`${database}.${schemaName}`] : [];
  return (schemaName ? [...longName, schemaName] : [ownSchema, undefined]).map((each) => ({ schemaName: each, name }));
};

const getDatabases = memoize(
  ({ schemas }: ParsedDdl): ReadonlyMap<string | undefined, string | undefined> =>
    new Map(schemas.map(({ name, data }) => [name.toLowerCase(), textOf(data['databaseName'])])),
);

interface ItemInQuery {
  readonly dialect: string;
  readonly item: SelectItem;
  readonly place: number;
  readonly sources: readonly Source[];
  readonly findColumnOf: typeof findField;
}

const resolveItem = (given: ItemInQuery): readonly SelectedColumn[] => {
  const { dialect, item, place, sources, findColumnOf } = given;
  if (!isColumn(item)) {
    const name = item.alias ?? nameExpression(dialect, item.expression, place) ?? `column_${place + 1}`;
    return [{ name, ...getValueOf(item.expression, given) }];
  }

  const { name } = item;
  const owners = findMeant(item, sources).flatMap(({ owner }) => owner ?? []);
  if (name === '*') {
    return owners.flatMap((owner) =>
      (owner.properties ?? [])
        .map((field) => ({ name: field.code || (field.name ?? ''), source: { owner, field } }))
        .filter((column) => !item.except?.some((left) => isSameName(left, column.name))),
    );
  }
  for (const owner of owners) {
    const field = findColumnOf(owner, name);
    if (field) return [{ name: item.alias ?? name, source: { owner, field }, type: item.castTo?.toLowerCase() }];
  }
  return [{ name: item.alias ?? name }];
};

const findMeant = ({ tableName }: ColumnItem, sources: readonly Source[]): readonly Source[] => {
  const aliased = sources.filter(({ alias }) => tableName && isSameName(alias, tableName));
  return aliased.length > 0 ? aliased : sources.filter(({ table }) => !tableName || isSameName(table, tableName));
};

/** What is known of an expression's values. The greatest, the smallest and the sum of a column are like the column. */
const getValueOf = (expression: string, given: ItemInQuery): Pick<SelectedColumn, 'type' | 'alike'> => {
  const [, call = '', tableName, name] =
    /^(min|max|sum)\s*\(\s*(?:["`[]?(\w+)["`\]]?\.)?["`[]?(\w+)["`\]]?\s*\)$/i.exec(expression) ?? [];
  const [column] = name ? resolveItem({ ...given, item: { name, ...(tableName && { tableName }) } }) : [];
  const field = column?.source?.field;
  if (!field || !/^sum$/i.test(call)) return { type: getTypeOf(expression, given), alike: field };
  // Other databases add up whole numbers within their own type.
  if (isLikePostgres(given.dialect) && /^(?:small)?int/.test(field.childType ?? '')) return { type: 'bigint' };
  return { alike: field.precision ? { ...field, precision: 38 } : field };
};

const getTypeOf = (expression: string, { dialect }: ItemInQuery): string | undefined => {
  if (/^(?:count(?:_big)?|row_number|(?:dense_)?rank)\s*\([^()]*\)(?:\s*over\s*\([^()]*\))?$/i.test(expression))
    return 'bigint';
  const [, call = '', inside = ')'] = /^(?:try_)?(cast|convert)\s*\((.*)\)$/is.exec(expression) ?? [];
  // In MySQL, the type comes last.
  const isConversion = /^convert$/i.test(call);
  if (!isBalanced(inside) || (isConversion && dialect !== 'mssql')) return undefined;
  return (isConversion ? typeAtStart : typeAtEnd).exec(inside)?.[1]?.toLowerCase();
};

const typeAtEnd = new RegExp(String.raw`\sas\s+(${typeOfCast.source})\s*$`, 'i');
const typeAtStart = new RegExp(String.raw`^\s*(${typeOfCast.source})\s*,`, 'i');

/** In the open model, a column's name may be the technical one of its field. */
export const findField = ({ properties = [] }: Entity | View, name: string): Field | undefined =>
  findColumn(properties, name) ?? properties.find(({ code }) => isSameName(code, name));
