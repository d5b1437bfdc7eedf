/*
 * Checks that a decision about one row brings or removes what depends on it. The tests compare two
 * models, apply decideFor to a row and hand the result with that same row to decideDependents. The
 * merged model then shows the outcome or, in the last test, the rows that are still undecided.
 * Decisions are passed from step to step as values, so that a press can start from any earlier
 * state, often from one side taken in everything. Two of the tests compare with a common base,
 * since only that gives them conflicts to answer.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { compareWithBase } from '../../compare/merging/compareWithBase.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import type { Decisions } from '../../compare/visual/comparison.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import { decideFor, takeSide } from '../../compare/visual/decisions.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { withoutItems } from '../../formats/deletion/withoutItems.ts';
import { followNames } from '../../formats/following/followNames.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { shopLayout as layout, shopModel } from '../../testing/exampleShop.ts';
import { showComparison } from '../../testing/shownComparison.ts';
import { isUndecided, listAsked } from './conflicts.ts';
import { otherSide } from './decide.ts';
import { decideDependents } from './dependents.ts';
import { getMergedItem } from './mergedItem.ts';
import { listShownRows, type ShownRow } from './shownRows.ts';
import { confirmUndecided } from './undecided.ts';

/**
 * A column has another id than the field that it refers to, so each has a row of its own:
 * `orders/buyer` for the field, `openOrders/buyer shown` for the column. The refIdPath is where
 * decideDependents reads that the column needs the field.
 */
const column = (id: string): Field => ({
  id: `${id} shown`,
  name: id,
  type: 'reference',
  refType: 'collectionReference',
  ref: id,
  refIdPath: ['orders', id],
});
const withColumns = (...ids: readonly string[]) => [{ ...shopModel.views![0]!, properties: ids.map(column) }];
const [customers, orders] = shopModel.collections!;
const right: Model = { ...shopModel, views: withColumns('orderId', 'buyer') };
/**
 * The left side lacks what hangs together on the right: the field `buyer`, the column that shows
 * it and the relationship. Each is thus a difference that only the right side has.
 */
const left: Model = {
  ...shopModel,
  views: withColumns('orderId'),
  relationships: [],
  collections: [customers!, { ...orders!, properties: orders!.properties!.slice(0, 1) }],
};

test.each([mongoDbTarget, exampleTarget])(
  'the merged column shows what the file will have: relationships and columns go with the fields that they need',
  (target) => {
    const sides = { left: { model: left, layout }, right: { model: right, layout } };
    const comparison = atOnce(compareModelObjects({ target, ...sides }));
    // Works in the same order as the buttons: the row is decided first, because decideDependents
    // reads from the decisions whether the row was taken.
    const press = (decisions: Decisions, key: string, side: 'left' | 'right'): Decisions => {
      const row = comparison.differences.find((each) => each.key === key)!;
      return decideDependents(comparison, decideFor(decisions, [row], side), [row]);
    };
    const expectShown = (decisions: Decisions, expected: readonly string[]): void => {
      const shown = listShownRows(comparison.root, { filter: 'differences', folds: new Map() });
      const keys = ['orders/buyer', 'openOrders/buyer shown', 'places'];
      const present = shown.filter(({ row }) => keys.includes(row.key));
      const { model } = atOnce(mergeModels(comparison, decisions));
      for (const merged of [undefined, model]) {
        // What is shown has to be the same before the merged model is there and after, so both are
        // held against one expectation.
        const isShown = (each: ShownRow) => getMergedItem({ comparison, decisions, merged }, each) !== undefined;
        expect(present.filter(isShown).map(({ row }) => row.key)).toEqual(expected);
      }
      const { collections, views, relationships = [] } = model;
      // Both sides have the first field and the first column, so `slice(1)` leaves only what the
      // decision is about. The lists stand in the order of `keys`: with lengths 1, 1 and 0, the
      // first two keys would stay and `places` would drop out.
      const fields = [collections?.[1], views?.[0]].map((each) => each?.properties?.slice(1) ?? []);
      expect(keys.filter((_, place) => [...fields, relationships][place]?.length)).toEqual(expected);
    };
    const without = press(new Map(), 'orders/buyer', 'left');
    expectShown(without, []);
    // A relationship brings its field back, which comes with its column.
    for (const key of ['orders/buyer', 'places']) {
      // Each press starts from `without` and not from the press before, so either row has to bring
      // all three back by itself.
      expectShown(press(without, key, 'right'), ['orders/buyer', 'openOrders/buyer shown', 'places']);
    }
  },
);

test('a container brings its tables, and what hung on them, back', () => {
  const target = exampleTarget;
  const paths = ['sales', 'customers', 'orders', 'openOrders'].map((id) => [id]);
  const deleted = { model: withoutItems({ target, model: shopModel }, paths), layout };
  const comparison = atOnce(compareModelObjects({ target, left: deleted, right: { model: shopModel, layout } }));
  const row = comparison.differences.find(({ key }) => key === 'sales')!;
  const press = (decisions: Decisions, side: 'left' | 'right'): Decisions =>
    decideDependents(comparison, decideFor(decisions, [row], side), [row]);

  // With the left side taken everywhere, nothing of the container is there, and whatever the next
  // press yields comes from that press alone.
  const gone = press(takeSide(comparison, 'left'), 'left');
  expect(atOnce(mergeModels(comparison, gone)).model.relationships).toEqual([]);
  // The left side lacks `sales`, so its children count as decided with it. That is how one press
  // on the container reaches both tables and the relationship between them.
  const { collections, relationships } = atOnce(mergeModels(comparison, press(gone, 'right'))).model;
  expect({ collections, relationships }).toMatchObject({
    collections: [{ id: 'customers' }, { id: 'orders' }],
    relationships: [{ id: 'places' }],
  });
});

/**
 * The last statement is left open on purpose: the old script closes it with `);`, and the current
 * one adds `price` before it does.
 */
const tables = `
  CREATE SCHEMA old; CREATE TABLE old.goods (id int PRIMARY KEY`;
/**
 * `sold` joins a table of one schema to a table of the other, and the view reads both. `notes`
 * needs nothing but its schema, which shows whether `shop` comes without the rest of its tables.
 */
const ofRight = `${tables}, price int);
  CREATE SCHEMA shop; CREATE TABLE shop.lines (id int PRIMARY KEY, goods int CONSTRAINT sold REFERENCES old.goods(id));
  CREATE TABLE shop.notes (id int);
  CREATE VIEW shop.prices AS SELECT lines.id, goods.price FROM shop.lines JOIN old.goods ON lines.goods = goods.id;`;

test.each([
  ['price', ['old.goods: id, price']],
  ['notes', ['old.goods: id', 'shop.notes: id']],
  ['lines', ['old.goods: id', 'shop.lines: id, goods', 'sold']],
  ['sold', ['old.goods: id', 'shop.lines: id, goods', 'sold']],
  ['prices', ['old.goods: id, price', 'shop.lines: id, goods', 'sold', 'shop.prices: id, price']],
])('what %s can’t be without comes along where all else was left out', async (name, expected) => {
  const [old, current] = await Promise.all([`${tables});`, ofRight].map((script) => modelOfDdl(script)));
  const sides = { left: { model: old!, layout }, right: { model: current!, layout } };
  const options = { matching: 'businessName' } as const;
  const comparison = atOnce(compareModelObjects({ target: exampleTarget, ...sides, options }));
  // Tables are found by their collectionName, fields and relationships by their name. The first
  // row that has either is pressed.
  const row = comparison.differences.find(({ item }) => [item.name, item.collectionName].includes(name))!;
  const press = (decisions: Decisions, side: 'left' | 'right'): Decisions =>
    decideDependents(comparison, decideFor(decisions, [row], side), [row]);
  // The left side alone gives `old.goods: id`. All that an expected outline has beyond this came
  // along with the one row.
  const taken = press(takeSide(comparison, 'left'), 'right');

  const { model } = atOnce(mergeModels(comparison, taken));
  const { buckets, collections = [], relationships = [], views = [] } = model;
  const outline = ({ bucketId, properties = [], ...item }: TreeItem): string =>
    `${buckets!.find(({ id }) => id === bucketId)?.name}.${getObjectName(item)}: ${properties.map((each) => each.name).join(', ')}`;
  // The order is tables, relationships, views, and the expected lists depend on it. Relationships
  // without a childCollection are passed over.
  expect([
    ...collections.map(outline),
    ...relationships.flatMap(({ childCollection, name }) => (childCollection ? name : [])),
    ...views.map(outline),
  ]).toEqual(expected);
  // A schema that only came for a table goes with that again.
  const again = atOnce(mergeModels(comparison, press(taken, 'left'))).model;
  // Taking `notes` marked `shop` as brought. Once `notes` is left out again, no child of `shop` is
  // taken, so its resolution turns to false.
  if (name === 'notes') expect(again.buckets?.map((bucket) => bucket.name)).toEqual(['old']);
});

test('a view needs what the query reads that is taken for it, and not that of the other side', async () => {
  const target = exampleTarget;
  const script = 'CREATE TABLE a (id int); CREATE TABLE b (id int, total int);';
  const model = await modelOfDdl(`${script} CREATE VIEW v AS SELECT a.id, b.total FROM a JOIN b ON b.id = a.id;`);
  const b = model.collections!.find(({ collectionName }) => collectionName === 'b')!;
  const without = followNames({ target, model: withoutItems({ target, model }, [[b.id]]), before: model });
  // Fields with a ref keep their name here, so that `total` becomes `sum` in the table itself.
  // followNames then gets the models from before and after.
  const renamed = mapFields(model, (field) =>
    field.name === 'total' && !field.ref ? { ...field, name: 'sum' } : field,
  );
  const followed = followNames({ target, model: renamed, before: model });
  const filter = (query: unknown): string => `${String(query)} WHERE b.sum > 0`;
  // This side's query reads `b` in its condition as well, while the other side has no such table.
  const other = {
    ...followed,
    views: followed.views!.map((view) => ({ ...view, selectStatement: filter(view.selectStatement) })),
  };
  const [one, another] = [without, other].map((each) => ({ model: each, layout }));
  // Each has written another query.
  const views = model.views!.map((view) => ({ ...view, selectStatement: 'SELECT a.id FROM a' }));
  // `side` is in both passes the one where the model without `b` stands. Swapping the models shows
  // that the outcome doesn't depend on left or right.
  for (const [side, sides] of [
    ['left', { left: one!, right: another! }],
    ['right', { left: another!, right: one! }],
  ] as const) {
    const base = { model: { ...model, views }, layout };
    const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, base));
    const rows = comparison.differences.filter(({ isConflict }) => isConflict);
    expect(rows).toHaveLength(2);
    const file = { startingDecisions: decisions, proposals: decisions };
    const decided = rows.reduce((before, row) => {
      // listAsked gets the decisions from before this row is answered, while the answer itself is
      // passed on to the next row.
      const next = decideFor(before, [row], side, (each) => listAsked({ ...file, decisions: before }, each));
      return decideDependents(comparison, next, [row]);
    }, decisions);
    const { collections } = atOnce(mergeModels(comparison, decided)).model;
    // If the needs of the view were read from the query that wasn't taken, `b` would be brought
    // back and listed here.
    expect(collections!.map(({ collectionName }) => collectionName)).toEqual(['a']);
  }
});

test('a field is in one place after each click, and in the same one again after a click that is taken back', () => {
  const home = (...ids: readonly string[]) =>
    field('home', 'document', { properties: ids.map((id) => field(id, 'string')) });
  const before = modelOf([entity('people', [home('road', 'zip')])]);
  // Two moves cross here: `home` goes from `people` to `homes` and takes `road` along, while `zip`
  // leaves `home` for `codes`.
  const after = modelOf([
    entity('people', []),
    entity('homes', [home('road')]),
    entity('codes', [field('zip', 'string')]),
  ]);
  for (const [one, other] of [
    [before, after],
    [after, before],
  ] as const) {
    const sides = { left: { model: one, layout }, right: { model: other, layout } };
    const comparison = atOnce(compareModelObjects({ target: mongoDbTarget, ...sides }));
    const listPlaces = (decisions: Decisions) => {
      const places: (readonly [string, string])[] = [];
      mapFields(atOnce(mergeModels(comparison, decisions)).model, (each, { parent }) => {
        places.push([each.id, parent.id]);
        return each;
      });
      // Sorted pairs give the keys a fixed order, which the comparison with a plain list of ids
      // below relies on.
      return Object.fromEntries(places.toSorted());
    };
    // Tries each row with each side, and goes on from every result until `clicks` is used up. With
    // three rows and two clicks, that would be 6 first presses and 36 second ones. Branches can
    // start from the same decisions because decideDependents returns a new map.
    const visit = (decisions: Decisions, clicks: number): void => {
      for (const row of comparison.differences)
        for (const side of ['left', 'right'] as const) {
          const press = (given: Decisions, taken: 'left' | 'right'): Decisions =>
            decideDependents(comparison, decideFor(given, [row], taken), [row]);
          const pressed = press(decisions, side);
          const places = listPlaces(pressed);
          expect(Object.keys(places)).toEqual(['home', 'road', 'zip']);
          // Pressing the other side and then this one again must lead back to the same places,
          // although the detour may have decided other rows too.
          expect(listPlaces(press(press(pressed, otherSide[side]), side))).toEqual(places);
          if (clicks > 1) visit(pressed, clicks - 1);
        }
    };
    visit(new Map(), 2);
  }
});

test('a question about the place of a field names both, and an answer is one for both of its rows, whichever a person clicks', () => {
  const shopWith = (name: string, isMoved = false) => {
    // The field keeps its id and changes only its name and its table: index 1 where it is moved,
    // index 0 otherwise.
    const columns = isMoved ? [[], [field('city', 'string', { name })]] : [[field('city', 'string', { name })], []];
    return { model: modelOf(columns.map((each, index) => entity(`table ${index}`, each))), layout };
  };
  // Both sides rename `city`, and the left one also moves it, so one question concerns two rows:
  // the old place and the new one.
  const sides = { left: shopWith('town', true), right: shopWith('place') };
  const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, ...sides }, shopWith('city')));
  const asked = comparison.differences.filter(({ isConflict }) => isConflict);
  expect(asked).toHaveLength(2);
  const { dispatch, getState } = showComparison({ comparison, decisions });
  // Not awaited, since nobody answers the dialog here: its request is read while it is open.
  void dispatch(confirmUndecided);
  expect(getState().dialogs.at(-1)?.request).toMatchObject({
    message: expect.stringMatching(/:\n\ntable 0\.place \/ table 1\.town$/),
  });
  for (const row of asked) {
    for (const side of ['left', 'right'] as const) {
      const decided = decideDependents(comparison, decideFor(decisions, [row], side), [row]);
      const file = { decisions: decided, startingDecisions: decisions, proposals: decisions };
      // Answering either row with either side has to settle both, so no row may be left open.
      expect(asked.filter((each) => isUndecided(file, each))).toEqual([]);
    }
  }
});
