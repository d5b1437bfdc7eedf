import { PGlite } from '@electric-sql/pglite';

export type Dialect = 'mssql' | 'redshift' | 'snowflake';

/** PostgreSQL, told what the scripts of other databases do. It refuses any name that isn't there, or is taken. */
export interface StandInDatabase {
  /** Stops at the first statement that fails, and says which. */
  readonly run: (script: string) => Promise<void>;
  /** Every table, view and constraint, by name. Each view can be read. */
  readonly describe: () => Promise<readonly unknown[]>;
  readonly clear: () => Promise<void>;
}

export const startDatabase = async (dialect: Dialect): Promise<StandInDatabase> => {
  const database = new PGlite();
  await database.exec(transferProcedure);
  const run = async (script: string): Promise<void> => {
    for (const statement of splitScript(script, dialect)) {
      const translated = translations[dialect].reduce((text, [from, to]) => text.replace(from, to), statement);
      await database.exec(translated).catch((error: unknown) => {
        throw new Error(`${String(error)}\n${statement}\nof\n${script}`);
      });
    }
  };
  const listRows = async (query: string): Promise<readonly Readonly<Record<string, unknown>>[]> =>
    (await database.query<Record<string, unknown>>(query)).rows;

  return {
    run,
    describe: async () => {
      for (const { query } of await listRows(lateViews)) await database.exec(String(query));
      return [...(await listRows(relations)), ...(await listRows(constraints)), ...(await listRows(types))];
    },
    clear: async () => {
      for (const { name } of await listRows(schemas)) await database.exec(`DROP SCHEMA ${String(name)} CASCADE`);
    },
  };
};

const splitScript = (script: string, dialect: Dialect): readonly string[] =>
  script.split(dialect === 'mssql' ? /^GO$/m : /;$/m).filter((statement) => statement.trim() !== '');

type Translation = readonly [RegExp, string];

/** Views here don't hold what they read: so each is a table that remembers its query. */
const lateViewTranslations: readonly Translation[] = [
  [
    /^(\s*)CREATE VIEW (\S+)\s+AS (.*)$/s,
    '$1CREATE TABLE $2 AS $3 WITH NO DATA; COMMENT ON TABLE $2 IS $$query$$$3$$query$$',
  ],
  [/DROP VIEW/, 'DROP TABLE'],
];

const translations: Readonly<Record<Dialect, readonly Translation[]>> = {
  redshift: [],
  snowflake: [
    ...lateViewTranslations,
    [
      /ALTER TABLE (\S+?)\.(\S+) RENAME TO (\S+?)\.(\S+)/,
      'ALTER TABLE $1.$2 RENAME TO moving; ALTER TABLE $1.moving SET SCHEMA $3; ALTER TABLE $3.moving RENAME TO $4',
    ],
    [/(ALTER COLUMN \S+ SET DATA TYPE .*)/, '$1 USING NULL'],
  ],
  mssql: [
    [/\[(\w+)\]/g, '$1'],
    ...lateViewTranslations,
    [/CREATE TYPE (\S+) FROM/, 'CREATE DOMAIN $1 AS'],
    [/DROP TYPE/, 'DROP DOMAIN'],
    [/PRIMARY KEY CLUSTERED/g, 'PRIMARY KEY'],
    [/^\s*DECLARE.*ALTER SCHEMA (\w+) TRANSFER (\w+)\..*$/s, "CALL public.transfer('$2', '$1')"],
    [/ALTER SCHEMA (\w+) TRANSFER (\S+)/, 'ALTER TABLE $2 SET SCHEMA $1'],
    [/EXEC sp_rename N'(\S+)\.(\w+)', N'(\w+)', N'COLUMN'/, 'ALTER TABLE $1 RENAME COLUMN $2 TO $3'],
    [/EXEC sp_rename N'(\S+)', N'(\w+)'/, 'ALTER TABLE $1 RENAME TO $2'],
    [/(ALTER TABLE \S+) ALTER COLUMN (\S+) (.+?)( NOT)? NULL/, '$1 ALTER $2 TYPE $3 USING NULL'],
  ],
};

/** Moves all that lies in a schema. */
const transferProcedure = `CREATE PROCEDURE public.transfer(home text, target text) LANGUAGE plpgsql AS $$
  DECLARE name text;
  BEGIN
    FOR name IN SELECT oid::regclass::text FROM pg_class WHERE relnamespace = home::regnamespace AND relkind = 'r'
      LOOP EXECUTE format('ALTER TABLE %s SET SCHEMA %I', name, target); END LOOP;
    FOR name IN SELECT oid::regtype::text FROM pg_type WHERE typnamespace = home::regnamespace AND typtype = 'd'
      LOOP EXECUTE format('ALTER DOMAIN %s SET SCHEMA %I', name, target); END LOOP;
  END $$`;

const isOwn = "n.nspname !~ '^(pg_|information_schema|public)'";

const schemas = `SELECT nspname AS name FROM pg_namespace n WHERE ${isOwn}`;

const lateViews = `SELECT obj_description(c.oid) AS query FROM pg_class c JOIN pg_namespace n ON n.oid = relnamespace
  WHERE ${isOwn} AND relkind = 'r' AND obj_description(c.oid) <> ''`;

const relations = `SELECT nspname || '.' || relname AS relation,
    (SELECT string_agg(attname || ' ' || format_type(atttypid, atttypmod), ', ' ORDER BY attname)
     FROM pg_attribute WHERE attrelid = c.oid AND attnum > 0 AND NOT attisdropped) AS columns
  FROM pg_class c JOIN pg_namespace n ON n.oid = relnamespace WHERE ${isOwn} AND relkind <> 'i' ORDER BY 1`;

const constraints = `SELECT conname AS constraint, conrelid::regclass::text AS owner, pg_get_constraintdef(c.oid) AS definition
  FROM pg_constraint c JOIN pg_namespace n ON n.oid = connamespace WHERE ${isOwn} AND contype <> 'n' ORDER BY 1, 2`;

const types = `SELECT nspname || '.' || typname AS type, format_type(typbasetype, typtypmod) AS base
  FROM pg_type t JOIN pg_namespace n ON n.oid = typnamespace WHERE ${isOwn} AND typtype = 'd' ORDER BY 1`;
