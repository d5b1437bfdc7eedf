/*
 * Gives texts that an import has just put into the model the names that the model uses. The
 * content of the file is first brought under the ids of the model, so that three versions can be
 * compared by id: the model before the import, the file, and the model now. Indexes of buckets are
 * handled first, then queries and pipelines of views, which start from that result. Where people
 * have moved columns to other tables, the queries are also updated as if the move had happened
 * after the import. Columns that new views lose in this way are pushed to the caller's
 * missedNames.
 */
import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity, GroupRow } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id, IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeByIds, mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { listRows, omit, pick, withChanges } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import type { View } from '../../model/view.ts';
import { getName, nameInSmallLetters } from '../../modelling/items/idToNames.ts';
import { renameInBuckets } from '../couchbase/renameInIndexes.ts';
import { renameInPipeline } from '../mongoDb/pipeline/renameInPipelines.ts';
import { findColumnOfSource, findTableOfSource } from '../reading/namesInSource.ts';
import type { ModelParts } from '../reading/reader.ts';
import { updateQueriesAfterEdit } from '../sql/views/updateQueriesAfterEdit.ts';
import { findNames } from '../sql/writing/expressions.ts';
import { groupByName } from '../sql/writing/describeView.ts';
import { readQuery, renameInView } from '../sql/writing/renameInQueries.ts';

interface ReadTexts {
  readonly target: TargetConfigs;
  /** The model before the file was read. */
  readonly before: Model;
  /** What the file has, in the places where it has it. */
  readonly read: ModelParts;
  /**
   * Leads from ids in the file to those in the model.
   */
  readonly idMap: IdMap;
  /** Gets the columns of new views that these can't show, since people have moved them. */
  readonly missedNames: string[];
}

/**
 * The queries, pipelines and indexes of buckets in a file name objects as it does, whatever these are called in the model:
 * "Keep both" has given them other names, or a person has. Texts that the file only repeats are the model's own.
 */
export const renameInReadTexts = (model: Model, { target, before, read, idMap, missedNames }: ReadTexts): Model => {
  const { buckets = [], collections = [], views = [] } = read;
  if (views.length === 0 && !buckets.some(({ indexes }) => listRows(indexes).length > 0)) return model;

  // From here on an id means the same thing in the file and in the model, which the comparisons
  // below rely on.
  const inFile = replaceIdsByMap(idMap, { buckets, collections, views });
  // Buckets that the file lacks stay in this version. Collections and views are those of the file
  // alone.
  const others = model.buckets?.filter(({ id }) => !indexById(inFile.buckets).has(id)) ?? [];
  const asRead: Model = { ...model, ...inFile, buckets: [...inFile.buckets, ...others] };
  return renameInReadViews(renameInReadIndexes(model, { before, asRead }), { target, before, asRead, missedNames });
};

interface Versions {
  readonly before: Model;
  /** The content of the file under the ids of the model. */
  readonly asRead: Model;
}

const renameInReadViews = (
  model: Model,
  { target, before, asRead, missedNames }: Versions & Pick<ReadTexts, 'target' | 'missedNames'>,
): Model => {
  // A text is the file's if the model now has exactly what was read and had something else before.
  // If the model had "amount > 10" and kept it while the file says "total > 1", the first
  // comparison fails and the view is left alone. A new view has no old text, so any text it
  // brought counts.
  const isTaken = (view: View): boolean => {
    const [own, old, read] = [model, before, asRead].map((version) => indexById(version.views).get(view.id));
    return (['selectStatement', 'pipeline'] as const).some(
      (keyword) => own?.[keyword] && own[keyword] === read?.[keyword] && own[keyword] !== old?.[keyword],
    );
  };
  const taken = (asRead.views ?? []).filter(isTaken);
  if (taken.length === 0) return model;

  // A query may read tables that the file doesn't contain. They are added under the names that the
  // query uses, or these names would have no counterpart in the model.
  const collections = [...(asRead.collections ?? []), ...listUnreadTables(before, asRead, taken)];
  const renaming = { model, before: { ...asRead, collections } };
  const rename = (view: View): View => {
    const named = renameInView(view, renaming);
    // The pipeline is renamed in the view that already has its new query, and only the pipeline is
    // taken over from that result.
    return withChanges<View>(named, pick(renameInPipeline(renaming, named) ?? {}, ['pipeline']));
  };
  const ids = new Set(taken.map(({ id }) => id));
  const renamed = { ...model, views: changeByIds(model.views ?? [], ids, rename) };
  const unmoved = putBack(renamed, asRead, ids);
  if (!unmoved) return renamed;
  // The version with the columns in their former tables acts as the state before an edit and the
  // real model as the state after it, so the queries follow the move.
  const updated = updateQueriesAfterEdit({ target, model: renamed, before: unmoved });
  // Only views that the model didn't have before are reported. A column counts as missed if it was
  // there before the update and is gone after it, as "v.total".
  for (const view of without(unmoved.views ?? [], ({ id }) => indexById(before.views).has(id))) {
    const shown = indexById(indexById(updated.views).get(view.id)?.properties);
    const missed = without(view.properties ?? [], ({ id }) => shown.has(id));
    missedNames.push(...missed.map((field) => [view, field].map(getName).join('.')));
  }
  return updated;
};

/** The model with the columns that people have moved in the tables where the file has them, and with these views alone. */
const putBack = (model: Model, { collections = [] }: Model, viewIds: ReadonlySet<Id>): Model | undefined => {
  const tables = indexById(model.collections);
  // Columns that a table has in the file but not in the model. Tables that the model lacks have
  // nothing to put back.
  const away = collections.flatMap((table) => {
    const own = tables.get(table.id);
    const fields = own ? without(table.properties ?? [], ({ id }) => indexById(own.properties).has(id)) : [];
    return fields.map((field) => ({ tableId: table.id, field }));
  });
  const known = new Map(away.map(({ tableId, field }) => [field.id, tableId]));
  const isAway = ({ id }: Field): boolean => known.has(id);
  // Columns that are in no table of the model were removed, not moved, so there is no move to
  // follow.
  if (!model.collections?.some(({ properties }) => properties?.some(isAway))) return undefined;

  const byTable = Map.groupBy(away, ({ tableId }) => tableId);
  // If total went from orders to b, b loses it here and orders gets it back behind its other
  // columns, as the file describes it.
  const withFormer = (table: Entity): Entity => {
    const former = byTable.get(table.id)?.map(({ field }) => field) ?? [];
    const left = without(table.properties ?? [], isAway);
    return withChanges(table, { properties: former.length > 0 ? [...left, ...former] : left });
  };
  // Fields of views point to a table and a column. The path has to lead to the former table too,
  // or it would contradict the tables above.
  const showFormer = (field: Field): Field => {
    const [, id = ''] = field.refIdPath ?? [];
    const tableId = known.get(id);
    return tableId ? { ...field, refIdPath: [tableId, id] } : field;
  };
  const views = (model.views ?? []).filter(({ id }) => viewIds.has(id));
  return {
    ...model,
    collections: mapList(model.collections, withFormer),
    views: views.map((view) => ({ ...view, properties: view.properties?.map(showFormer) ?? [] })),
  };
};

const renameInReadIndexes = (model: Model, { before, asRead }: Versions): Model => {
  const buckets = mapList(asRead.buckets ?? [], (bucket) => {
    const own = indexById(listRows(indexById(before.buckets).get(bucket.id)?.indexes) as readonly GroupRow[]);
    const indexes = (listRows(bucket.indexes) as readonly GroupRow[]).map((index) => {
      const old = own.get(index.id);
      // Values that equal those from before the import are dropped, so only what the file says
      // anew is passed on. The id has to stay, since it tells which index the rest belongs to. A
      // new index keeps its values, as there is nothing to compare them with.
      const repeated = Object.keys(index).filter(
        (keyword) => keyword !== 'id' && isEqual(index[keyword], old?.[keyword]),
      );
      return omit<GroupRow>(index, repeated);
    });
    return { ...bucket, indexes };
  });
  const ids = new Set((asRead.collections ?? []).map(({ id }) => id));
  return renameInBuckets(model, { ...asRead, buckets }, ids);
};

/** The tables that a part of a dump reads and doesn't have, as their database calls them. */
const listUnreadTables = (model: Model, asRead: Model, views: readonly View[]): readonly Entity[] =>
  views.flatMap((view) => {
    const { query, sources } = readQuery(view);
    return sources.flatMap((source) => {
      // Tables of the file are skipped, as they already have its names. The others are looked up
      // in the model from before the import, and a source that isn't found there adds nothing.
      const table = groupByName(asRead).has(source.name) ? undefined : findTableOfSource(model, source);
      if (!table) return [];

      const schema = asRead.buckets?.find((container) => nameInSmallLetters(container) === source.schemaName);
      // Leads from the id of a column to the name that the query uses for it.
      const names = new Map(
        [...findNames(query)].map((name) => [findColumnOfSource(model, table, name)?.at(-1) ?? '', name]),
      );
      const properties = table.properties?.map((field): Field => {
        const name = names.get(field.id);
        return name === undefined ? field : { ...field, name, code: '' };
      });
      // The table keeps its id but is called what the query calls it. For "SELECT id FROM orders
      // WHERE total > 9" the model's table sales with its column amount comes out as orders with
      // total, which shows the renaming what to replace. If no bucket matches the schema in the
      // query, the view's own is used.
      return { ...table, collectionName: source.name, code: '', bucketId: schema?.id ?? view.bucketId, properties };
    });
  });
