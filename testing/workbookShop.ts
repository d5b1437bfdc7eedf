/*
 * Holds a fixed model with two collections in one bucket, one of them with a nested document, and
 * turns fields into nested lists of names for comparison.
 */
import type { Field } from '../model/field.ts';
import type { Model } from '../model/model.ts';
import { field } from './documentModels.ts';

/** A small model to write into workbooks. */
export const shop: Model = {
  id: 'shop',
  appTarget: 'MONGODB',
  modelName: 'Shop',
  buckets: [{ id: 'sales', name: 'sales', collectionIds: ['customers', 'orders'] }],
  collections: [
    {
      id: 'customers',
      type: 'object',
      collectionName: 'customers',
      bucketId: 'sales',
      properties: [
        field('key', 'objectId', { primaryKey: true }),
        field('address', 'document', {
          properties: [field('street', 'string', { maxLength: 80 }), field('city', 'string')],
        }),
      ],
    },
    {
      id: 'orders',
      type: 'object',
      collectionName: 'orders',
      bucketId: 'sales',
      properties: [field('buyer', 'objectId')],
    },
  ],
};

/** The name of the sheet with its fields. */
export const attributes = 'Collection fields';

/**
 * A field with children becomes a list that begins with its own name: the customers give key and
 * then a list of address, street and city.
 */
export const listFields = (fields: readonly Field[] = []): readonly unknown[] =>
  fields.map(({ name, properties }) => (properties ? [name, ...listFields(properties)] : name));
