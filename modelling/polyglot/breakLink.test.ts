import { expect, test } from 'vitest';
import type { Field } from '../../model/field.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { polyglotShop, table, deriveOrUpdate, text } from '../../testing/polyglotShop.ts';
import { changeChildren, getChildren } from '../edits/fieldTree.ts';
import { replaceReferenceByAttributes } from '../edits/referenceUse.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { breakAllLinks, breakLink } from './breakLink.ts';
import { getLinks } from './links.ts';

test('a definition that uses itself with a difference still does when it is the model’s own, and has an end', () => {
  const parent = { id: 'parent', name: 'parent', type: 'reference', refType: 'model', ref: 'person' } as const;
  const refIdPath = ['polyglot', 'block', 'person'];
  const person: Field = { id: 'person', name: 'person', type: 'document', properties: [{ ...parent, refIdPath }] };
  const polyglotModel = { ...polyglotShop, collections: [], views: [], relationships: [] };
  const definitions = { id: 'block', properties: [person] };
  const { model } = deriveOrUpdate({
    target,
    model: getEmptyModel(target),
    polyglotModel: { ...polyglotModel, definitions },
  });
  const withDifference = JSON.parse(
    JSON.stringify(model).replace('"name":"parent"', '"name":"parent","referenceDiff":{"comments":"one up"}'),
  );

  const own = breakAllLinks({ target, model: withDifference });
  const [first] = own.definitions?.properties ?? [];
  expect(first?.properties).toMatchObject([{ name: 'parent', comments: 'one up', properties: [{ name: 'parent' }] }]);
  expect(findAllReferences(own.definitions!).filter(({ reference }) => reference.referenceDiff)).toEqual([]);
});

test('what a person has said of a derived entity is said of the one in its place', () => {
  const [customers] = polyglotShop.collections!;
  const collections = [{ ...customers!, description: 'People' }];
  const { model } = deriveOrUpdate({
    target,
    model: getEmptyModel(target),
    polyglotModel: { ...polyglotShop, collections },
  });
  const described = { ...model, collections: [{ ...model.collections![0]!, refDescription: 'Only ours' }] };

  expect(breakAllLinks({ target, model: described }).collections).toMatchObject([{ description: 'Only ours\nPeople' }]);
});

test('an entity of another source goes on using a definition that is the model’s own now', () => {
  const other = { ...getEmptyModel(target), id: 'other', collections: [table('stock', [])] };
  const shop = deriveOrUpdate({ target, model: getEmptyModel(target) }).model;
  const { model } = deriveOrUpdate({ target, model: shop, polyglotModel: other, path: 'other.json' });
  const home = getChildren(model, [model.collections![0]!.id]).find(({ id }) => id === 'home')!;
  const at = [model.collections!.at(-1)!.id, 'stock'];
  const using = changeChildren(model, at, () => [{ ...home, id: 'depot' }]);

  const own = breakLink({ target, model: using }, getLinks(using)[0]!);
  const address = own.definitions!.properties![0]!;
  expect(getChildren(own, at)).toMatchObject([{ refType: 'model', ref: address.id, refIdPath: { 2: address.id } }]);
});

test('a use that differs from its definition keeps what it shows where the whole model has deleted a field from that', () => {
  const address: Field = {
    id: 'address',
    name: 'address',
    type: 'document',
    properties: [text('street'), text('city')],
  };
  const polyglotModel = { ...polyglotShop, definitions: { ...polyglotShop.definitions!, properties: [address] } };
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  const entityId = model.collections![0]!.id;
  const home = [entityId, 'customers', 'home', 'address'];
  const described = changeChildren(model, home, ([street, city]) => [{ ...street!, description: 'ours' }, city!]);
  const { id, properties } = described.definitions!;
  const shortened = changeChildren(described, [model.id, id, properties![0]!.id, 'address'], ([street]) => [street!]);
  const shown = [{ name: 'street', description: 'ours' }, { name: 'city' }];
  expect(getChildren(shortened, home)).toMatchObject(shown);

  const replaced = replaceReferenceByAttributes(target, shortened, home.slice(0, -1));
  expect(getChildren(replaced, home.slice(0, -1))).toMatchObject(shown);
  expect(getChildren(breakAllLinks({ target, model: shortened }), [entityId, 'home'])).toMatchObject(shown);
});

test('so does one where the entity has changed a definition that it has for itself', () => {
  const refIdPath = ['customers', 'own', 'contact'];
  const properties: readonly Field[] = [
    { id: 'payer', name: 'payer', type: 'reference', refType: 'internal', ref: 'contact', refIdPath },
  ];
  const contact: Field = { id: 'contact', name: 'contact', type: 'document', properties: [text('mail'), text('fax')] };
  const definitions = { id: 'own', type: 'definitions', properties: [contact] } as const;
  const collections = [{ ...polyglotShop.collections![0]!, properties, definitions }];
  const polyglotModel = { ...polyglotShop, collections, relationships: [], views: [] };
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  const { id } = model.collections![0]!;
  const changed = [
    [id, 'customers', 'payer', 'contact'],
    [id, 'customers', 'own', 'contact'],
  ].reduce(
    (before, path, index) =>
      changeChildren(before, path, (fields) => fields.with(index, { ...fields[index]!, description: 'ours' })),
    model,
  );

  const [mail, fax] = getChildren(breakAllLinks({ target, model: changed }), [id, 'payer']);
  expect([mail?.description, fax?.description]).toEqual(['ours', undefined]);
});
