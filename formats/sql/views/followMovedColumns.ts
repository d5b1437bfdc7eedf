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
import { readClauses } from '../writing/queries.ts';
import { findSourcesOfView, readQuery } from '../writing/renameInQueries.ts';
import { removeItems } from './changeSelectList.ts';
import { readView } from './readView.ts';
import { readSelectList, type SelectItem } from './selectList.ts';

/** Lets queries read columns that have moved from their new table, where a query reads that, too. */
export const followMovedColumns = (model: Model, before: Model): Model => {
  const { views } = model;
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
  const gone = new Set(
    trees.flatMap(({ before: old, after }) =>
      (old?.properties ?? []).flatMap(({ id }) => (after && !indexById(after.properties).has(id) ? id : [])),
    ),
  );
  if (gone.size === 0) return new Map();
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
export const followInView = (view: View, { model, before }: Readonly<Record<'model' | 'before', Model>>): View => {
  const moved = listMovedColumns(before, model);
  const former = indexById(before.views).get(view.id);
  const { query, sources } = readQuery(view);
  if (moved.size === 0 || !query.trim() || !former) return view;

  const known = sources.flatMap((old) => {
    const [table, ...others] = findSourcesOfView(before, former, old);
    return table && others.length === 0 ? { old, tableId: table.id, columns: listColumns(table) } : [];
  });
  const { tokens, named, uses } = findColumnUses(query, known);
  const clauses = readClauses(tokens);
  const outer = readSelectList(query)?.select;
  // There, a star may show the column by itself now.
  const isInnerWithStar = (select: number | undefined): boolean =>
    select !== outer &&
    tokens.some(
      (token, place) =>
        token === '*' &&
        clauses[place]?.select === select &&
        /^(?:select|distinct|all|,|\.)$/i.test(tokens[place - 1] ?? ''),
    );
  const texts = new Map<number, string>();
  for (const { place, name, owner, meant } of uses) {
    const [source, ...others] = new Set(meant);
    const column = others.length === 0 ? moved.get(source?.columns.get(name) ?? '') : undefined;
    if (!column) continue;
    const { select } = clauses[place] ?? {};
    const [table, ...same] = named.filter(
      (each) => each.known?.tableId === column.tableId && clauses[each.first]?.select === select,
    );
    // Half a query would show other rows.
    if (!table || same.length > 0 || isInnerWithStar(select)) return view;

    const first = owner === undefined ? place : tokens[place - 3] === '.' ? place - 4 : place - 2;
    for (let each = first; each < place; each += 1) texts.set(each, '');
    const written = tokens[isAlias(tokens[table.alias]) ? table.alias : table.last] ?? '';
    const isShown =
      /^(?:select|distinct|,)$/i.test(tokens[first - 1] ?? '') && /^(?:from|,)$/i.test(tokens[place + 1] ?? '');
    const isRenamed = column.name.toLowerCase() !== name && isShown && clauses[place]?.clause === 'select';
    texts.set(place, `${written}.${quoteLike(query, column.name)}${isRenamed ? ` AS ${tokens[place]}` : ''}`);
  }
  if (texts.size === 0) return view;
  const written = leaveToStars(before, {
    ...former,
    selectStatement: replaceTokens(query, (_, place) => texts.get(place)),
  });
  return written === undefined ? view : { ...view, selectStatement: written };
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
    return isNew === true && isStarred && toName(name) === column?.name;
  };
  const doubled = new Set(items.flatMap((item, place) => (isDoubled(item) ? place : [])));
  const left = read && doubled.size > 0 ? removeItems(query, read, doubled) : query;
  return left === query && doubled.size > 0 ? undefined : left;
};

const listColumns = memoize(
  (table: TreeItem): ReadonlyMap<string, Id> =>
    new Map((table.properties ?? []).map((field) => [nameInSmallLetters(field), field.id])),
);
