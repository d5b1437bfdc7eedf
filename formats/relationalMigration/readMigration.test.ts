/*
 * Runs the migration reader on a small project and compares outlines of the entities and
 * relationships that come out. `read` builds the project as JSON text, and its parameter varies
 * how the primary key is made. The fixture also holds an excluded column, a copy of a table that
 * has its own collection, and rules that embed each other.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { readMigration } from './readMigration.ts';

/**
 * Just the column named "number" counts as a primary key.
 */
const column = (name: string, type: string, included = true) => ({
  target: { name, type, included },
  source: { isPrimaryKey: name === 'number' },
});
/**
 * PRICE is excluded, so it must not appear in the expected outline.
 */
const ofLines = { ITEM: column('item', 'INTEGER'), PRICE: column('price', 'DECIMAL', false) };
const ofItems = { NO: column('number', 'INTEGER'), NAME: column('name', 'STRING') };
const rule = (collectionId: string, table: string, settings: object, fields: object) => ({
  collectionId,
  table: `shop.main.${table}`,
  settings,
  fields,
});

const read = async (keyHandling?: string) => {
  // The empty path of `copy` puts its name directly among the fields of a line. The children of
  // `line` lead back to `order`, which must not recurse endlessly.
  const content = {
    settings: { keyHandling },
    collections: { o: { name: 'orders' }, i: { name: 'items' } },
    mappings: {
      order: rule('o', 'ORDERS', { type: 'NEW_DOCUMENT' }, { DAY: column('day', 'DATE') }),
      line: rule('o', 'LINES', { type: 'EMBEDDED_DOCUMENT_ARRAY', embeddedPath: 'lines' }, ofLines),
      copy: rule('o', 'ITEMS', { type: 'EMBEDDED_DOCUMENT', embeddedPath: '' }, { NAME: ofItems.NAME }),
      item: rule('i', 'ITEMS', { type: 'NEW_DOCUMENT' }, ofItems),
    },
    relationships: { mappings: { order: { children: ['line'] }, line: { children: ['copy', 'order'] } } },
  };
  // Two rules read ITEMS, but `copy` lacks the column NO, so one relationship is expected, to
  // `items.number`.
  const foreignKey = { schema: 'main', table: 'ITEMS', column: 'NO', cardinality: 'ONE_TO_MANY' };
  const databases = { shop: { schemas: { main: { tables: { LINES: { columns: { ITEM: { foreignKey } } } } } } } };
  const text = JSON.stringify({ project: { content }, schema: { full: { databases } } });

  return outlineParts((await readText(readMigration, { text, target })).parts);
};

test('rules nest the columns, and foreign keys and embedded copies become relationships', async () => {
  expect(await read()).toEqual([
    'orders { _id!* objectId, day date, lines array { document { item integer32, name string } } }',
    'items { _id!* objectId, number integer32, name string }',
    'orders.lines.item -> items.number (1..n)',
    'orders.lines.name => items.name (0..n)',
  ]);
});

// A single key is wrapped in a document only if the project asks for it.
test.each([
  ['INHERITED', 'items { _id!* integer32,'],
  ['WRAPPED_INHERITED', 'items { _id!* document { number integer32 },'],
])('the key of a project that says %s', async (keyHandling, beginning) => {
  expect((await read(keyHandling))[1]).toContain(beginning);
});

test('other JSON is refused', async () => {
  await expect(readText(readMigration, { text: '{"project": 1}', target })).rejects.toThrow('not a migration project');
});
