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

export type Direction = 'up' | 'down';

/** Puts an object before the one above it, or behind the one below: among those that it is shown with. */
export const moveObject = (object: SelectedItem, direction: Direction): Thunk =>
  function moveObjectAction(dispatch, getState) {
    const { mainModel } = getState();
    const step = findStep(mainModel, object, direction);
    if (!step) return;
    const { list, from, to } = step;
    const moved = move<Listed>(mainModel[list] ?? [], from, to);
    dispatch(modelReplaced({ model: keepContainerColors({ ...mainModel, [list]: moved }, mainModel) }));
  };

/** From which place of its list to which an object goes; nothing where no other is shown before or behind it. */
export const findStep = (model: Model, { category, path: [id] }: SelectedItem, direction: Direction) => {
  if (!isListed(category)) return undefined;
  const list = lists[category];
  const items: readonly Listed[] = model[list] ?? [];
  const from = items.findIndex((item) => item.id === id);
  const moved = items[from];
  if (!moved) return undefined;

  const isNeighbour = (item: Listed): boolean =>
    (item.bucketId || '') === (moved.bucketId || '') &&
    // The parent of a relationship is an end of it, no place in the tree.
    (list !== 'collections' || (item.parentCollection || '') === (moved.parentCollection || ''));
  const to =
    direction === 'up'
      ? items.slice(0, from).findLastIndex(isNeighbour)
      : items.findIndex((item, index) => index > from && isNeighbour(item));
  return to < 0 ? undefined : { list, from, to };
};
