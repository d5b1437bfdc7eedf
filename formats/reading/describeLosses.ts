import { shortenList } from '../../common/shortenList.ts';
import { getText } from '../../config/texts/getText.ts';
import type { ReadWarning } from './reader.ts';

export type Loss = Pick<ReadWarning, 'skipped' | 'count' | 'names' | 'changed'>;

/** "Left out: the functions a and b, 3 statements". Each kind is listed once. Nothing if nothing was left out. */
export const describeLosses = (losses: readonly Loss[], mostNames?: number): readonly string[] => {
  const kinds = [...Map.groupBy(losses, ({ skipped }) => skipped)].flatMap(([kind, ofKind]) =>
    kind ? describeKind(kind, ofKind, mostNames) : [],
  );
  const changed = shortenList([...new Set(losses.flatMap((loss) => loss.changed ?? []))], mostNames);
  return [
    ...(kinds.length > 0 ? [getText('IMPORT___LEFT_OUT', { things: joinKinds(kinds) })] : []),
    ...(changed.length > 0 ? [getText('IMPORT___CHANGED_FOR_KEYS', { names: changed.join(', ') })] : []),
  ];
};

/** A sentence with more of them would be hard to read. */
const joinKinds = (kinds: readonly string[]): string =>
  kinds.length > 3 ? kinds.map((kind) => `\n– ${kind}`).join('') : ` ${kinds.join(', ')}`;

const describeKind = (kind: string, losses: readonly Loss[], mostNames?: number): string => {
  const count = losses.reduce((sum, loss) => sum + (loss.count ?? 1), 0);
  const all = [...new Set(losses.flatMap(({ names = [] }) => names))].map(shortenName);
  const names = shortenList(losses.every((loss) => loss.names) ? all : [...all, '…'], mostNames);
  const things = count === 1 ? kind : toPlural(kind);
  if (all.length === 0) return `${count} ${things}`;
  // "the index on a view sales" would sound as if "sales" were the view.
  const isPlain = names.length === count && count <= 2 && !hasComplement.test(kind);
  return isPlain ? `the ${things} ${names.join(' and ')}` : `${count} ${things} (${names.join(', ')})`;
};

/** The name of a note in a diagram is its whole text. */
const shortenName = (name: string): string => (name.length > 80 ? `${name.slice(0, 79)}…` : name);

const hasComplement = / (on|of) /;

const toPlural = (word: string): string => {
  // "index on a view", "list of values": the plural belongs to the word before.
  if (hasComplement.test(word)) return word.replace(/\S+(?= (?:on|of) )/, toPlural);
  if (/(s|x|ch)$/.test(word)) return `${word}es`;
  return /[^aeiou]y$/.test(word) ? `${word.slice(0, -1)}ies` : `${word}s`;
};
