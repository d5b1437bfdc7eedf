/*
 * Builds a scene from a small model with one relationship and checks the text that describes its
 * line, once for a target that joins keys and once for one that doesn't. A second test reads the
 * rows of a box in which an array has a nameless item. Both use a reader made from the built-in
 * configuration of the target that the model names.
 */
import { expect, test } from 'vitest';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import { getConfigsByTarget, builtInRegistry } from '../../config/registry/targetRegistry.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getLineText } from './lineText.ts';
import { createModelReader } from './modelReader.ts';
import { getRowText } from './rowText.ts';
import { createScene } from './scene.ts';

const field = (name: string, more: Partial<Field> = {}): Field => ({ id: name, name, type: 'string', ...more });
/**
 * The sort key stands before the partition key, and the item of the array has no name. The
 * expected texts depend on both.
 */
const model = (appTarget: string): Model => ({
  id: 'model',
  appTarget,
  modelName: 'Shop',
  collections: [
    {
      id: 'a',
      collectionName: 'orders',
      properties: [field('date', { sortKey: true }), field('id', { partitionKey: true })],
    },
    {
      id: 'b',
      collectionName: 'order lines',
      properties: [field('of', { type: 'array', properties: [{ id: 'item', type: 'string', arrayItem: true }] })],
    },
  ],
  relationships: [
    {
      id: 'r',
      name: 'has',
      parentCollection: 'a',
      parentField: [['a', 'date']],
      childCollection: 'b',
      childField: [['b', 'of', 'item']],
    },
  ],
});

test.each([
  ['MONGODB', "has\norders.date → 'order lines'.of.[0]"],
  ['DYNAMODB', "has\norders.id#orders.date → 'order lines'.of.[0]"],
])('a line says what it joins: %s', (appTarget, expected) => {
  const target = getConfigsByTarget(builtInRegistry, appTarget)!;
  const reader = createModelReader({ target, model: model(appTarget), display: { displayName: 'business' } });
  const boxes = ['a', 'b'].map((id, place) => ({ id, x: place * 400, y: 0, width: 200, height: 100 }));
  const scene = createScene({ model: model(appTarget), boxes, annotations: [], containerBoxes: [], reader, erdConfig });

  // For DynamoDB the parent field is a sort key, so the whole key is written, partition key first:
  // orders.id#orders.date. The title with a space is quoted, and [0] is the nameless item's place
  // in its array.
  expect(getLineText(scene.lines[0]!, scene, reader)).toBe(expected);
});

test('an item of an array says where it is', () => {
  const target = getConfigsByTarget(builtInRegistry, 'MONGODB')!;
  const reader = createModelReader({ target, model: model('MONGODB'), display: { displayName: 'business' } });
  const boxes = [{ id: 'b', x: 0, y: 0, width: 200, height: 100 }];
  const [box] = createScene({
    model: model('MONGODB'),
    boxes,
    annotations: [],
    containerBoxes: [],
    reader,
    erdConfig,
  }).boxes;

  expect([0, 1].map((row) => getRowText(box!.list, row))).toEqual(['of   arr', 'of[0]   str']);
});
