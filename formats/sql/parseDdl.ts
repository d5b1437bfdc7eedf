import type { DdlRequest, ParsedDdl } from './parsedDdl.ts';
import { foldCommands } from './commands/foldCommands.ts';
import { describeSkipped } from './commands/skippedStatements.ts';
import { loadParser } from './loadParser.ts';

/** What a script defines, whatever the target. Fails with a `DdlParsingError` where it can't be read. */
export const parseDdl = async (request: DdlRequest): Promise<ParsedDdl> => {
  const ddl = request.ddl.replace(/^\uFEFF/, '');
  const getCommands = await loadParser(request.typeOfDb);
  const skipped: number[] = [];
  const commands = getCommands({ ...request, ddl }, (offset) => skipped.push(offset));
  const parsed = foldCommands(commands, request);

  return { ...parsed, warnings: [...describeSkipped(ddl, skipped), ...parsed.warnings] };
};
