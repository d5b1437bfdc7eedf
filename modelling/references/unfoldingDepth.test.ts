/*
 * Checks the depth for a chain in which the fields double at each step: n levels show 2 + 4 + ...
 * + 2^n of them, until the chain ends.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { getReference } from '../items/newFields.ts';
import { getUnfoldingDepth } from './unfoldingDepth.ts';

// With one use, up to 1000 fields may show: 8 levels have 510, 9 have 1022. With 3000 uses the
// limit is 64: 5 levels have 62, 6 have 126. Five definitions stop growing at 30.
test.each([
  [5, 1, Infinity],
  [40, 1, 8],
  [40, 3000, 5],
])('%i definitions that each refer twice to the next, used %i times, unfold %d deep', (count, uses, depth) => {
  const referTo = (id: string) => getReference({ $ref: id, refType: 'model', refIdPath: ['model', 'block', id] });
  const properties = Array.from({ length: count }, (_, at) => ({
    id: `d${at}`,
    type: 'document',
    properties: at + 1 < count ? [referTo(`d${at + 1}`), referTo(`d${at + 1}`)] : [],
  }));
  const collections = [
    { id: 'entity', collectionName: '', properties: Array.from({ length: uses }, () => referTo('d0')) },
  ];
  const model: Model = {
    id: 'model',
    appTarget: 'JSON',
    modelName: '',
    definitions: { id: 'block', properties },
    collections,
  };

  expect(getUnfoldingDepth(model, properties[0]!)).toBe(depth);
});
