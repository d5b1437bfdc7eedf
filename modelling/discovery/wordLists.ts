// All words stand in lower case and in the singular, as `tokenize` gives them.

const setOf = (words: string): ReadonlySet<string> => new Set(words.split(' '));

/** Names that end in one of these are nearly always identifiers. */
export const identifierWords = setOf('id uuid guid uid oid key pk sk fk ref');

/**
 * Names that end in one of these are as often identifiers as counts or descriptions: `order_no`, but `phone_number` and
 * `postal_code`.
 */
export const weakIdentifierWords = setOf('code cd no nr num number slug');

/** Identifiers by themselves that say what they identify: `isbn`. */
export const naturalKeyWords = setOf('sku isbn ean iban vin ssn email username login');

/** After `id`, these words describe or repeat it. Any other word there is a role: `team_id_home`. */
export const aboutIdWords = setOf(
  'type desc description name count hash format length prefix number no code fk pk key ref',
);

/** Endings that are often written without a separator: `customerid`, `deptno`. */
export const gluedEndings = ['uuid', 'guid', 'id', 'key', 'code', 'number', 'no'];

/** Words that end like that by chance. */
export const wholeWords = setOf(
  'unpaid prepaid valid invalid avoid solid rapid liquid fluid hybrid android pyramid rowguid monkey turkey hockey ' +
    'jockey barcode unicode postcode zipcode casino piano volcano',
);

/** Columns that distinguish the rows of one parent: `line_no` within an order, `start_date` within a history. */
export const discriminatorWords = setOf('line seq sequence position version revision start effective from');

/** A table whose name ends in one of these has many rows for each row of its parent. */
export const listWords = setOf('history line item lineitem detail entry version revision log');

/** Words in names of tables that say nothing about the content. */
export const tableAffixes = setOf('t tb tbl table dim fact d f header hdr');

/** Names for another row of the same table. */
export const selfWords = setOf('parent pid manager mgr supervisor boss reportto predecessor');

const roleGroups = [
  {
    roles: setOf('user author owner creator editor assignee reporter approver requester reviewer sender recipient by'),
    tables: ['user', 'member', 'person', 'account', 'employee'],
  },
  { roles: setOf('manager mgr supervisor boss rep clerk'), tables: ['employee', 'staff', 'emp'] },
  { roles: setOf('customer client buyer'), tables: ['customer', 'client'] },
  { roles: setOf('supplier vendor'), tables: ['supplier', 'vendor'] },
];

/** Roles that columns name, and the tables that contain them, the most probable first. */
export const synonymGroups = roleGroups.map((group) => ({
  ...group,
  words: new Set([...group.roles, ...group.tables]),
}));

/** A column with one of these in its name is often empty, which isn't counted against it. */
export const rarelyFilledParts = 'parent 3 4 5 6 7 8 9 10 11 12 close cancel return refund reason'.split(' ');

export const irregularPlurals: ReadonlyMap<string, string> = new Map([
  ['people', 'person'],
  ['children', 'child'],
  ['men', 'man'],
  ['women', 'woman'],
  ['movies', 'movie'],
  ['cookies', 'cookie'],
  ['statuses', 'status'],
  ['buses', 'bus'],
  ['aliases', 'alias'],
  ['menus', 'menu'],
  ['skus', 'sku'],
]);
