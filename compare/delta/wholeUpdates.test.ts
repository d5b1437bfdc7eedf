/*
 * Runs updates between random models in a database and lets one statement fail, to see what that
 * leaves behind. A seed leads to the models, the options of the script and the place of the
 * failure, and messages carry it with the script. In the first test a failed update must leave no
 * trace, unless the failure comes behind a commit. In the second, where a part of the update may
 * stand, the kept values must survive and the script must be able to finish from there.
 */
import { expect, test } from 'vitest';
import { createPicker, listSeeds } from '../../testing/edits/chance.ts';
import { writeDdl } from '../../testing/exampleDdl.ts';
import { changeModel, createModel, handOn, pickKept } from '../../testing/randomVersions.ts';
import { type Dialect, type StandInDatabase, startDatabase } from '../../testing/standInDatabase.ts';
import { activate, writeAlter } from '../../testing/writeAlter.ts';

// Its start takes longer than a test may.
await startDatabase('mssql');

/** Two versions of a model, and the script for their difference. */
const createUpdate = async (seed: number, format: Dialect) => {
  // Everything random draws on this one picker, also the place of the failure that the tests pick
  // later. Another pick in between gives the known seeds other cases.
  const pick = createPicker(seed);
  const created = createModel(pick);
  const isHandedOn = pick([true, false]);
  const old = isHandedOn ? { ...created, views: [], relationships: [] } : created;
  const present = isHandedOn ? handOn(old, pick) : changeModel(old, pick, format);
  const applyDropStatements = pick([true, false]);
  const isFilled = pick([true, false]);
  const database = await startDatabase(format);
  const start = async (): Promise<void> => {
    // Tests call this several times for one update, each time after a script has left its own
    // objects behind.
    await database.clear();
    await database.run(await writeDdl(old, { format }));
    if (isFilled) await database.fill();
  };
  const script = await writeAlter(old, present, { format, matching: 'id', applyDropStatements });
  return { pick, old, present, database, start, script, title: `Seed ${seed}, filled: ${isFilled}\n${script}` };
};

/** Counts the statements, without settings and the start of a transaction. */
const countStatements = (replace: (statement: string, place: number) => string) => {
  // The count belongs to one replacer, so each run needs a new one. Settings keep their text and
  // take no number: of SET, BEGIN, ALTER, COMMIT, the ALTER has place 0 and the COMMIT place 1.
  let count = 0;
  return (statement: string): string =>
    /^\s*(?:SET|RESET|BEGIN)\b/.test(statement) ? statement : replace(statement, count++);
};

/** Whether the script runs, and the statements of it that change something. */
const runWhole = async (database: StandInDatabase, script: string) => {
  const statements: string[] = [];
  // Hands each statement back unchanged, so the script runs as written while its statements are
  // listed. Their indexes are the places that `breakOff` counts.
  const list = countStatements((statement) => (statements.push(statement), statement));
  const isDone = await database.run(script, { replace: list }).then(
    () => true,
    () => false,
  );
  return { isDone, statements };
};

/** Lets a statement fail, for a client that goes on behind it. */
const breakOff = (database: StandInDatabase, script: string, end: number): Promise<void> =>
  database.run(script, {
    goesOn: true,
    replace: countStatements((statement, place) => (place === end ? 'DROP TABLE missing' : statement)),
  });

test.each<Dialect>(['mssql', 'redshift'])(
  'a %s database is as it was when a statement of an update fails, and when the update runs again',
  async (format) => {
    /** Redshift changes the length of a text outside of all transactions. */
    const look = async (database: StandInDatabase) => ({
      objects: (await database.describe()).map(({ name, definition }) =>
        format === 'redshift' ? `${name} ${definition.replaceAll(/\(\d+\)/g, '')}` : `${name} ${definition}`,
      ),
      values: await database.readValues(),
    });
    for (const seed of listSeeds(20)) {
      const { pick, database, start, script: whole, title } = await createUpdate(seed, format);
      for (const script of [whole, activate(whole)]) {
        const prepare = async () => {
          await start();
          // The activated script is for a database that already has the plain update, so its
          // starting point is the state after that.
          if (script !== whole) await database.run(whole);
          return look(database);
        };
        const before = await prepare();
        const { isDone, statements } = await runWhole(database, script);
        const after = await look(database);
        // An update may fail by itself here, for example on the filled values of a seed; it just
        // has to leave everything as it was.
        if (!isDone) expect(after, `It fails. ${title}`).toEqual(before);
        // Comments are for a person, who runs them once.
        if (script === whole) await database.run(script, { goesOn: true });
        expect(await look(database), `It runs again. ${title}`).toEqual(after);
        if (statements.length === 0) continue;

        const end = pick([...statements.keys()]);
        const standing = await prepare();
        await breakOff(database, script, end);
        const hint = `Without ${statements[end]}\n${title}`;
        const commit = statements.findIndex((statement) => /^\s*COMMIT\b/.test(statement));
        // With ALTER, COMMIT, ALTER and a failure at place 2, the first ALTER is already permanent
        // and must not run again. The COMMIT still has to, because the BEGIN before it isn't
        // counted and so can't be left out: without its COMMIT, the rest would run within an open
        // transaction.
        if (isDone && commit >= 0 && end > commit) {
          // Redshift changes lengths of texts only outside of transactions, and has no views of them meanwhile.
          const goOn = countStatements((statement, place) => (place < end && place !== commit ? '' : statement));
          await database.run(script, { replace: goOn });
          expect((await look(database)).objects, hint).toEqual(after.objects);
        } else expect(await look(database), hint).toEqual(standing);
        // The activated script can't follow: `prepare` would run the failing plain one first and
        // reject.
        if (!isDone) break;
      }
    }
    await (await startDatabase(format)).clear();
  },
  600_000,
);

test.each<Dialect>(['snowflake', 'synapse'])(
  'a %s database loses nothing when a statement of an update fails, and has the rest when a person goes on there',
  async (format) => {
    for (const seed of listSeeds(20)) {
      const { pick, old, present, database, start, script, title } = await createUpdate(seed, format);
      await start();
      const { isDone, statements } = await runWhole(database, script);
      // Without a complete run there is no wanted state to compare with, and without statements
      // there is none to break.
      if (!isDone || statements.length === 0) continue;
      const wanted = await database.describe();
      await database.run(script, { goesOn: true });
      expect(await database.describe(), `It runs again. ${title}`).toEqual(wanted);

      const end = pick([...statements.keys()]);
      await start();
      // Has to be read between the fresh start and the failure, while all values are still in
      // their place.
      const kept = Object.values(pickKept(await database.readValues(), old, present));
      await breakOff(database, script, end);
      await database.run(script, { goesOn: true });
      const values = (await database.readValues()).map((column) => column.values);
      // The update may add columns or list them in another order, so the kept ones only have to be
      // among the values.
      expect(values, `Again behind ${statements[end]}\n${title}`).toEqual(expect.arrayContaining(kept));

      await start();
      await breakOff(database, script, end);
      // With a failure at place 2, statements 0 and 1 become empty and the script goes on with 2
      // itself. Settings run again in any case.
      const goOn = countStatements((statement, place) => (place < end ? '' : statement));
      const hint = `From ${statements[end]}\n${title}`;
      // Runs without `goesOn`, so that an error in the rest of the script isn't passed over.
      await expect(database.run(script, { replace: goOn }), hint).resolves.toBeUndefined();
      expect(await database.describe(), hint).toEqual(wanted);
    }
    await (await startDatabase(format)).clear();
  },
  600_000,
);
