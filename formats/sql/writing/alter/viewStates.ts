import { memoizeFew } from '../../../../common/memoize.ts';
import { isEqual } from '../../../../common/records.ts';
import type { TreeItem } from '../../../../model/field.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { getLostNames } from '../../../../model/systemData.ts';
import { type Delta, sortChanges, type Versions } from '../../../delta/delta.ts';
import { appliesDrops } from '../../../writing/drops.ts';
import { describeObject } from '../describeTable.ts';
import { findSources } from '../describeView.ts';
import { withoutSpelling } from '../expressions.ts';
import { isActive } from '../lists.ts';
import type { DdlJob, SchemaObject, SqlView } from '../provider.ts';
import { countColumns, findUsedColumns } from '../queries.ts';
import { createViewDdl } from '../statements.ts';
import type { Jobs } from './jobs.ts';
import { findLostNames } from './lostNames.ts';
import { joinObstacles, type Obstacle } from './obstacles.ts';
import { nameFully } from '../order.ts';

/** What becomes of a view. */
type ViewState =
  /** Nothing touches it. */
  | 'stays'
  /** It is dropped, and its successor is created after all other changes, if there is one. */
  | 'goes'
  /** The same, once a person asks for deletions. Until then, it stays. */
  | 'waits'
  /** It makes room for a change, and comes back after it. Its successor waits until a person asks for deletions. */
  | 'comes back'
  /** Only a person can tell what is to become of it, so its statements are comments. */
  | 'is left to a person'
  /** The database doesn't have it. */
  | 'is new';

export interface ViewPlan extends Pick<Facts, 'missing' | 'isLate'> {
  readonly state: ViewState;
  /** Changes the view where it stands, so that it needn't go for its successor. */
  readonly alter?: string | undefined;
}

/** What a view needs of others, and they of it. */
interface Facts {
  /** Names in its new query that no longer exist. The database refuses it until a person has changed the query. */
  readonly missing: readonly string[];
  /** Why the database can't have the old view during the script. */
  readonly obstacle: Obstacle | undefined;
  /** Whether the new view would show something else, or nothing, before something is deleted. */
  readonly isLate: boolean;
}

const noFacts: Facts = { missing: [], obstacle: undefined, isLate: false };

export interface Surroundings {
  /** Finds the change of a table that the database refuses as long as this view reads it. */
  readonly findObstacle: (table: SchemaObject, view: SqlView, usedColumns: ReadonlySet<string>) => Obstacle | undefined;
  /** Whether a table gains columns or loses some. */
  readonly findOtherColumns: (table: SchemaObject) => Obstacle | undefined;
  /** Whether something must be deleted before a table or view has its name, or one of these columns. */
  readonly isLate: (object: SchemaObject, columns: ReadonlySet<string>) => boolean;
  /** Whether one of these columns gets a type that holds less once a person asks for deletions. */
  readonly changesLater: (tableId: Id, columns: ReadonlySet<string>) => boolean;
  /** The tables that both models have, by their ids. */
  readonly changes: ReadonlyMap<Id, unknown>;
  /** Whether a table loses one of these columns although the script deletes no data. */
  readonly lacksColumns: (table: SchemaObject, columns: ReadonlySet<string>) => boolean;
}

export interface ViewsInChange {
  readonly jobs: Jobs;
  readonly delta: Delta;
  /** Each behind those that it reads. */
  readonly views: Versions<readonly SqlView[]>;
}

/** Decides for each view, once, what the changes of its tables and of other views mean for it. */
export const planViews = (context: ViewsInChange, surroundings: Surroundings) => {
  const { jobs, views } = context;
  const before = indexById(views.old);
  const now = indexById(views.new);
  const isSame = memoizeFew(
    (id: Id): boolean =>
      withoutSpelling(writePlainly(jobs.old, before.get(id))) ===
      withoutSpelling(writePlainly(jobs.present, now.get(id))),
  );
  const facts = new Map<Id, Facts>();
  const getFacts = (id: Id): Facts => facts.get(id) ?? noFacts;
  const { isTaken, findObstacleOfPlace } = createPlaceChecks(context);
  const isMadeAnew = (id: Id): boolean => getFacts(id).obstacle !== undefined || !isSame(id);
  /** Whether the script drops the old view for another change, and can't create the new one. */
  const isAway = (view: SqlView): boolean => {
    const { missing, obstacle, isLate } = getFacts(view.id);
    const wanted = now.get(view.id);
    const waits = isLate || missing.length > 0 || (wanted !== undefined && !isActive(wanted));
    return isActive(view) && obstacle === 'change' && waits && !appliesDrops(jobs.present);
  };

  const oldOnes = views.old.map((view) => {
    const statement = writePlainly(jobs.old, view);
    return {
      view,
      sources: findSources(jobs.old, view),
      usedColumns: findUsedColumns(statement),
      isBound: jobs.old.provider.holdsSources(view) !== 'nothing',
      showsAll: countColumns(statement) === undefined,
      obstacleOfPlace: findObstacleOfPlace(view),
    };
  });
  const readers = Map.groupBy(
    oldOnes.flatMap(({ view, sources }) => sources.map((source) => ({ view, source: source.id }))),
    ({ source }) => source,
  );
  const newOnes = views.new.map((view) => ({
    view,
    sources: findSources(jobs.present, view),
    usedColumns: findUsedColumns(writePlainly(jobs.present, view)),
    lostNames: findLostNames(context, view, before.get(view.id)),
  }));

  /** Views that no database took with the old model. They may be missing, or stand there as they were before. */
  const uncertain = new Set(
    context.delta.views.old.filter((view) => getLostNames(view).length > 0).map(({ id }) => id),
  );
  for (const id of uncertain) for (const { view } of readers.get(id) ?? []) uncertain.add(view.id);

  const findObstacle = ({ view, sources, usedColumns, ...old }: (typeof oldOnes)[number]): Obstacle | undefined => {
    // If its query has names that no longer exist, the view couldn't be created again.
    const showsAll = old.showsAll && getFacts(view.id).missing.length === 0;
    const found = sources.map((source) => {
      const obstacle = surroundings.findObstacle(source, view, usedColumns);
      if (!before.has(source.id)) {
        return joinObstacles([obstacle, showsAll ? surroundings.findOtherColumns(source) : undefined]);
      }
      if (!old.isBound && !showsAll) return undefined;
      const present = now.get(source.id);
      // What is only switched off stays in the database.
      const isStaying = getFacts(source.id).missing.length > 0 || isSame(source.id) || (present && !isActive(present));
      return isStaying ? (getFacts(source.id).obstacle ?? obstacle) : 'change';
    });
    return joinObstacles([old.obstacleOfPlace, ...found]);
  };
  const findMissing = ({ view, sources, lostNames }: (typeof newOnes)[number]): readonly string[] => {
    if (lostNames.length > 0 || !isMadeAnew(view.id)) return lostNames;
    // Views that read one which can't be created can't be created either.
    const lost = sources.filter(({ id }) => getFacts(id).missing.length > 0 && isMadeAnew(id));
    // A delta has views that others read among its tables, too.
    return [...new Set(lost.map(nameFully))];
  };
  const isLate = ({ view, sources, usedColumns }: (typeof newOnes)[number]): boolean =>
    surroundings.isLate(view, new Set()) ||
    sources.some((source) => getFacts(source.id).isLate || surroundings.isLate(source, usedColumns));
  /** An old view that comes back needs those that it reads as they were. */
  const isNeeded = ({ id }: SqlView): boolean =>
    !isSame(id) && (readers.get(id) ?? []).some((reader) => isAway(reader.view));

  // Each fact may depend on those of the views below and above.
  let isOpen = true;
  for (let passes = views.old.length + views.new.length; isOpen && passes >= 0; passes -= 1) {
    isOpen = false;
    const note = (id: Id, found: Partial<Facts>): void => {
      const known = getFacts(id);
      const next = { ...known, ...found };
      if (isEqual(known, next)) return;
      facts.set(id, next);
      isOpen = true;
    };
    for (const each of newOnes) note(each.view.id, { missing: findMissing(each) });
    for (const each of oldOnes) if (isActive(each.view)) note(each.view.id, { obstacle: findObstacle(each) });
    for (const each of newOnes) if (isLate(each)) note(each.view.id, { isLate: true });
    for (const { view } of oldOnes) if (isNeeded(view)) note(view.id, { isLate: true });
  }

  /** Others have their names. */
  const displaced = new Set(views.old.filter(isTaken).map(({ id }) => id));
  const returning = new Set<Id>();
  for (const { view, sources, usedColumns } of oldOnes) {
    const isMissing = (source: SchemaObject): boolean => {
      const sourceView = before.get(source.id);
      return sourceView
        ? isAway(sourceView) && !returning.has(source.id)
        : surroundings.lacksColumns(source, usedColumns);
    };
    if (isAway(view) && !uncertain.has(view.id) && !displaced.has(view.id) && !sources.some(isMissing))
      returning.add(view.id);
  }

  const findState = (id: Id): ViewState => {
    const { missing, obstacle, isLate: waits } = getFacts(id);
    const [old, wanted] = [before.get(id), now.get(id)];
    if (!obstacle && isSame(id) && (!uncertain.has(id) || missing.length > 0)) return 'stays';
    if (!old || !isActive(old)) return 'is new';
    if (obstacle === 'change') return returning.has(id) ? 'comes back' : 'goes';
    // A deactivated view may come back.
    const isOff = wanted !== undefined && !isActive(wanted);
    if (!obstacle) return missing.length > 0 || isOff ? 'is left to a person' : waits ? 'waits' : 'goes';
    return waits || missing.length > 0 || isOff || isSame(id) ? 'waits' : 'goes';
  };
  const known = new Map(oldOnes.map((each) => [each.view.id, each]));
  const findAlteration = (id: Id): string | undefined => {
    const old = known.get(id);
    const [standing, wanted] = [indexById(jobs.standing.model.views).get(id), now.get(id)];
    const { missing, obstacle } = getFacts(id);
    const isInTheWay = obstacle && (old?.isBound || old?.obstacleOfPlace);
    if (!old || uncertain.has(id) || !standing || !wanted || !isActive(wanted) || isInTheWay || missing.length > 0)
      return undefined;
    if (nameFully(describeObject(jobs.standing, standing)) !== nameFully(wanted)) return undefined;
    const [before, present] = [old.view, wanted].map((view) => writePlainly(jobs.present, withoutNotes(view)));
    const needsQuery = obstacle !== undefined || before !== present;
    const statement = jobs.present.provider.alterView({ old: old.view, new: wanted }, needsQuery);
    return needsQuery && statement !== undefined ? createViewDdl(jobs.present, wanted, statement) : statement;
  };
  const find = memoizeFew((id: Id): ViewPlan => {
    const state = findState(id);
    const isReplaced = state === 'goes' || state === 'waits';
    return { ...getFacts(id), state, alter: isReplaced ? findAlteration(id) : undefined };
  });
  return { find, displaced };
};

/** The view without what each database can change by itself. */
const withoutNotes = (view: SqlView): SqlView => ({
  ...view,
  properties: { ...view.properties, description: '', secure: false },
  columns: view.columns.map((column) => ({ ...column, description: '' })),
});

/** Options that only matter when a view is created don't count as a difference. */
const writePlainly = (job: DdlJob, view: SqlView | undefined): string =>
  view
    ? createViewDdl(
        { ...job, warn: () => undefined },
        { ...view, properties: { ...view.properties, ifNotExist: false, orReplace: false, copyGrants: false } },
      )
    : '';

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
