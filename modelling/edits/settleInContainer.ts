import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { clearBrokenPropertySourceReference } from '../pane/propertySources.ts';
import { withContainerKeys } from './containerKeyFields.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';

/** Entities and views that are in another container now have its keys, and nothing that they chose from the old one. */
export const settleInContainer = ({ target, model: moved }: ModelOfTarget, ids: ReadonlySet<Id>): Model => {
  const model = withContainerKeys({ target, model: moved }, ids);
  const clear = <Item extends TreeItem>(items: readonly Item[], category: 'collection' | 'view') =>
    mapList(items, (item) =>
      ids.has(item.id) ? clearBrokenPropertySourceReference({ target, model, item, category }) : item,
    );

  return {
    ...model,
    ...(model.collections && { collections: clear(model.collections, 'collection') }),
    ...(model.views && { views: clear(model.views, 'view') }),
  };
};
