/*
 * Finds the commands by the modules in the folder `commands` and loads one when its word is typed.
 * Listing the words imports no command.
 */
import { join } from 'node:path';
import { listModules } from '../files/listModules.ts';
import { commonOptions, type Command } from './defineCommand.ts';

const modules = listModules<{ readonly command: Command }>(join(import.meta.dirname, 'commands'));

export const commandWords: readonly string[] = [...modules.keys()];

export const loadCommand = async (word: string): Promise<Command> => {
  const load = modules.get(word.toLowerCase());
  if (!load) throw new Error(`There is no command "${word}". "help" shows all that there are.`);

  const { command } = await load();
  // Names are compared in lower case: `path` and `Path` both become "path", and the second, at
  // index 1, is found first at index 0.
  const names = [...Object.keys(commonOptions), ...Object.keys(command.options)].map((name) => name.toLowerCase());
  const double = names.find((name, index) => names.indexOf(name) !== index);
  if (double) throw new Error(`The command ${word} has two options called "${double}"`);
  return command;
};
