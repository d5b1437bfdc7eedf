/*
 * Tests renaming at two levels: `renameInN1ql` within a single expression, with a fixed table of
 * paths, and `renameInBuckets` on whole models, where the kinds of documents that share a bucket
 * decide whether a name may change.
 */
import { expect, test } from 'vitest';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { renameInBuckets } from './renameInIndexes.ts';
import { renameInN1ql } from './renameInN1ql.ts';

/**
 * Old paths, joined by dots, with the names of the new path. A path that is not listed gives
 * undefined and stays as it is.
 */
const renames: Readonly<Record<string, readonly string[]>> = {
  city: ['town'],
  'address.zip': ['address', 'postal code'],
  schedule: ['flights'],
  'schedule.day': ['flights', 'weekday'],
  end: ['until'],
  total: ['ship', 'total'],
  'ship.date': ['date'],
};

// Only names that stand for a field may change, so strings, comments, function calls such as
// `city(1)` and the result of `META()` stay. A loop variable stays too, but paths through it count
// from its list: with `s IN schedule`, `s.day` means `schedule.day` and becomes `s.weekday`.
test.each([
  ['city = "city" AND Lower(`city`) <> \'city\'', 'town = "city" AND Lower(`town`) <> \'city\''],
  ['address.zip > 1 AND zip > 1 AND address.city = 1', 'address.`postal code` > 1 AND zip > 1 AND address.city = 1'],
  ['(DISTINCT (ARRAY `s`.`day` FOR s IN schedule END))', '(DISTINCT (ARRAY `s`.`weekday` FOR s IN flights END))'],
  ['ALL ARRAY schedule.day FOR schedule IN schedule END', 'ALL ARRAY schedule.weekday FOR schedule IN flights END'],
  ['ANY d IN schedule[0].day SATISFIES d.city = city END', 'ANY d IN flights[0].weekday SATISFIES d.city = town END'],
  ['CASE WHEN `end` IN [city] THEN city(1) END', 'CASE WHEN `until` IN [town] THEN city(1) END'],
  ['META().city -- city', 'META().city -- city'],
  // Fields that were moved into a document, and out of one.
  ['total > 10 AND ship.date < 1', 'ship.total > 10 AND date < 1'],
])('%s', (expression, expected) => {
  expect(renameInN1ql(expression, (names) => renames[names.join('.')])).toBe(expected);
});

test('an index follows a name once no kind of document in its bucket has the old one', () => {
  const kind = (name: string, cityName: string): Entity => ({
    ...entity(name, [{ ...field('city', 'string'), id: `city of ${name}`, name: cityName }]),
    bucketId: 'travel',
  });
  const indexes = [{ id: 'i', whereClause: 'city IS NOT NULL', indxKey: [{ name: 'city' }, { name: 'country.city' }] }];
  const make = (hotel: string, airport: string): Model =>
    modelOf([kind('hotel', hotel), kind('airport', airport)], { buckets: [{ id: 'travel', name: 'travel', indexes }] });
  const rename = (before: Model, now: Model, of: string) =>
    renameInBuckets(now, before, new Set([of])).buckets?.[0]?.indexes;

  // Airports still have `city`, so the index stays as it was.
  expect(rename(make('city', 'city'), make('town', 'city'), 'hotel')).toEqual(indexes);
  // Now the last `city` is gone and the index follows. `country.city` is another path and keeps
  // its name.
  expect(rename(make('town', 'city'), make('town', 'town'), 'airport')).toEqual([
    { id: 'i', whereClause: 'town IS NOT NULL', indxKey: [{ name: 'town' }, { name: 'country.city' }] },
  ]);
});
