/*
 * Compares small models of one collection and merges the result without any decisions, to pin down
 * which differences are reported and what the merged model holds by default.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { compareModelObjects } from './compareModels.ts';
import { mergeModels } from './mergeModels.ts';

/**
 * The changes are spread last, so that they can replace the default type.
 */
const fieldOf = (id: string, changes: object = {}) => ({ id, name: id, type: 'string', ...changes });

const shop = (properties: readonly ReturnType<typeof fieldOf>[]): Model => ({
  id: 'shop',
  appTarget: 'MONGODB',
  modelName: 'Shop',
  collections: [{ id: 'orders', collectionName: 'orders', type: 'object', properties }],
});

const compare = (left: Model, right: Model) =>
  atOnce(
    compareModelObjects({
      target,
      left: { model: left, layout: emptyLayout },
      right: { model: right, layout: emptyLayout },
    }),
  );

test('a model against itself has no differences', () => {
  expect(compare(shop([fieldOf('id')]), shop([fieldOf('id')])).differences).toEqual([]);
});

test('rows tell what was added, deleted, changed and moved, and the merged model loses nothing', () => {
  const left = shop([fieldOf('id'), fieldOf('sum'), fieldOf('old'), fieldOf('date')]);
  // Against the left side, `date` goes from last to first, `sum` gets another type, `old` is
  // missing and `new` is there in addition.
  const right = shop([fieldOf('date'), fieldOf('id'), fieldOf('sum', { type: 'double' }), fieldOf('new')]);
  const comparison = compare(left, right);

  // `id` isn't listed: it only shifts because `date` now stands before it, and its order relative
  // to `sum` is the same.
  expect(comparison.differences.map(({ path, types }) => [path.at(-1), ...types])).toEqual([
    ['date', 'moved'],
    ['sum', 'modified'],
    ['old', 'deleted'],
    ['new', 'added'],
  ]);
  // The empty map decides nothing, so each difference keeps its starting choice: `sum` has both
  // types, and `old` stays.
  const { model } = atOnce(mergeModels(comparison, new Map()));
  expect(model.collections?.[0]?.properties?.map(({ id, type }) => [id, type])).toEqual([
    ['date', 'string'],
    ['id', 'string'],
    ['sum', 'multiple'],
    ['old', 'string'],
    ['new', 'string'],
  ]);
});
