import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { mapList } from '../../../../../model/lists.ts';
import type { Model } from '../../../../../model/model.ts';
import { getLostNames } from '../../../../../model/systemData.ts';
import type { View } from '../../../../../model/view.ts';
import type { Delta } from '../../../../delta/delta.ts';
import { describeObject } from '../../describeTable.ts';
import { describeView, findSources } from '../../describeView.ts';
import { isActive } from '../../lists.ts';
import { nameFully } from '../../order.ts';
import type { DdlJob } from '../../provider.ts';
import { renameInView } from '../../renameInQueries.ts';
import type { LosslessTables } from './halves.ts';
import type { Jobs } from '../common/jobs.ts';
import { findLostNames } from '../change/lostNames.ts';
import { findReadColumns } from '../common/readColumns.ts';

/** The model with the views that its tables allow. Those that read what isn't there yet stay as they were. */
export const findLosslessViews = (jobs: Jobs, delta: Delta, lossless: DdlJob, { isWaiting }: LosslessTables): Model => {
  const read = (job: DdlJob, views: readonly View[]) =>
    new Map(
      views.flatMap(({ id }) => {
        const known = indexById(job.model.views).get(id);
        if (!known) return [];
        const view = describeView(job, known);
        const sources = findSources(job, view);
        return [[id, { view, sources, getColumns: findReadColumns(job, view) }] as const];
      }),
    );
  const [before, now] = [read(jobs.old, delta.views.old), read(jobs.present, delta.views.new)];
  // As long as a person hasn't adapted a query, the old one stays as it is.
  const unadapted = new Set(delta.views.new.filter((view) => getLostNames(view).length > 0).map(({ id }) => id));
  // Queries may only fit each other again once all tables have lost a column: `SELECT * FROM a UNION SELECT * FROM b`.
  const meanwhile = { ...lossless, model: { ...lossless.model, views: jobs.present.model.views } };
  const refused = jobs.present.model.views?.filter((view) => now.has(view.id) && describeView(meanwhile, view).foreign);
  const waitingIds = new Set([...unadapted, ...(refused ?? []).map(({ id }) => id)]);
  for (let count = -1; count < waitingIds.size;) {
    count = waitingIds.size;
    for (const [id, { view, sources, getColumns }] of now) {
      // What is switched off stays, and so does a view that is off with it.
      if (
        !isActive(view) ||
        isWaiting(view, new Set()) ||
        sources.some((source) => waitingIds.has(source.id) || isWaiting(source, getColumns(source)))
      )
        waitingIds.add(id);
    }
    // An old view that stays needs the old ones that it reads.
    for (const id of waitingIds)
      for (const source of before.get(id)?.sources ?? []) if (before.has(source.id)) waitingIds.add(source.id);
  }
  const { collections = [] } = lossless.model;
  const { views = [] } = jobs.present.model;
  const names = new Set(
    [...collections, ...views.filter(({ id }) => !waitingIds.has(id))].map((item) =>
      nameFully(describeObject(lossless, item)).toLowerCase(),
    ),
  );
  const kept = [...before].flatMap(([id, { view }]) => {
    const record = waitingIds.has(id) && isActive(view) ? indexById(delta.old.views).get(id) : undefined;
    if (!record) return [];
    return names.has(nameFully(describeObject(lossless, record)).toLowerCase()) ? [] : record;
  });
  const old = indexById(
    withSources(kept, (id) => (before.get(id)?.sources ?? []).filter((each) => before.has(each.id))),
  );
  const remaining = kept.filter(({ id }) => old.has(id));
  const model = { ...lossless.model, views: [...views.filter(({ id }) => !waitingIds.has(id)), ...remaining] };
  const adapt = (view: View): View => {
    if (!old.has(view.id) || isUntouched(jobs.old, delta, view.id)) return view;
    const adapted = renameInView(view, { model, before: delta.old });
    if (!unadapted.has(view.id) || adapted === view) return adapted;
    const present = { ...lossless, model: { ...model, views: [adapted] } };
    const entities = { old: delta.entities.old, new: collections };
    const [written, existing] = [describeView(present, adapted), before.get(view.id)?.view];
    const isWhole =
      findLostNames(
        {
          jobs: { ...jobs, present },
          delta: { ...delta, entities, views: { old: delta.views.old, new: model.views } },
        },
        written,
        existing,
      ).length === 0;
    return isWhole ? adapted : view;
  };
  return { ...model, views: mapList(model.views, adapt) };
};

/**
 * Whether nothing is done to a view before the deletions: a person hasn't adapted its query yet, and it isn't in the way,
 * or may be missing.
 */
export const isUntouched = (old: DdlJob, { views }: Delta, id: Id): boolean => {
  const [known, noted, view] = [indexById(views.old), indexById(views.new), indexById(old.model.views)].map((list) =>
    list.get(id),
  );
  if (!known || !noted || !view || getLostNames(noted).length === 0) return false;
  return getLostNames(known).length > 0 || old.provider.holdsSources(describeView(old, view)) === 'nothing';
};

/** Those whose views are there as well. */
const withSources = (
  views: readonly View[],
  getSources: (id: Id) => readonly { readonly id: Id }[],
): readonly View[] => {
  const known = indexById(views);
  const rest = views.filter(({ id }) => getSources(id).every((source) => known.has(source.id)));
  return rest.length < views.length ? withSources(rest, getSources) : views;
};
