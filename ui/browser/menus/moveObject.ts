import { keepContainerColors } from '../../../diagrams/scene/usualColors.ts';
import type { Id } from '../../../model/ids.ts';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import { move } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';

/** Where objects of a kind are listed. Their order there is the one in which the object browser shows them. */
const lists = {
  bucket: 'buckets',
  collection: 'collections',
  nestedCollection: 'collections',
  view: 'views',
  relationship: 'relationships',
  // The data of a relationship are shown where that is.
  graphConnection: 'relationships',
  diagramView: 'diagramViews',
  decorativeSymbol: 'decorativeSymbols',
} as const satisfies Partial<Record<ItemCategory, keyof Model>>;

export const isListed = (category: ItemCategory): category is keyof typeof lists => Object.hasOwn(lists, category);

interface Listed {
  readonly id: Id;
  readonly bucketId?: Id | undefined;
  readonly parentCollection?: unknown;
}

/** Puts an object before the one above it, or behind the one below: among those that it is shown with. */
export const moveObject = ({ category, path: [id] }: SelectedItem, direction: 'up' | 'down'): Thunk =>
  function moveObjectAction(dispatch, getState) {
    if (!isListed(category)) return;
    const list = lists[category];
    const { mainModel } = getState();
    const items: readonly Listed[] = mainModel[list] ?? [];
    const from = items.findIndex((item) => item.id === id);
    const moved = items[from];
    if (!moved) return;

    const isNeighbour = (item: Listed): boolean =>
      (item.bucketId || '') === (moved.bucketId || '') &&
      // The parent of a relationship is an end of it, no place in the tree.
      (list !== 'collections' || (item.parentCollection || '') === (moved.parentCollection || ''));
    const to =
      direction === 'up'
        ? items.slice(0, from).findLastIndex(isNeighbour)
        : items.findIndex((item, index) => index > from && isNeighbour(item));
    if (to < 0) return;
    dispatch(modelReplaced({ model: keepContainerColors({ ...mainModel, [list]: move(items, from, to) }, mainModel) }));
  };
