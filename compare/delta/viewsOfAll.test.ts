/*
 * Runs generated scripts in a database to check that views selecting all columns follow a change
 * of their table. The present model is first created from scratch and described; then the old one
 * is created and altered, and both descriptions must be equal. Both runs share one database, which
 * is cleared in between and again before the next round.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { startDatabase } from '../../testing/standInDatabase.ts';
import { writeAlter } from '../../testing/writeAlter.ts';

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
    // The first list puts c between a and b, so the new column isn't simply the last one; the
    // second list takes b away.
    for (const columns of ['a int, c int, b int', 'a int']) {
      for (const change of [(model: Model) => model, withoutQueries]) {
        // Both sides get the same change, so the views differ by their columns alone and never by
        // how their query is stored.
        const [old, present] = [change(await read('a int, b int')), change(await read(columns))];
        await database.run(await writeDdl(present, { format }));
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
