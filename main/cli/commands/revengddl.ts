import { getDefaultDialect, sqlDialects } from '../../../formats/sql/dialectNames.ts';
import { defineCommand } from '../defineCommand.ts';
import { importByCommand, importOptions } from '../importing.ts';

export const command = defineCommand({
  description: 'Reverse-engineers SQL scripts into a model.',
  options: {
    ...importOptions,
    database: {
      kind: 'text',
      choices: sqlDialects.map(({ key }) => key),
      description: 'The dialect of the scripts. Without it, that of the target.',
    },
  },
  run: async (run) => {
    await importByCommand(run, {
      kind: 'ddl',
      getOptions: (target) => ({ dialect: run.options.database ?? getDefaultDialect(target) }),
    });
    run.output.report('Reverse engineering of DDL has been successfully finished.');
  },
});
