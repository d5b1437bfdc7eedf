import { namesOwnTable, type TableNames } from './tableNames.ts';
import type { Column, Table } from './tables.ts';
import type { pairClassifier } from './weights.ts';
import { selfWords, synonymGroups } from './wordLists.ts';
import { listRuns, listTails } from './words.ts';

/** Columns that others may refer to. */
export interface ParentKey {
  readonly table: Table;
  readonly columns: readonly Column[];
  /** Whether it isn't the primary key. */
  readonly isAlternate: boolean;
  /** Whether it is named after another table. */
  readonly isBorrowed: boolean;
  /** Whether its name is about something else than its table. */
  readonly namesOther: boolean;
}

type Hint = Extract<keyof typeof pairClassifier.weights, `names${string}` | 'resemblesTable'>;

/** A key that a column's name points to. */
export interface Lead {
  readonly parent: ParentKey;
  readonly hint: Hint;
  /** The number of words in the name before those that match. */
  readonly roleWords: number;
}

/**
 * Finds keys by the names that columns may use for them. Comparing each column with each key would take minutes in a
 * large model.
 */
export interface ParentIndex {
  readonly add: (table: Table) => void;
  readonly findLeads: (column: Column, table: Table) => readonly Lead[];
  /** Finds composite keys that contain a column with this name. */
  readonly findComposite: (column: Column, table: Table) => readonly ParentKey[];
}

/** A name that matches more keys than this is ignored. */
const mostNamesakes = 12;

export const createParentIndex = (names: TableNames, mayBeParent: (column: Column) => boolean): ParentIndex => {
  const keys = new Map<string, ParentKey[]>();
  const enter = (kind: Hint, name: string, parent: ParentKey): void => {
    for (const entry of [`${kind} ${name}`, `${kind} ${name} ${parent.table.bucketId}`]) {
      const namesakes = keys.get(entry);
      if (namesakes) namesakes.push(parent);
      else keys.set(entry, [parent]);
    }
  };
  // In a model with a schema for each customer, hundreds of tables have the same name, and only the one in the same
  // schema counts.
  const find = (kind: Hint, name: string, { bucketId }: Table): readonly ParentKey[] => {
    const everywhere = keys.get(`${kind} ${name}`) ?? [];
    const found = everywhere.length > mostNamesakes ? (keys.get(`${kind} ${name} ${bucketId}`) ?? []) : everywhere;
    return found.length > mostNamesakes ? [] : found;
  };

  return {
    add: (table) => {
      for (const parent of listKeys(table, names, mayBeParent))
        for (const [kind, name] of listNames(parent)) enter(kind, name, parent);
    },
    findLeads: (column, table) => findLeads(column, { table, names, find: (hint, name) => find(hint, name, table) }),
    findComposite: (column, table) => find('namesAllParts', column.plainName, table),
  };
};

/**
 * Finds the keys that other tables may refer to. Beside `_id`, documents often have an older id, which other documents
 * use.
 */
const listKeys = (table: Table, names: TableNames, mayBeParent: (column: Column) => boolean): readonly ParentKey[] => {
  const isOwn = (column: Column): boolean => column.stem.length === 0 || namesOwnTable(column, table, names);
  const isAlternate = (column: Column): boolean =>
    !table.key.includes(column) &&
    column.identifies !== undefined &&
    (column.isUnique || isOwn(column)) &&
    mayBeParent(column);
  const toKey = (columns: readonly Column[]): ParentKey => ({
    table,
    columns,
    isAlternate: columns !== table.key,
    namesOther: columns.every((column) => column.identifies === 'surely' && !isOwn(column)),
    isBorrowed: columns.every((column) => !isOwn(column) && names.tails.has(column.stem.join(''))),
  });

  return [table.key, ...table.columns.filter(isAlternate).map((column) => [column])]
    .filter((columns) => columns.length > 0 && columns.every(({ canBeJoined }) => canBeJoined))
    .map(toKey);
};

const listNames = ({ table, columns, isBorrowed }: ParentKey): readonly (readonly [Hint, string])[] => {
  const [column, ...others] = columns;
  if (!column || others.length > 0) return columns.map(({ plainName }) => ['namesAllParts', plainName]);

  const [, ...ends] = listTails(table.words);
  return [
    ['namesTable', table.name],
    ['namesSelf', table.id],
    ...ends.map((end) => ['namesEndOfTable', end] as const),
    isBorrowed ? ['namesHeir', `${column.plainName} ${table.name}`] : ['namesKey', column.plainName],
  ];
};

/** The table of the column whose parent is looked for. */
interface Search {
  readonly table: Table;
  readonly names: TableNames;
  readonly find: (hint: Hint, name: string) => readonly ParentKey[];
}

const findLeads = (column: Column, search: Search): readonly Lead[] => {
  const { table, find } = search;
  const { stem, ending, identifies, hasIdentifierType } = column;
  if (stem.length === 0) return [];

  const listLeads = (hint: Hint, name: string, roleWords = 0): readonly Lead[] =>
    find(hint, name).map((parent) => ({ parent, hint, roleWords }));
  const name = stem.join('');
  const last = stem.at(-1) ?? '';
  // `user2_id` is a user's id, unless a table is numbered like that.
  if (/^\d/.test(last) && !listTails(stem).some((tail) => find('namesTable', tail).length > 0))
    return findLeads({ ...column, stem: stem.slice(0, -1) }, search);

  const literal = listTails(stem).flatMap((tail, roleWords) => [
    ...listLeads('namesTable', tail, roleWords),
    ...listLeads('namesKey', tail + ending, roleWords),
    ...listLeads('namesEndOfTable', tail, roleWords),
    // `country_name` refers to the `name` of `countries`.
    ...(ending === '' && tail !== last ? listLeads('namesTable', tail.slice(0, -last.length), roleWords) : []).filter(
      ({ parent }) => parent.columns[0]?.plainName === last,
    ),
  ]);
  const heirs = identifies
    ? listRuns(table.words).flatMap((run) => listLeads('namesHeir', `${name}${ending} ${run}`))
    : [];
  const synonyms = synonymGroups
    .filter(({ roles }) => roles.has(last))
    .flatMap(({ tables }) => tables.map((each) => find('namesTable', each)).find((found) => found.length > 0) ?? [])
    .map((parent): Lead => ({ parent, hint: 'namesSynonym', roleWords: 0 }));
  // A department's manager is an employee, if there is such a table.
  const isSelf = selfWords.has(name) && synonyms.length === 0;
  const mayBeShort = literal.length === 0 && (identifies !== undefined || hasIdentifierType);

  return [
    ...literal,
    // The longest name is the closest match.
    ...heirs.filter(({ parent }) => parent.table !== table).slice(0, 1),
    ...synonyms,
    ...(isSelf ? listLeads('namesSelf', table.id) : []),
    ...(mayBeShort ? findLooseLeads(column, search) : []),
  ];
};

/** Finds parents for a name that matches no table exactly. The reading that ignores the fewest words counts. */
const findLooseLeads = ({ stem, isIdFirst }: Column, { names, find }: Search): readonly Lead[] => {
  for (let roleWords = 0; roleWords < stem.length; roleWords++) {
    const words = isIdFirst ? stem.slice(0, stem.length - roleWords) : stem.slice(roleWords);
    // Two letters may be short for anything. After another word they mostly are a unit or a code.
    const longForms = roleWords > 0 && words.join('').length < 3 ? [] : names.findLongForms(words);
    const parents = [
      ...longForms.flatMap((name) => find('namesTable', name)),
      ...(isIdFirst ? find('namesKey', `${words.join('')}id`) : []),
    ];
    if (parents.length > 0) return parents.map((parent) => ({ parent, hint: 'resemblesTable', roleWords }));
  }
  return [];
};
