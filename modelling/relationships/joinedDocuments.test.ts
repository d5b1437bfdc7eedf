/*
 * Checks how findKeyFault judges joins between MongoDB documents, and how followKeyTypes carries a
 * new key type over to the fields that refer to it. The same shop is built with two types of _id,
 * and the faults of its relationships are listed before and after the fields have followed.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { entity, field, itemOf, modelOf } from '../../testing/documentModels.ts';
import { followKeyTypes } from './followKeys.ts';
import { findKeyFault } from './keyFault.ts';

/**
 * The type of customers._id is all that differs between two shops. The relationships lead to
 * buyer, payers, total and addresses, and the expected lists below keep that order.
 */
const shop = (type: string): Model =>
  modelOf(
    [
      entity('customers', [
        field('_id', type),
        field('places', 'array', { properties: [itemOf('place', 'document')] }),
      ]),
      entity('orders', [
        field('buyer', 'string'),
        field('payers', 'array', { properties: [itemOf('payer', 'string')] }),
        field('total', 'numeric'),
        field('addresses', 'array'),
      ]),
    ],
    {
      relationships: [
        ['_id', 'buyer'],
        ['_id', 'payers', 'payer'],
        ['_id', 'total'],
        ['places', 'addresses'],
      ].map(([parent = '', ...child]) => ({
        id: child.join(),
        name: child.join(),
        parentCollection: 'customers',
        parentField: [['customers', parent]],
        childCollection: 'orders',
        childField: [['orders', ...child]],
      })),
    },
  );

const listFaults = (model: Model) =>
  model.relationships!.map((relationship) => findKeyFault({ target, model }, relationship)?.reason);

test('documents refer to each other by values of one type, and take the new type of a key', () => {
  const misfit = 'orders.total is numeric, and customers._id is';
  expect(listFaults(shop('string'))).toEqual([undefined, undefined, `${misfit} string`, undefined]);

  const edited = shop('objectId');
  expect(listFaults(edited)).toEqual([
    'orders.buyer is string, and customers._id is objectId',
    'orders.payers is string, and customers._id is objectId',
    `${misfit} objectId`,
    undefined,
  ]);
  // The second shop is the state before the edit: buyer and payers had the old string type and
  // become objectId, while total didn't fit before and stays numeric.
  const { model } = followKeyTypes({ target, model: edited }, shop('string'));
  expect(listFaults(model)).toEqual([undefined, undefined, `${misfit} objectId`, undefined]);
});
