/*
 * Checks that edits made in a derived model survive when the source model moves a field. Both
 * tests take the source into an empty model, edit the result, then take a rearranged source into
 * it and look at where the edits are now. The ids of the moved fields stay the same between the
 * two sources, which is what lets a field be found again in its new place.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { polyglotShop, takeFrom, text } from '../../testing/polyglotShop.ts';
import { changeChildren, getChildren } from '../edits/fieldTree.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { linkFields } from '../relationships/fieldLinks.ts';
import { joinFields } from '../relationships/joinFields.ts';

const document = (id: string, properties: readonly Field[]): Field => ({
  id,
  name: id,
  type: 'document',
  childType: 'object',
  properties,
});
const phone = document('phone', [text('number')]);
const [customers, orders] = polyglotShop.collections!;
/**
 * Of the customers' own fields only the first is kept, so the fields passed in are all that
 * differs between two sources.
 */
const place = (ofCustomers: readonly Field[], ofOrders: readonly Field[] = []): Model => ({
  ...polyglotShop,
  views: [],
  collections: [
    { ...customers!, properties: [customers!.properties![0]!, ...ofCustomers] },
    { ...orders!, properties: [...orders!.properties!, ...ofOrders] },
  ],
});

// The number is the index of the collection that holds the field afterwards, and the path leads
// there from that collection's definition.
test.each<[string, Model, number, IdPath]>([
  ['into a document', place([document('contact', [phone])]), 0, ['customers', 'contact', 'phone']],
  ['to another entity', place([], [phone]), 1, ['orders', 'phone']],
])(
  'a field that the source has moved %s keeps what was said of it here, and its relationships',
  (_, moved, at, path) => {
    const { model } = takeFrom({ target, model: getEmptyModel(target), polyglotModel: place([phone]) });
    const [people, sales] = model.collections!.map(({ id }) => id) as [string, string];
    // A path starts with the id of the entity here, goes on with that of its definition in the
    // source, and then down the fields.
    const number = [people, 'customers', 'phone', 'number'];
    // One edit changes a field that the source has, the other adds one that exists only here; both
    // have to move along with their parent.
    const described = changeChildren(model, number.slice(0, -1), (fields) => [
      { ...fields[0]!, description: 'ours' },
      { ...text('extension'), quorvelanMeta: { referenceDiffField: true } },
    ]);
    const ends = { parentField: [number], childField: [[sales, 'orders', 'buyer']], childCardinality: 'n' } as const;
    // The new relationship goes last, as the check below reads it with `at(-1)`.
    const relationships = [...model.relationships!, ...joinFields({ target, model, ...ends })];
    const edited = linkFields({ ...described, relationships }, new Set([people, sales]));

    const after = takeFrom({ target, model: edited, polyglotModel: moved });
    const movedTo = [model.collections![at]!.id, ...path];
    expect(getChildren(after.model, movedTo)).toMatchObject([
      { name: 'number', description: 'ours' },
      { name: 'extension' },
    ]);
    // For the move to another entity, the parent collection has to change too, not just the path.
    expect(after.model.relationships?.at(-1)).toMatchObject({
      parentCollection: movedTo[0],
      parentField: [[...movedTo, 'number']],
    });
    expect(after.warnings).toEqual([]);
  },
);

test('a field that was deleted here with what held it stays deleted when the source moves it out of that', () => {
  const { model } = takeFrom({ target, model: getEmptyModel(target), polyglotModel: place([phone]) });
  const at = [model.collections![0]!.id, 'customers'];
  // Only the document is removed; nothing is said of the number inside it.
  const edited = changeChildren(model, at, (fields) => fields.filter(({ id }) => id !== 'phone'));
  // The document stays but is empty now, and its number stands beside it, where it could reappear
  // as a new field.
  const moved = place([{ ...phone, properties: [] }, ...phone.properties!]);
  const after = takeFrom({ target, model: edited, polyglotModel: moved }).model;

  expect(getChildren(after, at).map(({ id }) => id)).toEqual(['customerId']);
});
