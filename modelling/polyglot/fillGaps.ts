/*
 * Merges two versions of an object so that the first one wins wherever both say something
 * different. The walk alternates between items, which get a report of their own, and plain records
 * inside them, which report to the item around them. Both results come from one pass: the filled
 * object and the list of values that were kept against the other side.
 */
import { isEqual } from '../../common/records.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mergeOrder } from '../../model/mergeThreeWay.ts';
import { isBlank, isRecord, omit, pick } from '../../model/objects.ts';
import { contentKeys, noteKeys, typeKeys } from '../../model/propertyRoles.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import { setPrimaryMark } from '../keys/fieldKeys.ts';

/** Values that stay, although the other object has others. */
export interface KeptValues {
  readonly object: TreeItem;
  /** The object itself, or a field of it. */
  readonly item: TreeItem;
  readonly keywords: readonly string[];
}

/**
 * An object on which people have worked, with what only another one of its name says: each value that it lacks, and
 * further fields and rows. A type and a primary key stay whole.
 */
export const fillGaps = <Item extends TreeItem>(own: Item, other: Item) => {
  // Shared by all the recursive calls below. An inner item is pushed before the one that holds it,
  // as each reports only after its record is filled.
  const kept: KeptValues[] = [];
  const fillItem = (item: TreeItem, given: TreeItem): TreeItem => {
    // A set, because several conflicts inside one nested value report the same keyword.
    const keywords = new Set<string>();
    const filled = fillRecord(item, given, { fillItem, onKept: (keyword) => keywords.add(keyword) });
    if (keywords.size > 0) kept.push({ object: own, item, keywords: [...keywords] });
    return filled as TreeItem;
  };
  // One key field at the top level is enough to strip the other side of its key marks at every
  // depth, so that two keys never mix into one.
  const hasKey = own.properties?.some(({ primaryKey }) => tells(primaryKey));
  return { object: fillItem(own, hasKey ? withoutKey(other) : other) as Item, kept };
};

const withoutKey = (item: TreeItem): TreeItem => ({
  ...omit(setPrimaryMark(item as Field, false), ['primaryKey', 'compositePrimaryKey', 'compositeKey']),
  ...(item.properties && { properties: item.properties.map((field) => withoutKey(field) as typeof field) }),
});

type Values = Readonly<Record<string, unknown>>;

interface Filling {
  readonly fillItem: (item: TreeItem, given: TreeItem) => TreeItem;
  readonly onKept: (keyword: string) => void;
}

const fillRecord = (own: Values, other: Values, { fillItem, onKept }: Filling): Values => {
  // A type key that only one side tells is no conflict and gets filled like other values.
  const isOfType = typeKeys.every((key) => !tells(own[key]) || !tells(other[key]) || own[key] === other[key]);
  if (!isOfType) onKept('type');
  // With another type, the rest of the other side, its fields included, might not fit, so only
  // these keywords are offered.
  const offered: Values = isOfType ? other : pick(other, [...noteKeys, 'refDescription', 'required', 'sources']);
  const fill = (keyword: string): unknown => {
    const [value, given] = [own[keyword], offered[keyword]];
    // An own `false` counts as a gap: `false` against `true` gives `true`, but against nothing it
    // stays `false`.
    if (!tells(value)) return tells(given) ? given : value;
    if (!tells(given) || isEqual(value, given)) return value;

    const isContent = contentKeys.some((key) => key === keyword);
    // Conflicts within content are listed under the inner item, those within other values under
    // the outer keyword.
    const fillInside = (one: unknown, same: unknown): unknown =>
      isContent
        ? fillItem(one as TreeItem, same as TreeItem)
        : fillRecord(one as Values, same as Values, { fillItem, onKept: () => onKept(keyword) });
    if (isGroup(value) && isGroup(given)) {
      const [rows, others] = [indexById(value), indexById(given)];
      // With an empty base, no row counts as deleted: rows a, b against b, c give a, b and c, with
      // b filled from both.
      return mergeOrder({ base: [], ours: value, theirs: given }).map((id) => {
        const [row, same] = [rows.get(id), others.get(id)];
        return row && same ? fillInside(row, same) : (row ?? same);
      });
    }
    if (isRecord(value) && isRecord(given)) return fillInside(value, given);
    onKept(keyword);
    return value;
  };
  return Object.fromEntries(
    Object.keys({ ...own, ...offered }).flatMap((keyword) => {
      const value = fill(keyword);
      return value === undefined ? [] : [[keyword, value]];
    }),
  );
};

/** What isn't chosen in the pane is stored as `false`, or not at all. */
const tells = (value: unknown): boolean => !isBlank(value) && value !== false;
