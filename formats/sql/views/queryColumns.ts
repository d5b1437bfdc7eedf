import { isEqual } from '../../../common/records.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { splitIntoTokens, toName, unquote } from '../writing/expressions.ts';
import { findSources, type QuerySource, readClauses } from '../writing/queries.ts';
import { getValue, readSelectList, type SelectItem, type SelectList } from './selectList.ts';

/** A column that a query shows. */
export interface QueryColumn {
  /** The place of its item in the select list. A star is one item for many columns. */
  readonly item: number;
  readonly isOfStar: boolean;
  /** Undefined where only the database knows it. */
  readonly name: string | undefined;
  /** Undefined for an expression, and for a column of an inner query or an unknown table. */
  readonly source?: ColumnSource | undefined;
  readonly isComputed: boolean;
  /** The columns of tables in its expression, such as the document in `data:amount::NUMBER`. */
  readonly parts?: readonly ColumnSource[];
  /** For a column of a star, how the query calls its table. */
  readonly table?: string;
}

export interface ColumnSource {
  readonly owner: TreeItem;
  readonly field: Field;
}

/** Finds the tables and views of the model that a name in a query may mean. */
export type FindOwners = (source: QuerySource) => readonly TreeItem[];

export interface TableOfQuery {
  /** In small letters, the name by which the query calls it. */
  readonly alias: string;
  /** The same as it is written. */
  readonly written: string;
  /** Undefined for an inner query, a function and an unknown table. */
  readonly owner: TreeItem | undefined;
}

export interface ReadColumns {
  readonly list: SelectList;
  /** Undefined if a star stands for columns that aren't known. */
  readonly columns: readonly QueryColumn[] | undefined;
  readonly tables: readonly TableOfQuery[];
  /** Whether a single table has all columns, so that no name needs that of its table. */
  readonly isAlone: boolean;
}

/** The columns of a query in their order: those that its view has. */
export const readColumns = (query: string, findOwners: FindOwners): ReadColumns | undefined => {
  const list = readSelectList(query);
  if (!list) return undefined;
  const { tables, isWhole } = readTables(query, list, findOwners);
  const columns = list.items.map((item, place) => readItem(item, { query, place, tables, isWhole }));
  return {
    list,
    tables,
    isAlone: isWhole && tables.length === 1,
    columns: columns.every((each) => each !== undefined) ? columns.flat() : undefined,
  };
};

const readTables = (query: string, { select }: SelectList, findOwners: FindOwners) => {
  const tokens = splitIntoTokens(query);
  const clauses = readClauses(tokens);
  const isOwn = (place: number): boolean => clauses[place]?.select === select && place > select;
  const tables = findSources(tokens, clauses)
    .filter(({ first }) => isOwn(first))
    .map(({ last, alias, source }): TableOfQuery => {
      // A delta has a view that another one reads among its tables, too.
      const found = source && tokens[last + 1] !== '(' ? findOwners(source) : [];
      const [owner, ...others] = new Map(found.map((item) => [item.id, item])).values();
      const written = tokens[isAlias(tokens[alias]) ? alias : last] ?? '';
      return { alias: toName(written), written, owner: others.length === 0 ? owner : undefined };
    });
  // Inner queries have columns of their own, and joins by names show those only once.
  const isOther = (token: string, place: number): boolean =>
    isOwn(place) &&
    clauses[place]?.clause === 'from' &&
    (token === '(' ? /^(?:select|with|values)$/i.test(tokens[place + 1] ?? '') : otherSources.test(token));
  return { tables, isWhole: !tokens.some(isOther) };
};

const otherSources = /^(?:using|natural|pivot|unpivot|lateral|apply)$/i;

const isAlias = (token = ''): boolean => /^[\p{L}_"`[#@]/u.test(token) && !wordsBehindTable.test(token);

const wordsBehindTable =
  /^(?:on|using|join|inner|left|right|full|cross|natural|outer|where|group|having|order|limit|fetch|offset|window|qualify|union|intersect|except|minus|with|for|tablesample|apply|pivot|unpivot|lateral|straight_join|option|connect|start|sample|final|use|force|ignore|partition)$/i;

interface Surroundings {
  readonly query: string;
  readonly place: number;
  readonly tables: readonly TableOfQuery[];
  /** Whether `tables` are all that the query reads. */
  readonly isWhole: boolean;
}

const readItem = (item: SelectItem, given: Surroundings): readonly QueryColumn[] | undefined => {
  const { query, place, tables, isWhole } = given;
  const { star, column, name } = item;
  if (!star) {
    const source = column && findSource(tables, column);
    const read = { item: place, isOfStar: false, name: name && unquote(name), source, isComputed: !column };
    return [column ? read : { ...read, parts: findParts(tables, getValue(query, item)) }];
  }
  const meant = star.owner === undefined ? tables : tables.filter(({ alias }) => alias === star.owner);
  const isKnown = star.isWhole && meant.length > 0 && meant.every(({ owner }) => owner);
  if (!isKnown || (star.owner === undefined && !isWhole)) return undefined;
  return meant.flatMap(({ owner = { id: '' }, written: table }) =>
    (owner.properties ?? []).map((field) => ({
      item: place,
      isOfStar: true,
      name: getNameInDatabase(field),
      source: { owner, field },
      isComputed: false,
      table,
    })),
  );
};

const findSource = (
  tables: readonly TableOfQuery[],
  { owner: alias, name }: NonNullable<SelectItem['column']>,
): ColumnSource | undefined => {
  const found = tables.flatMap(({ owner, ...table }) => {
    const isMeant = owner && (alias === undefined || alias === table.alias);
    const field = isMeant && owner.properties?.find((each) => nameInSmallLetters(each) === name);
    return field ? { owner, field } : [];
  });
  return found[0];
};

const findParts = (tables: readonly TableOfQuery[], expression: string): readonly ColumnSource[] => {
  const names = new Set(splitIntoTokens(expression).map(toName));
  return tables.flatMap(({ owner }) =>
    (owner?.properties ?? []).flatMap((field) =>
      owner && names.has(nameInSmallLetters(field)) ? { owner, field } : [],
    ),
  );
};

/**
 * Finds the view's field for each column of its query. Mostly they are in the same order. After edits of earlier versions
 * they may not be: then a field belongs to the column that it shows, or that has its name.
 */
export const pairFields = (
  columns: readonly QueryColumn[],
  fields: readonly Field[] = [],
): readonly (Field | undefined)[] => {
  if (fields.length === columns.length && columns.every((column, place) => mayShow(fields[place], column)))
    return fields;

  const waiting = new Set(fields);
  const pairs = new Map<QueryColumn, Field>();
  for (const test of [isWholly, showsSource, hasName, showsPart]) {
    for (const column of columns) {
      if (pairs.has(column)) continue;
      // Mostly the first that waits is the right one.
      for (const field of waiting) {
        if (!test(field, column)) continue;
        pairs.set(column, field);
        waiting.delete(field);
        break;
      }
    }
  }
  return columns.map((column) => pairs.get(column));
};

const showsSource = (field: Field, { source }: QueryColumn): boolean => source !== undefined && shows(field, source);

const showsPart = (field: Field, { parts = [] }: QueryColumn): boolean => parts.some((part) => shows(field, part));

const shows = ({ refIdPath }: Field, { owner, field }: ColumnSource): boolean =>
  refIdPath !== undefined &&
  // If the target's views can't use other views, they show the sources of these.
  ((refIdPath[0] === owner.id && refIdPath[1] === field.id) || isEqual(refIdPath, field.refIdPath));

const hasName = (field: Field, { name, source }: QueryColumn): boolean =>
  (!source || !field.refIdPath) && name?.toLowerCase() === nameInSmallLetters(field);

const isWholly = (field: Field, column: QueryColumn): boolean =>
  showsSource(field, column) && column.name?.toLowerCase() === nameInSmallLetters(field);

/** Whether nothing speaks against the field at this place. */
const mayShow = (field: Field | undefined, column: QueryColumn): boolean => {
  if (!field) return false;
  const { source, isComputed } = column;
  if (showsPart(field, column)) return true;
  if (source && field.refIdPath) return showsSource(field, column);
  return source ? hasName(field, column) || !source.field.refIdPath : !isComputed || !field.refIdPath;
};
