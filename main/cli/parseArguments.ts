import { join, sep } from 'node:path';
import { assertNever } from '../../common/assertNever.ts';
import type { OptionDescription, OptionDescriptions, OptionValues } from './defineCommand.ts';
import { errors } from './errors.ts';
import { resolveCliPath } from './notations.ts';

/**
 * Parses `--name value`, `--name=value`, `--flag` and `--no-flag`. All other arguments are words. Names may be typed in
 * any letter case, and are returned as the descriptions write them. Mistakes throw a message that says how to correct
 * them.
 */
export const parseArguments = <const Options extends OptionDescriptions>(
  typed: readonly string[],
  descriptions: Options,
): { readonly options: OptionValues<Options>; readonly words: readonly string[] } => {
  const values = new Map<string, unknown>();
  const words: string[] = [];
  const waiting = [...typed];
  for (let next = waiting.shift(); next !== undefined; next = waiting.shift()) {
    const [isOption, typedName = '', inlineValue] = /^--([^=]+)(?:=(.*))?$/s.exec(next) ?? [];
    if (!isOption) {
      words.push(next);
      continue;
    }
    const { name, description, isNegated } = findOption(typedName, descriptions);
    const text = inlineValue ?? takeValue(waiting, description);
    if (text === undefined || (text === '' && /path|folder|place|list/.test(description.kind)))
      throw new Error(`--${name} needs a value: --${name}=…`);
    const before = values.get(name);
    if (before !== undefined && description.kind !== 'list') {
      throw new Error(`${errors.MULTIPLE_VALUES}${name}`);
    }
    values.set(name, isNegated ? text === 'false' : readValue({ name, description, text, before }));
  }

  const left = Object.entries(descriptions).filter(([name]) => !values.has(name));
  const missing = left.filter(([, { isRequired }]) => isRequired).map(([name]) => `--${name} is missing: --${name}=…`);
  if (missing.length > 0) throw new Error(missing.join('\n'));
  for (const [name, { default: usual }] of left) if (usual !== undefined) values.set(name, usual);
  return { options: Object.fromEntries(values) as OptionValues<Options>, words };
};

/**
 * The log level is needed before the other arguments are parsed, since it decides whether their mistakes are printed.
 */
export const findLogLevel = (typed: readonly string[]): number | undefined => {
  const at = typed.findIndex((word) => /^--loglevel(=|$)/i.test(word));
  return at < 0 ? undefined : Number(typed[at]?.split('=')[1] ?? typed[at + 1]);
};

const findOption = (typedName: string, descriptions: OptionDescriptions) => {
  const find = (wanted: string) => Object.entries(descriptions).find(([name]) => name.toLowerCase() === wanted);
  const wanted = typedName.toLowerCase();
  const named = find(wanted);
  const negated = named || !wanted.startsWith('no-') ? undefined : find(wanted.slice(3));
  const [name, description] = named ?? negated ?? [];
  if (name === undefined || !description || (negated && description.kind !== 'flag')) {
    throw new Error(`There is no option --${typedName}. "help" shows those that there are.`);
  }
  return { name, description, isNegated: negated !== undefined };
};

/**
 * Removes and returns the next argument, unless that is an option itself. Only "true" or "false" can be the value of a
 * flag.
 */
const takeValue = (waiting: string[], { kind }: OptionDescription): string | undefined => {
  const next = waiting[0];
  if (kind === 'flag') return next && /^(true|false)$/i.test(next) ? waiting.shift() : 'true';
  return next?.startsWith('--') ? undefined : waiting.shift();
};

const readValue = (option: {
  readonly name: string;
  readonly description: OptionDescription;
  readonly text: string;
  readonly before: unknown;
}): unknown => {
  const { name, description, text, before } = option;
  if (description.choices) {
    const choice = description.choices.find((each) => each.toLowerCase() === text.toLowerCase());
    if (choice === undefined) throw new Error(`--${name} is one of ${description.choices.join(', ')}, not "${text}"`);
    return choice;
  }
  switch (description.kind) {
    case 'text':
      return text;
    case 'word':
      return text.toLowerCase();
    case 'path':
      // The file's ending would be added to the name of the folder: the file would lie beside it.
      if (isFolder(text)) {
        throw new Error(`--${name} names a file, and "${text}" is a folder`);
      }
      return resolveCliPath(text);
    case 'folder':
      return resolveCliPath(text);
    case 'place':
      return isFolder(text) ? join(resolveCliPath(text), sep) : resolveCliPath(text);
    case 'list':
      return [...((before as string[] | undefined) ?? []), text];
    case 'flag':
      if (!/^(true|false)$/i.test(text)) throw new Error(`--${name} is either true or false, not "${text}"`);
      return text.toLowerCase() === 'true';
    case 'number':
      if (text.trim() === '' || !(Number(text) >= 0)) throw new Error(`--${name} is a number from 0 on, not "${text}"`);
      return Number(text);
    default:
      return assertNever(description.kind);
  }
};

const isFolder = (typed: string): boolean => /(^|[\\/])\.{0,2}$/.test(typed.replace(/["']/g, ''));
