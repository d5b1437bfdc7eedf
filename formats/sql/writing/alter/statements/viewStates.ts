import { memoizeFew } from '../../../../../common/memoize.ts';
import { isEqual } from '../../../../../common/records.ts';
import type { TreeItem } from '../../../../../model/field.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { getLostNames } from '../../../../../model/systemData.ts';
import { type Delta, sortChanges, type Versions } from '../../../../delta/delta.ts';
import { describeObject } from '../../describeTable.ts';
import { findSources, isWithoutQuery, listUnjoined, losesQuery } from '../../describeView.ts';
import { withoutSpelling } from '../../expressions.ts';
import { isActive } from '../../lists.ts';
import type { DdlJob } from '../../provider.ts';
import type { SchemaObject, SqlView } from '../../sqlObjects.ts';
import { countColumns } from '../../queries.ts';
import { createViewDdl } from '../../statements.ts';
import type { TablesInChange } from '../tables/changeTables.ts';
import type { Jobs } from '../common/jobs.ts';
import { writePlainly } from '../common/plainView.ts';
import { findReadColumns } from '../common/readColumns.ts';
import { findLostNames } from '../change/lostNames.ts';
import { nameFully } from '../../order.ts';

/** What becomes of a view. */
type ViewState =
  /** Nothing touches it. */
  | 'stays'
  /** It is dropped, and its successor is created after all other changes, if there is one. */
  | 'goes'
  /** It makes room for a change, and comes back after it: only a person can tell what its successor is to be. */
  | 'comes back'
  /** Only a person can tell what is to become of it, so its statements are comments. */
  | 'is left to a person'
  /** The database doesn't have it. */
  | 'is new';

export interface ViewPlan extends Pick<Facts, 'missing'> {
  readonly state: ViewState;
  /** Whether nothing takes the place of the old one. */
  readonly isGone: boolean;
  /** Changes the view where it stands, so that it needn't go for its successor. */
  readonly alter?: string | undefined;
}

/** What a view needs of others, and they of it. */
interface Facts {
  /** Names in its new query that no longer exist. The database refuses it until a person has changed the query. */
  readonly missing: readonly string[];
  /** Whether the database can't have the old view during the script. */
  readonly isInTheWay: boolean;
}

const noFacts: Facts = { missing: [], isInTheWay: false };

export type ViewSurroundings = Pick<
  TablesInChange,
  'isInTheWay' | 'hasOtherColumns' | 'lacksColumns' | 'changesAfterCommit'
>;

interface ViewsInChange {
  readonly jobs: Jobs;
  readonly delta: Delta;
  /** Each behind those that it reads. */
  readonly views: Versions<readonly SqlView[]>;
}

/** Decides for each view, once, what the changes of its tables and of other views mean for it. */
export const planViews = (context: ViewsInChange, surroundings: ViewSurroundings) => {
  const known = readViews(context);
  const { before, now, uncertain, isSame, isOff } = known;
  const { getFacts, isAway } = findFacts(known, surroundings);

  /** Whether the new version of a view has what the old one has shown under these names. */
  const isReadable = ({ id, ...old }: SchemaObject, names: ReadonlySet<string>): boolean => {
    const wanted = now.get(id)?.view;
    const known = before.get(id)?.view.columns.map(({ name }) => name.toLowerCase()) ?? [];
    const shown = new Set(wanted?.columns.map(({ name }) => name.toLowerCase()));
    return (
      wanted?.isActivated === true &&
      nameFully(old) === nameFully(wanted) &&
      known.every((name) => !names.has(name) || shown.has(name))
    );
  };
  const returning = new Set<Id>();
  for (const [id, { isDisplaced, sources, getColumns }] of before) {
    const isMissing = (source: SchemaObject): boolean =>
      before.has(source.id)
        ? !returning.has(source.id) && (isAway(source.id) || !isReadable(source, getColumns(source)))
        : surroundings.lacksColumns(source, getColumns(source));
    if (isAway(id) && !uncertain.has(id) && !isDisplaced && !sources.some(isMissing)) returning.add(id);
  }

  const findState = (id: Id): ViewState => {
    const { missing, isInTheWay } = getFacts(id);
    const old = before.get(id)?.view;
    if (!isInTheWay && isSame(id) && (!uncertain.has(id) || missing.length > 0)) return 'stays';
    if (!old || !isActive(old)) return 'is new';
    if (isInTheWay) return returning.has(id) ? 'comes back' : 'goes';
    // A deactivated view may come back.
    return missing.length > 0 || isOff(id) ? 'is left to a person' : 'goes';
  };
  return memoizeFew((id: Id): ViewPlan => {
    const state = findState(id);
    const { missing, isInTheWay } = getFacts(id);
    const [old, wanted] = [before.get(id), now.get(id)?.view];
    const isReplaced = state === 'is left to a person' || state === 'goes' || missing.length > 0;
    const hasToGo = isInTheWay && (old?.isBound || old?.isOutOfPlace);
    const canStay = isReplaced && !uncertain.has(id) && !hasToGo && old && wanted && isActive(wanted);
    return {
      state,
      missing,
      isGone: !wanted || missing.length > 0,
      alter: canStay
        ? alterInPlace(context.jobs, { old: old.view, new: wanted }, isInTheWay || missing.length > 0)
        : undefined,
    };
  });
};

/** What the views of both models say by themselves, by their ids. */
const readViews = (context: ViewsInChange) => {
  const { jobs, delta, views } = context;
  const findPlace = createPlaceCheck(context);
  const read = (job: DdlJob, view: SqlView) => {
    const statement = writePlainly(job, view);
    const isBound = job.provider.holdsSources(view) !== 'nothing';
    return { view, statement, isBound, sources: findSources(job, view), getColumns: findReadColumns(job, view) };
  };
  const before = new Map(views.old.map((view) => [view.id, { ...read(jobs.old, view), ...findPlace(view) }]));
  const now = new Map(
    views.new.map((view) => {
      const old = before.get(view.id);
      const present = read(jobs.present, view);
      const lostNames = findLostNames(context, view, old?.view);
      const isReplaced = old && isActive(old.view) && !isSameStatement(old, present);
      return [view.id, { ...present, lostNames: [...lostNames, ...(isReplaced ? listGuessed(view, old.view) : [])] }];
    }),
  );
  /** Views that no database took with the old model. They may be missing, or stand there as they were before. */
  const uncertain = new Set([
    ...delta.views.old.filter((view) => getLostNames(view).length > 0).map(({ id }) => id),
    ...views.old.filter((view) => view.foreign && isActive(view)).map(({ id }) => id),
  ]);
  for (const [id, { sources }] of before) if (sources.some((source) => uncertain.has(source.id))) uncertain.add(id);

  const isSame = memoizeFew((id: Id): boolean => isSameStatement(before.get(id), now.get(id)));
  /** Whether it is only switched off, and stays in the database. */
  const isOff = (id: Id): boolean => now.has(id) && !now.get(id)?.view.isActivated;
  return { before, now, uncertain, isSame, isOff };
};

/** The tables of a view without a query of which the database surely knows better how they are joined, or which rows count. */
const listGuessed = (view: SqlView, old: SqlView): readonly string[] =>
  losesQuery(view) && !isWithoutQuery(old) ? view.sources.map(({ table }) => table.name) : listUnjoined(view);

const isSameStatement = (...views: readonly ({ readonly statement: string } | undefined)[]): boolean =>
  new Set(views.map((view) => withoutSpelling(view?.statement ?? ''))).size === 1;

type KnownViews = ReturnType<typeof readViews>;
type OldView = KnownViews['before'] extends ReadonlyMap<Id, infer View> ? View : never;
type NewView = KnownViews['now'] extends ReadonlyMap<Id, infer View> ? View : never;

/** Each fact may depend on those of the views below and above. */
const findFacts = ({ before, now, isSame, isOff }: KnownViews, surroundings: ViewSurroundings) => {
  const facts = new Map<Id, Facts>();
  const getFacts = (id: Id): Facts => facts.get(id) ?? noFacts;
  const lacksNames = (id: Id): boolean => getFacts(id).missing.length > 0;
  /** Whether the script drops the old view for another change, and can't create the new one. */
  const isAway = (id: Id): boolean => getFacts(id).isInTheWay && (lacksNames(id) || isOff(id));

  const isInTheWay = ({ view, statement, sources, getColumns, ...old }: OldView): boolean => {
    // It only goes to show other columns if its successor can be created.
    const showsAll = countColumns(statement) === undefined && !lacksNames(view.id) && !isOff(view.id);
    const blocksSource = (source: SchemaObject): boolean => {
      const columns = getColumns(source);
      const isBlocking = surroundings.isInTheWay(source, view, columns);
      if (!before.has(source.id))
        return isBlocking || (showsAll && columns.has('*') && surroundings.hasOtherColumns(source));
      if (!old.isBound && !showsAll) return false;
      const isStaying = lacksNames(source.id) || isSame(source.id) || isOff(source.id);
      return !isStaying || getFacts(source.id).isInTheWay || isBlocking;
    };
    return old.isOutOfPlace || sources.some(blocksSource);
  };
  const findMissing = ({ view, sources, lostNames }: NewView): readonly string[] => {
    const isMadeAnew = (id: Id): boolean => getFacts(id).isInTheWay || !isSame(id);
    if (lostNames.length > 0 || !isMadeAnew(view.id)) return lostNames;
    // Views that read one which can't be created can't be created either.
    const lost = sources.filter(({ id }) => lacksNames(id) && isMadeAnew(id));
    // A delta has views that others read among its tables, too.
    return [...new Set(lost.map(nameFully))];
  };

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
    for (const [id, old] of before) if (isActive(old.view)) note(id, { isInTheWay: isInTheWay(old) });
  }
  return { getFacts, isAway };
};

/**
 * Changes the view where it stands, if it keeps its name and the database can do that.
 * @param isWhole whether the statement has the query in any case
 */
const alterInPlace = (
  { inNewSchemas, present }: Jobs,
  views: Versions<SqlView>,
  isWhole: boolean,
): string | undefined => {
  const item = indexById(inNewSchemas.model.views).get(views.old.id);
  if (!item || nameFully(describeObject(inNewSchemas, item)) !== nameFully(views.new)) return undefined;
  const [before, now] = [views.old, views.new].map((view) => writePlainly(present, withoutNotes(view)));
  const needsQuery = isWhole || before !== now;
  const statement = present.provider.alterView(views, needsQuery);
  return needsQuery && statement !== undefined ? createViewDdl(present, views.new, statement) : statement;
};

/** The view without what each database can change by itself. */
const withoutNotes = (view: SqlView): SqlView => ({
  ...view,
  properties: { ...view.properties, description: '', secure: false },
  columns: view.columns.map((column) => ({ ...column, description: '' })),
});

/** Creates a function that tells whether a view can stay where it is. */
const createPlaceCheck = ({ jobs: { inNewSchemas, present }, delta }: ViewsInChange) => {
  const { collections = [], views = [] } = present.model;
  const goneSchemas = indexById(sortChanges(delta.containers).deleted);
  const nameWholly = (job: DdlJob, item: TreeItem): string => nameFully(describeObject(job, item)).toLowerCase();
  const holders = new Map([...collections, ...views].map((item) => [nameWholly(present, item), item.id]));
  return (view: SqlView): { readonly isDisplaced: boolean; readonly isOutOfPlace: boolean } => {
    const name = nameWholly(inNewSchemas, view.properties);
    // Another object will have its name.
    const isGone = goneSchemas.has(String(view.properties.bucketId));
    const isDisplaced = (holders.get(name) ?? view.id) !== view.id || isGone;
    const holdsNames = inNewSchemas.provider.holdsSources(view) === 'columns and names';
    const isMoved = holdsNames && name !== nameFully(view).toLowerCase();
    return { isDisplaced, isOutOfPlace: isDisplaced || isMoved };
  };
};
