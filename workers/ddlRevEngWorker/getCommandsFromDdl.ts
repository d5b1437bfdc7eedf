import { createRequire } from 'node:module';
import type { DdlRequest } from '../../common/channels/ddl.ts';
import type { DdlCommand } from './commands.ts';

export type GetCommands = (request: DdlRequest) => readonly DdlCommand[];

/** Reads a script with its dialect's grammar. Fails with a `DdlParsingError` at the first statement that is wrong. */
export const getCommandsFromDdl: GetCommands = (request) => {
  const load = parsers.get(request.typeOfDb);
  if (!load) throw new Error(`DDL type "${request.typeOfDb}" is not supported`);
  return load()(request);
};

// Each parser takes a third of a second to load: only the one that is asked for is.
const require = createRequire(import.meta.url);
const loadPostgres = (): GetCommands =>
  (require('./postgres/parsePostgresDdl.ts') as typeof import('./postgres/parsePostgresDdl.ts')).parsePostgresDdl;
const loadOracle = (): GetCommands =>
  (require('./oracle/parseOracleDdl.ts') as typeof import('./oracle/parseOracleDdl.ts')).parseOracleDdl;
const loadDb2 = (): GetCommands =>
  (require('./db2/parseDb2Ddl.ts') as typeof import('./db2/parseDb2Ddl.ts')).parseDb2Ddl;

const parsers: ReadonlyMap<string, () => GetCommands> = new Map([
  ['postgres', loadPostgres],
  ['yugabytedb-ysql', loadPostgres],
  ['oracle', loadOracle],
  ['db2', loadDb2],
]);
