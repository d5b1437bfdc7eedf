/*
 * Rewrites view queries after columns have moved to another table, so that they read these from
 * the new one. Comparing the two models gives the moved columns by their ids; each query is then
 * split into tokens, its column uses are matched with the tables of the former model, and single
 * tokens are replaced. If one use can't follow, all of the view's edits are dropped and unclear
 * columns get their former table's name instead. Queries must still have the former names when
 * they come in.
 */
import { memoize, memoizeWith } from '../../../common/memoize.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { textOrEmpty, withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { findChangedTrees } from '../../../modelling/edits/changedTrees.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { findColumnUses } from '../writing/columnUses.ts';
import { quoteLike, replaceTokens, toName } from '../writing/expressions.ts';
import { isAlias } from '../writing/nameOwners.ts';
import { createNesting, getDependentEntityNames, listJoined, listStars, readClauses } from '../writing/queries.ts';
import { findSourcesOfView } from '../writing/renameInQueries.ts';
import { removeItems } from './changeSelectList.ts';
import { readView } from './readView.ts';
import { readSelectList, type SelectItem } from './selectList.ts';

/** Lets queries read columns that have moved from their new table, where a query reads that, too. */
export const followMovedColumns = (model: Model, before: Model): Model => {
  const { views } = model;
  // A query that was changed along with the model stays as it is, since it may already have the
  // new names.
  const isAsBefore = ({ id, selectStatement }: View): boolean =>
    indexById(before.views).get(id)?.selectStatement === selectStatement;
  const follow = (view: View): View => (isAsBefore(view) ? followInView(view, { model, before }) : view);
  return views && listMovedColumns(before, model).size > 0
    ? withChanges(model, { views: mapList(views, follow) })
    : model;
};

interface MovedColumn {
  /** The table that it is in now. */
  readonly tableId: Id;
  readonly name: string;
}

const listMovedColumns = memoizeWith((before: Model, model: Model): ReadonlyMap<Id, MovedColumn> => {
  const trees = findChangedTrees(before, model).filter(({ above }) => above.length === 0);
  // A column counts as gone if its table still exists without it. A table that was deleted
  // altogether adds nothing here, even if its columns turn up elsewhere.
  const gone = new Set(
    trees.flatMap(({ before: old, after }) =>
      (old?.properties ?? []).flatMap(({ id }) => (after && !indexById(after.properties).has(id) ? id : [])),
    ),
  );
  if (gone.size === 0) return new Map();
  // Ids decide, so a column that was renamed while it moved is still found, and gets its new name
  // here. Tables must be among the collections of the new model, so a field that turns up in a
  // view doesn't count.
  return new Map(
    trees.flatMap(({ after }) =>
      (after?.properties ?? []).flatMap((field) =>
        gone.has(field.id) && indexById(model.collections).has(after?.id ?? '')
          ? [[field.id, { tableId: after?.id ?? '', name: getNameInDatabase(field) }] as const]
          : [],
      ),
    ),
  );
});

/** The same for one view, whose query has the names of the former model. */
export const followInView = (view: View, versions: Readonly<Record<'model' | 'before', Model>>): View => {
  const { model, before } = versions;
  const former = indexById(before.views).get(view.id);
  if (!former || listMovedColumns(before, model).size === 0) return view;

  const read = readMovedColumns(textOrEmpty(view.selectStatement), former, versions);
  const { query, tokens, clauses, tables } = read;
  const outer = readSelectList(query)?.select;
  // There, a star may show the column by itself now.
  const isInnerWithStar = (select: number): boolean =>
    select !== outer && listStars(tokens, clauses).some((star) => star.select === select);
  const texts = new Map<number, string>();
  for (const use of read.moved) {
    const { place, name, owner, column, select } = use;
    // The new table has to stand exactly once in the same select. With none there is nothing to
    // read from, and with two, as in a self join, either could be meant.
    const [table, ...same] = tables.filter((each) => each.select === select && each.known?.tableId === column.tableId);
    // Half a query would show other rows, and so would a join that compares a table with itself.
    if (!table || same.length > 0 || isInnerWithStar(select) || joinsTables(read, use))
      return withChanges(view, { selectStatement: nameFormerTables(read) });

    // Finds where the qualifier starts. With `total` at place 9, `o.total` starts at 7 and
    // `shop.o.total` at 5, as token 6 is a dot. These tokens are emptied because the new qualifier
    // is written into the column's own place.
    const first = owner === undefined ? place : tokens[place - 3] === '.' ? place - 4 : place - 2;
    for (let each = first; each < place; each += 1) texts.set(each, '');
    const isShown =
      /^(?:select|distinct|,)$/i.test(tokens[first - 1] ?? '') && /^(?:from|,)$/i.test(tokens[place + 1] ?? '');
    // Keeps the name of the view's column: if `total` is now `amount`, `SELECT o.total FROM`
    // becomes `SELECT c.amount AS total FROM`. In `o.total AS t` an AS follows the column, so no
    // second alias is added.
    const isRenamed = column.name.toLowerCase() !== name && isShown && clauses[place]?.clause === 'select';
    texts.set(place, `${table.written}.${quoteLike(query, column.name)}${isRenamed ? ` AS ${tokens[place]}` : ''}`);
  }
  if (texts.size === 0) return view;
  // The new query is read with the former model, in which the new table lacks the moved column.
  // That is how leaveToStars recognises the items that were moved.
  const written = leaveToStars(before, {
    ...former,
    selectStatement: replaceTokens(query, (_, place) => texts.get(place)),
  });
  return written === undefined ? view : { ...view, selectStatement: written };
};

type ReadQuery = ReturnType<typeof readMovedColumns>;
type MovedUse = ReadQuery['moved'][number];

/** The tables that a query reads, and where it reads columns that have moved since. It has the names of the former view. */
const readMovedColumns = (
  query: string,
  former: View,
  { model, before }: Readonly<Record<'model' | 'before', Model>>,
) => {
  const moved = listMovedColumns(before, model);
  // A name that fits several sources is left out, so its columns are never taken for moved ones.
  const known = getDependentEntityNames(query).flatMap((old) => {
    const [table, ...others] = findSourcesOfView(before, former, old);
    return table && others.length === 0 ? { old, tableId: table.id, columns: listColumns(table) } : [];
  });
  const { tokens, named, uses } = findColumnUses(query, known);
  const clauses = readClauses(tokens);
  const getSelect = (place: number): number => clauses[place]?.select ?? 0;
  return {
    query,
    tokens,
    clauses,
    uses,
    tables: named.map(({ first, last, alias, known: source }) => ({
      known: source,
      select: getSelect(first),
      written: tokens[isAlias(tokens[alias]) ? alias : last] ?? '',
    })),
    moved: uses.flatMap((use) => {
      // A use that may mean several tables is skipped. Otherwise its name leads to the id in the
      // former table, and the id to the moved column.
      const [source, ...others] = new Set(use.meant);
      const column = others.length === 0 ? moved.get(source?.columns.get(use.name) ?? '') : undefined;
      return source && column ? { ...use, source, column, select: getSelect(use.place) } : [];
    }),
  };
};

/** Whether the column stands behind a FROM, or is compared with that of another table. */
const joinsTables = ({ tokens, clauses, uses }: ReadQuery, { place, select, source }: MovedUse): boolean => {
  // The nearest clause of the same select decides first: within FROM, the column belongs to a join
  // condition.
  const around = clauses.findLast((each, at) => at <= place && each.select === select && each.clause !== '');
  if (around?.clause === 'from') return true;
  // Looks at the single condition around the column. In `WHERE o.total > c.credit AND o.id = 1` it
  // ends at AND, and `c.credit` makes it a join; `WHERE o.total > 5` is none. Without a closing
  // word it runs to the end of the query.
  const start = tokens.findLastIndex((token, at) => at < place && endsCondition.test(token));
  const end = tokens.findIndex((token, at) => at > place && endsCondition.test(token));
  return (
    /^(?:where|having|and|or|when)$/i.test(tokens[start] ?? '') &&
    uses.some((use) => use.place > start && (use.place < end || end < 0) && use.meant.some((each) => each !== source))
  );
};

const endsCondition = /^(?:select|from|where|having|and|or|when|then|else|group|order|union)$/i;

/**
 * The query with their former tables before columns that it would now find in the new ones. So they are known to be gone.
 */
const nameFormerTables = ({ query, tokens, clauses, tables, moved }: ReadQuery): string => {
  const listQueriesAround = createNesting(tokens, clauses);
  const joined = new Set(listJoined(tokens).flatMap(({ places }) => places));
  const texts = new Map(
    moved.flatMap(({ place, owner, select, source, column }) => {
      const around = listQueriesAround(select);
      const visible = tables.filter((each) => around.includes(each.select));
      const [table, ...same] = visible.filter(({ known }) => known === source);
      // Names of surrounding queries are visible in a subquery too, so the new table may capture a
      // bare column from there. Columns with an owner need no change.
      const isTaken = visible.some(({ known }) => known?.tableId === column.tableId);
      const isUnclear = isTaken && owner === undefined && !joined.has(place);
      return isUnclear && table && same.length === 0 ? [[place, `${table.written}.${tokens[place]}`] as const] : [];
    }),
  );
  return texts.size > 0 ? replaceTokens(query, (_, place) => texts.get(place)) : query;
};

/** The query without columns that a star of their new table shows, too. Undefined if it can't do without them. */
const leaveToStars = (before: Model, view: View): string | undefined => {
  const query = textOrEmpty(view.selectStatement);
  const read = readView(before, view);
  const { items = [] } = read?.list ?? {};
  const isDoubled = ({ name, column }: SelectItem): boolean => {
    const table = read?.tables.find(({ alias }) => alias === column?.owner);
    const isNew = table?.owner && !listColumns(table.owner).has(column?.name ?? '');
    const isStarred = items.some(({ star }) => star && (star.owner ?? table?.alias) === table?.alias);
    // The item must show the column under its own name. `c.amount AS total` stays beside `c.*`,
    // which would only show `amount`.
    return isNew === true && isStarred && toName(name) === column?.name;
  };
  const doubled = new Set(items.flatMap((item, place) => (isDoubled(item) ? place : [])));
  const left = read && doubled.size > 0 ? removeItems(query, read, doubled) : query;
  // Undefined makes followInView keep the query it was given.
  return left === query && doubled.size > 0 ? undefined : left;
};

/**
 * Of two fields with the same key, the later one wins.
 */
const listColumns = memoize(
  (table: TreeItem): ReadonlyMap<string, Id> =>
    new Map((table.properties ?? []).map((field) => [nameInSmallLetters(field), field.id])),
);
