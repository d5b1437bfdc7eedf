import type { Entity } from '../../../../model/entity.ts';
import type { Field, TreeItem } from '../../../../model/field.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList } from '../../../../model/lists.ts';
import { getNameInDatabase } from '../../../../modelling/items/idToNames.ts';
import { appliesDrops } from '../../../writing/drops.ts';
import { describeObject } from '../describeTable.ts';
import { findSources } from '../describeView.ts';
import { isActive } from '../lists.ts';
import type { DdlJob, SchemaObject, SqlView } from '../provider.ts';
import { findUsedColumns } from '../queries.ts';
import { renameInQueries } from '../renameInQueries.ts';
import type { Jobs } from './jobs.ts';
import type { Obstacle, Surroundings, ViewsInChange } from './viewChanges.ts';

/**
 * The old model with the names that everything has as long as nothing is deleted. Old views can be created from it after
 * all other changes.
 */
export const createJobForNow = (
  { old, standing, renamed, present }: Jobs,
  { isLate, changes }: Surroundings,
  displaced: ReadonlySet<Id>,
): DdlJob => {
  const nameTable = (table: Entity): Entity => {
    const before = indexById(standing.model.collections).get(table.id);
    const now = indexById(present.model.collections).get(table.id);
    // What is dropped or deactivated keeps its old name.
    if (!now || !before || !changes.has(table.id)) return before ?? table;
    const object = describeObject(present, now);
    if (isLate(object, new Set())) return before;
    const nameField = (field: Field): Field =>
      isLate(object, new Set([getNameInDatabase(field).toLowerCase()]))
        ? (indexById(before.properties).get(field.id) ?? field)
        : field;
    return { ...table, properties: mapList(table.properties ?? [], nameField) };
  };
  const { collections = [], views = [] } = standing.model;
  const isThere = ({ id }: TreeItem): boolean => !displaced.has(id);
  // Views that others read may be among the tables.
  const nameSource = (source: Entity): Entity => {
    const view = indexById(views).get(source.id);
    const table = indexById(renamed.model.collections).get(source.id);
    return view ? source : nameTable(table ?? source);
  };
  const model = {
    ...renamed.model,
    collections: collections.filter(isThere).map(nameSource),
    views: views.filter(isThere),
  };
  return { ...renamed, model: renameInQueries(model, old.model) };
};

interface PlannedViews extends ViewsInChange {
  readonly isSame: (id: Id) => boolean;
  readonly lostNames: ReadonlyMap<Id, readonly string[]>;
  readonly obstacles: ReadonlyMap<Id, Obstacle>;
  readonly write: (job: DdlJob, view: SqlView) => string;
  /** Whether another object will have the view's old name. */
  readonly isTaken: (view: SqlView) => boolean;
}

/** Finds the views that have to wait for a deletion, and the old ones that come back until then. */
export const planWaits = (
  { jobs, views, isSame, lostNames, obstacles, write, isTaken }: PlannedViews,
  { isLate, lacksColumns }: Surroundings,
) => {
  const before = indexById(views.old);
  const now = indexById(views.new);
  /** Views that would show something else before the deletions. */
  const late = new Set<Id>();
  const markLate = (): void => {
    for (const view of views.new) {
      const usedColumns = findUsedColumns(write(jobs.present, view));
      const isSourceLate = (source: SchemaObject): boolean => late.has(source.id) || isLate(source, usedColumns);
      if (isLate(view, new Set()) || findSources(jobs.present, view).some(isSourceLate)) late.add(view.id);
    }
  };
  /** Whether the script drops the view for another change, and can't create the new one. */
  const isAway = (view: SqlView): boolean => {
    const wanted = now.get(view.id);
    const waits = late.has(view.id) || lostNames.has(view.id) || (wanted !== undefined && !isActive(wanted));
    return isActive(view) && obstacles.get(view.id) === 'change' && waits && !appliesDrops(jobs.present);
  };
  /** An old view that comes back needs those that it reads as they were. */
  const markSourcesOfReturning = (): void => {
    for (const source of views.old.filter(isAway).flatMap((view) => findSources(jobs.old, view))) {
      if (before.has(source.id) && !isSame(source.id)) late.add(source.id);
    }
  };
  let count;
  do {
    count = late.size;
    markLate();
    markSourcesOfReturning();
  } while (late.size > count);

  const returning = new Set<Id>();
  /** Others have their names. */
  const displaced = new Set(views.old.filter(isTaken).map(({ id }) => id));
  for (const view of views.old.filter(isAway)) {
    const usedColumns = findUsedColumns(write(jobs.old, view));
    const isMissing = (source: SchemaObject): boolean => {
      const sourceView = before.get(source.id);
      return sourceView ? isAway(sourceView) && !returning.has(source.id) : lacksColumns(source, usedColumns);
    };
    if (!displaced.has(view.id) && !findSources(jobs.old, view).some(isMissing)) returning.add(view.id);
  }
  return { late, returning, displaced };
};
