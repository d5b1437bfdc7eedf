/*
 * Gives back to one side of a merge what it deleted while the merged model still has it, taking
 * the items from the common base. Missing tables come back whole, missing fields are put back
 * inside the tables that the side kept, and then views regain columns whose targets had gone.
 * Views come last because their columns are tested against the side with its tables already
 * restored. If neither a table nor a field needs restoring, the side itself is returned and its
 * views aren't looked at.
 */
import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import type { View } from '../../model/view.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { isThere } from '../../modelling/navigation.ts';

interface Merged {
  readonly model: Model;
  /** The version that both sides come from. */
  readonly base: Model;
}

/**
 * A side of a merge, together with what it has deleted and the merged model keeps. Its texts may still name that, and
 * only the common version tells what they mean by it.
 */
export const restoreLost = (side: Model, { model, base }: Merged): Model => {
  const own = indexById(side.collections);
  const lost = (base.collections ?? []).filter(({ id }) => !own.has(id) && indexById(model.collections).has(id));
  // The other side may have moved it to another table.
  const isMoved = (id: Id): boolean => !listColumnIds(side).has(id) && listColumnIds(model).has(id);
  const kept = mapList(side.collections ?? [], (entity): Entity => {
    // An entity that the base or the merged model lacks has nothing to restore from or for, and
    // one that is still the base's own object can't have lost a field.
    const [old, now] = [base, model].map(({ collections }) => indexById(collections).get(entity.id));
    return !old || !now || old === entity ? entity : (restoreFields(entity, { old, now, isMoved }) as Entity);
  });
  // When the side has no list of tables, kept is compared with itself, so the absent list counts
  // as unchanged.
  if (lost.length === 0 && kept === (side.collections ?? kept)) return side;

  const restored = { ...side, collections: [...kept, ...lost] };
  const restoreView = (view: View): View => {
    const old = indexById(base.views).get(view.id);
    // Under another statement or pipeline, the columns belong to the new query, so the old ones
    // aren't put back.
    if (!old?.properties || old.selectStatement !== view.selectStatement || old.pipeline !== view.pipeline) return view;
    const shown = indexById(view.properties);
    // A view column that was deleted by itself still has its target in the side, so it isn't lost
    // and stays deleted.
    const isLost = ({ refIdPath = [] }: Field): boolean => !isThere(side, refIdPath) && isThere(restored, refIdPath);
    const isWhole = !old.properties.some((field) => !shown.has(field.id) && isLost(field));
    // Follows the base's order, with the side's own version of a column where it has one. Columns
    // that the base doesn't know go behind them.
    const properties = old.properties.flatMap((field) => shown.get(field.id) ?? (isLost(field) ? field : []));
    const others = (view.properties ?? []).filter(({ id }) => !indexById(old.properties).has(id));
    return isWhole ? view : { ...view, viewOn: view.viewOn || old.viewOn, properties: [...properties, ...others] };
  };
  return withChanges(restored, { ...(side.views && { views: mapList(side.views, restoreView) }) });
};

const listColumnIds = memoize(
  ({ collections = [] }: Model): ReadonlySet<Id> =>
    new Set(collections.flatMap(({ properties = [] }) => properties.map(({ id }) => id))),
);

interface Restoring {
  readonly old: TreeItem;
  readonly now: TreeItem;
  readonly isMoved: (id: Id) => boolean;
}

const restoreFields = (item: TreeItem, { old, now, isMoved }: Restoring): TreeItem => {
  const [own, present] = [item, now].map((each): ReadonlyMap<Id, unknown> => indexFields(each));
  const restore = (each: TreeItem, former: TreeItem): TreeItem => {
    const known = indexById(former.properties);
    // Looks up ids in the whole entity, so a field that the side moved to another level isn't
    // added a second time.
    const lost = (former.properties ?? []).filter(({ id }) => !own?.has(id) && (present?.has(id) || isMoved(id)));
    const properties = mapList(each.properties ?? [], (field) => {
      const before = known.get(field.id);
      return before && before !== field ? (restore(field, before) as Field) : field;
    });
    return properties === each.properties && lost.length === 0
      ? each
      : { ...each, properties: [...properties, ...lost] };
  };
  return restore(item, old);
};
