/*
 * Pins down the exact wording of statements, and then the digest made from them. A table-like
 * object and a document-like one go through `listStatements`, and single notes and a foreign key
 * are added by hand. The resulting list is compared twice: as readable text, which shows what has
 * changed, and as the condensed text that models keep.
 */
import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import type { Entity } from '../../model/entity.ts';
import { extendDigest } from '../../model/sourceDigest.ts';
import { note } from '../reading/objectNotes.ts';
import { describeEnds, describeName, listStatements } from './statements.ts';

/**
 * The first field has a name that differs from its code, and its place is `/field id`, after the
 * code. The check and the index are each noted by name, by subject and by the values under their
 * row id. In the index, the key `total` turns into `/field total`, since ids are new each time a
 * source is read.
 */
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

/** What documents and schemas have. */
const letters = {
  id: 'letters',
  type: 'object',
  properties: [
    {
      id: 'to',
      name: 'to',
      type: ['string', 'number'],
      multipleTypes: [{ type: 'string', format: 'email' }, { type: 'number' }],
    },
    { id: 'TO', name: 'TO', type: 'string' },
    { id: 'x', name: '^x', type: 'string', isPatternField: true },
    {
      id: 'pages',
      name: 'pages',
      type: 'array',
      properties: [
        { id: 'page', type: 'string', arrayItem: true },
        { id: 'insert', type: 'object', arrayItem: true, properties: [] },
      ],
    },
    {
      id: 'any',
      type: 'subschema',
      choice: 'anyOf',
      properties: [{ id: 'first', type: 'subschema', subschema: true, properties: [] }],
    },
    { id: 'if', type: 'subschema', conditional: 'if', properties: [] },
    { id: 'either', type: 'object', multipleParentType: 'object' },
  ],
  definitions: { id: 'types', type: 'definitions', properties: [{ id: 'stamp', name: 'stamp', type: 'string' }] },
} as unknown as Entity;

test('what models note of their sources keeps its words, or the next import would take people’s values back', () => {
  // Only the last id of each path counts. With the naming function below, the parent gives `a.`,
  // and the two ends give `a.x` and `b.y`.
  const foreignKey = {
    id: 'fk',
    name: '',
    parentCollection: 'a',
    childCollection: 'b',
    parentField: [['x']],
    childField: [['y']],
  };
  // Only the second object counts as sampled. That is why the format of `to`, found in the first
  // of its types, gets a statement of its own and is missing from the type.
  const notes = [
    ...listStatements(exampleTarget, orders),
    ...listStatements(jsonTarget, letters, { isSampled: true }),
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
  // `isActivated` is true by default, so its value is undefined, which takes back an earlier
  // statement instead of making one. `to` and `TO` share a key in lower case, so the second one's
  // place ends in ` 1`. Blanks go from expressions: `total > 0` is noted as `total>0`. Places
  // below the definitions start with `#`, and the definitions themselves have no type statement.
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
    '/ primary key = []',
    ' type = {"type":"object"}',
    '/field to type = {"type":["string","number"],"multipleTypes":[{"type":"string"},{"type":"number"}]}',
    '/field to format = "email"',
    '/field to 1 type = {"type":"string"}',
    '/pattern ^x type = {"type":"string"}',
    '/field pages type = {"type":"array"}',
    '/field pages/item  type = {"type":"string"}',
    '/field pages/item object type = {"type":"object"}',
    '/choice anyof type = {"type":"subschema"}',
    '/choice anyof/item subschema type = {"type":"subschema"}',
    '/condition if type = {"type":"subschema"}',
    '/alternative object type = {"type":"object"}',
    '#/field stamp type = {"type":"string"}',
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
  // This also fails if the statements stay the same and only their encoding changes. Adjusting the
  // expected text means that digests in existing models no longer match what the next import says,
  // so that old values look like news.
  expect(extendDigest('', notes)).toBe(
    'UfwZz2XXIiUGNqOw9GQ99GQ97eWO7eWOyDYTBwc27Hfz8n7vW9kiW9kijXYPjXYPUDGUAxC1xdhEe1UA2kiRiF56QnmaoX58qJ82pL9MZSwhAYrHPnjC7xvVUfwZZ01IOaFLcvJPDF1X1wOcEuZyCzvWTi2gCzvWnhlW6wFpU-IOCzvW9mBzNqOw7aghcZSnIcXwcZSnYSe0cZSnpgJQNqOwvP3aCzvW3F3XemX4C7jrYMEirjmSjiyH6Bl3oX58s4rtoX58-fuW62E5VsnGoX58skt49i9Nl2PB_9n3snGDsnGD',
  );
});
