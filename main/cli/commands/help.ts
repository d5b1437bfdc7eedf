/*
 * Builds the help text from the same option tables that the commands are defined with. Each
 * command is loaded, its options become lines of a name and a description, and the blocks are
 * joined into one answer. The options that all commands share are listed once, at the end.
 */
import { commandWords, loadCommand } from '../commandList.ts';
import { commonOptions, defineCommand, type OptionDescription, type OptionDescriptions } from '../defineCommand.ts';

export const command = defineCommand({
  description: 'Shows all commands and their options, or those of one command.',
  words: '[command …]',
  options: {},
  run: async ({ words, output }) => {
    // Without words, all commands are described. `Promise.all` keeps their order, and one word
    // that fails to load fails the whole help.
    const commands = await Promise.all((words.length > 0 ? words : commandWords).map(describeCommand));
    output.answer(`Usage: node main/start.js [command] [--option=value …]
Without a command, the application's window opens. Letter case doesn't matter.
An option without a value is switched off by “no-” before its name: --no-relationships.
In lists, a backslash goes before characters that belong to a name: "sales:[orders\\, old]".

${commands.join('\n\n')}

Every command
${describeOptions(commonOptions)}`);
  },
});

const describeCommand = async (word: string): Promise<string> => {
  const { words = '', description, options } = await loadCommand(word);
  // A command without options gives an empty second part, which is dropped so that no blank line
  // follows.
  return [line(`${word.toLowerCase()} ${words}`, description), describeOptions(options)].filter(Boolean).join('\n');
};

const describeOptions = (options: OptionDescriptions): string =>
  Object.entries(options)
    .map(([name, option]) => line(`  --${name}${valueHint[option.kind]}`, describeOption(option)))
    .join('\n');

/**
 * A new option kind needs an entry here. `doc` of the kind `path` shows as `--doc=path`, while the
 * flag `openDoc` shows as plain `--openDoc`.
 */
const valueHint = {
  text: '=text',
  word: '=text',
  path: '=path',
  folder: '=path',
  place: '=path',
  number: '=number',
  list: '=text',
  flag: '',
} as const;

/**
 * Parts that don't apply are falsy and drop out. The default is compared with `undefined`, so that
 * `false` is still shown: "A sample document of each entity. Default: false."
 */
const describeOption = ({ description, kind, choices, default: usual, isRequired }: OptionDescription): string =>
  [
    description,
    choices && `One of: ${choices.join(', ')}.`,
    kind === 'list' && 'Can be repeated.',
    usual !== undefined && `Default: ${usual}.`,
    isRequired && 'Required.',
  ]
    .filter(Boolean)
    .join(' ');

const indent = 33;

/** In a terminal, descriptions are wrapped to its width. In a pipe, each takes one line. */
const line = (name: string, description: string): string => {
  // `columns` is undefined when the output isn't a terminal.
  const { columns = Infinity } = process.stdout;
  // Below 66 columns, the description goes under the name, indented by 6. With 80 columns it
  // starts after 33 and has 47 for itself.
  const isNarrow = columns < 2 * indent;
  const margin = isNarrow ? 6 : indent;
  const text = columns === Infinity ? description : wrap(description, { margin, room: Math.max(columns - margin, 20) });
  return isNarrow ? `${name}\n${' '.repeat(margin)}${text}` : `${name.padEnd(indent - 1)} ${text}`;
};

/**
 * Each match takes as many characters as fit before a space or the end, and that space becomes the
 * line break. With a room of 20, "The file of the model." breaks after "the". A word longer than
 * the room stays whole.
 */
const wrap = (text: string, { margin, room }: { readonly margin: number; readonly room: number }): string =>
  text.replaceAll(new RegExp(`(.{1,${room}})(?: |$)`, 'g'), `$1\n${' '.repeat(margin)}`).trimEnd();
