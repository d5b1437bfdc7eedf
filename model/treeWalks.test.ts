/*
 * Tests the tree walks on a small entity with nested fields and a definition. They pin down the
 * order and the paths of visits, the sharing of unchanged objects, the descent into children that
 * a change has just added, and the way a path leads through a reference.
 */
import { expect, test } from 'vitest';
import type { Entity } from './entity.ts';
import type { Field, TreeItem } from './field.ts';
import { mapItemsByPath } from './itemsOnPath.ts';
import { mapProperties, mapPropertiesWithDefinitions, type Place } from './treeWalks.ts';

const text = (id: string): Field => ({ id, type: 'string' });
const group = (id: string, ...properties: Field[]): Field => ({ id, type: 'document', properties });

const customer: Entity = {
  id: 'customer',
  collectionName: 'Customer',
  properties: [text('name'), group('address', text('city'))],
  definitions: { id: 'definitions', type: 'definitions', properties: [group('phone', text('number'))] },
};

/**
 * The visitor returns each item as it is, so the result shows only the order of visits and their
 * paths.
 */
const paths = (walk: (visit: <Item extends TreeItem>(item: Item, place: Place) => Item) => void): string[] => {
  const visited: string[] = [];
  walk((item, { path }) => {
    visited.push(path.join('/'));
    return item;
  });
  return visited;
};

// The block of definitions is not visited itself: its id only appears within the paths of what it
// contains.
test('visits an entity, its fields and its definitions under their id paths', () => {
  expect(paths((visit) => mapPropertiesWithDefinitions(customer, visit))).toEqual([
    'customer',
    'customer/name',
    'customer/address',
    'customer/address/city',
    'customer/definitions/phone',
    'customer/definitions/phone/number',
  ]);
});

test('copies what changes and shares the rest', () => {
  const upper = (field: Field) => (field.id === 'city' ? { ...field, required: true } : field);
  const { properties = [] } = customer;

  const changed = mapProperties(properties, upper);

  expect(changed).toEqual([text('name'), group('address', { ...text('city'), required: true })]);
  // `toBe` compares identity, where `toEqual` would accept a copy. Callers can thus tell by
  // reference that nothing has changed.
  expect(changed[0]).toBe(properties[0]);
  expect(mapPropertiesWithDefinitions([customer], (item) => item)[0]).toBe(customer);
});

// The change runs before the walk looks at the children, so `added` is visited and marked as seen,
// though the original field had none.
test('goes on in the children that the change put there', () => {
  const fill = (field: Field) => (field.id === 'empty' ? group('empty', text('added')) : { ...field, seen: true });

  expect(mapProperties([group('empty')], fill)).toEqual([group('empty', { ...text('added'), seen: true } as Field)]);
});

test('follows a path through a reference', () => {
  const reference: Field = { id: 'home', type: 'reference', ref: 'address' };
  const definition = group('address', text('city'));
  const follow = (path: readonly string[]) =>
    mapItemsByPath({
      properties: [text('name'), reference],
      path,
      visit: (item, index, place) => `${index}:${place.path.join('/')}`,
      findDefinition: () => definition,
    });

  // Reference and definition count as one visit, with both ids in its path. The index 1 is the
  // reference's position among the properties, and 0 that of `city` in the definition.
  expect(follow(['home', 'address', 'city'])).toEqual(['1:home/address', '0:home/address/city']);
  expect(follow(['home'])).toEqual(['1:home']);
  expect(follow(['gone'])).toEqual([]);
});
