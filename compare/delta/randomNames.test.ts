import { expect, test } from 'vitest';
import { isEqual } from '../../common/records.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { createPicker, listSeeds } from '../../testing/edits/chance.ts';
import { writeDdl } from '../../testing/exampleDdl.ts';
import {
  changeModel,
  createModel,
  deactivateSome,
  findStuck,
  nameKeys,
  nameViews,
  pickKept,
  respell,
} from '../../testing/randomVersions.ts';
import { type Dialect, type StandInDatabase, startDatabase, type StoredColumn } from '../../testing/standInDatabase.ts';
import { activate, writeAlter } from '../../testing/writeAlter.ts';

const seeds = listSeeds(5);

const dialects: readonly Dialect[] = ['mssql', 'synapse', 'redshift', 'snowflake'];

test.each(dialects)(
  'a %s database runs the alter script and has the new model, whoever takes whose name',
  async (format) => {
    const database = await startDatabase(format);
    // In Redshift, the last two have once kept views from making room.
    for (const seed of [...seeds, 224, 287]) {
      const old = createModel(createPicker(seed));
      // The offset gives the changes a random sequence of their own: seed 224 creates the old
      // model and 1224 changes it.
      const present = changeModel(old, createPicker(seed + 1000), format);
      const stuck = findStuck(old, present);
      // Views that are stuck keep their old state, so they are missing from the wanted model, and
      // their names are ignored in every description.
      const views = present.views?.filter(({ id }) => !stuck.has(id)) ?? [];
      // Those stay as they are, in a schema that may have got another name.
      const left = [old, { ...old, buckets: present.buckets }, present].flatMap((model) => nameViews(model, stuck));
      // Redshift has no such key for a column that was added later. A table that had another one keeps that.
      const gone = old.collections?.filter(({ id }) => !indexById(present.collections).has(id)) ?? [];
      if (format === 'redshift') left.push('pk_new', ...gone.map(({ id }) => `pk_${id}`));
      const describe = async () => (await database.describe()).filter(({ name }) => !left.includes(name));

      await database.run(await writeDdl({ ...present, views }, { format }));
      // This is the yardstick: what a database has that was made from the new model without any
      // alter script.
      const wanted = await describe();
      for (const applyDropStatements of [false, true]) {
        await database.clear();
        await database.run(await writeDdl(old, { format }));
        const written = await writeAlter(old, present, { format, matching: 'id', applyDropStatements });
        // Nothing would tell that it has run, so a person runs it once.
        const isOnce = written.startsWith('-- This whole script is a comment');
        // Whole means that nothing waits in comments for a person, so the result can be compared
        // strictly. Otherwise old columns may still be there, and the values from before must
        // merely have kept their places.
        const isWhole = isOnce || deletes(written, applyDropStatements);
        const script = isOnce ? activate(written) : written;
        // Has to be read before the script runs, as it is what the values are measured by
        // afterwards.
        const before = await fillFor(script, database);
        await expect(database.run(script), `Seed ${seed}\n${script}`).resolves.toBeUndefined();
        // The two models change places in the comparison below, since the values after the script
        // belong to the new model and those before it to the old one.
        const after = await database.readValues();
        if (isWhole)
          expect(pickKept(after, present, old), `Seed ${seed}\n${script}`).toEqual(pickKept(before, old, present));
        else expect(withPlaces(after, format), `Seed ${seed}\n${script}`).toMatchObject(withPlaces(before, format));
        if (isWhole) expect(await describe(), `Seed ${seed}\n${script}`).toEqual(wanted);
        // Such a script was activated as a whole and is meant for one run, so the repetitions
        // below don't apply to it.
        if (isOnce) continue;
        // Taken without the filter for names, since a second run may not change the ignored views
        // either.
        const state = await database.describe();
        await database.run(script, { goesOn: true });
        expect(await database.readValues(), `Run again, seed ${seed}\n${script}`).toEqual(after);
        expect(await database.describe(), `Run again, seed ${seed}\n${script}`).toEqual(state);
        // A person first has to change the query of such a view, or to make a table in Redshift that has moved.
        if (isWhole || stuck.size > 0 || script.includes('No statement gives')) continue;
        // What the script left as comments must lead the rest of the way to the new model, now
        // that the live part has run twice.
        await expect(database.run(activate(script)), `Its comments, seed ${seed}\n${script}`).resolves.toBeUndefined();
        expect(await describe(), `Its comments, seed ${seed}\n${script}`).toEqual(wanted);
      }
      await database.clear();
    }
  },
  600_000,
);

test.each(['mssql', 'snowflake'] as const)(
  'a %s database runs the script without deletions, gets other values, and then runs its comments, and both scripts again',
  async (format) => {
    const database = await startDatabase(format);
    for (const seed of seeds) {
      const old = createModel(createPicker(seed));
      const present = changeModel(old, createPicker(seed + 1000), format);
      // Skipped before anything is created, so the database is still empty for the next seed.
      if (findStuck(old, present).size > 0) continue;
      await database.run(await writeDdl(present, { format }));
      const wanted = await database.describe();
      await database.clear();
      await database.run(await writeDdl(old, { format }));
      // Read before the first script, so that it can be compared with what is left after the
      // comments have run.
      const kept = pickKept(await database.readValues(), old, present, 'place');
      // The first script leaves deletions as comments, the second one applies them.
      const [first, second] = await Promise.all(
        [false, true].map((applyDropStatements) =>
          writeAlter(old, present, { format, matching: 'id', applyDropStatements }),
        ),
      );
      // There may be nothing to delete.
      if (first === second) {
        await database.clear();
        continue;
      }
      await database.run(first!);
      // Does the part of the person who fills the new columns between the live script and its
      // comments.
      await database.fill();
      const filled = await database.readValues();
      const title = `Seed ${seed}\n${first}\n=====\n${second}`;
      // The comments have to finish the update by themselves, deletions included, even though the
      // live part has run before.
      await expect(database.run(activate(first!)), title).resolves.toBeUndefined();
      expect(await database.describe(), title).toEqual(wanted);
      const values = await database.readValues();
      expect(pickKept(values, present, old, 'place'), title).toEqual(kept);
      // Places that are gone by now are filled in from the earlier state, so just those that still
      // exist are compared. With {a: 1, b: 2} before, {a: 1} passes and {a: 3} fails.
      expect({ ...withPlaces(filled, format), ...withPlaces(values, format) }, title).toMatchObject(
        withPlaces(filled, format),
      );
      // Both scripts have nothing left to do by now, so running them again must not change a
      // value.
      for (const script of [first!, second!]) await database.run(script, { goesOn: true });
      expect(await database.readValues(), title).toEqual(values);
      await database.clear();
    }
  },
  600_000,
);

test.each(dialects)(
  'a %s database runs the alter script when others take the names and schemas of what is deactivated',
  async (format) => {
    const database = await startDatabase(format);
    for (const seed of seeds) {
      const old = createModel(createPicker(seed));
      // Deactivates after the changes, so something else may already have taken the name of what
      // is switched off.
      const present = deactivateSome(changeModel(old, createPicker(seed + 1000), format), createPicker(seed + 2000));
      for (const applyDropStatements of [false, true]) {
        await database.run(await writeDdl(old, { format }));
        const script = await writeAlter(old, present, { format, matching: 'id', applyDropStatements });
        const before = await fillFor(script, database);
        await expect(database.run(script), `Seed ${seed}\n${script}`).resolves.toBeUndefined();
        // With deletions it is enough that the script runs. Without them, every value must still
        // be at its place.
        if (!applyDropStatements)
          expect(withPlaces(await database.readValues(), format), `Seed ${seed}\n${script}`).toMatchObject(
            withPlaces(before, format),
          );
        await database.clear();
      }
    }
  },
  600_000,
);

test.each(dialects)(
  'a %s database has what is activated again, whether it was there or not',
  async (format) => {
    const database = await startDatabase(format);
    for (const seed of listSeeds(12)) {
      const wanted = createModel(createPicker(seed));
      // The two models differ just in what is deactivated, so the way there and back should change
      // nothing in the database.
      const reduced = deactivateSome(wanted, createPicker(seed + 2000));
      await database.run(await writeDdl(wanted, { format }));
      const state = await database.describe();
      await database.fill();
      const before = await database.readValues();
      // The same script is run in both situations below, as the models don't tell whether the
      // database still has what was deactivated.
      const script = await writeAlter(reduced, wanted, { format, matching: 'id' });
      // First situation: the tables were there and were deactivated by a script of their own.
      // Activating them again must find their values and not create them anew.
      await database.run(await writeAlter(wanted, reduced, { format, matching: 'id' }));
      await expect(database.run(script), `Seed ${seed}\n${script}`).resolves.toBeUndefined();
      expect(await database.readValues(), `Seed ${seed}\n${script}`).toEqual(before);
      expect(await database.describe(), `Seed ${seed}\n${script}`).toEqual(state);

      // Second situation: the database was made without them, so the script has to create what is
      // missing and reach the same state.
      await database.clear();
      await database.run(await writeDdl(reduced, { format }));
      await expect(database.run(script), `Without them, seed ${seed}\n${script}`).resolves.toBeUndefined();
      expect(await database.describe(), `Without them, seed ${seed}\n${script}`).toEqual(state);
      await database.clear();
    }
  },
  600_000,
);

test('a mssql database keeps all values and has all keys and checks when these take the names of others, too', async () => {
  const database = await startDatabase('mssql');
  for (const seed of seeds) {
    const old = nameKeys(createModel(createPicker(seed)), createPicker(seed));
    const changed = changeModel(old, createPicker(seed + 1000), 'mssql');
    // Keys and checks are named again with another seed, so a name can move from one to another
    // between the versions.
    const present = nameKeys(changed, createPicker(seed + 3000));
    if (findStuck(old, present).size > 0) continue;
    await database.run(await writeDdl(present));
    const wanted = await database.describe();
    for (const applyDropStatements of [false, true]) {
      await database.clear();
      await database.run(await writeDdl(old));
      const script = await writeAlter(old, present, { matching: 'id', applyDropStatements });
      const before = await fillFor(script, database);
      await expect(database.run(script), `Seed ${seed}\n${script}`).resolves.toBeUndefined();
      const after = await database.readValues();
      // A script that holds back its deletions must keep all values first. Its comments then
      // finish the job, so that the description below is the same in both cases.
      if (!deletes(script, applyDropStatements)) {
        expect(withPlaces(after, 'mssql'), `Seed ${seed}\n${script}`).toMatchObject(withPlaces(before, 'mssql'));
        await expect(database.run(activate(script)), `Seed ${seed}\n${script}`).resolves.toBeUndefined();
      }
      expect(await database.describe(), `Seed ${seed}\n${script}`).toEqual(wanted);
    }
    // The loop also clears before each script, because the wanted state was read from a database
    // with the new model.
    await database.clear();
  }
}, 600_000);

test.each(dialects)(
  'a %s database keeps the values, keys and foreign keys that both scripts have, however either spells their names',
  async (format) => {
    const database = await startDatabase(format);
    for (const seed of seeds) {
      const old = createModel(createPicker(seed));
      // The changes keep the names, and the spelling is altered afterwards, so matching by
      // technical name can still find the pairs.
      const revised = changeModel(old, createPicker(seed + 1000), format, { keepsNames: true });
      const present = respell(revised, createPicker(seed + 2000));
      for (const applyDropStatements of [false, true]) {
        await database.run(await writeDdl(old, { format }));
        const script = await writeAlter(old, present, { format, matching: 'technicalName', applyDropStatements });
        const before = await fillFor(script, database);
        // Describes the old state, to tell later which keys and foreign keys came through
        // unchanged.
        const constraints = await database.describe();
        await expect(database.run(script), `Seed ${seed}\n${script}`).resolves.toBeUndefined();
        const wanted = new Set(listColumns(present));
        // Columns that the new model no longer has may lose their values, so they aren't expected
        // afterwards.
        const kept = before.filter(({ name }) => wanted.has(name));
        const values = await database.readValues();
        const [all, stayed] = [values, kept].map((columns) =>
          format === 'redshift' ? columns.map((column) => ({ ...column, place: '' })) : columns,
        );
        // Further columns are fine, but each one that was kept must be there with the same values.
        expect(all, `Seed ${seed}\n${script}`).toEqual(expect.arrayContaining([...stayed!]));
        // Being equal before and after isn't enough: a constraint could have been dropped and made
        // again. So the script is searched for statements that drop one of these.
        const same = (await database.describe()).filter((each) => constraints.some((other) => isEqual(each, other)));
        // The pattern allows one quoting character before the name, and the word boundary after it
        // keeps fk_1 from matching fk_10.
        const dropped = same.filter(({ name }) =>
          new RegExp(`^ALTER.* DROP CONSTRAINT \\W?${name}\\b`, 'im').test(script),
        );
        // In Redshift, keys make room for a new column or a new table.
        if (format !== 'redshift') expect(dropped, `Seed ${seed}\n${script}`).toEqual([]);
        await database.clear();
      }
    }
  },
  600_000,
);

/** Deletions wait for a person who has to fill new columns before. */
const deletes = (script: string, applyDropStatements: boolean): boolean =>
  applyDropStatements && !script.startsWith('-- Rows have no values in');

/** In small letters, with their tables and schemas. */
const listColumns = ({ buckets, collections = [] }: Model): readonly string[] =>
  collections.flatMap(({ bucketId = '', collectionName, properties = [] }) =>
    properties.map(({ name }) => `${indexById(buckets).get(bucketId)?.name}.${collectionName}.${name}`.toLowerCase()),
  );

/** Whatever needs values that no row has stops at the beginning. There is nothing to see with rows. */
const fillFor = async (script: string, database: StandInDatabase): Promise<readonly StoredColumn[]> => {
  if (!script.includes('Rows need a value')) await database.fill();
  return database.readValues();
};

/**
 * Gives an object by place, so that a partial match demands every earlier place with its values
 * and allows new ones. For Redshift the values themselves are the keys, so they have to exist
 * somewhere, and columns with equal values count once.
 */
const withPlaces = (columns: readonly StoredColumn[], format: Dialect) =>
  // There, a new table may have taken the rows of an old one.
  format === 'redshift'
    ? Object.fromEntries(columns.map(({ values }) => [values, true]))
    : Object.fromEntries(columns.map(({ place, values }) => [place, values]));
