/*
 * Finds constraints and indexes by name and renames, describes or removes them. A constraint is
 * searched within one table, an index across the whole script, and both searches first fill in
 * generated names where the wanted name calls for it. The work then ends in `changeLists` for
 * entries kept in the table's data and in `changeIndexed` for separate indexes. Throughout,
 * missing `News` means removal, so passing it on unchanged is essential.
 */
import type { DdlProperties } from '../parsedDdl.ts';
import { isRecord } from '../../../model/objects.ts';
import { addGeneratedNames, isNamedAfter } from './generatedNames.ts';
import { liftKeysOfColumns, removePrimaryKey } from './columnKeys.ts';
import { isSameName, type ObjectName } from './namedObjects.ts';
import { type CommandOf, type Indexed, nameOf, removeMembers, type Script, type Table } from './script.ts';

/** The changes to a constraint or an index. Without any, it is removed. */
interface News {
  /**
   * A field that is left out keeps its present value.
   */
  readonly name?: string;
  readonly description?: string;
}

type Keywords = Readonly<Record<keyof News, string>>;

const ofKeys = { name: 'constraintName', description: 'constrDescription' };
const ofIndexes = { name: 'indxName', description: 'indxDescription' };
/**
 * The keys are the properties of the table's data that get searched, and the values tell under
 * which property each list keeps a name and a description.
 */
const lists: Readonly<Record<string, Keywords>> = {
  primaryKey: ofKeys,
  uniqueKey: ofKeys,
  chkConstr: { name: 'chkConstrName', description: 'constrDescription' },
  Indxs: ofIndexes,
};

/** Changes a constraint by its name, in whichever list of the table it is. */
export const changeConstraint = (
  script: Script,
  { name, only, ...place }: Omit<CommandOf<'removeConstraint'>, 'type'>,
  news?: News,
): void => {
  // A table that the script doesn't know is passed over without a warning from here.
  const table = script.tablesByName.find(nameOf(place));
  if (!table) return;
  // Needed in addition to the call inside `addGeneratedNames`, which returns before lifting if the
  // wanted name fits no naming scheme.
  liftKeysOfColumns(table);
  addGeneratedNames(table, name);
  // Loops over a copy, because removing a member from the list during the loop could make it skip
  // the next one.
  for (const related of only === 'index' ? [] : [...table.relationships]) {
    if (!isSameName(related.relationship.name, name)) continue;
    if (news) related.relationship = { ...related.relationship, ...news };
    else removeMembers({ own: table.relationships, all: script.relationships }, (each) => each === related);
  }
  if (only === 'foreign key') return;
  // `changeLists` just filters the list and leaves the columns alone, so a primary key that is
  // dropped goes through `removePrimaryKey` first.
  if (!news && table.current.data.primaryKey?.some((key) => isCalled(key, name))) removePrimaryKey(table);
  changeLists(table, Object.keys(lists), name, news);
  for (const indexed of table.indexes.filter(({ index }) => isCalled(index.data, name)))
    changeIndexed(script, indexed, news);
};

/** Changes an index, which is found by its own name alone. The index behind a key has the name of the key. */
export const changeIndex = (script: Script, { schemaName, name }: ObjectName, news?: News): void => {
  const known = script.indexesByName.find({ schemaName, name });
  // The entry found by name may be out of date: the index can have been removed, or renamed while
  // its old name still leads to it. So both are checked before it is used.
  if (known && script.indexes.has(known) && isCalled(known.index.data, name)) {
    changeIndexed(script, known, news);
    return;
  }
  // A schema missing on either side counts as a match.
  const isInSchema = (place: { readonly schemaName?: string | undefined }) =>
    !schemaName || !place.schemaName || isSameName(place.schemaName, schemaName);
  for (const table of script.tables) {
    if (!isInSchema(table.current)) continue;
    if (isNamedAfter(table.current, name)) addGeneratedNames(table, name);
    // A rename or description also reaches the keys, whose index shares their name. A removal
    // doesn't, so dropping an index leaves primary and unique keys in place.
    changeLists(table, news ? ['Indxs', 'primaryKey', 'uniqueKey'] : ['Indxs'], name, news);
  }
  for (const indexed of script.indexes) {
    const { index, table } = indexed;
    if (isCalled(index.data, name) && isInSchema(table?.current ?? index)) changeIndexed(script, indexed, news);
  }
};

/** Whether a new index takes the place of an earlier one that has its name. If the two differ, that is a mistake. */
export const replacesIndex = (
  { warnings }: Script,
  tableName: string,
  { earlier, data }: Readonly<Record<'earlier' | 'data', DdlProperties>>,
): boolean => {
  // With IF NOT EXISTS the earlier index stays and the new one has no effect.
  if (keepsEarlier(data)) return false;
  // Compares columns and filters alone, so a difference in uniqueness, for instance, causes no
  // warning.
  const [before, after] = [earlier, data].map(({ indxKey, columns, indxFilterExpression, where }) =>
    JSON.stringify([indxKey, columns, indxFilterExpression, where]),
  );
  if (before !== after) {
    const name = String(getName(data));
    warnings.push({ message: `Index "${name}" of "${tableName}" is created twice: the later one holds.` });
  }
  return true;
};

/**
 * OR REPLACE outweighs IF NOT EXISTS if both are set.
 */
export const keepsEarlier = ({ ifNotExist, ifNotExists, orReplace }: DdlProperties): boolean =>
  Boolean(ifNotExist || ifNotExists) && !orReplace;

export const getName = ({ constraintName, chkConstrName, indxName }: DdlProperties): unknown =>
  constraintName ?? chkConstrName ?? indxName;

/**
 * Without the check for an empty name, a search for nothing could match constraints that have no
 * name.
 */
export const isCalled = (constraint: DdlProperties, name: unknown): boolean =>
  Boolean(name) && isSameName(getName(constraint), name);

const changeLists = (table: Table, keywords: readonly string[], name: string, news: News | undefined): void => {
  const { data } = table.current;
  const changed = keywords.flatMap((keyword) => {
    // The property may hold one record, a list or nothing; this turns all three into a list.
    const list = [data[keyword]].flat().filter(isRecord);
    if (!list.some((each) => isCalled(each, name))) return [];
    // `applyNews` returns one entry or none, so `flatMap` replaces the constraint or drops it
    // while the others keep their order.
    return [[keyword, list.flatMap((each) => (isCalled(each, name) ? applyNews(each, lists[keyword], news) : each))]];
  });
  if (changed.length > 0) table.current = { ...table.current, data: { ...data, ...Object.fromEntries(changed) } };
};

const changeIndexed = (script: Script, indexed: Indexed, news: News | undefined): void => {
  const [data] = applyNews(indexed.index.data, ofIndexes, news);
  // Registers the new name so that later statements find the index by it.
  if (news?.name) script.indexesByName.add({ schemaName: indexed.index.schemaName, name: news.name }, indexed);
  if (data) indexed.index = { ...indexed.index, data };
  else removeMembers({ own: indexed.table?.indexes ?? [indexed], all: script.indexes }, (each) => each === indexed);
};

/**
 * With the keywords of indexes, `{ name: 'k' }` sets `indxName` to `k` and leaves the rest of the
 * entry alone. Without news the result is empty, which callers take as removal.
 */
const applyNews = (said: DdlProperties, keywords: Keywords = ofKeys, news?: News): readonly DdlProperties[] =>
  news
    ? [
        {
          ...said,
          ...Object.fromEntries(Object.entries(news).map(([word, text]) => [keywords[word as keyof News], text])),
        },
      ]
    : [];
