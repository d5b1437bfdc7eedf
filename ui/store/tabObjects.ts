/*
 * Looks an id up in four lists of a model and answers with the kind of the item and its name, or
 * undefined when none of them has it.
 */
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getName } from '../../modelling/items/idToNames.ts';

/** What can have a tab of its own. */
export type TabType = 'collection' | 'view' | 'graphConnection' | 'diagramView';

type Objects = Pick<Model, 'collections' | 'views' | 'graphConnections' | 'diagramViews'>;

export const findObject = (lists: Objects, id: Id): { readonly type: TabType; readonly name: string } | undefined => {
  const types = [
    ['collection', indexById(lists.collections)],
    ['view', indexById(lists.views)],
    ['graphConnection', indexById(lists.graphConnections)],
    ['diagramView', indexById(lists.diagramViews)],
  ] as const;
  // The order above decides: an id present in two lists is reported as the earlier type.
  for (const [type, items] of types) {
    const item = items.get(id);
    if (item) return { type, name: getName(item) };
  }
  return undefined;
};
