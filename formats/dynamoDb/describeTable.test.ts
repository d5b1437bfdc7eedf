/*
 * Checks describeTable on a table whose attributes sit inside the two alternatives of a oneOf
 * choice, with a global index that refers to them by id.
 */
import { expect, test } from 'vitest';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { describeTable } from './describeTable.ts';

test('attributes that only some kinds of items have are keys of indexes and projected, and a choice isn’t', () => {
  const kinds = ['order', 'person'].map((kind) =>
    field(kind, 'map', {
      subschema: true,
      properties: [field(`${kind}Key`, 'string'), field(`${kind}Name`, 'string')],
    }),
  );
  // The choice groups attributes but is none itself. The index lists its id too, to show that it
  // is dropped from the projection without a fault.
  const choice = field('kinds', 'choice', { name: '', choice: 'oneOf', properties: kinds });
  const index = {
    id: 'index',
    name: 'byOrder',
    partitionKey: [{ keyId: 'orderKey' }],
    projectionType: 'Include',
    nonKeyAttributes: [{ keyId: 'personName' }, { keyId: 'kinds' }],
  };
  const table = entity('table', [field('id', 'string', { partitionKey: true }), choice], { indexes: [index] });

  // Only the listed parts are compared, so the rest of the description can change freely.
  expect(describeTable(modelOf([table]), table)).toMatchObject({
    description: {
      GlobalSecondaryIndexes: [
        {
          KeySchema: [{ AttributeName: 'orderKey', KeyType: 'HASH' }],
          Projection: { ProjectionType: 'INCLUDE', NonKeyAttributes: ['personName'] },
        },
      ],
    },
    faults: [],
  });
});
