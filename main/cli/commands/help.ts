import { commandWords, loadCommand } from '../commandList.ts';
import { commonOptions, defineCommand, type OptionDescription, type OptionDescriptions } from '../defineCommand.ts';

export const command = defineCommand({
  description: 'Shows all commands and their options, or those of one command.',
  words: '[command]',
  options: {},
  run: async ({ words: [wanted], output }) => {
    const commands = await Promise.all((wanted ? [wanted] : commandWords).map(describeCommand));
    output.answer(`Usage: node main/start.js [command] [--option=value …]
Without a command, the application's window opens.

${commands.join('\n\n')}

Every command
${describeOptions(commonOptions)}`);
  },
});

const describeCommand = async (word: string): Promise<string> => {
  const { words = '', description, options } = await loadCommand(word);
  return [line(`${word.toLowerCase()} ${words}`, description), describeOptions(options)].filter(Boolean).join('\n');
};

const describeOptions = (options: OptionDescriptions): string =>
  Object.entries(options)
    .map(([name, option]) => line(`  --${name}${valueHint[option.kind]}`, describeOption(option)))
    .join('\n');

const valueHint = { text: '=text', word: '=text', path: '=path', number: '=number', list: '=text', flag: '' } as const;

const describeOption = ({ description, kind, choices, default: usual, isRequired }: OptionDescription): string =>
  [
    description,
    choices && `One of: ${choices.join(', ')}.`,
    kind === 'list' && 'Several are possible.',
    usual !== undefined && `Default: ${usual}.`,
    isRequired && 'Required.',
  ]
    .filter(Boolean)
    .join(' ');

const line = (name: string, description: string) => `${name.padEnd(32)} ${description}`;
