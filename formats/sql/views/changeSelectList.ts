import { nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { quoteLike, toName } from '../writing/expressions.ts';
import type { ReadColumns } from './queryColumns.ts';
import type { SelectItem } from './selectList.ts';

/** Why the columns of a query can't be changed one by one. */
export type Obstacle =
  /** A star stands for the column among others. */
  | 'star'
  /** The columns themselves can't be told. */
  | 'unknown'
  /** The query doesn't read what the column shows. */
  | 'source'
  | 'combined'
  | 'distinct'
  | 'places'
  | 'grouped'
  | 'groupedByAll'
  | 'needed'
  | 'last';

/** A new item for a select list. */
export interface NewItem {
  readonly text: string;
  /** Whether another item has the same value. Then it can't change the rows. */
  readonly isCopy: boolean;
  /** Whether the query makes its groups of this column. */
  readonly isOfGroups?: boolean;
}

/**
 * Finds out whether a query would still run, and show the same rows, with other items in its select list.
 * @param wanted as in `arrangeItems`
 */
export const findObstacle = (read: ReadColumns, wanted: readonly (number | NewItem)[]): Obstacle | undefined => {
  const { items, isCombined, isDistinct, isGrouped, isGroupedByAll, places } = read.list;
  const stays = new Set(wanted);
  const lost = items.filter((_, place) => !stays.has(place));
  const added = wanted.filter((each) => typeof each !== 'number');
  const hasOther = added.some(({ isCopy }) => !isCopy);
  const keepsPlaces = items.every((_, place) => wanted[place] === place);
  if (keepsPlaces && added.length === 0) return undefined;
  if (isCombined) return 'combined';
  // A star stands for several places.
  const isMoved = (place: number): boolean =>
    items.slice(0, place).some(({ star }) => star) || wanted[place - 1] !== place - 1;
  if (!keepsPlaces && places.some(isMoved)) return 'places';
  if (isDistinct && (hasOther || lost.length > 0)) return 'distinct';
  if (isGroupedByAll && lost.some(({ isAggregated }) => !isAggregated)) return 'groupedByAll';
  if (isGrouped && added.some(({ isCopy, isOfGroups }) => !isCopy && !isOfGroups)) return 'grouped';
  if (wanted.length === 0) return 'last';
  return lost.some(createNeedTest(read)) ? 'needed' : undefined;
};

/** Creates a test whether the query uses the name that it gives to a column. */
const createNeedTest =
  ({ list: { sortedBy, uses }, tables }: ReadColumns) =>
  ({ label, name, start, end }: SelectItem): boolean => {
    const given = label ? toName(name) : '';
    const isOfTable = tables.some(({ owner }) =>
      owner?.properties?.some((field) => nameInSmallLetters(field) === given),
    );
    // The value itself can't use its name: `extract(year FROM a) AS year`.
    const isUsed = uses.some((use) => use.name === given && (use.start < start || use.start >= end));
    return given !== '' && (sortedBy.has(given) || (isUsed && !isOfTable));
  };

/**
 * Gives columns other names, wherever the rest of the query doesn't depend on them.
 * @param names the new names by the places of the items
 */
export const nameItems = (query: string, read: ReadColumns, names: ReadonlyMap<number, string>): string => {
  const { items, isCombined, sortedBy } = read.list;
  const isNeeded = createNeedTest(read);
  return items.reduceRight((named, item, place) => {
    const name = names.get(place);
    if (name === undefined || item.star || isCombined || sortedBy.has(name.toLowerCase()) || isNeeded(item))
      return named;
    const { start, end, label = { start: end, end } } = item;
    const isOwn = item.column?.name === name.toLowerCase();
    const isFirst = label.start === start;
    const quoted = quoteLike(query, name);
    const written = isOwn ? '' : isFirst ? `${quoted} = ` : ` AS ${quoted}`;
    return named.slice(0, label.start) + written + named.slice(label.end);
  }, query);
};

/** A query in the parts that a change of its select list can move. */
interface Parts {
  readonly before: string;
  readonly items: readonly string[];
  /** What stands between two items: a comma, blanks, comments. */
  readonly between: readonly string[];
  readonly after: string;
}

/**
 * Changes which columns a query shows. Everything else stays to the letter.
 * @param wanted the items in their new order: the places of present ones, and the texts of new ones
 */
export const arrangeItems = (
  query: string,
  items: readonly SelectItem[],
  wanted: readonly (number | NewItem)[],
): string => {
  const stays = new Set(wanted);
  const gaps = items.map(({ end }, place) => query.slice(end, items[place + 1]?.start));
  const notes = gaps.map((gap, place) => {
    const isFirstInLine = place === 0 || gaps[place - 1]?.includes('\n');
    return (isFirstInLine && noteBehind.exec(gap)?.[0]) || '';
  });
  const rests = gaps.map((gap, place) => gap.replace(notes[place] ?? '', ''));
  const texts = items.map(({ start, end }) => query.slice(start, end));
  let parts: Parts = {
    before: query.slice(0, items[0]?.start),
    items: texts,
    between: rests.slice(0, -1),
    after: rests.at(-1) ?? '',
  };
  for (const place of [...texts.keys()].toReversed()) if (!stays.has(place)) parts = removeItem(parts, place);

  const present = wanted.filter((each) => typeof each === 'number');
  parts = { ...parts, items: present.map((place) => texts[place] ?? '') };
  for (const [place, each] of wanted.entries())
    if (typeof each !== 'number') parts = insertItem(parts, place, each.text);
  const { before, between, after } = parts;
  const written = wanted.map((each, place) => {
    const note = typeof each === 'number' ? notes[each] : '';
    return (parts.items[place] ?? '') + addNote(place < wanted.length - 1 ? (between[place] ?? '') : after, note);
  });
  return before + written.join('');
};

/** What a query says of a column at the end of its line, and what goes along with it. */
const noteBehind = /(?<=^[^\S\n]*,?)[^\S\n]*(?:--[^\n]*|\/\*[^\n]*?\*\/[^\S\n]*)(?=\n)/;

const addNote = (gap: string, note = ''): string => {
  const comma = /^,?/.exec(gap)?.[0] ?? '';
  const rest = gap.slice(comma.length);
  const isInLine = note.includes('--') && !/^[^\S\n]*\n/.test(rest);
  return comma + note + (isInLine ? '\n' : '') + rest;
};

/** The query without some items, or as it is if it needs one of them. */
export const removeItems = (query: string, read: ReadColumns, places: ReadonlySet<number>): string => {
  const { items } = read.list;
  const wanted = [...items.keys()].filter((place) => !places.has(place));
  return findObstacle(read, wanted) ? query : arrangeItems(query, items, wanted);
};

/** Comments around the item stay, since they may belong to its neighbours. */
const removeItem = ({ before, items, between, after }: Parts, place: number): Parts => {
  const isLast = place === items.length - 1;
  const left = withoutComma(between[isLast ? place - 1 : place] ?? '');
  const parts = { before, items: items.toSpliced(place, 1), after };
  if (isLast) {
    const comment = left.includes('--') ? `${left.trimEnd()}\n` : left.trimEnd();
    return { ...parts, between: between.slice(0, -1), after: comment + after };
  }
  if (place === 0) return { ...parts, before: before + left.trimStart(), between: between.slice(1) };
  return { ...parts, between: between.toSpliced(place - 1, 2, (between[place - 1] ?? '') + left.trimStart()) };
};

const withoutComma = (text: string): string =>
  text.replaceAll(/--[^\n]*|\/\*[^]*?\*\/|,/g, (part) => (part === ',' ? '' : part));

const insertItem = ({ before, items, between, after }: Parts, place: number, text: string): Parts => {
  const line = /\n[^\S\n]*$/.exec(before)?.[0];
  const separator = between.find((each) => /^\s*,\s*$/.test(each)) ?? `,${line ?? ' '}`;
  const isOnly = items.length === 0;
  return {
    before,
    items: items.toSpliced(place, 0, text),
    between: isOnly ? between : between.toSpliced(place, 0, separator),
    after,
  };
};
