import type { DdlRequest } from './parsedDdl.ts';
import type { DdlCommand } from './commands/commands.ts';
import type { Skip } from './commands/skippedStatements.ts';

/** Reads a script of one dialect. Fails with a `DdlParsingError` at the first statement that is wrong. */
export type GetCommands = (request: DdlRequest, skip?: Skip) => readonly DdlCommand[];

/** Loads only the parser that is needed, since each takes a third of a second. */
export const loadParser = async (typeOfDb: string): Promise<GetCommands> => {
  switch (typeOfDb) {
    case 'postgres':
    case 'yugabytedb-ysql':
      return (await import('./grammar/postgres/parsePostgresDdl.ts')).parsePostgresDdl;
    case 'oracle':
      return (await import('./grammar/oracle/parseOracleDdl.ts')).parseOracleDdl;
    case 'db2':
      return (await import('./grammar/db2/parseDb2Ddl.ts')).parseDb2Ddl;
    default:
      return (await import('./scanned/parseScannedDdl.ts')).createScannedParser(typeOfDb);
  }
};
