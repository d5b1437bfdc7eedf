/*
 * Follows what happens to entities that take their content from definitions, first when that
 * content is copied into them and then when a field is removed beneath them. The first test builds
 * its model by hand, and the other two derive theirs from a polyglot model. They check that links,
 * differences of a single use and index keys still mean the same fields afterwards.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Field } from '../../model/field.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { polyglotShop, deriveOrUpdate, text } from '../../testing/polyglotShop.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { changeChildren, getChildren } from './fieldTree.ts';
import { copyDefinitionIntoEntity } from './polyglotItems.ts';
import { getShownItem } from './shownItems.ts';
import { withoutField } from './withoutField.ts';

test('an entity gets its fields from where its definition has them', () => {
  const refer = (id: string) => ({ type: 'reference', refType: 'model', ref: id, refIdPath: ['model', 'block', id] });
  const address = {
    id: 'address',
    name: 'address',
    type: 'document',
    properties: [{ id: 'x', name: 'city', type: 'string' }],
  };
  // The chain has two steps: the entity refers to home, and home refers to address, which holds
  // the city field. The view's path therefore names both definitions between the entity and the
  // field.
  const model = {
    id: 'model',
    appTarget: 'MONGODB',
    modelName: '',
    collections: [{ id: 'homes', collectionName: 'homes', ...refer('home') }],
    views: [
      {
        id: 'view',
        name: 'view',
        properties: [{ id: 'shown', type: 'reference', refIdPath: ['homes', 'home', 'address', 'x'] }],
      },
    ],
    definitions: {
      id: 'block',
      type: 'definitions',
      properties: [{ id: 'home', name: 'home', ...refer('address') }, address],
    },
  } as unknown as Model;

  const { collections: [homes] = [], views: [view] = [] } = copyDefinitionIntoEntity(mongoDbTarget, model, 'homes');
  expect(homes).toMatchObject({ type: 'object', collectionName: 'homes', properties: [{ name: 'city' }] });
  expect(homes).not.toHaveProperty('refIdPath');
  // The old prefix homes, home, address shrinks to homes, and x is mapped to the id that the
  // copied field got. The path goes from four ids to two.
  expect(view?.properties?.[0]?.refIdPath).toEqual(['homes', homes?.properties?.[0]?.id]);
});

test('an entity with content of its own keeps where one use of its definitions differs from them', () => {
  const refIdPath = ['customers', 'own', 'contact'];
  const properties: readonly Field[] = [
    { id: 'home', name: 'home', type: 'reference', refType: 'internal', ref: 'contact', refIdPath },
  ];
  const contact: Field = { id: 'contact', name: 'contact', type: 'document', properties: [text('phone')] };
  const definitions = { id: 'own', type: 'definitions', properties: [contact] } as const;
  const collections = [{ ...polyglotShop.collections![0]!, properties, definitions }];
  const polyglotModel = { ...polyglotShop, collections, relationships: [], views: [] };
  const { model } = deriveOrUpdate({ target: mongoDbTarget, model: getEmptyModel(mongoDbTarget), polyglotModel });
  const { id } = model.collections![0]!;
  const add = (name: string): Field => ({ ...text(name), quorvelanMeta: { referenceDiffField: true } });
  // This path runs through the definition that the use refers to, so fax is added for whatever
  // shows contact. The next change goes through home instead, and its comment and the mobile field
  // belong to that use alone.
  const extended = changeChildren(model, [id, 'customers', 'own', 'contact'], (fields) => [...fields, add('fax')]);
  const described = changeChildren(extended, [id, 'customers', 'home'], ([phone, ...fields]) => [
    { ...phone!, comments: 'At night' },
    ...fields,
    add('mobile'),
  ]);

  const own = copyDefinitionIntoEntity(mongoDbTarget, described, id);
  const [home] = getChildren(own, [id]);
  // The order matters too: phone and fax come from the definition, with the comment laid over
  // phone, and mobile follows as the addition of this use.
  expect(getChildren(own, [id, home!.id])).toMatchObject([
    { name: 'phone', comments: 'At night' },
    { name: 'fax' },
    { name: 'mobile' },
  ]);
  // Two people may do it, and merge their work.
  expect(copyDefinitionIntoEntity(mongoDbTarget, described, id).collections).toEqual(own.collections);
});

test('an index that a derived entity has for itself goes with the use of a definition that it meant', () => {
  const [customers, ...others] = polyglotShop.collections!;
  const [, , home] = customers!.properties!;
  // Both uses show the same definition, so the street field has the same id under home and under
  // billing. An index key that holds just this id can't tell them apart by itself.
  const properties = [home!, { ...home!, id: 'billing', name: 'billing' }];
  const collections = [{ ...customers!, properties }, ...others];
  const polyglotModel = { ...polyglotShop, collections, relationships: [], views: [] };
  const { model } = deriveOrUpdate({ target: mongoDbTarget, model: getEmptyModel(mongoDbTarget), polyglotModel });
  const { id } = model.collections![0]!;
  const byStreet = { id: 'byStreet', name: 'byStreet', key: [{ keyId: 'street', type: 'ascending' }] };
  // The index is stored in the entity's difference from its definition, which is why the result is
  // read through getShownItem below and not from the stored entity.
  const indexed = {
    ...model,
    collections: changeById(model.collections!, id, (entity) => ({
      ...entity,
      referenceDiff: { indexes: [byStreet] },
    })),
  };
  const getIndexesWithout = (...use: readonly string[]) => {
    const { collections: [entity] = [] } = withoutField({ target: mongoDbTarget, model: indexed }, [
      id,
      'customers',
      ...use,
    ]);
    return getShownItem(indexed, entity!)['indexes'];
  };

  expect(getIndexesWithout('billing')).toEqual([byStreet]);
  expect(getIndexesWithout('billing', 'address', 'street')).toEqual([byStreet]);
  // The key is taken to mean the street under home, the first of the two uses. Removing it there
  // empties the key, although billing still shows a street, and the index itself stays.
  expect(getIndexesWithout('home')).toEqual([{ ...byStreet, key: [] }]);
  expect(getIndexesWithout('home', 'address', 'street')).toEqual([{ ...byStreet, key: [] }]);
});
