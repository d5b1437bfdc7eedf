/*
 * Checks the buttons and ticks that decide a whole list of differences at once, where two versions
 * are compared with their common base. Builders make the three versions from the same two
 * collections, openComparison puts their comparison into a store, and thunks are dispatched to it
 * one after the other, each working on the decisions that the last one left. The outcome is mostly
 * read by merging with the decisions then in the store, otherwise from the open properties or the
 * states of the ticks.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { compareWithBase } from '../../compare/merging/compareWithBase.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { ComparisonOptions } from '../../compare/visual/comparison.ts';
import type { Document } from '../../model/document.ts';
import type { Field } from '../../model/field.ts';
import { field } from '../../testing/documentModels.ts';
import { shopLayout as layout, shopModel } from '../../testing/exampleShop.ts';
import { showComparison } from '../../testing/shownComparison.ts';
import type { Thunk } from '../store/store.ts';
import { comparedFileChanged, getShownFile } from './comparing.ts';
import { listUndecided } from './conflicts.ts';
import { pressPropertyBox, takeSide } from './decide.ts';
import { decideKind, getKindStates, mergeAll } from './decideListed.ts';
import type { DifferenceFilter } from './differenceFilters.ts';

const [customers, orders] = shopModel.collections!;

/** Both rename both collections. Beside that, each describes one of them, and has a field of its own or renames one. */
const shopOf = (
  names: readonly string[],
  change: { readonly fields: readonly Field[]; readonly described: number },
) => {
  // A name that is left out keeps the collection's own, and a described place of -1 describes
  // neither. The given fields replace those of the first collection only.
  const collections = [{ ...customers!, properties: change.fields }, orders!].map((entity, index) => ({
    ...entity,
    collectionName: names[index] ?? entity.collectionName,
    ...(index === change.described && { description: `by ${names[index]}`, comments: `of ${names[index]}` }),
  }));
  return { model: { ...shopModel, relationships: [], collections }, layout };
};
const country = field('country', 'string');
/**
 * Against this base, both sides rename both collections, which are the conflicts. The field
 * renamed to land, the added phone and the descriptions are each the work of one side, so they
 * need no answer.
 */
const base = shopOf([], { fields: [country], described: -1 });
const left = shopOf(['clients', 'purchases'], { fields: [{ ...country, name: 'land' }], described: 0 });
const right = shopOf(['people', 'sales'], { fields: [country, field('phone', 'string')], described: 1 });

const ofLeft = ['clients (by clients): land', 'purchases: '];
const ofRight = ['people: country, phone', 'sales (by sales): '];

// The first case shows what is offered before any press: the right side's names, together with
// what either side alone has changed. Pressing left under 'conflicts' therefore changes the names
// but keeps phone and "by sales", under 'additions' it only drops phone, and under 'differences'
// it gives the left model entirely. In the case of the second answer, customers stands on the
// right after two answers, the first press settles only orders, and the next one, with nothing
// left open, turns customers as well.
test.each<readonly [string, DifferenceFilter, readonly Thunk[], readonly string[]]>([
  ['as offered', 'conflicts', [], ['people (by clients): land, phone', 'sales (by sales): ']],
  ['conflicts, right', 'conflicts', [mergeAll('right')], ['people (by clients): land, phone', 'sales (by sales): ']],
  ['conflicts, left', 'conflicts', [mergeAll('left')], ['clients (by clients): land, phone', 'purchases (by sales): ']],
  [
    'what was answered before stays, until all is answered',
    'conflicts',
    [answer('customers', 'left'), mergeAll('right')],
    ['clients (by clients): land, phone', 'sales (by sales): '],
  ],
  [
    'a second answer takes the other side, and nothing else',
    'conflicts',
    [answer('customers', 'left'), answer('customers', 'right'), mergeAll('left'), mergeAll('left')],
    ['clients (by clients): land, phone', 'purchases (by sales): '],
  ],
  ['a tick', 'conflicts', [decideKind('all', false)], ['clients (by clients): land, phone', 'purchases (by sales): ']],
  ['additions', 'additions', [mergeAll('left')], ['people (by clients): land', 'sales (by sales): ']],
  ['nothing', 'matches', [mergeAll('left')], ['people (by clients): land, phone', 'sales (by sales): ']],
  ['all of the left', 'differences', [mergeAll('left')], ofLeft],
  ['all of the right', 'differences', [mergeAll('right')], ofRight],
])('a button decides only what is listed: %s', (_, filter, presses, expected) => {
  const store = openComparison();
  // The filter has to be set before the presses, because it determines which differences they
  // decide.
  store.dispatch(comparedFileChanged({ filter }));
  for (const press of presses) store.dispatch(press);

  const { comparison, decisions } = getShownFile(store.getState())!;
  const { collections } = atOnce(mergeModels(comparison!, decisions)).model;
  // Fields are listed for the first collection alone, since it is the only one whose fields the
  // versions change.
  const outline = collections!.map(({ collectionName, description, properties = [] }, index) => {
    const fields = index === 0 ? properties.map(({ name }) => name).join(', ') : '';
    return `${collectionName}${description ? ` (${description})` : ''}: ${fields}`;
  });
  expect(outline).toEqual(expected);
});

/**
 * It has to stay a function declaration: the tables of cases above call it while the module loads,
 * which works only because it is hoisted. The row is looked up on dispatch, as there is no store
 * before that. It sets a side outright, so the same answer given twice does not switch to the
 * other side.
 */
function answer(key: string, side: 'left' | 'right'): Thunk {
  return function answerAction(dispatch, getState) {
    const row = getShownFile(getState())!.comparison!.differences.find((each) => each.key === key)!;
    dispatch(takeSide(row, side));
  };
}

interface Versions {
  readonly left: Document;
  readonly right: Document;
  readonly base: Document;
}

const openComparison = (options: ComparisonOptions = {}, versions: Versions = { left, right, base }) =>
  showComparison(atOnce(compareWithBase({ target: mongoDbTarget, ...versions, options }, versions.base)));

/** Each side moves and renames collections. */
const placing = (modelName: string, ...places: readonly (readonly [name: string, bucketId: string])[]): Document => {
  // Places go by position: the first is for customers, the second for orders.
  const collections = places.map(([collectionName, bucketId], index) => ({
    ...[customers!, orders!][index]!,
    collectionName,
    bucketId,
  }));
  // Membership is recorded twice, in the bucketId of a collection and in the collectionIds of its
  // bucket, so the lists are derived from the collections to keep the two in agreement.
  const buckets = ['sales', 'archive', 'crm'].map((id) => ({
    id,
    name: id,
    collectionIds: collections.flatMap((each) => (each.bucketId === id ? each.id : [])),
  }));
  const rest = { relationships: [], views: [], diagramViews: [] };
  return { model: { ...shopModel, ...rest, modelName, buckets, collections }, layout };
};
/**
 * For customers the place is in conflict, while only the left side renames it. For orders the name
 * is in conflict, while only the right side moves it.
 */
const placed: Versions = {
  base: placing('Shop', ['customers', 'sales'], ['orders', 'sales']),
  // Both have moved the first one, and both have renamed the second one.
  left: placing('Shop', ['clients', 'crm'], ['purchases', 'sales']),
  right: placing('All shops', ['customers', 'archive'], ['orders of all', 'archive']),
};

// Under 'conflicts', a press for the left gives orders the name purchases but leaves it in
// archive, because only the right side has moved it. Under 'moves' that place is listed too and
// goes back to sales. The button then also takes the name purchases, whereas the tick for moves
// decides the place alone and leaves "orders of all".
test.each<readonly [DifferenceFilter, readonly Thunk[], string]>([
  ['conflicts', [mergeAll('left')], 'clients in crm, purchases in archive'],
  ['conflicts', [mergeAll('right')], 'clients in archive, orders of all in archive'],
  ['conflicts', [decideKind('moved', false)], 'clients in crm, orders of all in archive'],
  ['conflicts', [answer('customers', 'left'), answer('orders', 'left')], 'clients in crm, purchases in archive'],
  ['moves', [mergeAll('left')], 'clients in crm, purchases in sales'],
  ['moves', [decideKind('moved', false)], 'clients in crm, orders of all in sales'],
])('the place of an object is decided where it is asked about: %s, %#', (filter, presses, expected) => {
  const store = openComparison({}, placed);
  store.dispatch(comparedFileChanged({ filter }));
  for (const press of presses) store.dispatch(press);

  const { comparison, decisions } = getShownFile(store.getState())!;
  const { collections } = atOnce(mergeModels(comparison!, decisions)).model;
  expect(collections!.map((each) => `${each.collectionName} in ${each.bucketId}`).join(', ')).toBe(expected);
});

/** Each side changes one of two fields in a way that meets the other's change, and describes both. */
const meeting = (key: 'name' | 'primaryKey'): Versions => {
  // The changes meet across two objects: left renames zip to code and right renames town to code,
  // or each makes a different field the primary key.
  const change = key === 'name' ? { name: 'code' } : { primaryKey: true };
  // Here "by" is the property in which a side leaves its note: left fills description and right
  // fills comments. As these never meet, both have to survive every answer.
  const fieldsOf = (by: string, changed: string) =>
    shopOf([], {
      fields: ['zip', 'town'].map((name) => ({
        ...field(name, 'string'),
        ...(name === changed && change),
        ...(by && { [by]: `of ${name}` }),
      })),
      described: -1,
    });
  return { base: fieldsOf('', ''), left: fieldsOf('description', 'zip'), right: fieldsOf('comments', 'town') };
};

// Without an answer both renames are kept, and zip becomes code_1 to stay apart from town's code.
// An answer for the left lets zip have the name and gives town its old one back; a later answer
// for the right reverses both.
test.each([
  ['name', [], 'code_1, code'],
  ['name', ['left'], 'code, town'],
  ['name', ['left', 'right'], 'zip, code'],
  ['primaryKey', ['left'], 'zip (key), town'],
  ['primaryKey', ['right'], 'zip, town (key)'],
] as const)('an answer about a %s that meets another one is about nothing else: %j', (key, sides, expected) => {
  const store = openComparison({}, meeting(key));
  for (const side of sides) store.dispatch(mergeAll(side));

  const { comparison, decisions } = getShownFile(store.getState())!;
  const { properties = [] } = atOnce(mergeModels(comparison!, decisions)).model.collections![0]!;
  expect(properties.map(({ name, primaryKey }) => `${name}${primaryKey ? ' (key)' : ''}`).join(', ')).toBe(expected);
  expect(properties).toMatchObject(
    ['zip', 'town'].map((name) => ({ description: `of ${name}`, comments: `of ${name}` })),
  );
});

test('an answer about another property leaves a name open that meets another one', () => {
  const store = openComparison({}, meeting('name'));
  // The row is found by its id, which stays zip when the field is renamed, and is read from the
  // store anew on each call.
  const findZip = () => getShownFile(store.getState())!.comparison!.differences.find(({ item }) => item.id === 'zip')!;
  const comments = findZip().properties.find(({ key }) => key === 'comments')!;
  store.dispatch(pressPropertyBox(findZip(), comments, 'left'));
  // The press has decided something in this row, so a changed decision alone must not count as an
  // answer to the conflict in the name.
  expect(listUndecided(getShownFile(store.getState())!, findZip())).toEqual(['name']);
});

// The first object of each pair is the left side's change, the second the right side's. A limit
// belongs to its type: in the first pair the left side has dropped maxLength, so neither the 5 of
// the base nor the 9 of the right side may remain beside numeric.
test.each<readonly [object, object]>([
  [{ type: 'numeric' }, { maxLength: 9 }],
  [{ type: 'numeric', minimum: 1 }, { type: 'boolean' }],
])('an answer about the type of a field is about that alone: %j and %j', (own, other) => {
  const withField = (change: object) =>
    shopOf([], { fields: [{ ...field('zip', 'string'), ...change }], described: -1 });
  const store = openComparison(
    {},
    {
      base: withField({ maxLength: 5 }),
      left: withField({ ...own, description: 'of zip' }),
      right: withField({ ...other, comments: 'of zip' }),
    },
  );
  store.dispatch(mergeAll('left'));

  const { comparison, decisions } = getShownFile(store.getState())!;
  expect(atOnce(mergeModels(comparison!, decisions)).model.collections![0]!.properties).toEqual([
    { ...field('zip', 'string'), ...own, description: 'of zip', comments: 'of zip' },
  ]);
});

test('notes that aren’t compared stay as they were decided', () => {
  const store = openComparison({ ignoreExtraProperties: true });
  store.dispatch(comparedFileChanged({ filter: 'differences' }));
  // Each press takes the left side and is checked by itself. The name follows it, but the comments
  // come from the right side and are not compared here, so no press may remove them.
  for (const press of [mergeAll('left'), decideKind('all', false), answer('orders', 'left')]) {
    store.dispatch(press);
    const { comparison, decisions } = getShownFile(store.getState())!;
    const [, purchases] = atOnce(mergeModels(comparison!, decisions)).model.collections!;
    expect(purchases).toMatchObject({ collectionName: 'purchases', comments: 'of sales' });
  }
});

test('the ticks say how the listed differences are decided', () => {
  const store = openComparison();
  const list = () => {
    const file = getShownFile(store.getState())!;
    return getKindStates({ ...file, comparison: file.comparison! });
  };
  // The right side's names are already offered at this point, yet the ticks are unchecked: an
  // offer does not count as an answer.
  expect(list()).toMatchObject({ all: 'unchecked', modified: 'unchecked', added: undefined });
  store.dispatch(mergeAll('right'));
  expect(list()).toMatchObject({ all: 'checked', modified: 'checked' });
  // Only customers turns to the left while orders stays on the right, so the tick for all can be
  // neither checked nor unchecked.
  store.dispatch(answer('customers', 'left'));
  expect(list()).toMatchObject({ all: 'mixed' });
});
