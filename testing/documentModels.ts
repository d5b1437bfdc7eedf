import type { Entity } from '../model/entity.ts';
import type { Field } from '../model/field.ts';
import type { Model } from '../model/model.ts';

// Short forms for the models of tests. Ids are the names.

export const field = (id: string, type: string, others: Partial<Field> = {}): Field => ({
  id,
  name: id,
  type,
  ...others,
});

/** Refers to one of the model's own definitions. */
export const referTo = (definitionId: string, id: string, others: Partial<Field> = {}): Field =>
  field(id, 'reference', {
    refType: 'model',
    ref: definitionId,
    refIdPath: ['model', 'definitions', definitionId],
    ...others,
  });

export const itemOf = (id: string, type: string, others: Partial<Field> = {}): Field => ({
  id,
  type,
  arrayItem: true,
  ...others,
});

export const entity = (id: string, properties: readonly Field[], others: Partial<Entity> = {}): Entity => ({
  id,
  type: 'object',
  collectionName: id,
  bucketId: 'sales',
  properties,
  ...others,
});

export const modelOf = (collections: readonly Entity[], others: Partial<Model> = {}): Model => ({
  id: 'model',
  appTarget: 'MONGODB',
  modelName: 'Shop',
  dbVersion: 'v7.x',
  buckets: [{ id: 'sales', name: 'sales' }],
  collections,
  ...others,
});

/** Ends whatever it could stand in, and then calls something. */
export const awkwardName = 'a"\'`]) */\n\u2028fail(); // $& \\';
