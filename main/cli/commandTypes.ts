import type { commandTable } from './commandTable.ts';
import type { Output } from './output.ts';

export interface CommandDescription {
  readonly description: string;
  /** How `help` shows the words that may follow the command. Without it, there are none. */
  readonly words?: string;
  readonly options: OptionDescriptions;
}

export interface OptionDescription {
  readonly description: string;
  /** A list is an option that may be given several times. */
  readonly kind: keyof ValueKinds;
  readonly isRequired?: true;
}

export type OptionDescriptions = Readonly<Record<string, OptionDescription>>;

export type CommandWord = keyof typeof commandTable;

/** What a command's `run` gets. Whatever it throws is printed, and ends the run with a failure. */
export interface CommandRun<Word extends CommandWord> {
  readonly options: OptionValues<(typeof commandTable)[Word]['options']>;
  /** The words after the command that belong to no option. */
  readonly words: readonly string[];
  readonly output: Output;
}

interface ValueKinds {
  readonly text: string;
  readonly flag: boolean;
  readonly number: number;
  readonly list: readonly string[];
}

export type OptionValues<Options extends OptionDescriptions> = {
  readonly [Name in keyof Options]:
    | ValueKinds[Options[Name]['kind']]
    | (Options[Name] extends { readonly isRequired: true } ? never : undefined);
};
