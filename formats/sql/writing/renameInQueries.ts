import { memoize } from '../../../common/memoize.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { IdMap } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { textOrEmpty, withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getDatabaseName } from '../../../modelling/items/databaseName.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { asOwnItem } from '../../../modelling/polyglot/asOwnItem.ts';
import { findMeant, groupByName } from './describeView.ts';
import { getDependentEntityNames, type QuerySource } from './queries.ts';
import { hasOwnName } from './renameInExpressions.ts';
import { renameInQuery } from './renameInQuery.ts';

/**
 * Renames tables and columns in the queries of views, which couldn't be created otherwise. The same goes for tables
 * that were moved to another schema.
 */
export const renameInQueries = (model: Model, before: Model): Model => {
  const { views } = model;
  return views?.some((view) => view.selectStatement)
    ? withChanges(model, { views: mapList(views, (view) => renameInView(view, { model, before })) })
    : model;
};

/**
 * Copied views read the copied tables, as far as those were copied with them. If an original is gone, other views read
 * the copy as well: cutting and pasting a table moves it.
 */
export const renameInCopiedQueries = (model: Model, source: Model, idMap: IdMap): Model => {
  const { views } = model;
  if (!views?.some((view) => view.selectStatement)) return model;

  const copies = new Set(Object.values(idMap));
  // The original under the id of its copy, so that the copy's name counts as a rename.
  const withCopiedId = <Item extends TreeItem>(item: Item): Item =>
    idMap[item.id]
      ? {
          ...item,
          id: idMap[item.id],
          bucketId: idMap[textOrEmpty(item.bucketId)] ?? item.bucketId,
          properties: item.properties?.map(withCopiedId),
        }
      : item;
  const withCut = <Item extends TreeItem>(present: readonly Item[] = [], originals: readonly Item[] = []) => [
    ...present.filter(({ id }) => !copies.has(id)),
    ...originals.filter(({ id }) => idMap[id] && !indexById(present).has(id)).map(withCopiedId),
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
  const copying = change((_, originals = []) => originals.map(withCopiedId));
  const moving = change(withCut);
  return withChanges(model, {
    views: mapList(views, (view) => renameInView(view, copies.has(view.id) ? copying : moving)),
  });
};

interface Renaming {
  readonly model: Model;
  readonly before: Model;
}

/** Renames what has other names now in the query of a view. */
export const renameInView = (view: View, { model, before }: Renaming): View => {
  const { query, sources } = readQuery(view);
  const oldSchema = getSchemaName(before, indexById(before.views).get(view.id) ?? view);
  const newSchema = getSchemaName(model, view);
  const tables = sources.flatMap((source) => {
    const namesakes = groupByName(before).get(source.name) ?? [];
    const [old, ...others] = findMeant(source, {
      namesakes,
      querySchema: oldSchema,
      getSchema: (item) => getSchema(before, item),
    });
    const now = old && findInLists<TreeItem>([model.collections, model.views], old.id);
    if (!now || others.length > 0 || !hasOwnName(now, listNamesakes(model, now, newSchema))) return [];
    const from = getSchemaName(before, old);
    const to = getSchemaName(model, now);
    return { source, old: asOwnItem(before, old), now: asOwnItem(model, now), from, to };
  });
  if (oldSchema === newSchema && tables.every(({ old, now, from, to }) => old === now && from === to)) return view;

  const named = tables.map(({ source, old, now, from, to }) => {
    // Without a schema, a query finds tables in the schema of the view, in none, or in the database's default schema.
    const isLost = to !== newSchema && (from !== to || from === oldSchema);
    const isElsewhere = source.schemaName === undefined ? isLost : from !== to;
    return {
      old: source,
      now: { name: getNameInDatabase(now), schemaName: isElsewhere ? to : source.schemaName },
      columns: listNames(old, now),
      names: new Set(now.properties?.map((field) => nameInSmallLetters(field))),
    };
  });
  const written = renameInQuery(query, named);
  return written === query ? view : { ...view, selectStatement: written };
};

/** The tables and views that a name may mean in the query of a view. */
export const findSourcesOfView = (model: Model, view: View, source: QuerySource): readonly TreeItem[] =>
  findMeant(source, {
    namesakes: groupByName(model).get(source.name) ?? [],
    querySchema: getSchemaName(model, view),
    getSchema: (item) => getSchema(model, item),
  }).map((item) => asOwnItem(model, item));

/** All tables and views that the query of a view reads. */
export const listSourcesOfView = (model: Model, view: View): readonly TreeItem[] =>
  readQuery(view).sources.flatMap((source) => findSourcesOfView(model, view, source));

/** All that a query may find under the name of a table. Outside of any schema, one in the query's own comes first. */
const listNamesakes = (model: Model, item: TreeItem, querySchema: string): readonly TreeItem[] => {
  const schema = getSchemaName(model, item);
  const schemas = new Set([schema, schema || querySchema]);
  const namesakes = groupByName(model).get(nameInSmallLetters(item)) ?? [];
  return namesakes.filter((each) => schemas.has(getSchemaName(model, each)));
};

/** Kept because most renames change no query, and reading all of them again would be slow. */
export const readQuery = memoize((view: View) => {
  const query = textOrEmpty(view.selectStatement);
  return { query, sources: getDependentEntityNames(query) };
});

const getSchemaName = (model: Model, item: TreeItem): string => getSchema(model, item).name;

const getSchema = (model: Model, item: TreeItem) => {
  const schema = indexById(model.buckets).get(textOrEmpty(item.bucketId));
  return {
    name: schema ? getNameInDatabase(schema) : '',
    databaseName: getDatabaseName(model, schema),
  };
};

const listNames = (old: TreeItem, now: TreeItem): ReadonlyMap<string, string> =>
  new Map(
    (old.properties ?? []).flatMap((field) => {
      const renamed = indexById(now.properties).get(field.id);
      if (!renamed) return [];
      const name = getNameInDatabase(renamed === field || hasOwnName(renamed, now.properties) ? renamed : field);
      return [[nameInSmallLetters(field), name]];
    }),
  );
