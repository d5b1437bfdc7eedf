import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { graphTarget } from '../../testing/unusualTargets.ts';
import { withoutObjects } from './withoutObjects.ts';

const shown = {
  id: 'shown',
  name: 'since',
  type: 'reference',
  refType: 'collectionReference',
  refIdPath: ['knows', 'since'],
};
const model = {
  id: 'model',
  graphConnections: [
    { id: 'knows', properties: [{ id: 'since', name: 'since', type: 'numeric', childType: 'count' }] },
  ],
  views: [{ id: 'friends', properties: [shown] }],
} as unknown as Model;

test.each([
  [{ viewLevel: 'model' }, []],
  [{}, [{ id: 'shown', name: 'since', type: 'numeric', childType: 'count' }]],
])('what views of %j showed of an edge that is removed', (views, properties) => {
  const target = { ...graphTarget, featuresConfigJSON: { views } };
  expect(withoutObjects(target, model, new Set(['knows'])).views).toEqual([{ id: 'friends', properties }]);
});
