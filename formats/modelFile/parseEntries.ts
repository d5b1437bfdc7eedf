import type { Sliced } from '../../common/breathe.ts';

interface KnownEntry {
  readonly text: string;
  readonly value: object;
}

/** Entries of a model's lists by the start of their text, which contains their id. */
export type KnownEntries = Map<string, KnownEntry>;

const textsInFile = new WeakMap<object, string>();

/**
 * Lets entries be written with the text that they have in their file, until somebody changes them. Only for versions
 * that are merged: where models are shown as texts, all are written alike.
 */
export const keepTexts = (known: KnownEntries): void => {
  // Printed models have no other ends of lines.
  for (const { text, value } of known.values()) if (!text.includes('\r')) textsInFile.set(value, text);
};

export const getTextInFile = (entry: object): string | undefined => textsInFile.get(entry);

/**
 * Parses a file like `parse`, but entry by entry, which is faster and can be interrupted. This works for all files that
 * the application writes, since their lines show where the entries of the model's lists begin.
 * @param known collects the entries. Those that are the same in another version of the model are shared
 */
export function* parseEntries(text: string, parse: (json: string) => unknown, known?: KnownEntries): Sliced<unknown> {
  if (!/^\{\r?\n {4}"/.test(text)) return parse(text);
  // Looking for the end of each entry would take longer than comparing it with the one that is known.
  const parseEntry = (start: number): KnownEntry => {
    const beginning = text.slice(start, start + 200);
    const same = known?.get(beginning);
    if (same && text.startsWith(same.text, start)) return same;
    const end = text.indexOf(lastLine, start) + lastLine.length;
    const entry = end < start ? '' : text.slice(start, end);
    const parsed = { text: entry, value: parse(entry) as object };
    known?.set(beginning, parsed);
    return parsed;
  };
  try {
    const entries: object[] = [];
    let others = '';
    let end = 0;
    for (let line = text.indexOf(firstLine); line !== -1; line = text.indexOf(firstLine, end)) {
      const start = line + firstLine.length - 1;
      others += text.slice(end, start) + placeholder;
      const entry = parseEntry(start);
      end = start + entry.text.length;
      entries.push(entry.value);
      yield;
    }
    const file = parse(others + withoutNames(text.slice(end))) as object;
    yield;
    if (putInPlace(file, entries) === entries.length) return file;
  } catch {
    // Only the whole text shows what is wrong, and where.
  }
  return parse(text);
}

// A JSON text can't continue in the next line, so these can't be inside of one: if the part between them can be parsed,
// it is a value.
const firstLine = '\n        {';
const lastLine = '\n        }';

/** A number can't be a key, and no program writes this one. */
const placeholder = '-0';

/** Removes the list of names at the end of the file. It can be as long as the rest, and only other programs read it. */
const withoutNames = (json: string): string => {
  const start = json.indexOf(namesBegin) + namesBegin.length;
  if (start < namesBegin.length) return json;
  const names = json.slice(start);
  const end = names.search(noName);
  return names.startsWith('\n    }', end) ? json.slice(0, start) + names.slice(end) : json;
};

const namesBegin = '\n    "idToNameHashTable": {';

/** The first line that isn't an id with its name, or isn't followed by another one or the end. */
const noName = /\n(?! {8}"[^"\\\p{Cc}]*": "[^"\\\p{Cc}]*"(?:,\n {8}"|\n {4}\}))/u;

/** Returns the number of places, or none if the lists may be in another order than in the text. */
const putInPlace = (file: object, entries: readonly object[]): number => {
  // In any record, keys that are numbers come first.
  if (/^\d/.test(Object.keys(file)[0] ?? '')) return 0;
  let count = 0;
  for (const list of Object.values(file)) {
    if (!Array.isArray(list)) continue;
    for (const [index, entry] of list.entries()) if (Object.is(entry, -0)) list[index] = entries[count++];
  }
  return count;
};
