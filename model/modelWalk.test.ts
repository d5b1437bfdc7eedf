/*
 * Runs the model walk over one small model that has fields in a collection, in its internal
 * definitions, in a graph edge and in a model-level block. The first two tests check which paths a
 * visitor sees and what its results do to the model. The last one uses the same model to look up
 * an edge, which works because the relationship and the graph connection share the id "pays".
 */
import { expect, test } from 'vitest';
import { getEntityForForwardEngineering } from './forwardEngineering.ts';
import type { Model } from './model.ts';
import { eachEntity } from './modelWalk.ts';

const model: Model = {
  id: 'model',
  appTarget: 'MONGODB',
  modelName: 'Shop',
  collections: [
    {
      id: 'order',
      collectionName: 'Order',
      properties: [{ id: 'total', type: 'numeric' }],
      definitions: { id: 'internal', properties: [{ id: 'price', type: 'numeric' }] },
      referenceDiff: { definitions: { id: 'internal', properties: [{ id: 'changed' }] } },
    },
  ],
  relationships: [{ id: 'pays', name: 'pays', parentCollection: 'order', childCollection: 'order' }],
  graphConnections: [{ id: 'pays', properties: [{ id: 'since', type: 'date' }] }],
  definitions: { id: 'block', properties: [{ id: 'money', type: 'numeric' }] },
};

const visit = async (withDefinitionDifferences: boolean) => {
  const fields: string[] = [];
  await eachEntity(
    model,
    {
      field: (field, { path }) => {
        fields.push([...path, field.id].join('/'));
        return field;
      },
    },
    { withDefinitionDifferences },
  );
  // Sorted because the lists are walked side by side, so the order of visits across them is not
  // part of the contract.
  return fields.toSorted();
};

test('comes upon every field of the model, wherever it stands', async () => {
  const fields = ['model/block/money', 'model/order/internal/price', 'model/order/total', 'model/pays/since'];

  expect(await visit(false)).toEqual(fields);
  // An entry of differences gets the entity's path without the id of the definitions:
  // "model/order/changed", not "model/order/internal/changed".
  expect(await visit(true)).toEqual([fields[0], 'model/order/changed', ...fields.slice(1)]);
});

test('puts back what the visitor returns, now or later, and marks the model as changed', async () => {
  const walked = await eachEntity(model, {
    collection: async (entity) => ({ ...entity, code: 'ORDERS' }),
    model: (whole) => ({ ...whole, modelName: 'Store' }),
  });

  expect(walked).toEqual({
    ...model,
    modelName: 'Store',
    collections: [{ ...model.collections?.[0], code: 'ORDERS' }],
    modelChanged: true,
    modelAutoSaved: false,
  });
  // With no field visitor the edges come back as they were, and a list whose items are all
  // identical is returned itself.
  expect(walked.graphConnections).toBe(model.graphConnections);
});

test('an edge of a graph is generated like an entity, and knows both its ends', () => {
  expect(getEntityForForwardEngineering({ id: 'pays', model })).toEqual({
    entity: { id: 'pays', collectionName: 'pays', properties: [{ id: 'since', type: 'date' }] },
    startNodeName: 'Order',
    endNodeName: 'Order',
  });
  expect(getEntityForForwardEngineering({ id: 'pays', model: { ...model, graphConnections: [] } })).toEqual({});
});
