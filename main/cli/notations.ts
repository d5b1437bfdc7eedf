import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { isAbsolute, resolve } from 'node:path';
import { hidePassword } from '../../common/log/hidePassword.ts';

/** Returns an absolute path. Shells don't expand the "~" in `--model=~/shop.json`, and some leave quotes. */
export const resolveCliPath = (typed: string): string =>
  resolve(withoutQuotes(typed).replace(/^~(?=$|[\\/])/, () => homedir()));

/** The first of the characters that replace escaped ones. No script uses them. */
const standIns = 0xf0000;

/** After a backslash, a separator belongs to a name. It is replaced by another character until the list is split. */
const hideEscaped = (typed: string): string =>
  typed.replace(/\\([[\],;: "'\\])/g, (_, sign: string) => String.fromCodePoint(standIns + sign.charCodeAt(0)));

const showEscaped = (name: string): string =>
  name.replace(/[\u{f0000}-\u{f007f}]/gu, (standIn) => String.fromCodePoint((standIn.codePointAt(0) ?? 0) - standIns));

const withoutQuotes = (text: string): string => (/^["'].*["']$/s.test(text) ? text.slice(1, -1) : text);

/** Parses "[a, b]" or "a, b". */
export const parseArray = (typed: string | undefined): readonly string[] | undefined =>
  typed === undefined ? undefined : readArray(hideEscaped(typed.trim())).map(showEscaped);

const readArray = (text: string): readonly string[] => splitNames(text.replace(/^\[(.*)\]$/s, '$1'), ',');

const splitNames = (text: string, separator: string | RegExp): readonly string[] =>
  text
    .split(separator)
    .map((name) => name.trim())
    .filter(Boolean);

/**
 * Parses "a.json;b.json" or "[a.json, b.json]", given once or several times. Names of files may contain these
 * separators, too.
 */
export const parseFileList = (typed: string | readonly string[] | undefined): readonly string[] =>
  [typed ?? []]
    .flat()
    .flatMap((text) =>
      existsSync(resolveCliPath(text)) ? text : splitNames(text.replace(/^\[(.*)\]$/s, '$1'), /[,;]/),
    )
    .map(resolveCliPath);

/**
 * Parses a selection in a model: "sales:[orders, items];crm", or "[sales, crm]" for whole containers. Returns the
 * selected names by container, with no names for a whole container, and undefined if nothing was selected.
 */
export const parseSelectedObjects = (
  typed: string | undefined,
): Readonly<Record<string, readonly string[]>> | undefined => {
  const text = withoutQuotes(hideEscaped(typed?.trim() ?? ''));
  if (text === '') return undefined;

  const selected = new Map<string, readonly string[]>();
  for (const part of splitNames(text, ';')) {
    const [, typedContainer, names = ''] = /^([^:]*):(.*)$/s.exec(part) ?? [];
    const listed = readArray(typedContainer === undefined ? part : names.trim()).map(showEscaped);
    if (typedContainer === undefined) for (const name of listed) selected.set(name, []);
    else {
      const container = showEscaped(typedContainer.trim());
      selected.set(container, [...(selected.get(container) ?? []), ...listed]);
    }
  }
  return Object.fromEntries(selected);
};

/**
 * Parses a selection on a server, which is written as one in a model: "sales:[orders, items][monthly];crm". A second list
 * contains views, which get a mark.
 */
export const parseServerSelection = (
  typed: string | undefined,
  { withViews = false } = {},
): Readonly<Record<string, 'all' | readonly string[]>> | undefined => {
  if (typed === undefined) return undefined;
  const text = withoutQuotes(hideEscaped(typed.trim()));
  if (/^\[.+\]$/s.test(text)) return Object.fromEntries(namesInBrackets(text).map((name) => [name, 'all']));

  const selected = new Map<string, 'all' | readonly string[]>();
  for (const part of text.split(';').filter(Boolean)) {
    const [container = '', lists] = part.split(':');
    const name = showEscaped(container.trim());
    const known = selected.get(name) ?? [];
    if (lists === undefined || known === 'all') {
      selected.set(name, 'all');
      continue;
    }
    // A single name needs no brackets.
    const end = lists.indexOf(']') + 1 || lists.length;
    const viewsStart = withViews ? lists.indexOf('[', end) : -1;
    const views = viewsStart < 0 ? [] : namesInBrackets(lists.slice(viewsStart)).filter(Boolean);
    const entities = namesInBrackets(lists.slice(0, end)).filter(Boolean);
    const names = [...known, ...entities, ...views.map((view) => `${view} (v)`)];
    selected.set(name, names.length > 0 ? names : 'all');
  }
  return Object.fromEntries(selected);
};

/** Parses "shop:type;crm:kind": for each container, the field that distinguishes its kinds of documents. */
export const parseDocumentKinds = (typed = ''): Readonly<Record<string, { readonly documentKindName: string }>> =>
  Object.fromEntries(
    splitNames(withoutQuotes(hideEscaped(typed)), /[,;]/).map((part) => {
      const [container = '', field = ''] = namesInBrackets(part.replace(':', ','));
      return [container, { documentKindName: field }];
    }),
  );

const namesInBrackets = (text: string): readonly string[] =>
  text.split(',').map((name) => showEscaped(name.replace(/[[\]]/g, '').trim()));

/**
 * Whether the text names a file in a commit, such as "main:models/shop.json", and no file with this very name exists.
 * An absolute path never does: "D:\models\shop.json" is a file even if it is missing.
 */
export const isModelFromCommit = (typed: string): boolean =>
  /^[^:]+:./s.test(withoutQuotes(typed)) && !isAbsolute(withoutQuotes(typed)) && !existsSync(resolveCliPath(typed));

export const parseModelFromCliArg = (typed: string): { readonly commitRef: string; readonly modelPath: string } => {
  const [commitRef = '', ...rest] = withoutQuotes(typed).split(':');
  return { commitRef, modelPath: resolveCliPath(rest.join(':')) };
};

export interface ParsedCommand {
  readonly words: readonly string[];
  readonly options: Readonly<Record<string, unknown>>;
}

/** The command as it could be typed again, without its secrets. */
export const generateCommandString = ({ words, options }: ParsedCommand): string => {
  const quote = (value: unknown) => (String(value).includes(' ') ? `"${value}"` : String(value));
  const typed = Object.entries(hidePassword(options) as ParsedCommand['options'])
    .map(([name, value]) => [name.toLowerCase(), value] as const)
    .toSorted(([left], [right]) => (left < right ? -1 : 1))
    .flatMap(([name, value]) => [value].flat().map((each) => `--${name} ${quote(each)}`));
  return [...words, ...typed].join(' ');
};
