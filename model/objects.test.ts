/*
 * Checks that the object helpers copy only what they change. Identity matters as much as content
 * here: toBe shows that untouched parts, or the whole object, are shared.
 */
import { expect, test } from 'vitest';
import { deepPickBy, omit, setByKeys } from './objects.ts';

test('setting a value copies the way to it and shares the rest', () => {
  const styles = { color: 'blue' };
  const entity = { 'box.size': 1, sharding: { unique: true }, styles };

  expect(setByKeys(entity, ['sharding', 'unique'], false)).toEqual({ ...entity, sharding: { unique: false } });
  expect(setByKeys(entity, ['sharding', 'unique'], false).styles).toBe(styles);
  expect(setByKeys(entity, ['sharding', 'unique'], true)).toBe(entity);
  // The key is one element of the list, so its dot doesn't split it into two steps.
  expect(setByKeys(entity, ['box.size'], 2)).toEqual({ ...entity, 'box.size': 2 });
  expect(setByKeys(entity, ['collation', 'locale'], 'de')).toEqual({ ...entity, collation: { locale: 'de' } });
  expect(setByKeys({ rows: [{ name: 'a' }] }, ['rows', '0', 'name'], 'b')).toEqual({ rows: [{ name: 'b' }] });
  expect(entity.sharding.unique).toBe(true);
});

test('leaving out keys gives the same object when it has none of them', () => {
  const field = { name: 'city', code: 'CITY' };

  expect(omit(field, ['code', 'type'])).toEqual({ name: 'city' });
  expect(omit(field, ['type'])).toBe(field);
});

test('picks values at any depth, but takes some keys as they are', () => {
  const defaults = { name: '', rows: [{ name: 'a', note: '' }], collation: { locale: '' }, options: { locale: '' } };

  // The test runs on a record before its members are picked, so collation passes and stays as an
  // empty record. The members of options are never tested.
  expect(deepPickBy(defaults, (value) => value !== '', ['options'])).toEqual({
    rows: [{ name: 'a' }],
    collation: {},
    options: { locale: '' },
  });
});
