/*
 * Updates one model from changed polyglot sources while one object is skipped, and checks which
 * other objects wait with it and stay as they were. Several tests go on with a second update that
 * starts from the first result and skips nothing, which must bring in what had waited. The tests
 * share one starting model, built once from an empty one, so each compares its result with the
 * same state.
 */
import { expect, test } from 'vitest';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import type { Field } from '../../../model/field.ts';
import { findFieldById } from '../../fieldIndex.ts';
import { resolveEntityReferenceDiff } from '../../references/polyglot.ts';
import { polyglotShop, table, deriveOrUpdate, text } from '../../../testing/polyglotShop.ts';
import { omit } from '../../../model/objects.ts';
import { changeField } from '../../edits/fieldTree.ts';
import { getName } from '../../items/idToNames.ts';
import { getEmptyModel } from '../../items/newEntities.ts';
import { getObjects, objectKinds } from '../links.ts';

const [customers, orders] = polyglotShop.collections!;
/**
 * Adds a chain of new objects: the schema holds staff, the view and the relationship need staff,
 * and the relationship also needs the new field seller in orders. The view is in sales, so it
 * depends on the new schema only through staff.
 */
const grown: Model = {
  ...polyglotShop,
  buckets: [...polyglotShop.buckets!, { id: 'people', name: 'people' }],
  collections: [
    customers!,
    { ...orders!, properties: [...orders!.properties!, text('seller')] },
    { ...table('staff', [text('staffId', { primaryKey: true })]), bucketId: 'people' },
  ],
  views: [...polyglotShop.views!, { id: 'team', name: 'team', bucketId: 'sales', viewOn: 'staff' }],
  relationships: [
    ...polyglotShop.relationships!,
    {
      id: 'sold',
      name: 'sold',
      parentCollection: 'staff',
      parentField: [['staff', 'staffId']],
      childCollection: 'orders',
      childField: [['orders', 'seller']],
    },
  ],
};
const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
const listNames = (shown: Model) => objectKinds.flatMap((kind) => getObjects(shown, kind).map(getName)).toSorted();

// Without orders, seller stays out, so sold waits for it. Without staff, the view and sold wait,
// but the schema doesn't need its table and comes. Without people, staff waits for its schema, and
// then team and sold wait for staff.
test.each([
  ['orders', ['people', 'staff', 'team']],
  ['staff', ['people']],
  ['people', []],
])('without %s, only %j is new, and the rest comes later', (leftOut, taken) => {
  const part = deriveOrUpdate({ target, model, polyglotModel: grown, skipped: new Set([leftOut]) }).model;
  expect(listNames(part)).toEqual([...listNames(model), ...taken].toSorted());

  const whole = deriveOrUpdate({ target, model: part, polyglotModel: grown }).model;
  expect(listNames(whole)).toEqual([...listNames(model), 'people', 'sold', 'staff', 'team'].toSorted());
});

/**
 * Splits fullName from the other fields, so that the cases below can move it to another table
 * under the same id.
 */
const [fullName, ...others] = customers!.properties!.toReversed().toSorted(({ id }) => (id === 'fullName' ? -1 : 1));
const staff = table('staff', [text('alias')]);

// Each row names the object left out and the lists that replace those of the shop. In the last
// two, fullName is in only one version of the skipped table, so the table at the other end of the
// move has to wait as well.
test.each<readonly [string, string, Partial<Model>]>([
  [
    'goes to a new schema',
    'people',
    { buckets: grown.buckets, collections: [customers!, { ...orders!, bucketId: 'people' }] },
  ],
  [
    'is on a new table now',
    'staff',
    { collections: [customers!, orders!, staff], views: [{ ...grown.views![0]!, viewOn: 'staff' }] },
  ],
  [
    'gives a field away',
    'staff',
    { collections: [{ ...customers!, properties: others }, orders!, { ...staff, properties: [fullName!] }] },
  ],
  [
    'gets a field',
    'customers',
    {
      collections: [
        { ...customers!, properties: others },
        { ...orders!, properties: [fullName!] },
      ],
    },
  ],
])('what %s waits for the other part of that, and keeps its words', (_change, leftOut, changes) => {
  const path = [model.collections![0]!.id, 'customers', 'fullName'];
  // The source doesn't have this description, so it would be missed if the field were dropped and
  // created again instead of kept.
  const worded = changeField(model, path, (field) => ({ ...field, description: 'ours' }));
  const take = (from: Model, skipped?: ReadonlySet<string>) =>
    deriveOrUpdate({
      target,
      model: from,
      polyglotModel: { ...polyglotShop, ...changes },
      skipped,
      // Ids derive from the given id alone, so separate runs can be compared below.
      createId: (id) => `our ${id}`,
    }).model;
  const listObjects = (shown: Model) =>
    objectKinds.map((kind) => getObjects(shown, kind).map((each) => omit(each, ['definitions'])));
  const part = take(worded, new Set([leftOut]));

  expect(part.collections?.slice(0, 2)).toEqual(worded.collections);
  expect(part.views).toEqual(worded.views);
  // Taking the change in two steps must end in the same objects as taking it at once.
  expect(listObjects(take(part))).toEqual(listObjects(take(worded)));
});

test('an entity that the source has lost keeps its relationships where the person leaves it as it is', () => {
  // The source drops the relationship along with orders. It still has to wait, because it refers
  // to fields that only the old version of orders has.
  const polyglotModel = { ...polyglotShop, collections: [customers!], relationships: [] };
  const after = deriveOrUpdate({ target, model, polyglotModel, skipped: new Set(['orders']) }).model;

  expect(after.relationships).toEqual(model.relationships);
});

test('a table that was left in a schema which the source has lost follows to the new one later', () => {
  const move = <Item extends object>(item: Item): Item => ({ ...item, bucketId: 'people' });
  const polyglotModel = {
    ...polyglotShop,
    buckets: [{ id: 'people', name: 'people' }],
    collections: polyglotShop.collections!.map(move),
    views: polyglotShop.views!.map(move),
  };
  const part = deriveOrUpdate({ target, model, polyglotModel, skipped: new Set(['orders']) }).model;
  const whole = deriveOrUpdate({ target, model: part, polyglotModel }).model;

  // The old schema stays while orders waits in it, next to the new one that the other objects move
  // to. It goes once orders has followed.
  expect([part, whole].map(({ buckets }) => buckets?.map(getName))).toEqual([['sales', 'people'], ['people']]);
});

test.each(['customers', 'orders'])(
  'a key and what refers to it get another type together, also without %s',
  (leftOut) => {
    const retype = (field: Field): Field =>
      ['customerId', 'buyer'].includes(field.id) ? { ...field, mode: 'bigint' } : field;
    const collections = polyglotShop.collections!.map((entity) => mapFieldsBelow(entity, retype));
    const polyglotModel = { ...polyglotShop, collections };
    // Looks up customerId in the first entity and buyer in the second, each in the definition that
    // the entity refers to.
    const listTypes = (shown: Model) =>
      ['customerId', 'buyer'].map((id, place) => {
        const entity = resolveEntityReferenceDiff({ model: shown, reference: shown.collections![place]! });
        return entity && findFieldById(entity, id)?.childType;
      });
    const part = deriveOrUpdate({ target, model, polyglotModel, skipped: new Set([leftOut]) }).model;
    const whole = deriveOrUpdate({ target, model: part, polyglotModel }).model;

    // Whichever end is left out, the relationship makes the other wait, so the pair never shows
    // int beside bigint.
    expect([part, whole].map(listTypes)).toEqual([
      ['int', 'int'],
      ['bigint', 'bigint'],
    ]);
  },
);
