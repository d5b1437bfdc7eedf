/*
 * Follows id paths through a small model and compares the item as it is shown, with the
 * differences of references applied, to the item as it is stored. The model covers plain fields,
 * internal definitions, a reference to a model definition and an entity that derives from a
 * polyglot one. Most tests read this shared model, and those that need another state spread it
 * into a new object. Lookups by id alone and the names along a path are checked against the same
 * data.
 */
import { describe, expect, test } from 'vitest';
import type { Field } from '../model/field.ts';
import type { Model } from '../model/model.ts';
import { field, referTo } from '../testing/documentModels.ts';
import { getItemById, getItemPathById } from './fieldIndex.ts';
import { getAllNamesOfFieldsFromPath } from './itemPaths.ts';
import { getItemByPath, getItemByPathWithoutResolvedReferenceDiff, isThere } from './navigation.ts';

const city = field('city', 'string', { code: 'CITY' });
/**
 * The same object is used in the model definitions and inside of the polyglot customer, which lets
 * a test check by identity that the stored item comes back.
 */
const address = field('address', 'document', { properties: [city] });
const customer = field('customer', 'document', { properties: [address] });
const home = referTo('address', 'home');

/**
 * The buyer takes its content from "customer" and differs in two ways: it describes the address
 * anew and adds the field "vip", which exists only in its differences.
 */
const model: Model = {
  id: 'model',
  appTarget: 'JSON',
  modelName: 'Shop',
  collections: [
    {
      id: 'person',
      collectionName: 'Person',
      properties: [{ id: 'email', type: 'string', name: 'email' }, home],
      definitions: { id: 'internal', properties: [{ id: 'phone', type: 'string', name: 'phone' }] },
    },
    {
      id: 'buyer',
      collectionName: 'Buyer',
      type: 'reference',
      refType: 'vodaravo',
      ref: 'customer',
      refIdPath: ['model', 'polyglot', 'customer'],
      referenceDiff: {
        properties: [
          { id: 'address', description: 'Where to send it' },
          { id: 'added', type: 'string', name: 'vip', quorvelanMeta: { referenceDiffField: true } },
        ],
      },
    },
  ],
  definitions: { id: 'definitions', properties: [address] },
  vodaravoDefinitions: { id: 'polyglot', properties: [customer] },
};

describe('an id path', () => {
  // After a reference, the path names the definition before any of its fields: "home" is followed
  // by "address", then "city". With ['', '', 'address'], neither a list nor a block matches, so
  // the third id is looked up in the blocks of definitions.
  test.each([
    ['an entity', ['person'], model.collections?.[0]],
    ['a field', ['person', 'email'], { id: 'email', type: 'string', name: 'email' }],
    ['a block of definitions', ['model', 'definitions'], model.definitions],
    ['an internal definition', ['person', 'internal', 'phone'], { id: 'phone', type: 'string', name: 'phone' }],
    ['a definition, whatever stands before it', ['', '', 'address'], address],
    ['a reference', ['person', 'home'], home],
    ['the definition, through a reference', ['person', 'home', 'address'], address],
    ['a field of the definition', ['person', 'home', 'address', 'city'], city],
    ['the leaf that it passes', ['person', 'email', 'more'], { id: 'email', type: 'string', name: 'email' }],
    ['nothing', ['gone', 'email'], undefined],
    ['nothing, when it is empty', [], undefined],
  ])('leads to %s', (_what, path, item) => {
    expect(getItemByPath(model, path)).toEqual(item);
  });

  // Finding something isn't enough here: its id must equal the last one of the path. A leaf that a
  // longer path merely passes therefore doesn't count.
  test.each([
    [['person'], true],
    [['person', 'home', 'address', 'city'], true],
    [['gone'], false],
    [['person', 'gone'], false],
    [['gone', 'email'], false],
    [[], false],
  ])('%j leads to what it ends with: %s', (path, expected) => {
    expect(isThere(model, path)).toBe(expected);
  });

  test('shows a polyglot definition with the differences of the entity that it is seen through', () => {
    const path = ['buyer', 'customer', 'address'];

    expect(getItemByPath(model, path)).toEqual({ ...address, description: 'Where to send it' });
    // Checked by identity, since the stored form must be the definition's own object, without the
    // buyer's description.
    expect(getItemByPathWithoutResolvedReferenceDiff(model, path)).toBe(address);
  });

  test('ends where references of a damaged file lead in a circle', () => {
    // To resolve "home", its own path has to be followed, which needs "home" again. The search
    // remembers the references it is resolving and gives up at the second visit, where it would
    // otherwise never end.
    const circle: Field = { ...home, refIdPath: ['person', 'home', 'address'] };
    const damaged = { ...model, collections: [{ id: 'person', collectionName: '', properties: [circle] }] };

    expect(getItemByPath(damaged, ['person', 'home', 'address'])).toBeUndefined();
  });
});

describe('the differences of a model definition from its polyglot one', () => {
  // What remains is a bare reference to "customer", without the buyer's id, name and differences,
  // so that each test decides where differences are kept.
  const { id: _id, collectionName: _name, referenceDiff, ...toCustomer } = model.collections![1]!;
  // The reference is placed twice: as "use" in an entity, without differences, and as "own" in the
  // model definitions, with them. Both have the same ref, by which the differences of "own" are
  // found for "use".
  const withDifferences = (difference: Field['referenceDiff']): Model => ({
    ...model,
    collections: [{ id: 'order', collectionName: 'Order', properties: [{ ...toCustomer, id: 'use' } as Field] }],
    definitions: { id: 'definitions', properties: [{ ...toCustomer, id: 'own', referenceDiff: difference } as Field] },
  });

  test('hold the fields that it adds wherever it is used', () => {
    // "added" is in neither "use" nor the customer. It is reached only if the step to "customer"
    // picks up the differences kept in "own".
    const path = ['order', 'use', 'customer', 'added'];
    expect(getItemByPathWithoutResolvedReferenceDiff(withDifferences(referenceDiff), path)?.name).toBe('vip');
  });

  test('give another type to the definition, and leave the reference one', () => {
    const path = ['model', 'definitions', 'own'];
    const changed = withDifferences({ type: 'array' });
    // The first path ends at "own", which must stay a reference. One step further is the customer,
    // a document that is shown as an array.
    expect([path, [...path, 'customer']].map((each) => getItemByPath(changed, each)?.type)).toEqual([
      'reference',
      'array',
    ]);
  });
});

test('finds items by id alone, and their paths', () => {
  expect(getItemById(model, 'phone')).toEqual({ id: 'phone', type: 'string', name: 'phone' });
  expect(getItemById(model, 'gone')).toBeUndefined();
  // The path includes "internal", the id of the block, because a walk from the entity has to pass
  // through it.
  expect(getItemPathById('phone', model.collections)).toEqual(['person', 'internal', 'phone']);
});

test('finds a field by id after it moved to another entity, and after that was undone', () => {
  const email: Field = { id: 'email', type: 'string', name: 'email' };
  const [from, to] = ['first', 'second'].map((id) => ({ id, collectionName: id, properties: [] }));
  const before = { ...model, collections: [{ ...from!, properties: [email] }, to!] };
  const after = { ...model, collections: [from!, { ...to!, properties: [email] }] };

  // The first state is asked again after the second, as when a move is undone. An answer
  // remembered for one model must not be used for another in which the field has a different
  // place.
  expect([before, after, before].map((state) => getItemById(state, 'email'))).toEqual([email, email, email]);
});

test('names the fields on a path, through a reference too', () => {
  const names = (isTechnical: boolean) =>
    getAllNamesOfFieldsFromPath({
      properties: model.collections?.[0]?.properties,
      path: ['home', 'address', 'city'],
      model,
      isTechnical,
    });

  // The path has three ids but gives two names: "address" is only the definition that "home"
  // stands for, so it adds none.
  expect(names(false)).toEqual(['home', 'city']);
  expect(names(true)).toEqual(['home', 'CITY']);
});
