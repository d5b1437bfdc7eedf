import { expect, test } from 'vitest';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import type { Entity } from '../../model/entity.ts';
import { extendDigest } from '../../model/sourceDigest.ts';
import { note } from '../reading/objectNotes.ts';
import { describeEnds, describeName, listStatements } from './statements.ts';

const orders = {
  id: 'orders',
  type: 'object',
  collectionName: 'Orders',
  code: 'orders',
  isActivated: true,
  chkConstr: [{ id: 'ck', chkConstrName: 'positive', constrExpression: 'total > 0' }],
  Indxs: [{ id: 'ix', indxName: 'by_total', indxKey: [{ keyId: 'total', type: 'descending' }] }],
  properties: [
    { id: 'key', name: 'Number', code: 'id', type: 'numeric', childType: 'int', primaryKey: true, required: true },
    { id: 'total', name: 'total', type: 'numeric', childType: 'decimal', precision: 8, scale: 2, description: 'net' },
    { id: 'of', name: 'home', type: 'reference', $ref: '#/definitions/address' },
  ],
} as unknown as Entity;

test('what models note of their sources keeps its words, or the next import would take people’s values back', () => {
  const foreignKey = {
    id: 'fk',
    name: '',
    parentCollection: 'a',
    childCollection: 'b',
    parentField: [['x']],
    childField: [['y']],
  };
  const notes = [
    ...listStatements(exampleTarget, orders),
    describeName(orders),
    note('schema', 'shop'),
    note('id total', '/field total'),
    note('former shop old', true),
    note('left total shop', true),
    note('folder', 'dumps'),
    note('written', true),
    note('container', ['server', 'shop']),
    note('listed', ['server', 'shop', 'orders']),
    describeEnds(foreignKey, (owner, field = '') => `${owner}.${field}`),
  ];
  expect(notes.map(({ place, value }) => `${place} = ${JSON.stringify(value)}`)).toEqual([
    '/ primary key = ["/field id"]',
    ' type = {"type":"object"}',
    ' isActivated = undefined',
    ' chkConstr positive = " chkConstr positive"',
    String.raw` chkConstr / {"constrExpression":"total>0"} = " chkConstr / {\"constrExpression\":\"total>0\"}"`,
    ' chkConstr ck chkConstrName = "positive"',
    ' chkConstr ck constrExpression = "total>0"',
    ' Indxs by_total = " Indxs by_total"',
    String.raw` Indxs / {"indxKey":[{"keyId":"/field total","type":"descending"}]} = " Indxs / {\"indxKey\":[{\"keyId\":\"/field total\",\"type\":\"descending\"}]}"`,
    ' Indxs ix indxName = "by_total"',
    ' Indxs ix indxKey = [{"keyId":"/field total","type":"descending"}]',
    '/field id type = {"type":"numeric","childType":"int"}',
    '/field id required = true',
    '/field total type = {"type":"numeric","childType":"decimal","precision":8,"scale":2}',
    '/field total description = "net"',
    '/field home type = "#/definitions/address"',
    '/ name = "orders"',
    '/ schema = "shop"',
    '/ id total = "/field total"',
    '/ former shop old = true',
    '/ left total shop = true',
    '/ folder = "dumps"',
    '/ written = true',
    '/ container = ["server","shop"]',
    '/ listed = ["server","shop","orders"]',
    String.raw`/ foreign key ["a.",["a.x"],["b.y"]] = "/ foreign key [\"a.\",[\"a.x\"],[\"b.y\"]]"`,
  ]);
  expect(extendDigest('', notes)).toBe(
    'UfwZz2XXIiUGNqOw9GQ99GQ97eWO7eWOyDYTBwc27Hfz8n7vW9kiW9kijXYPjXYPUDGUAxC1xdhEe1UA2kiRiF56QnmaoX58qJ82pL9MZSwhAYrHPnjC7xvV3F3XemX4C7jrYMEirjmSjiyH6Bl3oX58s4rtoX58-fuW62E5VsnGoX58skt49i9Nl2PB_9n3snGDsnGD',
  );
});
