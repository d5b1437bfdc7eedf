import type { CommandDescription, OptionDescription } from './commandTypes.ts';

/**
 * Every command of the command line. The command `version` does its work in `commands/version.ts`.
 * Commands and options are recognised in any letter case.
 */
export const commandTable = {
  help: {
    description: 'Shows all commands and their options, or those of one command.',
    words: '[command]',
    options: {},
  },
  open: {
    description: 'Opens the window with a model.',
    options: {
      model: { kind: 'text', description: 'The path of the model file.', isRequired: true },
    },
  },
  version: {
    description: "Prints the application's version.",
    options: {
      build: { kind: 'flag', description: 'Adds the release type and the build number.' },
    },
  },
} as const satisfies Record<string, CommandDescription>;

/** What every command understands. */
export const commonOptions = {
  logLevel: {
    kind: 'number',
    description: 'What is printed: 1 nothing, 2 errors, 3 also results, 4 also progress, as without this option.',
  },
} as const satisfies Record<string, OptionDescription>;
