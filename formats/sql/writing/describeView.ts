import { memoize, memoizeWith } from '../../../common/memoize.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { listRows, textOf, textOrEmpty } from '../../../model/objects.ts';
import { getLostNames } from '../../../model/systemData.ts';
import type { View } from '../../../model/view.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { describeColumnsOfQuery } from './columnsOfQuery.ts';
import { findUnevenQueries } from './combinedColumns.ts';
import { describeIndexes, describeObject, isColumnActivated, readKeyList } from './describeTable.ts';
import { filterUsedColumns } from './columnUses.ts';
import { translateForModel } from './translateForModel.ts';
import { getDependentEntityNames, type QuerySource } from './queries.ts';
import { isActive } from './lists.ts';
import { isWhole, joinTables, listInactiveParts } from './joinTables.ts';
import type { DdlJob } from './provider.ts';
import type { KeyPart, Schema, SchemaObject, SqlView, ViewColumn, ViewSource } from './sqlObjects.ts';
import { trimmedText } from './values.ts';
import { listOtherMeanings } from './vocabulary/otherMeanings.ts';

export const describeView = (job: DdlJob, view: View): SqlView => {
  const alone = describeAlone(view, job);
  const missing = findMissingView(job, view);
  const isRefused = missing?.foreign || missing?.switchedOff?.length || missing?.lostNames?.length;
  const refusedSource = missing !== alone && isRefused ? missing.name : undefined;
  return job.provider.hydrateView({ ...alone, isActivated: !missing, refusedSource });
};

/** A view that this one needs and that can't be created, maybe through several other views. */
const findMissingView = (job: DdlJob, view: View): SqlView | undefined => {
  const sound = getSoundViews(job);
  const reached = new Set([view]);
  for (const each of reached) {
    const described = describeAlone(each, job);
    if (!described.isActivated) return described;
    for (const source of described.sourceViews) if (!sound.has(source)) reached.add(source);
  }
  for (const each of reached) sound.add(each);
  return undefined;
};

const getSoundViews = memoize((_job: DdlJob) => new Set<View>());

/** Describes a view as if all views that it reads were there. */
const describeAlone = memoizeWith((view: View, job: DdlJob) => {
  const described = describeOwnProperties(job, view);
  const sources = findSources(job, described).filter(({ id }) => id !== view.id);
  const sourceViews = sources.filter(isActive).flatMap(({ id }) => indexById(job.model.views).get(id) ?? []);
  const switchedOff = describeObject(job, view).isActivated ? listSwitchedOff(job, described) : [];
  const lostNames = described.selectStatement ? getLostNames(view) : [];
  const isActivated = described.isActivated && switchedOff.length === 0 && lostNames.length === 0;
  return { ...described, isActivated, switchedOff, lostNames, sourceViews };
});

/**
 * The names in a query of what is switched off. No part can be removed from a person's statement, and without a part of
 * its key, a join would give other rows. If one of the names may mean several tables, an active one is enough.
 */
const listSwitchedOff = (job: DdlJob, view: SqlView): readonly string[] => {
  const { id, schema, selectStatement, partitionedTables, sources } = view;
  if (!selectStatement) {
    const joins = partitionedTables.length > 0 ? [] : sources.flatMap(({ joinedBy }) => joinedBy ?? []);
    return [...new Set(joins.flatMap(listInactiveParts).map(({ name }) => name))];
  }

  const read = getDependentEntityNames(selectStatement).map((old) => {
    const objects = findObjectsCalled(job, old, schema).filter((each) => each.id !== id);
    const columns = objects.flatMap(({ properties: owner }) => {
      const own = (owner.properties ?? []).map((field) => ({
        name: getNameInDatabase(field),
        isActivated: hasColumn(job, owner, field),
      }));
      // If it has none left, it is missing itself.
      return own.some(isActive) ? own : [];
    });
    return { old, objects, columns: joinNamesakes(columns) };
  });
  const gone = read.flatMap(({ objects }) => (objects.some(isActive) ? [] : objects.slice(0, 1)));
  const goneColumns = filterUsedColumns(selectStatement, read, (column) => !isActive(column));
  return [...new Set([...gone, ...goneColumns].map(({ name }) => name))];
};

const joinNamesakes = (items: readonly KeyPart[]): ReadonlyMap<string, KeyPart> =>
  new Map(
    items
      .toSorted((one, other) => Number(isActive(one)) - Number(isActive(other)))
      .map((item) => [item.name.toLowerCase(), item]),
  );

/** Describes a view. It is deactivated with the table that it is defined on, and if it has no columns left. */
const describeOwnProperties = (job: DdlJob, view: View): SqlView => {
  const own = describeObject(job, view);
  const columns = (view.properties ?? []).map((field) => describeViewColumn(job, field));
  const findOwners = (source: QuerySource) =>
    findObjectsCalled(job, source, own.schema).map(({ properties }) => properties as TreeItem);
  const { query, ...ofQuery } = describeColumnsOfQuery({
    query: trimmedText(view.selectStatement).replace(/;$/, ''),
    fields: view.properties,
    columns,
    isUpdate: job.isUpdate,
    findOwners,
  });
  const { sql: selectStatement, ...translated } = translateForModel(job, query);
  const foreign = translated.foreign ?? findUnevenQueries(query, findOwners);
  const base = findObject(job, view.viewOn);
  const partitionedTables = listRows(view.partitioned && view.partitionedTables).flatMap(
    ({ table }) => findObject(job, textOf(table)) ?? [],
  );
  const shown = columns.some(isActive) ? columns.filter(isActive) : columns;
  const tables = shown.flatMap(({ source }) => source?.table ?? []);
  const sources = joinSources(job, { base, tables, isBaseKnown: view.quorvelanMeta?.hasLostQuery === true });

  const findKeys = (list: unknown) => readKeyList(list, (id) => indexById(columns).get(id));
  const indexes = describeIndexes(job, view, findKeys).flatMap(
    (index) => job.provider.hydrateViewIndex(index, own) ?? [],
  );
  const hasColumns = sources.length > 0 && (columns.length === 0 || columns.some(isActive));
  const hasQuery = selectStatement || (partitionedTables.length > 0 ? partitionedTables.some(isActive) : hasColumns);
  return {
    ...own,
    isActivated: own.isActivated && (base?.isActivated ?? true) && Boolean(hasQuery) && !foreign,
    selectStatement,
    foreign,
    otherMeanings: listOtherMeanings({
      ...job.provider.speaker,
      model: job.model,
      given: query,
      written: selectStatement,
    }),
    ...ofQuery,
    sources,
    partitionedTables,
    indexes,
  };
};

const findObject = (job: DdlJob, id: Id = ''): SchemaObject | undefined => {
  const item = findInLists<TreeItem>([job.model.collections, job.model.views], id);
  return item && describeObject(job, item);
};

const findShown = (job: DdlJob, { refType, refIdPath = [] }: Field) => {
  const [tableId, fieldId = ''] = refType === 'collectionReference' ? refIdPath : [];
  const table = findObject(job, tableId);
  return { table, shown: indexById(table?.properties.properties).get(fieldId) };
};

/** Whether the script gives the column to a table or view. A view lacks what is deactivated in the table that it shows. */
const hasColumn = (job: DdlJob, owner: TreeItem | undefined, field: Field, readers: readonly Field[] = []): boolean => {
  if (!isColumnActivated(field, owner)) return false;
  const { table, shown } = findShown(job, field);
  // Views may read each other in a circle.
  const isEnd = !table || !shown || readers.includes(field);
  return isEnd || (table.isActivated && hasColumn(job, table.properties, shown, [...readers, field]));
};

const describeViewColumn = (job: DdlJob, field: Field): ViewColumn => {
  const { table, shown } = findShown(job, field);
  const source = table && shown && { table, name: getNameInDatabase(shown) };
  return {
    id: field.id,
    name: getNameInDatabase(field) || (source?.name ?? ''),
    description: textOrEmpty(field.refDescription) || textOrEmpty(field.description),
    isActivated: hasColumn(job, undefined, field) && (table?.isActivated ?? true),
    source,
  };
};

interface Sources {
  /** The table that the view is defined on. */
  readonly base: SchemaObject | undefined;
  /** Those whose columns it shows. */
  readonly tables: readonly SchemaObject[];
  /** Whether a query has named the base. Otherwise it is the table that was selected when the view was added. */
  readonly isBaseKnown: boolean;
}

/** A selected table that the shown ones don't need to be joined is left out. It would repeat rows, and hide others. */
const joinSources = (job: DdlJob, { base, tables, isBaseKnown }: Sources): readonly ViewSource[] => {
  const all = joinTables(job, [base, ...tables]);
  if (isBaseKnown || tables.length === 0 || tables.some(({ id }) => id === base?.id)) return all;

  const shown = joinTables(job, tables);
  return shown.slice(1).every(({ joinedBy }) => joinedBy && isWhole(joinedBy)) ? shown : all;
};

export const isWithoutQuery = ({ selectStatement, partitionedTables }: SqlView): boolean =>
  !selectStatement && partitionedTables.length === 0;

/** Whether the model has left the view's query behind, maybe on its way through one for other databases. */
export const losesQuery = (view: SqlView): boolean =>
  isWithoutQuery(view) && view.properties.quorvelanMeta?.hasLostQuery === true;

/** The tables of a view without a query that no relationship joins to the others. */
export const listUnjoined = (view: SqlView): readonly string[] =>
  isWithoutQuery(view) ? view.sources.slice(1).flatMap(({ table, joinedBy }) => (joinedBy ? [] : table.name)) : [];

/** A sentence for each thing that the view's query has to guess. */
export const describeGuesses = (view: SqlView): readonly string[] => {
  if (!view.isActivated || !isWithoutQuery(view)) return [];

  const joined = view.sources.slice(1);
  const guesses = [
    ['SCRIPTS___LOST_QUERY', view.properties.quorvelanMeta?.hasLostQuery],
    ['SCRIPTS___GUESSED_JOINS', joined.some(({ joinedBy }) => joinedBy)],
    ['SCRIPTS___GUESSED_CROSS_JOINS', listUnjoined(view).length > 0],
    ['SCRIPTS___GUESSED_COLUMNS', view.columns.some(({ isActivated, source }) => isActivated && !source)],
  ] as const;
  const chosen = joined.flatMap(({ table, joinedBy, isDoubtful }) => {
    const columns = view.columns.filter(({ isActivated, source }) => isActivated && source?.table.id === table.id);
    if (!joinedBy || !isDoubtful || columns.length === 0) return [];
    const list = (parts: readonly { readonly name: string }[]): string => parts.map(({ name }) => name).join(', ');
    const { foreignTable, foreignKey } = joinedBy;
    return getText('SCRIPTS___GUESSED_KEY', {
      columns: list(columns),
      table: foreignTable.name,
      key: list(foreignKey),
    });
  });
  return [...guesses.flatMap(([key, isMade]) => (isMade ? getText(key) : [])), ...chosen];
};

/** The tables and views that must be created before it. */
export const findSources = (job: DdlJob, view: SqlView): readonly SchemaObject[] =>
  view.selectStatement
    ? findSourcesOfQuery(job, view.selectStatement, view.schema)
    : [...view.sources.map(({ table }) => table), ...view.partitionedTables];

export const findSourcesOfQuery = (job: DdlJob, query: string, own: Schema): readonly SchemaObject[] =>
  getDependentEntityNames(query).flatMap((source) => findObjectsCalled(job, source, own));

export const findObjectsCalled = (job: DdlJob, source: QuerySource, own: Schema): readonly SchemaObject[] => {
  const namesakes = (groupByName(job.model).get(source.name) ?? []).map((item) => describeObject(job, item));
  return findMeant(source, { namesakes, querySchema: own.name, getSchema: ({ schema }) => schema });
};

interface Namesakes<Item> {
  readonly namesakes: readonly Item[];
  /** The schema of the view. */
  readonly querySchema: string;
  readonly getSchema: (item: Item) => Pick<Schema, 'name' | 'databaseName'>;
}

/**
 * Finds the object that a name means. Without a schema, it is looked for in the query's own first. Other databases may
 * have schemas of the same names.
 */
export const findMeant = <Item>(
  { schemaName, databaseName = '' }: QuerySource,
  { namesakes, querySchema, getSchema }: Namesakes<Item>,
): readonly Item[] => {
  const listInSchema = (name: string) =>
    namesakes.filter((item) => {
      const schema = getSchema(item);
      const isElsewhere = databaseName && schema.databaseName && schema.databaseName.toLowerCase() !== databaseName;
      return schema.name.toLowerCase() === name && !isElsewhere;
    });
  const found = listInSchema(schemaName ?? querySchema.toLowerCase());
  if (found.length > 0) return found;
  return schemaName ? listInSchema('') : namesakes;
};

/** Several schemas may have a table of the same name. */
export const groupByName = memoize(({ collections = [], views = [] }: Model) =>
  Map.groupBy([...collections, ...views], (item) => nameInSmallLetters(item)),
);
