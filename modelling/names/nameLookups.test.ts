/*
 * Checks how dotted paths are split into names, and that such names find a field nested in arrays
 * and choices.
 */
import { expect, test } from 'vitest';
import type { Field } from '../../model/field.ts';
import { findFieldByName, splitString } from './nameLookups.ts';

test.each([
  ['a.b', ['a', 'b']],
  ['a."b.c".d', ['a', 'b.c', 'd']],
  ['`x.y`', ['x.y']],
  ['', []],
])('%s names %j', (path, names) => {
  expect(splitString(path)).toEqual(names);
});

test('names lead to fields, through places of arrays and through choices', () => {
  // The name contains a dot and differs from the code, so a path needs quotes for the one but not
  // for the other.
  const city: Field = { id: 'city', type: 'string', name: 'the.city', code: 'CITY' };
  const item = (id: string, ...properties: Field[]): Field => ({ id, type: 'document', arrayItem: true, properties });
  const fields: Field[] = [
    { id: 'choice', type: 'choice', properties: [{ id: 's', type: 'document', subschema: true, properties: [city] }] },
    { id: 'list', type: 'array', name: 'list', properties: [item('0'), item('1', city)] },
  ];

  // The items have no names, so "[1]" and "1" both select the second by its zero-based place.
  expect(findFieldByName(fields, 'list.[1].CITY')).toBe(city);
  expect(findFieldByName(fields, 'list.1."the.city"')).toBe(city);
  expect(findFieldByName(fields, 'CITY')).toBe(city);
  // "gone" is neither a name nor a place in the list.
  expect(findFieldByName(fields, 'list.gone')).toBeUndefined();
});
