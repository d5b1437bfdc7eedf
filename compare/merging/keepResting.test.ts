/*
 * Merges the notes of one collection three ways, with models that differ only in the ids of their
 * notes.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { keepResting } from './keepResting.ts';

test('what rests on either side rests in the merged model, unless one of both has settled it since', () => {
  const rest = (...ids: readonly string[]): Model => ({
    id: 'shop',
    modelName: 'shop',
    appTarget: 'MONGODB',
    collections: [
      {
        id: 'orders',
        collectionName: 'orders',
        quorvelanMeta: { restingDifferences: ids.map((id) => ({ id, description: 'ours' })) },
      },
    ],
  });
  // `settled` is dropped as only the left side still has it; `old` stays because both do.
  const [left, right, base] = [rest('a', 'old', 'settled'), rest('b', 'old'), rest('old', 'settled')];
  expect(keepResting(right, [left, right], base)).toEqual(rest('a', 'old', 'b'));
});
