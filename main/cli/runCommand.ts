import { commandTable, commonOptions } from './commandTable.ts';
import type { CommandDescription, CommandRun, CommandWord } from './commandTypes.ts';
import { createOutput } from './output.ts';
import { parseArguments } from './parseArguments.ts';

/** What was typed as a command with its arguments. Without a command, the window is wanted. */
export const findCommand = (typed: readonly string[]) => {
  const at = typed.findIndex((word) => commands.has(word.toLowerCase()));
  const command = commands.get(typed[at]?.toLowerCase() ?? '');
  const wantsHelp = typed.some((word) => word === '--help' || word === '-h');
  if (wantsHelp) return { command: 'help', typed: command ? [command] : [] } as const;
  if (typed[0] === '--version' || typed[0] === '-v') return { command: 'version', typed: typed.slice(1) } as const;
  return command && { command, typed: typed.toSpliced(at, 1) };
};

const commands = new Map(Object.keys(commandTable).map((word) => [word.toLowerCase(), word as CommandWord]));

/** Runs one command and answers with the exit status: 0 after success only. */
export const runCommand = async (command: CommandWord, typed: readonly string[]): Promise<number> => {
  let output = createOutput(4);
  try {
    const description: CommandDescription = commandTable[command];
    const { options, words } = parseArguments(typed, { ...commonOptions, ...description.options });
    output = createOutput(options.logLevel || 4);
    if (words.length > 0 && !description.words) throw new Error(`"${words[0]}" has no meaning for ${command}`);

    const { run } = (await import(`./commands/${command}.ts`)) as { run(given: CommandRun<never>): unknown };
    await run({ options, words, output } as never);
    await output.flush();
    return 0;
  } catch (error) {
    await output.fail(error);
    await output.flush().catch(() => {});
    return 1;
  }
};
