/*
 * Checks how the differences that a reference holds are laid over its definition. Most cases share
 * one address and state only the members expected to change, so the rest must come through
 * untouched. `resolveDiff` settles one level, `resolveDiffOfTree` the nested fields too, and its
 * result is also checked for identity.
 */
import { expect, test } from 'vitest';
import type { Extended, Definition, Field, ReferenceDiff } from './field.ts';
import { resolveDiff, resolveDiffOfTree } from './referenceDiff.ts';

const city: Field = { id: 'city', type: 'string', description: 'Where' };
const street: Field = { id: 'street', type: 'string' };
const address: Extended<Definition> = {
  id: 'address',
  type: 'document',
  name: 'Address',
  properties: [city, street],
  indexes: [{ id: 'by-city', unique: true, name: 'cities' }, { id: 'by-street' }],
};

// In the last row, the mark on `zip` makes the order of the entries count: street, zip, city.
// Without a marked entry, the definition's order stays.
test.each<[string, ReferenceDiff, Partial<Extended<Definition>>]>([
  ['values replace, and cleared ones stay cleared', { name: '', required: false }, { name: '', required: false }],
  ['deleted children are gone', { properties: [{ id: 'city', referenceDiffDeleted: true }] }, { properties: [street] }],
  [
    'rows of a group differ one by one',
    {
      indexes: [
        { id: 'by-city', unique: false },
        { id: 'by-street', quorvelanMeta: { removedFromReferenceDiff: true } },
        { id: 'mine' },
      ],
    },
    { indexes: [{ id: 'by-city', unique: false, name: 'cities' }, { id: 'mine' }] },
  ],
  [
    'the reference orders all children once it has one of its own',
    {
      properties: [
        { id: 'street' },
        { id: 'zip', type: 'string', quorvelanMeta: { referenceDiffField: true } },
        { id: 'city' },
      ],
    },
    {
      properties: [street, { id: 'zip', type: 'string', quorvelanMeta: { referenceDiffField: true } }, city],
    },
  ],
])('%s', (_rule, difference, expected) => {
  expect(resolveDiff(address, difference)).toEqual({ ...address, ...expected });
});

test('resolves a whole tree, and does it once', () => {
  const difference = { properties: [{ id: 'city', description: 'Home town' }] };

  const resolved = resolveDiffOfTree(address, difference);

  expect(resolved).toEqual({ ...address, properties: [{ ...city, description: 'Home town' }, street] });
  // Results are kept by the difference object and reused only for the same definition object, so
  // an equal copy of either would be resolved anew.
  expect(resolveDiffOfTree(address, difference)).toBe(resolved);
  expect(resolveDiffOfTree(address, undefined)).toBe(address);
});

test('a field that became a reference there has what its own definition says', () => {
  const column: Field = { id: 'name', type: 'string', length: 20 };

  // An empty `length` is first merged in as a value. It goes only because the string column became
  // a reference, which drops each key whose difference is ''.
  const resolved = resolveDiff(column, { type: 'reference', $ref: '#model/definitions/Name', length: '' });

  expect(resolved).toEqual({ id: 'name', type: 'reference', $ref: '#model/definitions/Name' });
});
