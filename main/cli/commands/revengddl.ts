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
      description: `The dialect of the scripts: ${keys}. Without it, that of the target, or oracle.`,
    },
  },
  run: async (run) => {
    const { database } = run.options;
    const dialect = database === undefined ? undefined : findDialect(database);
    if (database !== undefined && !dialect) {
      throw new Error(`Database ${database} is not valid. Possible value(s): ${keys}`);
    }
    await importByCommand(run, {
      kind: 'ddl',
      format: 'ddl',
      options: { dialect: dialect?.key },
    });
    run.output.report('Reverse engineering of DDL has been successfully finished.');
  },
});
