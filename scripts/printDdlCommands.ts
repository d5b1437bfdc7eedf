import { readFileSync } from 'node:fs';
import { parseArgs } from 'node:util';
import { getCommandsFromDdl } from '../workers/ddlRevEngWorker/getCommandsFromDdl.ts';
import { foldCommands } from '../workers/ddlRevEngWorker/foldCommands.ts';

// Prints what a script of SQL definitions does to a model:
// node scripts/printDdlCommands.ts dump.sql [--type postgres] [--schema public] [--target CockroachDB] [--folded]
const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: {
    type: { type: 'string', default: 'postgres' },
    schema: { type: 'string' },
    target: { type: 'string' },
    folded: { type: 'boolean', default: false },
  },
});
const request = {
  ddl: readFileSync(positionals[0] ?? 0, 'utf8'),
  typeOfDb: values.type,
  defaultSchemaName: values.schema,
  appTarget: values.target,
};
const commands = getCommandsFromDdl(request);
console.log(JSON.stringify(values.folded ? foldCommands(commands, request) : commands, null, 2));
