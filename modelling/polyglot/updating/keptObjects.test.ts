/*
 * Checks which objects of a derived model outlive an update whose source no longer has them. A
 * model is first derived from the shop, and a field of its own is added to the orders entity; the
 * entity tests then update that same extended model from differently reduced sources. The last
 * test derives for MongoDB instead, and decides by the pipeline of a view.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { polyglotShop, table, deriveOrUpdate, text } from '../../../testing/polyglotShop.ts';
import { changeChildren, getChildren } from '../../edits/fieldTree.ts';
import { getEmptyModel } from '../../items/newEntities.ts';

const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
const ordersId = model.collections![1]!.id;
const extended = changeChildren(model, [ordersId, 'orders'], (fields) => [
  ...fields,
  { ...text('own'), quorvelanMeta: { referenceDiffField: true } },
]);
const [customers] = polyglotShop.collections!;

test('an entity that stays for its own fields keeps its relationships, and its fields keep their ids', () => {
  const polyglotModel = { ...polyglotShop, collections: [customers!], relationships: [] };
  const after = deriveOrUpdate({ target, model: extended, polyglotModel }).model;

  // The path leads from the derived entity through its definition to the field. It must still
  // resolve although the source now has neither the orders nor the relationship.
  const childField = [[ordersId, 'orders', 'buyer']];
  expect(after.relationships).toMatchObject([{ name: 'bought', childCollection: ordersId, childField }]);
  const fields = getChildren(after, [ordersId, 'orders']);
  expect(fields.map(({ id }) => id)).toEqual(['orderId', 'buyer', 'tags', 'own']);
});

test('a relationship of such an entity leaves it when the source leads it elsewhere', () => {
  const led = { childCollection: 'deals', childField: [['deals', 'dealer']] };
  // The spread keeps the id of the relationship, so the update meets the same one with another
  // child. Since toMatchObject also compares the length of a list, the former relationship to the
  // orders may not remain beside it.
  const polyglotModel = {
    ...polyglotShop,
    collections: [customers!, table('deals', [text('dealer')])],
    relationships: [{ ...polyglotShop.relationships![0]!, ...led }],
  };
  const after = deriveOrUpdate({ target, model: extended, polyglotModel }).model;
  const deals = after.collections!.find(({ collectionName }) => collectionName === 'deals');

  expect(after.relationships).toMatchObject([{ name: 'bought', childCollection: deals?.id }]);
});

test('it also stays when its fields have come to an entity that the model has, whatever is chosen beside that', () => {
  // The same field object, with its id, now belongs to the customers, so part of the orders has a
  // new place while the entity itself is gone from the source.
  const buyer = polyglotShop.collections![1]!.properties![1]!;
  const polyglotModel = {
    ...polyglotShop,
    collections: [{ ...customers!, properties: [...customers!.properties!, buyer] }],
    relationships: [],
  };
  const [unasked, asked] = [undefined, new Set(['customers'])].map((chosen) =>
    deriveOrUpdate({ target, model: extended, polyglotModel, chosen }).model.collections!.map(({ id }) => id),
  );

  expect(unasked).toContain(ordersId);
  expect(asked).toEqual(unasked);
});

test.each([
  ['leaves with its pipeline, which the application has written', '[{"$project":{"fullName":1,"_id":0}}]', 0],
  ['stays for the pipeline of a person', '[{"$match":{"fullName":"Ada"}}]', 1],
])('a view that the source has deleted %s', (_, pipeline, count) => {
  const derived = deriveOrUpdate({ target: mongoDbTarget, model: getEmptyModel(mongoDbTarget) }).model;
  // The pipeline replaces the derived one before the source loses its views, so the count depends
  // on this text alone: the projection gives 0, the match gives 1.
  const saved = { ...derived, views: derived.views!.map((view) => ({ ...view, pipeline })) };
  const polyglotModel = { ...polyglotShop, views: [] };
  expect(deriveOrUpdate({ target: mongoDbTarget, model: saved, polyglotModel }).model.views).toHaveLength(count);
});
