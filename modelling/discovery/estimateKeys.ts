import { classify } from './classify.ts';
import { namesOtherTable, namesOwnTable, type TableNames } from './tableNames.ts';
import type { Column, Table } from './tables.ts';
import { keyClassifier, offeredFrom, uniqueFrom } from './weights.ts';
import { discriminatorWords, listWords } from './wordLists.ts';
import { findDoppelganger } from './words.ts';

export interface EstimatedKey {
  readonly columns: readonly Column[];
  readonly probability: number;
}

/** The columns that most likely are the primary key of a table that has none. */
export const estimatePrimaryKey = (table: Table, tableNames: TableNames): EstimatedKey | undefined => {
  const isForeign = (column: Column): boolean => namesOtherTable(column, table, tableNames);
  const knowsOfNull = table.columns.some(({ field }) => field.required);
  const ranked = table.columns
    .map((column, place) => ({
      column,
      probability: column.canBeKey ? rate({ column, place, table, knowsOfNull, tableNames }) : 0,
    }))
    .sort((left, right) => right.probability - left.probability);
  const [best] = ranked;
  if (!best || best.probability < offeredFrom) return undefined;

  const { column, probability } = best;
  const others = ranked.filter((each) => each !== best && each.probability >= 0.01).map((each) => each.column);
  const parts = new Set([column, ...findOtherParts({ column, table, others, isForeign })]);
  return { columns: table.columns.filter((each) => parts.has(each) && each.canBeKey), probability };
};

interface Rated {
  readonly column: Column;
  readonly place: number;
  readonly table: Table;
  readonly knowsOfNull: boolean;
  readonly tableNames: TableNames;
}

const rate = ({ column, place, table, knowsOfNull, tableNames }: Rated): number => {
  const { field, identifies, statistics } = column;
  return classify(
    {
      isKeywordSingleton: column.stem.length === 0 && identifies !== undefined,
      namesOwnTable: identifies !== undefined && namesOwnTable(column, table, tableNames),
      namesOtherTable: namesOtherTable(column, table, tableNames),
      isIdentifier: identifies === 'surely',
      isWeakIdentifier: identifies === 'perhaps',
      isFirst: place === 0,
      ordinalPosition: Math.log(place + 1),
      isNotNull: field.required,
      isNullable: knowsOfNull && !field.required,
      isUnique: column.isUnique,
      isGenerated: isGenerated(column),
      hasUnlikelyType: column.hasUnlikelyType,
      nullRatio: statistics.nullRatio,
      uniqueRatio: (statistics.uniqueRatio ?? 0.5) - 0.5,
      width: Math.max(Math.log10(statistics.widthAvg ?? 1) - 1, 0),
    },
    keyClassifier,
  );
};

const isGenerated = ({ field, dataTypeName }: Column): boolean => {
  const { identity, autoIncrement } = field;
  const counts = identity === true || Boolean(Object(identity).identityIncrement);
  return counts || autoIncrement === true || dataTypeName.includes('serial');
};

interface Likeliest {
  readonly column: Column;
  readonly table: Table;
  /** The other probable columns, most probable first. */
  readonly others: readonly Column[];
  readonly isForeign: (column: Column) => boolean;
}

/** Finds the columns that are needed beside the most probable one to identify every row. */
const findOtherParts = (likeliest: Likeliest): readonly Column[] => {
  const { column, table, others, isForeign } = likeliest;
  const { uniqueRatio } = column.statistics;
  if (uniqueRatio === undefined ? column.isUnique || isGenerated(column) : uniqueRatio > uniqueFrom) return [];

  // `user1_id` and `user2_id` form a key together, and so do `partkey` and `suppkey` in `partsupp`.
  const names = table.columns.map(({ name }) => name);
  const twin = column.stem.length > 0 ? findDoppelganger(column.name, names) : undefined;
  const completesName = (other: Column): boolean =>
    [other, column].every(({ identifies, stem }) => identifies && stem.length > 0) &&
    [[...column.stem, ...other.stem].join(''), [...other.stem, ...column.stem].join('')].includes(table.name);
  const partner = table.columns.find((other) => other.name === twin || completesName(other));
  // If the most probable column isn't unique, all other probable ones are needed: multiplying their shares of distinct
  // values tells nothing more.
  const measured = others.filter(({ statistics }) => statistics.uniqueRatio !== undefined);
  if (!partner && uniqueRatio !== undefined && measured.length > 0) return measured;
  if (isForeign(column)) return [...(partner ? [partner] : []), ...findPartsOfDependent(likeliest)];
  if (partner) return [partner];

  // After the key of another table, a number mostly counts within that key: `order_id`, `line_number`.
  return column.identifies === 'perhaps' ? table.columns.slice(0, 1).filter(isForeign) : [];
};

/**
 * The key of a table that begins with another table's key: it joins tables, lists something for each row of one, or
 * extends one.
 */
const findPartsOfDependent = ({ column: first, table, isForeign }: Likeliest): readonly Column[] => {
  const knowsOfNull = table.columns.some(({ field }) => field.required);
  const filled = table.columns.filter((column) => column !== first && (!knowsOfNull || column.field.required));
  const joined = filled.filter((column) => isForeign(column) && table.name.includes(column.stem.at(-1) ?? ''));
  const discriminator = filled.find(({ stem }) => stem.some((word) => discriminatorWords.has(word)));
  const [next] = filled;

  if (listWords.has(table.words.at(-1) ?? '')) {
    const last =
      discriminator ??
      filled.find(isForeign) ??
      filled.find(({ family, field }) => family === 'date' && field.required);
    return last ? [...(last === discriminator ? [] : joined), last] : joined;
  }
  // Foreign keys in front of the ones that the table is named after belong to the key as well.
  const end = table.columns.findIndex((column) => !isForeign(column) || (column !== first && !filled.includes(column)));
  const leading = end < 0 ? table.columns : table.columns.slice(0, end);
  const isJunction = leading.length > 1 && (joined.length > 0 || leading.length * 2 >= table.columns.length);
  if (isJunction && leading.length <= mostPartsOfJunction) return [...leading, ...joined];
  if (joined.length > 0 || !next) return joined;
  const tellsApart =
    next === discriminator || (next.identifies !== undefined && next.stem.at(-1) === table.words.at(-1));
  return tellsApart || (isForeign(next) && table.columns.length <= mostColumnsOfJunction) ? [next] : [];
};

const mostColumnsOfJunction = 4;
const mostPartsOfJunction = 3;
