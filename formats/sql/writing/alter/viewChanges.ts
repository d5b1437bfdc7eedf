import { memoizeFew } from '../../../../common/memoize.ts';
import { getText } from '../../../../config/texts/getText.ts';
import type { TreeItem } from '../../../../model/field.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList } from '../../../../model/lists.ts';
import { withChanges } from '../../../../model/objects.ts';
import type { View } from '../../../../model/view.ts';
import { getNameInDatabase } from '../../../../modelling/items/idToNames.ts';
import { type Delta, sortChanges, type Versions } from '../../../delta/delta.ts';
import { describeObject } from '../describeTable.ts';
import { withoutSpelling } from '../expressions.ts';
import { filterUsedColumns } from '../columnUses.ts';
import { describeView, findObjectsCalled, findSources } from '../describeView.ts';
import { countColumns, findUsedColumns, getDependentEntityNames } from '../queries.ts';
import { renameInQueries } from '../renameInQueries.ts';
import { isActive } from '../lists.ts';
import { sortByDependencies } from '../order.ts';
import type { Change, DdlJob, SchemaObject, SqlView } from '../provider.ts';
import { createViewDdl } from '../statements.ts';
import type { Jobs } from './jobs.ts';
import { createJobForNow, planWaits } from './returningViews.ts';
import { at, type Step, withDrops } from './steps.ts';

export interface ViewChanges {
  readonly drop: readonly Step[];
  readonly create: readonly Step[];
}

/** The reason why a view has to be dropped and created again: a change of what it reads, or a deletion. */
export type Obstacle = 'change' | 'deletion';

export interface Surroundings {
  /** Finds the change of a table that the database refuses as long as this view reads it. */
  readonly findObstacle: (table: SchemaObject, view: SqlView, usedColumns: ReadonlySet<string>) => Obstacle | undefined;
  /** Whether a table gains columns or loses some. */
  readonly findOtherColumns: (table: SchemaObject) => Obstacle | undefined;
  /** Whether something must be deleted before a table or view has its name, or one of these columns. */
  readonly isLate: (object: SchemaObject, columns: ReadonlySet<string>) => boolean;
  /** The tables that both models have, by their ids. */
  readonly changes: ReadonlyMap<Id, unknown>;
  /** Whether a table loses one of these columns although the script deletes no data. */
  readonly lacksColumns: (table: SchemaObject, columns: ReadonlySet<string>) => boolean;
}

/**
 * Changes views by creating them again, since they have no rows. Each is created after the views that it reads, and
 * dropped before them. If the new one has to wait, the old one comes back.
 */
export const changeViews = (jobs: Jobs, delta: Delta, surroundings: Surroundings): ViewChanges => {
  const before = describeViews(jobs.old, delta.views.old);
  const now = describeViews(jobs.present, delta.views.new);
  const standing = indexById(describeViews(jobs.standing, delta.views.old));
  const context = { jobs, delta, views: { old: before, new: now } };
  const { isSame, lostNames, obstacles, late, returning, displaced } = planViews(context, surroundings);
  const jobForNow = returning.size > 0 ? createJobForNow(jobs, surroundings, displaced) : jobs.renamed;
  const returned = describeViews(jobForNow, delta.views.old).filter(({ id }) => returning.has(id));
  const stays = ({ id }: SqlView): boolean => !obstacles.has(id) && (isSame(id) || lostNames.has(id));
  const needsDeletion = ({ id }: SqlView): boolean => {
    const isWanted = isSame(id) || lostNames.has(id) || late.has(id);
    return obstacles.get(id) === 'deletion' ? isWanted : !obstacles.has(id) && late.has(id);
  };

  const drop = (view: SqlView, place = view): readonly Change[] => {
    const wanted = indexById(now).get(view.id);
    // A deactivated view may come back.
    const isActivated = !wanted || obstacles.has(view.id) || (isActive(wanted) && !lostNames.has(view.id));
    const isDrop = !wanted || lostNames.has(view.id);
    const changes = jobs.old.provider.dropView(place).map((change) => ({ ...change, isDrop, isActivated }));
    return isActive(view) ? withDrops(changes, needsDeletion(view)) : [];
  };
  const warnOfLostNames = (view: SqlView, names: readonly string[]): Change => {
    const key =
      obstacles.has(view.id) && !returning.has(view.id)
        ? 'SCRIPTS___OLD_NAMES_IN_DELETED_VIEW'
        : 'SCRIPTS___OLD_NAMES_IN_QUERY';
    const statement = getText(key, { view: nameFully(view), names: names.join(', ') });
    jobs.present.warn?.(statement);
    return { statement, isActivated: false };
  };
  const create = (view: SqlView): readonly Change[] => {
    const old = indexById(before).get(view.id);
    const names = lostNames.get(view.id);
    const isWritten = !isSame(view.id) || obstacles.has(view.id);
    const statement = isWritten ? createViewDdl(jobs.present, view) : '';
    // The statement of a deactivated view is a comment already.
    const waits = isActive(view) && (needsDeletion(view) || late.has(view.id));
    if (!names) return withDrops([{ statement, isActivated: true }], waits);

    // By then, the schema has its new name.
    const dropped = old && isWritten && stays(old) ? drop(old, standing.get(old.id)) : [];
    return [warnOfLostNames(view, names), ...dropped, { statement, isActivated: false }];
  };

  const madeAnew = now.filter((view) => {
    const old = indexById(before).get(view.id);
    return old && isActive(old) && isActive(view) && !stays(old);
  });
  const warnOfLostRights = ([first]: readonly SqlView[]): readonly Step[] => {
    const views = madeAnew.map(nameFully).join(', ');
    const statement = getText('SCRIPTS___VIEWS_MADE_ANEW', { views });
    return first ? at(first.schema, [{ statement, isActivated: false }]) : [];
  };

  // Old views may read new ones that are the same, but no new one reads an old one.
  const isWaiting = ({ id }: SqlView): boolean => returned.length > 0 && (late.has(id) || lostNames.has(id));
  const [made, waiting] = [false, true].map((waits) => now.filter((view) => isWaiting(view) === waits)) as [
    SqlView[],
    SqlView[],
  ];
  return {
    drop: [
      ...warnOfLostRights(madeAnew),
      ...before.toReversed().flatMap((view) => (stays(view) ? [] : at(view.schema, drop(view)))),
    ],
    create: [
      ...made.flatMap((view) => at(view.schema, create(view))),
      ...returned.flatMap((view) =>
        at(view.schema, [{ statement: createViewDdl(jobForNow, view), isActivated: true }]),
      ),
      ...returned.toReversed().flatMap((view) => at(view.schema, withDrops(jobs.old.provider.dropView(view)))),
      ...waiting.flatMap((view) => at(view.schema, create(view))),
    ],
  };
};

export interface ViewsInChange {
  readonly jobs: Jobs;
  readonly delta: Delta;
  readonly views: Versions<readonly SqlView[]>;
}

const planViews = (context: ViewsInChange, surroundings: Surroundings) => {
  const { findObstacle, findOtherColumns } = surroundings;
  const { jobs, views } = context;
  const before = indexById(views.old);
  const now = indexById(views.new);
  // Options that only matter when a view is created don't count as a difference.
  const withoutManner = (view: SqlView): SqlView => ({
    ...view,
    properties: { ...view.properties, ifNotExist: false, orReplace: false },
  });
  const write = (job: DdlJob, view: SqlView | undefined): string =>
    view ? createViewDdl({ ...job, warn: () => undefined }, withoutManner(view)) : '';
  const isSame = memoizeFew(
    (id: Id): boolean =>
      withoutSpelling(write(jobs.old, before.get(id))) === withoutSpelling(write(jobs.present, now.get(id))),
  );
  /** Names in a query that no longer exist. The database refuses the view until a person has changed the query. */
  const lostNames = new Map<Id, readonly string[]>();
  const obstacles = new Map<Id, Obstacle>();
  const renamed = indexById(renameInOldQueries(jobs));
  for (const view of views.new) {
    const old = before.get(view.id);
    const isUnchanged =
      old?.selectStatement === view.selectStatement ||
      renamed.get(view.id)?.selectStatement === view.properties.selectStatement;
    const names = old && isUnchanged ? findLostNames(context, old, view) : [];
    if (names.length > 0) lostNames.set(view.id, names);
  }
  /** Views that read one which can't be created can't be created either. */
  const markReadersOfLost = (): void => {
    for (const view of views.new) {
      if (lostNames.has(view.id) || (isSame(view.id) && !obstacles.has(view.id))) continue;
      const missing = findSources(jobs.present, view).filter(
        ({ id }) => lostNames.has(id) && (obstacles.has(id) || !isSame(id)),
      );
      // A delta has views that others read among its tables, too.
      if (missing.length > 0) lostNames.set(view.id, [...new Set(missing.map(nameFully))]);
    }
  };

  markReadersOfLost();
  const { isTaken, findObstacleOfPlace } = createPlaceChecks(context);
  for (const view of views.old.filter(isActive)) {
    const statement = write(jobs.old, view);
    const usedColumns = findUsedColumns(statement);
    const isBound = jobs.old.provider.holdsSources(view) !== 'nothing';
    // If its query has names that no longer exist, the view couldn't be created again.
    const showsAll = !lostNames.has(view.id) && countColumns(statement) === undefined;
    const found = findSources(jobs.old, view).map((source) => {
      if (!before.has(source.id)) {
        return joinObstacles([
          findObstacle(source, view, usedColumns),
          showsAll ? findOtherColumns(source) : undefined,
        ]);
      }
      if (!isBound && !showsAll) return undefined;
      const present = now.get(source.id);
      // What is only switched off stays in the database.
      const isStaying = lostNames.has(source.id) || isSame(source.id) || (present && !isActive(present));
      return isStaying ? (obstacles.get(source.id) ?? findObstacle(source, view, usedColumns)) : 'change';
    });
    const obstacle = joinObstacles([findObstacleOfPlace(view), ...found]);
    if (obstacle) obstacles.set(view.id, obstacle);
  }
  markReadersOfLost();

  const plan = { isSame, lostNames, obstacles };
  return { ...plan, ...planWaits({ ...context, ...plan, write, isTaken }, surroundings) };
};

/** The new views with their old queries, in which everything that is still there has its new name. */
const renameInOldQueries = ({ old, present }: Jobs): readonly View[] => {
  const before = indexById(old.model.views);
  const views = mapList(present.model.views ?? [], (view) => {
    const { selectStatement } = before.get(view.id) ?? view;
    return withChanges(view, { selectStatement });
  });
  return renameInQueries({ ...present.model, views }, old.model).views ?? [];
};

export const joinObstacles = (obstacles: readonly (Obstacle | undefined)[]): Obstacle | undefined =>
  obstacles.includes('change') ? 'change' : obstacles.find((each) => each !== undefined);

const describeViews = (job: DdlJob, views: readonly View[]): readonly SqlView[] => {
  const described = views.flatMap(({ id }) => {
    const view = indexById(job.model.views).get(id);
    return view ? [describeView(job, view)] : [];
  });
  return sortByDependencies(described, (view) => findSources(job, view).map(({ id }) => indexById(described).get(id)));
};

/** Creates functions that tell whether the view can stay where it is. */
const createPlaceChecks = ({ jobs: { standing, present }, delta }: ViewsInChange) => {
  const { collections = [], views = [] } = present.model;
  const goneSchemas = indexById(sortChanges(delta.containers).deleted);
  const nameInSmallLetters = (job: DdlJob, item: TreeItem): string =>
    nameFully(describeObject(job, item)).toLowerCase();
  const holders = new Map([...collections, ...views].map((item) => [nameInSmallLetters(present, item), item.id]));
  /** Whether another object will have its name. */
  const isTaken = ({ id, properties }: SqlView): boolean =>
    (holders.get(nameInSmallLetters(standing, properties)) ?? id) !== id;
  /** Set if its name is taken, or its schema is dropped or renamed. */
  const findObstacleOfPlace = (view: SqlView): Obstacle | undefined => {
    if (isTaken(view)) return 'change';
    const isMoved = nameInSmallLetters(standing, view.properties) !== nameFully(view).toLowerCase();
    if (isMoved && standing.provider.holdsSources(view) === 'columns and names') return 'change';
    return goneSchemas.has(String(view.properties.bucketId)) ? 'deletion' : undefined;
  };
  return { isTaken, findObstacleOfPlace };
};

/**
 * The names that no longer exist in a query that a person hasn't changed, apart from renames. The models only have a part
 * of what hasn't changed.
 */
const findLostNames = (
  { jobs, delta: { containers, entities, views } }: ViewsInChange,
  old: SqlView,
  view: SqlView,
): readonly string[] => {
  const { selectStatement } = view;
  if (!selectStatement) return [];

  const changed = indexById<TreeItem>([...entities.old, ...views.old]);
  const isChanged = (source: SchemaObject): boolean => changed.has(source.id);
  const before = findSources(jobs.old, old);
  const now = findSources(jobs.present, view);
  const withoutSchema = new Set(
    getDependentEntityNames(selectStatement).flatMap(({ name, schemaName }) => (schemaName ? [] : name)),
  );
  /** Whether the query finds the object without its schema. */
  const isBeside = (source: SchemaObject | undefined, reader: SqlView): boolean =>
    source?.schema.name === reader.schema.name;
  const hasLeft = (source: SchemaObject): boolean =>
    withoutSchema.has(source.name.toLowerCase()) &&
    isBeside(source, old) &&
    !isBeside(indexById(now).get(source.id), view);
  const lost = before.filter(
    (source) =>
      (!indexById(now).has(source.id) || hasLeft(source)) &&
      (isChanged(source) || indexById(containers.old).has(String(source.properties.bucketId))),
  );
  const present = indexById<TreeItem>([...entities.new, ...views.new]);
  const listColumns = (item: TreeItem | undefined, isLost: boolean) =>
    (item?.properties ?? []).map((field) => {
      const name = getNameInDatabase(field);
      return [name.toLowerCase(), { name, isLost }] as const;
    });
  const read = getDependentEntityNames(selectStatement).map((source) => {
    // A query that has followed renames has the new names.
    const [meant] =
      selectStatement === old.selectStatement
        ? findObjectsCalled(jobs.old, source, old.schema)
        : findObjectsCalled(jobs.present, source, view.schema);
    const former = meant && changed.get(meant.id);
    const columns = former
      ? [...listColumns(former, true), ...listColumns(present.get(former.id), false)]
      : listColumns(meant?.properties, false);
    return { old: source, columns: new Map(columns) };
  });
  const lostColumns = filterUsedColumns(selectStatement, read, ({ isLost }) => isLost);
  return [...new Set([...lost.map(nameFully), ...lostColumns.map(({ name }) => name)])];
};

export const nameFully = ({ schema, name }: SchemaObject): string => [schema.name, name].filter(Boolean).join('.');
