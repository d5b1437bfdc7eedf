import type { DdlRequest, ParsedDdl } from './parsedDdl.ts';
import type { DdlCommand } from './commands/commands.ts';
import { foldCommands } from './commands/foldCommands.ts';
import {
  describeSkipped,
  listFaults,
  listSkipped,
  type SkippedKind,
  type SkippedStatement,
} from './commands/skippedStatements.ts';
import { findDialect } from './dialectNames.ts';
import { loadParser } from './loadParser.ts';
import { withPlainFunctions } from './plainFunctions.ts';
import { repairText } from './soundText.ts';
import { withoutUndoingSection } from './undoingSection.ts';

/** The commands of a script, before they are carried out. */
export interface ParsedScript {
  readonly commands: readonly DdlCommand[];
  readonly skipped: readonly SkippedKind[];
  /** Where its routines stand, whose statements are none of the script's. */
  readonly routines: readonly SkippedStatement[];
}

/** Parses what a script defines, independent of any target. Fails with a `DdlParsingError` if it can't be read. */
export const parseDdl = async (request: DdlRequest): Promise<ParsedDdl> => {
  const { commands, skipped } = await parseScript(request);
  const parsed = foldCommands(commands, request);
  return { ...parsed, warnings: [...describeSkipped(skipped), ...parsed.warnings] };
};

export const parseScript = async (request: DdlRequest): Promise<ParsedScript> => {
  const { script: sound, faults } = repairText(request.ddl, request.typeOfDb);
  const script = withoutUndoingSection(sound);
  const ended = preparations[request.typeOfDb]?.(script) ?? script;
  const ddl = findDialect(request.typeOfDb)?.reader === 'grammar' ? endLastStatement(ended) : script;
  const getCommands = await loadParser(request.typeOfDb);
  const skipped: SkippedStatement[] = [];
  const commands = getCommands({ ...request, ddl }, (offset, unread, end) => skipped.push({ offset, unread, end }));
  return {
    commands,
    skipped: [...listFaults(request.ddl, faults), ...listSkipped(ddl, skipped)],
    routines: skipped.filter(({ unread }) => unread === 'routine'),
  };
};

/** Some exports for Oracle write the slash between their statements as a comment. */
const commentedEnd = /^--\/(?=[ \t]*\r?\n\s*(?:create|alter|comment|drop|grant)\s)/gim;

const preparations: Readonly<Record<string, (script: string) => string>> = {
  oracle: (script) => script.replaceAll(commentedEnd, '  /'),
  postgres: withPlainFunctions,
  'yugabytedb-ysql': withPlainFunctions,
};

/**
 * Ends the last statement. People and servers leave out the last semicolon, which all grammars need. Not every grammar
 * allows an additional one: Db2's scripts may end with another sign, which is `@` unless they say otherwise.
 */
const endLastStatement = (script: string): string => {
  const code = script
    .replace(/'[^']*'|"[^"]*"|(--.*|\/\*[^]*?\*\/)/g, (text, comment?: string) => (comment ? '' : text))
    .trimEnd();
  const lastLine = code.slice(code.lastIndexOf('\n') + 1).trim();
  const terminator = [...script.matchAll(/--#set\s+terminator\s+(\S)/gi)].at(-1)?.[1] ?? '@';
  const isEnded = ['', '/'].includes(lastLine) || lastLine.endsWith(';') || lastLine.endsWith(terminator);
  return isEnded ? script : `${script}\n;`;
};
