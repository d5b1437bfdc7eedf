import type { Entity } from '../model/entity.ts';
import type { Extended, Field } from '../model/field.ts';
import type { Model } from '../model/model.ts';

// Short functions that create models for tests. Names are used as ids.

export const field = (id: string, type: string, others: Partial<Extended<Field>> = {}): Field => ({
  id,
  name: id,
  type,
  ...others,
});

/** Creates a reference to one of the model's own definitions. */
export const referTo = (definitionId: string, id: string, others: Partial<Extended<Field>> = {}): Field =>
  field(id, 'reference', {
    refType: 'model',
    ref: definitionId,
    refIdPath: ['model', 'definitions', definitionId],
    ...others,
  });

export const itemOf = (id: string, type: string, others: Partial<Extended<Field>> = {}): Field => ({
  id,
  type,
  arrayItem: true,
  ...others,
});

export const entity = (id: string, properties: readonly Field[], others: Partial<Extended<Entity>> = {}): Entity => ({
  id,
  type: 'object',
  collectionName: id,
  bucketId: 'sales',
  properties,
  ...others,
});

export const modelOf = (collections: readonly Entity[], others: Partial<Extended<Model>> = {}): Model => ({
  id: 'model',
  appTarget: 'MONGODB',
  modelName: 'Shop',
  dbVersion: 'v7.x',
  buckets: [{ id: 'sales', name: 'sales' }],
  collections,
  ...others,
});

/** A name that ends any quotes or comments around it, and then calls a function. */
export const awkwardName = 'a"\'`]) */\n\u2028fail(); // $& \\';
