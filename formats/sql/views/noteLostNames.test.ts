/*
 * Tests what becomes of views when a column that their queries name is renamed or deleted, by
 * running the written scripts in Postgres. `change` edits a model made from DDL and lets the
 * queries follow, and `listMarked` shows which views have lost a name. `showViews` builds the
 * database anew and reads its views, whose rows must equal those in `all`, read before any edit.
 * The tests share one database, so each builds it again before relying on its content.
 */
import { expect, test } from 'vitest';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { modelOfDdl, writeDdl } from '../../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { startPostgres } from '../../../testing/postgres.ts';
import { writeAlter } from '../../../testing/writeAlter.ts';
import { followMergedNames, followNames } from '../../following/followNames.ts';

/**
 * Neighbouring tables share exactly one column, `dept` and then `land`, so each NATURAL join
 * matches by that one alone.
 */
const tables = `CREATE SCHEMA s;
  CREATE TABLE s.people (id int, name int, dept int);
  CREATE TABLE s.depts (dept int, title int, land int);
  CREATE TABLE s.lands (land int, size int);`;
/**
 * The order counts: the last test takes `listed` and `above` by their places, 0 and 1. In
 * `labelled`, ORDER BY sorts by the label `dept`, which holds `name`, so the loss of the column
 * `dept` leaves it intact.
 */
const queries = {
  listed: 'SELECT id FROM s.people WHERE dept > 1 ORDER BY id',
  above: 'SELECT id FROM s.listed',
  sorted: 'SELECT p.id, d.title FROM s.people p, s.depts d ORDER BY d.dept, p.id, d.title',
  labelled: 'SELECT id, name AS dept FROM s.people ORDER BY dept',
  starred: 'SELECT * FROM s.people JOIN s.depts USING (dept)',
  full_one: 'SELECT dept, id FROM s.people FULL JOIN s.depts USING (dept) ORDER BY id',
  natural_one:
    'SELECT dept, id, title, size FROM s.people NATURAL JOIN s.depts d NATURAL LEFT OUTER JOIN s.lands ORDER BY id',
  natural_star: 'SELECT * FROM s.people NATURAL JOIN s.depts',
  inner_one: 'SELECT id FROM s.people WHERE id IN (SELECT dept FROM s.depts NATURAL JOIN s.lands) ORDER BY id',
};
const model = await modelOfDdl(
  tables +
    Object.entries(queries)
      .map(([name, query]) => `CREATE VIEW s.${name} AS ${query};`)
      .join('\n'),
  'redshift',
);

/** The model after an edit of one column, which is gone if it has no new name. */
const change = (before: Model, path: string, newName?: string): Model => {
  const [table, column] = path.split('.');
  const edit = (field: Field): readonly Field[] =>
    field.name !== column ? [field] : newName ? [{ ...field, name: newName, code: newName }] : [];
  const collections = before.collections?.map((entity) =>
    entity.collectionName === table ? { ...entity, properties: entity.properties!.flatMap(edit) } : entity,
  );
  return followNames({ target, model: { ...before, collections }, before });
};

const listMarked = ({ views = [] }: Model): Readonly<Record<string, unknown>> =>
  Object.fromEntries(
    views.flatMap(({ name, quorvelanMeta }) => (quorvelanMeta?.lostNames ? [[name, quorvelanMeta.lostNames]] : [])),
  );

const database = await startPostgres();

/** Creates the model's database, and returns the rows of its views. */
const showViews = async (shown: Model): Promise<Readonly<Record<string, unknown>>> => {
  await database.exec(`DROP SCHEMA IF EXISTS s CASCADE; ${await writeDdl(shown, { format: 'redshift' })}`);
  // Without `dept`, the table's last column, each row is cut to two values. No `name` equals a
  // `title` in `depts`, so once `name` is called `title`, a NATURAL join that also matched by it
  // would give no rows.
  const people = [
    [1, 3, 2],
    [2, 1, 3],
    [3, 2, 1],
    [4, 9, 9],
  ].map((row) => `(${row.slice(0, shown.collections![0]!.properties!.length).join()})`);
  // Land 2 is missing from `lands`, so `inner_one` gives the ids 1 and 3. If `land` were renamed
  // in one table and the query stayed as it is, its join would have no shared column, pair all
  // rows and add id 2.
  await database.exec(`INSERT INTO s.people VALUES ${people.join()};
    INSERT INTO s.depts VALUES (1, 5, 1), (2, 6, 2), (3, 7, 3); INSERT INTO s.lands VALUES (1, 8), (3, 9);`);
  // Views that the script leaves as comments are absent here, so they are missing from the result.
  const { rows } = await database.query<{ name: string }>(
    "SELECT viewname AS name FROM pg_views WHERE schemaname = 's'",
  );
  const found: Record<string, unknown> = {};
  for (const { name } of rows)
    found[name] = (await database.query(`SELECT * FROM s.${name}`, [], { rowMode: 'array' })).rows;
  return found;
};

const all = await showViews(model);

test.each([
  [
    'people.dept',
    undefined,
    { listed: ['dept'], starred: ['dept'], full_one: ['dept'], natural_one: ['dept'], natural_star: ['dept'] },
  ],
  ['people.dept', 'unit', { starred: ['dept'], full_one: ['dept'], natural_star: ['dept'] }],
  ['depts.dept', 'unit', { starred: ['dept'], full_one: ['dept'], natural_star: ['dept'] }],
  ['lands.land', 'country', {}],
  ['people.name', 'title', {}],
])(
  'after an edit of %s to %s, a database takes the script, and its views have the same rows',
  async (path, name, lost) => {
    const edited = change(model, path, name);
    expect(listMarked(edited)).toEqual(lost);
    // `above` has no mark of its own, but it reads `listed` and can't exist without it.
    const gone = [...Object.keys(lost), ...('listed' in lost ? ['above'] : [])];
    expect(await showViews(edited)).toEqual(
      Object.fromEntries(Object.entries(all).filter(([each]) => !gone.includes(each))),
    );
  },
);

test('a view has its mark as long as its query names what is gone, also in a merge and an update', async () => {
  const edited = change(model, 'people.dept');
  const [listed] = edited.views!;
  const mended = { ...listed!, selectStatement: 'SELECT id FROM s.people' };
  const write = (before: Model, views: Model['views']) => followNames({ target, model: { ...before, views }, before });
  expect(listMarked(write(edited, [mended]))).toEqual({});
  // With the tables restored, `dept` is among the present columns again, so the old mark goes.
  expect(
    listMarked(followNames({ target, model: { ...edited, collections: model.collections }, before: edited })),
  ).toEqual({});

  // A view that somebody has typed may give columns for which it has no fields yet.
  const typed = { ...listed!, properties: [], selectStatement: 'SELECT title AS id FROM s.depts' };
  expect(listMarked(write(model, [typed, model.views![1]!]))).toEqual({});
  expect(
    listMarked(write(model, [{ ...typed, selectStatement: 'SELECT title FROM s.depts' }, model.views![1]!])),
  ).toEqual({
    above: ['id'],
  });

  // One has deleted the column, and the other has written a view that reads it.
  const added = { ...model.views![0]!, id: 'new', name: 'new', code: 'new' };
  const merged = { ...edited, views: [added] };
  // The first version lacks the view and the second still has the column, so the loss arises only
  // in the merge.
  const versions = [
    { ...edited, views: [] },
    { ...model, views: [added] },
  ];
  expect(listMarked(followMergedNames({ target, model: merged, base: model }, versions))).toEqual({ new: ['dept'] });

  // Updates leave such a view out as well, until its query is mended.
  const views = edited.views!.map((view) => (view === listed ? mended : { ...view, description: 'Changed' }));
  // Both update scripts run one after the other in this database, so it must start from the
  // unedited model.
  await showViews(model);
  const outline = [];
  for (const [old, present] of [
    [model, edited],
    [edited, write(edited, views)],
  ] as const) {
    const script = await writeAlter(old, present, { format: 'redshift', matching: 'id' });
    await database.exec(script);
    outline.push(script.match(/^.*VIEW.* s\.(?:listed|above|starred)$/gm));
  }
  // `above` comes back together with `listed`, while `starred` still names `dept` in its USING.
  expect(outline).toEqual([
    ['-- CREATE VIEW s.listed', '-- CREATE VIEW s.above', '-- CREATE VIEW s.starred'],
    ['CREATE VIEW s.listed', 'CREATE VIEW s.above', '-- CREATE VIEW s.starred'],
  ]);
});
