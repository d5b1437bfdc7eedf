/*
 * Compares the model that readDdl makes of PostgreSQL scripts with what PostgreSQL itself records
 * for them. Both sides are brought into the same plain form, a list of tables and views with a
 * line of text for each column and key: askDatabase gets it with a query, describeParts from the
 * model. The tests share one database, so each script runs in a transaction that is rolled back.
 * The helper functions that the query calls have to be there before the first test. A change to
 * the wording on one side needs the same change on the other.
 */
import type { PGlite } from '@electric-sql/pglite';
import { beforeAll, expect, test } from 'vitest';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { getProperty, listRows } from '../../model/objects.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { startPostgres } from '../../testing/postgres.ts';
import { readText } from '../../testing/readText.ts';
import type { ModelParts } from '../reading/reader.ts';
import { readDdl } from './readDdl.ts';

// The model holds what the database makes of a script. Each of these scripts runs in PostgreSQL, and its catalogue is
// the expected answer: the columns in their order, with types, what they require and what fills them, and the keys.

const scripts = {
  'types of all kinds': `
    CREATE TABLE t (a smallint, b int, c bigint, d numeric(5,2), e real, f double precision, g boolean,
      h varchar(9), i text, j char(3), k date, l time, m timestamp, n timestamptz, o uuid, p bytea, q int[], r varchar(9)[])`,
  'keys, defaults and counters': `
    CREATE TABLE t (a int PRIMARY KEY, b int NOT NULL DEFAULT 5, c int UNIQUE, UNIQUE (b, c));
    CREATE TABLE u (a bigserial, b int GENERATED ALWAYS AS (c + 1) STORED, c int REFERENCES t, d int, PRIMARY KEY (c, a),
      FOREIGN KEY (c, d) REFERENCES t (b, c))`,
  'changes of a table': `
    CREATE TABLE t (a int, b text, c int, d timestamptz DEFAULT now() NOT NULL);
    ALTER TABLE t ALTER a TYPE bigint, ALTER b SET DEFAULT 'x', ALTER c SET NOT NULL, ALTER d DROP DEFAULT;
    ALTER TABLE t ADD CONSTRAINT k UNIQUE (a, c), ADD PRIMARY KEY (c); ALTER TABLE t DROP CONSTRAINT k;
    CREATE TABLE u (x int REFERENCES t, y int); ALTER TABLE t RENAME c TO e;
    ALTER TABLE u DROP x; ALTER TABLE u ADD FOREIGN KEY (y) REFERENCES t (e)`,
  'a child of a table': `
    CREATE TABLE t (a serial PRIMARY KEY, b int NOT NULL DEFAULT 5, c int GENERATED ALWAYS AS (b * 2) STORED);
    CREATE TABLE u (d text) INHERITS (t)`,
  partitions: `
    CREATE TABLE t (a int, b int, c text, PRIMARY KEY (a, b), UNIQUE (b)) PARTITION BY LIST (b);
    CREATE TABLE u PARTITION OF t FOR VALUES IN (1); CREATE TABLE v (LIKE t); ALTER TABLE t ATTACH PARTITION v DEFAULT`,
  'tables that move': `
    CREATE SCHEMA s; CREATE TABLE t (a int PRIMARY KEY); ALTER TABLE t SET SCHEMA s; CREATE TABLE u (b int REFERENCES s.t)`,
  'schemas that a function chooses': `
    CREATE SCHEMA s; CREATE TABLE t (a int); SELECT pg_catalog.set_config('search_path', 's, public', false);
    CREATE TABLE t (b int); ALTER TABLE t ADD c int; SELECT set_config('search_path', '', false); CREATE TABLE s.u (d int)`,
  'copies of a table': `
    CREATE TABLE t (a int GENERATED ALWAYS AS IDENTITY PRIMARY KEY, b int GENERATED ALWAYS AS (a + 1) STORED, c int DEFAULT 5);
    CREATE TABLE u (LIKE t); CREATE TABLE v (LIKE t INCLUDING ALL); CREATE TABLE w (LIKE t INCLUDING GENERATED, x int);
    CREATE TABLE x (LIKE t INCLUDING DEFAULTS INCLUDING IDENTITY); CREATE TABLE y (LIKE t INCLUDING ALL EXCLUDING IDENTITY)`,
  'copies of a table with a sequence': `
    CREATE TABLE t (a serial PRIMARY KEY, b int DEFAULT 5); CREATE TABLE u (LIKE t)`,
  'a copy of a view': `
    CREATE TABLE t (a int PRIMARY KEY, b text NOT NULL); CREATE VIEW v AS SELECT b AS c, a FROM t;
    CREATE TABLE u (x int, LIKE v, y int, PRIMARY KEY (a))`,
  'tables made of queries': `
    CREATE TABLE c (id int PRIMARY KEY, name varchar(9) NOT NULL);
    CREATE TABLE o (c int REFERENCES c, total int NOT NULL DEFAULT 0, more int GENERATED ALWAYS AS (c + 1) STORED);
    CREATE TABLE s AS SELECT c.id, name, total, more FROM c LEFT JOIN o ON c = id;
    CREATE TABLE r (x, y) AS SELECT id, name FROM s; CREATE TABLE p AS SELECT id::text, total::bigint AS n FROM s;
    CREATE VIEW v AS SELECT x FROM r; CREATE TABLE q AS SELECT * FROM v`,
  'types that a query converts to': `
    CREATE TABLE t (a int, b date);
    CREATE TABLE u AS SELECT a::numeric(9,2) AS c, (a::character varying(30)) AS d, CAST(a AS char(3)) AS e, a::text AS f,
      CAST(b AS timestamp with time zone) AS g, b::timestamp without time zone AS h, CAST(a + 1 AS numeric(5, 1)) AS i,
      CAST(a AS varchar(2)) || CAST(b AS varchar(3)) AS j, a::double precision AS k FROM t`,
  'tables that a query fills': `
    CREATE TABLE t (a int PRIMARY KEY, b text NOT NULL, c int DEFAULT 5); SELECT b AS x, a INTO u FROM t WHERE a > 1;
    WITH w AS (SELECT a, c FROM t) SELECT * INTO UNLOGGED TABLE v FROM w ORDER BY a; SELECT a FROM t;
    ALTER TABLE u ADD PRIMARY KEY (a)`,
  'tables of a type': `
    CREATE SCHEMA s; CREATE TYPE s.p AS (a int, b text, c numeric(5,2)); CREATE TABLE t OF s.p;
    CREATE TABLE u OF s.p (PRIMARY KEY (a), b WITH OPTIONS NOT NULL DEFAULT 'x', c UNIQUE);
    CREATE TABLE v (x int, LIKE s.p, y int); ALTER TABLE t ADD FOREIGN KEY (a) REFERENCES u`,
  'changes of a table made of a query': `
    CREATE TABLE t (a int, b text, c int); CREATE TABLE u AS SELECT * FROM t;
    ALTER TABLE u ADD d int; ALTER TABLE u ALTER a SET NOT NULL; ALTER TABLE u DROP c; ALTER TABLE u RENAME b TO e;
    ALTER TABLE u ADD PRIMARY KEY (a)`,
  'names of columns without one': `
    CREATE TABLE t (a int, "B c" int);
    CREATE VIEW v AS SELECT count(*), sum(a), max("B c") AS m, a + 1, coalesce(a, 2), CASE WHEN a = 1 THEN 2 END,
      CASE WHEN a = 1 THEN 2 ELSE "B c" END, now()::date, CAST(5 AS bigint), 'x'::text, lower('X') || 'y' AS n,
      row_number() OVER (ORDER BY a), EXISTS (SELECT 1), (SELECT a AS z FROM t LIMIT 1), current_date, ARRAY[1]
      FROM t GROUP BY a, "B c";
    CREATE VIEW w AS SELECT count, sum, "B c", "?column?" FROM v;
    CREATE VIEW x AS SELECT a::text || 'x', count(*) FILTER (WHERE a > 1) OVER (), trim('x'), (a + 1)::numeric(5,2),
      (SELECT max(a) FROM t), extract(year FROM now()) FROM t;
    CREATE VIEW y AS VALUES (1, 'a')`,
  'columns that a join has once': `
    CREATE TABLE a (x int, id int, y int); CREATE TABLE b (z int, id int, k int); CREATE TABLE c (k int, l int);
    CREATE VIEW u AS SELECT * FROM a JOIN b USING (id); CREATE VIEW v AS SELECT * FROM a NATURAL JOIN b;
    CREATE VIEW w AS SELECT * FROM a JOIN b USING (id) LEFT JOIN c USING (k);
    CREATE VIEW x AS SELECT * FROM (SELECT id, x FROM a) a JOIN b USING (id)`,
  'types of one name': `
    CREATE SCHEMA a; CREATE SCHEMA b; CREATE TYPE a.t AS ENUM ('xyz'); CREATE TYPE b.t AS (x int, y text);
    CREATE TABLE t (a a.t, b b.t); SET search_path = b; CREATE TABLE u (a t, b a.t);
    SET search_path = a, b; CREATE TABLE v (a t); ALTER TABLE v ADD b t[], ADD c b.t`,
  domains: `
    CREATE SCHEMA a; CREATE TYPE a.pos AS (x int, y int); CREATE DOMAIN d1 AS timestamp with time zone;
    CREATE DOMAIN d2 AS text[]; CREATE DOMAIN d3 AS a.pos; CREATE DOMAIN d4 AS numeric(5,2) NOT NULL;
    CREATE DOMAIN d5 AS d4; CREATE DOMAIN d6 AS character varying(9);
    CREATE TABLE t (a d1, b d2, c d3, d d4, e d5, f d6, g d4 DEFAULT 5)`,
};

/**
 * One instance serves all tests, so they have to run one after another. Run concurrently, their
 * transactions would mix.
 */
let database: PGlite;
beforeAll(async () => {
  database = await startPostgres();
  // This happens outside of a transaction, so the functions outlast the rollback after each
  // script. They lie in pg_catalog and are called by their full names, so they are found whatever
  // search path a script sets, and the query leaves that schema out of its results.
  await database.exec(functions);
});

test.each(Object.entries(scripts))('%s', async (_, script) => {
  const { parts } = await readText(readDdl, { text: script, target: exampleTarget, options: { dialect: 'postgres' } });
  // The model's side stands as the expected value, though the database has the right answer,
  // because it may contain matchers for columns whose type the model doesn't know. These only work
  // within the argument of toEqual.
  expect(await askDatabase(script)).toEqual(describeParts(parts));
});

/**
 * The form that both sides are brought into. The names of its members are also the column names of
 * the catalogue query.
 */
interface Described {
  /**
   * The schema and the name, such as "public.t".
   */
  readonly name: string;
  /**
   * Name, type, "required" and what fills the column, in this order and without the parts that
   * don't apply: "b int NOT NULL DEFAULT 5" becomes "b int required default".
   */
  readonly columns: readonly string[];
  /**
   * Keys in the words of pg_get_constraintdef, such as "FOREIGN KEY (c) REFERENCES t(a)", sorted
   * because their order has no meaning.
   */
  readonly keys: readonly string[];
}

/**
 * Runs a script and describes the tables and views that it leaves behind. The query has to come
 * before the rollback, which removes them again.
 */
const askDatabase = async (script: string): Promise<readonly Described[]> => {
  await database.exec('BEGIN');
  try {
    await database.exec(script);
    return (await database.query<Described>(catalogue)).rows;
  } finally {
    // This also runs if the script fails. Otherwise the failed transaction would stay open and
    // make the following tests fail as well. The rollback takes back a changed search path too,
    // even one set with set_config.
    await database.exec('ROLLBACK');
  }
};

/** `describe` gives types the names and sizes that they have in the model. Those of a person's own are spelled out. */
const functions = `
  CREATE FUNCTION pg_catalog.describe(id oid, modifier int) RETURNS text LANGUAGE sql AS $$
    SELECT CASE
      WHEN typtype = 'd' THEN pg_catalog.describe(typbasetype, typtypmod)
      WHEN typcategory = 'A' THEN 'list'
      WHEN typtype = 'e' THEN (SELECT 'varchar(' || max(length(enumlabel)) || ')' FROM pg_enum WHERE enumtypid = id)
      WHEN typtype = 'c' THEN (SELECT '{' || string_agg(attname || ' ' || pg_catalog.describe(atttypid, atttypmod), ', '
        ORDER BY attnum) || '}' FROM pg_attribute WHERE attrelid = typrelid)
      ELSE coalesce((SELECT name FROM (VALUES ('integer', 'int'), ('text', 'varchar(max)'), ('boolean', 'bit'),
        ('double precision', 'float'), ('uuid', 'uniqueidentifier'), ('bytea', 'varbinary(max)'),
        ('time without time zone', 'time'), ('timestamp without time zone', 'datetime2'),
        ('timestamp with time zone', 'datetimeoffset')) names (own, name) WHERE own = format_type(id, modifier)),
        regexp_replace(replace(format_type(id, modifier), 'numeric', 'decimal'), '^character( varying)?',
          CASE typname WHEN 'varchar' THEN 'varchar' ELSE 'char' END))
      END
    FROM pg_type WHERE oid = id
  $$;
  CREATE FUNCTION pg_catalog.takes_null(id oid) RETURNS boolean LANGUAGE sql AS $$
    SELECT NOT typnotnull AND (typbasetype = 0 OR pg_catalog.takes_null(typbasetype)) FROM pg_type WHERE oid = id
  $$`;

/**
 * Gives a row for each table, partitioned table and view, tables first and then by oid, which
 * follows the order of creation here. Columns come by attnum, without system columns and dropped
 * ones. A column is also required if its domain, or one beneath it, refuses null: "g d4 DEFAULT 5"
 * gives "g decimal(5,2) required default". A default that calls nextval counts as a counter, so
 * serial and identity columns look the same. json_agg gives null for no rows, hence the empty list
 * for tables without keys. The "C" collation sorts as toSorted does in describeParts.
 */
const catalogue = `
  SELECT nspname || '.' || relname AS name,
    (SELECT json_agg(concat_ws(' ', attname, pg_catalog.describe(atttypid, atttypmod),
        CASE WHEN attnotnull OR NOT pg_catalog.takes_null(atttypid) THEN 'required' END,
        CASE WHEN attidentity <> '' OR filling LIKE 'nextval%' THEN 'counted' WHEN attgenerated <> '' THEN 'computed'
          WHEN filling <> '' THEN 'default' END) ORDER BY attnum)
      FROM pg_attribute
      LEFT JOIN (SELECT *, pg_get_expr(adbin, adrelid) AS filling FROM pg_attrdef) d ON adrelid = attrelid AND adnum = attnum
      WHERE attrelid = c.oid AND attnum > 0 AND NOT attisdropped) AS columns,
    (SELECT coalesce(json_agg(definition ORDER BY definition COLLATE "C"), '[]') FROM (
      SELECT pg_get_constraintdef(oid) AS definition FROM pg_constraint WHERE conrelid = c.oid AND contype IN ('p', 'u', 'f')
    ) k) AS keys
  FROM pg_class c JOIN pg_namespace n ON n.oid = relnamespace
  WHERE relkind IN ('p', 'r', 'v') AND nspname !~ '^(pg_|information_schema)' ORDER BY relkind = 'v', c.oid`;

/**
 * Describes the model in the words of the catalogue query. Ids are replaced by names, since the
 * database knows nothing of the model's ids.
 */
const describeParts = (parts: ModelParts): readonly Described[] => {
  // Parts that a script doesn't yield may be absent, and count as empty.
  const { buckets = [], collections = [], views = [], definitions = [], relationships = [] } = parts;
  // Tables come before views, as in the query. Within each group the model's order is kept, so the
  // comparison also checks that it follows the order of creation.
  const owners = [...collections, ...views];
  // Columns and definitions share one index, because keys refer to columns by id, and the types of
  // columns refer to definitions in the same way.
  const fields = indexById([...owners.flatMap(({ properties = [] }) => properties), ...definitions]);
  const nameOf = (owner?: Entity | View) => `${indexById(buckets).get(owner?.bucketId ?? '')?.name}.${owner?.code}`;
  // Turns the ids of fields into a list such as "(b, c)". The order of the ids is kept, as it is
  // part of a key.
  const list = (ids: readonly unknown[]) => `(${ids.map((id) => fields.get(String(id))?.name).join(', ')})`;

  // Gives the type as the SQL function describe does, so the two have to agree to the letter.
  const describeType = (field: Field): string => {
    const shown = fields.get(field.refIdPath?.at(-1) ?? '');
    // A field that refers to a definition has the type of that definition. The call repeats
    // itself, so a definition that refers to another one is followed to its end.
    if (shown) return describeType(shown);
    const { childType = field.type, length, hasMaxLength, precision, scale, properties = [] } = field;
    // The type of the elements isn't compared: int[] and varchar(9)[] are both "list" here and in
    // the database.
    if (field['subtype'] === 'array') return 'list';
    // A composite type is spelled out with its members, so b.t becomes "{x int, y varchar(max)}".
    if (properties.length > 0) return `{${properties.map((each) => `${each.name} ${describeType(each)}`).join(', ')}}`;
    // A precision of 5 and a scale of 2 give "(5,2)", a length of 9 gives "(9)", and a type
    // without any size gets no parentheses. Only undefined is left out, so a scale of 0 stays.
    const size = [hasMaxLength ? 'max' : (length ?? precision), scale].filter((each) => each !== undefined);
    return childType + (size.length > 0 ? `(${size.join()})` : '');
  };
  // Gives the text of a column, or a matcher that checks only its name. The matcher's pattern ends
  // with a space, so that "sum" doesn't match a longer name, and question marks are escaped for
  // names such as "?column?".
  const describeColumn = (field: Field): string => {
    // Only the database knows the types of most expressions.
    if (field['_fallbackType'])
      return expect.stringMatching(new RegExp(`^${(field.name ?? '').replaceAll('?', String.raw`\?`)} `)) as string;
    // The order of these cases is that of the query: a counter goes before an expression, and that
    // before a default. The default is compared with undefined, so that one of 0 or an empty text
    // still counts.
    const filling = field.identity
      ? 'counted'
      : field.expression
        ? 'computed'
        : field.default !== undefined && 'default';
    // Parts that don't apply are false or undefined and drop out, as null does in concat_ws.
    return [field.name, describeType(field), field.required && 'required', filling].filter(Boolean).join(' ');
  };
  // Collects the keys of a table from three places: lists of keys that the table holds, marks on
  // its fields, and relationships in which it is the child.
  const describeKeys = ({ id, properties = [], ...owner }: Entity | View): readonly string[] => {
    // Takes a key from the table's list with all its columns in order, and adds a key of one
    // column for each marked field. Fields with compositePrimaryKey are passed over, as their key
    // is in the list already and would otherwise appear again for each column.
    const listKeys = (words: string, keyword: 'primaryKey' | 'uniqueKey', composite: string, flag: string) => [
      ...listRows((owner as Entity)[keyword]).map(
        (key) => words + list(listRows(key[composite]).map(({ keyId }) => keyId)),
      ),
      // The fields of a primary key are marked, even if the table has the key.
      ...properties.flatMap((field) =>
        getProperty(field, flag) && !(flag === 'primaryKey' && field['compositePrimaryKey'])
          ? words + list([field.id])
          : [],
      ),
    ];
    const foreignKeys = relationships
      .filter(({ childCollection }) => childCollection === id)
      .map(({ childField, parentCollection, parentField }) => {
        // Both ends of a relationship are lists of paths, whose last id is the column itself. Own
        // columns and referred ones keep their order, since they belong together in pairs: (c, d)
        // with (b, c).
        const [own, others] = [childField, parentField].map((ends) =>
          list(getFieldPaths(ends).map((path) => path.at(-1))),
        );
        // PostgreSQL leaves out the schema of a table that the search path finds, so "public."
        // goes and "s.t" stays. There is no space before the parenthesis in its wording either.
        return `FOREIGN KEY ${own} REFERENCES ${nameOf(indexById(collections).get(parentCollection ?? '')).replace('public.', '')}${others}`;
      });
    return [
      ...listKeys('PRIMARY KEY ', 'primaryKey', 'compositePrimaryKey', 'primaryKey'),
      ...listKeys('UNIQUE ', 'uniqueKey', 'compositeUniqueKey', 'unique'),
      ...foreignKeys,
    ].toSorted();
  };
  return owners.map((owner) => ({
    name: nameOf(owner),
    columns: (owner.properties ?? []).map(describeColumn),
    keys: describeKeys(owner),
  }));
};
