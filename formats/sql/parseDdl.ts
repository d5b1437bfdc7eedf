import type { DdlRequest, ParsedDdl } from './parsedDdl.ts';
import { foldCommands } from './commands/foldCommands.ts';
import { describeSkipped } from './commands/skippedStatements.ts';
import { DdlParsingError } from './ddlParsingError.ts';
import { type GetCommands, loadParser } from './loadParser.ts';

/** What a script defines, whatever the target. Fails with a `DdlParsingError` where it can't be read. */
export const parseDdl = async (request: DdlRequest): Promise<ParsedDdl> => {
  const ddl = request.ddl.replace(/^\uFEFF/, '');
  const { commands, skipped } = readCommands(await loadParser(request.typeOfDb), { ...request, ddl });
  const parsed = foldCommands(commands, request);

  return { ...parsed, warnings: [...describeSkipped(ddl, skipped), ...parsed.warnings] };
};

/** People and databases leave out the last semicolon, and no grammar does. */
const readCommands = (getCommands: GetCommands, request: DdlRequest) => {
  const read = (ddl: string) => {
    const skipped: number[] = [];
    return { commands: getCommands({ ...request, ddl }, (offset) => skipped.push(offset)), skipped };
  };
  try {
    return read(request.ddl);
  } catch (error) {
    if (!(error instanceof DdlParsingError) || request.ddl.trimEnd().endsWith(';')) throw error;
    try {
      return read(`${request.ddl}\n;`);
    } catch {
      throw error;
    }
  }
};
