import { isEqual, mapValues } from '../../common/records.ts';
import type { Id } from '../../model/ids.ts';
import { without } from '../../model/lists.ts';
import { getProperty, isBlank, listOrEmpty, omit, setOrRemove } from '../../model/objects.ts';
import type { Digest } from '../../model/sourceDigest.ts';
import { pair } from './findPartners.ts';
import { getRowName, isRows, type Row } from './pairIds.ts';
import {
  existence,
  getRowPlace,
  isSilent,
  isStated,
  joinPlace,
  keyMarks,
  withoutIds,
  type Places,
} from './statements.ts';

type Values = Readonly<Record<string, unknown>>;

/** A value of the model that no source has given it, and for which the source has another one now. */
export interface Edit {
  /** The names of the object, the field and the row of a list that have the value. */
  readonly names: readonly string[];
  /** The ids of the field and of the row. */
  readonly itemId: Id;
  readonly rowId?: Id;
  readonly list?: string;
  readonly keyword: string;
  readonly before: unknown;
}

export interface Sides<Own, Read> {
  readonly own: Own;
  readonly read: Read;
}

/** Where a record stands in its source, its names, and whether the source has told of it before. */
export interface Place {
  readonly place: string;
  readonly names: readonly string[];
  readonly isKnown: boolean;
}

/** What the values of one record are compared with. */
export interface Recording {
  readonly digest: Digest;
  readonly places: Places;
  readonly edits?: Edit[];
  readonly isKeyNew?: boolean;
  /** Keywords of values that belong to the type. */
  readonly ofType?: readonly string[];
  /** Rows have neither types nor fields, and are compared member by member. */
  readonly isRow?: boolean;
  readonly isOfDatabase?: boolean | undefined;
  /** Collects what the source has no more. */
  readonly keptNames?: string[];
}

/**
 * The values of a record on both sides: the read one with those of the model where its source says the same as before.
 */
export const keepValues = <Own extends object, Read extends object>(
  scope: Recording,
  { own, read }: Sides<Own, Read>,
  at: Place,
): Sides<Own, Read> => {
  const { names, isKnown } = at;
  const itemId = String(getProperty(own, 'id'));
  const taken = { ...read } as Record<string, unknown>;
  const isOver = (keyword: string): boolean => isTakenBack(scope, joinPlace(at.place, keyword), { own, read, keyword });
  const over = new Set(Object.keys(own).filter(isOver));
  for (const [keyword, value] of Object.entries(read)) {
    const before = getProperty(own, keyword);
    const place = joinPlace(at.place, keyword);
    if (!(scope.isRow ? keyword !== 'id' : isStated(keyword, read)) || scope.ofType?.includes(keyword)) continue;
    if (keyMarks.has(keyword) && scope.isKeyNew) continue;
    if (!scope.isRow && isRows(value)) {
      const rows = { own: listOrEmpty(before) as readonly Row[], read: value };
      taken[keyword] = keepRows(scope, rows, { place, names, isKnown, list: keyword, itemId });
    } else if (isKnown && (isBlank(value) ? !over.has(keyword) : !isNew(scope, place, { keyword, value })))
      setOrRemove(taken, keyword, before);
    else if (isEdit(scope, place, { keyword, value, before })) scope.edits?.push({ names, itemId, keyword, before });
  }
  const lost = scope.isOfDatabase && !scope.isRow ? listLostRows(scope, { own, read }, at.place) : [];
  scope.keptNames?.push(...lost.flatMap((row) => (getRowName(row) ? [...names, getRowName(row)].join('.') : [])));
  return { own: omit<Values>(own as Values, [...over]) as unknown as Own, read: taken as unknown as Read };
};

/**
 * The model's record without those nameless rows that have another form in the source by now: "CHECK (price >= 0)" would
 * stand beside "CHECK (price > 0)".
 */
export const withoutChangedRows = <Own extends object>(scope: Recording, { own, read }: Sides<Own, object>): Own => {
  const changed = new Set(listLostRows(scope, { own, read }, '').filter((row) => getRowName(row) === undefined));
  const withoutChanged = (rows: unknown, keyword: string): unknown =>
    isRows(rows) && isRows(getProperty(read, keyword)) ? without(rows, (row) => changed.has(row)) : rows;
  return changed.size > 0 ? (mapValues(own, withoutChanged) as Own) : own;
};

const isNew = (
  { digest, places }: Recording,
  place: string,
  { keyword, value }: { readonly keyword: string; readonly value: unknown },
): boolean =>
  isSilent(keyword, value) ? digest.has(place) : !digest.hasSaid({ place, value: withoutIds(value, places) });

/** Whether a person has given the model its value. */
const isEdit = (
  { digest, places }: Recording,
  place: string,
  { keyword, value, before }: { readonly keyword: string; readonly value: unknown; readonly before: unknown },
): boolean =>
  !isSilent(keyword, before) &&
  !isEqual(withoutIds(before, places), withoutIds(value, places)) &&
  !digest.hasSaid({ place, value: withoutIds(before, places) });

/**
 * Whether a database had this value and has none any more, as a default that was dropped. People's words stay: a script
 * may just lack the comments.
 */
const isTakenBack = (
  { digest, places, isOfDatabase, isRow, ofType }: Recording,
  place: string,
  { own, read, keyword }: Sides<object, object> & { readonly keyword: string },
): boolean => {
  const value = getProperty(own, keyword);
  return (
    Boolean(isOfDatabase) &&
    isBlank(getProperty(read, keyword)) &&
    (isRow || isStated(keyword, own)) &&
    !ofType?.includes(keyword) &&
    !isSilent(keyword, value) &&
    !isRows(value) &&
    !isWord(keyword) &&
    digest.hasSaid({ place, value: withoutIds(value, places) })
  );
};

/** Each list has its own keyword for the description of a row. */
const isWord = (keyword: string): boolean => /description|comment/i.test(keyword);

/** A row that a person has removed, or written anew, isn't brought back. */
const keepRows = (
  scope: Recording,
  { own, read }: Sides<readonly Row[], readonly Row[]>,
  { place, names, list, itemId }: Place & { readonly list: string; readonly itemId: Id },
): readonly Row[] => {
  const { digest, places } = scope;
  const placeOf = (row: Row): string => getRowPlace(row, place, places);
  const partners = new Map(pair(own, read, placeOf).map(([row, partner]) => [partner.id, row]));
  return read.flatMap((row) => {
    const partner = partners.get(row.id);
    const isKnown = digest.hasSaid(existence(placeOf(row)));
    if (!partner) return isKnown ? [] : row;

    const edits: Edit[] = [];
    const at = { place: placeOf(row), names: [...names, getRowName(row) ?? ''], isKnown };
    const kept = keepValues({ ...scope, edits, isRow: true }, { own: partner, read: row }, at);
    scope.edits?.push(...edits.map((edit) => ({ ...edit, itemId, rowId: partner.id, list })));
    return { ...(isKnown && kept.own), ...kept.read, id: partner.id };
  });
};

/** The indexes and checks that a database has had before, and that it hasn't any more. */
const listLostRows = (
  { digest, places }: Recording,
  { own, read }: Sides<object, object>,
  place: string,
): readonly Row[] =>
  Object.entries(own).flatMap(([keyword, rows]): readonly Row[] => {
    // A table has one primary key: another one takes its place.
    const isReplaced = keyMarks.has(keyword) && isRows(getProperty(read, keyword));
    if (!isStated(keyword, own) || !isRows(rows) || isReplaced) return [];
    const placeOf = (row: Row): string => getRowPlace(row, joinPlace(place, keyword), places);
    const there = new Set((listOrEmpty(getProperty(read, keyword)) as readonly Row[]).map(placeOf));
    const isLost = (row: Row): boolean => !there.has(placeOf(row)) && digest.hasSaid(existence(placeOf(row)));
    return rows.filter(isLost);
  });
