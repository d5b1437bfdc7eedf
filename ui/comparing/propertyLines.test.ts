/*
 * Puts two variants of a small model through a comparison, asks getPropertyTabs for the tabs of
 * one row, and checks the words that its lines have for the left, the right and the merged model.
 * Where the merged text matters, mergeModels runs first with the decisions in question, and its
 * model goes in together with the item looked up in it. The comparison has to come first, as both
 * the decisions and the rows refer to it.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import type { ComparedRow } from '../../compare/visual/comparison.ts';
import { decideFor, takeSide } from '../../compare/visual/decisions.ts';
import { compareWithBase } from '../../compare/merging/compareWithBase.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Field } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { createShopStore, shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { films, networkTarget } from '../../testing/graphPlugin.ts';
import { convertToDefinition } from '../editing/fields/convertToDefinition.ts';
import { changeItemProperty } from '../editing/items/changeItemProperty.ts';
import { getDocument } from '../store/document.ts';
import type { Thunk } from '../store/store.ts';
import { getPropertyTabs } from './propertyLines.ts';

/**
 * The type is required, because createModel gives the field none of its own.
 */
type Change = Pick<Field, 'type'> & Partial<Field>;

/**
 * Both sides get the same ids and the same definition, so only what is passed for "total" can
 * differ. The definition is there for a reference to point to.
 */
const createModel = (field: Change): Model => ({
  id: 'shop',
  appTarget: 'PLAINSQL',
  modelName: 'Shop',
  collections: [
    { id: 'orders', type: 'object', collectionName: 'orders', properties: [{ id: 'total', name: 'total', ...field }] },
  ],
  definitions: {
    id: 'definitions',
    type: 'definitions',
    properties: [{ id: 'money', name: 'money', type: 'numeric' }],
  },
});

// A type lies in several properties but makes one line: type and childType both differ in the
// first case, and only "int > varchar" is expected. The two spaces after "$ref:" are an empty left
// text, since that side has no reference.
test.each<[name: string, right: Change, lines: readonly string[]]>([
  ['another type', { type: 'string', childType: 'varchar' }, ['Type: int > varchar']],
  [
    'a definition',
    {
      type: 'reference',
      refType: 'model',
      $ref: '#model/definitions/money',
      refIdPath: ['shop', 'definitions', 'money'],
    },
    ['Type: int > reference', '$ref:  > #model/definitions/money'],
  ],
])('a field that has become %s says so in the words of the properties pane', (_name, right, lines) => {
  const target = exampleTarget;
  const toSide = (field: Change) => ({ model: createModel(field), layout: emptyLayout });
  const sides = { left: toSide({ type: 'numeric', childType: 'int' }), right: toSide(right) };
  const comparison = atOnce(compareModelObjects({ target, ...sides }));
  const tabs = getPropertyTabs({ comparison, row: comparison.differences[0]!, displayName: 'business' });
  // Lines also come for properties that are the same on both sides, so those without a difference
  // are dropped first.
  expect(
    tabs.flatMap((tab) =>
      tab.lines.flatMap((line) => (line.difference ? `${line.name}: ${line.left} > ${line.right}` : [])),
    ),
  ).toEqual(lines);
});

// The same side stands on the left and the right, which is enough here: a property with a text
// gets a line even without a difference, so relationships would show up if they weren't held back
// for the model's row.
test('the model doesn’t repeat its relationships, which have rows of their own', () => {
  const side = { model: shopModel, layout: emptyLayout };
  const comparison = atOnce(compareModelObjects({ target: mongoDbTarget, left: side, right: side }));
  const tabs = getPropertyTabs({ comparison, row: comparison.root, displayName: 'business' });
  expect(tabs.flatMap((tab) => tab.lines.map((line) => line.name))).not.toContain('relationships');
});

test('the merged model says what it has: an index isn’t there without a field that wasn’t taken', () => {
  const indexes = [{ id: 'byNote', name: 'byNote', key: [{ keyId: 'note', type: 'ascending' }] }];
  const note: Field = { id: 'note', name: 'note', type: 'string' };
  const collections = shopModel.collections!.map((entity) =>
    entity.id === 'orders' ? { ...entity, indexes, properties: [...entity.properties!, note] } : entity,
  );
  const left = { model: shopModel, layout: emptyLayout };
  const right = { ...left, model: { ...shopModel, collections } };
  const comparison = atOnce(compareModelObjects({ target: mongoDbTarget, left, right }));
  // Relies on the order of the differences: the table with its new index comes before the field
  // added inside it.
  const [orders, added] = comparison.differences as [ComparedRow, ComparedRow];
  const all = takeSide(comparison, 'right');

  // The second round takes everything from the right except the field "note". The index refers to
  // that field, so its merged key is expected to be empty although the decision for the table
  // still stands.
  for (const [decisions, key] of [
    [all, 'note (ascending)'],
    [new Map(all).set(added.key, { resolution: false }), ''],
  ] as const) {
    const { model } = atOnce(mergeModels(comparison, decisions));
    const merged = { model, item: indexById(model.collections).get('orders')! };
    const tabs = getPropertyTabs({ comparison, row: orders, displayName: 'business', merged });
    const line = tabs.flatMap(({ lines }) => lines).find(({ name }) => name === 'Key');
    // The left and right texts stay the same in both rounds, as they come from the sides and not
    // from the decisions.
    expect(line).toMatchObject({ left: '', right: 'note (ascending)', merged: key });
  }
});

test('an index that one side has in another table says so', () => {
  // The id "first" is the same in whichever table the index is put. By it the index is found again
  // in another table, while its name and column may differ.
  const withIndex = (entityId: string, name: string, keyId: string) => {
    const indexes = [{ id: 'first', name, key: [{ keyId, type: 'ascending' }] }];
    const collections = shopModel.collections!.map((each) => (each.id === entityId ? { ...each, indexes } : each));
    return { model: { ...shopModel, collections }, layout: emptyLayout };
  };
  const sides = { left: withIndex('customers', 'mine', 'customerId'), right: withIndex('orders', 'theirs', 'orderId') };
  const comparison = atOnce(compareModelObjects({ target: mongoDbTarget, ...sides }));
  const lines = comparison.differences.flatMap((row) =>
    getPropertyTabs({ comparison, row, displayName: 'business' }).flatMap((tab) => tab.lines),
  );
  // Each table has a row, and the side that lacks the index there names the place where it has it.
  // For "customers" the right side says "orders.theirs", for "orders" the left one says
  // "customers.mine". The key is that of the heading above the lines of the index.
  expect(lines.filter(({ key }) => key === 'indexes/first')).toMatchObject([
    { name: 'mine', left: 'mine', right: 'orders.theirs' },
    { name: 'theirs', left: 'customers.mine', right: 'theirs' },
  ]);
});

test('the merged model shows what one person has written about a field that is a reference there', () => {
  const address = ['customers', 'address'];
  // Every change gets a store of its own, so neither side contains what the other has done.
  const edit = (change: Thunk<unknown>) => {
    const store = createShopStore();
    store.dispatch(change);
    return getDocument(store.getState());
  };
  const described = { category: 'field', path: address } as const;
  const left = edit(changeItemProperty({ selected: described, fieldKeyword: 'description', value: 'Needed' }));
  const right = edit(convertToDefinition({ path: address }));
  const request = { target: mongoDbTarget, left, right };
  const { comparison, decisions } = atOnce(compareWithBase(request, { model: shopModel, layout: shopLayout }));
  const row = comparison.differences.find(({ item }) => item.id === 'address')!;

  // The decisions that come with the base keep both changes, so the reference carries the
  // description. Taking the right side for this row leaves it out, and the merged text is empty.
  for (const [decided, text] of [
    [decisions, 'Needed'],
    [decideFor(decisions, [row], 'right'), ''],
  ] as const) {
    const { model } = atOnce(mergeModels(comparison, decided));
    const merged = { model, item: getItemByPath(model, address)! };
    const tabs = getPropertyTabs({ comparison, row, displayName: 'business', merged });
    const line = tabs.flatMap(({ lines }) => lines).find(({ key }) => key === 'description');
    // A reference keeps such words under another property than a plain field does. They are still
    // expected on the line "description", beside what the left side has written there.
    expect(line).toMatchObject({ left: 'Needed', right: '', merged: text });
  }
});

// The row of an edge is described by the properties of a relationship, so changing the name and
// the description of the first one gives two lines, both on the tab "Details".
test('an edge of a graph has the properties of relationships', () => {
  const [edge, ...others] = films.model.relationships!;
  const relationships = [{ ...edge!, name: 'PLAYED_IN', description: 'A role' }, ...others];
  const right = { ...films, model: { ...films.model, relationships } };
  const comparison = atOnce(compareModelObjects({ target: networkTarget, left: films, right }));
  const tabs = getPropertyTabs({ comparison, row: comparison.differences[0]!, displayName: 'business' });
  const changed = tabs.flatMap(({ name, lines }) =>
    lines.flatMap((line) => (line.difference ? `${name}: ${line.name}` : [])),
  );
  expect(changed).toEqual(['Details: Business name', 'Details: Description']);
});
