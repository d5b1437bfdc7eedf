/*
 * Checks how a column's name is divided into stem and ending, and which other name forms a pair
 * with it.
 */
import { expect, test } from 'vitest';
import { findDoppelganger, readColumnName, tokenize } from './words.ts';

// `valid` would be split before `id` if it weren't listed as a whole word.
test.each([
  ['ShipToAddressID', 'ship to address', 'id'],
  ['categoryIDs', 'category', 'id'],
  ['imageURLs', 'image url', ''],
  ['customerid', 'customer', 'id'],
  ['FK_ADDRESSES', 'address', 'id'],
  ['id_dueño', 'dueño', 'id'],
  ['team_id_2', 'team', 'id'],
  ['deptno', 'dept', 'no'],
  ['_id', '', 'id'],
  ['is_valid', 'is valid', ''],
  ['$', '', ''],
])('%s is about "%s", with the ending "%s"', (name, stem, ending) => {
  const read = readColumnName(tokenize(name));
  expect([read.stem.join(' '), read.ending]).toEqual([stem, ending]);
});

// A second candidate rules out a pair, and so do two digits as in `ab12`.
test.each([
  ['address1', ['address2', 'city'], 'address2'],
  ['address1', ['address2', 'address3'], undefined],
  ['phone', ['phone_b'], 'phone_b'],
  ['phone', ['phone2', 'phone_b'], undefined],
  ['ab12', ['ab13'], undefined],
])('the twin of %s among %j is %s', (name, others, twin) => {
  // The list includes the name itself, which must not count as its own twin.
  expect(findDoppelganger(name, [name, ...others])).toBe(twin);
});
