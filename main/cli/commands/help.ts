import { commandTable, commonOptions } from '../commandTable.ts';
import type { CommandDescription, CommandRun, OptionDescription, OptionDescriptions } from '../commandTypes.ts';

export const run = ({ words: [wanted], output }: CommandRun<'help'>): void => {
  const commands: readonly [string, CommandDescription][] = Object.entries(commandTable);
  const shown = wanted ? commands.filter(([word]) => word === wanted.toLowerCase()) : commands;
  if (shown.length === 0) throw new Error(`There is no command "${wanted}". "help" shows all that there are.`);
  output.answer(`Usage: node main/start.js [command] [--option=value …]
Without a command, the application's window opens.

${shown.map(describeCommand).join('\n')}

Every command
${describeOptions(commonOptions)}`);
};

const describeCommand = ([word, { words, description, options }]: readonly [string, CommandDescription]): string =>
  [line(words ? `${word} ${words}` : word, description), describeOptions(options)].filter(Boolean).join('\n');

const describeOptions = (options: OptionDescriptions): string =>
  Object.entries(options)
    .map(([name, option]) => line(`  --${name}${valueHint[option.kind]}`, `${option.description}${hintOf(option)}`))
    .join('\n');

const valueHint = { text: '=text', number: '=number', list: '=text', flag: '' } as const;

const hintOf = ({ kind, isRequired }: OptionDescription): string =>
  `${kind === 'list' ? ' Several are possible.' : ''}${isRequired ? ' Required.' : ''}`;

const line = (name: string, description: string) => `${name.padEnd(28)} ${description}`;
