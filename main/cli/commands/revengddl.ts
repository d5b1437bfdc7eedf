/*
 * Imports SQL scripts into a model. It settles the dialect and the kind of script, and leaves the
 * rest to `importByCommand`.
 */
import { findDialect, sqlDialects } from '../../../formats/sql/dialectNames.ts';
import { defineCommand } from '../defineCommand.ts';
import { importByCommand, importOptions } from '../importing.ts';

const keys = sqlDialects.map(({ key }) => key).join(', ');

export const command = defineCommand({
  description: 'Reverse-engineers SQL scripts into a model.',
  options: {
    ...importOptions,
    database: {
      kind: 'text',
      description: `The dialect of the scripts: ${keys}. Without it, the scripts tell it, or else the target. Those for COUCHBASE may be N1QL then.`,
    },
  },
  run: async (run) => {
    const { database, target } = run.options;
    const dialect = database === undefined ? undefined : findDialect(database);
    // A missing option is fine, but an unknown name stops the command before anything is imported.
    if (database !== undefined && !dialect) {
      throw new Error(`Database ${database} is not valid. Possible value(s): ${keys}`);
    }
    // Couchbase has a query language of its own. Scripts that aren't in it are recognized.
    const kind = target.toUpperCase() === 'COUCHBASE' && !dialect ? 'n1ql' : 'ddl';
    // `kind` serves as the format too. For the target Couchbase it is `n1ql`, unless a dialect was
    // named, which makes it `ddl`.
    await importByCommand(run, { kind, format: kind, options: { dialect: dialect?.key } });
    run.output.report('Reverse engineering of DDL has been successfully finished.');
  },
});
