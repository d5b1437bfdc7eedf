import { memoizeFew } from '../../../../common/memoize.ts';
import { isEqual } from '../../../../common/records.ts';
import type { TreeItem } from '../../../../model/field.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { getLostNames } from '../../../../model/systemData.ts';
import { type Delta, sortChanges, type Versions } from '../../../delta/delta.ts';
import { describeObject } from '../describeTable.ts';
import { findSources } from '../describeView.ts';
import { withoutSpelling } from '../expressions.ts';
import { isActive } from '../lists.ts';
import type { DdlJob } from '../provider.ts';
import type { SchemaObject, SqlView } from '../sqlObjects.ts';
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
  /** Whether nothing takes the place of the old one. */
  readonly isGone: boolean;
  /** Whether the new one is only created when a person runs the deletions, after all the rest. */
  readonly isWaiting: boolean;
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
  const known = readViews(context);
  const { before, now, uncertain, isSame, isOff } = known;
  const { getFacts, isAway } = findFacts(known, surroundings);

  const returning = new Set<Id>();
  for (const [id, { isDisplaced, sources, usedColumns }] of before) {
    const isMissing = (source: SchemaObject): boolean =>
      before.has(source.id)
        ? isAway(source.id) && !returning.has(source.id)
        : surroundings.lacksColumns(source, usedColumns);
    if (isAway(id) && !uncertain.has(id) && !isDisplaced && !sources.some(isMissing)) returning.add(id);
  }

  const findState = (id: Id): ViewState => {
    const { missing, obstacle, isLate } = getFacts(id);
    const old = before.get(id)?.view;
    if (!obstacle && isSame(id) && (!uncertain.has(id) || missing.length > 0)) return 'stays';
    if (!old || !isActive(old)) return 'is new';
    if (obstacle === 'change') return returning.has(id) ? 'comes back' : 'goes';
    // A deactivated view may come back.
    const isOpen = missing.length > 0 || isOff(id);
    if (!obstacle && isOpen) return 'is left to a person';
    return isLate || isOpen || (obstacle && isSame(id)) ? 'waits' : 'goes';
  };
  const find = memoizeFew((id: Id): ViewPlan => {
    const state = findState(id);
    const { missing, obstacle, isLate } = getFacts(id);
    const [old, wanted] = [before.get(id), now.get(id)?.view];
    const isLeft = state === 'is left to a person';
    const isReplaced = isLeft || ((state === 'goes' || state === 'waits') && missing.length === 0);
    const isInTheWay = obstacle && (old?.isBound || old?.obstacleOfPlace);
    const canStand = isReplaced && !uncertain.has(id) && !isInTheWay && old && wanted && isActive(wanted);
    return {
      state,
      missing,
      isLate,
      isGone: !wanted || missing.length > 0,
      isWaiting: state === 'waits' || isLate || missing.length > 0,
      alter: canStand ? alterInPlace(context.jobs, { old: old.view, new: wanted, obstacle }) : undefined,
    };
  });

  /** New views that hold what the deletions change. These drop them, and create them again. */
  const inTheWay = new Set<Id>();
  for (const [id, { view, isBound, sources, usedColumns }] of now) {
    const isHeld = (source: SchemaObject): boolean =>
      inTheWay.has(source.id) || find(source.id).state === 'waits' || surroundings.changesLater(source.id, usedColumns);
    if (isActive(view) && isBound && !find(id).isWaiting && sources.some(isHeld)) inTheWay.add(id);
  }
  const displaced = new Set([...before].flatMap(([id, { isDisplaced }]) => (isDisplaced ? id : [])));
  return { find, inTheWay, displaced };
};

/** What the views of both models say by themselves, by their ids. */
const readViews = (context: ViewsInChange) => {
  const { jobs, delta, views } = context;
  const findPlace = createPlaceCheck(context);
  const read = (job: DdlJob, view: SqlView) => {
    const statement = writePlainly(job, view);
    const isBound = job.provider.holdsSources(view) !== 'nothing';
    return { view, statement, isBound, sources: findSources(job, view), usedColumns: findUsedColumns(statement) };
  };
  const before = new Map(views.old.map((view) => [view.id, { ...read(jobs.old, view), ...findPlace(view) }]));
  const now = new Map(
    views.new.map((view) => {
      const lostNames = findLostNames(context, view, before.get(view.id)?.view);
      return [view.id, { ...read(jobs.present, view), lostNames }];
    }),
  );
  /** Views that no database took with the old model. They may be missing, or stand there as they were before. */
  const uncertain = new Set(delta.views.old.filter((view) => getLostNames(view).length > 0).map(({ id }) => id));
  for (const [id, { sources }] of before) if (sources.some((source) => uncertain.has(source.id))) uncertain.add(id);

  const isSame = memoizeFew((id: Id): boolean => {
    const [old, present] = [before, now].map((each) => withoutSpelling(each.get(id)?.statement ?? ''));
    return old === present;
  });
  /** Whether it is only switched off, and stays in the database. */
  const isOff = (id: Id): boolean => now.has(id) && !now.get(id)?.view.isActivated;
  return { before, now, uncertain, isSame, isOff };
};

type KnownViews = ReturnType<typeof readViews>;
type OldView = KnownViews['before'] extends ReadonlyMap<Id, infer View> ? View : never;
type NewView = KnownViews['now'] extends ReadonlyMap<Id, infer View> ? View : never;

/** Each fact may depend on those of the views below and above. */
const findFacts = ({ before, now, isSame, isOff }: KnownViews, surroundings: Surroundings) => {
  const facts = new Map<Id, Facts>();
  const getFacts = (id: Id): Facts => facts.get(id) ?? noFacts;
  const lacksNames = (id: Id): boolean => getFacts(id).missing.length > 0;
  /** Whether the script drops the old view for another change, and can't create the new one. */
  const isAway = (id: Id): boolean =>
    getFacts(id).obstacle === 'change' && (getFacts(id).isLate || lacksNames(id) || isOff(id));

  const findObstacle = ({ view, statement, sources, usedColumns, ...old }: OldView): Obstacle | undefined => {
    // If its query has names that no longer exist, the view couldn't be created again.
    const showsAll = countColumns(statement) === undefined && !lacksNames(view.id);
    const found = sources.map((source) => {
      const obstacle = surroundings.findObstacle(source, view, usedColumns);
      if (!before.has(source.id)) {
        return joinObstacles([obstacle, showsAll ? surroundings.findOtherColumns(source) : undefined]);
      }
      if (!old.isBound && !showsAll) return undefined;
      const isStaying = lacksNames(source.id) || isSame(source.id) || isOff(source.id);
      return isStaying ? (getFacts(source.id).obstacle ?? obstacle) : 'change';
    });
    return joinObstacles([old.obstacleOfPlace, ...found]);
  };
  const findMissing = ({ view, sources, lostNames }: NewView): readonly string[] => {
    const isMadeAnew = (id: Id): boolean => getFacts(id).obstacle !== undefined || !isSame(id);
    if (lostNames.length > 0 || !isMadeAnew(view.id)) return lostNames;
    // Views that read one which can't be created can't be created either.
    const lost = sources.filter(({ id }) => lacksNames(id) && isMadeAnew(id));
    // A delta has views that others read among its tables, too.
    return [...new Set(lost.map(nameFully))];
  };
  const isLate = ({ view, sources, usedColumns }: NewView): boolean =>
    surroundings.isLate(view, new Set()) ||
    sources.some((source) => getFacts(source.id).isLate || surroundings.isLate(source, usedColumns));

  let isOpen = true;
  const note = (id: Id, found: Partial<Facts>): void => {
    const next = { ...getFacts(id), ...found };
    if (isEqual(getFacts(id), next)) return;
    facts.set(id, next);
    isOpen = true;
  };
  for (let passes = before.size + now.size; isOpen && passes >= 0; passes -= 1) {
    isOpen = false;
    for (const [id, view] of now) note(id, { missing: findMissing(view) });
    for (const [id, old] of before) if (isActive(old.view)) note(id, { obstacle: findObstacle(old) });
    for (const [id, view] of now) if (isLate(view)) note(id, { isLate: true });
    // An old view that comes back needs those that it reads as they were.
    const needed = [...before].flatMap(([id, { sources }]) => (isAway(id) ? sources : []));
    for (const { id } of needed) if (before.has(id) && !isSame(id)) note(id, { isLate: true });
  }
  return { getFacts, isAway };
};

/** Changes the view where it stands, if it keeps its name and the database can do that. */
const alterInPlace = (
  { standing, present }: Jobs,
  { obstacle, ...views }: Versions<SqlView> & Pick<Facts, 'obstacle'>,
): string | undefined => {
  const item = indexById(standing.model.views).get(views.old.id);
  if (!item || nameFully(describeObject(standing, item)) !== nameFully(views.new)) return undefined;
  const [before, now] = [views.old, views.new].map((view) => writePlainly(present, withoutNotes(view)));
  const needsQuery = obstacle !== undefined || before !== now;
  const statement = present.provider.alterView(views, needsQuery);
  return needsQuery && statement !== undefined ? createViewDdl(present, views.new, statement) : statement;
};

/** The view without what each database can change by itself. */
const withoutNotes = (view: SqlView): SqlView => ({
  ...view,
  properties: { ...view.properties, description: '', secure: false },
  columns: view.columns.map((column) => ({ ...column, description: '' })),
});

/** Options that only matter when a view is created don't count as a difference. */
const writePlainly = (job: DdlJob, view: SqlView): string =>
  createViewDdl(
    { ...job, warn: () => undefined },
    { ...view, properties: { ...view.properties, ifNotExist: false, orReplace: false, copyGrants: false } },
  );

/** Creates a function that tells whether a view can stay where it is. */
const createPlaceCheck = ({ jobs: { standing, present }, delta }: ViewsInChange) => {
  const { collections = [], views = [] } = present.model;
  const goneSchemas = indexById(sortChanges(delta.containers).deleted);
  const nameWholly = (job: DdlJob, item: TreeItem): string => nameFully(describeObject(job, item)).toLowerCase();
  const holders = new Map([...collections, ...views].map((item) => [nameWholly(present, item), item.id]));
  return (view: SqlView): { readonly isDisplaced: boolean; readonly obstacleOfPlace: Obstacle | undefined } => {
    const name = nameWholly(standing, view.properties);
    // Another object will have its name.
    const isDisplaced = (holders.get(name) ?? view.id) !== view.id;
    const holdsNames = standing.provider.holdsSources(view) === 'columns and names';
    const isMoved = holdsNames && name !== nameFully(view).toLowerCase();
    const isGone = goneSchemas.has(String(view.properties.bucketId));
    return { isDisplaced, obstacleOfPlace: isDisplaced || isMoved ? 'change' : isGone ? 'deletion' : undefined };
  };
};
