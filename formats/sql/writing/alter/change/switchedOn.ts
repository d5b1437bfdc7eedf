import type { Entity } from '../../../../../model/entity.ts';
import type { TreeItem } from '../../../../../model/field.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { omit } from '../../../../../model/objects.ts';
import { type Delta, mapObjects } from '../../../../delta/delta.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import type { View } from '../../../../../model/view.ts';
import { describeView } from '../../describeView.ts';
import type { DdlJob } from '../../provider.ts';

/** Deactivates each table whose columns all are: it can't be created without any, and may be in the database, too. */
export const deactivateWithColumns = (delta: Delta): Delta => {
  const isOff = ({ properties = [] }: Entity): boolean => properties.length > 0 && !properties.some(isItemActivated);
  const entities = (table: Entity): Entity => (isOff(table) ? { ...table, isActivated: false } : table);
  return mapObjects(mapObjects(delta, 'old', { entities }), 'new', { entities });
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
  // A view is also deactivated with what it reads. One that the database refused is replaced.
  const mark = (view: View): View => {
    const old = indexById(views).get(view.id);
    const { isActivated = true, foreign } = old ? describeView(job, old) : {};
    return isActivated || foreign ? view : { ...view, ifNotExist: true };
  };
  // A table that is replaced would lose its rows.
  const keep = <Item extends TreeItem>(item: Item): Item =>
    isSwitchedOn(item) ? { ...omit(item, ['orReplace']), ifNotExist: true } : item;
  return mapObjects(delta, 'new', { containers: keep, entities: keep, views: mark });
};

/** The same job with all keys and checks in the statement of the table, so that they are only created with it. */
export const withKeysInside = (job: DdlJob): DdlJob => {
  const others = omit(job.options.scriptGenerationOptions ?? {}, ['primaryKeys', 'uniqueKeys', 'checkConstraints']);
  return { ...job, options: { ...job.options, scriptGenerationOptions: others } };
};
