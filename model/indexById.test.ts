import { expect, test } from 'vitest';
import type { Entity } from './entity.ts';
import { indexById } from './indexById.ts';

test('finds items by id, and makes the index of a list once', () => {
  const people: Entity = { id: 'people', collectionName: 'People' };
  const pets: Entity = { id: 'pets', collectionName: 'Pets' };
  const collections = [people, pets];

  expect(indexById(collections).get('pets')).toBe(pets);
  expect(indexById(collections).get('plants')).toBeUndefined();
  expect(indexById(collections)).toBe(indexById(collections));
  expect(indexById([...collections])).not.toBe(indexById(collections));
  expect(indexById(undefined).size).toBe(0);
});
