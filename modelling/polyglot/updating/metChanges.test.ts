/*
 * Makes a source, derives a model from it, edits that model, and derives again from a changed
 * source to check what the update says it has met or lost. The second call works on the edited
 * model, so its messages compare three states: the source as it was, the edits here and the source
 * as it is now. Three of the tests read the messages from metChanges; the one for a relationship
 * drawn here reads warnings, as that is an object of its own.
 */
import { expect, test } from 'vitest';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { deriveOrUpdate, polyglotShop, text } from '../../../testing/polyglotShop.ts';
import { changeChildren } from '../../edits/fieldTree.ts';
import { getEmptyModel } from '../../items/newEntities.ts';

const [customers, orders] = polyglotShop.collections!;
/**
 * Keeps the first column of customers and puts the given ones in place of the rest, so a call with
 * no fields takes away all that an earlier call has added.
 */
const withFields = (...fields: readonly Field[]): Model => ({
  ...polyglotShop,
  collections: [{ ...customers!, properties: [customers!.properties![0]!, ...fields] }, orders!],
});

test('an update names what both sides have changed, and what was noted on a column that is gone', () => {
  const source = withFields(text('email', { description: 'Mail' }), text('fax'), text('phone'));
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: source });
  const edited = changeChildren(model, [model.collections![0]!.id, 'customers'], (fields) =>
    fields.map((field) => (field.id === 'email' || field.id === 'fax' ? { ...field, description: 'Ours' } : field)),
  );

  // Email is described on both sides, and fax and phone are gone. Phone must not be named, as
  // nothing was said of it here.
  const changed = withFields(text('email', { description: 'Theirs' }));
  const { metChanges } = deriveOrUpdate({ target, model: edited, polyglotModel: changed });
  expect(metChanges).toEqual([
    expect.stringMatching(/stay as they are here:\ncustomers\.email, Description: "Ours" here, "Theirs" there$/),
    expect.stringMatching(/what was said of them here:\ncustomers\.fax: Description "Ours"$/),
  ]);
  // With the source as it was, there is nothing to report, although the edits here still differ
  // from it.
  expect(deriveOrUpdate({ target, model: edited, polyglotModel: source }).metChanges ?? []).toEqual([]);
});

test('what was noted on a column that is gone is named, also if another one has moved with the same words', () => {
  const source = withFields(text('fax'), text('phone'));
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: source });
  const edited = changeChildren(model, [model.collections![0]!.id, 'customers'], (fields) =>
    fields.map((field) => (['fax', 'phone'].includes(field.id) ? { ...field, description: 'Ours' } : field)),
  );
  const { collections } = withFields();
  const properties = [...orders!.properties!, text('phone')];
  // Fax is gone, while phone is now in orders and takes its words along. The two descriptions are
  // equal, so a search for the words alone would wrongly count that of fax as kept.
  const moved = { ...source, collections: [collections![0]!, { ...orders!, properties }] };
  const { metChanges } = deriveOrUpdate({ target, model: edited, polyglotModel: moved });
  expect(metChanges).toEqual([expect.stringMatching(/here:\ncustomers\.fax: Description "Ours"$/)]);
});

test('a column that is no key here, and none any more where its source has moved it, has lost nothing', () => {
  const source = withFields(text('fax'));
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: source });
  // This moves the key from the first column to fax, so both columns get a mark of their own.
  const edited = changeChildren(model, [model.collections![0]!.id, 'customers'], (fields) =>
    fields.map((field) => ({ ...field, primaryKey: field.id === 'fax' })),
  );
  const [customers] = source.collections!;
  const [key, ...properties] = customers!.properties!;
  const keyless = { ...key!, primaryKey: false };
  const collections = [
    { ...customers!, properties },
    { ...orders!, properties: [...orders!.properties!, keyless] },
  ];
  // The source has dropped its key without naming another, so there is no second key to set
  // against fax, and the mark taken off here agrees with the source.
  const { metChanges } = deriveOrUpdate({ target, model: edited, polyglotModel: { ...source, collections } });
  expect(metChanges ?? []).toEqual([]);
});

test('what was said of a relationship that was drawn here is named when it goes with its column', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: withFields(text('fax')) });
  const [parentCollection, childCollection] = model.collections!.map(({ id }) => id) as [string, string];
  // It has no link to an origin, which tells it from the relationships that come from the source.
  // Its parent end is the column that the update takes away.
  const drawn = {
    id: 'drawn',
    name: 'by fax',
    description: 'Ours',
    parentCollection,
    parentField: [[parentCollection, 'customers', 'fax']],
    childCollection,
    childField: [[childCollection, 'orders', 'buyer']],
  };
  const edited = { ...model, relationships: [...model.relationships!, drawn] };
  const { warnings } = deriveOrUpdate({ target, model: edited, polyglotModel: withFields() });
  expect(warnings).toEqual([expect.stringMatching(/what was said of them here:\nby fax: Description "Ours"$/)]);
});
