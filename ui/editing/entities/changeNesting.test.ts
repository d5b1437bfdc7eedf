import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { indexById } from '../../../model/indexById.ts';
import { targetsChanged } from '../../store/targets.ts';
import { getChangeAction } from '../changeActions.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { addCollection } from './addCollection.ts';

test('both ends of a nesting say the same, whichever is edited', () => {
  const { dispatch, getState } = createShopStore();
  const featuresConfigJSON = { nestedCollections: { hasMultipleParents: true } };
  dispatch(targetsChanged(new Map([['MONGODB', { ...mongoDbTarget, featuresConfigJSON }]])));
  const item = dispatch(addCollection());
  const read = (id: string) => {
    const { parentCollection, parentCollections, childCollection, bucketId } =
      indexById(getState().mainModel.collections).get(id) ?? {};
    return [parentCollection, parentCollections, childCollection, bucketId];
  };
  const change = (action: string, id: string, fieldKeyword: string, value: unknown) =>
    dispatch(getChangeAction(action)({ selected: { category: 'collection', path: [id] }, fieldKeyword, value }));

  change('changeCollectionParent', item, 'parentCollection', 'orders');
  expect(read(item)).toEqual(['orders', ['orders'], undefined, 'sales']);
  expect(read('orders')[2]).toEqual([item]);

  change('changeCollectionChild', 'customers', 'childCollection', [item]);
  expect(read(item)).toEqual(['orders', ['orders', 'customers'], undefined, 'sales']);

  change('changeCollectionMultipleParent', item, 'parentCollections', ['customers']);
  expect(read(item)).toEqual(['customers', ['customers'], undefined, 'sales']);
  expect([read('orders')[2], read('customers')[2]]).toEqual([[], [item]]);
});
