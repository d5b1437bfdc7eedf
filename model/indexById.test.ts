/*
 * Covers lookup by id and how an edited list takes over the index of the list before it.
 */
import { expect, test } from 'vitest';
import type { Entity } from './entity.ts';
import { indexById } from './indexById.ts';
import { changeById } from './lists.ts';

test('finds items by id, and makes the index of a list once', () => {
  const people: Entity = { id: 'people', collectionName: 'People' };
  const pets: Entity = { id: 'pets', collectionName: 'Pets' };
  const collections = [people, pets];

  expect(indexById(collections).get('pets')).toBe(pets);
  expect(indexById(collections).get('plants')).toBeUndefined();
  expect(indexById(collections)).toBe(indexById(collections));
  // The cache is keyed by the list object, so a copy with the same items gets an index of its own.
  expect(indexById([...collections])).not.toBe(indexById(collections));
  expect(indexById(undefined).size).toBe(0);
});

test('the index of an edited list finds the items as they are now', () => {
  const list = [{ id: 'people' }, { id: 'pets' }, { id: 'plants' }];
  // This lookup has to come before the edit: only an index that already exists can be handed on.
  expect(indexById(list).has('pets')).toBe(true);

  const edited = changeById(list, 'pets', (pets) => ({ ...pets, name: 'Pets' }));
  expect(indexById(edited).get('pets')).toEqual({ id: 'pets', name: 'Pets' });
  expect(indexById(edited).get('plants')).toBe(list[2]);
  expect(indexById(list).get('pets')).toEqual({ id: 'pets' });

  // Here the id at place 1 changes, so the old places are not taken over and the next lookup
  // builds new ones.
  const renamed = changeById(edited, 'pets', () => ({ id: 'cats' }));
  expect(['pets', 'cats'].map((id) => indexById(renamed).has(id))).toEqual([false, true]);
});
