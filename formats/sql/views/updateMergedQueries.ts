import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { renameInView } from '../writing/renameInQueries.ts';
import { editColumns, type ViewEdit } from './editColumns.ts';
import { followInView } from './followMovedColumns.ts';
import { writeNaturalJoins } from './naturalJoins.ts';
import { noteLostNames } from './noteLostNames.ts';
import { completeStars, hasQuery, withoutMovedColumns } from './updateQueriesAfterEdit.ts';

/**
 * Updates the queries of merged views. Each comes from a version in which the view may have had other columns, and tables
 * and columns other names.
 */
export const updateMergedQueries = ({ target, model: merged }: ModelOfTarget, versions: readonly Model[]): Model => {
  const listAlike = ({ id, selectStatement }: View): readonly Model[] =>
    versions.filter(({ views }) => indexById(views).get(id)?.selectStatement === selectStatement);
  const follow = (view: View): View => {
    const [before] = listAlike(view);
    return before ? renameInView(followInView(view, { model: merged, before }), { model: merged, before }) : view;
  };
  const model = versions.reduce((current, before) => withoutMovedColumns(current, before, follow), merged);
  const update = (view: View): View => {
    const findView = ({ views }: Model): View | undefined => indexById(views).get(view.id);
    const alike = listAlike(view);
    // A column may be gone in one version, and another one have its name there. The view says which one it shows.
    const meant = alike.length > 1 ? alike.filter((version) => showsSame(findView(version), view)) : alike;
    // If the query means the same in both versions, it stays, even if the old name belongs to another table in one of
    // them.
    const [before, ...others] = meant;
    const old = before && findView(before);
    return old && others.length === 0 ? updateQuery({ model, before, old, view, versions }) : view;
  };
  const updated = withChanges(model, { ...(model.views && { views: mapList(model.views, update) }) });
  // Each version may have columns of stars that the merged tables don't have.
  const completed = versions.reduce((current, before) => completeStars({ target, model: current, before }), updated);
  const note = (view: View): View => noteLostNames(view, { model: completed, versions });
  return withChanges(completed, { ...(completed.views && { views: mapList(completed.views, note) }) });
};

/** Lets a query follow what has changed in its view and in the tables that it reads. */
export const updateQuery = (edit: ViewEdit): View => {
  const edited = hasQuery(edit.view) ? editColumns(edit).view : edit.view;
  return renameInView(writeNaturalJoins(followInView(edited, edit), edit), edit);
};

const showsSame = (one: View | undefined, other: View): boolean => listShown(one) === listShown(other);

const listShown = (view: View | undefined): string =>
  JSON.stringify(view?.properties?.map(({ refIdPath }) => refIdPath));
