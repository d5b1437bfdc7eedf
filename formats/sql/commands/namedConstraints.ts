import type { DdlProperties, ParsedRow, TableProperties } from '../parsedDdl.ts';
import { isRecord, omit } from '../../../model/objects.ts';
import { giveGeneratedNames } from './generatedNames.ts';
import { isSameName, type ObjectName } from './namedObjects.ts';
import { type CommandOf, type Indexed, nameOf, removeMembers, type Script, type Table } from './script.ts';

/** What is new of a constraint or an index. Without anything, it is gone. */
interface News {
  readonly name?: string;
  readonly description?: string;
}

type Keywords = Readonly<Record<keyof News, string>>;

const ofKeys = { name: 'constraintName', description: 'constrDescription' };
const ofIndexes = { name: 'indxName', description: 'indxDescription' };
const lists: Readonly<Record<string, Keywords>> = {
  primaryKey: ofKeys,
  uniqueKey: ofKeys,
  chkConstr: { name: 'chkConstrName', description: 'constrDescription' },
  Indxs: ofIndexes,
};

/** Finds it wherever its table keeps it. */
export const changeConstraint = (
  script: Script,
  { name, only, ...place }: Omit<CommandOf<'removeConstraint'>, 'type'>,
  news?: News,
): void => {
  const table = script.tablesByName.find(nameOf(place));
  if (!table) return;
  liftKeysOfColumns(table);
  giveGeneratedNames(table, name);
  for (const related of only === 'index' ? [] : [...table.relationships]) {
    if (!isSameName(related.relationship.name, name)) continue;
    if (news) related.relationship = { ...related.relationship, ...news };
    else removeMembers({ own: table.relationships, all: script.relationships }, (each) => each === related);
  }
  if (only === 'foreign key') return;
  changeLists(table, Object.keys(lists), name, news);
  for (const indexed of table.indexes.filter(({ index }) => isCalled(index.data, name)))
    changeIndexed(script, indexed, news);
};

/** Nothing but its own name tells where it is. */
export const changeIndex = (script: Script, { schemaName, name }: ObjectName, news?: News): void => {
  const isInSchema = (place: { readonly schemaName?: string | undefined }) =>
    !schemaName || !place.schemaName || isSameName(place.schemaName, schemaName);
  for (const indexed of script.indexes) {
    const { index, table } = indexed;
    if (isCalled(index.data, name) && isInSchema(table?.current ?? index)) changeIndexed(script, indexed, news);
  }
  for (const table of script.tables) if (isInSchema(table.current)) changeLists(table, ['Indxs'], name, news);
};

export const getName = ({ constraintName, chkConstrName, indxName }: DdlProperties): unknown =>
  constraintName ?? chkConstrName ?? indxName;

export const isCalled = (constraint: DdlProperties, name: unknown): boolean =>
  Boolean(name) && isSameName(getName(constraint), name);

const changeLists = (table: Table, keywords: readonly string[], name: string, news: News | undefined): void => {
  const { data } = table.current;
  const changed = keywords.flatMap((keyword) => {
    const list = [data[keyword]].flat().filter(isRecord);
    if (!list.some((each) => isCalled(each, name))) return [];
    return [[keyword, list.flatMap((each) => (isCalled(each, name) ? tell(each, lists[keyword], news) : each))]];
  });
  if (changed.length > 0) table.current = { ...table.current, data: { ...data, ...Object.fromEntries(changed) } };
};

const changeIndexed = (script: Script, indexed: Indexed, news: News | undefined): void => {
  const [data] = tell(indexed.index.data, ofIndexes, news);
  if (data) indexed.index = { ...indexed.index, data };
  else removeMembers({ own: indexed.table?.indexes ?? [indexed], all: script.indexes }, (each) => each === indexed);
};

const tell = (said: DdlProperties, keywords: Keywords = ofKeys, news?: News): readonly DdlProperties[] =>
  news
    ? [
        {
          ...said,
          ...Object.fromEntries(Object.entries(news).map(([word, text]) => [keywords[word as keyof News], text])),
        },
      ]
    : [];

/** The keys of single columns join those of their table, which have names. */
const liftKeysOfColumns = (table: Table): void => {
  const { data, tableContent } = table.current;
  const getOptions = (row: ParsedRow, keyword: string) => [row[keyword]].flat().find(isRecord);
  const lifted: TableProperties = {
    primaryKey: tableContent.rows
      .filter((row) => row['primaryKey'])
      .map((row) => ({ ...getOptions(row, 'primaryKeyOptions'), compositePrimaryKey: [row.name] })),
    uniqueKey: tableContent.rows
      .filter((row) => row['unique'])
      .map((row) => ({ ...getOptions(row, 'uniqueKeyOptions'), compositeUniqueKey: [row.name] })),
  };
  if (!lifted.primaryKey?.length && !lifted.uniqueKey?.length) return;
  const rows = tableContent.rows.map((row) =>
    omit(row, ['primaryKey', 'primaryKeyOptions', 'unique', 'uniqueKeyOptions']),
  );
  table.current = {
    ...table.current,
    data: {
      ...data,
      primaryKey: [...(lifted.primaryKey ?? []), ...(data.primaryKey ?? [])],
      uniqueKey: [...(lifted.uniqueKey ?? []), ...(data.uniqueKey ?? [])],
    },
    tableContent: { rows },
  };
};
