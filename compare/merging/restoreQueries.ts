/*
 * Gives a query back to views that both sides have got since the common version but that have none
 * in the given model. Each side's query is first rewritten from that side's model to the given
 * one, and the two results are compared view by view. Equal results are taken at once; otherwise
 * the one that the source has told comes first, then one from which the queries of both sides
 * follow. A view for which none of this holds stays without a query.
 */
import type { TargetConfigs } from '../../config/target.ts';
import { joinPlace } from '../../formats/importing/statements.ts';
import { updateQueriesAfterEdit } from '../../formats/sql/views/updateQueriesAfterEdit.ts';
import { indexById } from '../../model/indexById.ts';
import { emptyLayout as layout } from '../../model/layout.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { View } from '../../model/view.ts';
import { isConsequence } from './consequences.ts';
import type { ReadByBoth } from './readByBoth.ts';

/**
 * Where somebody has renamed or deleted what a query reads, their query isn't the source's any more. So both are written
 * with the names and the columns of the common version, and compared again.
 */
export const restoreQueries = (target: TargetConfigs, model: Model, { sides, isNew, getTold }: ReadByBoth): Model => {
  const open = (model.views ?? []).filter(({ id, selectStatement }) => !selectStatement && isNew(id));
  if (open.length === 0) return model;

  const versions = sides.map((side) => {
    const views = open.flatMap((view): readonly View[] => {
      const { selectStatement } = indexById(side.views).get(view.id) ?? {};
      // A side without the view or its query adds nothing here, so its map later has no entry for
      // this view.
      return selectStatement ? [{ ...view, selectStatement }] : [];
    });
    return indexById(updateQueriesAfterEdit({ target, model: { ...model, views }, before: side }).views);
  });
  const restore = (view: View): View => {
    const [one, other] = versions.map((views) => views.get(view.id));
    // Without the check of `one`, two missing versions would count as equal and the view would be
    // lost.
    if (one && one.selectStatement === other?.selectStatement) return one;
    const { hasSaid } = getTold(view.id);
    const isTold = ({ selectStatement }: View): boolean =>
      hasSaid({ place: joinPlace('', 'selectStatement'), value: selectStatement });
    // Nobody has edited a query from which those of both sides follow.
    const isOrigin = (version: View): boolean =>
      sides.every((side) => {
        // A side that has deleted the view doesn't speak against a version.
        const now = indexById(side.views).get(view.id);
        const common = { ...model, views: mapList(model.views ?? [], (each) => (each === view ? version : each)) };
        return (
          !now ||
          isConsequence(
            { target, left: { model: common, layout }, right: { model: side, layout } },
            { left: version, right: now },
          )
        );
      });
    const found = [one, other].flatMap((version) => version ?? []);
    return found.find(isTold) ?? found.find(isOrigin) ?? view;
  };
  return { ...model, views: mapList(model.views ?? [], (view) => (open.includes(view) ? restore(view) : view)) };
};
