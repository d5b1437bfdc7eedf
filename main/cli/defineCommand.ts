import type { CommandWindow } from './commandWindow.ts';
import type { Output } from './output.ts';

/**
 * A command is one file in `commands/`, named after its word, that exports this as `command`. It is loaded when it is
 * typed. Commands and options are recognised in any letter case.
 */
export const defineCommand = <const Options extends OptionDescriptions>(command: Command<Options>): Command<Options> =>
  command;

export interface Command<Options extends OptionDescriptions = OptionDescriptions> {
  readonly description: string;
  /** The words that may follow the command, as `help` shows them. Left out for commands without any. */
  readonly words?: string;
  readonly options: Options;
  /** Errors that it throws are printed, and end the run with a failure. */
  run(given: CommandRun<Options>): void | Promise<void>;
}

export interface CommandRun<Options extends OptionDescriptions = OptionDescriptions> {
  readonly options: OptionValues<Options>;
  /** The words after the command that belong to no option. */
  readonly words: readonly string[];
  readonly output: Output;
  /**
   * Opens an invisible window for the work on a model. It is closed when the command ends. With a target, as it was
   * typed, only that target's plugin is loaded.
   */
  readonly openWindow: (target?: string) => Promise<CommandWindow>;
}

export interface OptionDescription {
  readonly description: string;
  readonly kind: keyof ValueKinds;
  readonly isRequired?: true;
  readonly default?: ValueKinds[keyof ValueKinds];
  /** The allowed values. They may be typed in any letter case, and are passed on as they are written here. */
  readonly choices?: readonly string[];
}

export type OptionDescriptions = Readonly<Record<string, OptionDescription>>;

interface ValueKinds {
  readonly text: string;
  /** A text that is passed on in lower case. */
  readonly word: string;
  /** The path of a file, which is passed on as an absolute path. */
  readonly path: string;
  /** The path of a folder, which is passed on as an absolute path. */
  readonly folder: string;
  /** The path of a file, or of the folder for one, which ends in a slash where it was typed so. */
  readonly place: string;
  readonly flag: boolean;
  readonly number: number;
  /** An option that may be given several times. */
  readonly list: readonly string[];
}

export type OptionValues<Options extends OptionDescriptions> = {
  readonly [Name in keyof Options]:
    | (Options[Name] extends { readonly choices: readonly (infer Choice)[] }
        ? Choice
        : ValueKinds[Options[Name]['kind']])
    | (Options[Name] extends { readonly isRequired: true } | { readonly default: unknown } ? never : undefined);
};

/** The options of every command. */
export const commonOptions = {
  logLevel: {
    kind: 'number',
    description:
      'What is printed: 1 nothing, 2 errors, warnings and what is lost, 3 also results, 4 also progress, as without this option.',
  },
  performance: { kind: 'flag', description: 'Writes into a separate log how long things take.' },
} as const satisfies OptionDescriptions;
