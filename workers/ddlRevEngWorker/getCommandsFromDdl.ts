import type { DdlRequest } from '../../common/channels/ddl.ts';
import type { DdlCommand } from './commands.ts';
import { parsePostgresDdl } from './postgres/parsePostgresDdl.ts';

export type GetCommands = (request: DdlRequest) => readonly DdlCommand[];

/** Reads a script with the grammar of its dialect. Fails with a `DdlParsingError` at the first statement that is wrong. */
export const getCommandsFromDdl: GetCommands = (request) => {
  const parse = parsers.get(request.typeOfDb);
  if (!parse) throw new Error(`DDL type "${request.typeOfDb}" is not supported`);
  return parse(request);
};

const parsers: ReadonlyMap<string, GetCommands> = new Map([
  ['postgres', parsePostgresDdl],
  ['yugabytedb-ysql', parsePostgresDdl],
]);
