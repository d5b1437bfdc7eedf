/*
 * Runs the entity changes on the store of the example shop and checks the resulting state. The
 * cases cover fields that follow a property, the switch between document and list, and sorting
 * within a container. Two of them also check that a change without effect leaves no trace.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { renameItem } from '../names/renameItem.ts';
import { targetsChanged } from '../../store/targets.ts';
import { changeEntityProperty, sortEntitiesOfContainer, changeTypeOfEntity } from './changeEntity.ts';

test('a property can decide which fields an entity has', () => {
  const { dispatch, getState } = createShopStore();
  // The property exists only in this target. Its snippet asks for at when kind is event, and for
  // orderId whatever the value.
  const kind = { fieldKeyword: 'kind', fieldType: 'select', snippetDependency: { name: 'byKind' } };
  const isEvent = { key: 'kind', value: 'event' };
  const target = {
    ...mongoDbTarget,
    collectionLevelConfigJSON: [{ tabName: 'Details', structure: [kind] }],
    snippetConfigJSON: {
      byKind: {
        properties: [
          { name: 'at', type: 'date', dependency: isEvent },
          { name: 'orderId', type: 'string' },
        ],
      },
    },
  };
  dispatch(targetsChanged(new Map([['MONGODB', target]])));
  const selected = { category: 'collection', path: ['orders'] } as const;
  dispatch(changeEntityProperty({ selected, fieldKeyword: 'kind', value: 'event' }));

  const [, orders] = getState().mainModel.collections ?? [];
  // The new field stands first, as in the snippet, while orderId keeps its id and its type
  // objectId although the template says string. That shows that a field with a matching name is
  // not rebuilt.
  expect(orders?.properties).toMatchObject([
    { name: 'at', type: 'date' },
    { id: 'orderId', type: 'objectId' },
  ]);
  // The buyer is gone, and the relationship with it.
  expect(getState().mainModel.relationships).toEqual([]);
});

test('a list of documents holds other things than a document does', () => {
  const { dispatch, getState } = createShopStore();
  const before = getState();
  dispatch(changeTypeOfEntity({ id: 'orders', type: 'object' }));
  // The comparison is by identity: setting the present type must not even produce a new state
  // object.
  expect(getState()).toBe(before);

  dispatch(changeTypeOfEntity({ id: 'orders', type: 'array' }));
  expect(getState().mainModel.collections?.[1]).toMatchObject({ type: 'array', properties: [{ arrayItem: true }] });
});

test('entities are sorted within their container', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(sortEntitiesOfContainer({ bucketId: 'sales' }));
  // The entities are in order to begin with, so no undo step may appear.
  expect(getState().history.undoable).toEqual([]);

  // Renamed to baskets, orders comes before customers, and the second sort has something to move.
  dispatch(renameItem({ category: 'collection', id: 'orders', fieldKeyword: 'collectionName', value: 'baskets' }));
  dispatch(sortEntitiesOfContainer({ bucketId: 'sales' }));
  expect(getState().mainModel.collections?.map(({ id }) => id)).toEqual(['orders', 'customers']);
});
