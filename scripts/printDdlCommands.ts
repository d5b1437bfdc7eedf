import { readFileSync } from 'node:fs';
import { parseArgs } from 'node:util';
import { loadParser } from '../formats/sql/loadParser.ts';
import { foldCommands } from '../formats/sql/commands/foldCommands.ts';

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
const commands = (await loadParser(request.typeOfDb))(request);
console.log(JSON.stringify(values.folded ? foldCommands(commands, request) : commands, null, 2));
