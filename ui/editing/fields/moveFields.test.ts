/*
 * Checks what goes along when fields are dropped into another owner: indexes, constraints,
 * relationships and views follow if they can, and what can't is named to the person or marked as
 * lost. The first tests compare a generated DDL script, the later ones the model itself. Where a
 * question is expected, the test waits for the dialog, as the change comes only after its answer.
 */
import { expect, test } from 'vitest';
import { builtInRegistry, setConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { modelOfDdl, writeDdl } from '../../../testing/exampleDdl.ts';
import { entity, field, modelOf, referTo } from '../../../testing/documentModels.ts';
import { exampleTarget } from '../../../testing/examplePlugin.ts';
import { emptyLayout } from '../../../model/layout.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { cutPasteDroppedFields } from './moveFields.ts';

const targets = setConfigsByTarget(builtInRegistry, exampleTarget);

/**
 * The names clash on purpose: products and customers both have id and price, so a moved column has
 * to be renamed and the texts of checks and views must follow. This is a promise that all rows of
 * the table below await. Each opens its own store on the model, and edits must leave the model
 * itself unchanged.
 */
const shop = modelOfDdl(`
CREATE TABLE products (id int PRIMARY KEY, name varchar(10), price int, vat int,
  CONSTRAINT cheap CHECK (price < 9), CONSTRAINT taxed CHECK (vat < price));
CREATE TABLE customers (id int PRIMARY KEY, price int, city varchar(10), zip varchar(10), CONSTRAINT place UNIQUE (city, zip));
CREATE INDEX by_place ON customers (zip, city) WHERE city <> '';
CREATE TABLE places (country varchar(10));
CREATE TABLE lines (id int REFERENCES products (id), place int, nr int, PRIMARY KEY (place, nr));
CREATE TABLE shops (city varchar(10), zip varchar(10), CONSTRAINT home FOREIGN KEY (city, zip) REFERENCES customers (city, zip));
CREATE VIEW both AS SELECT p.price, c.city FROM products p JOIN customers c ON c.id = p.id WHERE p.price > 3;
CREATE VIEW taxes AS SELECT c.*, p.vat, p.vat * 2 AS twice FROM products p JOIN customers c ON c.id = p.id;
`);

/**
 * A fresh store for each test, with an empty layout and the example target among the built-in
 * ones.
 */
const open = (model: Model) =>
  createWindowStore({
    services: {} as WindowServices,
    isChecked: true,
    preloadedState: { mainModel: model, layout: emptyLayout, targets },
  });

// Each row gives the columns to move, the table they go to, lines that the script must contain
// afterwards, and the names that the question must end with. Where the last is undefined, no
// question may appear.
test.each<[string, string, readonly string[], string | undefined]>([
  [
    'customers.city customers.zip',
    'places',
    [
      'CONSTRAINT [place] UNIQUE ([city], [zip])',
      'CREATE INDEX [by_place] ON [dbo].[places] ([zip], [city])',
      "WHERE city <> ''",
      'CONSTRAINT [home] FOREIGN KEY ([city], [zip]) REFERENCES [dbo].[places] ([city], [zip])',
      'AS SELECT p.price FROM products p JOIN customers c ON c.id = p.id WHERE p.price > 3',
    ],
    'both, taxes',
  ],
  [
    'products.price',
    'customers',
    [
      'CONSTRAINT [cheap] CHECK (price_1 < 9)',
      'AS SELECT c.price_1 AS price, c.city FROM products p JOIN customers c ON c.id = p.id WHERE c.price_1 > 3',
    ],
    'products: taxed',
  ],
  // A star shows it there.
  [
    'products.vat',
    'customers',
    ['[price] INT,', 'AS SELECT c.*, c.vat * 2 AS twice FROM products p JOIN customers c ON c.id = p.id'],
    'products: taxed',
  ],
  [
    'customers.zip',
    'products',
    ['-- CREATE INDEX [by_place] ON [dbo].[customers] ([city])'],
    'customers: by_place, customers: place, home, taxes',
  ],
  [
    'shops.city shops.zip',
    'places',
    ['CONSTRAINT [home] FOREIGN KEY ([city], [zip]) REFERENCES [dbo].[customers] ([city], [zip])'],
    undefined,
  ],
  ['products.id', 'customers', ['[id_1] INT,'], 'fk_products_id_to_lines_id, both'],
  ['lines.place lines.nr', 'places', ['PRIMARY KEY CLUSTERED ([place], [nr])'], undefined],
  ['lines.place lines.nr', 'customers', ['[place] INT,', '[nr] INT,'], 'lines: place, nr'],
])('%s goes to %s with all that names nothing else', async (moved, to, lines, left) => {
  const model = await shop;
  const { dispatch, getState } = open(model);
  // Turns a readable name into a path of ids. "customers.zip" gives table and column, while
  // "places" has no column to match and gives the path of the table alone.
  const find = (name: string): IdPath => {
    const [table, column] = name.split('.');
    const entity = model.collections!.find((each) => each.collectionName === table)!;
    return [entity.id, ...entity.properties!.flatMap((each) => (each.name === column ? each.id : []))];
  };
  // No losses are given, so the default applies, which is to ask first.
  dispatch(cutPasteDroppedFields({ paths: moved.split(' ').map(find), targetPath: find(to) }));
  // The names are compared up to the end of the message, so one name too many or in another order
  // fails too.
  expect(getState().dialogs.map(({ request }) => (request as { message: string }).message)).toEqual(
    left ? [expect.stringMatching(new RegExp(`: ${left}$`))] : [],
  );
  // Rows without a question have no dialog to answer and have moved already. For the others the
  // move starts after the answer resolves a promise, so the test waits until the state holds
  // another model.
  getState().dialogs[0]?.answer('move');
  await expect.poll(() => getState().mainModel === model).toBe(false);
  // The script is cut at line breaks, with one leading tab dropped. The expected lines may stand
  // anywhere in it, but each must match as a whole.
  expect((await writeDdl(getState().mainModel)).split(/\n\t?/)).toEqual(expect.arrayContaining([...lines]));
});

test('so do the indexes of collections', () => {
  // Both indexes have the same key and name and differ only in their filter. The filter decides
  // whether everything an index needs lies within the moved field.
  const index = (id: string, filter: string) => ({
    id,
    name: 'index',
    key: [{ keyId: 'city', type: 'ascending' }],
    partialFilterExpression: `{"${filter}":"active"}`,
  });
  const address = field('address', 'document', { properties: [field('city', 'string'), field('status', 'string')] });
  const users = entity('users', [field('kind', 'string'), address], {
    indexes: [index('whole', 'address.status'), index('torn', 'kind')],
  });
  // The target already has a field named address and an index named index, so both of the arriving
  // names are taken.
  const places = entity('places', [field('own address', 'string', { name: 'address' })], {
    indexes: [{ id: 'own', name: 'index', key: [] }],
  });
  const { dispatch, getState } = open(modelOf([users, places]));
  dispatch(cutPasteDroppedFields({ paths: [['users', 'address']], targetPath: ['places'], losses: 'known' }));
  // The index whose filter names address.status goes along, and its filter follows the new name
  // address_1. The one that filters by kind stays, since kind does, and loses its key.
  expect(getState().mainModel.collections).toMatchObject([
    { indexes: [{ id: 'torn', key: [] }] },
    { indexes: [{ id: 'own' }, { name: 'index_1', partialFilterExpression: '{"address_1.status":"active"}' }] },
  ]);
});

test('an index on what a use of a definition shows goes with that use, and back, or is named', async () => {
  const address = field('address', 'document', { properties: [field('zip', 'string')] });
  const uses = [referTo('address', 'shipTo'), referTo('address', 'billTo')];
  const path = ['orders', 'billTo', 'address', 'zip'];
  // The three cases: all of its keys belong to billTo, one of two does, or none. The last has no
  // path and so means shipTo, the first use, which doesn't move.
  const indexes = [
    { id: 'whole', name: 'whole', key: [{ keyId: 'zip', path, type: 'ascending' }] },
    { id: 'torn', name: 'torn', key: [{ keyId: 'nr' }, { keyId: 'zip', path }] },
    { id: 'other', name: 'other', key: [{ keyId: 'zip' }] },
  ];
  const model = modelOf([entity('orders', [field('nr', 'string'), ...uses], { indexes }), entity('people', [])], {
    definitions: { id: 'definitions', type: 'definitions', properties: [address] },
  });
  const { dispatch, getState } = open(model);
  // The owner is a parameter because the same field is moved there and back.
  const move = (owner: string, place: string, losses: 'ask' | 'known') =>
    dispatch(cutPasteDroppedFields({ paths: [[owner, 'billTo']], targetPath: [place], losses }));
  // The question names the torn index but not the one on the other use. It is left unanswered, so
  // the model is still unchanged for the next move.
  move('orders', 'people', 'ask');
  await expect.poll(() => JSON.stringify(getState().dialogs)).toContain('orders: torn');
  expect(JSON.stringify(getState().dialogs)).not.toContain('other');

  move('orders', 'people', 'known');
  const [whole, torn, other] = indexes;
  // In the index that stays, the missing key keeps its place as a lost one. In the one that went,
  // only the first id of the path changes, from orders to people.
  expect(getState().mainModel.collections).toMatchObject([
    { indexes: [{ id: 'torn', key: [{ keyId: 'nr' }, { isLost: true }] }, other] },
    { indexes: [{ id: 'whole', key: [{ keyId: 'zip', path: ['people', ...path.slice(1)] }] }] },
  ]);
  // On the way back the whole index gets its old path again and comes last. The torn one is still
  // there.
  move('people', 'orders', 'known');
  expect(getState().mainModel.collections).toMatchObject([{ indexes: [{ id: torn!.id }, other, whole] }, {}]);
});

test('a relationship between whole tables doesn’t follow columns that become definitions', () => {
  const columns = [field('buyer', 'string'), field('city', 'string')];
  // It joins entities but also names a column on either side. The moved buyer is its child field.
  const bought = {
    id: 'bought',
    name: 'bought',
    level: 'entity' as const,
    parentCollection: 'people',
    parentField: [['people', 'id']],
    childCollection: 'orders',
    childField: [['orders', 'buyer']],
  };
  const { dispatch, getState } = open(
    modelOf([entity('people', [field('id', 'string')]), entity('orders', columns)], {
      relationships: [bought],
      definitions: { id: 'definitions', type: 'definitions', properties: [] },
    }),
  );
  const paths = columns.map(({ id }) => ['orders', id]);
  // Definitions are no table that could be an end of the relationship. So it stays with orders and
  // merely loses its child field.
  dispatch(cutPasteDroppedFields({ paths, targetPath: ['model', 'definitions'], losses: 'known' }));
  expect(getState().mainModel.relationships).toMatchObject([{ childCollection: 'orders', childField: [] }]);
});

test('an index of a table that stands for another file’s lacks a column that becomes a definition', () => {
  const address = field('address', 'document', { properties: [field('zip', 'string'), field('city', 'string')] });
  // The paths start at homes, though the fields themselves stand in the external definition that
  // homes refers to.
  const key = ['zip', 'city'].map((keyId) => ({ keyId, path: ['homes', 'address', keyId] }));
  const homes = entity('homes', [], {
    type: 'reference',
    refType: 'external',
    ref: 'address',
    refIdPath: ['model', 'files', 'address'],
    indexes: [{ id: 'i', name: 'i', key }],
  });
  const { dispatch, getState } = open(
    modelOf([homes], {
      definitions: { id: 'definitions', type: 'definitions', properties: [] },
      externalDefinitions: { id: 'files', type: 'definitions', properties: [address] },
    }),
  );
  // Dropping zip takes it out of the external definition. The state is read right after this, so
  // the move must go through without a question.
  dispatch(cutPasteDroppedFields({ paths: [['homes', 'address', 'zip']], targetPath: ['model', 'definitions'] }));
  expect(getState().mainModel.definitions?.properties).toHaveLength(1);
  // Only the key for zip is marked as lost. The one for city keeps its place and its path.
  expect(getState().mainModel.collections).toMatchObject([{ indexes: [{ key: [{ isLost: true }, key[1]] }] }]);
});

test('an index of a bucket goes on with a field that another kind of documents has now', () => {
  const [orders, hotels] = ['orders', 'hotels'].map((id) => entity(id, [field(`${id} city`, 'string')]));
  // The index belongs to the bucket, not to a collection, and names its field by path alone. Both
  // collections are in that bucket, so the index can stay where it is.
  const indexes = [{ id: 'i', indxName: 'i', indxKey: [{ path: ['orders', 'orders city'], type: 'ascending' }] }];
  const buckets = [{ id: 'sales', name: 'sales', collectionIds: ['orders', 'hotels'], indexes }];
  const { dispatch, getState } = open(modelOf([orders!, hotels!], { appTarget: 'COUCHBASE', buckets }));
  dispatch(cutPasteDroppedFields({ paths: [['orders', 'orders city']], targetPath: ['hotels'] }));
  // Only the first id of the path changes, to that of the new collection.
  expect(getState().mainModel.buckets).toMatchObject([
    { indexes: [{ indxKey: [{ path: ['hotels', 'orders city'] }] }] },
  ]);
});
