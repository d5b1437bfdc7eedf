import type { Entity } from '../../../../model/entity.ts';
import type { TreeItem } from '../../../../model/field.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList } from '../../../../model/lists.ts';
import type { Model } from '../../../../model/model.ts';
import { omit } from '../../../../model/objects.ts';
import type { Delta } from '../../../delta/delta.ts';
import { isItemActivated } from '../../../writing/deactivated.ts';
import type { View } from '../../../../model/view.ts';
import { describeView } from '../describeView.ts';
import type { DdlJob } from '../provider.ts';

/** Deactivates each table whose columns all are: it can't be created without any, and may be in the database, too. */
export const deactivateWithColumns = (delta: Delta): Delta => {
  const isOff = ({ properties = [] }: Entity): boolean => properties.length > 0 && !properties.some(isItemActivated);
  const deactivate = (tables: readonly Entity[]): readonly Entity[] =>
    mapList(tables, (table) => (isOff(table) ? { ...table, isActivated: false } : table));
  const change = (model: Model): Model =>
    model.collections ? { ...model, collections: deactivate(model.collections) } : model;
  return {
    ...delta,
    old: change(delta.old),
    new: change(delta.new),
    entities: { old: deactivate(delta.entities.old), new: deactivate(delta.entities.new) },
  };
};

/**
 * Marks what is activated again, so that it is only created if it is missing. A deactivated object stays in the
 * database, unless that was created meanwhile, and the model can't know.
 */
export const createOnlyMissing = (given: DdlJob, delta: Delta): Delta => {
  const { buckets = [], collections = [], views = [] } = delta.old;
  const before = indexById<TreeItem>([...buckets, ...collections]);
  const job = { ...given, model: delta.old };
  const isSwitchedOn = (item: TreeItem): boolean =>
    isItemActivated(item) && !isItemActivated(before.get(item.id) ?? {});
  // A view is also deactivated with what it reads.
  const mark = (view: View): View => {
    const old = indexById(views).get(view.id);
    return old && !describeView(job, old).isActivated ? { ...view, ifNotExist: true } : view;
  };
  // A table that is replaced would lose its rows.
  const keep = <Item extends TreeItem>(item: Item): Item =>
    isSwitchedOn(item) ? { ...omit(item, ['orReplace']), ifNotExist: true } : item;
  return {
    ...delta,
    new: {
      ...delta.new,
      buckets: mapList(delta.new.buckets ?? [], keep),
      collections: mapList(delta.new.collections ?? [], keep),
      views: mapList(delta.new.views ?? [], mark),
    },
    containers: { ...delta.containers, new: mapList(delta.containers.new, keep) },
    entities: { ...delta.entities, new: mapList(delta.entities.new, keep) },
    views: { ...delta.views, new: mapList(delta.views.new, mark) },
  };
};

/** The same job with all keys and checks in the statement of the table, so that they are only created with it. */
export const withKeysInside = (job: DdlJob): DdlJob => {
  const others = omit(job.options.scriptGenerationOptions ?? {}, ['primaryKeys', 'uniqueKeys', 'checkConstraints']);
  return { ...job, options: { ...job.options, scriptGenerationOptions: others } };
};
