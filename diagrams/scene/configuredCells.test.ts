/*
 * Checks how a cell gets its text from a key path, a template and a default, and how a field's
 * places in its entity's keys are written.
 */
import { expect, test } from 'vitest';
import type { Field } from '../../model/field.ts';
import { getOrderingNumbers, getValueByKey } from './configuredCells.ts';

/**
 * A default goes through the template as a found value does, but without either, even the
 * template's fixed "!" is left out.
 */
const values: readonly [string, Parameters<typeof getValueByKey>[0], string][] = [
  ['of each element', { key: 'a.*.b', data: { a: [{ b: 'x' }, { b: 'y' }] } }, 'xy'],
  ['further down', { key: 'a.b', data: { a: { b: 3 } } }, '3'],
  ['in a template', { key: 'size', data: { size: 8 }, template: '({size})' }, '(8)'],
  ['by default', { key: 'name', data: {}, template: '{name}!', defaultValue: 'd' }, 'd!'],
  ['of nothing', { key: 'name', data: {}, template: '{name}!' }, ''],
];
test.each(values)('a cell shows the value %s', (_, question, expected) => {
  expect(getValueByKey(question)).toBe(expected);
});

test('a cell counts the places of a field in the keys of its entity', () => {
  const field: Field = { id: 'city', name: 'city', type: 'string' };
  const entity = {
    id: 'orders',
    sortKey: [{ keyId: 'id' }, { keyId: 'city' }],
    indexes: [{ keys: [{ keyId: 'city' }] }],
  };

  // Places count from 1: the field is second in the sort key, and "1.1" means first index, first
  // key.
  expect(getOrderingNumbers({ orderingNumbersBy: ['sortKey'] }, field, entity)).toBe('2');
  expect(getOrderingNumbers({ orderingNumbersBy: ['indexes', 'keys'] }, field, entity)).toBe('1.1');
  expect(getOrderingNumbers({}, field, entity)).toBe('');
});
