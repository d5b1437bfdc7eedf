import type { TreeItem } from '../../../../../model/field.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { mapList } from '../../../../../model/lists.ts';
import type { Model } from '../../../../../model/model.ts';
import { getLostNames, withNote } from '../../../../../model/systemData.ts';
import { getNameInDatabase } from '../../../../../modelling/items/idToNames.ts';
import type { Delta } from '../../../../delta/delta.ts';
import { filterUsedColumns } from '../../columnUses.ts';
import { findObjectsCalled, findSources } from '../../describeView.ts';
import type { SchemaObject, SqlView } from '../../sqlObjects.ts';
import { getDependentEntityNames } from '../../queries.ts';
import { nameFully } from '../../order.ts';
import type { Jobs } from '../common/jobs.ts';

/**
 * The models without their notes on what queries lack, which only the lists of views keep: a view that couldn't be
 * created now may stand in the database as it was before.
 */
export const withoutLostNotes = (delta: Delta): Delta => {
  const clear = (model: Model): Model =>
    model.views ? { ...model, views: mapList(model.views, (view) => withNote(view, 'lostNames', undefined)) } : model;
  return { ...delta, old: clear(delta.old), new: clear(delta.new) };
};

/**
 * The names in a query that only the old model has. The select list follows a deletion by itself, and the rest of the
 * query can't. The models only have a part of what hasn't changed.
 */
export const findLostNames = (
  { jobs, delta: { containers, entities, views } }: { readonly jobs: Jobs; readonly delta: Delta },
  view: SqlView,
  old = view,
): readonly string[] => {
  const { selectStatement } = view;
  if (!selectStatement) return [];

  const changed = indexById<TreeItem>([...entities.old, ...views.old]);
  const present = indexById<TreeItem>([...entities.new, ...views.new]);
  const isChanged = ({ id, properties }: SchemaObject): boolean =>
    changed.has(id) || indexById(containers.old).has(String(properties.bucketId));
  const now = indexById(findSources(jobs.present, view));
  const listColumns = (item: TreeItem | undefined, isLost: boolean) =>
    (item?.properties ?? []).map((field) => {
      const name = getNameInDatabase(field);
      return [name.toLowerCase(), { name, isLost }] as const;
    });
  const read = getDependentEntityNames(selectStatement).map((source) => {
    const before = findObjectsCalled(jobs.old, source, old.schema);
    const found = findObjectsCalled(jobs.present, source, view.schema);
    // A query that has followed renames has the new names. Otherwise, others may have got the old ones.
    const hasOldNames = found.length === 0 || (old !== view && selectStatement === old.selectStatement);
    const [meant] = hasOldNames ? before : found;
    /** Whether the query finds the object without its schema. */
    const hasLeft = ({ id, schema }: SchemaObject): boolean =>
      !source.schemaName && schema.name === old.schema.name && now.get(id)?.schema.name !== view.schema.name;
    const lost = before.filter((each) => isChanged(each) && ((hasOldNames && !now.has(each.id)) || hasLeft(each)));
    const former = meant && changed.get(meant.id);
    const columns = former
      ? [...listColumns(former, true), ...listColumns(present.get(former.id), false)]
      : listColumns(meant?.properties, false);
    return { old: source, lost, columns: new Map(columns) };
  });
  const lostColumns = filterUsedColumns(selectStatement, read, ({ isLost }) => isLost);
  const names = new Set([...read.flatMap(({ lost }) => lost.map(nameFully)), ...lostColumns.map(({ name }) => name)]);
  // The old model may lack them as well.
  const noted = indexById(views.new).get(view.id);
  return names.size > 0 || !noted ? [...names] : getLostNames(noted);
};
