/*
 * Rates which keys the columns of one table may refer to. For a single column, the parent index
 * supplies leads by name, `isPossible` removes those that contradict the table's own key, and a
 * classifier turns the features of the names and of the pair into a probability. `chooseBest` then
 * keeps one parent at most. Composite keys take a path of their own: their parts must all be found
 * by name, and the parent's name decides between rivals before the classifier is asked. The index
 * must already contain all tables, with their guessed keys.
 */
import { distance as getLevenshteinDistance } from 'fastest-levenshtein';
import { classify, type Features } from './classify.ts';
import type { Lead, ParentIndex, ParentKey } from './parentIndex.ts';
import { getGroupBelongingProbability, getTokenShareRatio, getTpcSimilarity } from './similarity.ts';
import type { Column, Table } from './tables.ts';
import { offeredFrom, pairClassifier, uniqueFrom } from './weights.ts';
import { rarelyFilledParts, synonymGroups } from './wordLists.ts';
import { findDoppelganger } from './words.ts';

export interface ForeignKey {
  readonly table: Table;
  /** Each column refers to the parent's column at the same place. */
  readonly columns: readonly Column[];
  readonly parent: ParentKey;
  /**
   * Already halved if another table is about as probable.
   */
  readonly probability: number;
}

type PairFeatures = Features<keyof typeof pairClassifier.weights>;

/** Finds the most probable parent of each column, and the composite foreign keys. */
export const findForeignKeys = (table: Table, index: ParentIndex): readonly ForeignKey[] => {
  const names = table.columns.map(({ name }) => name);
  // Nested columns can refer to a parent by themselves, but they take no part in composite keys or
  // in the search for doppelgangers.
  const single = [...table.columns, ...table.nested]
    .filter(({ canBeJoined }) => canBeJoined)
    .flatMap((column) => {
      // Impossible leads have to go before the rating, since they could otherwise win or count as
      // a tie and halve the probability of the right parent.
      const leads = index.findLeads(column, table).filter((lead) => isPossible(column, table, lead));
      if (leads.length === 0) return [];
      const isDoppelganger = findDoppelganger(column.name, names) !== undefined;
      return chooseBest(
        leads.map((lead) =>
          toForeignKey(
            { table, columns: [column], parent: lead.parent },
            { ...describeLead(column, lead), isDoppelganger },
          ),
        ),
      );
    });

  // Both kinds may contain the same column: a composite key doesn't replace the guess for one of
  // its parts.
  return [...single, ...findCompositeKeys(table, index)];
};

type Pair = Omit<ForeignKey, 'probability'>;

const toForeignKey = (pair: Pair, ofNames: PairFeatures): ForeignKey => ({
  ...pair,
  probability: classify({ ...ofNames, ...describePair(pair) }, pairClassifier),
});

/** Chooses the most probable parent. Where two tables are equally probable, the probability is halved. */
const chooseBest = (candidates: readonly ForeignKey[]): readonly ForeignKey[] => {
  // Sorting is stable, so equally probable candidates stay in the order of their leads, where
  // literal matches come first.
  const [best, ...others] = candidates.toSorted((left, right) => right.probability - left.probability);
  if (!best) return [];

  // Two leads to the same table are no tie, as they agree on the parent. With 0.8 as the best, the
  // odds are 4: a rival with 0.77 has odds of 3.35, times 1.2 is 4.02, and the result falls to
  // 0.4. A rival with 0.76 reaches only 3.8 and changes nothing.
  const isTied = others.some(
    (each) => toOdds(each) * leastLead > toOdds(best) && each.parent.table !== best.parent.table,
  );
  const probability = isTied ? best.probability / 2 : best.probability;
  // The halved value is compared, so a tie can remove the guess altogether.
  return probability >= offeredFrom ? [{ ...best, probability }] : [];
};

/** The least factor between the odds of two parents. A letter more or less in a name must not decide. */
const leastLead = 1.2;

/**
 * Odds keep differences visible near 1: 0.98 and 0.99 give 49 and 99, which is no tie, while 0.50
 * and 0.51 give 1 and 1.04, which is one.
 */
const toOdds = ({ probability }: ForeignKey): number => probability / (1 - probability);

const isPossible = (column: Column, table: Table, lead: Lead): boolean => {
  const [key] = lead.parent.columns;
  // Leads come from keys with a single column, because the index enters composite keys only under
  // the names of their parts.
  if (!key || key === column || key.family !== column.family) return false;
  if (lead.parent.table === table) return mayReferToOwnTable(column, table, lead);

  const name = column.stem.join('');
  // A key column named after its table, like `user_id` in `user`, identifies the row itself and
  // refers to nothing.
  const isOwnKey = table.key.includes(column) && name === table.name;
  // A column that is only a part of the key may refer to any other table. One that is the whole
  // key needs a reason to share it.
  return !isOwnKey && (!isWholeKey([column], table) || mayShareKey(name, table, lead));
};

/**
 * Whether a column may refer to its own table: `parent_category_id` does, while `customer_no` in `customers` is only
 * another name of the row itself.
 */
const mayReferToOwnTable = (column: Column, table: Table, { hint, roleWords }: Lead): boolean => {
  if (table.key.includes(column)) return false;
  if (hint === 'namesSelf') return true;
  if (column.identifies === undefined && !column.hasIdentifierType) return false;

  // `parent_category_id` has a word before the match and passes, but a plain `category_id` in the
  // same table has none and doesn't.
  return hint === 'namesSynonym' ? !table.name.endsWith(column.stem.join('')) : roleWords > 0;
};

/**
 * Whether the key of a table may refer to another table with the same key. The parent is the one that the key is named
 * after.
 */
const mayShareKey = (name: string, table: Table, { parent, hint, roleWords }: Lead): boolean => {
  if (hint === 'namesHeir') return true;
  if (table.name.endsWith(name) || (table.name.startsWith(name) && roleWords > 0)) return false;

  // The parent's name must be strictly shorter, which prevents two tables with the same key from
  // referring to each other on this ground.
  const isCalledAfter = parent.table.name.startsWith(name) && parent.table.name.length < table.name.length;
  return hint === 'namesTable' || hint === 'namesEndOfTable' || (hint === 'namesKey' && isCalledAfter);
};

/**
 * The order of the columns doesn't matter. For a table without a key, the result is false for any
 * column.
 */
export const isWholeKey = (columns: readonly Column[], { key }: Table): boolean =>
  key.length === columns.length && columns.every((column) => key.includes(column));

const describeLead = (column: Column, { parent, hint, roleWords }: Lead): PairFeatures => {
  const { ending, identifies } = column;
  const [key = column] = parent.columns;
  const endsLikeKey = ending === '' ? column.plainName.endsWith(key.plainName) : ending === key.ending;

  // Only the flag of the lead's own hint is set. Missing statistics count in favour of the pair:
  // an unmeasured key is taken as unique, and an unknown width makes the logarithm NaN, which
  // becomes 0 as if the widths were equal. Widths of 8 and 4 give 0.69.
  return {
    [hint]: true,
    ...compareNames(column, key, parent.table),
    violatesRange: violatesRange(column, key),
    violatesCardinalityConstraint: (key.statistics.uniqueRatio ?? 1) < uniqueFrom,
    hasRole: Math.log2(roleWords + 1),
    isLooseMatch: roleWords > 0 && hint === 'namesEndOfTable',
    keyNamesOther: parent.namesOther && !column.plainName.endsWith(key.plainName),
    isIdentifier: identifies === 'surely',
    isWeakIdentifier: identifies === 'perhaps',
    endsLikeKey,
    endsUnlikeKey: !endsLikeKey && identifies === 'perhaps',
    isPlainText: !endsLikeKey && !identifies && column.family === 'string' && !column.hasIdentifierType,
    hasIdentifierType: column.hasIdentifierType && !identifies,
    hasUnlikelyType: column.hasUnlikelyType && !key.hasUnlikelyType,
    suspiciousNullRatio: getSuspiciousNullRatio(column),
    avgWidthDiff: Math.abs(Math.log((column.statistics.widthAvg ?? NaN) / (key.statistics.widthAvg ?? NaN))) || 0,
  };
};

const compareNames = (column: Column, key: Column, keyTable: Table): PairFeatures => {
  const getWords = ({ stem, ending }: Column) => (ending ? [...stem, ending] : stem);
  const words = { column: getWords(column), key: getWords(key), keyTable: keyTable.words };
  // Synonyms count only between columns of the same data type. Without any group, the 0 in
  // `Math.max` is what remains.
  const groups = column.dataTypeName === key.dataTypeName ? synonymGroups : [];

  return {
    tokenShareRatioLd: getTokenShareRatio(words),
    tpcSimilarity: getTpcSimilarity(words),
    levenshteinToTable: getLevenshteinDistance(column.stem.join(''), keyTable.name),
    groupBelonging: Math.max(0, ...groups.map((group) => getGroupBelongingProbability(words, group.words))),
  };
};

/** Whether no length is allowed for both. */
const violatesRange = (column: Column, key: Column): boolean =>
  Number(column.field.minLength) > Number(key.size) || Number(key.field.minLength) > Number(column.size);

/**
 * A column whose name contains one of the listed parts is expected to be empty often, so a ratio
 * of 0.9 becomes 0 there and stays 0.9 elsewhere.
 */
const getSuspiciousNullRatio = ({ name, statistics: { nullRatio } }: Column): number | undefined =>
  nullRatio && rarelyFilledParts.some((part) => name.toLowerCase().includes(part)) ? 0 : nullRatio;

const describePair = ({ table, columns, parent }: Pair): PairFeatures => {
  const pairs = columns.map((column, place) => [column, parent.columns[place] ?? column] as const);

  // One differing type is enough to deny agreement, while lengths are compared only where both are
  // known. A borrowed key counts here for single columns only, as composite ones report it through
  // `isJunctionTable`.
  return {
    dataTypeAgree: pairs.every(([column, key]) => column.dataTypeName === key.dataTypeName),
    dataLengthDiffers: pairs.some(([column, key]) => column.size && key.size && column.size !== key.size),
    isNeighbour: table.bucketId === parent.table.bucketId,
    sharesPrefix: table.words[0] === parent.table.words[0],
    isBorrowedKey: parent.isBorrowed && columns.length === 1,
    isAlternateKey: parent.isAlternate,
    isWholeKey: isWholeKey(columns, table),
  };
};

/** Finds one parent for each set of columns: the table that has this key, and that the key is named after. */
const findCompositeKeys = (table: Table, index: ParentIndex): readonly ForeignKey[] => {
  // Several columns can lead to the same key, and the set keeps it once.
  const parents = new Set(table.columns.flatMap((column) => index.findComposite(column, table)));
  if (parents.size === 0) return [];

  const byName = new Map(table.columns.map((column) => [column.plainName, column]));
  const pairs = [...parents].flatMap((parent): readonly Pair[] => {
    // A part without a matching column is dropped, and the shorter list then excludes the parent:
    // one match for a key of two parts isn't enough. Parts with an empty stem don't match, as
    // their names say nothing about what they identify.
    const columns = parent.columns.flatMap((key) => {
      const column = byName.get(key.plainName);
      return column?.canBeJoined && column.family === key.family && key.stem.length > 0 ? column : [];
    });
    return columns.length === parent.columns.length ? [{ table, columns, parent }] : [];
  });
  // Sorting the names puts parents with the same parts in a different order into one group, so
  // that they compete.
  const byColumns = Map.groupBy(pairs, ({ columns }) => String(columns.map(({ plainName }) => plainName).sort()));

  // A part of a longer composite key doesn't count by itself.
  const isPart = ({ columns }: Pair): boolean =>
    pairs.some(
      (other) => other.columns.length > columns.length && columns.every((each) => other.columns.includes(each)),
    );

  return [...byColumns.values()].flatMap((rivals) => {
    // For a table with the words `order` and `item` and a key of `order_id` and `product_id`, the
    // share is 1 / 2.
    const [best] = rivals.toSorted((left, right) => getNamedShare(right.parent) - getNamedShare(left.parent));
    // The table itself can be among the rivals. If it wins, the columns are its own key, and no
    // runner-up takes its place.
    if (!best || best.parent.table === table || getNamedShare(best.parent) === 0 || isPart(best)) return [];

    const hasDatePart = best.columns.some(({ hasUnlikelyType }) => hasUnlikelyType);
    // With a single candidate there can't be a tie, so this only applies the lower limit.
    return chooseBest([
      toForeignKey(best, { namesAllParts: true, isJunctionTable: best.parent.isBorrowed, hasDatePart }),
    ]);
  });
};

/** The share of the words in a table's name that its key contains, too. */
const getNamedShare = ({ table: { words }, columns }: ParentKey): number =>
  words.filter((word) => columns.some(({ stem }) => stem.includes(word))).length / (words.length || 1);
