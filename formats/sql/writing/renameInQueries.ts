import { memoize } from '../../../common/memoize.ts';
import type { Entity } from '../../../model/entity.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { IdMap } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { textOrEmpty, withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { nameOf } from './describeTable.ts';
import { groupByName } from './describeView.ts';
import { quoteLike, replaceNames, splitIntoTokens, toName } from './expressions.ts';
import { findAliasesAfterAs, findTablesByAlias, getDependentEntityNames } from './queries.ts';

/**
 * Views read tables and columns by their names, and can't be created once those are others, or once a table lies in
 * another schema. A name that may mean several things in a query stays as it was written.
 */
export const renameInQueries = (model: Model, before: Model): Model => {
  const { views } = model;
  return views
    ? withChanges(model, { views: mapList(views, (view) => renameInQuery(view, { model, before })) })
    : model;
};

/** Copied views read the copies of what they read, as long as that was copied with them. */
export const renameInCopiedQueries = (model: Model, source: Model, idMap: IdMap): Model => {
  const { views } = model;
  const copies = new Set(Object.values(idMap));
  if (!views?.some((view) => copies.has(view.id) && view['selectStatement'])) return model;

  // A copy counts as the original under another name.
  const follow = <Item extends TreeItem>(item: Item): Item => ({
    ...item,
    id: idMap[item.id] ?? item.id,
    bucketId: idMap[textOrEmpty(item['bucketId'])] ?? item['bucketId'],
    properties: item.properties?.map(follow),
  });
  const before = {
    ...source,
    buckets: source.buckets?.map(follow),
    collections: source.collections?.map(follow),
    views: source.views?.map(follow),
  };
  return withChanges(model, {
    views: mapList(views, (view) => (copies.has(view.id) ? renameInQuery(view, { model, before }) : view)),
  });
};

interface Renaming {
  readonly model: Model;
  readonly before: Model;
}

const renameInQuery = (view: View, { model, before }: Renaming): View => {
  const { query, tableNames, ownNames, sources } = readQuery(view);
  if (!query) return view;

  const getSchemaName = ({ bucketId = '' }: Entity | View): string | undefined => {
    const schema = indexById(before.buckets).get(bucketId);
    return schema && nameOf(schema).toLowerCase();
  };
  const findTables = (name: string): readonly Renamed[] => {
    const namesakes = groupByName(before).get(name) ?? [];
    const schemaNames = sources.flatMap((source) =>
      source.name === name ? (source.schemaName ?? getSchemaName(view)) : [],
    );
    const meant = namesakes.filter((item) => schemaNames.includes(getSchemaName(item)));
    return (meant.length > 0 ? meant : namesakes).flatMap((old) => {
      const now = findInLists<TreeItem>([model.collections, model.views], old.id);
      return now ? { old, now } : [];
    });
  };
  const getSchema = ({ old, now }: Renamed): readonly Renamed[] => {
    const from = indexById(before.buckets).get(textOrEmpty(old['bucketId']));
    const to = indexById(model.buckets).get(textOrEmpty(now['bucketId']));
    return from && to ? [{ old: from, now: to }] : [];
  };
  const tables = [...new Set(tableNames.values())].flatMap(findTables);
  const known = [...tables, ...tables.flatMap(getColumns)];
  const schemas = tables.flatMap(getSchema);
  if ([...known, ...schemas].every(({ old, now }) => old === now || nameOf(old) === nameOf(now))) return view;

  let [owner, previous] = ['', ''];
  const written = replaceNames(query, (name, rest) => {
    const table = previous === '.' ? tableNames.get(owner) : undefined;
    const isOwn = previous === 'as' || (table === undefined && ownNames.has(name));
    [owner, previous] = [previous, name];
    if (isOwn) return undefined;

    const [dot, next] = schemas.some(({ old }) => isCalled(old, name))
      ? splitIntoTokens(rest.slice(0, longestName))
      : [];
    const inSchema = dot === '.' ? findTables(toName(next)) : [];
    const meant =
      table === undefined ? [...inSchema.flatMap(getSchema), ...known] : findTables(table).flatMap(getColumns);
    const names = new Set(meant.flatMap(({ old, now }) => (isCalled(old, name) ? nameOf(now) : [])));
    const [newName] = names;
    return newName && names.size === 1 && newName.toLowerCase() !== name ? quoteLike(query, newName) : undefined;
  });
  return written === query ? view : { ...view, selectStatement: written };
};

const longestName = 200;

/** Most renames touch no query, and reading all of them anew would be felt. */
const readQuery = memoize((view: View) => {
  const query = textOrEmpty(view['selectStatement']);
  return {
    query,
    tableNames: findTablesByAlias(query),
    ownNames: findAliasesAfterAs(query),
    sources: getDependentEntityNames(query),
  };
});

interface Renamed {
  readonly old: TreeItem;
  readonly now: TreeItem;
}

const getColumns = ({ old, now }: Renamed): readonly Renamed[] =>
  (old.properties ?? []).flatMap((field) => {
    const renamed = indexById(now.properties).get(field.id);
    return renamed ? { old: field, now: renamed } : [];
  });

const isCalled = (item: TreeItem, name: string): boolean => nameOf(item).toLowerCase() === name;
