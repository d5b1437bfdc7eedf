// All words stand in lower case and in the singular, as `tokenize` gives them.

const setOf = (words: string): ReadonlySet<string> => new Set(words.split(' '));

/** A name that ends in one of these is an identifier, and hardly anything else. */
export const identifierWords = setOf('id uuid guid uid oid key pk sk fk ref');

/** These identify as often as they count or describe: `order_no`, but `phone_number` and `postal_code`. */
export const weakIdentifierWords = setOf('code cd no nr num number slug');

/** These identify by themselves, but say of what: `isbn`. */
export const naturalKeyWords = setOf('sku isbn ean iban vin ssn email username login');

/** Behind `id` they say something about it, or repeat it. Any other word there is a role: `team_id_home`. */
export const aboutIdWords = setOf(
  'type desc description name count hash format length prefix number no code fk pk key ref',
);

/** What people write on to a word without a gap: `customerid`, `deptno`. */
export const gluedEndings = ['uuid', 'guid', 'id', 'key', 'code', 'number', 'no'];

/** Words that only happen to end like that. */
export const wholeWords = setOf(
  'unpaid prepaid valid invalid avoid solid rapid liquid fluid hybrid android pyramid rowguid monkey turkey hockey ' +
    'jockey barcode unicode postcode zipcode casino piano volcano',
);

/** Tell apart the rows that belong to one parent: `line_no` within an order, `start_date` within a history. */
export const discriminatorWords = setOf('line seq sequence position version revision start effective from');

/** A table whose name ends so has many rows for one of its parent. */
export const listWords = setOf('history line item lineitem detail entry version revision log');

/** Around the names of tables, they say nothing about what is in there. */
export const tableAffixes = setOf('t tb tbl table dim fact d f header hdr');

/** What a row calls another of its own table. */
export const selfWords = setOf('parent pid manager mgr supervisor boss reportto predecessor');

const roleGroups = [
  {
    roles: setOf('user author owner creator editor assignee reporter approver requester reviewer sender recipient by'),
    tables: ['user', 'member', 'person', 'account', 'employee'],
  },
  { roles: setOf('manager mgr supervisor rep clerk'), tables: ['employee', 'staff', 'emp'] },
  { roles: setOf('customer client buyer'), tables: ['customer', 'client'] },
  { roles: setOf('supplier vendor'), tables: ['supplier', 'vendor'] },
];

/** The role that a column names, and what the tables are called whose rows play it. The likeliest stands first. */
export const synonymGroups = roleGroups.map((group) => ({
  ...group,
  words: new Set([...group.roles, ...group.tables]),
}));

/** A column with one of these in its name is often empty, and is none the worse a foreign key for it. */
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
