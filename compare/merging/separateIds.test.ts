/*
 * Builds a model in which two definitions hold a field of the same id, separates them, and follows
 * the view's paths through the result.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { isThere } from '../../modelling/navigation.ts';
import { separateDefinitions } from './separateIds.ts';

test('a view still shows its fields when two definitions had the same ones', () => {
  const define = (id: string) => ({ id, name: id, type: 'object', properties: [{ id: 'street', type: 'string' }] });
  const refer = (id: string, ref: string) => {
    return { id, type: 'reference', refType: 'vodaravo', ref, refIdPath: ['shop', 'block', ref] };
  };
  // The joined path serves as id, such as `orders,from,left,street`, so the two shown fields stay
  // distinct.
  const show = (...refIdPath: readonly string[]) => ({ id: refIdPath.join(), type: 'reference', refIdPath });
  const model = {
    id: 'shop',
    collections: [{ id: 'orders', properties: [refer('from', 'left'), refer('to', 'right')] }],
    vodaravoDefinitions: { id: 'block', properties: [define('left'), define('right')] },
    views: [
      { id: 'view', properties: [show('orders', 'from', 'left', 'street'), show('orders', 'to', 'right', 'street')] },
    ],
  } as unknown as Model;

  // Definitions are gone through from last to first, so `left` gets a new id for its `street`, and
  // the path through `left` must follow.
  const separated = separateDefinitions(model);
  const shown = separated.views![0]!.properties!.map(({ refIdPath = [] }) => refIdPath);
  expect(shown.map((path) => isThere(separated, path))).toEqual([true, true]);
  // Paths that resolve aren't enough: an untouched model would still end both in `street`.
  expect(shown[0]!.at(-1)).not.toBe(shown[1]!.at(-1));
});
