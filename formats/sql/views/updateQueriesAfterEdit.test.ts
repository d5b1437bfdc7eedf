/*
 * Checks that a view's query follows an edit of the view's fields or of the table below it. The
 * table-driven test sends small edits of the field list through `edit`, which parses DDL into a
 * model, swaps the view's fields and returns either the new query text or the obstacle that
 * refuses the change. The other two tests leave the views alone and change the table instead, so
 * that the new columns have to travel through stars and from view to view.
 */
import { expect, test } from 'vitest';
import type { Field, TreeItem } from '../../../model/field.ts';
import { modelOfDdl } from '../../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { findRefusedEdit, updateQueriesAfterEdit } from './updateQueriesAfterEdit.ts';

/**
 * Gets the table as well as the view's fields, because a field that shows another column needs the
 * ids of both table and column for its `refIdPath`.
 */
type Change = (fields: readonly Field[], table: TreeItem) => readonly Field[];

/**
 * Places count from zero, so `drop(1)` takes b out of a, b, c. The list must be a new one: an edit
 * is recognised by `properties` being another array than before, and the earlier model has to keep
 * its own.
 */
const drop =
  (place: number): Change =>
  (fields) =>
    fields.toSpliced(place, 1);
const reverse: Change = (fields) => fields.toReversed();
/**
 * The copy keeps the `refIdPath` of the first field but has an id of its own, so it counts as a
 * further column with the same source. That is why `SELECT a, b` is expected to become `SELECT a,
 * a AS a_1, b`.
 */
const copyFirst: Change = ([first, ...others]) => [
  first!,
  { ...first!, id: 'copy', name: 'a_1', code: 'a_1' },
  ...others,
];
/**
 * The id stays, which makes this a new name for the same column rather than one column gone and
 * another added. The space in the name makes quotes necessary in the alias.
 */
const nameFirst: Change = ([first, ...others]) => [{ ...first!, name: 'New one', code: 'New one' }, ...others];
/**
 * The field stays in the list, so a plain query keeps its text. With DISTINCT the same edit is
 * refused.
 */
const switchFirstOff: Change = ([first, ...others]) => [{ ...first!, isActivated: false }, ...others];

/**
 * Points to the second column of the table, b, whether or not the query reads it so far. A grouped
 * query can only take it if b itself is among the grouping columns: `GROUP BY c, t.b` passes,
 * `GROUP BY c, b + 1` doesn't.
 */
const showB: Change = (fields, { id, properties }) => [
  ...fields,
  { id: 'shown', type: 'reference', refType: 'collectionReference', refIdPath: [id, properties![1]!.id], name: 'b' },
];

const edit = async (query: string, change: Change) => {
  const before = await modelOfDdl(`CREATE TABLE t (a int, b int, c int); CREATE VIEW v AS ${query}`, 'redshift');
  // Only the fields change here. If `selectStatement` differed too, the edit would count as one of
  // the query, and the select list wouldn't follow the fields.
  const views = before.views!.map((view) => ({
    ...view,
    properties: change(view.properties!, before.collections![0]!),
  }));
  const editing = { target, model: { ...before, views }, before };
  // The refusal has to be asked for first, since `updateQueriesAfterEdit` drops the obstacle and
  // returns just the view.
  return findRefusedEdit(editing)?.obstacle ?? updateQueriesAfterEdit(editing).views?.[0]?.selectStatement;
};

// The last entry of a row is the whole query expected or the name of an obstacle. Places in ORDER
// BY show the difference: with a, b, c and `ORDER BY 2`, dropping c leaves 2 meaning b, but
// dropping b would make it mean c, hence `places`.
test.each<[string, Change, string]>([
  ['SELECT a, b -- both\nFROM t', drop(1), 'SELECT a -- both\nFROM t'],
  ['SELECT a, -- first\n  b, /* next, */ c FROM t', drop(1), 'SELECT a, -- first\n  /* next, */ c FROM t'],
  // What is said of a column at the end of its line goes along.
  ['SELECT a, -- one\n  b, -- two\n  c -- three\nFROM t', drop(1), 'SELECT a, -- one\n  c -- three\nFROM t'],
  ['SELECT a, -- one\n  b /* two */ FROM t', reverse, 'SELECT b,\n  a -- one\n /* two */ FROM t'],
  ['SELECT a -- one\n  , b -- two\nFROM t', reverse, 'SELECT b -- two\n  , a -- one\nFROM t'],
  [
    "SELECT a, 'x, y' AS b, coalesce(a, (SELECT 1 FROM t)) c FROM t",
    reverse,
    "SELECT coalesce(a, (SELECT 1 FROM t)) c, 'x, y' AS b, a FROM t",
  ],
  ['WITH q AS (SELECT a, b FROM t) SELECT a, b FROM q', drop(0), 'WITH q AS (SELECT a, b FROM t) SELECT b FROM q'],
  ['SELECT\n\ta,\n\tb\nFROM t x', copyFirst, 'SELECT\n\ta,\n\ta AS a_1,\n\tb\nFROM t x'],
  ['SELECT x.a FROM t x JOIN t y ON x.a = y.b', copyFirst, 'SELECT x.a, x.a AS a_1 FROM t x JOIN t y ON x.a = y.b'],
  ['SELECT y.a FROM t x JOIN t y ON x.a = y.b', copyFirst, 'SELECT y.a, y.a AS a_1 FROM t x JOIN t y ON x.a = y.b'],
  [
    'SELECT a IS DISTINCT FROM b AS a, b FROM t',
    copyFirst,
    'SELECT a IS DISTINCT FROM b AS a, a IS DISTINCT FROM b AS a_1, b FROM t',
  ],
  ['SELECT a, b FROM t ORDER BY a', nameFirst, 'SELECT a AS "New one", b FROM t ORDER BY a'],
  ['SELECT a x, b FROM t', nameFirst, 'SELECT a AS "New one", b FROM t'],
  ['SELECT a = 1 AS x, b FROM t', nameFirst, 'SELECT a = 1 AS "New one", b FROM t'],
  ['SELECT a percent, b FROM t', nameFirst, 'SELECT a AS "New one", b FROM t'],
  // The view names these columns itself.
  ['SELECT a x, b FROM t ORDER BY x', nameFirst, 'SELECT a x, b FROM t ORDER BY x'],
  ['SELECT a FROM t UNION SELECT b FROM t', nameFirst, 'SELECT a FROM t UNION SELECT b FROM t'],
  // Scripts leave it out.
  ['SELECT a, b FROM t', switchFirstOff, 'SELECT a, b FROM t'],

  ['SELECT a, b FROM t UNION SELECT b, c FROM t', reverse, 'combined'],
  ['SELECT DISTINCT a, b FROM t', drop(0), 'distinct'],
  ['SELECT DISTINCT a, b FROM t', switchFirstOff, 'distinct'],
  ['SELECT DISTINCT a, b FROM t', reverse, 'SELECT DISTINCT b, a FROM t'],
  ['SELECT a, b FROM t ORDER BY 2 DESC', reverse, 'places'],
  ['SELECT a, b, c FROM t ORDER BY 2', drop(2), 'SELECT a, b FROM t ORDER BY 2'],
  ['SELECT a, b, c FROM t ORDER BY 2', drop(1), 'places'],
  ['SELECT a, b, max(c) AS m FROM t GROUP BY ALL', drop(1), 'groupedByAll'],
  ['SELECT a, b, max(c) AS m FROM t GROUP BY ALL', drop(2), 'SELECT a, b FROM t GROUP BY ALL'],
  ['SELECT * FROM (SELECT a, b FROM t) x', switchFirstOff, 'unknown'],
  ['SELECT * EXCLUDE (a) FROM t', switchFirstOff, 'unknown'],
  ['SELECT a, max(b) AS m FROM t GROUP BY a', copyFirst, 'SELECT a, a AS a_1, max(b) AS m FROM t GROUP BY a'],
  ['SELECT DISTINCT a FROM t', copyFirst, 'SELECT DISTINCT a, a AS a_1 FROM t'],
  ['SELECT max(a) AS m FROM t', showB, 'grouped'],
  ['SELECT max(a) AS m FROM t GROUP BY c, b + 1', showB, 'grouped'],
  ['SELECT max(a) AS m FROM t GROUP BY c, t.b', showB, 'SELECT max(a) AS m, b FROM t GROUP BY c, t.b'],
  ['SELECT DISTINCT max(a) AS m FROM t GROUP BY b', showB, 'distinct'],
  ['SELECT (SELECT max(a) FROM t) AS m FROM t', showB, 'SELECT (SELECT max(a) FROM t) AS m, b FROM t'],
  ['SELECT q.a, q.b FROM (SELECT a, b FROM t) q', copyFirst, 'SELECT q.a, q.a AS a_1, q.b FROM (SELECT a, b FROM t) q'],
  ['SELECT a, b + c AS m FROM t ORDER BY m', drop(1), 'needed'],
  ['SELECT a, count(b) AS count, min(c) AS t FROM t GROUP BY a', drop(1), 'SELECT a, min(c) AS t FROM t GROUP BY a'],
  [
    'SELECT a, min(c) AS t FROM t JOIN t x ON t.a = x.b GROUP BY t.a',
    drop(1),
    'SELECT a FROM t JOIN t x ON t.a = x.b GROUP BY t.a',
  ],
  ['SELECT a, listagg(b) WITHIN GROUP (ORDER BY c) AS l FROM t GROUP BY a', drop(1), 'SELECT a FROM t GROUP BY a'],
  ['SELECT a FROM t', drop(0), 'last'],
  ['SELECT * FROM t', drop(1), 'star'],
  ['SELECT * FROM t', reverse, 'star'],
  ['SELECT *, a AS d FROM t', drop(3), 'SELECT * FROM t'],
  ['SELECT b FROM t', (fields) => [...fields, { id: 'own', type: 'int', name: 'own' }], 'source'],
])('%s follows its view, or says why not', async (query, change, written) => {
  // Compares the exact text, so line breaks, tabs and comments in the query count as well.
  expect(await edit(query, change)).toBe(written);
});

test('a column that a star shows is called like that of the table, and other queries find it', async () => {
  const before = await modelOfDdl(
    `CREATE TABLE t (a int, b int); CREATE VIEW v AS SELECT * FROM t; CREATE VIEW w (a, own) AS SELECT * FROM t;
     CREATE VIEW above AS SELECT b FROM v WHERE b > 0`,
    'redshift',
  );
  const [table] = before.collections!;
  const [a, b] = table!.properties!;
  // The column keeps its id, by which its former name is found. The field b in v still has that
  // name and becomes c, whereas own in w differs from it and stays.
  const collections = [{ ...table!, properties: [a!, { ...b!, name: 'c', code: 'c' }] }];
  const { views = [] } = updateQueriesAfterEdit({ target, model: { ...before, collections }, before });
  expect(views.map(({ properties }) => properties!.map(({ code }) => code))).toEqual([['a', 'c'], ['a', 'own'], ['b']]);
  // This view has no star, so its field is still b, but its query must name the column of v as it
  // is called now, in the condition too.
  expect(views[2]!.selectStatement).toBe('SELECT c FROM v WHERE c > 0');
});

test('views that show everything twice, one on the other, follow no further than any database would', async () => {
  // Each view doubles the columns of the one before: 2 in the table, then 4, 8, 16 and so on.
  const views = Array.from({ length: 14 }, (_, n) => `CREATE VIEW v${n + 1} AS SELECT a.*, b.* FROM v${n} a, v${n} b;`);
  const before = await modelOfDdl(`CREATE TABLE v0 (id int, note int);\n${views.join('\n')}`);
  const [table] = before.collections!;
  // The third column reaches v1 twice, once through a and once through b, which gives 6 fields,
  // then 12 and 24.
  const properties = [...table!.properties!, { id: 'new', name: 'more', type: 'numeric', childType: 'int' }];
  const model = updateQueriesAfterEdit({
    target,
    before,
    model: { ...before, collections: [{ ...table!, properties }] },
  });

  const counts = model.views!.map((view) => view.properties!.length);
  expect(counts.slice(0, 3)).toEqual([6, 12, 24]);
  // With three columns in the table, v9 would have 1536 fields and v10 3072, which is beyond the
  // limit of 2000. From there on views keep the fields they had, so the last one has as many as
  // before.
  expect(counts.at(-1)).toBe(before.views!.at(-1)!.properties!.length);
});
