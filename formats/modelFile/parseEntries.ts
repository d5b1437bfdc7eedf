import type { Sliced } from '../../common/breathe.ts';

/** Entries of the lists of a model by how their text begins, which is with their id. */
export type KnownEntries = Map<string, { readonly text: string; readonly value: object }>;

/**
 * What `parse` makes of a whole file. Where its lines tell the entries of the model's lists apart, as in all files that
 * the application writes, those are parsed one by one: that takes less time than all at once, and can be interrupted.
 * @param known gets the entries. Those that it has from another version of the model are shared
 */
export function* parseEntries(text: string, parse: (json: string) => unknown, known?: KnownEntries): Sliced<unknown> {
  if (!/^\{\r?\n {4}"/.test(text)) return parse(text);
  const parseEntry = (entry: string): object => {
    const beginning = entry.slice(0, 200);
    const same = known?.get(beginning);
    if (same?.text === entry) return same.value;
    const value = parse(entry) as object;
    known?.set(beginning, { text: entry, value });
    return value;
  };
  try {
    const entries: object[] = [];
    let others = '';
    let end = 0;
    for (let line = text.indexOf(firstLine); line !== -1; line = text.indexOf(firstLine, end)) {
      const start = line + firstLine.length - 1;
      others += text.slice(end, start) + placeholder;
      end = text.indexOf(lastLine, start) + lastLine.length;
      if (end < start) return parse(text);
      entries.push(parseEntry(text.slice(start, end)));
      yield;
    }
    const file = parse(others + withoutNames(text.slice(end))) as object;
    yield;
    if (putInPlace(file, entries) === entries.length) return file;
  } catch {
    // What is wrong, and where, only the whole text tells.
  }
  return parse(text);
}

// No text of JSON goes on in the next line, so these are no part of one: what can be parsed between them is a value.
const firstLine = '\n        {';
const lastLine = '\n        }';

/** A number can't be a key, and this one no program writes. */
const placeholder = '-0';

/** Without the list of names that files end with. It is as long as many a model, and only other programs read it. */
const withoutNames = (json: string): string => {
  const start = json.indexOf(namesBegin) + namesBegin.length;
  if (start < namesBegin.length) return json;
  const names = json.slice(start);
  const end = names.search(noName);
  return names.startsWith('\n    }', end) ? json.slice(0, start) + names.slice(end) : json;
};

const namesBegin = '\n    "idToNameHashTable": {';

/** The first line that isn't an id with its name, or doesn't go on with the next or the end as it should. */
const noName = /\n(?! {8}"[^"\\\p{Cc}]*": "[^"\\\p{Cc}]*"(?:,\n {8}"|\n {4}\}))/u;

/** Tells how many places there were: none where the lists may stand in another order than in the text. */
const putInPlace = (file: object, entries: readonly object[]): number => {
  // Keys that are numbers come first in any record.
  if (/^\d/.test(Object.keys(file)[0] ?? '')) return 0;
  let count = 0;
  for (const list of Object.values(file)) {
    if (!Array.isArray(list)) continue;
    for (const [index, entry] of list.entries()) if (Object.is(entry, -0)) list[index] = entries[count++];
  }
  return count;
};
