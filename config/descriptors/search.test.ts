/*
 * Runs the helpers that find, look up and write through structure paths, the keyword lists that
 * lead from an item into its groups and blocks.
 */
import { expect, test } from 'vitest';
import type { PropertyDescriptor } from './propertyDescriptor.ts';
import { getCompositeKeyPaths, getPropertyConfig, mapPropertyByStructurePaths } from './search.ts';

const descriptors: readonly PropertyDescriptor[] = [
  {
    fieldKeyword: 'indexes',
    fieldType: 'group',
    structure: [
      { fieldKeyword: 'keys', fieldType: 'tagInput', isCompositeKey: true },
      { fieldKeyword: 'options', fieldType: 'block', structure: [{ fieldKeyword: 'nodes', fieldType: 'group' }] },
    ],
  },
];

test('finds composite keys and nested properties by their path', () => {
  expect(getCompositeKeyPaths(descriptors)).toEqual([['indexes', 'keys']]);
  expect(getPropertyConfig(descriptors, ['indexes', 'options', 'nodes'])?.fieldType).toBe('group');
  // The unknown step finds no descriptor, so the search continues in an empty list and ends with
  // undefined instead of throwing.
  expect(getPropertyConfig(descriptors, ['indexes', 'unknown', 'nodes'])).toBeUndefined();
});

test('changes a property in each row of a group, and copies only what changed', () => {
  const other = { id: 'other' };
  const item = { indexes: [{ keys: ['a'] }, other] };

  const changed = mapPropertyByStructurePaths(item, ['indexes', 'keys'], () => ['b']);

  expect(changed).toEqual({ indexes: [{ keys: ['b'] }, { id: 'other' }] });
  // `toBe` compares identity: a row without `keys` is handed back itself, not as an equal copy.
  expect(changed.indexes[1]).toBe(other);
  // The item has no `views`, so the callback never runs.
  expect(mapPropertyByStructurePaths(item, ['views', 'keys'], () => [])).toBe(item);
});
