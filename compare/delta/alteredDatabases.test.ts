/*
 * Checks the scripts that bring a database from one model to the next, mostly by running them and
 * then looking at what the database holds. In the usual path modelOfDdl reads DDL into two models,
 * writeDdl sets up the old state, writeAlter writes the update, database.run executes it, and
 * describe or readValues tells the outcome. A few tests look at the text of the script instead.
 * Where the new model is derived from the old one, its ids carry over and matching by id lets the
 * script tell a rename from a deletion and an addition. Many tests clear their database between
 * states, since DDL for the same names cannot run twice in it.
 */
import { expect, test } from 'vitest';
import { isEqual } from '../../common/records.ts';
import { renameInQueries } from '../../formats/sql/writing/renameInQueries.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { type Dialect, startDatabase } from '../../testing/standInDatabase.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { activate, compareModels, writeAlter } from '../../testing/writeAlter.ts';

// Its start takes longer than a test may.
await startDatabase('mssql');

/**
 * The four texts form two pairs. From this one to longerKey the column lang shrinks from
 * varchar(9) to varchar(5), joins the primary key and becomes NOT NULL. The shorter text could cut
 * values, so that step needs the consent that applyDropStatements stands for.
 */
const key = 'CREATE TABLE s.t (id int NOT NULL, lang varchar(9), CONSTRAINT pk PRIMARY KEY (id));';
/**
 * Several tests call replace('5', '9') on this text or on longerChild to get the longer key
 * without the shorter text. That changes the first 5 only, so the length of lang has to stay the
 * first 5 in both.
 */
const longerKey = 'CREATE TABLE s.t (id int NOT NULL, lang varchar(5) NOT NULL, CONSTRAINT pk PRIMARY KEY (id, lang));';
const child = 'CREATE TABLE s.c (t int, lang varchar(9), CONSTRAINT f FOREIGN KEY (t) REFERENCES s.t (id));';
const longerChild =
  'CREATE TABLE s.c (t int, lang varchar(5), CONSTRAINT f FOREIGN KEY (t, lang) REFERENCES s.t (id, lang));';

/**
 * Sets up the old model, runs one update and returns the constraints that are left. It clears
 * nothing, although tests call it repeatedly for the same dialect with the same table names, so it
 * counts on startDatabase to hand over a database without them.
 */
const alter = async (from: string, to: string, format: Dialect, applyDropStatements: boolean) => {
  const old = await modelOfDdl(from);
  const present = await modelOfDdl(to);
  const database = await startDatabase(format);
  await database.run(await writeDdl(old, { format }));
  await database.run(await writeAlter(old, present, { format, applyDropStatements }));
  // The pattern is anchored, so tables such as s.t and constraints with other names drop out. A
  // test that wants its key in this result has to name it pk or f, whatever kind of key it is.
  return (await database.describe()).filter(({ name }) => /^(?:pk|f)$/.test(name));
};

/**
 * The order counts: toEqual compares arrays place by place, and later tests take the foreign key
 * alone as shortKeys[0] or slice(0, 1). Definitions name columns but not their types, so the same
 * expectation also holds after int has become bigint.
 */
const shortKeys = [
  { name: 'f', definition: 's.c FOREIGN KEY (t) REFERENCES s.t(id)' },
  { name: 'pk', definition: 's.t PRIMARY KEY (id)' },
];

// In the third case id and t can become bigint at once, while lang has to wait for its shorter
// text. The keys must step aside for the wider number and then return in their short form, because
// the longer form belongs to the step that waits.
test.each([
  ['mssql', 'waits until a person asks for a shorter text', false, [key + child, longerKey + longerChild]],
  ['redshift', 'waits until a person asks for a shorter text', false, [key + child, longerKey + longerChild]],
  [
    'mssql',
    'waits, while the old one is away for a wider number',
    false,
    [key + child, (longerKey + longerChild).replaceAll(/\bint\b/g, 'bigint')],
  ],
] as const)('%s: a table and those that refer to it keep their keys when the next one %s', async (...given) => {
  const [format, , applyDropStatements, [from, to]] = given;
  expect(await alter(from, to, format, applyDropStatements)).toEqual(shortKeys);
});

// The same change as before, now with deletions applied: lang may be cut to varchar(5), so nothing
// holds back the two-column keys.
test.each(['mssql', 'redshift'] as const)('%s: once a person asks for it, the new keys are there', async (format) => {
  const constraints = await alter(key + child, longerKey + longerChild, format, true);
  expect(constraints.map(({ definition }) => definition)).toEqual([
    's.c FOREIGN KEY (t, lang) REFERENCES s.t(id, lang)',
    's.t PRIMARY KEY (id, lang)',
  ]);
});

test('a foreign key joins a column of a table that changes and one of a table that does not', async () => {
  const parent = 'CREATE TABLE s.t (id varchar(9) NOT NULL, CONSTRAINT pk PRIMARY KEY (id));';
  const others = 'CREATE TABLE s.c (t varchar(9));';
  // The first id in the parent is its column, so it becomes "(x int, id varchar(9) NOT NULL". The
  // other text closes with "(9), CONSTRAINT f …)". Thus s.t gains a column while s.c keeps its
  // columns and gains only the constraint, and f has to find the types of both sides although just
  // one table has changed columns.
  const constraints = await alter(
    parent + others,
    parent.replace('id', 'x int, id') + others.replace('(9)', '(9), CONSTRAINT f FOREIGN KEY (t) REFERENCES s.t (id)'),
    'mssql',
    false,
  );
  expect(constraints).toEqual(shortKeys);
});

test('a foreign key whose parent gets a longer one is left out, and the rest of the script runs', async () => {
  // Here lang stays varchar(9) and the key grows to (id, lang). The child still refers to s.t (id)
  // alone, which is no key any more, so f cannot be created. That must not stop the new primary
  // key from being there.
  const constraints = await alter(key + child, longerKey.replace('5', '9') + child, 'mssql', true);
  expect(constraints.map(({ definition }) => definition)).toEqual(['s.t PRIMARY KEY (id, lang)']);
});

test('a script says why a foreign key is none now, and not why it was none before', async () => {
  // The foreign key is impossible in both models, for different reasons. In the old one it refers
  // to (id) while the key is (id, lang); in the new one the columns fit, but c.lang is varchar(9)
  // and t.lang varchar(5). Only the second reason may appear in the script.
  const old = await modelOfDdl(longerKey + child);
  const present = await modelOfDdl(longerKey + longerChild.replace('5', '9'));
  const script = await writeAlter(old, present);
  expect(script).toContain('leaves out the foreign key s.c.f: c.lang is varchar(9), and t.lang is varchar(5).');
});

test.each(['mssql', 'redshift', 'snowflake'] as const)(
  '%s: a foreign key that was half-finished for one update is there once, or gone when a person deletes it',
  async (format) => {
    const database = await startDatabase(format);
    const whole = await modelOfDdl(key + child);
    const [relationship] = whole.relationships!;
    // An explicit name and code give the constraint the name f in each dialect, which listKeys
    // filters by. An empty childField makes the relationship half-finished: it is in the model,
    // but there are no columns to write a constraint with.
    const finished = { ...relationship!, name: 'f', code: 'f' };
    const halfFinished = { ...whole, relationships: [{ ...finished, childField: [] }] };
    const withOther = { ...whole, relationships: [finished, { ...finished, id: 'other', childField: [] }] };
    const listKeys = async () => (await database.describe()).filter(({ name }) => name === 'f');
    const update = async (...versions: readonly Model[]) => {
      await database.clear();
      await database.run(await writeDdl(versions[0]!, { format }));
      // Because slice(1) leaves out the first version, place is the index of the predecessor. For
      // (whole, halfFinished, whole), place 0 updates whole to halfFinished and place 1 updates
      // halfFinished to whole. The database is cleared only before the first version, so what one
      // update leaves behind is there for the next.
      for (const [place, present] of versions.slice(1).entries()) {
        await database.run(await writeAlter(versions[place]!, present, { format, matching: 'id' }));
      }
      return listKeys();
    };
    // The complete list is compared, so a second f would fail as well as none. The update back to
    // whole cannot tell from its two models whether f is still in the database, since the
    // half-finished version says nothing about its columns.
    expect(await update(whole, halfFinished, whole)).toEqual(shortKeys.slice(0, 1));
    expect(await update(halfFinished, whole)).toEqual(shortKeys.slice(0, 1));
    // The deletion compares the half-finished relationship with none at all, yet the constraint
    // from the first version must be gone at the end.
    expect(await update(whole, halfFinished, { ...whole, relationships: [] })).toEqual([]);
    // The half-finished one has never been in the database.
    expect(await update(withOther, whole)).toEqual(shortKeys.slice(0, 1));
  },
);

test.each(
  (['mssql', 'redshift', 'snowflake'] as const).flatMap((format) => [false, true].map((all) => [format, all] as const)),
)(
  '%s: a foreign key that was half-finished for one update refers to another table once its own is gone (deletions: %s)',
  async (format, applyDropStatements) => {
    // The tables are s.t, s.u and s.c in this order, and the destructuring below relies on it:
    // leaving out the first collection removes s.t and puts s.u in front of the rest.
    const whole = await modelOfDdl(
      `${key} CREATE TABLE s.u (id int NOT NULL, CONSTRAINT pu PRIMARY KEY (id)); ${child}`,
    );
    const [, ...others] = whole.collections!;
    const [relationship] = whole.relationships!;
    const [u] = others;
    // A path is the id of a table followed by that of a field, and parentField is a list of such
    // paths, one for each column. It has to change together with parentCollection, or the
    // relationship would name one table and a column of another.
    const end = { parentCollection: u!.id, parentField: [[u!.id, u!.properties![0]!.id]] };
    // The relationship keeps its id through all three versions: it refers to s.t, then has no
    // child column, then refers to s.u while s.t has left the model. The last update never sees
    // the reference to s.t in its old model, but must still end with a single f that refers to
    // s.u, also when s.t may not be dropped.
    const versions: readonly Model[] = [
      whole,
      { ...whole, relationships: [{ ...relationship!, childField: [] }] },
      { ...whole, collections: others, relationships: [{ ...relationship!, ...end }] },
    ];
    const database = await startDatabase(format);
    await database.run(await writeDdl(whole, { format }));
    for (const [place, present] of versions.slice(1).entries()) {
      await database.run(await writeAlter(versions[place]!, present, { format, applyDropStatements, matching: 'id' }));
    }
    expect((await database.describe()).filter(({ name }) => name === 'f')).toEqual([
      { name: 'f', definition: 's.c FOREIGN KEY (t) REFERENCES s.u(id)' },
    ]);
    await database.clear();
  },
);

test.each(['mssql', 'redshift'] as const)(
  '%s: a foreign key that loses a column in the model stays in the database as long as that column',
  async (format) => {
    const old = await modelOfDdl(longerKey + longerChild);
    const [parent, { properties: [t] = [], ...others }] = old.collections as [Entity, Entity];
    const [relationship] = old.relationships!;
    const shorten = (end: unknown) => (end as IdPath[]).slice(0, 1);
    const { parentField, childField } = relationship!;
    // The child loses lang, and both ends of the relationship are cut to their first column, so it
    // reads (t) to (id). The parent keeps its key on (id, lang), which means that the shortened
    // foreign key has no key to refer to.
    const present: Model = {
      ...old,
      collections: [parent, { ...others, properties: [t!] }],
      relationships: [{ ...relationship!, parentField: shorten(parentField), childField: shorten(childField) }],
    };
    const count = async (applyDropStatements: boolean) => {
      const database = await startDatabase(format);
      await database.run(await writeDdl(old, { format }));
      await database.run(await writeAlter(old, present, { format, applyDropStatements, matching: 'id' }));
      return (await database.describe()).filter(({ name }) => name === 'f').length;
    };
    // Without deletions lang stays, and so does the two-column constraint. With them lang goes,
    // the constraint goes with it, and the shortened one cannot take its place because s.t has no
    // key on id alone.
    expect([await count(false), await count(true)]).toEqual([1, 0]);
  },
);

test.each([
  ['mssql', 'takes the name of a deleted one', 'bigint'],
  ['mssql', 'moves to another schema, and loses a column', 'bigint'],
  ['redshift', 'moves to another schema, and loses a column', 'int'],
] as const)('%s: a foreign key makes room once for a table that %s (%s)', async (format, what, childType) => {
  const old = await modelOfDdl(`${key} CREATE TABLE s.gone (x int); CREATE SCHEMA other; ${child}`);
  const [t, , c] = old.collections as [Entity, Entity, Entity];
  // Only the first column gets the new type: id in s.t and t in s.c. Both ends of the foreign key
  // change alike, so it remains possible, but in SQL Server it has to be away while they change.
  const retype = ({ properties: [first, ...others] = [] }: Entity): readonly Field[] => [
    { ...first!, childType },
    ...others,
  ];
  // The title decides which change is made, so a case whose text begins otherwise than with
  // "takes" moves the table to the schema other and keeps only its first column. In both branches
  // the table s.gone is left out of the new model further down, which frees its name.
  const moved = what.startsWith('takes')
    ? { ...t, collectionName: 'gone', code: 'gone', properties: retype(t) }
    : { ...t, bucketId: old.buckets!.find(({ name }) => name === 'other')!.id, properties: retype(t).slice(0, 1) };
  const present: Model = { ...old, collections: [moved, { ...c, properties: retype(c) }] };
  const database = await startDatabase(format);
  await database.run(await writeDdl(present, { format }));
  // The new model is built from nothing first, to have something to compare an updated database
  // with. The loop clears it away before it sets up the old state.
  const wanted = await database.describe();
  for (const applyDropStatements of [false, true]) {
    await database.clear();
    await database.run(await writeDdl(old, { format }));
    const script = await writeAlter(old, present, { format, matching: 'id', applyDropStatements });
    await database.run(script);
    // Without deletions, s.gone or the lost column may remain, so the whole state cannot equal the
    // wanted one. That both keys are there is checked for either setting; the comparison below is
    // for the run with deletions.
    expect((await database.describe()).filter(({ name }) => /^(?:pk|f)$/.test(name))).toHaveLength(2);
    if (!applyDropStatements) continue;
    expect(await database.describe()).toEqual(wanted);
    // One match means that the foreign key is created once, although its table moves and its
    // columns change type in the same script. The optional \W lets the pattern find the name with
    // or without a quote or bracket.
    expect(script.match(/ADD CONSTRAINT \W?f\b/g)).toHaveLength(1);
  }
  await database.clear();
});

test.each([
  [false, 1],
  [true, 0],
] as const)(
  'a foreign key on a deleted column outlasts a new table in Redshift, unless a person deletes it (deletions: %s)',
  async (applyDropStatements, count) => {
    // The new s.c has no column t, and its lang becomes NOT NULL, which Redshift cannot do to an
    // existing column, so the table has to be built anew. Without deletions t is carried over, and
    // f with it; with deletions both go.
    const present = `${key} CREATE TABLE s.c (lang varchar(9) NOT NULL);`;
    const constraints = await alter(key + child, present, 'redshift', applyDropStatements);
    expect(constraints.filter(({ name }) => name === 'f')).toHaveLength(count);
  },
);

test.each(['mssql', 'redshift', 'snowflake'] as const)(
  '%s: a second run of a script that only adds something takes no view and no key away',
  async (format) => {
    // The first pair gives s.t the column id as int and a view that shows id. The second gives it
    // bigint, an additional column called added, and a view that shows both. The type change
    // forces the keys, and the new column the view, to be touched in a script that only adds
    // something.
    const [old, present] = await Promise.all(
      [
        ['int', 'id'],
        ['bigint', 'id, added'],
      ].map(([type, shown]) =>
        modelOfDdl(
          `CREATE TABLE s.t (id ${type} NOT NULL, ${shown === 'id' ? '' : 'added int, '}CONSTRAINT pk PRIMARY KEY (id))
GO
CREATE TABLE s.c (t ${type}, CONSTRAINT f FOREIGN KEY (t) REFERENCES s.t (id))
GO
CREATE VIEW s.v AS SELECT ${shown} FROM s.t`,
        ),
      ),
    );
    const database = await startDatabase(format);
    await database.run(await writeDdl(old!, { format }));
    const script = await writeAlter(old!, present!, { format, applyDropStatements: false });
    await database.run(script);
    const state = await database.describe();
    // Without this check the test could pass for the wrong reason: if the first run had lost the
    // view or a key, the comparison after the second run would find the same loss on both sides.
    expect(state.map(({ name }) => name)).toEqual(expect.arrayContaining(['s.v', 'f', 'pk']));
    // The script was written for the old state, so a second run has to fail. What matters is that
    // the failure leaves the view and the keys, which such a script takes away for a while, as the
    // first run left them.
    await expect(database.run(script)).rejects.toThrow();
    expect(await database.describe()).toEqual(state);
    await database.clear();
  },
);

const pair = 'a int NOT NULL, b int NOT NULL, c int NOT NULL';
/**
 * Columns and keys are joined as one list, so a table without any key gets no comma too many:
 * parentOf(pair) ends with "c int NOT NULL);".
 */
const parentOf = (columns: string, ...keys: readonly string[]): string =>
  `CREATE TABLE s.t (${[columns, ...keys].join(', ')});`;
const pairKey = 'CONSTRAINT pk PRIMARY KEY (a, b)';
const widePair = pair.replaceAll('int', 'bigint');
const joined = 'CREATE TABLE s.c (x int, y int, CONSTRAINT f FOREIGN KEY (x, y) REFERENCES s.t (a, b));';

// The cases change something the foreign key (x, y) to (a, b) leans on: a key that shares b with
// the one it refers to, that key itself, its removal, and the types of the columns. In each of
// them the new child has x alone, so the model has neither y nor f any longer.
test.each([
  [
    'a key that shares a column with its parent’s',
    [pair, pairKey, 'UNIQUE (b, c)'],
    [pair, pairKey, 'UNIQUE (b)'],
    'int',
  ],
  ['its parent’s key', [pair, pairKey], [pair, 'CONSTRAINT pk PRIMARY KEY (a, b, c)'], 'int'],
  ['its parent’s key, which goes', [pair, 'CONSTRAINT u UNIQUE (a, b)'], [pair], 'int'],
  ['the type of a column on one side', [pair, pairKey], [widePair, pairKey], 'int'],
  ['the type of a column on both sides', [pair, pairKey], [widePair, pairKey], 'bigint'],
] as const)(
  'without deletions, a foreign key that loses a column outlasts a change of %s',
  async (_what, [columns, ...keys], [newColumns, ...newKeys], type) => {
    // As y may not be dropped, f has to remain as it was, and whatever would make it impossible
    // has to wait too. In the last case x becomes bigint like a and b, but the new model has no
    // type for y, so the pair could not match if b changed alone.
    for (const format of ['mssql', 'redshift', 'snowflake'] as const) {
      const [from, to] = [
        parentOf(columns, ...keys) + joined,
        `${parentOf(newColumns, ...newKeys)}CREATE TABLE s.c (x ${type});`,
      ];
      expect(await alter(from, to, format, false)).toContainEqual({
        name: 'f',
        definition: 's.c FOREIGN KEY (x, y) REFERENCES s.t(a, b)',
      });
    }
  },
);

test('without deletions, a key that loses a column is there again after another one has changed', async () => {
  // Widening a from varchar(5) to varchar(9) needs the key out of the way. The new model knows
  // neither b nor the key, so what comes back has to be taken from the old one: UNIQUE (a, b). It
  // is called pk only because alter filters by that name.
  const old = 'CREATE TABLE s.t (a varchar(5), b int, CONSTRAINT pk UNIQUE (a, b));';
  const constraints = await alter(old, 'CREATE TABLE s.t (a varchar(9) NOT NULL);', 'mssql', false);
  expect(constraints).toEqual([{ name: 'pk', definition: 's.t UNIQUE (a, b)' }]);
});

test('without deletions, a foreign key stays with its column when that is switched off', async () => {
  const old = await modelOfDdl(key + child);
  const [parent, { properties: [t, lang] = [], ...others }] = old.collections as [Entity, Entity];
  // The child column t is switched off rather than removed. To the script this is like a deletion
  // that it may not carry out, so the column and the foreign key on it have to stay.
  const collections = [parent, { ...others, properties: [{ ...t!, isActivated: false }, lang!] }];
  const database = await startDatabase('mssql');
  await database.run(await writeDdl(old));
  await database.run(await writeAlter(old, { ...old, collections }, { applyDropStatements: false }));
  expect(await database.describe()).toContainEqual(shortKeys[0]);
});

test.each([
  ['a key', 'CONSTRAINT k PRIMARY KEY (a, b)', ''],
  ['an index', '', 'CREATE INDEX k ON s.t (b, a);'],
  [
    'a foreign key',
    'CONSTRAINT k PRIMARY KEY (a, b)',
    'CREATE TABLE s.c (x int, y varchar(20), CONSTRAINT f FOREIGN KEY (x, y) REFERENCES s.t (a, b));',
  ],
])('%s makes room for a wider number, and again for a shorter text, which needs a deletion', async (_, key, more) => {
  // An empty key adds no comma, which the index case needs. The blank before int in the
  // replacement below makes " int" into " bigint", and 20 becomes 10, so a and x grow while b and
  // y shrink.
  const ddl = `CREATE TABLE s.t (a int NOT NULL, b varchar(20) NOT NULL${key && `, ${key}`}); ${more}`;
  const [old, present] = await Promise.all(
    [ddl, ddl.replaceAll(' int', ' bigint').replaceAll('20', '10')].map((each) => modelOfDdl(each)),
  );
  // The wider number is applied here, the shorter text only by the deletions afterwards. The key,
  // index or foreign key covers both columns and has to make room each time. The helper is defined
  // further down, which works because this callback runs only after the whole module has been
  // evaluated.
  const { database, deletions } = await runWithoutDeletions(old!, present!, 'mssql');
  await database.run(deletions);
  const altered = await database.describe();
  await database.clear();
  await database.run(await writeDdl(present!));
  // The result of two steps is compared with the new model built from nothing, so an index or key
  // that was not put back after the second step would show.
  expect(altered).toEqual(await database.describe());
  await database.clear();
});

test('a new table of Redshift keeps the key whose column waits for a deletion', async () => {
  // Making n NOT NULL calls for a new table in Redshift. The column no has left the model but may
  // not be dropped, so the new table has to take it along together with its key k, which the new
  // model does not know either.
  const [old, present] = await Promise.all(
    ['no int CONSTRAINT k PRIMARY KEY, n int', 'n int NOT NULL'].map((columns) =>
      modelOfDdl(`CREATE TABLE s.t (id int, ${columns});`),
    ),
  );
  const database = await startDatabase('redshift');
  await database.run(await writeDdl(old!, { format: 'redshift' }));
  await database.run(await writeAlter(old!, present!, { format: 'redshift', applyDropStatements: false }));
  expect(await database.describe()).toContainEqual({ name: 'k', definition: 's.t PRIMARY KEY (no)' });
  await database.clear();
});

/** A model of the table and its child. The named columns are marked as the primary key, as a person ticks them. */
const readTicked = async ([table, ...ticked]: readonly string[]): Promise<Model> => {
  const { collections = [], ...model } = await modelOfDdl(`${table} ${child}`);
  // The columns of all tables are compared with the ticked names, those of the child included. The
  // child has only t and lang, so ticks such as id and x reach the parent alone.
  const mark = (field: Field): Field => (ticked.includes(field.name ?? '') ? { ...field, primaryKey: true } : field);
  return { ...model, collections: collections.map((each) => ({ ...each, properties: each.properties!.map(mark) })) };
};

const threeColumns = 'CREATE TABLE s.t (id int NOT NULL, x int NOT NULL, y int NOT NULL);';
/**
 * The first closing bracket is the one that ends the column list, since int has no length. The
 * result ends with "y int NOT NULL, CONSTRAINT u UNIQUE (id));". A column such as varchar(9) in
 * threeColumns would break this.
 */
const uniqueId = threeColumns.replace(')', ', CONSTRAINT u UNIQUE (id))');

// The child refers to s.t (id), so its foreign key depends on something unique over id. The cases
// change the marked primary key around it or exchange the index i for j; SQL Server does not drop
// an index that a foreign key uses, so the constraint must leave and return.
test.each([
  ['a marked primary key gains a column', [uniqueId, 'id'], [uniqueId, 'id', 'x']],
  [
    'the primary key is in other columns',
    [threeColumns, 'id'],
    [threeColumns.replace(')', ', PRIMARY KEY (x, y))'), 'id'],
  ],
  [
    'a unique index has another name',
    [`${threeColumns} CREATE UNIQUE INDEX i ON s.t (id);`],
    [`${threeColumns} CREATE UNIQUE INDEX j ON s.t (id);`],
  ],
] as const)('a foreign key is there again once %s', async (_what, before, now) => {
  const [old, present] = [await readTicked(before), await readTicked(now)];
  const database = await startDatabase('mssql');
  await database.run(await writeDdl(old, { choices: { primaryKeys: 'separate', uniqueKeys: 'separate' } }));
  await database.run(await writeAlter(old, present, { applyDropStatements: false }));
  expect(await database.describe()).toContainEqual(shortKeys[0]);
});

test('a script for Redshift also finds the names that a database keeps as they are quoted', async () => {
  const old = await modelOfDdl('CREATE TABLE s."Order Line" ("Line No" int);');
  // The rename keeps the id of the column, and matching by id makes it one. The table name keeps
  // its capital letters and its blank, while the new name comes back as place: a name written
  // without quotes is folded to lower case.
  const [{ properties: [column] = [], ...table }] = old.collections as [Entity];
  const present = { ...old, collections: [{ ...table, properties: [{ ...column!, name: 'Place', code: 'Place' }] }] };
  const database = await startDatabase('redshift');
  await database.run(await writeDdl(old, { format: 'redshift' }));
  await database.run(await writeAlter(old, present, { format: 'redshift', matching: 'id' }));
  expect(await database.describe()).toEqual([{ name: 's.Order Line', definition: 'place integer' }]);
});

/**
 * What remains is what a database would execute. Blank lines and lines that begin with "-- " go,
 * so a script made up entirely of notes and offered deletions gives an empty list.
 */
const listStatements = (script: string): readonly string[] =>
  script.split('\n').filter((line) => line && !line.startsWith('-- '));

// SQL Server accepts no varchar(max) as a key column of an index. The index can gain b only once b
// is varchar(90), and that step may cut texts and waits for a person. Nothing may run until then,
// not even dropping the old index.
test('an index stays as it is while the text of any length that it is to gain has not been cut', async () => {
  const write = (type: string, columns: string): Promise<Model> =>
    modelOfDdl(`CREATE TABLE s.t (a int, b varchar(${type})); CREATE INDEX i ON s.t (${columns});`);
  const script = await writeAlter(await write('max', 'a'), await write('90', 'a, b'), { applyDropStatements: false });
  expect(listStatements(script)).toEqual([]);
});

/**
 * The views form a chain: s.v shows all columns of the table and s.w all of s.v, so both depend on
 * the list of columns. s.counted reads the same table but shows none of its columns, so a new
 * column gives no reason to touch it. GO is on lines of its own because CREATE VIEW has to open
 * its batch.
 */
const read = (columns: string): Promise<Model> =>
  modelOfDdl(`CREATE TABLE s.t (${columns})
GO
CREATE VIEW s.v AS SELECT * FROM s.t
GO
CREATE VIEW s.w AS SELECT * FROM s.v
GO
CREATE VIEW s.counted AS SELECT COUNT(*) AS n FROM s.t`);

/** The application writes `SELECT *` itself where a view has nothing but its table. */
const withoutQueries = (model: Model): Model => ({
  ...model,
  views: model.views!.slice(0, 1).map((view) => ({ ...view, properties: [], selectStatement: '' })),
});

test.each(['mssql', 'redshift', 'snowflake'] as const)(
  '%s: a view that shows all columns has the new ones, too, and those above it',
  async (format) => {
    const database = await startDatabase(format);
    // The first list adds c between the two old columns, the second takes b away. Each is tried
    // with the queries as read and with withoutQueries, which is applied to both models, so that
    // the way a view is written is not a difference in itself.
    for (const columns of ['a int, c int, b int', 'a int']) {
      for (const change of [(model: Model) => model, withoutQueries]) {
        const old = change(await read('a int, b int'));
        const present = change(await read(columns));
        await database.run(await writeDdl(present, { format }));
        // A database built from the new model shows what the views should contain. It is cleared
        // before the old state is set up under the same names.
        const wanted = await database.describe();
        await database.clear();
        await database.run(await writeDdl(old, { format }));
        const script = await writeAlter(old, present, { format });
        // Redshift's views hold on to what they read, so it is away anyhow.
        if (format !== 'redshift') expect(script).not.toContain('counted');
        await database.run(script);
        expect(await database.describe()).toEqual(wanted);
        await database.clear();
      }
    }
  },
);

test.each(['mssql', 'redshift', 'snowflake'] as const)(
  '%s: a view that reads a deleted column and a renamed one is left to a person, and the rest runs',
  async (format) => {
    const old = await modelOfDdl(
      `CREATE TABLE s.t (gone int, freed int, old_name int)
GO
CREATE VIEW s.v AS SELECT gone, old_name FROM s.t
GO
CREATE VIEW s.above AS SELECT old_name AS o FROM s.v`,
    );
    const [table] = old.collections!;
    const database = await startDatabase(format);
    // Both rounds delete gone and freed and rename old_name. In the second, old_name takes the
    // name freed, so the deleted column has to be out of the way before the rename.
    // renameInQueries puts the new name into the queries, which leaves gone as the column that s.v
    // cannot have.
    for (const name of ['new_name', 'freed']) {
      const properties = [{ ...table!.properties![2]!, name, code: name }];
      const present = renameInQueries({ ...old, collections: [{ ...table!, properties }] }, old);
      await database.run(await writeDdl(old, { format }));
      const script = await writeAlter(old, present, { format, matching: 'id' });
      await database.run(script);
      // The table has to reach its final form even though a view on it cannot be written again.
      expect(await database.describe()).toContainEqual({ name: 's.t', definition: `${name} integer` });
      // The note must name the view and the column that it lacks, on one commented line. The next
      // check makes sure that the view is not listed twice there.
      expect(script).toMatch(/^-- .*s\.v.*: gone/m);
      expect(script).not.toContain('s.v, s.v');
      await database.clear();
    }
  },
);

const columns = 'id int, price int, price_old int';
/**
 * The same two tables are in both schemas with the same columns, so there is a matching pair at
 * each level: price and price_old, s.items and s.items_old, and the schemas s and r.
 */
const goods = `CREATE SCHEMA s; CREATE SCHEMA r;
  CREATE TABLE s.items (${columns}); CREATE TABLE s.items_old (${columns});
  CREATE TABLE r.items (${columns}); CREATE TABLE r.items_old (${columns});`;

/** A column, a table or a schema and another one, each with what is in it. */
const pickTwo = ({ buckets, collections }: Model, level: string): readonly (readonly Id[])[] => {
  // Two lists of ids come back in which equal places correspond, because both sides have the same
  // structure. For a table that is its own id and then those of its columns; for a schema its id
  // and then each of its tables with their columns. A column uses the last two fields of the first
  // table, so a model with one table will do at that level.
  const [items, oldItems] = collections!;
  const listIds = ({ id, properties = [] }: Entity): readonly Id[] => [id, ...properties.map((field) => field.id)];
  if (level === 'column') return items!.properties!.slice(-2).map(({ id }) => [id]);
  if (level === 'table') return [items!, oldItems!].map(listIds);
  return buckets!.map(({ id }) => [id, ...collections!.filter(({ bucketId }) => bucketId === id).flatMap(listIds)]);
};

/** The second one has the name of the first, which has gone, or exchanges names with it. */
const handOn = (model: Model, level: string, way: string): Model => {
  const [first, second] = pickTwo(model, level) as [readonly Id[], readonly Id[]];
  // Names stay where they are and ids move. For price and price_old, an exchange gives the field
  // named price the id of price_old and the other way round, so matching by id sees two renames.
  // Otherwise the field named price_old gets the id of price, and the one named price a new id:
  // price is renamed, the former price_old is deleted, and a new price is added.
  const ids = second.flatMap((id, place) => [
    [id, first[place]!],
    [first[place]!, way === 'exchange' ? id : `${first[place]} new`],
  ]);
  return replaceIdsByMap(Object.fromEntries(ids), model);
};

/**
 * Three levels times two ways give six cases, and the three dialects below make that eighteen
 * tests.
 */
const ways = ['column', 'table', 'schema'].flatMap((level) => [[level, 'exchange'] as const, [level, 'new'] as const]);

test.each(
  (['mssql', 'redshift', 'snowflake'] as const).flatMap((format) => ways.map((way) => [format, ...way] as const)),
)('%s: a %s hands its name on (%s), and a second run changes nothing', async (format, level, way) => {
  const { collections, ...model } = await modelOfDdl(goods);
  const old = { ...model, collections: collections!.map((entity) => ({ ...entity, ifNotExist: true })) };
  const handedOn = handOn(old, level, way);
  const [items, ...others] = handedOn.collections!;
  // The additional column is a copy of the first one with its own id and name. It gives a script
  // something to look for in the database that is there only after it has run.
  const field = { ...items!.properties![0]!, id: 'other', name: 'other', code: 'other' };
  const withOther = {
    ...handedOn,
    collections: [{ ...items!, properties: [...items!.properties!, field] }, ...others],
  };
  const database = await startDatabase(format);
  for (const applyDropStatements of [true, false]) {
    for (const present of [handedOn, withOther]) {
      await database.clear();
      await database.run(await writeDdl(old, { format }));
      await database.fill();
      const before = await database.readValues();
      const script = await writeAlter(old, present, { format, matching: 'id', applyDropStatements });
      await database.run(script);
      const values = await database.readValues();
      // Only the other column tells whether the script has run.
      const isShown = present === withOther && level === 'column';
      // With deletions, values may differ from before only for an exchange of columns that comes
      // with the additional one. In the other combinations the script must leave the values as
      // they are. The second argument of expect is the message of a failure, so the script in
      // question is printed with it.
      if (applyDropStatements) expect(isEqual(values, before), script).toBe(!isShown);
      // goesOn continues after a statement that fails, as some clients do. A script that stops
      // itself with an error therefore has to keep its later statements from taking effect, or the
      // names would be swapped back.
      await database.run(script, { goesOn: true });
      expect(await database.readValues(), script).toEqual(values);
    }
  }
  await database.clear();
});

/** A filled database after the update that deletes nothing, and the deletions that this offers. */
const runWithoutDeletions = async (old: Model, present: Model, format: Dialect) => {
  const database = await startDatabase(format);
  await database.run(await writeDdl(old, { format }));
  await database.fill();
  const script = await writeAlter(old, present, { format, matching: 'id', applyDropStatements: false });
  await database.run(script);
  // The deletions come from the very script that has just run, where they are comments. They fit
  // the state the database is in now, so they have to run after it and before any other change.
  return { database, deletions: activate(script) };
};

test.each(['mssql', 'redshift', 'snowflake'] as const)(
  '%s: names are exchanged once, although the script without deletions has run before',
  async (format) => {
    const old = await modelOfDdl('CREATE TABLE s.items (id int, price int, price_old int, discount int)');
    const [items] = old.collections!;
    const [id, price, oldPrice, discount] = items!.properties!;
    // The two prices exchange names, and discount gives way to tax, which is a copy with an id of
    // its own. Deleting discount waits for a person, so after the first run the database holds
    // discount and tax side by side.
    const present: Model = {
      ...old,
      collections: [
        {
          ...items!,
          properties: [
            id!,
            { ...price!, name: 'price_old', code: 'price_old' },
            { ...oldPrice!, name: 'price', code: 'price' },
            { ...discount!, id: 'tax', name: 'tax', code: 'tax' },
          ],
        },
      ],
    };
    const { database } = await runWithoutDeletions(old, present, format);
    const values = await database.readValues();
    // This script starts from the same old model, not from the state that the first run left. It
    // now includes the deletions, and must notice that the names were exchanged before. The values
    // have to stay as they are, even those of discount.
    const script = await writeAlter(old, present, { format, matching: 'id' });
    await database.run(script, { goesOn: true });
    expect(await database.readValues(), script).toEqual(values);
    await database.clear();
  },
);

test.each(['mssql', 'redshift', 'snowflake'] as const)(
  '%s: an exchange of names that nothing would show is left to a person',
  async (format) => {
    const joined = await modelOfDdl(`CREATE TABLE s.items (id int PRIMARY KEY, price int, price_old int);
      CREATE TABLE s.t (note varchar(9), item int, CONSTRAINT fk FOREIGN KEY (item) REFERENCES s.items (id));`);
    const old = { ...joined, relationships: [] };
    const exchanged = handOn(joined, 'column', 'exchange');
    // Only the first "length":9 is replaced, which is that of note in s.t. The update then has a
    // wider text and a new foreign key besides the exchange, but neither is to serve as proof that
    // the exchange has happened.
    const present = JSON.parse(JSON.stringify(exchanged).replace('"length":9', '"length":20')) as Model;
    const database = await startDatabase(format);
    await database.run(await writeDdl(old, { format }));
    await database.fill();
    // Without a value in item, no row can violate the new foreign key. Unchanged values afterwards
    // are then not merely due to that constraint failing.
    await database.run('UPDATE s.t SET item = NULL');
    const values = await database.readValues();
    const script = await writeAlter(old, present, { format, matching: 'id' });
    await database.run(script);
    expect(await database.readValues(), script).toEqual(values);
    expect(script).toMatch(/^-- .*price_old/m);
    await database.clear();
  },
);

test.each(['mssql', 'snowflake'] as const)(
  '%s: a column that has moved to another table is deleted where it was, and is filled in between',
  async (format) => {
    const old = await modelOfDdl('CREATE TABLE s.people (id int, born int)\nCREATE TABLE s.clients (no int)');
    const [people, clients] = old.collections!;
    const [id, born] = people!.properties!;
    // The field born moves with its id from one table to the other. The update without deletions
    // creates it in s.clients and leaves it in s.people, so there is time to copy the values in
    // between.
    const present: Model = {
      ...old,
      collections: [
        { ...people!, properties: [id!] },
        { ...clients!, properties: [...clients!.properties!, born!] },
      ],
    };
    const { database, deletions } = await runWithoutDeletions(old, present, format);
    await database.run('UPDATE s.clients SET born = 1990');
    const values = await database.readValues();
    await database.run(deletions);
    // All values but those of s.people.born have to be the same, the ones written to
    // s.clients.born in the meantime included. The deletions must not create that column again or
    // empty it.
    expect(await database.readValues()).toEqual(values.filter(({ name }) => name !== 's.people.born'));
    await database.clear();
  },
);

test.each(['mssql', 'redshift', 'snowflake'] as const)('%s: another column replaces the only one', async (format) => {
  // The columns match neither by id nor by name, so this is a deletion and an addition. A table in
  // SQL Server needs at least one column, so the new one has to come before the old one goes.
  const [old, present] = await Promise.all(
    ['name', 'label'].map((column) => modelOfDdl(`CREATE TABLE s.tag (${column} int)`)),
  );
  const database = await startDatabase(format);
  await database.run(await writeDdl(old!, { format }));
  await database.run(await writeAlter(old!, present!, { format }));
  expect(await database.describe()).toEqual([{ name: 's.tag', definition: 'label integer' }]);
  await database.clear();
});

test.each(['mssql', 'redshift', 'snowflake'] as const)(
  '%s: the default schema gets another name, and has it back later',
  async (format) => {
    const old = await modelOfDdl('CREATE TABLE dbo.t (id int)');
    const present = { ...old, buckets: old.buckets!.map((bucket) => ({ ...bucket, name: 'shop', code: 'shop' })) };
    const database = await startDatabase(format);
    // The schema and the table are written by hand here rather than by writeDdl, so dbo is there
    // under exactly this name in all three dialects.
    await database.run('CREATE SCHEMA dbo; CREATE TABLE dbo.t (id int);');
    await database.fill();
    const [column] = await database.readValues();
    // The second round starts from what the first has left. The values of the single column must
    // survive both, with only the name in front of them changed, from dbo.t.id to shop.t.id and
    // back.
    for (const [from, to, name] of [
      [old, present, 'shop.t.id'],
      [present, old, 'dbo.t.id'],
    ] as const) {
      const script = await writeAlter(from, to, { format, matching: 'id' });
      await database.run(script);
      expect(await database.readValues()).toEqual([{ ...column, name }]);
      // A server may have its default schema again by then, with something else in it.
      await database.run('CREATE SCHEMA IF NOT EXISTS dbo; CREATE TABLE dbo.other (id int);');
      // With dbo there again, the script finds the schema that it renamed before. Run once more,
      // it must neither move dbo.other along nor lose the renamed table.
      await database.run(script, { goesOn: true });
      expect(await database.readValues()).toEqual(expect.arrayContaining([{ ...column, name }]));
      expect(await database.describe()).toContainEqual({ name: 'dbo.other', definition: 'id integer' });
      // After the first round the dialects other than SQL Server need dbo gone, because the second
      // round renames shop to that name. SQL Server cannot drop its dbo schema. After the second
      // round dbo holds the table t, so it is not dropped there.
      await database.run(`DROP TABLE dbo.other; ${format !== 'mssql' && to === present ? 'DROP SCHEMA dbo;' : ''}`);
    }
    await database.clear();
  },
);

test.each(['redshift', 'snowflake'])('%s: the default schema is renamed once', async (format) => {
  const old = await modelOfDdl('CREATE TABLE public.t (id int)');
  const present = { ...old, buckets: old.buckets!.map((bucket) => ({ ...bucket, name: 'shop', code: 'shop' })) };
  const scripts = [
    await writeAlter(old, present, { format, matching: 'id' }),
    await writeAlter(present, old, { format, matching: 'id' }),
  ];
  // The pattern collects the lines that begin with ALTER SCHEMA. One entry in each list means that
  // each direction renames the schema with a single statement.
  expect(scripts.map((script) => script.match(/^ALTER SCHEMA.*/gm))).toEqual([
    [expect.stringContaining('RENAME TO shop;')],
    [expect.stringContaining('ALTER SCHEMA shop RENAME')],
  ]);
});

test('a script for another database than that of the model finds a table in the default schema of its own', async () => {
  const [old, present] = await Promise.all(
    ['a int', 'a int, b int'].map(async (columns) => {
      const { collections = [], ...model } = await modelOfDdl(
        `CREATE TABLE dbo.extra (${columns}); CREATE TABLE dbo.t (${columns})`,
      );
      // Only the first table loses its schema; dbo.t keeps it. The models belong to SQL Server
      // while the script is for Redshift, and extra without a schema has to be written as plain
      // extra, not with the dbo of SQL Server.
      return { ...model, collections: [omit(collections[0]!, ['bucketId']), ...collections.slice(1)] };
    }),
  );
  const target = {
    ...exampleTarget,
    target: { ...exampleTarget.target, title: 'SQL Server' },
    forwardEngineeringConfig: { ...exampleTarget.forwardEngineeringConfig, ddlType: 'redshift' },
  };
  const script = await scriptOf({ target, model: compareModels(old!, present!), kindKey: 'DdlScript' });
  expect(script).toContain('ALTER TABLE extra ADD COLUMN b INT;');
});

test('a column that was added in front of another one may exchange names with it', async () => {
  const [first, second] = await Promise.all(
    ['a int', 'b int, a int'].map((each) => modelOfDdl(`CREATE TABLE s.t (${each});`)),
  );
  const database = await startDatabase('mssql');
  await database.run(await writeDdl(first!));
  await database.run(await writeAlter(first!, second!));
  const third = handOn(second!, 'column', 'exchange');
  await expect(database.run(await writeAlter(second!, third, { matching: 'id' }))).resolves.toBeUndefined();
});

test('Redshift: a statement that fails takes back all others, whatever a client does after it', async () => {
  const view = (columns: string): string => `CREATE VIEW s.v AS SELECT ${columns} FROM s.t;`;
  const old = await modelOfDdl(`CREATE TABLE s.t (a int, b varchar(9), c int); ${view('b')}`);
  const present = await modelOfDdl(
    `CREATE TABLE s.t (a int, b varchar(20)); CREATE TABLE s.added (x int); ${view('b, a')}`,
  );
  const database = await startDatabase('redshift');
  await database.run(await writeDdl(old, { format: 'redshift' }));
  // A table with the name of the one that the script creates is already there, so that statement
  // fails in the middle of an update that also widens b, drops c and changes the view.
  await database.run('CREATE TABLE s.added (other int);');
  await database.fill();
  const look = async () => [await database.describe(), await database.readValues()];
  const state = await look();
  const script = await writeAlter(old, present, { format: 'redshift' });
  await database.run(script, { goesOn: true });
  // Structure and values are compared together, so a partial update would show in either of them,
  // even when the client has gone on after the failure.
  expect(await look()).toEqual(state);

  await database.run('DROP TABLE s.added;');
  await database.run(script);
  // With the table out of the way the same script runs through. The view is written as b, a and
  // described as a, b, so the order of columns in a view's definition says nothing here.
  expect((await database.describe()).map(({ definition }) => definition)).toEqual([
    'x integer',
    'a integer, b character varying(20)',
    'a, b',
  ]);
  await database.clear();
});

test('Redshift: without the option for drops, a view that was away for a longer text is there again', async () => {
  const read = (columns: string, views: readonly string[]): Promise<Model> =>
    modelOfDdl(
      [`CREATE TABLE s.t (${columns})`, ...views.map((query, place) => `CREATE VIEW s.v${place} AS ${query}`)].join(
        '\nGO\n',
      ),
    );
  // The views are called s.v0 to s.v4 by their place. They cover what may get in the way: v1 reads
  // two columns that are renamed, v2 reads v0, and v3 and v4 read columns that are deleted. Four
  // of them read note, which Redshift cannot widen while a view uses it.
  const old = await read('id int, note varchar(9), price int, price_new int, gone int, code int', [
    'SELECT note, id FROM s.t',
    'SELECT note, price_new, code AS c FROM s.t',
    'SELECT v0.id, t.price_new FROM s.v0 JOIN s.t ON v0.id = t.id',
    'SELECT note, price FROM s.t',
    'SELECT note, gone FROM s.t',
  ]);
  const [table] = old.collections!;
  // An empty array drops a field, so price and gone leave the model. price_new then takes the name
  // price, which the database cannot give it while the deletion of the old price is waiting.
  const fields = table!.properties!.flatMap((field) => {
    if (field.name === 'price' || field.name === 'gone') return [];
    if (field.name === 'code') return { ...field, name: 'codes', code: 'codes' };
    if (field.name === 'price_new') return { ...field, name: 'price', code: 'price' };
    return field.name === 'note' ? { ...field, length: 20 } : field;
  });
  const renamed = renameInQueries({ ...old, collections: [{ ...table!, properties: fields }] }, old);
  // The third view still needs the column that the first one is to lose.
  const views = renamed.views!.map((view, place) =>
    place === 0 ? { ...view, selectStatement: 'SELECT note FROM s.t' } : view,
  );
  const database = await startDatabase('redshift');
  await database.run(await writeDdl(old, { format: 'redshift' }));
  const before = await database.describe();
  const choices = { format: 'redshift', matching: 'id', applyDropStatements: false } as const;
  await database.run(await writeAlter(old, { ...renamed, views }, choices));
  // Only the longer text and the free name codes are expected. price_new keeps its name until
  // price has gone, and the views come back with the columns they had. v0 also keeps id, although
  // its new query drops it, because v2 joins on it.
  expect(await database.describe()).toEqual(
    before.map((each) => ({
      ...each,
      definition: each.definition.replace('varying(9)', 'varying(20)').replace('code', 'codes'),
    })),
  );
  await database.clear();
});

test('Redshift: a new type that is no text is no reason to look for long ones', async () => {
  const old = await modelOfDdl('CREATE TABLE s.t (a varchar(max))');
  const [table] = old.collections!;
  // The column changes from a text of the greatest length to json. OCTET_LENGTH measures a text in
  // bytes, which helps to find values too long for a varchar; with a new type that has no such
  // length there is nothing to measure.
  const properties = [{ ...table!.properties![0]!, childType: 'json', description: 'Other' }];
  const script = await writeAlter(old, { ...old, collections: [{ ...table!, properties }] }, { format: 'redshift' });
  expect(script).not.toContain('OCTET_LENGTH');
});

// In the first case the table can stay and b is dropped. In the second b changes from bigint to
// int, which takes a new table in Redshift, so the text is cut on another way and the same check
// has to hold there.
test.each([
  ['', 'a varchar(9), b int', 'a varchar(2)'],
  ['of a new table', 'a varchar(9), b bigint NOT NULL', 'a varchar(2), b int NOT NULL'],
])('Redshift: a text that is too long for its new type %s takes everything back', async (_what, ...columns) => {
  const [old, present] = await Promise.all(columns.map((each) => modelOfDdl(`CREATE TABLE s.t (${each})`)));
  const database = await startDatabase('redshift');
  await database.run(await writeDdl(old!, { format: 'redshift' }));
  // The text long has four characters, and varchar(2) holds two, so the script has to fail and
  // leave both columns as they were. After the update to ok, which just fits, the same script runs
  // through.
  await database.run("INSERT INTO s.t VALUES ('long', 1);");
  const values = await database.readValues();
  const script = await writeAlter(old!, present!, { format: 'redshift' });
  await expect(database.run(script)).rejects.toThrow('too long');
  expect(await database.readValues()).toEqual(values);
  await database.run("UPDATE s.t SET a = 'ok';");
  await database.run(script);
  expect((await database.describe())[0]?.definition).toMatch(/^a character varying\(2\)/);
  await database.clear();
});

test('Redshift: the names that a server has made up for keys are no change, and found after a rename', async () => {
  const write = (table: string, column: string, ...names: readonly string[]): string => {
    // Names that are not given fall back to an empty string, so the same function writes the keys
    // with names and without them.
    const [primary = '', unique = '', foreign = ''] = names.map((name) => `CONSTRAINT ${name} `);
    return `CREATE TABLE s.${table} (id int, ${column} varchar(9) NOT NULL, ${primary}PRIMARY KEY (id), ${unique}UNIQUE (${column}));
      CREATE TABLE s.orders (customer int, ${foreign}FOREIGN KEY (customer) REFERENCES s.${table} (id));`;
  };
  const first = write('customers', 'email');
  const nameless = await modelOfDdl(first);
  // The quotes in the patterns limit the change to whole values of the JSON text. The column
  // customer stays as it is, and ids that are not exactly one of these words keep matching.
  const renamed = JSON.parse(
    JSON.stringify(nameless).replaceAll('"customers"', '"clients"').replaceAll('"email"', '"mail"'),
  ) as Model;
  const madeUp = ['customers_pkey', 'customers_email_key', 'orders_customer_fkey'];
  const dumped = await modelOfDdl(write('clients', 'mail', ...madeUp), 'postgres');
  const database = await startDatabase('redshift');
  // The DDL runs as it is written, without writeDdl, so that the server makes up the names. They
  // follow the PostgreSQL pattern of table, column and suffix, and keep customers and email after
  // the rename, as the names in madeUp do.
  await database.run(`CREATE SCHEMA s; ${first}`);
  await database.run(await writeAlter(nameless, renamed, { format: 'redshift', matching: 'id' }));
  const names = (await database.describe()).map(({ name }) => name);
  expect(names).toEqual(expect.arrayContaining(madeUp));
  // One model has no names for its keys, the other has those of the server. In neither direction
  // may that count as a change.
  for (const versions of [
    [renamed, dumped],
    [dumped, renamed],
  ] as const) {
    const script = await writeAlter(...versions, { format: 'redshift' });
    expect(listStatements(script)).toEqual([]);
  }
  const others = await modelOfDdl(
    'CREATE TABLE s.clients (id int, mail varchar(9) NOT NULL PRIMARY KEY); CREATE TABLE s.orders (customer int);',
  );
  // The primary key moves to mail, and the unique and foreign keys go. The old model has no names
  // for them, and the table has been renamed since they were created, so the script must find them
  // in the database.
  await database.run(await writeAlter(renamed, others, { format: 'redshift' }));
  expect((await database.describe()).map(({ definition }) => definition)).toEqual([
    'id integer, mail character varying(9)',
    'customer integer',
    's.clients PRIMARY KEY (mail)',
  ]);
  await database.clear();
});

/**
 * The first double bracket closes REFERENCES s.t (id), so the text becomes "(id) ON DELETE SET
 * NULL);".
 */
const emptied = child.replace('))', ') ON DELETE SET NULL)');

test.each([
  ['its model still has it', key + emptied, true],
  ['its model still has it, and nothing is deleted', key + emptied, false],
  ['it goes with a table that stays for now', 'CREATE TABLE s.c (t int, lang varchar(9));', false],
])('a foreign key comes back without an action that would empty a filled column: %s', async (_when, to, drops) => {
  // The first "t int" in these texts is the child's column, which becomes NOT NULL. A deletion in
  // s.t could not set it to NULL any more, so f returns in its plain form, as shortKeys has it. In
  // the third case the new model has neither s.t nor f, but without deletions both stay.
  expect(await alter(key + emptied, to.replace('t int', 't int NOT NULL'), 'mssql', drops)).toEqual(shortKeys);
});

const otherChild = 'CREATE TABLE s.d (t int, CONSTRAINT g FOREIGN KEY (t) REFERENCES s.t (id));';
const shortChild = 'CREATE TABLE s.c (lang varchar(9));';

test.each([
  ['column', 'replaces the key', shortChild, longerKey.replace('5', '9') + otherChild + shortChild],
  ['table', 'replaces the key', '', longerKey.replace('5', '9') + otherChild],
  ['column', 'drops the table', shortChild, `CREATE TABLE s.d (t int); ${shortChild}`],
  ['column', 'drops both tables', shortChild, 'CREATE TABLE s.d (t int);'],
])('a foreign key that was left with its %s stops a script that %s, before it drops anything', async (...given) => {
  const [, , second, third] = given;
  // In the first model s.t is referred to by g from s.d and by f from s.c. The second model drops
  // the column t or the whole of s.c, and the third changes or removes s.t.
  const versions = [key + otherChild + child, key + otherChild + second, third];
  const [first, next, last] = (await Promise.all(versions.map((each) => modelOfDdl(each)))) as [Model, Model, Model];
  for (const format of ['mssql', 'redshift'] as const) {
    const database = await startDatabase(format);
    await database.run(await writeDdl(first, { format }));
    // Without deletions f stays in the database although the second model no longer has it. The
    // script after this one is written from that model, so it cannot know of f beforehand.
    await database.run(await writeAlter(first, next, { format, applyDropStatements: false }));
    const listNames = async () => (await database.describe()).map(({ name }) => name);
    const names = await listNames();
    const script = await writeAlter(next, last, { format });
    await database.run(script, { goesOn: true });
    // The foreign key f blocks the new key or the removal of s.t. The list has to be complete even
    // with a client that goes on after the error, so g, which the script does know, may not have
    // been dropped either.
    expect(await listNames()).toEqual(names);

    // Once a person has removed f, the same script has to run without being written again.
    await database.run('ALTER TABLE s.c DROP CONSTRAINT f;');
    await expect(database.run(script)).resolves.toBeUndefined();
    await database.clear();
  }
});

test('a foreign key that was half-finished for one update is no reason to stop when it goes with the key of its parent', async () => {
  const [whole, present] = await Promise.all(
    [key + child, longerKey.replace('5', '9') + shortChild].map((each) => modelOfDdl(each)),
  );
  const relationship = { ...whole!.relationships![0]!, name: 'fk_t_id_to_c_t', code: '' };
  const versions = [
    { ...whole!, relationships: [relationship] },
    { ...whole!, relationships: [{ ...relationship, childField: [] }] },
    present!,
  ] as const;
  const database = await startDatabase('mssql');
  await database.run(await writeDdl(versions[0]));
  await database.run(await writeAlter(versions[0], versions[1], { matching: 'id' }));
  // The four entries are the two tables, the primary key and the foreign key, so the half-finished
  // version has not removed the constraint. After the next update three are left. Unlike in the
  // test above, the old model still has the relationship, so the script can take the constraint
  // away itself.
  expect(await database.describe()).toHaveLength(4);
  await database.run(await writeAlter(versions[1], versions[2]));
  expect(await database.describe()).toHaveLength(3);
  await database.clear();
});

test.each(['mssql', 'redshift'] as const)('%s: a second run adds no second key without a name', async (format) => {
  const [old, present] = await Promise.all(
    ['a int, b int', 'a int, b int, UNIQUE (a), UNIQUE (a, b)'].map((each) => modelOfDdl(`CREATE TABLE s.t (${each})`)),
  );
  const database = await startDatabase(format);
  await database.run(await writeDdl(old!, { format }));
  const script = await writeAlter(old!, present!, { format });
  await database.run(script);
  // The keys have no names that a second run could find, so it has to recognize them by their
  // columns. UNIQUE (a) and UNIQUE (a, b) share a, which shows that the complete list of columns
  // must be compared.
  await database.run(script);
  expect((await database.describe()).map(({ definition }) => definition)).toEqual([
    'a integer, b integer',
    's.t UNIQUE (a, b)',
    's.t UNIQUE (a)',
  ]);
  await database.clear();
});

const shop = `CREATE TABLE s.t (id int NOT NULL, price decimal(9,2), CONSTRAINT pk PRIMARY KEY (id));
CREATE TABLE s.c (t int, CONSTRAINT f FOREIGN KEY (t) REFERENCES s.t (id))
GO
CREATE VIEW s.v AS SELECT id, price FROM s.t`;

test.each([
  ['a wider number', shop.replace('9,2', '12,2')],
  ['a default', shop.replace('9,2)', '9,2) DEFAULT 5')],
  ['a value in each row', shop.replace('9,2)', '9,2) NOT NULL')],
  ['a wider key, and what refers to it', shop.replaceAll(' int', ' bigint')],
  ['another schema', shop.replaceAll('s.t', 'r.t')],
])('Redshift: a table gets %s, and keeps its rows, keys and views', async (_what, wanted) => {
  const [old, given] = [await modelOfDdl(shop), await modelOfDdl(wanted)];
  // A table is known by its id where its schema tells another one.
  const ids = (model: Model) => [
    ...model.collections!,
    ...model.collections!.flatMap(({ properties = [] }) => properties),
  ];
  // The ids of the new model are replaced by those of the old one at the same place in the list,
  // throughout the JSON text, so references to them change as well. This needs both models to have
  // the same tables and columns in the same order; a case that adds a column would pair the wrong
  // ids.
  const present = ids(old).reduce(
    (text, { id }, place) => text.replaceAll(ids(given)[place]!.id, id),
    JSON.stringify(given),
  );
  const database = await startDatabase('redshift');
  await database.run(await writeDdl(given, { format: 'redshift' }));
  const structure = await database.describe();
  await database.clear();

  await database.run(await writeDdl(old, { format: 'redshift' }));
  await database.fill();
  // Cutting two characters removes the schema, so that s.t.id and r.t.id both become t.id. Sorting
  // makes the comparison independent of the order in which the tables were created.
  const look = async () => (await database.readValues()).map(({ name, values }) => [name.slice(2), values]).toSorted();
  const values = await look();
  const script = await writeAlter(old, JSON.parse(present) as Model, { format: 'redshift', matching: 'id' });
  await database.run(script);
  expect(await database.describe()).toEqual(structure);
  expect(await look()).toEqual(values);
  await database.clear();
});

test('Redshift: no new table takes the rows of one with a column that the model does not know', async () => {
  const [old, present] = [await modelOfDdl(shop), await modelOfDdl(shop.replace('9,2)', '9,2) NOT NULL'))];
  const database = await startDatabase('redshift');
  // The column left_over exists only in the database. A new table built from the model would lose
  // its values without notice, so the script has to stop before it changes anything.
  await database.run(`${await writeDdl(old, { format: 'redshift' })}\nALTER TABLE s.t ADD COLUMN left_over INT;`);
  const before = await database.describe();
  const script = await writeAlter(old, present, { format: 'redshift' });
  await expect(database.run(script)).rejects.toThrow("columns that the model doesn't have");
  expect(await database.describe()).toEqual(before);
  await database.clear();
});

test('a view on a view of a table has no key, so the table keeps the name of its own', async () => {
  const [old, present] = await Promise.all(
    ['id int', 'id int, note int'].map((columns) =>
      modelOfDdl(`CREATE TABLE s.orders (${columns}, CONSTRAINT pk_orders PRIMARY KEY (id))
GO
CREATE VIEW s.v AS SELECT * FROM s.orders
GO
CREATE VIEW s.w AS SELECT * FROM s.v`),
    ),
  );
  // Adding note touches the table and the views above it, but the primary key stays the same. Its
  // name in the script would mean that the key was renamed or built again.
  expect(await writeAlter(old!, present!)).not.toContain('pk_orders');
});

test('a column that a bound view reads gets another name while the view is away', async () => {
  // SQL Server refuses to rename a column that a view WITH SCHEMABINDING reads. Renaming a
  // therefore takes the view away and creates it again, while b is not read by the view and its
  // rename must leave the view alone.
  const old = await modelOfDdl(
    'CREATE TABLE s.t (a int, b int)\nGO\nCREATE VIEW s.v WITH SCHEMABINDING AS SELECT a FROM s.t',
  );
  const [table] = old.collections!;
  const rename = (name: string): Model => {
    const properties = table!.properties!.map((field) =>
      field.name === name ? { ...field, name: 'c', code: 'c' } : field,
    );
    return renameInQueries({ ...old, collections: [{ ...table!, properties }] }, old);
  };
  const database = await startDatabase('mssql');
  await database.run(await writeDdl(old));
  await database.run(await writeAlter(old, rename('a'), { matching: 'id' }));
  expect((await database.describe()).map(({ name }) => name)).toEqual(['s.t', 's.v']);
  await database.clear();
  expect(await writeAlter(old, rename('b'), { matching: 'id' })).not.toContain('VIEW');
});

test('Redshift makes up no name that another table or column has', async () => {
  // The column new_price and the table old_orders have names that a script could well choose for
  // its temporary ones. Both changes, a wider number and a column with NOT NULL, give it a reason
  // to need such names.
  const [old, present] = await Promise.all(
    ['price int', 'price bigint, note int NOT NULL'].map((columns) =>
      modelOfDdl(`CREATE TABLE s.orders (${columns}, new_price int); CREATE TABLE s.old_orders (id int)`),
    ),
  );
  const database = await startDatabase('redshift');
  await database.run(await writeDdl(old!, { format: 'redshift' }));
  await database.run('INSERT INTO s.old_orders VALUES (1);');
  await database.run(await writeAlter(old!, present!, { format: 'redshift' }));
  expect(await database.readValues()).toContainEqual(expect.objectContaining({ name: 's.old_orders.id', values: '1' }));
  // Besides the two tables nothing may be left, so whatever the script has created for the time
  // being has to be gone.
  expect(await database.describe()).toHaveLength(2);
  await database.clear();
});

// An IDENTITY column must have a numeric type, so int IDENTITY cannot become varchar(36) in place.
// That change is left to a person, and s.c.p has to wait with it because f joins the two. To
// bigint IDENTITY all columns can grow in one script.
test.each([
  { name: 'keeps what refers to it, and its type', next: 'varchar(36)', type: 'varchar(36)', isKept: true },
  { name: 'lets others grow with it', next: 'bigint IDENTITY', type: 'bigint', isKept: false },
])('a column that numbers its rows $name', async ({ next, type, isKept }) => {
  const [old, present] = await Promise.all(
    [
      ['int IDENTITY', 'int', ''],
      [next, type, ', CONSTRAINT g FOREIGN KEY (p) REFERENCES s.p (id)'],
    ].map(([parentType, childType, added]) =>
      modelOfDdl(`CREATE TABLE s.p (id ${parentType} NOT NULL, CONSTRAINT pk PRIMARY KEY (id));
        CREATE TABLE s.c (p ${childType}, CONSTRAINT f FOREIGN KEY (p) REFERENCES s.p (id));
        CREATE TABLE s.d (p ${childType}${added})`),
    ),
  );
  for (const applyDropStatements of [false, true]) {
    const script = await writeAlter(old!, present!, { applyDropStatements });
    // The line break in front of ALTER leaves out statements that are only offered as comments. In
    // the first case s.d alone changes, since no foreign key holds its column yet.
    const changed = ['p', 'c', 'd'].filter((table) => script.includes(`\nALTER TABLE [s].[${table}] ALTER COLUMN`));
    expect(changed).toEqual(isKept ? ['d'] : ['p', 'c', 'd']);
    expect(script.includes('DROP CONSTRAINT [f]')).toBe(!isKept);
    // The new foreign key g needs equal types. With id still int and s.d.p already varchar(36) it
    // cannot be added, whereas with bigint on both sides it can.
    expect(script.includes('\nALTER TABLE [s].[d] ADD CONSTRAINT [g]')).toBe(!isKept);
    expect(script.match(/^-- s\.p: \[id\] VARCHAR/gm) ?? []).toHaveLength(isKept ? 1 : 0);
    expect(script.includes('change these, too: s.c.p\n')).toBe(isKept);
  }
});

test.each<Dialect>(['mssql', 'redshift', 'snowflake', 'synapse'])(
  '%s: an update that is a comment runs once a person activates it line by line, and its notes stay comments',
  async (format) => {
    const old = await modelOfDdl('CREATE TABLE s.t (a int, b int, c varchar(9));');
    const [table] = old.collections!;
    const [a, b, c] = table!.properties!;
    const properties = [
      { ...a!, name: 'b', code: 'b' },
      { ...b!, name: 'a', code: 'a' },
      { ...c!, required: true },
    ];
    const present = { ...old, collections: [{ ...table!, properties }] };
    const script = await writeAlter(old, present, { format, matching: 'id' });
    // Blocks are separated by blank lines, and the first one, which says that the script is a
    // comment, is set aside. Below, one "-- " is taken off each line of the rest. A note has to be
    // a comment even after that, or the database would try to run it.
    const [, ...offered] = script.split('\n\n');
    const database = await startDatabase(format);
    await database.clear();
    await database.run(await writeDdl(old, { format }));
    await database.run("INSERT INTO s.t VALUES (1, 2, 'x')");
    await database.run(offered.join('\n\n').replaceAll(/^-- /gm, ''));
    expect(script).toMatch(/^-- This whole script is a comment/);
    const values = (await database.readValues()).map((column) => `${column.name} ${column.values}`);
    // The row was inserted as a = 1 and b = 2. After the exchange the values are still in their
    // columns, but these have the other names, so a reads 2 and b reads 1.
    expect(values.toSorted()).toEqual(['s.t.a 2', 's.t.b 1', 's.t.c x']);
  },
);

test('a foreign key to a new table says that all above has happened when rows refer to what that lacks', async () => {
  const old = await modelOfDdl('CREATE TABLE s.c (p int);');
  const present = await modelOfDdl(`CREATE TABLE s.p (id int NOT NULL, CONSTRAINT pk PRIMARY KEY (id));
    CREATE TABLE s.c (p int, CONSTRAINT f FOREIGN KEY (p) REFERENCES s.p (id));`);
  // The new s.p has no rows, so values in s.c.p refer to nothing and the foreign key may fail. The
  // COMMIT in front of it keeps everything above, and the note between the two tells a person so.
  expect(await writeAlter(old, present)).toMatch(/^COMMIT;\n-- A new table is empty\..*\nALTER TABLE .* \[f\] /m);
});
