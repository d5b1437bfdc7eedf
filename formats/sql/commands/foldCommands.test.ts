/*
 * Runs small DDL scripts through the parser and the folding, then compares the resulting model
 * with what the script leaves behind at its end. PostgreSQL cases go straight through the
 * synchronous `parse` helper, while cases that compare dialects await `parseDdl`. Most scripts
 * create something first and then rename, alter or drop it, because the order of statements is
 * what folding has to get right. Warnings are checked too, both where one is due and where none
 * may appear.
 */
import { expect, test } from 'vitest';
import { foldCommands } from './foldCommands.ts';
import { parsePostgresDdl } from '../grammar/postgres/parsePostgresDdl.ts';
import { parseDdl } from '../parseDdl.ts';

/**
 * The same request object serves twice: the parser reads the DDL from it, and folding takes its
 * `defaultSchemaName`. That is why tables written without a schema are expected in `public`.
 */
const parse = (ddl: string) => {
  const request = { ddl, typeOfDb: 'postgres', defaultSchemaName: 'public' };
  return foldCommands(parsePostgresDdl(request), request);
};

test('a dump adds keys, defaults and partitions after its tables', () => {
  const { tableList, relationships } = parse(`
    CREATE TABLE public.author (id integer NOT NULL, "Name" text);
    CREATE TABLE public.book (id integer NOT NULL, author_id integer);
    CREATE TABLE public.old_book (id integer NOT NULL, author_id integer);
    ALTER TABLE ONLY public.book ATTACH PARTITION public.old_book DEFAULT;
    ALTER TABLE ONLY public.author ALTER COLUMN id SET DEFAULT nextval('public.author_id_seq'::regclass);
    ALTER TABLE ONLY public.author ADD CONSTRAINT author_pkey PRIMARY KEY (id), ADD UNIQUE (NAME);
    ALTER TABLE ONLY public.book
      ADD CONSTRAINT written FOREIGN KEY (author_id) REFERENCES public.author ON DELETE CASCADE;`);

  // The key was written as `NAME` but is expected as `Name`, the spelling of the column
  // definition. The list must have exactly three entries in the order of creation, since
  // `toMatchObject` allows extra properties but no extra array members.
  expect(tableList).toMatchObject([
    {
      tableName: 'author',
      data: {
        primaryKey: [{ constraintName: 'author_pkey', compositePrimaryKey: ['id'] }],
        uniqueKey: [{ compositeUniqueKey: ['Name'] }],
      },
      tableContent: { rows: [{ name: 'id', default: "nextval('public.author_id_seq'::regclass)" }, { name: 'Name' }] },
    },
    { tableName: 'book' },
    {
      tableName: 'old_book',
      data: {
        partitionOfParentTableData: { parentTableSchemaName: 'public', parentTableName: 'book' },
        partitionBounds: 'DEFAULT',
      },
    },
  ]);
  // The script says `REFERENCES public.author` without a column, so `parentFieldNames` has to come
  // from the primary key, which a separate ALTER TABLE added. The id is generated, hence the loose
  // match on it.
  expect(relationships).toEqual([
    {
      id: expect.any(String),
      relationshipType: 'Foreign Key',
      name: { constraintName: 'written' },
      description: '',
      comments: '',
      dbName: 'public',
      parentCollectionName: 'author',
      parentCollection: '',
      parentField: [],
      parentFieldNames: ['id'],
      parentCardinality: '1',
      childCollectionName: 'book',
      childCollection: '',
      childField: [],
      childFieldNames: ['author_id'],
      childCardinality: '1..n',
      relationshipInfo: { relationshipOnDelete: 'CASCADE' },
    },
  ]);
});

// The foreign key, index and trigger all mention `a` before it becomes `c`, so each must follow
// the table rather than keep the written name. The last statement spells the new name `C` and the
// column `ID`, which must still match without regard to case.
test('what a script says of a table holds under its new name', () => {
  const { tableList, relationships, indexes } = parse(`
    CREATE TABLE a (id int PRIMARY KEY);
    CREATE TABLE b (a_id int REFERENCES a);
    CREATE INDEX i ON a (kind);
    CREATE TRIGGER t AFTER INSERT ON a EXECUTE FUNCTION f();
    ALTER TABLE a RENAME TO c;
    ALTER TABLE C ADD COLUMN kind text NOT NULL, DROP COLUMN ID;`);

  expect(tableList[0]).toMatchObject({ tableName: 'c', data: { triggers: [{ name: 't' }] } });
  expect(tableList[0]?.tableContent.rows.map(({ name }) => name)).toEqual(['kind']);
  expect(relationships).toMatchObject([{ parentCollectionName: 'c', childCollectionName: 'b' }]);
  expect(indexes).toMatchObject([{ schemaName: 'public', tableName: 'c', data: { indxName: 'i' } }]);
});

test('keys and indexes may stand in the table, each column with its order', () => {
  const { tableList, indexes } = parse(`
    CREATE TABLE t (
      a int, b int, PRIMARY KEY ((a) HASH, b ASC), UNIQUE INDEX i (b DESC) STORING (a), FAMILY f (a, b)
    );`);
  // The parentheses and HASH around a key column leave just its name in the key, and FAMILY adds
  // no column to the table.
  expect(tableList).toMatchObject([{ data: { primaryKey: [{ compositePrimaryKey: ['a', 'b'] }] } }]);
  expect(tableList[0]?.tableContent.rows.map(({ name }) => name)).toEqual(['a', 'b']);
  // STORING columns belong in `include`; in `columns` they would wrongly count as part of what the
  // index sorts and keeps unique.
  const data = { indxName: 'i', unique: true, columns: [{ name: 'b', sortOrder: 'DESC' }], include: ['a'] };
  expect(indexes).toMatchObject([{ tableName: 't', data }]);
});

test.each([
  ['postgres', []],
  ['mysql', ['a', 'b']],
])('%s: what needs a column goes with it, or holds for the others', async (typeOfDb, columns) => {
  const { tableList, relationships, indexes } = await parseDdl({
    typeOfDb,
    ddl: `CREATE TABLE t (a int, b int, UNIQUE (a, b), FOREIGN KEY (b) REFERENCES u (id), CHECK (b > 0), CHECK (a > 0));
      CREATE UNIQUE INDEX i ON t (a, b);
      CREATE INDEX j ON t (a);
      ALTER TABLE t DROP COLUMN b;`,
  });
  expect(tableList[0]?.data.uniqueKey?.flatMap((key) => key.compositeUniqueKey)).toEqual(columns);
  // Both dialects lose the check on `b` with its column, while the check that uses just `a` stays.
  expect(tableList[0]?.data.chkConstr).toMatchObject([{ constrExpression: 'a > 0' }]);
  // Index `i` covers `a` and `b`. In the PostgreSQL case it disappears with `b`, in the MySQL case
  // it survives; `j` never used `b` and stays in both.
  expect(indexes.map(({ data }) => data['indxName'])).toEqual(columns.length > 0 ? ['i', 'j'] : ['j']);
  expect(relationships).toEqual([]);
});

// Table `b` copies without options, table `c` with INCLUDING ALL followed by an exclusion, so the
// two show the least and nearly the most that LIKE brings along.
test('a table takes columns over from another one', () => {
  const { tableList, indexes } = parse(`
    CREATE TABLE a (id int PRIMARY KEY, kind text DEFAULT 'x', UNIQUE (kind), CHECK (id > 0));
    CREATE INDEX i ON a (kind);
    CREATE TABLE b (LIKE a, more int);
    CREATE TABLE c (LIKE a INCLUDING ALL EXCLUDING CONSTRAINTS);`);
  const [, b, c] = tableList;
  // The index of `a` is copied for `c` alone, because INCLUDING ALL covers indexes and a bare LIKE
  // doesn't.
  expect(indexes.map(({ tableName }) => tableName)).toEqual(['a', 'c']);
  expect(b).toMatchObject({ data: { uniqueKey: [], chkConstr: [] } });
  // `id` is required in the copy although its primary key isn't copied: being in a key already
  // ruled out NULL in the original.
  expect(b?.tableContent.rows).toMatchObject([{ name: 'id', required: true }, { name: 'kind' }, { name: 'more' }]);
  expect(b?.tableContent.rows.filter((row) => row['primaryKey'] ?? row['default'])).toEqual([]);
  expect(c).toMatchObject({
    data: { uniqueKey: [{ compositeUniqueKey: ['kind'] }], chkConstr: [] },
    tableContent: {
      rows: [
        { name: 'id', primaryKey: true },
        { name: 'kind', default: 'x' },
      ],
    },
  });
});

test.each(['postgres', 'redshift'])(
  '%s: a table takes columns over from several, each in its place',
  async (typeOfDb) => {
    // `LIKE b` has to land behind the two columns that `LIKE a` brought in, not at its written
    // position. Table `d` doesn't exist in the script, so it adds no columns and causes the one
    // warning.
    const ddl = `CREATE TABLE a (a1 int, a2 int); CREATE TABLE b (b1 int);
    CREATE TABLE c (x int, LIKE a, LIKE b, y int, LIKE d);`;
    const { tableList, warnings } = await parseDdl({ typeOfDb, ddl });
    expect(tableList[2]?.tableContent.rows.map(({ name }) => name)).toEqual(['x', 'a1', 'a2', 'b1', 'y']);
    expect(warnings).toMatchObject([{ message: expect.stringContaining('"d"') }]);
  },
);

test('a trigger that is dropped is gone', () => {
  const { tableList, warnings } = parse(`
    DROP TRIGGER IF EXISTS r ON public.t;
    CREATE TABLE t (a int);
    CREATE TRIGGER r AFTER INSERT ON t EXECUTE FUNCTION f();
    CREATE TRIGGER s AFTER INSERT ON t EXECUTE FUNCTION f();
    DROP TRIGGER "r" ON public.t;`);
  // The quoted `"r"` and the schema in `public.t` must still find the trigger that was created as
  // plain `r` on `t`.
  expect(tableList[0]?.data['triggers']).toMatchObject([{ name: 's' }]);
  // The first DROP comes before the table exists, and IF EXISTS makes that no reason for a
  // warning.
  expect(warnings).toEqual([]);
});

test('a sequence belongs to the column that a later statement names', () => {
  // `public.s` has to find the sequence created as plain `s`, and the later CACHE 2 replaces CACHE
  // 1.
  const { sequences } = parse('CREATE SEQUENCE s CACHE 1; ALTER SEQUENCE public.s CACHE 2 OWNED BY public.t.id;');
  expect(sequences).toMatchObject([{ cache: 2, ownedByColumn: [{ entity: 't', name: 'id' }], ownedByNone: false }]);
});

// Callers can loop over `tableList` without checking it first, even if no statement made a table.
test('a script that creates no table still has a list of them', () => {
  expect(parse('SELECT 1;').tableList).toEqual([]);
});

// In `a > 0 AND 'a' <> a(a)` just the column uses of `a` may change: the text `'a'` and the
// function name stay, which gives `size > 0 AND 'a' <> a(size)`. Afterwards `old` becomes the new
// `a`, and the expressions must not be drawn to it. The new names `my a` and `order` need quotes.
test('checks, filters and computed columns follow a column to its new name', () => {
  const { tableList, indexes } = parse(`
    CREATE TABLE t (a int CHECK (a > 0 AND 'a' <> a(a)), b int GENERATED ALWAYS AS (a * 2) STORED, old int);
    CREATE INDEX i ON t (b) WHERE t.a > 1;
    ALTER TABLE t RENAME COLUMN a TO size;
    ALTER TABLE t RENAME COLUMN old TO a;
    CREATE TABLE u (a int CHECK (a < 9), b int CHECK (b < 7));
    ALTER TABLE u RENAME a TO "my a";
    ALTER TABLE u RENAME b TO "order";`);

  const text = JSON.stringify([tableList, indexes]);
  // The model was turned into JSON, where quotes are escaped, so each expression gets the same
  // escaping before the search. Slicing off the first and last character removes the outer quotes
  // that `JSON.stringify` adds.
  for (const expression of ["size > 0 AND 'a' <> a(size)", 'size * 2', 't.size > 1', '"my a" < 9', '"order" < 7'])
    expect(text).toContain(JSON.stringify(expression).slice(1, -1));
});

// Each view tests a different trap. In `u`, `a.kind` becomes `sort` while `b.kind` stays, because
// the columns belong to different tables. In `w`, `country` is merely an alias that equals an old
// column name. In `x`, `c` is the view created after table `c` became `d`, so it must not turn
// into `d`.
test('the query of a view follows tables and columns to their new names', () => {
  const { views } = parse(`
    CREATE TABLE a (id int, country text, "group" text, kind text);
    CREATE TABLE b (id int, a_id int, kind text);
    CREATE VIEW v AS SELECT count(a.country) FROM a WHERE id <> 'a' GROUP BY country;
    CREATE VIEW u AS SELECT a.kind, b.kind AS other FROM a JOIN b ON a_id = a.id;
    ALTER TABLE a RENAME TO "my a";
    ALTER TABLE "my a" RENAME country TO land;
    ALTER TABLE "my a" RENAME "group" TO team;
    ALTER TABLE "my a" RENAME kind TO sort;
    CREATE VIEW w AS SELECT land AS country FROM "my a";
    CREATE TABLE c (id int);
    ALTER TABLE c RENAME TO d;
    CREATE VIEW c AS SELECT id FROM d;
    CREATE VIEW x AS SELECT id FROM c;`);
  expect(views.map(({ data }) => data['selectStatement'])).toEqual([
    `SELECT count("my a".land) FROM "my a" WHERE id <> 'a' GROUP BY land`,
    'SELECT "my a".sort, b.kind AS other FROM "my a" JOIN b ON a_id = "my a".id',
    'SELECT land AS country FROM "my a"',
    'SELECT id FROM d',
    'SELECT id FROM c',
  ]);
});

// The script never spells out `t_pkey`, so the first case also relies on the name that PostgreSQL
// would generate. Dropping `c` takes the whole key over `a` and `c` with it, which makes room for
// the new key on `b`.
test.each([
  ['postgres', 'DROP CONSTRAINT t_pkey'],
  ['postgres', 'DROP COLUMN c'],
  ['mysql', 'DROP PRIMARY KEY'],
])('%s: after %s the columns of the key still take no NULL', async (typeOfDb, change) => {
  const ddl = `CREATE TABLE t (a int, b int, c int, PRIMARY KEY (a, c)); ALTER TABLE t ${change}, ADD PRIMARY KEY (b);`;
  const { tableList } = await parseDdl({ typeOfDb, ddl });
  expect(tableList[0]?.data.primaryKey).toMatchObject([{ compositePrimaryKey: ['b'] }]);
  // `a` was declared without NOT NULL, so `required` can come from nothing but its time in the
  // dropped key.
  expect(tableList[0]?.tableContent.rows).toContainEqual(expect.objectContaining({ name: 'a', required: true }));
});

test('a change of a column that the script lacks is told', () => {
  const { warnings } = parse(`CREATE TABLE u (b int); ALTER TABLE u ALTER a SET NOT NULL;`);
  expect(warnings).toMatchObject([{ message: expect.stringContaining('"u.a"'), skipped: 'change' }]);
});
