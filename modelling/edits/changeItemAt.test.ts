/*
 * Replaces a field through different kinds of id paths and checks that the change arrives in the
 * list that stores it. The same city object lies in three lists, so each case reads back the one
 * list that its path means.
 */
import { expect, test } from 'vitest';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { changeItemAt } from './changeItemAt.ts';

const city: Field = { id: 'city', type: 'string', name: 'city' };
const model: Model = {
  id: 'shop',
  appTarget: 'JSON',
  modelName: 'Shop',
  collections: [
    {
      id: 'people',
      collectionName: 'people',
      properties: [
        { id: 'home', type: 'reference', refType: 'model', ref: 'place', refIdPath: ['shop', 'definitions', 'place'] },
      ],
    },
    { id: 'towns', collectionName: 'towns', properties: [city], definitions: { id: 'ofTowns', properties: [city] } },
  ],
  definitions: { id: 'definitions', properties: [{ id: 'place', type: 'object', name: 'place', properties: [city] }] },
};

// In the last case, home is a reference, so its stored path replaces the start: people, home,
// place, city becomes shop, definitions, place, city.
test.each<[string, IdPath, (changed: Model) => readonly Field[] | undefined]>([
  ['in an entity', ['towns', 'city'], ({ collections }) => collections?.[1]?.properties],
  [
    'in the definitions of an entity',
    ['towns', 'ofTowns', 'city'],
    ({ collections }) => collections?.[1]?.definitions?.properties,
  ],
  [
    'in the definitions of the model',
    ['shop', 'definitions', 'place', 'city'],
    ({ definitions }) => definitions?.properties?.[0]?.properties,
  ],
  [
    'below a reference, which is in the definition',
    ['people', 'home', 'place', 'city'],
    ({ definitions }) => definitions?.properties?.[0]?.properties,
  ],
])('a field is replaced %s', (_where, path, read) => {
  const field = { ...city, name: 'town' };
  expect(read(changeItemAt(model, path, () => field))).toEqual([field]);
});

test('a path that leads nowhere leaves the same model', () => {
  // Identity matters, not just equal content: findChangedTrees takes a copied item for a changed
  // one.
  expect(changeItemAt(model, ['towns', 'unknown'], () => city)).toBe(model);
});
