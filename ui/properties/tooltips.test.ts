/*
 * Checks the tooltips that selects get from the Couchbase field configuration itself, not from a
 * descriptor made up for the test.
 */
import { expect, test } from 'vitest';
import { couchbaseTarget } from '../../config/builtInTargets.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { getInputTooltip } from './tooltips.ts';

test.each([
  ['name', true, 'Set at the bucket'],
  ['type', true, 'Set at the bucket'],
  ['type', false, 'Select type'],
])('of a Couchbase field, the %s with key = %s says "%s"', (fieldKeyword, key, tooltip) => {
  const item = { type: 'string', key };
  const descriptors = getConfigStructureByItemAndCategory({ target: couchbaseTarget, item, category: 'field' });
  const descriptor = descriptors.find((each) => each.fieldKeyword === fieldKeyword)!;
  const place = { place: 'select', prefix: 'Select' } as const;
  // One flag serves as the item's `key` and as the disabled state, so the row with false never
  // looks for a reason.
  expect(getInputTooltip({ descriptor, values: item, context: {}, isDisabled: key, ...place })).toBe(tooltip);
});
