import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { without } from '../../../../../model/lists.ts';
import type { View } from '../../../../../model/view.ts';
import { getText } from '../../../../../config/texts/getText.ts';
import type { Delta } from '../../../../delta/delta.ts';
import { describeView, findSources, listUnjoined, losesQuery } from '../../describeView.ts';
import { isActive } from '../../lists.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import { sortByDependencies, nameFully } from '../../order.ts';
import type { Change, DdlJob } from '../../provider.ts';
import type { SqlView } from '../../sqlObjects.ts';
import { renameInQueries } from '../../renameInQueries.ts';
import { createViewDdl } from '../../statements.ts';
import type { Jobs } from '../common/jobs.ts';
import { asComments, at, type Step } from '../common/steps.ts';
import { findReadColumns } from '../common/readColumns.ts';
import { planViews, type ViewPlan, type ViewSurroundings } from './viewStates.ts';

export interface ViewChanges {
  readonly drop: readonly Step[];
  readonly create: readonly Step[];
}

/**
 * Changes views by creating them again, since they have no rows. Each is created after the views that it reads, and
 * dropped before them. If the new one has to wait, the old one comes back.
 */
export const changeViews = (jobs: Jobs, delta: Delta, surroundings: ViewSurroundings): ViewChanges => {
  const now = describeViews(jobs.present, delta.views.new);
  /** What the database refused, and doesn't any more, may stand there as it was before. */
  const asStanding = (view: SqlView): SqlView => {
    const mayStand = view.foreign && !indexById(now).get(view.id)?.foreign && isItemActivated(view.properties);
    return mayStand ? { ...view, isActivated: true } : view;
  };
  const before = describeViews(jobs.old, delta.views.old).map(asStanding);
  const inNewSchemas = indexById(describeViews(jobs.inNewSchemas, delta.views.old).map(asStanding));
  const context = { jobs, delta, views: { old: before, new: now } };
  const find = planViews(context, surroundings);
  const returning = before.filter(({ id }) => find(id).state === 'comes back');
  const jobOfReturning = returning.length > 0 ? createJobOfReturning(jobs, returning) : jobs.present;
  const returned = describeViews(jobOfReturning, delta.views.old).filter(
    ({ id, foreign }) => indexById(returning).has(id) && !foreign,
  );

  const afterCommit = findViewsAfterCommit(
    [
      ...before.map((view) => ({ job: jobs.old, view })),
      ...now.map((view) => ({ job: jobs.present, view })),
      ...returned.map((view) => ({ job: jobOfReturning, view })),
    ],
    surroundings,
  );
  const findInside =
    afterCommit.size === 0
      ? find
      : planViews(context, {
          ...surroundings,
          isInTheWay: (table, view, columns) => surroundings.isInTheWay(table, view, columns, true),
        });

  const drop = (view: SqlView): readonly Change[] =>
    jobs.old.provider.dropView(view).map((change) => ({ ...change, isDrop: find(view.id).isGone }));
  const create = (view: SqlView): readonly Step[] => {
    const { state, alter } = find(view.id);
    // Where the database refuses the new view, nobody is offered to lose the old one.
    const isReplaceable = state === 'is left to a person' && alter === undefined && !view.foreign;
    // By then, the schema has its new name.
    const old = isReplaceable ? inNewSchemas.get(view.id) : undefined;
    const dropped = old ? drop(old) : [];
    return at(view.schema, createSuccessor(jobs.present, { ...find(view.id), view, dropped }));
  };
  const leaving = before.filter(({ id }) => isLeaving(find(id)));
  const remove = (view: SqlView): readonly Step[] => {
    if (isLeaving(findInside(view.id))) return at(view.schema, drop(view));
    // After the transaction, its schema has the new name.
    const renamed = inNewSchemas.get(view.id) ?? view;
    return at(renamed.schema, drop(renamed).map(runAlone));
  };
  const place = ({ id }: SqlView, steps: readonly Step[]): readonly Step[] =>
    afterCommit.has(id) ? steps.map((step) => ({ ...step, change: runAlone(step.change) })) : steps;
  return {
    drop: [
      ...warnOfLostRights(now.filter((view) => isActive(view) && indexById(leaving).has(view.id))),
      ...leaving.toReversed().flatMap(remove),
    ],
    // Old views may read new ones that are the same, but no new one reads an old one.
    create: [
      ...now.flatMap((view) => (find(view.id).missing.length > 0 ? [] : place(view, create(view)))),
      ...returned.flatMap((view) =>
        place(view, at(view.schema, [{ statement: createViewDdl(jobOfReturning, view), isActivated: true }])),
      ),
      ...now.flatMap((view) => (find(view.id).missing.length > 0 ? create(view) : [])),
    ],
  };
};

const isLeaving = ({ state, alter }: ViewPlan): boolean =>
  alter === undefined && (state === 'goes' || state === 'comes back');

const runAlone = (change: Change): Change => ({ ...change, runsAlone: true });

/**
 * Views that read what only changes after the transaction, maybe through others. They are created behind that, since the
 * database would refuse it.
 * @param views each behind those that it reads
 */
const findViewsAfterCommit = (
  views: readonly { readonly job: DdlJob; readonly view: SqlView }[],
  { changesAfterCommit }: ViewSurroundings,
): ReadonlySet<Id> => {
  const afterCommit = new Set<Id>();
  for (const { job, view } of views) {
    if (job.provider.holdsSources(view) === 'nothing') continue;
    const getColumns = findReadColumns(job, view);
    if (
      findSources(job, view).some(
        (source) => afterCommit.has(source.id) || changesAfterCommit(source, getColumns(source)),
      )
    )
      afterCommit.add(view.id);
  }
  return afterCommit;
};

/** Old views can be created from it after all other changes. */
const createJobOfReturning = ({ old, inNewSchemas, present }: Jobs, returning: readonly SqlView[]): DdlJob => {
  const own = indexById(returning);
  const isReturning = ({ id }: View): boolean => own.has(id);
  const views = [
    ...without(present.model.views ?? [], isReturning),
    ...(inNewSchemas.model.views ?? []).filter(isReturning),
  ];
  return { ...present, model: renameInQueries({ ...present.model, views }, old.model) };
};

interface Successor extends ViewPlan {
  readonly view: SqlView;
  /** The drop of the old one, which is left to a person. */
  readonly dropped: readonly Change[];
}

const createSuccessor = (job: DdlJob, { view, state, missing, alter, dropped }: Successor): readonly Change[] => {
  const isUntouched = state === 'stays' && missing.length === 0;
  const statement = isUntouched ? '' : (alter ?? createViewDdl(job, view));
  const change = { statement, isActivated: true };
  // The statement of a deactivated view is a comment already.
  if (missing.length === 0) return [...asComments(job, dropped), ...(statement ? [change] : [])];

  const reason = getText(chooseReason({ view, state }), { view: nameFully(view), names: missing.join(', ') });
  return asComments(job, [...dropped, change], reason);
};

/** Why the new view has to wait for a person. */
const chooseReason = ({ view, state }: Pick<Successor, 'view' | 'state'>) => {
  if (state === 'goes') return 'SCRIPTS___OLD_NAMES_IN_DELETED_VIEW';
  if (losesQuery(view)) return 'SCRIPTS___VIEW_KEEPS_QUERY';
  return listUnjoined(view).length > 0 ? 'SCRIPTS___UNJOINED_VIEW_STAYS' : 'SCRIPTS___OLD_NAMES_IN_QUERY';
};

const warnOfLostRights = (views: readonly SqlView[]): readonly Step[] => {
  const statement = getText('SCRIPTS___VIEWS_MADE_ANEW', { views: views.map(nameFully).join(', ') });
  return views.slice(0, 1).flatMap(({ schema }) => at(schema, [{ statement, isActivated: false }]));
};

const describeViews = (job: DdlJob, views: readonly View[]): readonly SqlView[] =>
  sortBySources(
    views.flatMap(({ id }) => {
      const view = indexById(job.model.views).get(id);
      return view ? [{ view: describeView(job, view), job }] : [];
    }),
  );

/** Sorts views so that each comes after those that it reads in its model. */
const sortBySources = (given: readonly { readonly view: SqlView; readonly job: DdlJob }[]): readonly SqlView[] => {
  const known = new Map(given.map((each) => [each.view.id, each]));
  return sortByDependencies(given, ({ view, job }) => findSources(job, view).map(({ id }) => known.get(id))).map(
    ({ view }) => view,
  );
};
