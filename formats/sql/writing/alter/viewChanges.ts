/*
 * Works out the statements that drop and create views around the other changes of a script. The
 * views of both models are described and sorted by what they read, and planViews then settles a
 * state for each, which the rest looks up through find. From these states come two ordered lists,
 * one of drops and one of creations. Where deletions are left to a person, both lists also carry a
 * second round: views that wait or hold what the deletions change are dropped then, and created
 * once more if the new model has them.
 */
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import type { View } from '../../../../model/view.ts';
import { getText } from '../../../../config/texts/getText.ts';
import type { Delta } from '../../../delta/delta.ts';
import { describeView, findSources } from '../describeView.ts';
import { isActive } from '../lists.ts';
import { sortByDependencies, nameFully } from '../order.ts';
import type { Change, DdlJob, SchemaObject, SqlView } from '../provider.ts';
import { findUsedColumns } from '../queries.ts';
import { appliesDrops } from '../../../writing/drops.ts';
import { createViewDdl } from '../statements.ts';
import type { Jobs } from './jobs.ts';
import { createJobForNow } from './namesForNow.ts';
import { asComments, at, type Step, withDrops } from './steps.ts';
import { planViews, type Surroundings } from './viewStates.ts';

export interface ViewChanges {
  readonly drop: readonly Step[];
  /**
   * Can hold a view twice: once for now, and again for after the deletions if it stands in their
   * way.
   */
  readonly create: readonly Step[];
}

/**
 * Changes views by creating them again, since they have no rows. Each is created after the views that it reads, and
 * dropped before them. If the new one has to wait, the old one comes back.
 */
export const changeViews = (jobs: Jobs, delta: Delta, surroundings: Surroundings): ViewChanges => {
  const before = describeViews(jobs.old, delta.views.old);
  const now = describeViews(jobs.present, delta.views.new);
  const standing = indexById(describeViews(jobs.standing, delta.views.old));
  const { find, displaced } = planViews({ jobs, delta, views: { old: before, new: now } }, surroundings);
  const returning = before.filter(({ id }) => find(id).state === 'comes back');
  // If no view comes back, the list of returned views is empty whatever job is used, so no special
  // one is made.
  const jobForNow = returning.length > 0 ? createJobForNow(jobs, surroundings, displaced) : jobs.renamed;
  const returned = describeViews(jobForNow, delta.views.old).filter(({ id }) => indexById(returning).has(id));

  const drop = (view: SqlView): readonly Change[] => {
    // A drop only counts as one if nothing follows it. A view with a successor that can be created
    // is merely replaced, so its change gets isDrop false.
    const isGone = !indexById(now).has(view.id) || find(view.id).missing.length > 0;
    return jobs.old.provider.dropView(view).map((change) => ({ ...change, isDrop: isGone }));
  };
  const create = (view: SqlView): readonly Change[] => {
    const { state, missing, isLate, alter } = find(view.id);
    // A view that stays gets an empty statement, and therefore no createsView below either.
    const statement = state === 'stays' ? '' : (alter ?? createViewDdl(jobs.present, view));
    const change = { statement, isActivated: true, ...(statement && isActive(view) && { createsView: view }) };
    // By then, the schema has its new name.
    const old = state === 'is left to a person' ? standing.get(view.id) : undefined;
    const dropped = asComments(old ? drop(old) : []);
    // With names missing, the new statement can't run yet, so it follows the warning as a comment.
    if (missing.length > 0) return [warnOfNames(view, missing), ...dropped, ...asComments([change])];
    // The statement of a deactivated view is a comment already.
    return [...dropped, ...withDrops([change], isActive(view) && (state === 'waits' || isLate))];
  };
  const warnOfNames = (view: SqlView, names: readonly string[]): Change => {
    const isGone = ['goes', 'waits'].includes(find(view.id).state);
    const key = isGone ? 'SCRIPTS___OLD_NAMES_IN_DELETED_VIEW' : 'SCRIPTS___OLD_NAMES_IN_QUERY';
    const statement = getText(key, { view: nameFully(view), names: names.join(', ') });
    jobs.present.warn?.(statement);
    return { statement, isActivated: false };
  };

  // A view that can be altered in place is not dropped. One that is left to a person isn't here
  // either, because create writes its drop as a comment.
  const leaving = before.filter(({ id }) => {
    const { state, alter } = find(id);
    return alter === undefined && ['goes', 'waits', 'comes back'].includes(state);
  });
  const madeAnew = now.filter((view) => isActive(view) && indexById(leaving).has(view.id));
  // Deletions are either part of the script, or a person runs them after all the rest.
  const isOneRun = appliesDrops(jobs.present);
  const isLater = ({ id }: SqlView): boolean => !isOneRun && find(id).state === 'waits';
  const inTheWay = new Set<Id>();
  // This relies on sources coming first. If view B reads view A, and A reads a column that changes
  // later, A is added first and B then finds it in the set, provided that both hold their sources.
  // They are dropped as B, A and created again as A, B.
  for (const view of isOneRun ? [] : now) {
    const { state, missing, isLate } = find(view.id);
    const isThere = isActive(view) && state !== 'waits' && !isLate && missing.length === 0;
    // The statement is only written to find its columns, so its warnings are silenced here.
    const usedColumns = findUsedColumns(createViewDdl({ ...jobs.present, warn: () => undefined }, view));
    const isHeld = ({ id }: SchemaObject): boolean =>
      inTheWay.has(id) || find(id).state === 'waits' || surroundings.changesLater(id, usedColumns);
    const isBound = jobs.present.provider.holdsSources(view) !== 'nothing';
    if (isThere && isBound && findSources(jobs.present, view).some(isHeld)) inTheWay.add(view.id);
  }
  // These views come from up to three models, so each brings the job in which its sources are
  // looked up. A view that waits is dropped by its standing name if it has one.
  const dropLater = sortBySources([
    ...leaving.filter(isLater).map((view) => ({ view: standing.get(view.id) ?? view, job: jobs.standing })),
    ...returned.map((view) => ({ view, job: jobForNow })),
    ...now.filter(({ id }) => inTheWay.has(id)).map((view) => ({ view, job: jobs.present })),
  ]);
  // Old views may read new ones that are the same, but no new one reads an old one.
  const isWaiting = (view: SqlView): boolean =>
    isLater(view) || (!isOneRun && (find(view.id).isLate || find(view.id).missing.length > 0));
  const createAgain = (view: SqlView): readonly Change[] =>
    inTheWay.has(view.id)
      ? withDrops([{ statement: createViewDdl(jobs.present, view), isActivated: true }])
      : isWaiting(view)
        ? create(view)
        : [];
  return {
    drop: [
      ...warnOfLostRights(madeAnew),
      ...leaving.toReversed().flatMap((view) => {
        // This only matters in one run, since otherwise isLater has already left out the views
        // that wait.
        const isWithDeletion = find(view.id).state === 'waits';
        return isLater(view) ? [] : at(view.schema, withDrops(drop(view), isWithDeletion));
      }),
      ...dropLater.toReversed().flatMap((view) => at(view.schema, withDrops(drop(view)))),
    ],
    create: [
      ...now.flatMap((view) => (isWaiting(view) ? [] : at(view.schema, create(view)))),
      ...returned.flatMap((view) =>
        at(view.schema, [{ statement: createViewDdl(jobForNow, view), isActivated: true }]),
      ),
      ...now.flatMap((view) => at(view.schema, createAgain(view))),
    ],
  };
};

const warnOfLostRights = (views: readonly SqlView[]): readonly Step[] => {
  const statement = getText('SCRIPTS___VIEWS_MADE_ANEW', { views: views.map(nameFully).join(', ') });
  // One warning names all the views and goes to the schema of the first. Without views there is
  // none.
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
  // Tables and views outside the list aren't in the map, so they give undefined and don't affect
  // the order.
  return sortByDependencies(given, ({ view, job }) => findSources(job, view).map(({ id }) => known.get(id))).map(
    ({ view }) => view,
  );
};
