import type { DdlRequest, ParsedDdl } from './parsedDdl.ts';
import { foldCommands } from './commands/foldCommands.ts';
import { describeSkipped, type SkippedStatement } from './commands/skippedStatements.ts';
import { findDialect } from './dialectNames.ts';
import { loadParser } from './loadParser.ts';
import { withoutUndoingSection } from './undoingSection.ts';

/** What a script defines, whatever the target. Fails with a `DdlParsingError` where it can't be read. */
export const parseDdl = async (request: DdlRequest): Promise<ParsedDdl> => {
  const script = withoutUndoingSection(request.ddl.replace(/^\uFEFF/, ''));
  const ddl = findDialect(request.typeOfDb)?.antlr ? endLastStatement(script) : script;
  const getCommands = await loadParser(request.typeOfDb);
  const skipped: SkippedStatement[] = [];
  const commands = getCommands({ ...request, ddl }, (offset, unread) => skipped.push({ offset, unread }));
  const parsed = foldCommands(commands, request);

  return { ...parsed, warnings: [...describeSkipped(ddl, skipped), ...parsed.warnings] };
};

/**
 * People and servers leave out the last semicolon, and no grammar does. Nor does each take one too many: Db2's scripts
 * may end with another sign, which is `@` unless they say otherwise.
 */
export const endLastStatement = (script: string): string => {
  const code = script
    .replace(/'[^']*'|"[^"]*"|(--.*|\/\*[^]*?\*\/)/g, (text, comment?: string) => (comment ? '' : text))
    .trimEnd();
  const lastLine = code.slice(code.lastIndexOf('\n') + 1).trim();
  const terminator = [...script.matchAll(/--#set\s+terminator\s+(\S)/gi)].at(-1)?.[1] ?? '@';
  const isEnded = ['', '/'].includes(lastLine) || lastLine.endsWith(';') || lastLine.endsWith(terminator);
  return isEnded ? script : `${script}\n;`;
};
