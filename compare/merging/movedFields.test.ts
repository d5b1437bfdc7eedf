/*
 * Checks how a comparison of two changed documents with their base, and the merge after it, treat
 * fields that one side moves, converts, retypes or deletes while the other side works on the same
 * things. Each test builds a base, derives a variant for each side through editing thunks or by
 * changing the model directly, and merges the two. The usual way is mergeInAllWays, which swaps
 * the sides and also varies the decisions, so one assertion has to hold for several results or
 * first find out where a field ended up. Views, foreign keys, indexes, keys and definitions are
 * checked as dependents that must follow the field. Fields are followed by id, because their paths
 * and names may differ after a merge.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Document } from '../../model/document.ts';
import type { GroupRow } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { type Id, type IdPath, withIdSource } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { emptyLayout } from '../../model/layout.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { listRows } from '../../model/objects.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';
import { fitUsers } from '../../modelling/external/fitUsers.ts';
import { findFieldById, getItemById } from '../../modelling/fieldIndex.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { field } from '../../testing/documentModels.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { findRepeatedIds } from '../../testing/invariants.ts';
import { deriveOrUpdate, polyglotShop, table } from '../../testing/polyglotShop.ts';
import { decideDependents } from '../../ui/comparing/dependents.ts';
import { getChildren } from '../../modelling/edits/fieldTree.ts';
import { changeContainer } from '../../ui/editing/containers/changeContainer.ts';
import { changePipeline } from '../../ui/editing/entities/changeViewSource.ts';
import { replaceEntityByReference } from '../../ui/editing/entities/entityReferences.ts';
import { replaceByDefinition } from '../../ui/editing/fields/addReferences.ts';
import { connectFields } from '../../ui/editing/relationships/connectFields.ts';
import { addEntity } from '../../ui/editing/entities/addEntity.ts';
import { addField } from '../../ui/editing/fields/addFields.ts';
import { addReferencedFieldsToView } from '../../ui/editing/fields/addFieldsToView.ts';
import { changeTypeOfField } from '../../ui/editing/fields/fieldType.ts';
import { convertToDefinition } from '../../ui/editing/fields/convertToDefinition.ts';
import { changeForeignOfField } from '../../ui/editing/fields/foreignKeys.ts';
import { cutPasteDroppedFields } from '../../ui/editing/fields/moveFields.ts';
import { deleteItems } from '../../ui/editing/items/deleteItems.ts';
import { removeObjects } from '../../ui/editing/items/removeObjects.ts';
import { changeItemProperty } from '../../ui/editing/items/changeItemProperty.ts';
import { getDocument } from '../../ui/store/document.ts';
import type { WindowServices } from '../../ui/store/services.ts';
import { createWindowStore, type Thunk } from '../../ui/store/store.ts';
import type { Decisions } from '../visual/comparison.ts';
import { decideFor, hasOtherPlace, takeSide } from '../visual/decisions.ts';
import { indexItems } from '../visual/shownItems.ts';
import { compareWithBase } from './compareWithBase.ts';
import { mergeModels } from './mergeModels.ts';

/**
 * A path lists ids from the table inwards. It stops fitting as soon as the field or something
 * around it is moved, so a later edit in the same list has to use the new path.
 */
const address = ['customers', 'address'];
const city = [...address, 'city'];
const buyer = ['orders', 'buyer'];

/**
 * Applies the edits in order to a store of its own, so that each edit sees the result of the one
 * before, and the edits of one side can't reach the other side or the base. The services are an
 * empty object, so a thunk given to this helper must not need any of them.
 */
const edit = ({ model, layout }: Document, ...edits: readonly Thunk<unknown>[]): Document => {
  const store = createWindowStore({ services: {} as WindowServices, preloadedState: { mainModel: model, layout } });
  for (const each of edits) store.dispatch(each);
  return getDocument(store.getState());
};
/**
 * The fixed text is what the assertions look for later: finding 'Needed' on a field shows that
 * this side's work has arrived.
 */
const describe = (path: readonly string[]): Thunk<unknown> =>
  changeItemProperty({ selected: { category: 'field', path }, fieldKeyword: 'description', value: 'Needed' });
const convert = convertToDefinition({ path: address });
/**
 * The path is that of the field itself, and the target path is that of its new parent, be it a
 * table or an object. The field keeps its id, which is how tests find it again afterwards.
 */
const move = (path: readonly string[], targetPath: readonly string[]) =>
  cutPasteDroppedFields({ paths: [path], targetPath });
const remove = (path: readonly string[]) => deleteItems([{ category: 'field', path }]);

const shop = { model: shopModel, layout: shopLayout };

/** As it was proposed, and with all that is in conflict, or in another place on each side, decided for either side. */
const mergeInAllWays = (base: Document, one: Document, other: Document) =>
  [
    { left: one, right: other },
    { left: other, right: one },
  ].flatMap((sides) => {
    // Conflicts and the proposed decisions come from the same comparison, and the merges below
    // reuse it. Decisions belong to the comparison that they were made for, so each order of the
    // sides gets a new one.
    const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, ...sides }, base));
    const conflicts = comparison.differences.filter(({ isConflict }) => isConflict);
    // A row can have another place on each side without being a conflict. Such rows are decided
    // both ways too, since a merge has to work whichever place somebody picks.
    const open = comparison.differences.filter((row) => row.isConflict || hasOtherPlace(row));
    // Starts from the proposal and takes one side row by row. After each row decideDependents
    // passes the choice on to what depends on it, and the outcome is the starting point for the
    // next row.
    const decided = (['left', 'right'] as const).map((side) =>
      open.reduce((before, row) => decideDependents(comparison, decideFor(before, [row], side), [row]), decisions),
    );
    // Gives three results for each order of the sides, so six in all. Without open rows the reduce
    // returns the proposal object itself, and then all three count as proposed. The question
    // whether somebody is asked is settled before any decision, so it is the same for the three.
    return [decisions, ...decided].map((each) => ({
      model: atOnce(mergeModels(comparison, each)).model,
      isAsked: conflicts.length > 0,
      isProposed: each === decisions,
    }));
  });

/**
 * Replaces the whole index list of one entity, so an empty list stands for deleting its indexes.
 * It changes the model without a store, so nothing else in the document reacts to it. The model
 * must have collections.
 */
const withIndexes = ({ model, layout }: Document, entityId: Id, indexes: readonly GroupRow[]): Document => ({
  layout,
  model: {
    ...model,
    collections: model.collections!.map((each) => (each.id === entityId ? { ...each, indexes } : each)),
  },
});

/**
 * Gives the names on the top level of a table, without those inside objects. The result is
 * undefined if there is no such table or it has no field list, which is why callers use optional
 * chaining.
 */
const listFields = ({ collections = [] }: Model, entityId: string) =>
  indexById(collections)
    .get(entityId)
    ?.properties?.map(({ name }) => name);

// The base lets buyer refer to city. One side then turns the object around city into a definition,
// while the other side describes city. Matching against a list with one element also demands that
// there is exactly one relationship, so a merge that copied it would fail.
test('a foreign key stays with its column in a field that one person makes a definition, and the other one edits', () => {
  const base = edit(shop, changeForeignOfField({ path: buyer, value: city }));
  for (const { model } of mergeInAllWays(base, edit(base, convert), edit(base, describe(city))))
    expect(model.relationships).toMatchObject([{ parentCollection: 'customers', childField: [buyer] }]);
});

test.each([
  ['becomes a list', changeTypeOfField({ path: address, value: 'array' })],
  ['moves to another table', move(address, ['orders'])],
  ['becomes a definition', convert],
])('nobody is asked about work in an object that %s, nor where that is merged again', (_, change) => {
  const base = edit(shop, addReferencedFieldsToView({ path: ['openOrders'], placing: 'add', fields: [buyer] }));
  const rename = changeItemProperty({
    selected: { category: 'field', path: city },
    fieldKeyword: 'name',
    value: 'town',
  });
  // Either side may be the one that changes the object as a whole. The other one works only inside
  // it: it retypes street, describes city and adds floor.
  const sides = [
    edit(base, change),
    edit(
      base,
      changeTypeOfField({ path: ['customers', 'address', 'street'], value: 'double' }),
      describe(city),
      addField({ path: address, id: 'floor' }),
    ),
  ];
  for (const [left, right] of [sides, sides.toReversed()] as const) {
    // Merges a document with the fixed right side against the same base, and insists that no
    // conflict comes up. It is called again below with its own result as the left side.
    const merge = (own: Document): Document => {
      const { comparison, decisions } = atOnce(
        compareWithBase({ target: mongoDbTarget, left: own, right: right! }, base),
      );
      expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
      return atOnce(mergeModels(comparison, decisions));
    };
    const merged = merge(left!);
    expect(getItemById(merged.model, 'city')).toMatchObject({ description: 'Needed' });
    expect(getItemById(merged.model, 'street')).toMatchObject({ type: 'double' });
    // The object may now stand in another table or be a definition, so its fields are reached
    // through the parent of city instead of a path. The order matters as well: the added floor
    // comes last.
    const { parent } = indexItems(merged.model).get('city')!;
    expect(parent?.properties?.map(({ id }) => id)).toEqual(['street', 'city', 'floor']);
    // The right side may have been squashed into this one.
    expect(merge(merged).model).toEqual(merged.model);
    // Work that is done after the first merge must survive the second one. The right side has not
    // touched the name of city, so the new name stands without a question.
    const next = edit(merged, rename);
    expect(merge(next).model).toEqual(next.model);
  }
});

test('what a merge has made of the work of both is no question where the other side is merged again', () => {
  const view = { category: 'view', path: ['openOrders'] } as const;
  // Both documents have the same filter and differ in the limit: the base has 5 and the other side
  // 6. With the renamed buyer on the left, the merged pipeline has to take something from each
  // side.
  const write = (limit: number) =>
    changePipeline({ selected: view, fieldKeyword: 'pipeline', value: `[{"$match":{"buyer":{"$gt":${limit}}}}]` });
  const rename = changeItemProperty({
    selected: { category: 'field', path: buyer },
    fieldKeyword: 'name',
    value: 'client',
  });
  const base = edit(shop, write(5), addField({ path: address, id: 'place' }));
  // The field place has to be an object before city can be moved into it. This belongs to the base
  // of the second case, so it doesn't count as a change of either side.
  const nested = edit(base, changeTypeOfField({ path: [...address, 'place'], value: 'document' }));
  for (const [before, own, others] of [
    [base, rename, write(6)],
    [nested, move(city, [...address, 'place']), move(address, ['orders'])],
  ] as const) {
    const right = edit(before, others);
    const merge = (left: Document): Document => {
      const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, left, right }, before));
      expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
      return atOnce(mergeModels(comparison, decisions));
    };
    const merged = merge(edit(before, own));
    // The merged document differs from the base and from both sides. Comparing it with the same
    // right side again must neither raise a conflict nor change anything, or people would be asked
    // about the same work after every merge.
    expect(merge(merged).model).toEqual(merged.model);
  }
});

test('nobody is asked about a deleted view in which only a name has followed', () => {
  const view = { category: 'view', path: ['openOrders'] } as const;
  // The pipeline names buyer twice, so renaming that column changes the text of the view although
  // nobody has edited the view itself.
  const value = '[{"$match":{"buyer":{"$gt":5}}},{"$project":{"buyer":1}}]';
  const base = edit(shop, changePipeline({ selected: view, fieldKeyword: 'pipeline', value }));
  const rename = changeItemProperty({
    selected: { category: 'field', path: buyer },
    fieldKeyword: 'name',
    value: 'client',
  });
  const without = edit(base, deleteItems([view]));
  // The deletion wins in each result and without a question. The fallback to an empty list covers
  // a model that has no list of views at all after its view is gone.
  for (const { model, isAsked } of mergeInAllWays(base, edit(base, rename), without))
    expect([isAsked, model.views ?? []]).toEqual([false, []]);
});

test('a view and a foreign key have a column that one person moves, wherever it stands in the end', () => {
  const base = edit(shop, addReferencedFieldsToView({ path: ['openOrders'], placing: 'add', fields: [buyer] }));
  for (const { model } of mergeInAllWays(base, edit(base, move(buyer, ['customers'])), edit(base, describe(buyer)))) {
    // The results differ in which place of buyer was taken, so the owner is read from the merged
    // model first. The view and the relationship must then both point to that table, or they would
    // refer to a column that isn't there.
    const owner = listFields(model, 'customers')?.includes('buyer') ? 'customers' : 'orders';
    expect(model.views?.[0]?.properties).toMatchObject([{ refIdPath: [owner, 'buyer'] }]);
    expect(model.relationships).toMatchObject([{ childCollection: owner, childField: [[owner, 'buyer']] }]);
  }
});

test.each([
  ['goes into a definition', convert, city],
  ['goes to another table', move(buyer, ['customers']), buyer],
  ['goes there with the field that it is in', move(address, ['orders']), city],
])('a column that %s has what the other person writes about it, whichever place is taken', (_, change, path) => {
  // The description is written at the path from before the move. The merge has to bring it to the
  // field by its id, wherever that stands.
  const [moved, described] = [edit(shop, change), edit(shop, describe(path))];
  for (const { model } of mergeInAllWays(shop, moved, described))
    expect(getItemById(model, path.at(-1)!)).toMatchObject({ description: 'Needed' });

  // Who takes all from one side gets that one.
  const { comparison } = atOnce(compareWithBase({ target: mongoDbTarget, left: moved, right: described }, shop));
  // Taking one side as a whole is different from deciding open rows: the description is then left
  // out although nothing speaks against it. This keeps the other checks honest, as it shows that
  // the text really comes from the right side.
  const { model } = atOnce(mergeModels(comparison, takeSide(comparison, 'left')));
  expect(getItemById(model, path.at(-1)!)).not.toHaveProperty('description');
});

test.each([
  ['makes a definition', convert],
  ['moves to another table', move(address, ['orders'])],
])('a field that one person %s has what the other one adds in it, once, whichever place is taken', (_, change) => {
  // The second name differs from the existing city only in its first letter's case. It has to
  // arrive as a field of its own and must not be taken for that one.
  const added = [field('zip', 'string'), field('City', 'string')];
  const add = (each: Field): Field =>
    each.id === 'address' ? { ...each, properties: [...each.properties!, ...added] } : each;
  // The fields are put straight into the model, so no editing thunk can adjust their names or add
  // anything else to the change.
  const extended = { ...shop, model: mapFields(shopModel, add) };
  for (const { model } of mergeInAllWays(shop, edit(shop, change), extended)) {
    const holders: unknown[] = [];
    // Serves as a walk through the whole model: each field is returned as it is, and the mapped
    // model is dropped. For every zip that is found, the names beside it are noted, so one entry
    // in the list proves that there is one zip and that it has the right neighbours.
    mapFields(model, (each, { parent }) => {
      if (each.name === 'zip') holders.push(parent.properties?.map(({ name }) => name));
      return each;
    });
    expect(holders).toEqual([['street', 'city', 'zip', 'City']]);
  }
});

// Of these changes, only putting a foreign column into the object leads to a question. The owner
// is the table in which the proposed result must still have the address.
test.each([
  { did: 'describes it', change: describe(address), owner: 'customers', isAsked: false },
  { did: 'describes a field in it', change: describe(city), owner: 'customers', isAsked: false },
  { did: 'moves it to another table', change: move(address, ['orders']), owner: 'orders', isAsked: false },
  { did: 'takes a field out of it', change: move(city, ['customers']), owner: 'customers', isAsked: false },
  { did: 'puts a field into it', change: move(buyer, address), owner: 'customers', isAsked: true },
])('whether an object that one person makes a definition is asked about if the other one $did: $isAsked', (edited) => {
  const shown = addReferencedFieldsToView({ path: ['openOrders'], placing: 'add', fields: [city] });
  // City is used by a foreign key and by a view in the base, so converting the object around it
  // has to carry both along.
  const base = edit(shop, changeForeignOfField({ path: buyer, value: city }), shown);
  const merged = mergeInAllWays(base, edit(base, convert), edit(base, edited.change));
  // Comparing sets demands the same answer for both orders of the sides. A question that came up
  // in just one order would give a set of two values.
  expect(new Set(merged.map(({ isAsked }) => isAsked))).toEqual(new Set([edited.isAsked]));
  // The first proposed result is the measure for the others. If nobody is asked, swapping left and
  // right must not lead to a different model.
  const [{ model: first } = merged[0]!, ...others] = merged.filter(({ isProposed }) => isProposed);
  expect(listFields(first, edited.owner)).toContain('address');
  if (!edited.isAsked) for (const { model } of others) expect(model).toMatchObject(first);
});

/** With an object in an object, for somebody to put elsewhere. */
const archive = (): Document => {
  const home = field('home', 'document', { properties: ['road', 'town'].map((id) => field(id, 'string')) });
  const place = field('place', 'document', { properties: [home] });
  const archived = { id: 'archived', collectionName: 'archived', type: 'object', properties: [place] };
  return { ...shop, model: { ...shopModel, collections: [...shopModel.collections!, archived] } };
};
/**
 * Path of the innermost field: archived holds place, place holds home, and home holds road and
 * town. Cutting off the last id gives the path of home, the object that many of the tests below
 * move.
 */
const inPlace = ['archived', 'place', 'home', 'town'];
const moved = move(inPlace.slice(0, -1), ['orders']);
/**
 * The new table has to be added before the object can be moved into it, so the order of the two
 * edits counts.
 */
const split = [addEntity({ bucketId: 'sales', id: 'homes' }), move(inPlace.slice(0, -1), ['homes'])];

/**
 * Lists the parent of each field with this name: the id of an object, or that of a table for a
 * field on the top level. For town in the untouched archive that is ['home']. A field that a merge
 * has duplicated shows up as a second entry.
 */
const listHolders = (model: Model, name: string): readonly Id[] => {
  const holders: Id[] = [];
  mapFields(model, (each, { parent }) => {
    if (each.name === name) holders.push(parent.id);
    return each;
  });
  return holders;
};

test.each([
  ['moves to another table', [moved]],
  ['moves to a new table', split],
  ['moves and takes a field out of', [moved, move(['orders', 'home', 'road'], ['orders'])]],
  ['makes a definition', [convertToDefinition({ path: inPlace.slice(0, -1) })]],
])('what one person takes out of an object that the other one %s is there, and nowhere else', (_, edits) => {
  // The changes of the first side can contain several steps. Where road is taken out after the
  // move, its path starts at orders, because home already stands there.
  const base = archive();
  const changed = edit(base, ...edits);
  const naming = { selected: { category: 'collection', path: ['towns'] }, fieldKeyword: 'collectionName' } as const;
  const toNew = [
    addEntity({ bucketId: 'sales', id: 'towns' }),
    changeItemProperty({ ...naming, value: 'towns' }),
    move(inPlace, ['towns']),
  ];
  // Taking town out is a change of town's own place, while the other side changes that of home.
  // Both can be kept, so town must be in customers in every result and must not travel along
  // inside home as well.
  for (const { model } of mergeInAllWays(base, changed, edit(base, move(inPlace, ['customers']))))
    expect(listHolders(model, 'town')).toEqual(['customers']);
  // The same holds if the target is a table that the base doesn't have. The merge then has to
  // bring that table in together with the field.
  for (const { model } of mergeInAllWays(base, changed, edit(base, ...toNew)))
    expect(listHolders(model, 'town')).toEqual(['towns']);
});

test('a field is there once where one person moves its object, and the other one all around that, and takes it out', () => {
  const base = archive();
  // The second path starts at orders, since place has been moved there by the first step. In the
  // end town stands beside home, directly in place.
  const around = [
    move(['archived', 'place'], ['orders']),
    move(['orders', 'place', 'home', 'town'], ['orders', 'place']),
  ];
  for (const { model } of mergeInAllWays(
    base,
    edit(base, move(inPlace.slice(0, -1), ['customers'])),
    edit(base, ...around),
  ))
    expect(listHolders(model, 'town')).toHaveLength(1);
});

test.each([
  ['moves to another table', [moved]],
  ['moves to a new table', split],
])('what one person puts into an object that the other one %s is in it, and nowhere else', (_, edits) => {
  const base = archive();
  // The address goes into home while home is still in the archive. The expected holder is home
  // itself and not a table, so it must be inside wherever home ends up.
  const filled = edit(base, move(['customers', 'address'], inPlace.slice(0, -1)));
  for (const { model } of mergeInAllWays(base, edit(base, ...edits), filled))
    expect(listHolders(model, 'address')).toEqual(['home']);
});

test('an object is as one person has arranged it, wherever the other one has put it', () => {
  const base = archive();
  const place = ['archived', 'place'];
  // Two ways to rearrange the same object: town goes up one level and the emptied home is removed,
  // or town goes into a new object beside home. In both cases the other side moves place as a
  // whole, and town must have the new holder even then.
  const flattened = [move(inPlace, place), remove(inPlace.slice(0, -1))];
  const grouped = [addField({ path: place, id: 'group', fieldType: 'document' }), move(inPlace, [...place, 'group'])];
  for (const [edits, holder] of [
    [flattened, 'place'],
    [grouped, 'group'],
  ] as const) {
    for (const { model } of mergeInAllWays(base, edit(base, move(place, ['orders'])), edit(base, ...edits)))
      expect(listHolders(model, 'town')).toEqual([holder]);
  }
});

test.each([
  [
    'takes a field out of',
    ['home', 'town'],
    ['orders'],
    ['place(floor home(road)) | town', 'place(floor) | home(road) town'],
  ],
  [
    'puts a field into',
    ['floor'],
    ['archived', 'place', 'home'],
    ['place | home(floor road town)', 'place(home(floor road town)) | '],
  ],
  ['deletes a field in', ['home', 'town'], undefined, ['place(floor home(road)) | ', 'place(floor) | home(road)']],
])(
  'an object of a polyglot model that one person moves is there once, and as it is for the other one, who %s it',
  (_, from, to, expected) => {
    // The strings in the cases are outlines of the two tables, archived before the bar and orders
    // after it. 'place(floor) | home(road) town' means that home was moved to orders, and town was
    // taken out of it to the top level there.
    const home = field('home', 'document', { properties: ['road', 'town'].map((id) => field(id, 'string')) });
    const place = field('place', 'document', { properties: [home, field('floor', 'string')] });
    const collections = [table('archived', [place]), table('orders', [])];
    const polyglotModel = { ...polyglotShop, views: [], relationships: [], collections };
    // Derives the model for the target from the polyglot one, or brings a derived model up to date
    // with it. Both the base and the last check of this test go through here.
    const update = (model: Model): Model => deriveOrUpdate({ target: mongoDbTarget, model, polyglotModel }).model;
    const base = { layout: emptyLayout, model: update(getEmptyModel(mongoDbTarget)) };
    // A derived table has an id of its own and is found by its reference. That reference then
    // stays in the path as the second step, so a path from archived down to place gets the id of
    // the derived table in front.
    const findPath = ([ref = '', ...below]: IdPath): IdPath => [
      base.model.collections?.find((each) => each.ref === ref)?.id ?? '',
      ref,
      ...below,
    ];
    // Children are sorted by name, so that their order in the model plays no part. A field without
    // children first gives 'road()', and the brackets are then removed. One replacement is enough,
    // because the inner calls have already dealt with theirs.
    const outline = (model: Model, path: IdPath): string =>
      getChildren(model, path)
        .map(({ id, name }) => `${name}(${outline(model, [...path, id])})`.replace('()', ''))
        .toSorted()
        .join(' ');
    const outlineAll = (model: Model): string =>
      collections.map(({ id }) => outline(model, findPath([id]))).join(' | ');

    // Unlike the constant of the same name outside, this path ends at place and still needs
    // findPath, since it starts with the reference of a table.
    const inPlace = ['archived', 'place'];
    const path = findPath([...inPlace, ...from]);
    // Without a target the field is deleted instead of moved, which is the third case.
    const arranged = edit(base, to ? move(path, findPath(to)) : remove(path));
    const moved = edit(base, move(findPath([...inPlace, 'home']), findPath(['orders'])));
    const merged = mergeInAllWays(base, moved, arranged);
    // Both outlines must turn up and no third one. They differ in the place of home alone; what
    // the other side did with town or floor is there in each of them.
    expect([...new Set(merged.map(({ model }) => outlineAll(model)))].toSorted()).toEqual(expected);
    for (const { model, isAsked } of merged) {
      expect(isAsked).toBe(false);
      // An object that was left in its old table and also put into the new one would repeat its
      // ids, even if the outlines looked right.
      expect(findRepeatedIds(model)).toEqual([]);
      // The source still knows its fields there.
      expect(outlineAll(update(model))).toBe(outlineAll(model));
    }
  },
);

test('a field that one person puts into an object of another table is there once, also when the other one keeps its table', () => {
  const archived = ['archived'];
  // The address is moved into the archive as part of the base, so that both sides start with it
  // there.
  const base = edit(archive(), move(['customers', 'address'], archived));
  // The steps depend on each other: place has to be in orders before the address can go into it,
  // and the table is deleted after both have left. The other side adds a field to that same table,
  // which speaks for keeping it.
  const emptied = edit(
    base,
    move(['archived', 'place'], ['orders']),
    move(['archived', 'address'], ['orders', 'place']),
    deleteItems([{ category: 'collection', path: archived }]),
  );
  for (const { model } of mergeInAllWays(base, emptied, edit(base, addField({ path: archived, id: 'more' }))))
    expect(listHolders(model, 'address')).toHaveLength(1);
});

test('a field is of the type that one person gives it, also in an object that the other one has moved', () => {
  const base = archive();
  const retyped = edit(base, changeTypeOfField({ path: inPlace, value: 'document' }));
  // The description is written before the move, while the path still fits. Type and description
  // come from different sides, and town must have both in every result, whichever way home goes.
  for (const edits of [[moved], split, [convertToDefinition({ path: inPlace.slice(0, -1) })]])
    for (const { model } of mergeInAllWays(base, edit(base, describe(inPlace), ...edits), retyped))
      expect(getItemById(model, 'town')).toMatchObject({ type: 'document', description: 'Needed' });
});

test('a table has the key of a side, though a column that is in it stands in another table on the other one', () => {
  const orderId = ['orders', 'orderId'];
  const mark = changeItemProperty({
    selected: { category: 'field', path: buyer },
    fieldKeyword: 'primaryKey',
    value: true,
  });
  // Gives each key as table and column, such as 'orders.orderId'. Columns that aren't keys give an
  // empty list, which flatMap drops.
  const listKeys = ({ collections = [] }: Model) =>
    collections.flatMap(({ id, properties = [] }) =>
      properties.flatMap((each) => (each.primaryKey ? `${id}.${each.id}` : [])),
    );
  const merge = (moved: readonly string[], change: Thunk<unknown>) =>
    mergeInAllWays(shop, edit(shop, move(moved, ['customers'])), edit(shop, change)).map(({ model }) =>
      listKeys(model).join(' '),
    );
  const both = 'customers.customerId orders.orderId';
  // If orderId goes to customers, it is no key there, and customers keeps its own. If it stays,
  // both tables have the keys that they had. Comparing sets also demands that both outcomes occur.
  expect(new Set(merge(orderId, describe(orderId)))).toEqual(new Set(['customers.customerId', both]));
  // Here buyer is marked as a key on one side and moved on the other. It counts as part of the key
  // in orders, but the mark doesn't go along to customers, where it would change the key of a
  // table that nobody meant.
  expect(new Set(merge(buyer, mark))).toEqual(new Set([both, `${both} orders.buyer`]));
});

test('a limit that one person sets is there in the place that this one has, though the other one moves and retypes the field', () => {
  const limit = changeItemProperty({
    selected: { category: 'field', path: inPlace },
    fieldKeyword: 'maxLength',
    value: 9,
  });
  const base = archive();
  const retyped = edit(
    base,
    move(inPlace, ['orders']),
    changeTypeOfField({ path: ['orders', 'town'], value: 'double' }),
  );
  // Place, type and limit are put into one string, so that they are checked as a combination. A
  // limit of 9 belongs to the string in home. With the type double in orders there is none, and
  // the undefined value leaves just the space at the end of 'orders double '.
  const found = mergeInAllWays(base, edit(base, limit), retyped).map(({ model }) => {
    const { type, maxLength } = getItemById(model, 'town') ?? {};
    return [...listHolders(model, 'town'), type, maxLength].join(' ');
  });
  expect(new Set(found)).toEqual(new Set(['home string 9', 'orders double ']));
});

test('an index goes with the object that it was made for, if that stays in another table without its column', () => {
  const base = archive();
  const index = { id: 'i', name: 'i', key: [{ keyId: 'town' }] };
  // The index is added after home has come to orders, so it is new on this side. Its column town
  // is inside home, and the other side deletes that column.
  const indexed = withIndexes(edit(base, moved), 'orders', [index]);
  // The index depends on home and not on town: wherever orders has home, the index is expected
  // unchanged, even if its column is gone. Otherwise the list must be empty, not undefined.
  for (const merged of mergeInAllWays(base, indexed, edit(base, remove(inPlace))))
    expect(indexById(merged.model.collections).get('orders')?.['indexes']).toEqual(
      listFields(merged.model, 'orders')?.includes('home') ? [index] : [],
    );
});

test('an index goes along with fields that one person has put into an object, and the other one into another table', () => {
  const index = { id: 'i', name: 'i', key: [{ keyId: 'road' }, { keyId: 'town' }] };
  // Moves road out of home first, so that the index of the base covers one column on the top level
  // of the table and another one inside home.
  const apart = edit(archive(), move([...inPlace.slice(0, -1), 'road'], ['archived']));
  const base = withIndexes(apart, 'archived', [index]);
  const joined = edit(base, move(['archived', 'road'], inPlace.slice(0, -1)));
  const taken = edit(
    base,
    cutPasteDroppedFields({ paths: [inPlace.slice(0, -1)], targetPath: ['orders'], losses: 'known' }),
  );
  // After the proposed merge both columns are in home, and home is in orders. The lists stand for
  // customers, orders and archived in this order, so the index must have left the archive for
  // orders, once.
  for (const merged of mergeInAllWays(base, joined, taken).filter(({ isProposed }) => isProposed))
    expect(merged.model.collections!.map((each) => listRows(each['indexes']))).toEqual([[], [index], []]);
});

test('a field that a person keeps is in its object, whichever place of that is taken', () => {
  const base = archive();
  const changing = edit(base, describe(inPlace), moved);
  const deleting = edit(base, remove(inPlace));
  for (const side of ['left', 'right'] as const) {
    // The person who keeps the field may be on either side, so the side to take for town is passed
    // along with the documents.
    const sides = side === 'left' ? { left: changing, right: deleting } : { left: deleting, right: changing };
    const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, ...sides }, base));
    // Decides the row of one item and lets its dependents follow. There must be a row for the id,
    // as the result of the search is used unchecked.
    const take = (before: Decisions, id: Id, taken: 'left' | 'right'): Decisions => {
      const row = comparison.differences.find(({ item }) => item.id === id)!;
      return decideDependents(comparison, decideFor(before, [row], taken), [row]);
    };
    for (const place of ['left', 'right'] as const) {
      // The place of home is decided first and town last. Deciding home can also settle rows that
      // depend on it, so the explicit choice for town has to come after that to count.
      const decided = take(take(decisions, 'home', place), 'town', side);
      expect(listHolders(atOnce(mergeModels(comparison, decided)).model, 'town')).toEqual(['home']);
    }
  }
});

test('an index that one person has moved with its field is where that field is, unless the other one has deleted it', () => {
  const index = { id: 'i', name: 'i', key: [{ keyId: 'town' }] };
  const base = withIndexes(archive(), 'archived', [index]);
  // Describes each result by one string that names the table of the field and the table and column
  // of the index. With both in orders it is 'field in orders,index in orders on town', so an index
  // left behind in the archive gives a string that isn't expected.
  const listPlaces = (other: Document): ReadonlySet<string> =>
    new Set(
      mergeInAllWays(base, edit(base, moved), other).map(({ model }) =>
        model
          .collections!.flatMap((entity) => [
            ...(findFieldById(entity, 'town') ? [`field in ${entity.id}`] : []),
            ...listRows(entity['indexes']).map(({ key }) => `index in ${entity.id} on ${listRows(key)[0]?.['keyId']}`),
          ])
          .join(),
      ),
    );
  const isIn = (id: string): string => `field in ${id},index in ${id} on town`;
  expect(listPlaces(edit(base, describe(inPlace)))).toEqual(new Set([isIn('orders'), isIn('archived')]));
  // An empty list on the other side means that the index was deleted there. It must then be gone
  // in both places, although the first side has carried it to another table.
  expect(listPlaces(withIndexes(base, 'archived', []))).toEqual(new Set(['field in orders', 'field in archived']));
});

test.each([
  { said: 'nothing', there: {}, here: {}, names: ['buyer', 'buyer_1'] },
  { said: 'a name there', there: { name: 'client' }, here: {}, names: ['client', 'client'] },
  { said: 'a name here', there: {}, here: { name: 'client' }, names: ['client', 'client'] },
])('a number that only the place of a field gives to its name stays there if people say $said', (said) => {
  // Customers already has a column called buyer, under another id. Moving buyer there makes its
  // name 'buyer_1', a change that comes from the place and not from a person.
  const twin = field('twin', 'string', { name: 'buyer' });
  const change = ({ model, layout }: Document, id: Id, values: object): Document => ({
    layout,
    model: mapFields(model, (each) => (each.id === id ? { ...each, ...values } : each)),
  });
  const collections = shopModel.collections!.map((each) =>
    each.id === 'customers' ? { ...each, properties: [...each.properties!, twin] } : each,
  );
  const base = { ...shop, model: { ...shopModel, collections } };
  // The own name is set after the move, so it replaces the numbered one. In the first case nothing
  // is set and the number stays.
  const there = change(edit(base, move(buyer, ['customers'])), 'buyer', said.there);
  const here = change(base, 'buyer', { description: 'Needed', ...said.here });
  for (const { model, isAsked } of mergeInAllWays(base, there, here)) {
    // The name can't tell where the field is, because it varies between the cases. The number of
    // columns can: orders has two while buyer is there, and one after it has left.
    const isHere = listFields(model, 'orders')?.length === 2;
    const { name } = getItemById(model, 'buyer')!;
    // The first expected name is for orders, the second for customers. If nobody has chosen a
    // name, buyer becomes 'buyer_1' in customers but must be plain 'buyer' in orders. A name that
    // a person has given holds in both.
    expect({ isAsked, name }).toEqual({ isAsked: false, name: said.names[isHere ? 0 : 1] });
  }
});

test('a column that one person moves takes its foreign key along, also where the other one describes that', () => {
  const relationship = { category: 'relationship', path: ['places'] } as const;
  const said = changeItemProperty({ selected: relationship, fieldKeyword: 'description', value: 'Who pays' });
  for (const { model, isAsked } of mergeInAllWays(shop, edit(shop, move(buyer, ['customers'])), edit(shop, said))) {
    const owner = listFields(model, 'customers')?.includes('buyer') ? 'customers' : 'orders';
    expect(isAsked).toBe(false);
    // The description comes from one side and the path of the column from the other, both within
    // one relationship. They must be joined without a question.
    expect(model.relationships).toMatchObject([{ description: 'Who pays', childField: [[owner, 'buyer']] }]);
  }
});

test('what one person deletes in an object is gone from it where the other one has put that, unless it is needed there', () => {
  const base = archive();
  // The path fits only after home has been moved to orders, so this edit has to follow the move in
  // the list.
  const show = addReferencedFieldsToView({
    path: ['openOrders'],
    placing: 'add',
    fields: [['orders', 'home', 'town']],
  });
  for (const [edits, outcomes] of [
    [[moved], ['road']],
    [split, ['road']],
    [
      [describe(inPlace), moved],
      ['road', 'road,town'],
    ],
    [
      [moved, show],
      ['road', 'road,town'],
    ],
    // That is asked about the field itself.
    [[convertToDefinition({ path: inPlace.slice(0, 2) })], ['road', 'road,town']],
  ] as const) {
    const merged = mergeInAllWays(base, edit(base, ...edits), edit(base, remove(inPlace)));
    const found = merged.map(({ model }) =>
      getItemById(model, 'home')
        ?.properties?.map(({ name }) => name)
        .join(),
    );
    // Each outcome is the list of fields left in home. A plain move doesn't protect town, so
    // 'road' is the sole result. If town was described or is shown in a view, both 'road' and
    // 'road,town' must occur, depending on the decision.
    expect([...new Set(found)].toSorted()).toEqual(outcomes);
  }
});

/**
 * Builds the shop with a definition from another file, whose fields are given by name, and with an
 * empty table in the container archive. The tests below replace things by this definition or use
 * the table as a target.
 */
const withFile = (party: readonly string[]): Document => {
  const definition = field('party', 'document', { properties: party.map((name) => field(name, 'string')) });
  const externalDefinitions = { id: 'files', type: 'definitions', properties: [definition] } as const;
  const archive = { id: 'archived', collectionName: 'archived', type: 'object', bucketId: 'archive', properties: [] };
  const collections = [...shopModel.collections!, archive];
  return { ...shop, model: { ...shopModel, collections, externalDefinitions } };
};
/**
 * The reference leads from the model through the list of definitions to the definition itself. The
 * ids must be the ones that withFile gives them.
 */
const party = { refIdPath: [shopModel.id, 'files', 'party'], refType: 'external' } as const;
const standForParty = (entityId: string) => replaceEntityByReference({ entityId, ...party });

test.each([
  ['table', standForParty('customers'), ['customers']],
  ['field', replaceByDefinition({ path: address, ...party }), address],
])(
  'a %s that one person replaces by another file’s definition has what both add in it, whichever content is taken',
  (_, replace, path) => {
    const base = withFile(['tax']);
    // Once the reference stands, a field is added through the id of the definition, so party
    // becomes part of the path. The other side adds its field directly below the table or the
    // object.
    const replaced = edit(base, replace, addField({ path: [...path, 'party'], id: 'loyalty' }));
    for (const { model, isAsked } of mergeInAllWays(base, replaced, edit(base, addField({ path, id: 'zip' })))) {
      const fields = getChildren(model, path);
      const ids = fields.map(({ id }) => id);
      const isReplaced = ids.includes('tax');
      // Finding tax shows that the content of the definition was taken; otherwise the original
      // fields must be there. For the address this gives street, city, loyalty and zip, or tax,
      // loyalty and zip. The added fields are in both, so choosing a content loses nobody's work.
      const content = isReplaced ? ['tax'] : getChildren(base.model, path).map(({ id }) => id);
      expect([isAsked, ids.toSorted()]).toEqual([true, [...content, 'loyalty', 'zip'].toSorted()]);
      expect(fields.some(isAddedInReference)).toBe(isReplaced);
    }
  },
);

test('a new foreign key follows its column to a table that stands for another file’s definition', () => {
  const base = edit(withFile(['tax']), standForParty('archived'));
  const linked = edit(base, connectFields({ fromPath: city, toPath: buyer, isAlternative: false }));
  for (const { model } of mergeInAllWays(base, edit(base, move(buyer, ['archived'])), linked)) {
    // In a table that stands for a definition, the path of a column goes through the id of that
    // definition. The relationship from the shop and the new one must both use this longer path if
    // buyer has moved, or else the plain one in orders.
    const owner = listFields(model, 'orders')?.includes('buyer') ? ['orders'] : ['archived', 'party'];
    expect(model.relationships?.map(({ childField }) => childField)).toEqual([
      [[...owner, 'buyer']],
      [[...owner, 'buyer']],
    ]);
  }
});

test('a field that left a definition stays where it was put, also when others are taken elsewhere with that definition', () => {
  const inner = field('inner', 'document', { properties: [field('door', 'string')] });
  const place = field('place', 'document', { properties: [inner] });
  const collections = shopModel.collections!.map((each) =>
    each.id === 'customers' ? { ...each, properties: [...each.properties!, place] } : each,
  );
  const base = { ...shop, model: { ...shopModel, collections } };
  // Relies on a new definition being the last in the list, so it has to be called with the
  // document right after the conversion.
  const findNewDefinition = ({ model: { id, definitions } }: Document): readonly string[] => [
    id,
    definitions!.id,
    definitions!.properties!.at(-1)!.id,
  ];
  const first = edit(base, convertToDefinition({ path: ['customers', 'place', 'inner'] }));
  // Takes door out of the first definition. The conversion and the move that follow concern the
  // objects that it used to be in, and they must not pull it back.
  const dragged = edit(first, move([...findNewDefinition(first), 'door'], ['orders']));
  const second = edit(dragged, convertToDefinition({ path: ['customers', 'place'] }));
  const rebuilt = edit(second, move(findNewDefinition(second), ['customers']));
  // The other side changes only the description of buyer, so the merge has no reason to touch
  // door. Its place at the end of orders has to come through unharmed.
  for (const { model } of mergeInAllWays(base, rebuilt, edit(base, describe(buyer))))
    expect(listFields(model, 'orders')).toEqual(['orderId', 'buyer', 'door']);
});

test('two definitions of one name that two people make of different fields stay two, each with what was added there', () => {
  // This object has the same name as the address in customers but other fields. When each side
  // converts one of the two, two definitions of one name meet in the merge.
  const place = field('place', 'document', { name: 'address', properties: [field('door', 'string')] });
  const collections = shopModel.collections!.map((each) =>
    each.id === 'orders' ? { ...each, properties: [...each.properties!, place] } : each,
  );
  const base = { ...shop, model: { ...shopModel, collections } };
  const extended = edit(base, addField({ path: address, id: 'zip' }));
  const convertOther = convertToDefinition({ path: ['orders', 'place'] });
  const merged = mergeInAllWays(base, edit(base, convert), edit(extended, convertOther));
  // Searches the text of the whole model, because zip may be in a definition or in a field,
  // depending on the decisions.
  for (const { model } of merged) expect(JSON.stringify(model)).toContain('"id":"zip"');
  const [{ model } = merged[0]!] = mergeInAllWays(base, edit(base, convert), edit(base, convertOther));
  const definitions = model.definitions?.properties ?? [];
  // The definitions are told apart by how many fields they have: money has none, the one with door
  // has one, and the one with street and city has two. Joining the two by their name would give
  // fewer entries, and the second must get a number in its name instead.
  expect(definitions.map(({ properties = [] }) => properties.length).toSorted()).toEqual([0, 1, 2]);
  expect(definitions.map(({ name }) => name).toSorted()).toEqual(['address', 'address_1', 'money']);
});

test('a view keeps a column that one person moves to a table which the other one deletes', () => {
  const base = edit(shop, addReferencedFieldsToView({ path: ['openOrders'], placing: 'add', fields: [buyer] }));
  const deleted = edit(base, deleteItems([{ category: 'collection', path: ['customers'] }]));
  for (const { model } of mergeInAllWays(base, edit(base, move(buyer, ['customers'])), deleted))
    expect(model.views?.[0]?.properties).toHaveLength(1);
});

// In both cases the content is moved out before its holder is deleted. The other side's change
// concerns something that still exists elsewhere, so deleting the empty holder takes nothing away
// from it.
test.each([
  {
    emptied: 'an object',
    edits: [move(city, ['customers']), move([...address, 'street'], ['customers']), remove(address)],
  },
  {
    emptied: 'a container',
    edits: [
      changeContainer({ ids: ['customers', 'orders', 'openOrders'], bucketId: 'archive' }),
      removeObjects(['sales']),
    ],
  },
])(
  'nobody is asked about $emptied that one person empties and deletes, if the other one changes what was in it',
  (one) => {
    const emptied = edit(shop, ...one.edits);
    for (const { model, isAsked } of mergeInAllWays(shop, emptied, edit(shop, describe(city)))) {
      expect(isAsked).toBe(false);
      expect(getItemById(model, 'city')).toMatchObject({ description: 'Needed' });
    }
  },
);

/** With a query that shows these fields of an object. */
const createQueried = (...names: readonly string[]): Document => {
  const { model, layout } = archive();
  const views = model.views!.map((view) => ({ ...view, viewOn: 'archived' }));
  // For town and road this gives a projection of 'place.home.town' and 'place.home.road'. The
  // pipeline names fields by their full path, so each move has to rewrite its text.
  const $project = Object.fromEntries(names.map((name) => [`place.home.${name}`, 1]));
  const value = JSON.stringify([{ $match: { 'place.home.town': 'Ulm' } }, { $project }]);
  const selected = { category: 'view', path: ['openOrders'] } as const;
  return edit({ layout, model: { ...model, views } }, changePipeline({ selected, fieldKeyword: 'pipeline', value }));
};

test('a view shows what two people have moved as if one of them had moved both', () => {
  const base = createQueried('town', 'road');
  const moves = [move(inPlace, ['archived']), move([...inPlace.slice(0, -1), 'road'], ['archived', 'place'])] as const;
  // One document that has had both moves provides the expected text. The check below it makes sure
  // that this text has really followed: the path 'place.home.town' has shrunk to 'town'.
  const { pipeline } = edit(base, ...moves).model.views![0]!;
  expect(pipeline).toContain('{"town":"Ulm"}');
  const merged = mergeInAllWays(base, edit(base, moves[0]), edit(base, moves[1]));
  for (const { model: both, isProposed } of merged) if (isProposed) expect(both.views).toMatchObject([{ pipeline }]);
});

// Of two ids for the same field, the smaller one stays, so either may.
test.each(['0', 'z'])(
  'a view shows a field that one person moves and the other one deletes, if it is kept (%s)',
  (id) => {
    let count = 0;
    // The document is created with ids from this counter, which begin with the given character.
    // Both characters are tried, so the result can't depend on whose id comes first in the order.
    const base = withIdSource(
      () => `${id}${(count += 1)}`,
      () => createQueried('town'),
    );
    const changed = edit(base, move(inPlace, ['archived']));
    for (const { model } of mergeInAllWays(base, changed, edit(base, remove(inPlace)))) {
      // If town is kept at its new place, the view must have the pipeline of the side that moved
      // it. If it is still in home, or gone, the text of the base has to stand.
      const { views } = listHolders(model, 'town').includes('archived') ? changed.model : base.model;
      expect(model.views).toMatchObject([{ pipeline: views![0]!.pipeline }]);
    }
  },
);

test('a column that one person puts into a field stays where it was if the other one’s field is taken', () => {
  // City stands beside the address in the base. One side then converts the address, and the other
  // one puts city into it, so the two changes compete for the content of the address.
  const base = edit(shop, move(city, ['customers']));
  const moved = edit(base, move(['customers', 'city'], address));
  for (const { model } of mergeInAllWays(base, edit(base, convert), moved)) {
    // The second column is the address and a third one, if present, is what stands beside it. City
    // has to be found once in the two together: neither lost with the object that wasn't taken nor
    // present in both places.
    const [, home, last] = indexById(model.collections).get('customers')?.properties ?? [];
    expect([...(home?.properties ?? []), ...(last ? [last] : [])].filter(({ name }) => name === 'city')).toHaveLength(
      1,
    );
  }
});

test('a new index goes with its column where the other person’s place of that is taken', () => {
  const index = { id: 'i', name: 'i', key: [{ keyId: 'buyer', type: 'ascending' }] };
  const indexed = withIndexes(shop, 'orders', [index]);
  // The index is new on one side and the other side knows nothing of it. In each result it must be
  // in the table that has buyer, and no other table may have a copy.
  for (const { model } of mergeInAllWays(shop, edit(shop, move(buyer, ['customers'])), indexed))
    for (const { id, indexes = [] } of model.collections!)
      expect(indexes).toEqual(listFields(model, id)?.includes('buyer') ? [index] : []);
});

test.each([
  ['another table', [move(buyer, ['customers'])]],
  ['a new table', [addEntity({ bucketId: 'sales', id: 'buyers' }), move(buyer, ['buyers'])]],
])(
  'an index that one person takes along with its column to %s is there once, as the other one has it by now',
  (_, moves) => {
    const index = { id: 'i', name: 'i', key: [{ keyId: 'buyer', type: 'ascending' }] };
    const base = withIndexes(shop, 'orders', [index]);
    // The other side has either renamed the index or deleted it. Moving it along with the column
    // doesn't count as a change to its content, so the other side's version wins in both cases and
    // nobody is asked.
    for (const indexes of [[{ ...index, name: 'renamed' }], []])
      for (const { model, isAsked } of mergeInAllWays(
        base,
        edit(base, ...moves),
        withIndexes(shop, 'orders', indexes),
      )) {
        expect(isAsked).toBe(false);
        for (const entity of model.collections!)
          expect(listRows(entity['indexes'])).toEqual(listFields(model, entity.id)?.includes('buyer') ? indexes : []);
      }
  },
);

test('an index stays with a field that one person takes out of an object, wherever the other one’s places are taken', () => {
  const { model, layout } = archive();
  // The index belongs to the archive and its column starts out inside home. One side takes home
  // away to orders, while the other one lifts town to the top level of the archive.
  const indexes = [{ id: 'i', name: 'i', key: [{ keyId: 'town', type: 'ascending' }] }];
  const collections = model.collections!.map((each) => (each.id === 'archived' ? { ...each, indexes } : each));
  const base = { layout, model: { ...model, collections } };
  // Town has left home for the archive's top level, so the move of home can't take the index away.
  // It has to stay unchanged in the archive even where the open places are decided for the side
  // that moved home.
  for (const merged of mergeInAllWays(base, edit(base, moved), edit(base, move(inPlace, ['archived']))))
    expect(merged.model.collections).toContainEqual(expect.objectContaining({ id: 'archived', indexes }));
});

test('an index that one person takes along with its column, and the other one gives another column, is there for both', () => {
  const indexOn = (keyId: string): Document => {
    const indexes = [{ id: 'i', name: 'i', key: [{ keyId, type: 'ascending' }] }];
    const collections = shopModel.collections!.map((each) => (each.id === 'orders' ? { ...each, indexes } : each));
    return { ...shop, model: { ...shopModel, collections } };
  };
  const base = indexOn('buyer');
  const merged = mergeInAllWays(base, edit(base, move(buyer, ['customers'])), indexOn('orderId'));
  for (const { model, isProposed } of merged) {
    const keys = model.collections!.map((each) =>
      listRows(each['indexes']).map(({ key }) => listRows(key)[0]?.['keyId']),
    );
    // One side moves the index along with buyer, while the other one leaves it in orders on
    // orderId. The proposal keeps both uses, so the same index is then there for customers and for
    // orders. The results of other decisions are not checked here.
    if (isProposed) expect(keys).toEqual([['buyer'], ['orderId']]);
  }
});

test('an index that both take along with its column, each into a new table, is there once', () => {
  const index = { id: 'i', name: 'i', key: [{ keyId: 'buyer', type: 'ascending' }] };
  const renamed = { ...index, name: 'renamed' };
  const splitInto = (id: string, own: typeof index): Document => {
    const selected = { category: 'collection', path: [id] } as const;
    const name = changeItemProperty({ selected, fieldKeyword: 'collectionName', value: id });
    // The index is set before the column is moved, so that it travels with the column into the new
    // table. The table has to be added before it can be named or receive anything.
    return edit(withIndexes(shop, 'orders', [own]), addEntity({ bucketId: 'sales', id }), name, move(buyer, [id]));
  };
  const base = withIndexes(shop, 'orders', [index]);
  // Both sides put the same column into different new tables. One place is taken, and the index
  // must be there once under the new name, since only one side has renamed it.
  for (const { model } of mergeInAllWays(base, splitInto('mine', renamed), splitInto('theirs', index)))
    for (const { id, indexes } of model.collections!)
      expect(listRows(indexes)).toEqual(listFields(model, id)?.includes('buyer') ? [renamed] : []);
});

test('two names for an index are a question, also if one person has moved its column, and one name isn’t', () => {
  const indexed = (name: string): Document =>
    withIndexes(shop, 'orders', [{ id: 'i', name, key: [{ keyId: 'buyer', type: 'ascending' }] }]);
  const listNames = ({ collections = [] }: Model) =>
    collections.flatMap((each) => listRows(each['indexes']).map(({ name }) => name));
  for (const name of ['theirs', 'mine']) {
    const merged = mergeInAllWays(indexed('i'), edit(indexed('mine'), move(buyer, ['customers'])), indexed(name));
    // The second round gives both sides the name 'mine'. Equal changes are no conflict, even
    // though the index stands in different tables.
    expect(new Set(merged.map(({ isAsked }) => isAsked))).toEqual(new Set([name !== 'mine']));
    // The names in a result are joined, so an index that was kept twice would give 'mine,theirs'
    // and fail. If both names are 'mine', the expected set shrinks to one entry.
    expect(new Set(merged.map(({ model }) => listNames(model).join()))).toEqual(new Set(['mine', name]));
  }
});

test('a column that one person moves is asked about when the other one has it in a new index', () => {
  const index = { id: 'i', name: 'i', key: [{ keyId: 'buyer' }, { keyId: 'orderId' }] };
  const indexed = withIndexes(shop, 'orders', [index]);
  // What remains of the index if buyer leaves orders: the entry for it keeps the name and is
  // marked as lost, while the entry for orderId is untouched. An index can't reach into another
  // table, so this loss is a question for somebody.
  const broken = { ...index, key: [{ name: 'buyer', isLost: true }, { keyId: 'orderId' }] };
  for (const { model, isAsked } of mergeInAllWays(shop, edit(shop, move(buyer, ['customers'])), indexed)) {
    const isThere = listFields(model, 'orders')?.includes('buyer');
    expect([isAsked, indexById(model.collections).get('orders')?.['indexes']]).toEqual([
      true,
      [isThere ? index : broken],
    ]);
  }
});

/** Two fields use a definition, whose file has changed for one person. */
const createUses = () => {
  const home = field('home', 'document', { properties: [field('zip', 'string')] });
  const start = withFile(['tax', 'vat']);
  // Gives the definition new fields and then lets fitUsers adapt the fields that use it. Replacing
  // the definition alone would leave its users with the old content.
  const update = ({ model, layout }: Document, properties: readonly Field[]): Document => {
    const changed = { ...model.externalDefinitions!.properties![0]!, properties };
    const externalDefinitions = { ...model.externalDefinitions!, properties: [changed] };
    return { layout, model: fitUsers({ ...model, externalDefinitions }, changed).model };
  };
  const [tax, vat] = start.model.externalDefinitions!.properties![0]!.properties!;
  const uses = [address, ['archived', 'used']];
  const replace = uses.map((path) => replaceByDefinition({ path, ...party }));
  // The field used has to exist before it can be replaced by the definition. After this, the
  // address and used both show tax, vat and home from party.
  const base = edit(update(start, [tax!, vat!, home]), addField({ path: ['archived'], id: 'used' }), ...replace);
  return {
    base,
    uses,
    // Tax goes from the top level of the definition into its object home. It keeps its id, which
    // lets the merge recognise it as the same field.
    move: (document: Document) => update(document, [vat!, { ...home, properties: [...home.properties!, tax!] }]),
    remove: (document: Document) => update(document, [vat!, home]),
    // Makes the same change to tax at both uses, through the path below the reference. The
    // definition itself stays as it is.
    say: (change: (path: readonly string[]) => Thunk<unknown>) =>
      edit(base, ...uses.map((path) => change([...path, 'party', 'tax']))),
  };
};

test.each([
  { said: 'describes', change: describe, outcomes: ['Needed'] },
  // That is asked.
  { said: 'deletes', change: remove, outcomes: ['gone', 'there'] },
])(
  'what one person $said where a definition is used follows the field that the other one’s update moves in it',
  ({ change, outcomes }) => {
    const { base, uses, move: update, say } = createUses();
    const found = mergeInAllWays(base, update(base), say(change)).flatMap(({ model, isProposed }) =>
      uses.map((path) => {
        // Only a decision can leave it in its former place.
        const ways = isProposed ? [['home']] : [[], ['home']];
        // In a proposed result tax is looked for inside home, where the update has put it. In the
        // other results the top level is searched as well.
        const places = ways.flatMap((way) => getChildren(model, [...path, 'party', ...way]));
        const moved = places.filter(({ id }) => id === 'tax');
        // A deleted field gives 'gone' and one without a description 'there'. If tax were in both
        // places, the text would be 'Needed,Needed', which isn't among the outcomes.
        return moved.map(({ description }) => description ?? 'there').join() || 'gone';
      }),
    );
    expect([...new Set(found)].toSorted()).toEqual(outcomes);
  },
);

test('what two fields say of one that their definition has lost rests in both', () => {
  const { uses, remove: update, say } = createUses();
  const base = say(describe);
  for (const { model } of mergeInAllWays(base, update(base), edit(base, describe(buyer)))) {
    // The update has removed tax, so there is no field left to hold the description. It is kept as
    // a note on each field that uses the definition, and the merge has to carry both notes over.
    const notes = uses.map((path) => getItemById(model, path.at(-1)!)?.quorvelanMeta?.restingDifferences);
    expect(notes).toEqual(uses.map(() => [{ id: 'tax', description: 'Needed' }]));
  }
});

test.each([
  ['describes', describe(buyer), false, ['buyers: Needed', 'orders: Needed']],
  ['deletes', deleteItems([{ category: 'field', path: buyer }]), true, ['', 'buyers: ']],
])(
  'a column that one person splits off into a new table, and the other one %s, is in one place or gone, and asked about: %s',
  (_, change, asked, places) => {
    const split = edit(shop, addEntity({ bucketId: 'sales', id: 'buyers' }), move(buyer, ['buyers']));
    const merged = mergeInAllWays(shop, split, edit(shop, change));
    // Each hit is written as the table and its description. Two copies of buyer would be joined by
    // a comma, and no copy gives an empty text, so each expected string stands for one place or
    // for none.
    const found = merged.map(({ model: { collections = [] } }) =>
      collections.flatMap(({ id, properties = [] }) =>
        properties.flatMap(({ name, description = '' }) => (name === 'buyer' ? `${id}: ${description}` : [])),
      ),
    );
    expect([...new Set(found.map(String))].toSorted()).toEqual(places);
    expect(new Set(merged.map(({ isAsked }) => isAsked))).toEqual(new Set([asked]));
  },
);

test.each([
  ['another table', [move(buyer, ['customers'])]],
  ['a new table', [addEntity({ bucketId: 'sales', id: 'buyers' }), move(buyer, ['buyers'])]],
])(
  'a column that one person moves to %s keeps its index and its foreign key where the other one deletes its table',
  (_, moves) => {
    const index = { id: 'i', name: 'i', key: [{ keyId: 'buyer', type: 'ascending' }] };
    const base = withIndexes(edit(shop, changeForeignOfField({ path: buyer, value: city })), 'orders', [index]);
    for (const { model } of mergeInAllWays(base, edit(base, ...moves), edit(base, removeObjects(['orders'])))) {
      const owner = model.collections!.find(({ id }) => listFields(model, id)?.includes('buyer'));
      // The index and the relationship must both belong to the table that has buyer in the end. If
      // buyer were lost with the deleted table, there would be no owner and no index to match, so
      // this also proves that the column survives in every result.
      expect([owner?.['indexes'], model.relationships]).toMatchObject([[index], [{ childCollection: owner?.id }]]);
    }
  },
);
