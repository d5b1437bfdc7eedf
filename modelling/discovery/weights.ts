/**
 * What speaks for a guess and what against it, as log-odds: a sum of 0 is even odds, 2 is 88 %, -2 is 12 %.
 * They are set by hand. `discoverRelationships.test.ts` has the schemas that they must get right.
 */
export interface Classifier<Feature extends string> {
  readonly bias: number;
  readonly weights: Readonly<Record<Feature, number>>;
}

/** Whether a column is the primary key of its table, or the first part of it. */
export const keyClassifier = {
  bias: -4,
  weights: {
    /** `id`, `_id`, `code` */
    isKeywordSingleton: 3,
    /** `customer_id` in `customers` */
    namesOwnTable: 3.5,
    /** `customer_id` in `orders` */
    namesOtherTable: -0.5,
    isIdentifier: 2.5,
    /** `…_no`, `…_code`, `isbn` */
    isWeakIdentifier: 1.75,
    isFirst: 2,
    /** The logarithm of its position. */
    ordinalPosition: -0.7,
    isNotNull: 0.75,
    /** Whether it may be empty, in a table where other columns may not. */
    isNullable: -1.5,
    isUnique: 1,
    /** Whether the database generates its values. */
    isGenerated: 3,
    /** A date, a fraction, a long text. */
    hasUnlikelyType: -2.5,
    nullRatio: -20,
    /** The share of distinct values, minus a half. */
    uniqueRatio: 5,
    /** The logarithm of its average width, beyond ten characters. */
    width: -1,
  },
} satisfies Classifier<string>;

/** Whether a column, or several, refer to a key. */
export const pairClassifier = {
  bias: -5.25,
  weights: {
    // How the column's name matches the parent. Exactly one of these holds.
    /** `customer_id` to `customers` */
    namesTable: 4,
    /** `sales_order_id` to `order_header.sales_order_id` */
    namesKey: 3.5,
    /** `party_id` in `employee_history` to `employee.party_id`, rather than to `party` */
    namesHeir: 6,
    /** `user_id` to `shop_user` */
    namesEndOfTable: 2.5,
    /** `parent_id` to its own table */
    namesSelf: 3.5,
    /** `author_id` to `users` */
    namesSynonym: 2.25,
    /** `dept_id` to `departments` */
    resemblesTable: 2,
    /** Whether the table has a column of the same name for each part of a composite key. */
    namesAllParts: 6.75,

    /** The share of the key's name that the column's name contains. */
    tokenShareRatioLd: 0.25,
    /** The share of the column's name that the names of the key and its table explain. */
    tpcSimilarity: 1,
    /** The number of letters by which the column's name differs from the table's. */
    levenshteinToTable: -0.01,
    /** The names of column and table have the same meaning: 0.3 at most. */
    groupBelonging: 1.5,
    /** `team1_id` beside `team2_id` */
    isDoppelganger: 0.25,

    /** Words before the matching part, as in `billing_address_id`: 1 for one, and less for each further one. */
    hasRole: -0.65,
    /** Neither name is matched as a whole: `purchase_order_id` to `work_order`. */
    isLooseMatch: -1.5,
    isIdentifier: 2,
    isWeakIdentifier: 0.5,
    /** Whether it ends like the key: `…_code` and `code`. */
    endsLikeKey: 1,
    /** `country_code` to `countries.id` */
    endsUnlikeKey: -1.5,
    /** A text named `country` mostly contains the country's name. */
    isPlainText: -1.5,
    /** ObjectIds and UUIDs are never anything else. */
    hasIdentifierType: 2,
    dataTypeAgree: 0.5,
    dataLengthDiffers: -1,
    hasUnlikelyType: -2,
    /** Many tables have a start date with a meaning of its own. */
    hasDatePart: -3,
    /** Whether both tables are in the same container. */
    isNeighbour: 0.25,
    /** Whether the tables' names have the same first word: `cms_tag` and `cms_system`. */
    sharesPrefix: 0.4,
    /** Whether the parent's key is itself a foreign key. The column then more probably refers to where that leads. */
    isBorrowedKey: -1,
    /** `store_id` to `store.manager_id` */
    keyNamesOther: -1.25,
    isAlternateKey: -0.75,
    /** Whether the parent only joins two other tables, which the child more probably refers to. */
    isJunctionTable: -3,
    /** Whether the column is the whole key of its table. */
    isWholeKey: -0.5,
    suspiciousNullRatio: -1.5,
    violatesRange: -4,
    /** Whether the key's values are known to repeat. */
    violatesCardinalityConstraint: -3,
    /** The logarithm of the ratio of the average widths. */
    avgWidthDiff: -1.5,
  },
} satisfies Classifier<string>;

/** Guesses with this probability or more are shown. */
export const offeredFrom = 0.35;

/** Guesses with this probability or more are chosen by default. */
export const takenFrom = 0.6;

/** A column with a smaller share of distinct values can't be a key by itself. */
export const uniqueFrom = 0.995;
