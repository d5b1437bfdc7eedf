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
    /** The logarithm of its place. */
    ordinalPosition: -0.7,
    isNotNull: 0.75,
    /** May be empty, in a table that says of others that they may not. */
    isNullable: -1.5,
    isUnique: 1,
    /** The database counts it up. */
    isGenerated: 3,
    /** A date, a fraction, a long text. */
    hasUnlikelyType: -2.5,
    nullRatio: -20,
    /** By how much the share of distinct values is above a half. */
    uniqueRatio: 5,
    /** The logarithm of its average width, beyond ten characters. */
    width: -1,
  },
} satisfies Classifier<string>;

/** Whether a column, or several, refer to a key. */
export const pairClassifier = {
  bias: -5.25,
  weights: {
    // What the column's name points to. One of these holds.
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
    /** It has a column of the same name for each part of a composite key. */
    namesAllParts: 6.75,

    /** How much of the key's name the column has. */
    tokenShareRatioLd: 0.25,
    /** How much of the column's name the key and its table account for. */
    tpcSimilarity: 1,
    /** How many letters its name is away from the table's. */
    levenshteinToTable: -0.01,
    /** Column and table are called by words of one meaning: 0.3 at most. */
    groupBelonging: 1.5,
    /** `team1_id` beside `team2_id` */
    isDoppelganger: 0.25,

    /** Words before what it points to, as in `billing_address_id`: 1 for one, and less for each further one. */
    hasRole: -0.65,
    /** Neither name is matched as a whole: `purchase_order_id` to `work_order`. */
    isLooseMatch: -1.5,
    isIdentifier: 2,
    isWeakIdentifier: 0.5,
    /** It ends as the key does: `…_code` to `code`. */
    endsLikeKey: 1,
    /** `country_code` to `countries.id` */
    endsUnlikeKey: -1.5,
    /** A text that is just called `country` mostly holds the country's name. */
    isPlainText: -1.5,
    /** ObjectIds and UUIDs are never anything else. */
    hasIdentifierType: 2,
    dataTypeAgree: 0.5,
    dataLengthDiffers: -1,
    hasUnlikelyType: -2,
    /** Many tables have a start date, and each its own. */
    hasDatePart: -3,
    /** Both lie in one container. */
    isNeighbour: 0.25,
    /** The tables' names begin alike: `cms_tag` and `cms_system`. */
    sharesPrefix: 0.4,
    /** The parent's key is itself a foreign key, so the column more likely means where that one leads. */
    isBorrowedKey: -1,
    /** `store_id` to `store.manager_id` */
    keyNamesOther: -1.25,
    isAlternateKey: -0.75,
    /** The parent only joins two others, and the child may well refer to those. */
    isJunctionTable: -3,
    /** It is all of its table's key. */
    isWholeKey: -0.5,
    suspiciousNullRatio: -1.5,
    violatesRange: -4,
    /** The key's values were counted, and they repeat. */
    violatesCardinalityConstraint: -3,
    /** By how many times the average widths differ, as a logarithm. */
    avgWidthDiff: -1.5,
  },
} satisfies Classifier<string>;

/** From here on a guess is shown to a person. */
export const offeredFrom = 0.35;

/** From here on it is taken without asking. */
export const takenFrom = 0.6;

/** A column with fewer distinct values than this share is no key by itself. */
export const uniqueFrom = 0.995;
