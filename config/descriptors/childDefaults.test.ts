/*
 * Checks how default values for a new row are collected and how ids are given to rows inside them.
 * Ids come from a counter in place of the real source, so that results can be compared literally.
 * The `nodes` descriptor is shared by all tests, which only works as long as the code under test
 * copies its default before adding ids.
 */
import { expect, test } from 'vitest';
import { withIdSource } from '../../model/ids.ts';
import { generateIdForStructureInputs, getChildPropertiesDefaultValues } from './childDefaults.ts';
import type { PropertyDescriptor } from './propertyDescriptor.ts';

const withCountedIds = <Result>(task: () => Result): Result => {
  // The count starts again for each call, so the first id made within a task is 'id-1'.
  let count = 0;
  return withIdSource(() => `id-${++count}`, task);
};

const nodes: PropertyDescriptor = {
  fieldKeyword: 'nodes',
  fieldType: 'group',
  defaultValue: [{ host: 'one' }, { id: 'kept', host: 'two' }],
  structure: [{ fieldKeyword: 'host', fieldType: 'text' }],
};

test.each([undefined, { id: 'table' }])(
  'collects defaults in order, each under the condition that earlier ones may have met, for a row of %j',
  (entity) => {
    // The order matters: `deferred` is already true when `delay` is checked, so 5 is taken, and
    // `reason` is left out because it needs false.
    const structure: readonly PropertyDescriptor[] = [
      { fieldKeyword: 'deferred', fieldType: 'checkbox', defaultValue: true },
      { fieldKeyword: 'delay', fieldType: 'numeric', defaultValue: 5, dependency: { key: 'deferred', value: true } },
      { fieldKeyword: 'reason', fieldType: 'text', defaultValue: '', dependency: { key: 'deferred', value: false } },
      nodes,
    ];

    const defaults = withCountedIds(() =>
      getChildPropertiesDefaultValues({ propertyConfig: { structure }, ...(entity && { entity }) }),
    );

    // The entity's id 'table' serves the conditions only and must not appear in the result.
    expect(defaults).toEqual({
      deferred: true,
      delay: 5,
      nodes: [
        { id: 'id-1', host: 'one' },
        { id: 'kept', host: 'two' },
      ],
    });
  },
);

test('two items with the same default get ids of their own', () => {
  const make = () => getChildPropertiesDefaultValues({ propertyConfig: { structure: [nodes] } });
  // Both calls share one counter. An id written into the shared default by the first call would be
  // found and kept by the second, making the two equal.
  const [first, second] = withCountedIds(() => [make(), make()]);
  expect(first).not.toEqual(second);
});

test('drops values of another shape only when asked to', () => {
  const item = { nodes: 'not a list', name: 'kept' };
  // With nothing to change, the very same object comes back, not a copy.
  expect(generateIdForStructureInputs({ item, structure: [nodes] })).toBe(item);
  expect(generateIdForStructureInputs({ item, structure: [nodes], dropMismatched: true })).toEqual({ name: 'kept' });
});
