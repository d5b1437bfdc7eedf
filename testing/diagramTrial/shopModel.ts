/*
 * Builds a fixed model of a shop and its layout from short texts. Fields are written as indented
 * lines, which `readFields` turns into trees, and `connect` links entities by the same ids that it
 * creates. The layout refers to entities by their ids as well, so a renamed entity or field has to
 * be changed in the relationships, containers, boxes and collapsed rows too.
 */
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import type { Cardinality, RelationshipRecord } from '../../model/relationship.ts';
import type { ErdBox, ErdLayout } from '../../model/layout.ts';

/** A small shop, arranged like the one in the design, so that both can be compared by eye. */

/** Reads fields from lines with "name type". Lines that are indented by two spaces are children. */
const readFields = (entityId: string, text: string): readonly Field[] => {
  const roots: Field[] = [];
  // Holds, for each depth, the list that the next field of this depth goes into.
  const levels: Field[][] = [roots];
  for (const line of text.trim().split('\n')) {
    // Two spaces are one level: “  label” has depth 1 and goes into the children of the last line
    // of depth 0. An odd number of spaces gives a fraction, for which there is no list, so the
    // line would be dropped without an error.
    const depth = (line.length - line.trimStart().length) / 2;
    const [name = '', type = 'str'] = line.trim().split(' ');
    const children: Field[] = [];
    // The id holds the entity and the name, but no parent: “amount” within “price” is
    // “products.amount”. A name may therefore occur only once in an entity, at whatever depth.
    levels[depth]?.push({
      id: `${entityId}.${name}`,
      name,
      type,
      ...(name === '_id' ? { primaryKey: true } : {}),
      ...(type === 'obj' || type === 'arr' ? { properties: children } : {}),
    });
    // This is the same array that an obj or arr has as its properties, so lines read later still
    // end up in the field. Below any other type, children would be lost.
    levels[depth + 1] = children;
  }

  return roots;
};

const entity = (name: string, bucketId: string, fields: string): Entity => ({
  id: name,
  collectionName: name,
  bucketId,
  properties: readFields(name, fields),
});

/**
 * Membership is written twice: the second argument names the container, and the container lists
 * the collection in its `collectionIds`. Both have to agree.
 */
const collections: readonly Entity[] = [
  entity(
    'customers',
    'sales',
    `_id oid
email str
name obj
  first str
  last str
phone str
addresses arr
  label str
  street str
  city str
  postal_code str
  country_code str
marketing_consent_updated_at date
created_at date`,
  ),
  entity('payments', 'sales', '_id oid\norder_id oid\nmethod str\namount dec128\ncurrency str\ncaptured_at date'),
  entity(
    'orders',
    'sales',
    `_id oid
order_number str
customer_id oid
status str
placed_at date
shipping_address obj
  street str
  city str
  postal_code str
  country_code str
lines arr
  product_id oid
  quantity int32
  unit_price dec128
total obj
  amount dec128
note str`,
  ),
  entity(
    'products',
    'catalogue',
    `_id oid
category_id oid
sku str
name str
description str
price obj
  amount dec128
  currency str
attributes obj
  colour str
images arr
  url str
weight_grams int32
country_of_origin str
is_active bool
created_at date
updated_at date
supplier_reference str
tax_class str
harmonised_system_code str`,
  ),
  entity('categories', 'catalogue', '_id oid\nparent_id oid\nname str\nslug str'),
  entity('stock_levels', 'catalogue', '_id oid\nproduct_id oid\nwarehouse str\non_hand int32'),
];

/**
 * The parent is always referred to by its “_id”, so it needs such a field. A slash in the field
 * leads into a nested one: “lines/product_id” of orders becomes the path orders, orders.lines,
 * orders.product_id. The id consists of both ends, so a second relationship between the same
 * parent and child would need another one.
 */
const connect = (
  parent: string,
  child: string,
  field: string,
  childCardinality: Cardinality = '0..n',
): RelationshipRecord => ({
  id: `${parent}-${child}`,
  name: `${parent} to ${child}`,
  relationshipType: 'Foreign Key',
  parentCollection: parent,
  parentField: [[parent, `${parent}._id`]],
  parentCardinality: '1',
  childCollection: child,
  childField: [[child, ...field.split('/').map((name) => `${child}.${name}`)]],
  childCardinality,
});

export const shopModel: Model = {
  id: 'shop',
  appTarget: 'MONGODB',
  modelName: 'Riverside shop',
  buckets: [
    { id: 'sales', name: 'sales', collectionIds: ['customers', 'payments', 'orders'] },
    {
      id: 'catalogue',
      name: 'catalogue',
      collectionIds: ['products', 'categories', 'stock_levels'],
      color: { hex: '#b8923a' },
    } as Container,
  ],
  collections,
  views: [
    {
      id: 'open_orders',
      name: 'open_orders',
      bucketId: 'sales',
      properties: readFields('open_orders', 'order_number str\ncustomer_email str\nwaiting_days int32'),
    },
  ],
  relationships: [
    connect('products', 'stock_levels', 'product_id'),
    connect('categories', 'categories', 'parent_id'),
    connect('categories', 'products', 'category_id'),
    connect('customers', 'orders', 'customer_id', '1..n'),
    connect('orders', 'payments', 'order_id'),
    connect('products', 'orders', 'lines/product_id', 'n'),
  ],
  decorativeSymbols: [
    {
      id: 'note',
      name: 'note',
      type: 'annotation',
      value: 'Orders older than **seven years** move to the archive each month. Payments stay.',
    },
  ],
};

const box = (id: string, [x, y, width, height]: readonly [number, number, number, number], hex: string): ErdBox => ({
  id,
  x,
  y,
  width,
  height,
  color: { hex },
});

/**
 * The collections and the view of sales stand in the columns at 144 and 436, those of the
 * catalogue at 820. A collapsed row is named by its entity and the field's id, which itself starts
 * with the entity: hence “orders.orders.total”.
 */
export const shopLayout: ErdLayout = {
  erd: [
    box('customers', [144, 324, 224, 285], '#4f8fc4'),
    box('payments', [144, 144, 224, 141], '#4f8fc4'),
    box('orders', [436, 144, 224, 321], '#4f8fc4'),
    box('open_orders', [436, 500, 224, 86], '#8c8c86'),
    box('products', [820, 144, 204, 249], '#b8923a'),
    box('categories', [820, 432, 204, 105], '#b8923a'),
    box('stock_levels', [820, 576, 204, 105], '#b8923a'),
  ],
  buckets: [],
  decorativeSymbols: [{ id: 'note', x: 144, y: 700, width: 516, height: 34 }],
  collapsedNodes: ['orders.orders.total', 'products.products.attributes', 'products.products.images'],
};
