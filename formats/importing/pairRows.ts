import type { Id } from '../../model/ids.ts';
import { listRows, textOf, textOrEmpty } from '../../model/objects.ts';
import { digestValue, type Digest } from '../../model/sourceDigest.ts';
import type { ObjectDigest } from '../reading/objectNotes.ts';
import { foldName, spellName } from '../sql/dialectNames.ts';
import { findNameKeyword, getRowName, type Row } from './pairIds.ts';
import {
  describeSubject,
  existence,
  getGivenName,
  joinPlace,
  markOfNamed,
  printPlainSubject,
  printSubject,
  type Terms,
} from './statements.ts';

// A constraint may have a name in a database, none in the script that has made it, and another one in the model. Whether
// two rows are the same one, and what became of the others, is decided here for keys, indexes and checks alike.

interface RowList extends Terms {
  readonly place: string;
  readonly digest: Digest;
}

/** What sources have said before of the rows in a list. */
export const recallRows = ({ digest, ...list }: Omit<RowList, 'digest'> & { readonly digest: ObjectDigest }) => {
  const all = recallFrom({ ...list, digest });
  const [own, others] = [digest.own, digest.others].map((each) => recallFrom({ ...list, digest: each }).isGiven);
  return {
    ...all,
    /** Whether only this source has given the model's row. No other may take it back, or give it another name. */
    isAlone: (row: Row): boolean => Boolean(own?.(row) && !others?.(row)),
    /** Whether only other sources have given it, which may have another one about the same. */
    isOfOthers: (row: Row): boolean => Boolean(others?.(row) && !own?.(row)),
    /** Whether the source has lost the model's row. A new one may be an old one under another name. */
    isMissed: (row: Row): boolean => (digest.own.isEmpty ? all.isGiven(row) : Boolean(own?.(row))),
  };
};

const recallFrom = ({ place: list, digest, ...terms }: RowList) => {
  const isMarked = (mark: string): boolean => digest.hasSaid(existence(joinPlace(list, mark)));
  const find = ({ id }: Row, keyword = ''): string | undefined => digest.find(joinPlace(joinPlace(list, id), keyword));
  const isNoted = (own: Row): boolean => Object.keys(own).some((keyword) => find(own, keyword) !== undefined);
  /** The notes of older versions have the names of rows alone, and those of indexes that have got theirs here. */
  const isNameKnown = (row: Row): boolean => {
    const name = getRowName(terms.target, row);
    return name !== undefined && spellName(terms.target, name).some(isMarked);
  };
  return {
    find,
    isNoted,
    isNameKnown,
    /** Whether the source had the read row before. If the model lacks it, a person has removed it. */
    isKnown: (read: Row): boolean => {
      const subject = printSubject(read, terms);
      const isUnnamed = getGivenName(terms.target, read) === undefined;
      return isMarked(subject) || isNameKnown(read) || (isUnnamed && isMarked(markOfNamed(subject)));
    },
    /** Whether the source had a row about the same, under any name. */
    isSubjectKnown: (read: Row): boolean => {
      const subject = printSubject(read, terms);
      return isMarked(subject) || isMarked(markOfNamed(subject));
    },
    isGiven: (own: Row): boolean => isNoted(own) || isNameKnown(own),
    isNameGiven: (own: Row): boolean => find(own, findNameKeyword(terms.target, own)) !== undefined || isNameKnown(own),
    /** Whether the row is about what the source has said, whatever people have noted on it. */
    isSubjectGiven: (own: Row): boolean => isMarked(printSubject(own, terms)),
  };
};

type KeyOf = (row: Row) => string | undefined;

/** Pairs rows by one key after the other. What has no key isn't paired by it. */
export const startPairing = (own: Iterable<Row>, read: Iterable<Row>) => {
  const left = { own: new Set(own), read: new Set(read) };
  /** The model's row for each read one, by the id of that. */
  const partners = new Map<Id, Row>();
  const add = (row: Row, partner: Row): void => {
    partners.set(row.id, partner);
    left.own.delete(partner);
    left.read.delete(row);
  };
  const match = (
    getOwnKey: KeyOf,
    getReadKey: KeyOf = getOwnKey,
    isFitting = (_own: Row, _read: Row) => true,
  ): void => {
    if (left.own.size === 0 || left.read.size === 0) return;
    const known = Map.groupBy(left.own, getOwnKey);
    for (const row of left.read) {
      const key = getReadKey(row);
      const same = key === undefined ? [] : (known.get(key) ?? []);
      const partner = same.find((each) => left.own.has(each) && isFitting(each, row));
      if (partner) add(row, partner);
    }
  };
  return { partners, left, add, match };
};

interface Recalling {
  readonly recalled: ReturnType<typeof recallRows>;
}

export interface PairedRows {
  /** The model's row for each read one, by the id of that. */
  readonly partners: ReadonlyMap<Id, Row>;
  /** The model's rows that the source has in a new form, without telling which of its new ones it is. */
  readonly replaced: ReadonlySet<Row>;
}

/**
 * The same name counts first, then the name that the source gave the row before a person did. Where a name is missing or
 * new, the subject counts. Last come rows without a name in the source whose subject has changed there, if only one was
 * lost and one is new for the same columns. The source's new primary key takes the place of any other.
 */
export const pairRows = (
  { own, read }: { readonly own: readonly Row[]; readonly read: readonly Row[] },
  {
    recalled,
    isKey,
    isNewKey,
    isWritten,
    ...terms
  }: Terms & Readonly<Record<'isKey' | 'isNewKey' | 'isWritten', boolean>> & Recalling,
): PairedRows => {
  const { partners, left, add, match } = startPairing(own, read);
  const nameOf = (row: Row): string | undefined => getGivenName(terms.target, row);
  // Those of the same name are paired by then, so the source has lost the old one. A table has one primary key.
  const isRenamed = (one: Row, other: Row): boolean =>
    isKey ||
    nameOf(one) === undefined ||
    nameOf(other) === undefined ||
    ((isWritten || !recalled.isOfOthers(one)) && !recalled.isNameKnown(other));
  const print = (row: Row): string => printSubject(row, terms);
  match(({ id }) => id);
  match(nameOf);
  match((row) => nameOf(row) && foldName(terms.target, nameOf(row)));
  const spellings = new Map(read.map((row) => [row, spellName(terms.target, nameOf(row) ?? '')]));
  for (const index of [0, 1, 2]) {
    match(
      (row) => recalled.find(row, findNameKeyword(terms.target, row)),
      (row) => {
        const name = spellings.get(row)?.[index];
        return name && digestValue(name);
      },
    );
  }
  match(print, print, isRenamed);
  const printPlain = (row: Row): string => printPlainSubject(row, terms);
  match(printPlain, printPlain, isRenamed);
  match(
    (row) => printEach(describeSubject(row, terms), (keyword) => recalled.find(row, keyword)),
    (row) => printEach(describeSubject(row, terms), (_, value) => digestValue(value)),
    isRenamed,
  );
  const [[lost], [found]] = [[...left.own], [...left.read]];
  if (isNewKey && lost && found) add(found, lost);
  const { successors, replaced } = findSuccessors(left, { recalled, ...terms });
  for (const [partner, row] of successors) add(row, partner);
  return { partners, replaced };
};

/** The new forms of rows that the source has no more, by the columns that both are about. */
const findSuccessors = (
  left: Readonly<Record<'own' | 'read', ReadonlySet<Row>>>,
  { recalled, ...terms }: Terms & Recalling,
) => {
  const successors = new Map<Row, Row>();
  const replaced = new Set<Row>();
  const lost = [...left.own].filter(recalled.isAlone);
  const found = [...left.read].filter((row) => !recalled.isKnown(row));
  if (lost.length === 0 || found.length === 0) return { successors, replaced };

  const listColumns = createColumnFinder(terms);
  const createFinder = (rows: readonly Row[]) => {
    const entries = rows.flatMap((row) => listColumns(row).map((column) => ({ column, row })));
    const byColumn = Map.groupBy(entries, ({ column }) => column);
    return (row: Row) =>
      new Set(listColumns(row).flatMap((column) => (byColumn.get(column) ?? []).map((entry) => entry.row)));
  };
  const [findLost, findFound] = [createFinder(lost), createFinder(found)];
  for (const row of lost) {
    const isNamed = recalled.isNameGiven(row);
    // Another name stands for another constraint.
    const [successor, ...others] = [...findFound(row)].filter(
      (each) => !isNamed || getGivenName(terms.target, each) === undefined,
    );
    if (successor && others.length === 0 && findLost(successor).size === 1) successors.set(row, successor);
    else if (successor && !isNamed) replaced.add(row);
  }
  return { successors, replaced };
};

const printEach = (
  values: Readonly<Record<string, unknown>>,
  print: (keyword: string, value: unknown) => string | undefined,
): string | undefined => {
  const printed = Object.entries(values).flatMap(([keyword, value]) => print(keyword, value) ?? []);
  return printed.length > 0 ? printed.join(' ') : undefined;
};

/** Finds the columns of a key, and those that an expression names. */
const createColumnFinder = (terms: Terms) => {
  const columns = new Map([...terms.places.values()].map((place) => [place.split('/field ').at(-1) ?? '', place]));
  return (row: Row): readonly string[] => {
    const found = Object.values(describeSubject(row, terms)).flatMap((value) => [
      ...listRows(value).flatMap((part) => textOf(part['keyId']) ?? []),
      ...(
        textOrEmpty(value)
          .toLowerCase()
          .match(/[\p{L}\p{N}_$]+/gu) ?? []
      ).flatMap((word) => columns.get(word) ?? []),
    ]);
    return found.length > 0 ? found : [''];
  };
};
