/*
 * Holds one small shop as a model and a matching layout, and puts both into a new window store on
 * request. The diagram source is read from the state of such a store. Model and layout are joined
 * by ids alone, so an item that is renamed or added in one must be changed in the other too. All
 * stores start from the same two objects, so tests must not mutate them in place.
 */
import type { Model } from '../model/model.ts';
import type { ErdLayout } from '../model/layout.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore, type WindowStore } from '../ui/store/store.ts';
import type { DiagramSource } from '../diagrams/scene/diagramContent.ts';
import { getDiagramSource } from '../ui/editing/diagramViews/diagramSource.ts';
import { field } from './documentModels.ts';

/** A window with a small MongoDB model, for tests of editing. Ids are the names. */
export const createShopStore = (): WindowStore =>
  createWindowStore({
    services: {} as WindowServices,
    isChecked: true,
    preloadedState: { mainModel: shopModel, layout: shopLayout },
  });

/** The source of its diagrams, with the default options. */
export const createShopSource = (): DiagramSource => getDiagramSource(createShopStore().getState());

/**
 * The relationship `places` is written down three times: in the list of relationships, in
 * `childRelationships` of `customerId`, and in the foreign key data of `buyer`. Likewise, a
 * collection names its bucket and the bucket lists the collection. Change these together, or the
 * model contradicts itself. `archive` is a bucket without collections.
 */
export const shopModel: Model = {
  id: 'shop',
  appTarget: 'MONGODB',
  modelName: 'Shop',
  buckets: [
    { id: 'sales', name: 'sales', collectionIds: ['customers', 'orders'] },
    { id: 'archive', name: 'archive', collectionIds: [] },
  ],
  collections: [
    {
      id: 'customers',
      type: 'object',
      collectionName: 'customers',
      bucketId: 'sales',
      properties: [
        field('customerId', 'objectId', { primaryKey: true, childRelationships: ['places'] }),
        field('address', 'document', { properties: [field('street', 'string'), field('city', 'string')] }),
      ],
      definitions: { id: 'customerDefinitions', type: 'definitions', properties: [] },
    },
    {
      id: 'orders',
      type: 'object',
      collectionName: 'orders',
      bucketId: 'sales',
      properties: [
        field('orderId', 'objectId', { primaryKey: true }),
        field('buyer', 'objectId', {
          parentRelationship: 'places',
          relationshipType: 'Foreign Key',
          foreignCollection: 'customers',
          foreignField: ['customers', 'customerId'],
        }),
      ],
      definitions: { id: 'orderDefinitions', type: 'definitions', properties: [] },
    },
  ],
  views: [{ id: 'openOrders', name: 'openOrders', bucketId: 'sales', viewOn: 'orders', properties: [] }],
  relationships: [
    {
      id: 'places',
      name: 'places',
      relationshipType: 'Foreign Key',
      parentCollection: 'customers',
      parentField: [['customers', 'customerId']],
      childCollection: 'orders',
      childField: [['orders', 'buyer']],
    },
  ],
  graphConnections: [],
  diagramViews: [{ id: 'overview', name: 'overview', entities: ['customers'], buckets: ['sales'] }],
  decorativeSymbols: [{ id: 'note', type: 'annotation', name: 'note', bucketId: 'sales' }],
  definitions: { id: 'definitions', type: 'definitions', properties: [field('money', 'decimal128')] },
};

/**
 * All items have one size, so a test can work out edges from the position: a box at x 500 ends at
 * 740.
 */
const box = (id: string, x: number, y: number) => ({ id, x, y, width: 240, height: 100 });

/**
 * Each bucket that has content leaves 64 around it. In `sales` the boxes reach from 100 to 740
 * across, and the note ends at 600 below, so the bucket goes from 36 to 804 and to 664. In the
 * view `overview` it holds just `customers`, which ends at 340 and 200, hence 404 and 264.
 */
export const shopLayout: ErdLayout = {
  erd: [box('customers', 100, 100), box('orders', 500, 100), box('openOrders', 500, 400)],
  buckets: [
    { id: 'sales', x: 36, y: 36, width: 768, height: 628 },
    { id: 'archive', x: 900, y: 36, width: 300, height: 150 },
  ],
  decorativeSymbols: [box('note', 100, 500)],
  diagramViews: [
    {
      id: 'overview',
      entities: [box('customers', 100, 100)],
      buckets: [{ id: 'sales', x: 36, y: 36, width: 368, height: 228 }],
    },
  ],
};
