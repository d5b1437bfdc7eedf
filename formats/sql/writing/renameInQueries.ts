import { memoize } from '../../../common/memoize.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { IdMap } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { textOrEmpty, withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { asOwnItem } from '../../../modelling/polyglot/asOwnItem.ts';
import { findMeant, groupByName } from './describeView.ts';
import { getDependentEntityNames } from './queries.ts';
import { hasOwnName } from './renameInExpressions.ts';
import { renameInQuery } from './renameInQuery.ts';

/**
 * Views read tables and columns by their names, and can't be created once those are others, or once a table lies in
 * another schema.
 */
export const renameInQueries = (model: Model, before: Model): Model => {
  const { views } = model;
  return views ? withChanges(model, { views: mapList(views, (view) => renameInView(view, { model, before })) }) : model;
};

/**
 * A copied view reads the copies of what it read, as far as that was copied with it. So do other views where an original
 * is gone: whoever cuts a table and pastes it elsewhere has moved it.
 */
export const renameInCopiedQueries = (model: Model, source: Model, idMap: IdMap): Model => {
  const { views } = model;
  if (!views?.some((view) => view.selectStatement)) return model;

  const copies = new Set(Object.values(idMap));
  // A copy counts as the original under another name.
  const follow = <Item extends TreeItem>(item: Item): Item =>
    idMap[item.id]
      ? {
          ...item,
          id: idMap[item.id],
          bucketId: idMap[textOrEmpty(item.bucketId)] ?? item.bucketId,
          properties: item.properties?.map(follow),
        }
      : item;
  const withCut = <Item extends TreeItem>(present: readonly Item[] = [], originals: readonly Item[] = []) => [
    ...present.filter(({ id }) => !copies.has(id)),
    ...originals.filter(({ id }) => idMap[id] && !indexById(present).has(id)).map(follow),
  ];
  const change = (join: typeof withCut): Renaming => ({
    model,
    before: {
      ...source,
      buckets: join(model.buckets, source.buckets),
      collections: join(model.collections, source.collections),
      views: join(views, source.views),
    },
  });
  const copying = change((_, originals = []) => originals.map(follow));
  const moving = change(withCut);
  return withChanges(model, {
    views: mapList(views, (view) => renameInView(view, copies.has(view.id) ? copying : moving)),
  });
};

/** Each merged view comes from a version in which tables and columns may have had other names. */
export const renameInMergedQueries = (model: Model, versions: readonly Model[]): Model => {
  const rename = (view: View): View => {
    const [before, ...others] = versions.filter(
      ({ views }) => indexById(views).get(view.id)?.selectStatement === view.selectStatement,
    );
    // Where both say the same, it holds, also if one of them has another table under the old name now.
    return before && others.length === 0 ? renameInView(view, { model, before }) : view;
  };
  return model.views ? withChanges(model, { views: mapList(model.views, rename) }) : model;
};

interface Renaming {
  readonly model: Model;
  readonly before: Model;
}

const renameInView = (view: View, { model, before }: Renaming): View => {
  const { query, sources } = readQuery(view);
  const home = getSchemaName(before, indexById(before.views).get(view.id) ?? view);
  const newHome = getSchemaName(model, view);
  const tables = sources.flatMap((source) => {
    const namesakes = groupByName(before).get(source.name) ?? [];
    const [old, ...others] = findMeant(source, { namesakes, home, getHome: (item) => getHome(before, item) });
    const now = old && findInLists<TreeItem>([model.collections, model.views], old.id);
    if (!now || others.length > 0 || !hasOwnName(now, listNamesakes(model, now))) return [];
    const from = getSchemaName(before, old);
    const to = getSchemaName(model, now);
    return { source, old: asOwnItem(before, old), now: asOwnItem(model, now), from, to };
  });
  if (home === newHome && tables.every(({ old, now, from, to }) => old === now && from === to)) return view;

  const named = tables.map(({ source, old, now, from, to }) => {
    // Without its schema, a query finds what lies beside the view, in none, or in the one that the database means then.
    const isLost = to !== newHome && (from !== to || from === home);
    const isElsewhere = source.schemaName === undefined ? isLost : from !== to;
    return {
      old: source,
      now: { name: getNameInDatabase(now), schemaName: isElsewhere ? to : source.schemaName },
      columns: listNames(old, now),
    };
  });
  const written = renameInQuery(query, named);
  return written === query ? view : { ...view, selectStatement: written };
};

const listNamesakes = (model: Model, item: TreeItem): readonly TreeItem[] =>
  (groupByName(model).get(getNameInDatabase(item).toLowerCase()) ?? []).filter(
    (each) => getSchemaName(model, each) === getSchemaName(model, item),
  );

/** Most renames touch no query, and reading all of them anew would be felt. */
const readQuery = memoize((view: View) => {
  const query = textOrEmpty(view.selectStatement);
  return { query, sources: getDependentEntityNames(query) };
});

const getSchemaName = (model: Model, item: TreeItem): string => getHome(model, item).name;

const getHome = (model: Model, item: TreeItem) => {
  const schema = indexById(model.buckets).get(textOrEmpty(item.bucketId));
  return {
    name: schema ? getNameInDatabase(schema) : '',
    databaseName: textOrEmpty(schema?.databaseName) || textOrEmpty(model.databaseName),
  };
};

const listNames = (old: TreeItem, now: TreeItem): ReadonlyMap<string, string> =>
  new Map(
    (old.properties ?? []).flatMap((field) => {
      const renamed = indexById(now.properties).get(field.id);
      if (!renamed) return [];
      const name = getNameInDatabase(renamed === field || hasOwnName(renamed, now.properties) ? renamed : field);
      return [[getNameInDatabase(field).toLowerCase(), name]];
    }),
  );
