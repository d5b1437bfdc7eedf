/*
 * Runs the discovery on small models that are written as text, and compares the guesses with
 * expected lines of text. The function modelOf builds a model, discover starts the detection with
 * defaults, and outline turns the result into strings such as "key users.id" or "posts.author_id >
 * users.id". What the text can't express, such as nested fields or ratios of distinct values, is
 * added through withFields. The last group hands the guesses to applyDiscovery and checks the
 * changed model.
 */
import { describe, expect, test } from 'vitest';
import { createBreather } from '../../common/breathe.ts';
import { dynamoDbTarget, jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { findFaults } from '../../testing/invariants.ts';
import { getItemByPath } from '../navigation.ts';
import { applyDiscovery } from './applyDiscovery.ts';
import { detectRelationshipsBySchema, type DiscoveryRequest } from './discoverRelationships.ts';

/** A table a line. A column is of the usual type unless it says otherwise; `*` marks a primary key. */
const modelOf = (text: string, usualType = 'int'): Model => ({
  id: 'model',
  appTarget: '',
  modelName: 'Example',
  collections: text.split('\n').map((line) => {
    // The tables in the template strings are indented, so without trimming the first word would be
    // empty and the table would lose its id.
    const [id = '', ...columns] = line.trim().split(' ');
    const properties = columns.map((column): Field => {
      // From "sku:varchar*" come the name "sku", the type "varchar" and a primary key. From
      // "shop_no" come the name and the usual type.
      const [name = '', type = usualType] = column.replace('*', '').split(':');
      return { id: `${id}.${name}`, name, type, ...(column.includes('*') && { primaryKey: true }) };
    });
    const [collectionName = '', bucketId] = id.split('@');
    return { id, collectionName, properties, ...(bucketId && { bucketId }) };
  }),
});

/**
 * The additions are spread last, so a test can replace the target or the chosen entities. By
 * default, every entity of the model is chosen.
 */
const discover = (model: Model, more: Partial<DiscoveryRequest> = {}) =>
  detectRelationshipsBySchema({
    target: exampleTarget,
    model,
    entityIds: new Set(model.collections?.map(({ id }) => id)),
    breathe: createBreather(),
    ...more,
  });

/**
 * Keys come first, then relationships, each in the order of discovery. As the tests compare whole
 * lists, they also fail when the order changes or when there is a guess too many.
 */
const outline = async (model: Model, more?: Partial<DiscoveryRequest>) => {
  const { primaryKeys, relationships } = await discover(model, more);
  // Shows the last id of each path, so a composite key becomes "key lines.order_id lines.line_no",
  // and a nested field appears without the fields around it.
  const list = (paths: Parameters<typeof getFieldPaths>[0]) =>
    getFieldPaths(paths)
      .map((path) => path.at(-1))
      .join(' ');
  return [
    ...primaryKeys.map(({ paths }) => `key ${list(paths)}`),
    ...relationships.map(({ childField, parentField }) => `${list(childField)} > ${list(parentField)}`),
  ];
};

// Each case has a title, its tables and the full list of expected guesses. A column that is
// missing from the list matters as much as one that is in it: posts.stripe_id, for example, must
// lead nowhere. Tables whose key is marked with an asterisk get no "key" line, since nothing is
// left to guess there.
test.each([
  [
    'plural tables with bare ids, roles, and a table that joins two',
    `users id name:varchar manager_id
     categories id parent_id
     posts id author_id category_id views paid stripe_id
     comments id post_id parent_comment_id
     post_categories post_id category_id
     friendships user1_id user2_id
     settings theme:varchar size`,
    [
      'key users.id',
      'key categories.id',
      'key posts.id',
      'key comments.id',
      'key post_categories.post_id post_categories.category_id',
      'key friendships.user1_id friendships.user2_id',
      'users.manager_id > users.id',
      'categories.parent_id > categories.id',
      'posts.author_id > users.id',
      'posts.category_id > categories.id',
      'comments.post_id > posts.id',
      'comments.parent_comment_id > comments.id',
      'post_categories.post_id > posts.id',
      'post_categories.category_id > categories.id',
      'friendships.user1_id > users.id',
      'friendships.user2_id > users.id',
    ],
  ],
  [
    'keys that are called after their tables, and are handed down',
    `Party PartyID
     Employee PartyID HireDate:date
     EmployeePayHistory PartyID Rate:money StartDate:date
     OrderHeader OrderID SoldToPartyID
     OrderLine OrderID LineNumber Quantity
     Delivery DeliveryID OrderID LineNumber`,
    [
      'key Party.PartyID',
      'key Employee.PartyID',
      'key EmployeePayHistory.PartyID EmployeePayHistory.StartDate',
      'key OrderHeader.OrderID',
      'key OrderLine.OrderID OrderLine.LineNumber',
      'key Delivery.DeliveryID',
      'Employee.PartyID > Party.PartyID',
      'EmployeePayHistory.PartyID > Employee.PartyID',
      'OrderHeader.SoldToPartyID > Party.PartyID',
      'OrderLine.OrderID > OrderHeader.OrderID',
      'Delivery.OrderID > OrderHeader.OrderID',
      'Delivery.OrderID Delivery.LineNumber > OrderLine.OrderID OrderLine.LineNumber',
    ],
  ],
  [
    'short forms, prefixes and words without gaps',
    `tbl_department id
     customer c_custkey c_name:varchar c_deptid
     orders o_orderkey o_custkey o_total:money`,
    [
      'key tbl_department.id',
      'key customer.c_custkey',
      'key orders.o_orderkey',
      'customer.c_deptid > tbl_department.id',
      'orders.o_custkey > customer.c_custkey',
    ],
  ],
  [
    'names that are shortened word by word or to their initials, and a table that joins three',
    `purchase_orders id* cost_ctr_id
     cost_centers id*
     items id* ext_id
     receipts po_id item_id cc_id amount`,
    [
      'key receipts.po_id receipts.item_id receipts.cc_id',
      'purchase_orders.cost_ctr_id > cost_centers.id',
      'receipts.po_id > purchase_orders.id',
      'receipts.item_id > items.id',
      'receipts.cc_id > cost_centers.id',
    ],
  ],
  [
    'roles that stand behind',
    `address id_address*
     cart id_cart id_address_delivery addressIdOld address_id_type`,
    ['key cart.id_cart', 'cart.id_address_delivery > address.id_address', 'cart.addressIdOld > address.id_address'],
  ],
  [
    'natural keys, and what only looks like a foreign key',
    `countries code:char* name:varchar
     products sku:varchar*
     shops id* shop_no country_code:char country:varchar product_count
     stock id* sku:varchar shop_id:varchar`,
    ['shops.country_code > countries.code', 'stock.sku > products.sku'],
  ],
  [
    'of two namesakes, the one in the same container or with the same prefix',
    `users@a id*
     users@b id*
     posts@b id* user_id
     cms_system system_id*
     pay_system system_id*
     pay_order order_id* system_id`,
    ['posts@b.user_id > users@b.id', 'pay_order.system_id > pay_system.system_id'],
  ],
])('%s', async (_, tables, expected) => {
  expect(await outline(modelOf(tables))).toEqual(expected);
});

/**
 * Entities other than the chosen one are passed on as the same objects. The chosen one must have
 * properties.
 */
const withFields = (model: Model, entityId: string, change: (fields: readonly Field[]) => readonly Field[]): Model => ({
  ...model,
  collections: model.collections!.map((each) =>
    each.id === entityId ? { ...each, properties: change(each.properties!) } : each,
  ),
});

test('documents refer from inside of arrays and objects, and to the id that fits', async () => {
  // The products have two candidates, the marked _id of type objectId and an id of type string.
  // The nested product.id is a string, so it is expected to lead to the second one, although that
  // isn't the key.
  const flat = modelOf('users _id*\n tags _id*\n products _id* id:string\n posts _id* user', 'objectId');
  const model = withFields(flat, 'posts', (fields) => [
    ...fields,
    { id: 'tags', name: 'tags', type: 'array', properties: [{ id: 'tags[]', type: 'objectId', arrayItem: true }] },
    { id: 'p', name: 'product', type: 'document', properties: [{ id: 'product.id', name: 'id', type: 'string' }] },
  ]);

  expect(await outline(model, { target: mongoDbTarget })).toEqual([
    'posts.user > users._id',
    'tags[] > tags._id',
    'product.id > products.id',
  ]);
});

test('a column goes to the id that it names, though another is marked as the key', async () => {
  // The marked key of the stores is keeper_id, yet customers.store_id has to find the unmarked
  // store_id.
  const model = modelOf('stores store_id keeper_id*\n customers id* store_id', 'numeric');
  expect(await outline(model, { target: mongoDbTarget })).toEqual(['customers.store_id > stores.store_id']);
});

// The first column gets the share from the case, the second 0.6 in both. With 1, visit_id is
// enough as a key; with 0.4 neither column is distinct alone, so both together are expected.
test.each([
  [1, ['key visits.visit_id']],
  [0.4, ['key visits.visit_id visits.step']],
])('a column of which the share %d is distinct gives %j', async (uniqueRatio, expected) => {
  const model = withFields(modelOf('visits visit_id step'), 'visits', (fields) =>
    fields.map((field, place) => ({
      ...field,
      discoveryRelationshipsMeta: { uniqueRatio: [uniqueRatio, 0.6][place] },
    })),
  );
  expect(await outline(model)).toEqual(expected);
});

test('only chosen entities count, and an import builds on no key that it doesn’t set', async () => {
  const model = modelOf('shops id*\n users id\n orders id shop_id user_id');
  // Neither shops nor users are chosen. Even with other parents allowed, only shop_id finds one,
  // because shops.id is already marked. The id of the users is unmarked and would not become a
  // key, so user_id stays without a relationship.
  const entityIds = new Set(['orders']);

  expect(await outline(model, { entityIds })).toEqual(['key orders.id']);
  expect(await outline(model, { entityIds, withOtherParents: true })).toEqual([
    'key orders.id',
    'orders.shop_id > shops.id',
  ]);
});

describe('with all guesses taken', () => {
  // The second table is expected to get a key of two columns, which shows how a target stores a
  // composite key.
  const shop = 'orders id\n lines order_id line_no';
  // Takes the guesses whatever their probability. The paths of all keys go into one flat list,
  // which applyDiscovery groups by entity again.
  const takeAll = async (target: TargetConfigs, model: Model) => {
    const { primaryKeys, relationships } = await discover(model, { target });
    const keyPaths = primaryKeys.flatMap(({ paths }) => paths);
    return applyDiscovery({ target, model, keyPaths, relationships, breathe: createBreather() });
  };

  // The last value of a case lists the marks of order_id and line_no, in this order. For DynamoDB
  // the order decides which column is the partition key and which the sort key.
  test.each([
    ['the example plugin', exampleTarget, 'int', [{ compositePrimaryKey: true }, { compositePrimaryKey: true }]],
    ['JSON', jsonTarget, 'number', [{ primaryKey: true }, { primaryKey: true }]],
    ['MongoDB', mongoDbTarget, 'numeric', [{ primaryKey: true }, { primaryKey: true }]],
    ['DynamoDB', dynamoDbTarget, 'number', [{ partitionKey: true }, { sortKey: true }]],
  ])('%s has keys in its own way, and nothing is left to find', async (_, target, type, properties) => {
    const model = await takeAll(target, modelOf(shop, type));
    const erd = model.collections!.map(({ id }) => ({ id, x: 0, y: 0, width: 1, height: 1 }));

    expect(model.collections?.[1]).toMatchObject({ properties });
    // Exactly one relationship is expected, and without the probability that its guess carried.
    expect(model.relationships).toEqual([expect.not.objectContaining({ probability: expect.anything() })]);
    expect(findFaults(model, { erd, buckets: [], decorativeSymbols: [] }, target)).toEqual([]);
    // A second discovery on the result must find nothing, so applied keys and relationships have
    // to be recognized as existing ones.
    expect(await outline(model, { target })).toEqual([]);
  });

  test('a constraint that waits for its fields gets them', async () => {
    const { collections: [orders, lines] = [], ...rest } = modelOf(shop);
    // This constraint has an id and a name but no columns yet. It must be filled in place: the id
    // and the name stay, and no second constraint appears beside it.
    const waiting = { ...lines!, primaryKey: [{ id: 'row', constraintName: 'pk_lines' }] };
    const model = await takeAll(exampleTarget, { ...rest, collections: [orders!, waiting] });

    expect(model.collections?.[1]?.primaryKey).toMatchObject([
      {
        id: 'row',
        constraintName: 'pk_lines',
        compositePrimaryKey: [{ keyId: 'lines.order_id' }, { keyId: 'lines.line_no' }],
      },
    ]);
  });

  test('a polyglot entity keeps its key among its differences', async () => {
    const { collections: [orders, lines] = [], ...rest } = modelOf(shop);
    const definition = { id: 'definition', name: 'lines', type: 'object', properties: lines!.properties! };
    // The reference has no properties of its own. Its fields come from the definition that its ref
    // names.
    const reference: Entity = {
      id: 'lines',
      collectionName: 'lines',
      type: 'reference',
      refType: 'vodaravo',
      ref: 'definition',
    };
    const vodaravoDefinitions = { id: 'block', properties: [definition] };
    const model = await takeAll(exampleTarget, { ...rest, collections: [orders!, reference], vodaravoDefinitions });

    // The definition block must remain the same object, not merely an equal one, as the key may
    // only be stored at the reference.
    expect(model.vodaravoDefinitions).toBe(vodaravoDefinitions);
    expect(model.collections?.[1]?.referenceDiff?.['primaryKey']).toMatchObject([{ compositePrimaryKey: [{}, {}] }]);
    // Read through the reference, the field does show the key, which proves that the difference is
    // applied on top of the definition.
    expect(getItemByPath(model, ['lines', 'definition', 'lines.order_id'])).toMatchObject({ primaryKey: true });
    expect(await outline(model)).toEqual([]);
  });
});
