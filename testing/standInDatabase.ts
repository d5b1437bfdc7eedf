/*
 * Runs scripts written for SQL Server, Synapse, Redshift or Snowflake on one PostgreSQL database,
 * and reads back what they left. A script is split into statements or batches, and ordered text
 * replacements turn each into PostgreSQL, together with calls of helper procedures that refuse
 * what the other database would refuse. Batches with a frame go through `runBatch`, which hands
 * their single statements back to the same server object. That object counts open transactions,
 * and lives as long as one run. The database itself is shared by all callers in a process, so it
 * has to be cleared between uses.
 */
import type { PGlite } from '@electric-sql/pglite';
import { startPostgres } from './postgres.ts';
import { type BatchServer, isFramed, runBatch } from './standInBatch.ts';

/**
 * The first two share the splitting at GO, the batch server and a common list of translations. The
 * others end a statement at a semicolon at the end of a line.
 */
export type Dialect = 'mssql' | 'synapse' | 'redshift' | 'snowflake';

/**
 * PostgreSQL, which runs translated scripts of other databases. It refuses names that don't exist, or that exist
 * already.
 */
export interface StandInDatabase {
  /** Runs a script until the first statement that fails, and reports that. Some clients continue instead. */
  readonly run: (script: string, options?: RunOptions) => Promise<void>;
  /** Describes all tables, views and constraints by their names. Fails if a view can't be read. */
  readonly describe: () => Promise<readonly Description[]>;
  /** Adds two rows to each table. Except for keys, no column contains a value of another one. */
  readonly fill: () => Promise<void>;
  /** Returns the values of each table's columns, even if they were renamed. */
  readonly readValues: () => Promise<readonly StoredColumn[]>;
  /** Returns what each column of the views shows, in their order. */
  readonly readViews: () => Promise<readonly StoredColumn[]>;
  /**
   * Drops the schemas that scripts have made, with all they contain, and keeps the helpers in
   * `public`.
   */
  readonly clear: () => Promise<void>;
}

interface RunOptions {
  /**
   * Whether the next statement runs after one that fails. The error is dropped then, so `run`
   * resolves. A statement here can be a whole batch or block, whose own rest is skipped all the
   * same.
   */
  readonly goesOn?: boolean;
  /** Gives what runs instead of a statement. */
  readonly replace?: Replace;
}

export interface StoredColumn {
  /** The name with that of its table and its schema. */
  readonly name: string;
  /** An identifier that stays the same when the column is renamed. */
  readonly place: string;
  /**
   * The distinct values as texts, sorted as texts and joined with commas. A column that holds 9
   * and 10 gives `10,9`.
   */
  readonly values: string;
}

/**
 * A name can occur several times: the sort key of a table is listed under the name of that table,
 * and an imitated view has an entry for its query and one for its columns.
 */
interface Description {
  readonly name: string;
  /**
   * For a table or view, the columns sorted by name, so the order in which they were added makes
   * no difference. For a constraint, its table and its rule.
   */
  readonly definition: string;
}

/** Returns an empty database. All tests of a process share one, since starting it takes longer than most of them. */
export const startDatabase = async (dialect: Dialect): Promise<StandInDatabase> => {
  const database = await (started ??= startStandIn());
  const run: StandInDatabase['run'] = async (
    script,
    { goesOn = false, replace = (statement: string) => statement } = {},
  ) => {
    // A new server for each run starts with no open transaction. That fits the database, since the
    // end of the previous run has rolled back whatever was open.
    const server = createServer(database, dialect, replace);
    try {
      for (const statement of splitScript(script, dialect)) {
        await server.run(statement).catch((error: unknown) => {
          // PostgreSQL's message refers to the translated text, so the original statement and its
          // script are added.
          if (!goesOn) throw new Error(`${String(error)}\n${statement}\nof\n${script}`);
        });
      }
    } finally {
      // The client leaves, which ends its transaction and its settings.
      await database.exec('ROLLBACK');
      // This has to follow the ROLLBACK: after an error inside a transaction, PostgreSQL refuses
      // other commands until that transaction ends. If none is open, ROLLBACK merely gives a
      // warning.
      await database.exec('RESET ALL');
    }
  };
  const list = async (query: string): Promise<readonly Description[]> =>
    (await database.query<Description>(query)).rows;
  const clear = async (): Promise<void> => {
    // The names come quoted from the query, so they can be inserted as they are. CASCADE also
    // removes keys and views in other schemas that depend on this one. Rows in `public.placements`
    // stay behind, but the query for placements joins the existing columns and so skips those of
    // dropped tables.
    for (const { name } of await list(schemas)) await database.exec(`DROP SCHEMA ${name} CASCADE`);
    // The loop leaves out `public`, so a table there has to be dropped by its name.
    await database.exec('DROP TABLE IF EXISTS public.unfinished_update');
  };

  // The shared database may still contain what an earlier caller made.
  await clear();
  return {
    run,
    describe: async () => {
      // The definition of an imitated view is its stored query, which is run here against the
      // tables as they are now. If that works, a fixed text replaces it, so two spellings of a
      // query give the same description. If it fails, the query itself stays as the definition,
      // and the entry differs from that of a readable view.
      const views = (await list(lateViews)).map(async ({ name, definition }) => {
        const isReadable = await database.exec(definition).then(
          () => true,
          () => false,
        );
        return { name, definition: isReadable ? 'can be read' : definition };
      });
      // The first of these also lists the tables that imitate views, with the names of their
      // columns. That shows a changed column list, which the fixed text above would hide.
      const relations = [listRelations(dialect), constraints, placements].map(list);
      return (await Promise.all([...views, ...relations])).flat();
    },
    fill: async () => {
      // Columns in primary or foreign keys get 1 and 2, so that references match. Any other column
      // gets 2n + 1 and 2n + 2, where n is its position among the columns of all tables: the first
      // gets 3 and 4, the fourth 9 and 10. Generated columns are counted but not written. The
      // procedure turns off the checks of foreign keys with SET LOCAL, so tables can be filled in
      // any order and the setting ends with this call.
      await database.exec('CALL public.fill()');
    },
    // One query reads all columns, though their number and tables vary: `query_to_xml` runs a text
    // that is built for each column, and `xpath` takes the result out again. Tables that imitate
    // views are left out.
    readValues: async () => (await database.query<StoredColumn>(readColumns(tableColumns))).rows,
    // These are the real views of PostgreSQL. An imitated view is a table without rows, so it has
    // no values to show and doesn't appear.
    readViews: async () => (await database.query<StoredColumn>(readColumns(viewColumns))).rows,
    clear,
  };
};

/**
 * Holds the promise instead of the database, so a call that comes during the start waits for the
 * same one and doesn't begin another.
 */
let started: Promise<PGlite> | undefined;

/** SQL Server looks up the columns of queries before it runs anything, as long as their table exists. */
const refuseUnknownColumns = async (database: PGlite, query: string): Promise<void> => {
  // EXPLAIN plans the query without running it, so a checked UPDATE changes nothing.
  await database.query(`EXPLAIN ${query}`).catch((error: unknown) => {
    // Other errors are ignored here. A missing table, for example, may be created by an earlier
    // statement of the same batch, and if it isn't, the statement fails when its turn comes.
    if (/column .* does not exist/.test(String(error))) throw new Error(`${String(error)}\n${query}`);
  });
};

/**
 * Gets a statement or condition in the original dialect, before its translation. An empty result
 * leaves nothing to run, and makes a condition false.
 */
type Replace = (statement: string) => string;

/**
 * Redshift and Snowflake scripts need no more than `run`: their BEGIN and COMMIT reach PostgreSQL
 * as ordinary statements. The SQL Server dialects need the count of transactions and the answers
 * to conditions as well.
 */
const createServer = (database: PGlite, dialect: Dialect, replace: Replace): Pick<BatchServer, 'run'> => {
  if (dialect === 'mssql' || dialect === 'synapse') return createBatchServer(database, dialect, replace);
  const run = async (statement: string): Promise<void> => {
    // The statements of a block are run one by one, so `replace` and the translations see each of
    // them alone. An error leaves the loop and skips the rest of the block.
    const [, block] = blockOfStatements.exec(statement) ?? [];
    // It ends at its first error.
    if (block) for (const each of splitScript(block, dialect)) await run(each);
    else await runAlone(database, translate(replace(statement), dialect));
  };
  return { run };
};

/**
 * Expects the form that `splitScript` returns, without the semicolon behind the closing dollar
 * signs.
 */
const blockOfStatements = /^\s*EXECUTE IMMEDIATE \$\$\nBEGIN\n([^]*)\nEND;\n\$\$/;

/** A text in a batch may have a transaction inside of that of the batch. */
const createBatchServer = (database: PGlite, dialect: Dialect, replace: Replace): BatchServer => {
  // How many transactions are open, counted as SQL Server does. PostgreSQL has one at most, so it
  // hears of the outermost alone.
  let transactions = 0;
  const server: BatchServer = {
    run: async (given) => {
      // `runBatch` calls this method again for each statement, so `replace` gets single statements
      // and never the whole frame. The text of an EXEC comes here too, and may have a frame of its
      // own.
      if (isFramed(given)) return runBatch(server, given);
      const statement = replace(given);
      // Takes the table from the original statement, as the translation may have put other calls
      // in front of it. Brackets are removed below, so `[s].[t]` becomes `s.t`.
      const [, name = ''] = changedTable.exec(statement) ?? [];
      const refuseInMemory = `CALL public.refuse_in_memory('${name.replaceAll(/[[\]]/g, '')}')`;
      // The check runs before and after the statement. A dropped table can't be found afterwards,
      // and a new one can't be found before.
      if (transactions > 0) await database.exec(refuseInMemory);
      await runAlone(database, translate(statement, dialect));
      // PostgreSQL accepts two constraints of one name in a schema, SET NULL for a required
      // column, and foreign keys between some different types. This looks for them after each
      // statement, so a script can't pass through such a state even if a later statement would end
      // it.
      await database.exec('CALL public.refuse_faults()');
      if (transactions > 0) await database.exec(refuseInMemory);
    },
    isTrue: async (condition) => {
      // Answered from the count, without a query. This condition is asked behind CATCH, where an
      // error may have aborted the transaction, and PostgreSQL would refuse any query before the
      // ROLLBACK.
      if (condition === '@@TRANCOUNT > 0') return transactions > 0;
      const question = replace(condition);
      if (question === '') return false;
      // An unknown result gives NULL instead of 1 and so counts as false, as it does for IF in SQL
      // Server.
      const query = translate(`SELECT CASE WHEN ${question} THEN 1 END AS holds`, dialect);
      return (await database.query<{ holds: number }>(query)).rows[0]?.holds === 1;
    },
    checkColumns: async (query) => {
      // A failing EXPLAIN would abort an open transaction in PostgreSQL, and with it the changes
      // made so far. So texts that run inside of a transaction aren't checked in advance.
      if (transactions === 0) await refuseUnknownColumns(database, translate(query, dialect));
    },
    changeTransaction: async (command) => {
      if (dialect === 'synapse') throw new Error('Tables can only change outside of transactions');
      const outer = transactions;
      // With two nested pairs, the count goes 1, 2, 1, 0. The inner BEGIN and the inner COMMIT
      // change nothing but the count, while a ROLLBACK ends all levels at once.
      transactions = { BEGIN: outer + 1, COMMIT: outer - 1, ROLLBACK: 0 }[command];
      // Lets PostgreSQL see the step up from 0 and the step back to 0.
      if (outer === 0 || transactions === 0) await database.exec(command);
    },
  };
  return server;
};

/**
 * Stops after schema and table: `EXEC sp_rename N's.t.a'` gives `s.t`, so renaming a column counts
 * as a change of its table.
 */
const changedTable = /^\s*(?:(?:ALTER|DROP|CREATE) TABLE (?:IF EXISTS )?|EXEC sp_rename N')(\[?\w+\]?\.\[?\w+\]?)/;

/** The other databases refuse some changes inside of a transaction, and a table without columns. */
const runAlone = async (database: PGlite, statement: string): Promise<void> => {
  // The procedure tries a COMMIT, which PostgreSQL permits in a procedure unless the caller has a
  // transaction open, so the call fails just there. The pattern is tested on translated text. The
  // Redshift rules keep `ALTER COLUMN a TYPE`, and pass `ALTER SORTKEY` on as an argument, so both
  // are still found. The SQL Server rules write `ALTER a TYPE` without COLUMN, which isn't.
  if (/ ALTER COLUMN \S+ TYPE |ALTER (?:DISTSTYLE|SORTKEY|COMPOUND) /.test(statement))
    await database.exec('CALL public.refuse_transaction()');
  await database.exec(statement);
  // PostgreSQL allows a table without columns, so this has to look after the drop. Outside of a
  // transaction, the column is already gone when it fails.
  if (statement.includes(' DROP COLUMN ')) await database.exec('CALL public.refuse_empty_tables()');
};

const startStandIn = async (): Promise<PGlite> => {
  const database = await startPostgres();
  // `require_unused` needs the length of a column, and `atttypmod` is four more than that for a
  // varchar. From varchar(9) to VARCHAR(20), 13 - 4 <= 20 holds, so indexes and checks don't
  // prevent the change, while primary and foreign keys still do. An empty type stands for dropping
  // the column: then no length is compared, and a default prevents it too. `drop_constraint`
  // compares columns as sets, so their order doesn't matter.
  await database.exec(procedures);
  return database;
};

/** The statements of a script, or its batches. A block is one statement. */
const splitScript = (script: string, dialect: Dialect): readonly string[] => {
  // Goes first because a semicolon at the end of a comment line would end a statement there.
  // Comments behind code stay.
  const plain = script.replaceAll(/^\s*--.*$/gm, '');
  // The order of the alternatives matters: a block has to be tried first, or it would be cut at
  // the first semicolon that ends one of its lines. The last alternative takes a rest without a
  // semicolon. So `a;`, `b;` and `c` on three lines give three parts, while `a; b;` on one line
  // stays together.
  const parts =
    dialect === 'mssql' || dialect === 'synapse'
      ? plain.split(/^GO$/m)
      : (plain.match(/\s*EXECUTE IMMEDIATE \$\$\nBEGIN\n[^]*?\nEND;\n\$\$;$|[^]*?;$|[^]+/gm) ?? []);
  // Removes one semicolon at the very end of a part, and drops empty parts such as what follows
  // the last GO.
  return parts.map((statement) => statement.replace(/;$/, '')).filter((statement) => statement.trim() !== '');
};

const translate = (statement: string, dialect: Dialect): string => {
  // Takes apart an IF NOT EXISTS with a block, because PostgreSQL has no IF outside of PL/pgSQL.
  // For `sys.schemas WHERE name = N's'` with `EXEC(N'CREATE SCHEMA s');` in the block, the
  // condition is the SELECT, and `unwrap` turns the body into `CREATE SCHEMA s`. Questions about
  // `sys.types` are excluded, since a translation of their own handles them.
  const [, condition = '', body = ''] =
    /^\s*IF NOT EXISTS \((SELECT \* FROM sys\.(?!types)[^]*?)\)\s+BEGIN\n([^]*)\nEND\s*$/.exec(statement) ?? [];
  // Each rule works on the result of the one before it, so the order of a list is part of its
  // meaning. A pattern without the flag `g` changes just its first match.
  const [translated = '', inside = ''] = [condition || statement, unwrap(body)].map((text) =>
    translations[dialect].reduce((result, [from, to]) => result.replace(from, to), text),
  );
  // EXECUTE gets the body as a text, so it isn't parsed unless the condition holds. The two tags
  // of the dollar quotes differ, which lets one text stand inside the other.
  return condition
    ? `DO $do$ BEGIN IF NOT EXISTS (${translated}) THEN EXECUTE $body$${inside}$body$; END IF; END $do$`
    : translated;
};

/** SQL Server wants some statements in a text of their own. */
const unwrap = (body: string): string =>
  body.replace(/^EXEC\(N'([^]*?)'\);/, (_, text: string) => text.replaceAll("''", "'"));

/**
 * A pattern and what replaces it. In the replacement, `$$` gives one dollar sign and `$&` the
 * whole match, so `$$query$$$5$$query$$` becomes the fifth group between two `$query$` quotes.
 */
type Translation = readonly [RegExp, string];

/**
 * In these databases, a view doesn't prevent changes of the tables that it reads, as it does in PostgreSQL. So each
 * view is imitated by a table that stores its query.
 */
const lateViewTranslations: readonly Translation[] = [
  [
    /^(\s*)CREATE VIEW (IF NOT EXISTS )?(\S+)( \([^)]*\))?\s+AS (.*)$/s,
    '$1CREATE TABLE $2$3$4 AS $5 WITH NO DATA; COMMENT ON TABLE $3 IS $$query$$$5$$query$$',
  ],
  [/DROP VIEW IF EXISTS (\S+)/, "CALL public.drop_view('$1')"],
];

/**
 * Special rules stand before general ones: the last `sp_rename` rule would also match columns and
 * constraints. Views with SCHEMABINDING don't match the late view rules, so they stay real views
 * that block changes. The rules for ALTER COLUMN form a chain. `a VARCHAR(20) NOT NULL` first gets
 * a second statement with DROP NOT NULL, then the pair becomes `NULL` and SET NOT NULL, then the
 * first statement becomes a call of `require_unused` and `ALTER a TYPE VARCHAR(20)` with a cast,
 * and at last the cast goes.
 */
const translationsOfSqlServer: readonly Translation[] = [
  [/sys\.objects WHERE object_id = OBJECT_ID\(N'(\S+)'\)/, "public.find_object('$1')"],
  [/sys\.schemas WHERE name = /, 'pg_namespace WHERE nspname = '],
  [
    /sys\.indexes WHERE object_id = OBJECT_ID\(N'(\S+)'\) AND name = /g,
    "pg_index JOIN pg_class c ON c.oid = indexrelid WHERE indrelid = to_regclass('$1') AND relname = ",
  ],
  [/sys\.columns (WHERE object_id = \S+ AND )name = (N'[^']*')/g, 'public.columns $1name = LOWER($2)'],
  [/^\s*DECLARE @collation.*\s+EXEC\(N'(.*)' \+ @collation \+ N'(.*)'\)/, '$1$2'],
  [/\[(\w+)\]/g, '$1'],
  [
    /^\s*DECLARE.*'ALTER TABLE (\S+) DROP CONSTRAINT '.*\sFROM sys\.check_constraints.* IN \((.*?)\), 1, -1.*$/s,
    "CALL public.drop_constraint('$1', 'CHECK', ARRAY[$2]::text[])",
  ],
  [
    /^\s*DECLARE.*'ALTER TABLE (\S+) DROP CONSTRAINT '.*\sFROM sys\.(?:foreign_keys|key_constraints.* k\.type = N'(\w+)')?.* IN \((.*?)\), 1, -1(?:.* k\.name = N'(\w+)'\))?.*$/s,
    "CALL public.drop_constraint('$1', '$2', ARRAY[$3]::text[], '$4')",
  ],
  ...lateViewTranslations,
  [/^(\s*CREATE VIEW [^)]*\)?)\s+WITH SCHEMABINDING/, '$1'],
  [/^\s*ALTER VIEW (\S+)([^)]*\)?)\s+WITH SCHEMABINDING/, "CALL public.drop_view('$1'); CREATE VIEW $1$2"],
  [
    /^\s*ALTER VIEW (\S+)( \([^)]*\))?\s+AS (.*)$/s,
    "CALL public.drop_view('$1'); CREATE TABLE $1$2 AS $3 WITH NO DATA; COMMENT ON TABLE $1 IS $$query$$$3$$query$$",
  ],
  [/^\s*IF (?:NOT )?EXISTS \(SELECT \* FROM sys\.fn_listextendedproperty.*$/s, ''],
  [
    /IF NOT EXISTS \(SELECT \* FROM sys.types.*\)\s+BEGIN\s+CREATE TYPE (\S+) FROM (.*);\s+END/,
    'CREATE DOMAIN $1 AS $2',
  ],
  [/(?<=^\t| ADD )(\w+) AS (\(.*\))/gm, '$1 int GENERATED ALWAYS AS $2 STORED'],
  // The script of the whole model has created this type already.
  [/^\s*IF TYPE_ID.*$/s, ''],
  [/CREATE TYPE (\S+) FROM/, 'CREATE DOMAIN $1 AS'],
  [/DROP INDEX (IF EXISTS )?(\S+) ON (\w+)\.\w+/, 'DROP INDEX $1$3.$2'],
  [/^\s*IF (EXISTS \([^]*\))\s+(DROP INDEX .*)\s*$/, 'DO $$do$$ BEGIN IF $1 THEN $2; END IF; END $$do$$'],
  [/DROP TYPE/, 'DROP DOMAIN'],
  [/^\s*EXEC sp_(?:add|update|drop)extendedproperty.*$/s, ''],
  [
    /DECLARE[^;]*sys\.default_constraints[^;]*OBJECT_ID\(N'(\S+)'\)[^;]* = N'(\w+)'\);\s*EXEC\(@statement\)/,
    'ALTER TABLE $1 ALTER $2 DROP DEFAULT',
  ],
  [/sys\.default_constraints/, 'public.default_constraints'],
  [/ADD DEFAULT (.*) FOR (\w+)/, 'ALTER $2 SET DEFAULT $1'],
  [/SET QUOTED_IDENTIFIER ON/, ''],
  [/\bsys\.(?=(?:foreign_key|key_constraints|index_columns|check_constraints|columns c|indexes i))/g, 'public.'],
  [/\bLEN\(/g, 'LENGTH('],
  [/UNIQUEIDENTIFIER/g, 'UUID'],
  [/ IDENTITY\(\d+, \d+\)/, ' GENERATED BY DEFAULT AS IDENTITY'],
  [/CONVERT\(NVARCHAR\(MAX\), (\w+)\)/g, '$1::text'],
  [/DEFAULT NEXT VALUE FOR (\S+?)(?=[,\s)])/g, "DEFAULT nextval('$1')"],
  // PostgreSQL treats names that only differ in case as the same.
  [/\b((?:TABLE|SCHEMA|CONSTRAINT|TABLE_SCHEMA)(?:_NAME)?) = (N'[^']*')/g, '$1 = LOWER($2)'],
  [/EXEC sp_rename N'\S+\.(\w+)', N'\1'(?:, N'COLUMN')?$/im, ''],
  [/EXEC sp_rename N'(\S+)\.(\w+)', N'(\w+)', N'OBJECT'/, "CALL public.rename_constraint('$1', '$2', '$3')"],
  [/PRIMARY KEY (?:NON)?CLUSTERED/g, 'PRIMARY KEY'],
  // An option that changes nothing here shows which tables are in memory.
  [/WITH \(\s*MEMORY_OPTIMIZED=ON[^)]*\)/, 'WITH (autovacuum_enabled = off)'],
  [/^\s*DECLARE.*ALTER SCHEMA (\w+) TRANSFER (\w+)\..*$/s, "CALL public.transfer('$2', '$1')"],
  [/ALTER SCHEMA (\w+) TRANSFER (\S+)/, "CALL public.require_free('$2'); ALTER TABLE $2 SET SCHEMA $1"],
  [
    /EXEC sp_rename N'(\S+)\.(\w+)', N'(\w+)', N'COLUMN'/,
    "CALL public.require_unread('$1', '$2'); ALTER TABLE $1 RENAME COLUMN $2 TO $3",
  ],
  [/EXEC sp_rename N'(\S+)', N'(\w+)'/, "CALL public.require_free('$1'); ALTER TABLE $1 RENAME TO $2"],
  [/(ALTER TABLE \S+ ALTER)( COLUMN \S+) (.+?) NULL/, '$1$2 $3 NULL; $1$2 DROP NOT NULL'],
  [/ NOT NULL; (ALTER TABLE \S+ ALTER COLUMN \S+) DROP NOT NULL/, ' NULL; $1 SET NOT NULL'],
  [
    /ALTER TABLE (\S+) ALTER COLUMN (\S+) (.+?) NULL;/,
    "CALL public.require_unused('$1', '$2', '$3'); ALTER TABLE $1 ALTER $2 TYPE $3 USING $2::$3;",
  ],
  // A cast would cut a text that is too long.
  [/ USING \w+::VARCHAR\(\d+\)/, ''],
  [/(ALTER TABLE (\S+) DROP COLUMN (\w+))/, "CALL public.require_unused('$2', '$3', ''); $1"],
];

/**
 * Checks stand in front of the statement that they guard, so a refusal comes before the change.
 * Snowflake can rename a table into another schema in one statement, PostgreSQL can't: `s.a`
 * becomes `s.moving`, `u.moving` and then `u.b`, so neither `u.a` nor `s.b` has to be free. The
 * rules for UNIQUE come before the shared ones because they look for CLUSTERED. Redshift has no
 * rules for views, so its views remain real ones.
 */
const translations: Readonly<Record<Dialect, readonly Translation[]>> = {
  redshift: [
    [
      /^(\s*CREATE (?:TEMPORARY )?TABLE (?:IF NOT EXISTS )?(\S+) [^]*\n\))\n([A-Z][^]*)$/,
      "$1; CALL public.place_rows('$2', '$3')",
    ],
    [/^\s*ALTER TABLE (\S+) ALTER ((?:DISTSTYLE|SORTKEY|COMPOUND).*)$/, "CALL public.place_rows('$1', 'ALTER $2')"],
    [/^\s*ALTER TABLE (\S+) ALTER COLUMN (\S+) TYPE/, "CALL public.require_plain('$1', '$2'); $&"],
    [/^\s*ALTER TABLE (\S+) DROP COLUMN (\w+)/, "CALL public.require_unplaced('$1', '$2'); $&"],
  ],
  snowflake: [
    ...lateViewTranslations,
    [
      /ALTER TABLE (\S+?)\.(\S+) RENAME TO (\S+?)\.(\S+)/,
      'ALTER TABLE $1.$2 RENAME TO moving; ALTER TABLE $1.moving SET SCHEMA $3; ALTER TABLE $3.moving RENAME TO $4',
    ],
    [
      /^(\s*)CREATE OR REPLACE VIEW (\S+)( \([^)]*\))?\s+COPY GRANTS\s+AS (.*)$/s,
      "$1CALL public.drop_view('$2'); CREATE TABLE $2$3 AS $4 WITH NO DATA; COMMENT ON TABLE $2 IS $$query$$$4$$query$$",
    ],
    [/EXECUTE IMMEDIATE '/, "DO '"],
    [/ IDENTITY START \d+ INCREMENT \d+/, ' GENERATED BY DEFAULT AS IDENTITY'],
    [/INFORMATION_SCHEMA\.(\w+)/g, 'public.capital_$1'],
    // With a key, the foreign keys that refer to it go as well.
    [/(DROP CONSTRAINT \w+);?/, '$1 CASCADE;'],
    [
      /ALTER TABLE (\S+) DROP (PRIMARY KEY|UNIQUE|FOREIGN KEY)(?: \((.*)\))?$/,
      "CALL public.drop_constraint('$1', '$2', '{$3}')",
    ],
  ],
  // A second row without a value is one too many there.
  mssql: [
    [/(CREATE UNIQUE (?:CLUSTERED )?INDEX [^(]+\([^)]*\))/, '$1 NULLS NOT DISTINCT'],
    [/\bUNIQUE(?= (?:CLUSTERED )?\(|,|$)/gm, 'UNIQUE NULLS NOT DISTINCT'],
    ...translationsOfSqlServer,
  ],
  synapse: [
    [/RENAME OBJECT \S+\.(\S+) TO \1$/i, ''],
    [/RENAME OBJECT (\S+) TO (\S+)/, 'ALTER TABLE $1 RENAME TO $2'],
    [/ NONCLUSTERED (\(.*?\)) NOT ENFORCED/g, ' $1'],
    ...translationsOfSqlServer,
  ],
};

/**
 * Needs `n` as the alias of `pg_namespace` in each query that uses it. The pattern matches
 * beginnings, so a schema whose name starts with `public` or `pg_` is neither described nor
 * cleared.
 */
const isOwn = "n.nspname !~ '^(pg_|information_schema|public)'";

const schemas = `SELECT quote_ident(nspname) AS name FROM pg_namespace n WHERE ${isOwn}`;

/**
 * Both arguments are SQL that is inserted as it stands, and may use `c` for the class and `n` for
 * its schema. Sorting by name makes descriptions comparable.
 */
const listClasses = (definition: string, condition: string): string =>
  `SELECT nspname || '.' || relname AS name, ${definition} AS definition
   FROM pg_class c JOIN pg_namespace n ON n.oid = relnamespace WHERE ${isOwn} AND ${condition} ORDER BY 1`;

/**
 * A comment is what marks a table as an imitated view, and it holds the query. Without a comment
 * the comparison gives NULL, which leaves normal tables out.
 */
const lateViews = listClasses('obj_description(c.oid)', "relkind = 'r' AND obj_description(c.oid) <> ''");

/**
 * Continues an expression, so it starts with the operator. COALESCE is needed because a missing
 * default is NULL, and would turn the whole text into NULL.
 */
const options =
  "|| CASE WHEN attnotnull THEN ' NOT NULL' ELSE '' END || COALESCE(' DEFAULT ' || pg_get_expr(adbin, adrelid), '')";

/** The columns of a view depend on its query. The other databases can't give each column its options. */
const listRelations = (dialect: Dialect): string =>
  listClasses(
    `(SELECT string_agg(attname || CASE WHEN relkind = 'v' OR obj_description(c.oid) <> '' THEN ''
      ELSE ' ' || format_type(atttypid, atttypmod) ${dialect === 'mssql' ? options : ''} END, ', ' ORDER BY attname)
    FROM pg_attribute LEFT JOIN pg_attrdef ON adrelid = attrelid AND adnum = attnum WHERE attrelid = c.oid AND attnum > 0 AND NOT attisdropped)`,
    "relkind <> 'i'",
  );

/**
 * Removes the addition that the translation for SQL Server makes to unique constraints.
 * Constraints of type `n`, for NOT NULL, are left out. The second sort column decides between
 * constraints of the same name.
 */
const constraints = `SELECT conname AS name, conrelid::regclass::text || ' ' || replace(pg_get_constraintdef(c.oid), ' NULLS NOT DISTINCT', '') AS definition
  FROM pg_constraint c JOIN pg_namespace n ON n.oid = connamespace WHERE ${isOwn} AND contype <> 'n' ORDER BY 1, 2`;

/** What Redshift distributes and sorts rows by. */
const placements = `SELECT home::regclass::text AS name, kind || 'KEY ' || attname AS definition
  FROM public.placements JOIN pg_attribute ON attrelid = home AND attnum = place ORDER BY 1, 2`;

/**
 * Dropped columns keep their row in `pg_attribute`, and system columns have numbers below 1, so
 * both have to be excluded. This text is also inserted into the body of `public.fill`, which is
 * quoted with two dollar signs and would end at another pair.
 */
const tableColumns = `SELECT a.* FROM pg_attribute a JOIN pg_class c ON c.oid = attrelid JOIN pg_namespace n ON n.oid = relnamespace
  WHERE ${isOwn} AND relkind = 'r' AND obj_description(c.oid) IS NULL AND attnum > 0 AND NOT attisdropped`;

/**
 * Depends on the exact spelling of the condition above. If that changed, the text would stay as it
 * is, and `readViews` would return tables.
 */
const viewColumns = tableColumns.replace("relkind = 'r'", "relkind = 'v'");

/** Joins and combined queries may show a value several times. */
const readColumns = (
  columns: string,
): string => `SELECT attrelid::regclass || '.' || attname AS name, attrelid || '.' || attnum AS place,
  (xpath('//v/text()', query_to_xml(format('SELECT string_agg(DISTINCT %I::text, '','' ORDER BY %I::text) AS v FROM %s',
    attname, attname, attrelid::regclass), false, true, '')))[1]::text AS values
  FROM (${columns}) found ORDER BY attrelid, attnum`;

/**
 * Functions for the translated scripts. Snowflake lists names in capital letters. `transfer` moves all objects of a
 * schema. `require_free` and `require_unread` refuse new names of tables and columns that a view is bound to.
 */
const procedures = `
  CREATE VIEW public.capital_schemata AS SELECT upper(schema_name) AS schema_name FROM information_schema.schemata;
  CREATE VIEW public.capital_columns AS SELECT upper(table_schema) AS table_schema, upper(table_name) AS table_name,
    upper(column_name) AS column_name FROM information_schema.columns;
  CREATE VIEW public.capital_table_constraints AS SELECT upper(table_schema) AS table_schema,
    upper(table_name) AS table_name, upper(constraint_name) AS constraint_name, constraint_type FROM information_schema.table_constraints;
  CREATE VIEW public.capital_tables AS SELECT DISTINCT table_schema, table_name FROM public.capital_columns;
  CREATE VIEW public.foreign_keys AS SELECT oid AS object_id, conname AS name, conrelid AS parent_object_id,
    confrelid AS referenced_object_id FROM pg_constraint WHERE contype = 'f';
  CREATE VIEW public.foreign_key_columns AS SELECT oid AS constraint_object_id, conrelid AS parent_object_id,
    unnest(conkey) AS parent_column_id, confrelid AS referenced_object_id, unnest(confkey) AS referenced_column_id
    FROM pg_constraint WHERE contype = 'f';
  CREATE VIEW public.key_constraints AS SELECT conname AS name, conrelid AS parent_object_id,
    conindid AS unique_index_id, CASE contype WHEN 'p' THEN 'PK' ELSE 'UQ' END AS type,
    (conname ~ '_p?key\\d*$')::int AS is_system_named FROM pg_constraint WHERE contype IN ('p', 'u');
  CREATE VIEW public.check_constraints AS SELECT conname AS name, conrelid AS parent_object_id,
    (conname ~ '_check\\d*$')::int AS is_system_named, substring(pg_get_constraintdef(oid), 7) AS definition
    FROM pg_constraint WHERE contype = 'c';
  CREATE FUNCTION public.quotename(name name) RETURNS text LANGUAGE sql AS 'SELECT name::text';
  CREATE FUNCTION public.charindex(part text, whole text) RETURNS int LANGUAGE sql AS 'SELECT strpos(whole, part)';
  CREATE VIEW public.indexes AS SELECT indrelid AS object_id, indexrelid AS index_id, relname AS name
    FROM pg_index JOIN pg_class c ON c.oid = indexrelid;
  CREATE VIEW public.index_columns AS SELECT indrelid AS object_id, indexrelid AS index_id, unnest(indkey) AS column_id,
    1 AS key_ordinal, 0 AS is_included_column FROM pg_index;
  CREATE FUNCTION public.find_object(name text) RETURNS SETOF oid LANGUAGE sql AS $$
    SELECT oid FROM pg_class WHERE oid = to_regclass(name) UNION ALL SELECT oid FROM pg_constraint
      WHERE connamespace = to_regnamespace(split_part(name, '.', 1)) AND conname = lower(split_part(name, '.', 2)) $$;
  CREATE FUNCTION public.object_id(name text) RETURNS oid LANGUAGE sql AS 'SELECT to_regclass(name)::oid';
  CREATE FUNCTION public.col_name(home oid, place int2) RETURNS text LANGUAGE sql AS
    'SELECT attname::text FROM pg_attribute WHERE attrelid = home AND attnum = place';
  CREATE FUNCTION public.iif(condition boolean, yes int, no int) RETURNS int LANGUAGE sql AS
    'SELECT CASE WHEN condition THEN yes ELSE no END';
  CREATE FUNCTION public.plain_type(id oid, size int) RETURNS text LANGUAGE sql AS
    'SELECT CASE typtype WHEN ''d'' THEN format_type(typbasetype, typtypmod) ELSE format_type(id, size) END
      FROM pg_type WHERE oid = id';
  CREATE VIEW public.default_constraints AS SELECT adrelid AS parent_object_id, adnum AS parent_column_id,
    regexp_replace(regexp_replace(pg_get_expr(adbin, adrelid), '::.*', ''), '^(N?)(''.*)?(.*)$', CASE
      WHEN pg_get_expr(adbin, adrelid) LIKE '''%' THEN '(N\\2)' ELSE '((\\3))' END) AS definition FROM pg_attrdef;
  CREATE VIEW public.columns AS SELECT attrelid AS object_id, attname AS name, (NOT attnotnull)::int AS is_nullable,
    atthasdef::int AS default_object_id FROM pg_attribute WHERE attnum > 0 AND NOT attisdropped;
  CREATE PROCEDURE public.require_free(name regclass) LANGUAGE plpgsql AS $$
  BEGIN
    IF EXISTS (SELECT FROM pg_depend WHERE refobjid = name AND classid = 'pg_rewrite'::regclass AND deptype = 'n')
      THEN RAISE 'A view is bound to %', name; END IF;
  END $$;
  CREATE PROCEDURE public.require_unread(home regclass, column_name text) LANGUAGE plpgsql AS $$
  BEGIN
    IF EXISTS (SELECT FROM pg_depend JOIN pg_attribute ON attrelid = refobjid AND attnum = refobjsubid
      WHERE refobjid = home AND attname = column_name AND classid = 'pg_rewrite'::regclass AND deptype = 'n')
      THEN RAISE 'A view is bound to %.%', home, column_name; END IF;
  END $$;
  CREATE PROCEDURE public.require_unused(home regclass, column_name text, type text) LANGUAGE plpgsql AS $$
  DECLARE place int2 = (SELECT attnum FROM pg_attribute WHERE attrelid = home AND attname = column_name);
    longer bool = (SELECT atttypmod - 4 <= substring(type FROM 'VARCHAR[(]([0-9]+)')::int FROM pg_attribute
      WHERE attrelid = home AND attnum = place AND atttypid = 'varchar'::regtype);
  BEGIN
    IF EXISTS (SELECT FROM pg_constraint WHERE contype IN ('p', 'f') AND conrelid = home AND place = ANY (conkey)
        OR confrelid = home AND place = ANY (confkey)
        OR longer IS NOT TRUE AND contype = 'c' AND conrelid = home AND place = ANY (conkey))
      OR longer IS NOT TRUE AND EXISTS (SELECT FROM pg_index WHERE indrelid = home AND place = ANY (indkey))
      OR type = '' AND EXISTS (SELECT FROM pg_attrdef JOIN pg_attribute ON attrelid = adrelid AND attnum = adnum
        WHERE adrelid = home AND adnum = place AND attgenerated = '' AND attidentity = '')
      THEN RAISE 'A key, an index, a check or a default needs %.%', home, column_name; END IF;
  END $$;
  CREATE PROCEDURE public.rename_constraint(home text, old text, name text) LANGUAGE plpgsql AS $$
  BEGIN
    EXECUTE format('ALTER TABLE %s RENAME CONSTRAINT %s TO %s', (SELECT conrelid::regclass FROM pg_constraint
      WHERE conname = old AND connamespace = home::regnamespace), old, name);
  END $$;
  CREATE PROCEDURE public.drop_constraint(home text, kind text, columns text[], wanted text DEFAULT NULL)
    LANGUAGE plpgsql AS $$
  DECLARE found text = (SELECT conname FROM pg_constraint,
    LATERAL (SELECT array_agg(attname::text) AS names FROM pg_attribute WHERE attrelid = conrelid AND attnum = ANY (conkey)) a
    WHERE conrelid = home::regclass AND contype = left(lower(kind || 'f'), 1)::"char" AND wanted IN ('', conname) IS NOT FALSE
      AND (columns = '{}' OR columns @> names AND columns <@ names) LIMIT 1);
  BEGIN
    IF found IS NOT NULL OR wanted IS NULL
      THEN EXECUTE format('ALTER TABLE %s DROP CONSTRAINT %I', home, found); END IF;
  END $$;
  CREATE PROCEDURE public.refuse_faults() LANGUAGE plpgsql AS $$
  BEGIN
    IF EXISTS (SELECT FROM pg_constraint WHERE connamespace > 16000 AND contype <> 'n'
      GROUP BY connamespace, conname HAVING count(*) > 1) THEN RAISE 'Two constraints have one name'; END IF;
    IF EXISTS (SELECT FROM pg_constraint JOIN pg_attribute ON attrelid = conrelid AND attnum = ANY (conkey)
      WHERE 'n' IN (confdeltype, confupdtype) AND attnotnull) THEN RAISE 'SET NULL for a column that needs a value'; END IF;
    IF EXISTS (SELECT FROM public.foreign_key_columns
      JOIN pg_attribute c ON c.attrelid = parent_object_id AND c.attnum = parent_column_id
      JOIN pg_attribute p ON p.attrelid = referenced_object_id AND p.attnum = referenced_column_id
      WHERE public.plain_type(c.atttypid, c.atttypmod) <> public.plain_type(p.atttypid, p.atttypmod))
      THEN RAISE 'A foreign key joins different types'; END IF;
  END $$;
  CREATE PROCEDURE public.refuse_empty_tables() LANGUAGE plpgsql AS $$
  BEGIN
    IF EXISTS (SELECT FROM pg_class c JOIN pg_namespace n ON n.oid = relnamespace WHERE ${isOwn} AND relkind = 'r'
      AND NOT EXISTS (SELECT FROM pg_attribute WHERE attrelid = c.oid AND attnum > 0 AND NOT attisdropped))
      THEN RAISE 'A table has lost its only column'; END IF;
  END $$;
  CREATE PROCEDURE public.refuse_in_memory(name text) LANGUAGE plpgsql AS $$
  BEGIN
    IF EXISTS (SELECT FROM pg_class WHERE oid = to_regclass(name) AND 'autovacuum_enabled=off' = ANY (reloptions))
      THEN RAISE '12331: A transaction can''t change the table in memory %', name; END IF;
  END $$;
  CREATE TABLE public.placements (home oid, kind text, place int2);
  CREATE PROCEDURE public.place_rows(changed regclass, options text) LANGUAGE plpgsql AS $$
  DECLARE found text; word text;
  BEGIN
    FOREACH word IN ARRAY ARRAY['DIST', 'SORT'] LOOP
      CONTINUE WHEN strpos(options, word) = 0;
      DELETE FROM public.placements WHERE home = changed AND kind = word;
      INSERT INTO public.placements SELECT changed, word, attnum FROM pg_attribute WHERE attrelid = changed
        AND attname = ANY (string_to_array(substring(options FROM word || 'KEY [(]?([a-z_0-9, ]+)'), ', '));
    END LOOP;
  END $$;
  CREATE PROCEDURE public.require_unplaced(changed regclass, column_name text) LANGUAGE plpgsql AS $$
  BEGIN
    IF EXISTS (SELECT FROM public.placements JOIN pg_attribute ON attrelid = home AND attnum = place
      WHERE home = changed AND attname = column_name) THEN RAISE 'Rows are distributed or sorted by %', column_name; END IF;
  END $$;
  CREATE PROCEDURE public.require_plain(home regclass, column_name text) LANGUAGE plpgsql AS $$
  DECLARE place int2 = (SELECT attnum FROM pg_attribute WHERE attrelid = home AND attname = column_name);
  BEGIN
    IF EXISTS (SELECT FROM pg_constraint WHERE contype IN ('p', 'u', 'f') AND (conrelid = home AND place = ANY (conkey)
        OR confrelid = home AND place = ANY (confkey))) OR EXISTS (SELECT FROM pg_attrdef WHERE adrelid = home AND adnum = place)
      THEN RAISE 'A key or a default needs %.%', home, column_name; END IF;
  END $$;
  CREATE PROCEDURE public.refuse_transaction() LANGUAGE plpgsql AS $$ BEGIN COMMIT; END $$;
  CREATE PROCEDURE public.drop_view(name text) LANGUAGE plpgsql AS $$
  BEGIN
    IF to_regclass(name) IS NOT NULL THEN EXECUTE format('DROP %s %s', (SELECT CASE relkind WHEN 'v' THEN 'VIEW'
      ELSE 'TABLE' END FROM pg_class WHERE oid = name::regclass), name); END IF;
  END $$;
  CREATE PROCEDURE public.transfer(home text, target text) LANGUAGE plpgsql AS $$
  DECLARE name text;
  BEGIN
    FOR name IN SELECT oid::regclass::text FROM pg_class WHERE relnamespace = home::regnamespace AND relkind = 'r'
      LOOP CALL public.require_free(name::regclass); EXECUTE format('ALTER TABLE %s SET SCHEMA %I', name, target); END LOOP;
    FOR name IN SELECT oid::regtype::text FROM pg_type WHERE typnamespace = home::regnamespace AND typtype = 'd'
      LOOP EXECUTE format('ALTER DOMAIN %s SET SCHEMA %I', name, target); END LOOP;
  END $$;
  CREATE PROCEDURE public.fill() LANGUAGE plpgsql AS $$
  DECLARE owner record;
  BEGIN
    SET LOCAL session_replication_role = replica;
    FOR owner IN SELECT attrelid::regclass AS name, string_agg(quote_ident(attname), ', ') AS columns,
        string_agg(format('(%s + r)::text::%s', CASE WHEN EXISTS (SELECT FROM pg_constraint
          WHERE contype IN ('p', 'f') AND conrelid = attrelid AND attnum = ANY (conkey)) THEN 0
          ELSE 2 * row_number END, format_type(atttypid, atttypmod)), ', ') AS row
      FROM (SELECT *, row_number() OVER (ORDER BY attrelid, attnum) FROM (${tableColumns}) found) numbered
      WHERE attgenerated = '' GROUP BY attrelid
    LOOP EXECUTE format('INSERT INTO %s (%s) SELECT %s FROM generate_series(1, 2) r', owner.name, owner.columns, owner.row);
    END LOOP;
  END $$`;
