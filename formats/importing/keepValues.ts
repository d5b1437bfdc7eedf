import { isEqual } from '../../common/records.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { getTextKeywords } from '../../config/levels/textProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { without } from '../../model/lists.ts';
import {
  getProperty,
  isBlank,
  isRecord,
  listOrEmpty,
  listRows,
  omit,
  pick,
  setOrRemove,
  textOf,
} from '../../model/objects.ts';
import { findFieldById } from '../../modelling/fieldIndex.ts';
import { findFreeIndexName } from '../../modelling/entities/indexes.ts';
import type { Statement } from '../../model/sourceDigest.ts';
import { saysNothing } from './joinItems.ts';
import type { Joining, Kept } from './joining.ts';
import type { ObjectDigest } from '../reading/objectNotes.ts';
import { foldName, spellName } from '../sql/dialectNames.ts';
import { findNameKeyword, getRowName, isRow, isRows, type Row } from './pairIds.ts';
import { pairRows, recallRows } from './pairRows.ts';
import { isSameText } from './plainExpression.ts';
import {
  describeRowValue,
  describeSubject,
  getGivenName,
  isSilent,
  isStated,
  joinPlace,
  keyMarks,
  withoutGeneratedName,
  withoutIds,
  type Terms,
} from './statements.ts';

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
export interface Recording extends Terms {
  readonly joining: Joining;
  readonly digest: ObjectDigest;
  readonly edits: Edit[];
  /** Collects what the source has no more. */
  readonly kept: Kept[];
  readonly isKeyNew?: boolean;
  /** Whether the source has no primary key any more. */
  readonly isKeyLost?: boolean;
  /** Keywords of values that belong to the type. */
  readonly ofType?: readonly string[];
  /** Whether it is a row of a list, which is compared member by member. */
  readonly isRow?: boolean;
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
  const left: Record<string, unknown> = { ...omit<object>(own, [...over]) };
  for (const [keyword, value] of Object.entries(read)) {
    const before = getProperty(own, keyword);
    const place = joinPlace(at.place, keyword);
    if (!isCompared(scope, keyword, read)) continue;
    if (!scope.isRow && isRows(value)) {
      const rows = listOrEmpty(before) as readonly Row[];
      const kept = keepRows(scope, { own: rows, read: value }, { place, names, keyword, itemId, owner: own });
      taken[keyword] = kept.read;
      if (kept.own !== rows) left[keyword] = kept.own;
    } else if (keyMarks.has(keyword) && scope.isKeyNew) continue;
    // An index has lost its only column, which is back.
    else if (isEqual(before, []) && scope.joining.returnedIds.has(String(getProperty(read, 'id')))) continue;
    else if (isKnown && (isBlank(value) ? !over.has(keyword) : !isNew(scope, place, { keyword, value, before })))
      setOrRemove(taken, keyword, before);
    else if (!scope.isRow && isRow(value) && isRecord(before)) {
      const recalled = recallRows({ ...scope, place });
      const sides = { own: { id: value.id, ...before }, read: value };
      taken[keyword] = keepRow(scope, sides, { place, names, keyword, itemId, owner: own, recalled });
    } else if (isEdit(scope, place, { keyword, value, before })) scope.edits.push({ names, itemId, keyword, before });
  }
  // The options of a key that a person has removed would come back without it.
  for (const [keyword, flag] of Object.entries(keysOfOptions))
    if (taken[flag] === false && !(keyword in own)) delete taken[keyword];
  if (tellsLosses(scope.joining) && !scope.isRow) {
    const sides = { own: left, read };
    scope.kept.push(
      ...nameKeptRows(scope, sides, at),
      ...nameKeptRules(scope, sides, at),
      ...nameKeptNotes(scope, sides, at),
    );
  }
  return { own: left as Own, read: taken as Read };
};

/**
 * Names the default of a column, and that it is required, where a source that is new has neither and another one says
 * so: "orders.total (Default)".
 */
const nameKeptRules = (scope: Recording, { own, read }: Sides<object, object>, at: Place): readonly Kept[] =>
  ['required', 'default'].flatMap((keyword) => {
    const value = getProperty(own, keyword);
    const statement = { place: joinPlace(at.place, keyword), value: describe(scope, keyword, value) };
    const isKept = !isSilent(keyword, value) && isSilent(keyword, getProperty(read, keyword));
    const { own: ofSource, others } = scope.digest;
    if (!isKept || ofSource.has(joinPlace(at.place, 'type')) || !others.hasSaid(statement)) return [];
    return { name: `${at.names.join('.')} (${getLabel(scope, own, keyword)})` };
  });

/** Names the comments that the source has had, and that stay as people's words do: "orders.total (Description)". */
const nameKeptNotes = (scope: Recording, { own, read }: Sides<object, object>, at: Place): readonly Kept[] =>
  Object.entries(own).flatMap(([keyword, value]) => {
    const isNote = getTextKeywords(scope.target).notes.has(keyword);
    if (!isNote || isSilent(keyword, value) || !isSilent(keyword, getProperty(read, keyword))) return [];
    const statement = { place: joinPlace(at.place, keyword), value: describe(scope, keyword, value) };
    const name = `${at.names.join('.')} (${getLabel(scope, own, keyword)})`;
    return scope.digest.isAlone(statement) ? { id: `${String(getProperty(own, 'id'))} ${keyword}`, name } : [];
  });

/** What the properties pane calls a property of an object or a field. */
export const getLabel = ({ target }: Pick<Terms, 'target'>, owner: object, keyword: string): string => {
  const category = 'collectionName' in owner ? 'collection' : 'viewOn' in owner ? 'view' : 'field';
  const descriptors = getConfigStructureByItemAndCategory({ target, item: owner as Field, category });
  const all = descriptors.flatMap((each) => [each, ...(each.structure ?? [])]);
  return all.find(({ fieldKeyword }) => fieldKeyword === keyword)?.fieldName ?? keyword;
};

/** Whether what the source doesn't say any more is over. An export that breaks off may just not have come to it. */
const tellsLosses = ({ isOfDatabase, isWhole }: Joining): boolean => Boolean(isOfDatabase && isWhole);

/** Names the rows of lists that the source has had, and of which it has none any more. */
const nameKeptRows = (scope: Recording, { own, read }: Sides<object, object>, at: Place): readonly Kept[] =>
  Object.entries(own).flatMap(([keyword, rows]) => {
    if (!isStated(keyword, own) || !isRows(rows) || isRows(getProperty(read, keyword))) return [];
    // The source may have the key, and just not tell its name. If nobody has it, its options mean nothing.
    if (hasKey(read, keyword) || (keyword in keysOfOptions && !hasKey(own, keyword))) return [];
    const recalled = recallRows({ ...scope, place: joinPlace(at.place, keyword) });
    return nameRows(
      scope,
      rows.filter((row) => !scope.joining.untoldIds.has(row.id) && recalled.isMissed(row)),
      { names: at.names, keyword, owner: own },
    );
  });

/** Whether the record has the key that such a list describes. */
const hasKey = (record: object, keyword: string): boolean =>
  keyword in keysOfOptions
    ? Boolean(getProperty(record, keysOfOptions[keyword] ?? ''))
    : keyMarks.has(keyword) && listRows(getProperty(record, 'properties')).some((field) => field['primaryKey']);

const keysOfOptions: Readonly<Record<string, string>> = { primaryKeyOptions: 'primaryKey', uniqueKeyOptions: 'unique' };

/** "orders.by_date", "orders.total > 0", "orders (Unique key: customer, date)" */
export const nameRows = (
  scope: Pick<Terms, 'target'>,
  rows: readonly Row[],
  { names, keyword, owner }: Pick<RowList, 'names' | 'keyword' | 'owner'>,
): readonly Kept[] =>
  rows.flatMap((row) => {
    const subject = Object.keys(describeSubject(row, { target: scope.target, places: new Map() })).map(
      (member) => row[member],
    );
    const name = getRowName(scope.target, row) ?? subject.find(textOf);
    if (name !== undefined) return { id: row.id, name: [...names, name].join('.') };
    const columns = subject
      .flatMap(listRows)
      .flatMap(({ keyId }) => findFieldById(owner as TreeItem, String(keyId))?.name ?? []);
    const label = getLabel(scope, owner, keyword);
    return columns.length > 0 ? { id: row.id, name: `${names.join('.')} (${label}: ${columns.join(', ')})` } : [];
  });

/** Rows have neither types nor fields. The values of a type are one, which `keepField` compares. */
const isCompared = ({ isRow, ofType }: Recording, keyword: string, record: object): boolean =>
  isRow ? keyword !== 'id' : isStated(keyword, record) && !ofType?.includes(keyword);

/** A value that was read, and that of the model. */
interface Change {
  readonly keyword: string;
  readonly value: unknown;
  readonly before: unknown;
}

const describe = ({ isRow, places }: Recording, keyword: string, value: unknown): unknown =>
  isRow ? describeRowValue(keyword, value, places) : withoutIds(value, places);

const isNew = (scope: Recording, place: string, { keyword, value, before }: Change): boolean => {
  const { target, digest, isRow } = scope;
  if (isSilent(keyword, value)) return digest.isAlone({ place, value: describe(scope, keyword, before) });
  if (!isRow || !getTextKeywords(target).names.includes(keyword))
    return !digest.hasSaid({ place, value: describe(scope, keyword, value) });
  return (
    !spellName(target, String(value)).some((name) => digest.hasSaid({ place, value: name })) &&
    !isNameOfOthers(scope, { place, value: before })
  );
};

/**
 * Two sources may call a key otherwise, which neither of them has renamed. A script of the application has had the name of
 * the model.
 */
export const isNameOfOthers = (
  { digest: { own, others }, joining }: Pick<Recording, 'digest' | 'joining'>,
  name: Statement,
): boolean =>
  !isBlank(name.value) &&
  !joining.isWritten &&
  others.has(name.place) &&
  !own.hasSaid(name) &&
  (!own.has(name.place) || others.hasSaid(name));

/** Whether a person has given the model its value. */
const isEdit = (scope: Recording, place: string, { keyword, value, before }: Change): boolean =>
  !isSilent(keyword, before) &&
  !isEqual(describe(scope, keyword, before), describe(scope, keyword, value)) &&
  !scope.digest.hasSaid({ place, value: describe(scope, keyword, before) });

/**
 * Whether a database or a schema had this value and has none any more, as a default that was dropped. People's words
 * stay: a script may just lack the comments.
 */
const isTakenBack = (
  scope: Recording,
  place: string,
  { own, read, keyword }: Sides<object, object> & { readonly keyword: string },
): boolean => {
  const { target, joining, isRow } = scope;
  const value = getProperty(own, keyword);
  return (
    Boolean(joining.isWhole) &&
    saysNothing(keyword, getProperty(read, keyword)) &&
    isCompared(scope, keyword, own) &&
    !hasKey(read, keyword) &&
    !isSilent(keyword, value) &&
    !isRows(value) &&
    !getTextKeywords(target).notes.has(keyword) &&
    !(isRow && keyword === findNameKeyword(target, own as Row)) &&
    scope.digest.isAlone({ place, value: describe(scope, keyword, value) })
  );
};

/** A list of rows, such as the checks of a table. */
interface RowList extends Pick<Place, 'place' | 'names'> {
  readonly keyword: string;
  readonly itemId: Id;
  /** The object or the field that has the list. */
  readonly owner: object;
}

/**
 * Rows that the source only repeats stay as the model has them. One that a person has removed, or written anew, isn't
 * brought back.
 */
const keepRows = (
  scope: Recording,
  { own, read }: Sides<readonly Row[], readonly Row[]>,
  list: RowList,
): Sides<readonly Row[], readonly Row[]> => {
  const { target } = scope;
  const recalled = recallRows({ ...scope, place: list.place });
  const isKey = keyMarks.has(list.keyword);
  const isNewKey = isKey && Boolean(scope.isKeyNew);
  const { partners, replaced } = pairRows(
    { own, read },
    {
      ...scope,
      recalled,
      isKey,
      isNewKey,
      isWritten: Boolean(scope.joining.isWritten),
    },
  );
  const taken = new Set(own.map((row) => getRowName(target, row)));
  const rows = read.flatMap((row) => {
    const partner = partners.get(row.id);
    const isBack = scope.joining.returnedIds.has(row.id);
    // A key never gets a column of another table. One that comes back has lost that part, as it had before.
    if (scope.joining.awayIds.has(row.id)) {
      const isNews = !recalled.isSubjectKnown(row);
      if (isNews) scope.joining.missedNames.push(...nameRows(scope, [row], list).map(({ name }) => name));
      if (isNews || !isBack || !Object.values(row).some(Array.isArray)) return partner ?? [];
    }
    if (partner) {
      const kept = keepRow(scope, { own: partner, read: row }, { ...list, recalled });
      return isNewKey ? { ...kept, ...pick(row, [...keyMarks]) } : kept;
    }
    if (recalled.isKnown(row) && !isNewKey && !isBack) return [];
    const named = withFreeName(target, row, taken);
    taken.add(getRowName(target, named));
    return named;
  });
  if (!tellsLosses(scope.joining)) return { own, read: rows };

  const paired = new Set(partners.values());
  const lost = own.filter((row) => !paired.has(row) && !scope.joining.untoldIds.has(row.id) && recalled.isMissed(row));
  const isOver = (row: Row): boolean => {
    if (!recalled.isAlone(row) || recalled.isNameGiven(row) || !recalled.isSubjectGiven(row)) return false;
    const notes = listNotes(scope, row, list);
    // "CHECK (price >= 0)" would stay beside "CHECK (price > 0)".
    if (replaced.has(row)) scope.edits.push(...notes);
    return replaced.has(row) || notes.length === 0;
  };
  const over = new Set(lost.filter(isOver));
  scope.kept.push(
    ...nameRows(
      scope,
      lost.filter((row) => !over.has(row)),
      list,
    ),
  );
  return { own: without(own, (row) => over.has(row)), read: rows };
};

const keepRow = (
  scope: Recording,
  { own: partner, read }: Sides<Row, Row>,
  { place: list, names, keyword, itemId, recalled }: RowList & { readonly recalled: ReturnType<typeof recallRows> },
): Row => {
  const { target } = scope;
  const isNoted = recalled.isNoted(partner);
  const name = getRowName(target, partner) ?? getRowName(target, read);
  const at = {
    place: joinPlace(list, isNoted ? partner.id : (getRowName(target, read) ?? '')),
    names: name === undefined ? names : [...names, name],
    isKnown: isNoted || recalled.isNameKnown(read),
  };
  const edits: Edit[] = [];
  const own = getGivenName(target, read) === undefined ? partner : withoutGeneratedName(target, partner);
  const spelled = withSpellingOf(target, partner, withoutGeneratedName(target, read));
  const kept = keepValues({ ...scope, edits, isRow: true }, { own, read: spelled }, at);
  scope.edits.push(...edits.map((edit) => ({ ...edit, itemId, rowId: partner.id, list: keyword })));
  scope.joining.idMap[read.id] = partner.id;
  return { ...kept.own, ...kept.read, id: partner.id };
};

/** The read row with its name and its expression as the model writes them, if both are the same in a database. */
const withSpellingOf = (target: TargetConfigs, own: Row, read: Row): Row => {
  const [name, written] = [own, read].map((row) => getRowName(target, row));
  const isSame = name && written && foldName(target, name) === foldName(target, written);
  const texts = Object.keys(read).filter((keyword) => isSameText(keyword, own[keyword], read[keyword]));
  return { ...read, ...pick(own, texts), ...(isSame && { [findNameKeyword(target, read) ?? '']: name }) };
};

/** What a person has written on a row that its source has given without a name. */
const listNotes = (scope: Recording, row: Row, { place: list, names, keyword, itemId }: RowList): readonly Edit[] => {
  const place = joinPlace(list, row.id);
  const name = getRowName(scope.target, row);
  const ofSubject = Object.keys(describeSubject(row, scope));
  return Object.entries(omit<object>(row, ['id', ...ofSubject])).flatMap(([member, before]): readonly Edit[] =>
    isEdit({ ...scope, isRow: true }, joinPlace(place, member), { keyword: member, value: undefined, before })
      ? [{ names: name ? [...names, name] : names, itemId, rowId: row.id, list: keyword, keyword: member, before }]
      : [],
  );
};

/** An index without a name is numbered by its place in the script, which may be that of another one by now. */
const withFreeName = (target: TargetConfigs, row: Row, taken: ReadonlySet<string | undefined>): Row => {
  const name = getRowName(target, row);
  const isFree = name === undefined || getGivenName(target, row) !== undefined || !taken.has(name);
  return isFree ? row : { ...row, [findNameKeyword(target, row) ?? '']: findFreeIndexName(name, taken) };
};
