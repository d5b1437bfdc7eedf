/*
 * Pins down what mergeModels makes of two versions of a model, both undecided and with decisions
 * for single differences or a whole side. Small builders make the models, and most tests pass them
 * through merge, which compares both sides, merges them and also demands that findFaults has
 * nothing to report. Tests that need a layout, other options or another target call
 * compareModelObjects and mergeModels themselves and go without that check. Decisions are keyed by
 * the key of a difference, such as 'orders/sum'. They say whether a thing is in the result,
 * whether it moves, or which side a property comes from.
 */
import type { Container } from '../../model/container.ts';
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { countOverlaps } from '../../testing/countOverlaps.ts';
import { completeViews } from '../../formats/mongoDb/pipeline/completeViews.ts';
import { generateViewFromPipeline, updateViews } from '../../formats/mongoDb/pipeline/updateView.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import type { Extended, Field } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getProperty } from '../../model/objects.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { findFaults } from '../../testing/invariants.ts';
import { graphTarget, shardedTarget } from '../../testing/unusualTargets.ts';
import type { Comparison, Decision, Decisions } from '../visual/comparison.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import { changeAllDifferences, decideFor, takeSide, withLeftOut } from '../visual/decisions.ts';
import { mergeModels } from './mergeModels.ts';

/**
 * The id doubles as the name unless more says otherwise. As more is spread last, field('rating', {
 * name: 'stars' }) keeps the id 'rating' under a new name, which is how a test renames something
 * without making it another thing.
 */
const field = (id: string, more: Partial<Extended<Field>> = {}): Field => ({ id, name: id, type: 'string', ...more });
const entity = (id: string, properties: readonly Field[], more: Partial<Extended<Entity>> = {}): Entity => ({
  id,
  collectionName: id,
  type: 'object',
  properties,
  ...more,
});
const shop = (collections: readonly Entity[], more: Partial<Model> = {}): Model => ({
  id: 'shop',
  appTarget: 'MONGODB',
  modelName: 'Shop',
  collections,
  ...more,
});

/**
 * Both layouts are empty, so these comparisons are about the models alone. Tests that are about
 * boxes build whole documents instead.
 */
const compare = (left: Model, right: Model) =>
  atOnce(
    compareModelObjects({
      target,
      left: { model: left, layout: emptyLayout },
      right: { model: right, layout: emptyLayout },
    }),
  );

/**
 * Takes decisions as a plain record, which is short to write in a test, or as the Map that
 * decideFor, takeSide and changeAllDifferences return.
 */
const merge = (left: Model, right: Model, decisions: Readonly<Record<string, Decision>> | Decisions = {}): Model => {
  const decided = decisions instanceof Map ? (decisions as Decisions) : new Map(Object.entries(decisions));
  const { model, layout } = atOnce(mergeModels(compare(left, right), decided));
  // Makes each test that merges through here a test of consistency too, whatever else it expects
  // of the result.
  expect(findFaults(model, layout, target)).toEqual([]);
  return model;
};

/**
 * Gives one string for each entity, its id followed by the ids of its fields in order, such as
 * 'orders id sum'. Nested fields are not listed, and an entity without fields is its id alone.
 */
const listFields = ({ collections = [] }: Model) =>
  collections.map(({ id, properties = [] }) => [id, ...properties.map((each) => each.id)].join(' '));

test('what either side knows of its sources is no difference, and outlasts the merge', () => {
  // Both models have the same entities and fields, and differ only in what quorvelanMeta holds.
  // That is why the comparison has to come out empty.
  const know = (sourceDigests: Readonly<Record<string, object>>, importedWorkbooks: object): Model =>
    shop([entity('orders', [field('id')]), entity('lines', [])], {
      quorvelanMeta: { sourceDigests, importedWorkbooks } as NonNullable<Model['quorvelanMeta']>,
    });
  const left = know({ orders: { dump: 'noteAAAAtypeAAAA' } }, { mine: 1 });
  const right = know(
    { orders: { dump: 'noteBBBBtypeAAAA', crm: 'typeBBBB' }, lines: { crm: 'typeAAAA' } },
    { yours: 2 },
  );
  expect(compare(left, right).differences).toEqual([]);
  // The digests for orders/dump are joined without repeating what both have: typeAAAA is in both
  // and stays once, and noteBBBB from the right goes to the end. Keys that only one side has, such
  // as crm or yours, are taken over as they are.
  expect(merge(left, right).quorvelanMeta).toEqual({
    sourceDigests: { orders: { dump: 'noteAAAAtypeAAAAnoteBBBB', crm: 'typeBBBB' }, lines: { crm: 'typeAAAA' } },
    importedWorkbooks: { mine: 1, yours: 2 },
  });
});

test('a container may list thousands of entities, which is no way to a field', () => {
  // A list of entity ids has the same form as a path to a field, such as ['people', 'second'],
  // since both are arrays of strings. The length makes the test notice if collectionIds is ever
  // handled as such a path.
  const others = Array.from({ length: 12_000 }, (_, index) => entity(`e${index}`, [], { bucketId: 'all' }));
  const shopWith = (type: string) => {
    // The type of this one field is all that differs between the two sides, so there is something
    // to merge while the long list is equal on both.
    const collections = [entity('first', [field('id', { type })], { bucketId: 'all' }), ...others];
    return shop(collections, { buckets: [{ id: 'all', name: 'all', collectionIds: collections.map(({ id }) => id) }] });
  };
  const { model } = atOnce(mergeModels(compare(shopWith('string'), shopWith('numeric')), new Map()));
  // The field's own entity and the 12,000 others are all still listed.
  expect(model.buckets?.[0]?.collectionIds).toHaveLength(12_001);
});

test.each(['name', 'code'])('a deleted column that stays leaves its %s to the one that was renamed to it', (key) => {
  // The column of the view leads to the field with the id 'second', whatever that field is called
  // at the time.
  const shown = field('town', { type: 'reference', refIdPath: ['people', 'second'] });
  const view = { id: 'towns', name: 'towns', selectStatement: 'SELECT city FROM people' };
  const first = field('first', { [key]: 'town' });
  // On the left, first is 'town' and second is 'city', so the statement's city means second.
  const left = shop(
    [entity('people', [first, field('second', { [key]: 'city', definitionRefs: [['towns', 'town']] })])],
    {
      views: [{ ...view, properties: [shown] }],
    },
  );
  // On the right, second is gone and first has taken over its 'city'. As an undecided merge
  // deletes nothing, both fields end up wanting the same name.
  const right = shop([entity('people', [{ ...first, [key]: 'city' }])], { views: [{ ...view, properties: [] }] });
  const { collections, views } = merge(left, right);
  const names = collections?.[0]?.properties?.map((each) => `${each.id} ${getProperty(each, key)}`);
  // The renamed field gets the name and the one that was to be deleted gives way with a suffix.
  // The order of the two fields doesn't matter here, hence the sorting.
  expect(names?.toSorted()).toEqual(['first city', 'second city_1']);
  // The statement follows the field, not the word: city meant second before the merge, so it has
  // to become city_1. Left as it was, it would silently select first.
  expect(views?.[0]?.selectStatement).toBe('SELECT city_1 FROM people');
});

test('what a data dictionary calls an object is no difference, and no merge forgets it', () => {
  // The same metadata goes on the entity and on its field, so both levels are covered.
  const more = { collibraMetadata: { domainId: 'shop', assetId: 'asset' } };
  const fresh = shop([entity('orders', [field('id')])]);
  const published = shop([entity('orders', [field('id', more)], more as Partial<Extended<Entity>>)]);
  expect(compare(fresh, published).differences).toEqual([]);
  // Merged in both directions, because the metadata has to survive whether it comes from the left
  // or from the right.
  expect([merge(fresh, published), merge(published, fresh)].map(({ collections }) => collections)).toEqual([
    published.collections,
    published.collections,
  ]);
});

test('undecided, a merge loses nothing; each decision takes or leaves one thing', () => {
  const left = shop([entity('orders', [field('id'), field('sum'), field('old'), field('date')])]);
  const right = shop([
    entity('orders', [field('date'), field('id', { description: 'Key' }), field('sum'), field('new')]),
    entity('bills', []),
  ]);

  // The fields come in the order of the right side, date id sum new, and old, which only the left
  // side has, follows at the end.
  expect(listFields(merge(left, right))).toEqual(['orders date id sum new old', 'bills']);
  expect(
    listFields(
      merge(left, right, {
        'orders/old': { resolution: false },
        'orders/new': { resolution: false },
        'orders/date': { moved: false },
        bills: { resolution: false },
      }),
    ),
  ).toEqual(['orders id sum date']);
});

test('what the right side says nothing of stays; whoever tells a size tells all of it', () => {
  const columns = (note: Partial<Extended<Field>>, code: Partial<Extended<Field>>): Document => ({
    model: shop([
      entity('orders', [field('note', { type: 'varchar', ...note }), field('code', { type: 'varchar', ...code })]),
    ]),
    layout: emptyLayout,
  });
  // The first pair of values is for note, the second for code. On the right, note tells only that
  // it isn't required, while code tells its size in another way than the left does.
  const left = columns({ length: 20, description: 'Ours', required: true }, { length: 20, description: 'Ours' });
  const right = columns({ required: false }, { hasMaxLength: true, description: 'Theirs' });
  const { model } = atOnce(mergeModels(atOnce(compareModelObjects({ target: exampleTarget, left, right })), new Map()));
  // For note, the length and description of the left stay, since the right has none, but required:
  // false is a statement and replaces true. For code, hasMaxLength pushes out length: 20, because
  // the two describe one size and would contradict each other side by side.
  expect(model.collections?.[0]?.properties).toEqual([
    { id: 'note', name: 'note', type: 'varchar', length: 20, description: 'Ours', required: false },
    { id: 'code', name: 'code', type: 'varchar', hasMaxLength: true, description: 'Theirs' },
  ]);
});

test('notes that aren’t compared stay, and come from one side where all is taken from that', () => {
  // The notes are given by field id. With more, all three fields also get a property that takes
  // part in the comparison.
  const noted = (comments: Readonly<Record<string, string>>, more: Partial<Extended<Field>> = {}): Document => ({
    model: shop([
      entity(
        'orders',
        ['id', 'sum', 'day'].map((id) => field(id, { comments: comments[id] ?? '', ...more })),
      ),
    ]),
    layout: emptyLayout,
  });
  const left = noted({ id: 'ours', sum: 'ours' });
  // With this option the comments are left out of the comparison, so no difference tells of them
  // and no decision can name them one by one.
  const options = { ignoreExtraProperties: true };
  const mergeNotes = (right: Document, decide: (comparison: Comparison) => Decisions = () => new Map()) => {
    const comparison = atOnce(compareModelObjects({ target, left, right, options }));
    const { model } = atOnce(mergeModels(comparison, decide(comparison)));
    return model.collections?.[0]?.properties?.map(({ comments }) => comments);
  };
  // Together with the left side this covers the three cases: id has a note only on the left, sum
  // on both sides, day only on the right.
  const theirs = { sum: 'theirs', day: 'theirs' };

  // The first right side differs in nothing but notes, the second has new descriptions as well.
  // The notes must come out the same whether or not their fields have a difference.
  for (const right of [noted(theirs), noted(theirs, { description: 'New' })]) {
    expect(mergeNotes(right)).toEqual(['ours', 'ours', 'theirs']);
    // Turning down each difference is not the same as choosing a side, so the notes are still
    // gathered from both, as in an undecided merge.
    expect(mergeNotes(right, (comparison) => changeAllDifferences(comparison, new Map(), false, 'all'))).toEqual([
      'ours',
      'ours',
      'theirs',
    ]);
    // Here one side is taken as a whole, including what withLeftOut adds to the comparison. Its
    // notes then come without additions from the other side, so day has none on the left and id
    // none on the right.
    expect(mergeNotes(right, (comparison) => takeSide(withLeftOut(comparison), 'left'))).toEqual(['ours', 'ours', '']);
    expect(mergeNotes(right, (comparison) => takeSide(withLeftOut(comparison), 'right'))).toEqual([
      '',
      'theirs',
      'theirs',
    ]);
  }
});

test('a relationship whose new end was not taken keeps the old one', () => {
  const customers = entity('customers', [field('number')]);
  const orders = entity('orders', [field('customer')]);
  // The two sides differ in the field of customers at which the relationship starts. The child end
  // is the same on both.
  const link = (end: string) => ({
    id: 'buys',
    name: 'buys',
    relationshipType: 'Foreign Key',
    parentCollection: 'customers',
    parentField: [['customers', end]],
    childCollection: 'orders',
    childField: [['orders', 'customer']],
  });
  const left = shop([customers, orders], { relationships: [link('number')] });
  const withKey = entity('customers', [field('number'), field('key')]);
  const right = shop([withKey, orders], { relationships: [link('key')] });

  // The right side's relationship starts at key, which this decision keeps out of the model. Its
  // end would lead nowhere, so the merge has to go back to number.
  const merged = merge(left, right, { 'customers/key': { resolution: false } });
  expect(merged.relationships).toMatchObject([{ parentField: [['customers', 'number']] }]);
});

test('a moved field is in the merged model once, however many are decided at a time', () => {
  const left = shop([entity('orders', [field('city'), field('address', { type: 'document', properties: [] })])]);
  // The right side has the same city, by its id, inside address instead of beside it.
  const address = field('address', { type: 'document', properties: [field('city')] });
  const right = shop([entity('orders', [address])]);
  // Pairs each top-level field with the number of its children. A plain field has no properties at
  // all and gives undefined, which tells it from a document that is empty.
  const listCities = (decisions?: Decisions) =>
    merge(left, right, decisions).collections?.[0]?.properties?.map(({ id, properties }) => [id, properties?.length]);

  // Undecided, the move counts as made: city is in address and no longer beside it.
  expect(listCities()).toEqual([['address', 1]]);
  const comparison = compare(left, right);
  expect(listCities(changeAllDifferences(comparison, new Map(), true, 'all'))).toEqual([['address', 1]]);
  // With the move turned down, city is back at the top and address has no children. A count of 1
  // here would mean that the field is there twice.
  expect(listCities(changeAllDifferences(comparison, new Map(), false, 'all'))).toEqual([
    ['city', undefined],
    ['address', 0],
  ]);
});

test.each(['left', 'right'] as const)(
  'a field that moved to a new entity on the %s side goes and comes with that, and is there once',
  (side) => {
    const models = [
      shop([entity('orders', [field('city')])]),
      shop([entity('orders', []), entity('places', [field('city')])]),
    ];
    // The models are listed with the new entity on the right, and turned round for the other case,
    // so side is the one that has places.
    const [left, right] = side === 'right' ? models : models.toReversed();
    const row = compare(left!, right!).differences.find(({ key }) => key === 'places')!;
    let decisions: Decisions = new Map();
    // The decisions build on each other through all three rounds. Returning to the first choice
    // must give the first result again, so no round may leave anything behind that the next one
    // doesn't undo.
    for (const [taken, expected] of [
      [side, ['orders', 'places city']],
      [side === 'left' ? 'right' : 'left', ['orders city']],
      [side, ['orders', 'places city']],
    ] as const) {
      decisions = decideFor(decisions, [row], taken);
      expect(listFields(merge(left!, right!, decisions))).toEqual(expected);
    }
  },
);

test('an entity stays in its container when the new one is left out, and moves when the old one goes; it keeps its changes', () => {
  const container = (id: string, collectionIds: readonly string[]) => ({ id, name: id, collectionIds });
  // The same entity is in container old on the left and in new on the right, where it also has
  // another name. Each container exists on one side only.
  const left = shop([entity('orders', [], { bucketId: 'old' })], { buckets: [container('old', ['orders'])] });
  const renamed = entity('orders', [], { bucketId: 'new', collectionName: 'purchases' });
  const right = shop([renamed], { buckets: [container('new', ['orders'])] });
  const comparison = compare(left, right);
  const find = (id: string) => comparison.differences.find(({ item }) => item.id === id)!;
  const list = (decisions: Decisions) =>
    merge(left, right, decisions).collections?.map(({ bucketId, collectionName }) => `${bucketId} ${collectionName}`);

  // Leaving out the new container takes away the target of the move, so orders stays in old. The
  // new name is a change of its own and is kept.
  expect(list(decideFor(new Map(), [find('new')], 'left'))).toEqual(['old purchases']);
  // Leaving out whatever was added has the same effect as deciding on the one container.
  expect(list(changeAllDifferences(comparison, new Map(), false, 'added'))).toEqual(['old purchases']);
  const stays = new Map([['orders', { moved: false }]]);
  expect(list(stays)).toEqual(['old purchases']);
  // The earlier decision still says that orders doesn't move, but its container is gone now. An
  // entity can't stay in a container that isn't there, so it goes to new regardless.
  expect(list(decideFor(stays, [find('old')], 'right'))).toEqual(['new purchases']);
});

test('a field keeps both of its types, unless one is chosen, with all that belongs to it', () => {
  const left = shop([entity('orders', [field('sum', { maxLength: 5, description: 'a' })])]);
  const right = shop([entity('orders', [field('sum', { type: 'numeric', maximum: 9, description: 'b' })])]);
  // Called without an argument, this passes undefined on as the decisions, and merge falls back to
  // its empty default. That is the undecided case.
  const mergeSum = (properties?: Decision['properties']) =>
    merge(left, right, properties && { 'orders/sum': { properties } }).collections?.[0]?.properties?.[0];

  // Neither type can stand for the other, so the undecided field lists both, the left one first.
  expect(mergeSum()?.multipleTypes?.map(({ type }) => type)).toEqual(['string', 'numeric']);
  // The left type brings its maxLength and keeps out maximum, which belongs to numeric. The
  // description isn't part of the type: undecided, it comes from the right.
  expect(mergeSum({ type: 'left' })).toEqual(field('sum', { maxLength: 5, description: 'b' }));
  // Type and description are decided separately and may come from different sides.
  expect(mergeSum({ type: 'right', description: 'left' })).toEqual(
    field('sum', { type: 'numeric', maximum: 9, description: 'a' }),
  );
});

test('a document that has become a text keeps its children at first', () => {
  const left = shop([entity('orders', [field('address', { type: 'document', properties: [field('city')] })])]);
  const right = shop([entity('orders', [field('address')])]);

  // Taking the new type at once would drop city along with it. As long as nobody has decided, the
  // result equals the left side.
  expect(merge(left, right).collections).toEqual(left.collections);
  expect(merge(left, right, { 'orders/address': { properties: { type: 'right' } } }).collections).toEqual(
    right.collections,
  );
});

test('an entity has content of its own, or refers to a definition, but never both', () => {
  const block = { id: 'block', type: 'definitions' as const };
  const price = field('price', { type: 'document', properties: [field('sum')] });
  // On the left, orders has a field and also a block of definitions, with a note in it. Both are
  // content that would have to go if the entity became a reference.
  const own = entity('orders', [field('id')], { definitions: { ...block, id: 'own', properties: [field('note')] } });
  const left = shop([own], { definitions: { ...block, properties: [price] } });
  const reference = entity('orders', [], {
    type: 'reference',
    refType: 'model',
    ref: 'price',
    refIdPath: ['shop', 'block', 'price'],
    definitions: { ...block, id: 'none', properties: [] },
  });
  // The definition lists in definitionRefs who refers to it, so both ends of the reference agree
  // on the right side.
  const used = { ...price, definitionRefs: [['orders']] };
  const right = shop([reference], { definitions: { ...block, properties: [used] } });

  // Undecided, the content wins over the reference, and nothing of the reference may be left on
  // the entity.
  expect(merge(left, right).collections).toEqual([own]);
  // One decision on refPath switches everything: the reference comes with its type and path, and
  // the field and the left block of definitions go.
  expect(merge(left, right, { orders: { properties: { refPath: 'right' } } }).collections).toEqual([reference]);
});

test('a polyglot definition has the version of the side whose content was chosen', () => {
  // The entity has no fields of its own and gets them from the definition. Both sides use the same
  // ids for entity and definition, so only the column in the definition tells them apart.
  const shopWith = (column: string): Model => {
    const reference = { type: 'reference', refType: 'vodaravo', ref: 'order' } as const;
    const definition = { id: 'order', name: 'order', type: 'object', properties: [field(column)] };
    return shop([entity('orders', [], { ...reference, refIdPath: ['shop', 'polyglot', 'order'] })], {
      vodaravoDefinitions: {
        id: 'polyglot',
        type: 'definitions',
        properties: [{ ...definition, definitionEntityType: 'collection', definitionRefs: [['orders']] }],
      },
    });
  };
  const left = shopWith('sum');
  const right = shopWith('total');
  const comparison = compare(left, right);

  // The definition has to follow the choice made for the content of orders. If it stayed with the
  // other side, orders would show total where sum was chosen.
  expect(merge(left, right, takeSide(comparison, 'left'))).toMatchObject(left);
  expect(merge(left, right, takeSide(comparison, 'right'))).toMatchObject(right);
});

test('whoever takes the left side of a derived entity gets what it shows of the definitions in there', () => {
  const blockPath = ['shop', 'polyglot'];
  const inner = { id: 'inner', type: 'definitions' } as const;
  const refIdPath = [...blockPath, 'order', 'inner', 'address'];
  // The field home of the definition refers to address in the definition's own inner block, so
  // street is reached from the entity by way of two references.
  const home = field('home', { type: 'reference', refType: 'internal', ref: 'address', refIdPath });
  const address = field('address', { type: 'document', properties: [field('street')] });
  const definition = { id: 'order', name: 'order', type: 'object', definitionEntityType: 'collection' } as const;
  const shopWith = (more: Partial<Extended<Entity>> = {}): Model => {
    const reference = { type: 'reference', refType: 'vodaravo', ref: 'order', ...more } as const;
    const definitions = { ...inner, properties: [address] };
    return shop([entity('orders', [], { ...reference, refIdPath: [...blockPath, 'order'] })], {
      vodaravoDefinitions: {
        id: 'polyglot',
        type: 'definitions',
        properties: [{ ...definition, definitionRefs: [['orders']], properties: [home], definitions }],
      },
    });
  };
  const street = { id: 'street', description: 'With its number' };
  // The description of street is kept at the entity, nested the way the fields are: home first,
  // then street in what home refers to. The definitions themselves are equal on both sides.
  const referenceDiff = { properties: [{ id: 'home', referenceDiff: { properties: [street] } }] };
  const left = shopWith();
  const right = shopWith({ referenceDiff });
  const comparison = compare(left, right);

  // Taking the left side has to remove that nested description again, so the entity must end up
  // without any referenceDiff.
  expect(merge(left, right, takeSide(comparison, 'left')).collections).toEqual(left.collections);
  expect(merge(left, right, takeSide(comparison, 'right')).collections).toEqual(right.collections);
});

test('a view computes its fields, and looks them up, as the chosen side does', () => {
  const shopWith = (name: string, expression: unknown, properties: readonly Field[] = []): Model => {
    const stages = [
      { $lookup: { from: 'bills', localField: name, foreignField: 'number', as: 'bill' } },
      { $project: { total: expression, bill: 1, [name]: 1, _id: 0 } },
    ];
    const model = shop([entity('orders', [field('sum'), field('tax')]), entity('bills', [field('number')])]);
    const view = { id: 'totals', name: 'totals', viewOn: 'orders', pipeline: JSON.stringify(stages), properties };
    return { ...model, views: [generateViewFromPipeline({ target, model, view })] };
  };
  // The pipelines are compared after updateViews has been through the model, for the merged one
  // and the left one alike.
  const listPipelines = (model: Model) => updateViews({ target, model }).views?.map(({ pipeline }) => pipeline);
  const left = shopWith('sum', { $round: '$sum' });

  // Rounding and $ceil both give a number, while $toUpper gives a string, so the computed field is
  // tried with the same kind of result and with another.
  for (const expression of [{ $ceil: '$tax' }, { $toUpper: '$tax' }]) {
    // The right view starts out from the properties of the left one, so that columns can keep
    // their ids and be compared as the same columns.
    const right = shopWith('tax', expression, left.views?.[0]?.properties);
    const fromLeft = merge(left, right, takeSide(compare(left, right), 'left'));
    expect(listPipelines(fromLeft)).toEqual(listPipelines(left));
    // Cuts off the outer braces, which leaves a piece such as "total":{"$ceil":"$tax"} to be found
    // within the longer projection. Undecided, the expression of the right side is the one used.
    expect(listPipelines(merge(left, right))?.[0]).toContain(JSON.stringify({ total: expression }).slice(1, -1));
  }
});

test('the fields of a view that come from both sides keep the names that its pipeline gives them', () => {
  const pipeline = '[{"$project":{"total":1}}]';
  const shopWith = (id: string): Model => {
    const shown = { type: 'reference', refType: 'collectionReference', ref: 'total' } as const;
    const view = {
      id: 'v',
      name: 'v',
      viewOn: 'orders',
      pipeline,
      properties: [field(id, { name: 'total', ...shown, refIdPath: ['orders', 'total'] })],
    };
    return shop([entity('orders', [field('total')])], { views: [view] });
  };
  const merged = merge(shopWith('mine'), shopWith('yours'));
  // Both columns stay total, unlike fields of an entity, where one of two equal names gets a
  // suffix. The name comes from the pipeline, which must stay as it is: a total_1 would be
  // something it doesn't compute.
  expect(updateViews({ target, model: merged }).views).toMatchObject([
    { pipeline, properties: [{ name: 'total' }, { name: 'total' }] },
  ]);
});

test('a view whose collection wasn’t taken has the fields that it will have when the file is opened', () => {
  const model = shop([entity('orders', [field('city')])]);
  const pipeline = JSON.stringify([{ $group: { _id: '$city', count: { $sum: 1 } } }]);
  const view = generateViewFromPipeline({ target, model, view: { id: 'v', name: 'v', viewOn: 'orders', pipeline } });
  // The left side is empty and orders is turned down, so the view is left without the collection
  // that it is based on.
  const merged = merge(shop([]), { ...model, views: [view] }, { orders: { resolution: false } });

  // Both names can be read from the $group stage alone, without knowing orders.
  expect(merged.views).toMatchObject([{ pipeline, properties: [{ name: '_id' }, { name: 'count' }] }]);
  // Completing the views of the merged model changes nothing more, so the merge must have done
  // already what completeViews would do.
  expect(atOnce(completeViews({ target, model: merged }))).toEqual(merged);
});

test('nothing leads to what wasn’t taken: fields get the content of a definition, relationships lose an end', () => {
  const definitions = { id: 'block', type: 'definitions' as const, properties: [] };
  const money = field('money', { type: 'numeric', definitionRefs: [['orders', 'sum']] });
  const reference = {
    type: 'reference',
    refType: 'model',
    ref: 'money',
    refIdPath: ['shop', 'block', 'money'],
  } as const;
  const right = shop(
    [entity('orders', [field('sum', reference), field('buyer')]), entity('customers', [field('id')])],
    {
      definitions: { ...definitions, properties: [money] },
      relationships: [
        {
          id: 'places',
          name: 'places',
          relationshipType: 'Foreign Key',
          parentCollection: 'customers',
          parentField: [['customers', 'id']],
          childCollection: 'orders',
          childField: [['orders', 'buyer']],
        },
      ],
    },
  );
  // Both sides have orders and the block of definitions, so what is turned down here comes from
  // the right: one end of the relationship and the definition that sum refers to.
  const merged = merge(shop([entity('orders', [])], { definitions }), right, {
    customers: { resolution: false },
    'shop/block/money': { resolution: false },
  });

  // With money gone, sum can't stay a reference. It keeps its own name and takes the type numeric
  // from the definition.
  expect(merged.collections?.map(({ properties }) => properties?.map(({ name, type }) => `${name} ${type}`))).toEqual([
    ['sum numeric', 'buyer string'],
  ]);
  // The relationship itself is not dropped. It only loses the end at customers and still holds on
  // to orders.
  expect(
    merged.relationships?.map(({ parentCollection, childCollection }) => [parentCollection, childCollection]),
  ).toEqual([['', 'orders']]);
});

test('a field gets its content through a definition that refers to another, when neither was taken', () => {
  const refer = (ref: string) =>
    ({ type: 'reference', refType: 'model', ref, refIdPath: ['shop', 'block', ref] }) as const;
  const block = { id: 'block', type: 'definitions' as const };
  // The chain runs from the field sum to price and from there to money, and just the last one has
  // a real type.
  const price = field('price', { ...refer('money'), definitionRefs: [['orders', 'sum']] });
  const money = field('money', { type: 'numeric', definitionRefs: [['shop', 'block', 'price']] });
  const right = shop([entity('orders', [field('sum', refer('price'))])], {
    definitions: { ...block, properties: [price, money] },
  });
  const merged = merge(shop([entity('orders', [])], { definitions: { ...block, properties: [] } }), right, {
    'shop/block/price': { resolution: false },
    'shop/block/money': { resolution: false },
  });

  // Replacing the reference by the content of price alone would leave another reference, to money,
  // which is missing as well. The merge has to follow the chain to its end to find numeric.
  expect(merged.collections?.[0]?.properties).toMatchObject([{ id: 'sum', name: 'sum', type: 'numeric' }]);
});

test('where a definition is a field of an entity on one side, what shows it on the other one shows a copy', () => {
  const money = field('money', { type: 'document', properties: [] });
  const shown = { type: 'reference', refType: 'model', ref: 'money', refIdPath: ['shop', 'block', 'money'] } as const;
  const defining = (properties: readonly Field[]) => ({ definitions: { id: 'block', properties } });
  // The field money has one id on both sides, but is a definition in the block on the left and a
  // field of bills on the right.
  const left = shop([entity('orders', [], shown), entity('bills', [])], defining([money]));
  const right = shop([entity('orders', []), entity('bills', [money])], defining([]));
  // Only the reference of orders is decided. The move of money stays undecided and so is made,
  // which takes the target of that reference out of the block.
  const merged = merge(left, right, { orders: { properties: { refPath: 'left', type: 'left' } } });

  const [copy] = merged.definitions?.properties ?? [];
  // The block gets a definition again for orders to refer to, and it names orders as its user. The
  // field in bills remains beside it.
  expect(copy).toMatchObject({ name: 'money', definitionRefs: [['orders']] });
  // The id of the copy is read from the result instead of being written down, since what counts is
  // that the reference leads to it.
  expect(merged.collections).toMatchObject([{ ref: copy?.id }, { properties: [{ id: 'money' }] }]);
});

test('where an internal definition is an ordinary field on the other side, what referred to it has its content', () => {
  const money = field('money', { type: 'numeric' });
  const shown = {
    type: 'reference',
    refType: 'internal',
    ref: 'money',
    refIdPath: ['orders', 'own', 'money'],
  } as const;
  const defining = (properties: readonly Field[]) => ({ definitions: { id: 'own', properties } });
  // On the left, money is an ordinary field of orders. On the right it is in the entity's own
  // block, and sum refers to it there.
  const left = shop([entity('orders', [money], defining([]))]);
  const right = shop([
    entity(
      'orders',
      [field('sum', shown)],
      defining([field('money', { type: 'numeric', definitionRefs: [['orders', 'sum']] })]),
    ),
  ]);
  const [row] = compare(left, right).differences.filter(({ item }) => item.id === 'money');
  // A thing that has changed places has a row for each place, linked by elsewhere. Taking one and
  // turning down the other leaves money as a field only, so the definition behind sum is gone.
  const merged = merge(left, right, { [row!.key]: { resolution: true }, [row!.elsewhere!]: { resolution: false } });

  // Both fields are numeric now: money as it was, and sum with the content that it had only
  // referred to. Their order isn't the point, so the list is sorted.
  expect(merged.collections?.[0]?.properties?.map(({ id, type }) => [id, type]).toSorted()).toEqual([
    ['money', 'numeric'],
    ['sum', 'numeric'],
  ]);
});

test('where a definition is a field of an entity on the other side, a column of a view has its content', () => {
  const money = field('money', { type: 'numeric' });
  const shown = { type: 'reference', refType: 'model', ref: 'money', refIdPath: ['shop', 'block', 'money'] } as const;
  // The three lists fill the places where money or a reference to it can be: the entity bills, the
  // block of definitions, and the view.
  const shopWith = (inBills: readonly Field[], inBlock: readonly Field[], inView: readonly Field[]): Model =>
    shop([entity('orders', []), entity('bills', inBills)], {
      definitions: { id: 'block', properties: inBlock },
      views: [{ id: 'sums', name: 'sums', viewOn: 'orders', properties: inView }],
    });
  const left = shopWith([money], [], []);
  const right = shopWith(
    [],
    [field('money', { type: 'numeric', definitionRefs: [['sums', 'sum']] })],
    [field('sum', shown)],
  );
  const [row] = compare(left, right).differences.filter(({ item }) => item.id === 'money');
  // Keeps money in bills and not in the block, to which the column of the view refers on the
  // right.
  const merged = merge(left, right, { [row!.key]: { resolution: true }, [row!.elsewhere!]: { resolution: false } });

  expect(merged.views?.[0]?.properties).toMatchObject([{ id: 'sum', name: 'sum', type: 'numeric' }]);
  // The column got its content without another money being made anywhere among the entities.
  expect(listFields(merged)).toEqual(['orders', 'bills money']);
});

test('a derived entity with others nested in it has its fields in the order of the chosen side', () => {
  const shown = {
    type: 'reference',
    refType: 'vodaravo',
    ref: 'order',
    refIdPath: ['shop', 'files', 'order'],
  } as const;
  // Only the order of the definition's fields depends on the names. The entity orders and the
  // nested lines are the same on both sides.
  const shopWith = (...names: readonly string[]): Document => ({
    model: shop(
      [
        entity('orders', [], { ...shown, childCollection: ['lines'] }),
        entity('lines', [], { parentCollection: 'orders' }),
      ],
      {
        vodaravoDefinitions: {
          id: 'files',
          properties: [
            {
              id: 'order',
              type: 'object',
              definitionEntityType: 'collection',
              properties: names.map((name) => field(name)),
            },
          ],
        },
      },
    ),
    layout: emptyLayout,
  });
  const sides = { left: shopWith('a', 'b', 'c'), right: shopWith('c', 'a', 'b') };
  const comparison = atOnce(compareModelObjects({ target, ...sides }));

  for (const side of ['left', 'right'] as const) {
    const { model } = atOnce(mergeModels(comparison, takeSide(comparison, side)));
    const names = model.vodaravoDefinitions?.properties?.[0]?.properties?.map(({ name }) => name).join('');
    // The fields are the same three, so the order is all that can go wrong: c stands last on the
    // left and first on the right.
    expect(names).toBe(side === 'left' ? 'abc' : 'cab');
  }
});

test('an entity and a definition that have left the same file keep its fields, each with ids of its own', () => {
  const address = field('address', { type: 'document', properties: [field('city')] });
  const shown = {
    type: 'reference',
    refType: 'external',
    ref: 'address',
    refIdPath: ['shop', 'files', 'address'],
    referenceDiff: { description: 'Own' },
  } as const;
  // Entity and definition are passed in separately, while the file with address is there on both
  // sides.
  const shopWith = (own: Entity, definition: Field): Model =>
    shop([own], {
      definitions: { id: 'block', properties: [definition] },
      externalDefinitions: { id: 'files', properties: [address] },
    });
  // On the left, both show the same field of the file, each with a description of its own. On the
  // right, both have given up the reference for fields of their own.
  const left = shopWith(entity('people', [], shown), field('home', shown));
  const right = shopWith(
    entity('people', [field('name')]),
    field('home', { type: 'document', properties: [field('street')] }),
  );

  const { collections, definitions } = merge(left, right);
  const fields = [collections, definitions?.properties].map((items) => items?.[0]?.properties);
  // Undecided, both keep what they showed, so city is needed twice, in front of the field from the
  // right. The match is by name and leaves the ids open, as two copies can't share one.
  expect(fields).toMatchObject([
    [{ name: 'city' }, { name: 'name' }],
    [{ name: 'city' }, { name: 'street' }],
  ]);
});

test('fields that a container’s key named through another file lose its marks with that key', () => {
  // The mark is on the field in the file, to which the entity only refers. It becomes the entity's
  // own once the content is copied.
  const region = field('region', { shardKey: true, compositeKey: ['shardKey'] });
  const shown = {
    type: 'reference',
    refType: 'external',
    ref: 'file',
    refIdPath: ['shop', 'files', 'file'],
    referenceDiff: { description: 'Own' },
  } as const;
  const shopWith = (orders: Entity, shardKey: readonly object[]): Document => ({
    model: shop([{ ...orders, bucketId: 'sales' }], {
      buckets: [{ id: 'sales', name: 'sales', collectionIds: ['orders'], shardKey } as Container],
      externalDefinitions: { id: 'files', properties: [field('file', { type: 'document', properties: [region] })] },
    }),
    layout: emptyLayout,
  });
  // The path of the key goes from orders through the reference to file and on to region.
  const left = shopWith(entity('orders', [], shown), [{ id: 'row', path: ['orders', 'file', 'region'] }]);
  const right = shopWith(entity('orders', [field('id')]), []);
  const comparison = atOnce(compareModelObjects({ target: shardedTarget, left, right }));
  // The right side's key has no entries, so choosing it leaves no key that names region.
  const { model } = atOnce(mergeModels(comparison, new Map([['sales', { properties: { shardKey: 'right' } }]])));

  // Since orders has fields of its own on the right, region is copied in beside id. Its shardKey
  // has to be false by then, or the field would claim to belong to a key that the container no
  // longer has.
  expect(model.collections?.[0]?.properties).toMatchObject([{ name: 'id' }, { name: 'region', shardKey: false }]);
});

test('a column stays the primary key where the other side’s constraint on it wasn’t taken', () => {
  const id = field('id', { primaryKey: true, required: true });
  const shopWith = (orders: Entity): Document => ({ model: shop([orders]), layout: emptyLayout });
  // The constraint names the column by its id. On the right, the column also has
  // compositePrimaryKey to say that it takes part in it.
  const constraint = { id: 'key', compositePrimaryKey: [{ keyId: 'id', type: 'ascending' }] };
  const left = shopWith(entity('orders', [id]));
  const right = shopWith(
    entity('orders', [{ ...id, compositePrimaryKey: true }, field('note')], { primaryKey: [constraint] }),
  );
  const comparison = atOnce(compareModelObjects({ target: exampleTarget, left, right }));
  // The left side has no constraint, so this choice leaves out the one from the right.
  const { model } = atOnce(mergeModels(comparison, new Map([['orders', { properties: { primaryKey: 'left' } }]])));

  // The mark that belongs to the constraint goes with it, but primaryKey stays, because the left
  // side had set it on the column itself. The field note wasn't decided on and comes in as usual.
  expect(model.collections?.[0]?.properties).toMatchObject([
    { primaryKey: true, required: true, compositePrimaryKey: false },
    { name: 'note' },
  ]);
});

test('boxes stand where the left side has them; what the right side has put in their place makes way', () => {
  // Each box is 200 wide and 100 high and stands at y 0, so two of them overlap exactly when their
  // x values are less than 200 apart.
  const place = (...places: readonly (readonly [id: string, x: number])[]): Document => ({
    model: shop(places.map(([id]) => entity(id, []))),
    layout: { ...emptyLayout, erd: places.map(([id, x]) => ({ id, x, y: 0, width: 200, height: 100 })) },
  });
  const comparison = atOnce(
    compareModelObjects({
      target,
      left: place(['orders', 0], ['bills', 400]),
      right: place(['orders', 900], ['customers', 410], ['places', 1500]),
    }),
  );
  const { erd } = atOnce(mergeModels(comparison, new Map())).layout;

  expect(countOverlaps(erd)).toBe(0);
  // The box of customers is left out, since it has to move and the test doesn't prescribe where
  // to. For orders the left side's 0 beats the right side's 900, and places keeps 1500 because
  // nothing is in its way.
  expect(erd.filter(({ id }) => id !== 'customers').map(({ id, x }) => [id, x])).toEqual([
    ['orders', 0],
    ['bills', 400],
    ['places', 1500],
  ]);
});

test('an edge of a graph comes from the side whose container its relationship has', () => {
  // The relationship and the graph connection share the id 'live' and must name the same
  // container, so one argument sets both.
  const withEdge = (bucketId: string, properties: readonly Field[]): Document => ({
    model: shop([entity('people', []), entity('towns', [])], {
      buckets: [
        { id: 'one', name: 'one' },
        { id: 'two', name: 'two' },
      ],
      relationships: [
        { id: 'live', name: 'live', level: 'entity', bucketId, parentCollection: 'towns', childCollection: 'people' },
      ],
      graphConnections: [{ id: 'live', name: 'live', bucketId, properties }],
    }),
    layout: emptyLayout,
  });
  // The edge differs in its container and in its fields: since is there only on the left.
  const sides = { left: withEdge('one', [field('since')]), right: withEdge('two', []) };
  const comparison = atOnce(compareModelObjects({ target: graphTarget, ...sides }));

  for (const side of ['left', 'right'] as const) {
    const { model } = atOnce(mergeModels(comparison, takeSide(comparison, side)));
    // The whole connection has to match the chosen side. A mix, such as container two with the
    // field since, would be an edge that neither side has.
    expect(model.graphConnections).toEqual(sides[side].model.graphConnections);
  }
});

test('references tell the name that a person has chosen for their definition', () => {
  const withRating = (name: string): Model => {
    const refIdPath = ['shop', 'block', 'rating'];
    const reference = { type: 'reference', refType: 'model', ref: 'rating', refIdPath } as const;
    // The reference holds its target twice, by ids in refIdPath and by name in $ref. Renaming the
    // definition changes only the second, so that is the part which can go stale.
    return shop([entity('films', [field('rated', { ...reference, $ref: `#model/definitions/${name}` })])], {
      definitions: { id: 'block', type: 'definitions', properties: [field('rating', { name })] },
    });
  };
  const left = withRating('code');
  const right = withRating('stars');
  const [renamed] = compare(left, right).differences;

  // Turning down the rename leaves the definition called code.
  const merged = merge(left, right, { [renamed!.key]: { resolution: false } });
  // The $ref of the field has to end in code again, although nothing was decided about the field
  // itself.
  expect(merged.collections).toEqual(left.collections);
});
