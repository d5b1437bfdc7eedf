/*
 * Checks how definitions derived from a polyglot model are located, shown and changed through the
 * references that use them. The tests derive a model with deriveOrUpdate, edit it by path with the
 * field tree functions, and read the children back below the references. They show that a change
 * lands in the model's own definition or in the stored differences of a reference, and that it
 * outlives breaking the links or updating from the source.
 */
import { getProperty } from '../../model/objects.ts';
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { polyglotShop, deriveOrUpdate, text } from '../../testing/polyglotShop.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { breakAllLinks } from '../polyglot/breakLink.ts';
import { copyObjects } from './copyObjects.ts';
import { findDefinitionPlace } from './derivedDefinitions.ts';
import { changeChildren, findChild, getChildren } from './fieldTree.ts';
import { withoutField } from './withoutField.ts';

test('a derived reference leads to the model definition, never into the polyglot definitions', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: polyglotShop });
  const customers = model.collections![0]!;
  const home = getChildren(model, [customers.id]).at(-1)!;
  const address = model.definitions!.properties![0]!;

  // Only home gets a path: its refIdPath leads to a polyglot definition that address was derived
  // from. For address itself the lookup finds address again, and an item can't stand in for
  // itself, so the answer is undefined.
  expect([home, address, customers].map((item) => findDefinitionPlace(model, item))).toEqual([
    [model.id, model.definitions?.id, address.id],
    undefined,
    undefined,
  ]);
});

test('a field renamed in one reference keeps what the model has changed in its definition', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: polyglotShop });
  const { id: entityId, ref = '' } = model.collections![0]!;
  // A derived entity is a reference itself, so the id of its source entity stands between the
  // entity and its fields in a path.
  const home = [entityId, ref, getChildren(model, [entityId]).at(-1)!.id];
  // Gives the same values to all children of the item at the path, so the path names the parent
  // and not the field that changes.
  const change = (changed: Model, path: IdPath, values: Partial<Field>) =>
    changeChildren(changed, path, (fields) => fields.map((field) => ({ ...field, ...values })));

  // This edit goes to the model definition directly, while the rename below goes through the
  // reference in the entity.
  const described = change(model, [model.id, model.definitions!.id, model.definitions!.properties![0]!.id], {
    description: 'Where',
  });
  const renamed = change(described, home, { name: 'road' });
  expect(getChildren(renamed, home)).toMatchObject([{ name: 'road', description: 'Where' }]);
  // Renaming back to the source's name must leave no stored difference, so the collections equal
  // those first derived. The description isn't part of this comparison because it is kept in the
  // model's definitions.
  expect(change(renamed, home, { name: 'street' }).collections).toEqual(model.collections);
  // What is said of the reference itself hides nothing of what it shows.
  expect(getChildren(change(described, [entityId, ref], { name: 'other' }), home)).toMatchObject([
    { name: 'street', description: 'Where' },
  ]);
});

/**
 * Derives an entity whose only field, home, refers to a definition that the source entity holds
 * itself. Views and relationships are emptied, as the usual fields of customers are replaced here.
 */
const deriveWithOwnDefinition = (fields: readonly Field[]) => {
  const [customers, orders] = polyglotShop.collections!;
  const refIdPath = ['customers', 'own', 'contact'];
  const reference: Field = { id: 'home', type: 'reference', refType: 'internal', ref: 'contact', refIdPath };
  const contact: Field = { id: 'contact', name: 'contact', type: 'document', properties: fields };
  const definitions = { id: 'own', type: 'definitions', properties: [contact] } as const;
  const collections = [{ ...customers!, properties: [reference], definitions }, orders!];
  const polyglotModel = { ...polyglotShop, views: [], relationships: [], collections };
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  // The definition is reached through the derived entity: its id comes first, followed by the
  // whole path in the polyglot model, as in derived id, customers, own, contact.
  return { model, entity: model.collections![0]!, definitionPath: [model.collections![0]!.id, ...refIdPath] };
};

test('a field added to a definition of a derived entity shows wherever that entity refers to it, and in no copy', () => {
  const { model, entity, definitionPath } = deriveWithOwnDefinition([]);

  const extended = changeChildren(model, definitionPath, () => [text('phone')]);
  expect(getChildren(extended, [entity.id, 'customers', 'home'])).toMatchObject([{ name: 'phone' }]);
  // The copy is made from the entity as it was before the phone field was added, and still refers
  // to the same source entity. If the addition were kept in the source's definition, the copy
  // would show it as well.
  const copied = { ...extended, collections: [...extended.collections!, { ...entity, id: 'copy' }] };
  expect(getChildren(copied, [entity.id, 'customers', 'home'])).toMatchObject([{ name: 'phone' }]);
  expect(getChildren(copied, ['copy', 'customers', 'home'])).toEqual([]);
});

test('a definition that a derived entity removes leaves its fields where that entity refers to it', () => {
  const { model, entity, definitionPath } = deriveWithOwnDefinition([text('phone')]);
  const removed = withoutField({ target, model }, definitionPath);
  // The path without its last id names the list of definitions, which held contact alone and is
  // now empty.
  expect(getChildren(removed, definitionPath.slice(0, -1))).toEqual([]);
  expect(findChild(removed, [entity.id, 'customers', 'home'])).toMatchObject({
    type: 'document',
    properties: [{ name: 'phone' }],
  });
});

test('a field can be changed below a definition that refers to another one, which does so, too', () => {
  // In this test the id serves as the name, too, and the target's id ends refIdPath, so a chain
  // can be written as pairs: home to place, place to site, site to address.
  const refer = (id: string, ref: string): Field => ({
    id,
    name: id,
    type: 'reference',
    refType: 'model',
    ref,
    refIdPath: ['polyglot', 'block', ref],
  });
  const [customers, orders] = polyglotShop.collections!;
  const { definitions } = polyglotShop;
  const polyglotModel: Model = {
    ...polyglotShop,
    collections: [{ ...customers!, properties: [refer('home', 'place')] }, orders!],
    relationships: [],
    views: [],
    definitions: {
      ...definitions!,
      properties: [refer('place', 'site'), refer('site', 'address'), ...definitions!.properties!],
    },
  };
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  // The path stops at the first reference. Following the chain to address, where the street field
  // is, is left to the field tree functions.
  const home = [model.collections![0]!.id, 'customers', 'home'];
  const change = (at: IdPath, description: string) =>
    changeChildren(model, at, (fields) => fields.map((field) => ({ ...field, description })));

  const changed = change(home, 'ours');
  expect(getChildren(changed, home)).toMatchObject([{ name: 'street', description: 'ours' }]);
  // Spelling out the whole chain must give the same model as the short path, since the difference
  // is stored at the first reference either way.
  expect(change([...home, 'place', 'site', 'address'], 'ours')).toEqual(changed);
  const alone = breakAllLinks({ target, model: changed });
  // Once the links are broken the entity holds its fields itself, so the path no longer has
  // customers in it.
  expect(getChildren(alone, [home[0]!, 'home'])).toMatchObject([{ name: 'street', description: 'ours' }]);
  // The source goes there directly now.
  const collections = [{ ...customers!, properties: [refer('home', 'address')] }, orders!];
  // The derived model is updated, not derived anew, so the description has to be carried over
  // although home no longer passes place and site.
  const updated = deriveOrUpdate({ target, model: changed, polyglotModel: { ...polyglotModel, collections } }).model;
  expect(getChildren(updated, home)).toMatchObject([{ name: 'street', description: 'ours' }]);
});

test('a derived container is an ordinary one in a model that doesn’t follow the same source', () => {
  const { model: source } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  // Only the buckets are named for copying. Their collections and views are expected to come
  // along.
  const ids = source.buckets!.map(({ id }) => id);
  const { buckets, collections, views } = copyObjects({ target, source, model: getEmptyModel(target), ids }).model;
  expect([buckets, collections, views].map((list) => list!.map((item) => getProperty(item, 'ref')))).toEqual([
    [undefined],
    [undefined, undefined],
    [undefined],
  ]);
});
