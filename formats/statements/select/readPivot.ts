import { withoutQuotes } from './names.ts';

interface Pivot {
  readonly replaced: readonly string[];
  readonly added: readonly string[];
}

/**
 * Reads `(SUM(price) AS total, … FOR year IN (2020, 2021 AS last))` from its text, since each dialect has additional
 * words.
 */
export const readPivot = (text: string): Pivot => {
  const [, values = '', keys = '', list = ''] = /^\((.*)\sFOR\s+(.+?)\s+IN\s*\((.*)\)[^)]*\)$/is.exec(text) ?? [];
  const aggregates = values.match(member) ?? [];
  const replaced = [...aggregates.map((each) => each.slice(each.indexOf('('), each.lastIndexOf(')'))), keys];
  const endings = aggregates.flatMap((each) => (/\)\s*$/.test(each) ? [] : `_${readLastName(each)}`));
  const added = /^\s*(?:ANY|SELECT)\b/i.test(list) ? [] : (list.match(member) ?? []).map(readLastName);
  return {
    replaced: replaced.flatMap((each) => each.match(name) ?? []).map(withoutQuotes),
    added: endings.length > 0 ? added.flatMap((each) => endings.map((ending) => each + ending)) : added,
  };
};

const readLastName = (text: string): string => {
  const last = text.match(name)?.at(-1) ?? '';
  // Without another name, a text becomes a name including its quotes.
  return last.startsWith("'") ? last : withoutQuotes(last);
};

const name = /"(?:[^"]|"")*"|\[(?:[^\]]|\]\])*\]|`[^`]*`|'(?:[^']|'')*'|[\w$#@\u0080-\uffff]+/g;
const member = new RegExp(`(?:${name.source}|\\([^()]*\\)|[^,])+`, 'g');
