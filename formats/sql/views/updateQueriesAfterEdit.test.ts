import { expect, test } from 'vitest';
import type { Field } from '../../../model/field.ts';
import { modelOfDdl } from '../../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { findRefusedEdit, updateQueriesAfterEdit } from './updateQueriesAfterEdit.ts';

type Change = (fields: readonly Field[]) => readonly Field[];

const drop =
  (place: number): Change =>
  (fields) =>
    fields.toSpliced(place, 1);
const reverse: Change = (fields) => fields.toReversed();
const copyFirst: Change = ([first, ...others]) => [
  first!,
  { ...first!, id: 'copy', name: 'a_1', code: 'a_1' },
  ...others,
];
const nameFirst: Change = ([first, ...others]) => [{ ...first!, name: 'New one', code: 'New one' }, ...others];
const switchFirstOff: Change = ([first, ...others]) => [{ ...first!, isActivated: false }, ...others];

const edit = async (query: string, change: Change) => {
  const before = await modelOfDdl(`CREATE TABLE t (a int, b int, c int); CREATE VIEW v AS ${query}`, 'redshift');
  const views = before.views!.map((view) => ({ ...view, properties: change(view.properties!) }));
  const editing = { target, model: { ...before, views }, before };
  return findRefusedEdit(editing)?.obstacle ?? updateQueriesAfterEdit(editing).views?.[0]?.selectStatement;
};

test.each<[string, Change, string]>([
  ['SELECT a, b -- both\nFROM t', drop(1), 'SELECT a -- both\nFROM t'],
  ['SELECT a, -- first\n  b, /* next, */ c FROM t', drop(1), 'SELECT a, -- first\n  /* next, */ c FROM t'],
  [
    "SELECT a, 'x, y' AS b, coalesce(a, (SELECT 1 FROM t)) c FROM t",
    reverse,
    "SELECT coalesce(a, (SELECT 1 FROM t)) c, 'x, y' AS b, a FROM t",
  ],
  ['WITH q AS (SELECT a, b FROM t) SELECT a, b FROM q', drop(0), 'WITH q AS (SELECT a, b FROM t) SELECT b FROM q'],
  ['SELECT\n\ta,\n\tb\nFROM t x', copyFirst, 'SELECT\n\ta,\n\ta AS a_1,\n\tb\nFROM t x'],
  ['SELECT x.a FROM t x JOIN t y ON x.a = y.b', copyFirst, 'SELECT x.a, x.a AS a_1 FROM t x JOIN t y ON x.a = y.b'],
  [
    'SELECT a IS DISTINCT FROM b AS a, b FROM t',
    copyFirst,
    'SELECT a IS DISTINCT FROM b AS a, a IS DISTINCT FROM b AS a_1, b FROM t',
  ],
  ['SELECT a, b FROM t ORDER BY a', nameFirst, 'SELECT a AS "New one", b FROM t ORDER BY a'],
  ['SELECT a x, b FROM t', nameFirst, 'SELECT a AS "New one", b FROM t'],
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
  ['SELECT a, max(b) AS m FROM t GROUP BY a', copyFirst, 'grouped'],
  ['SELECT a, b + c AS m FROM t ORDER BY m', drop(1), 'needed'],
  ['SELECT a FROM t', drop(0), 'last'],
  ['SELECT * FROM t', drop(1), 'star'],
  ['SELECT * FROM t', reverse, 'star'],
  ['SELECT *, a AS d FROM t', drop(3), 'SELECT * FROM t'],
  ['SELECT b FROM t', (fields) => [...fields, { id: 'own', type: 'int', name: 'own' }], 'source'],
])('%s follows its view, or says why not', async (query, change, written) => {
  expect(await edit(query, change)).toBe(written);
});
