import type { DdlRequest } from '../../../common/channels/ddl.ts';
import type { DdlCommand } from './commands.ts';

/** Reads a script with its dialect's grammar. Fails with a `DdlParsingError` at the first statement that is wrong. */
export type GetCommands = (request: DdlRequest) => readonly DdlCommand[];

/** Each parser takes a third of a second to load: only the one that is asked for is. */
export const loadGrammar = async (typeOfDb: string): Promise<GetCommands> => {
  switch (typeOfDb) {
    case 'postgres':
    case 'yugabytedb-ysql':
      return (await import('./postgres/parsePostgresDdl.ts')).parsePostgresDdl;
    case 'oracle':
      return (await import('./oracle/parseOracleDdl.ts')).parseOracleDdl;
    case 'db2':
      return (await import('./db2/parseDb2Ddl.ts')).parseDb2Ddl;
    default:
      throw new Error(`DDL type "${typeOfDb}" is not supported`);
  }
};
