import { memoize } from '../../common/memoize.ts';
import { mapValues } from '../../common/records.ts';
import { getTextKeywords } from '../../config/levels/textProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { isBlank, isRecord, omit, ownValue, pick } from '../../model/objects.ts';
import { placeKeys, relationshipLinkKeys, shownThroughKeys, typeKeys } from '../../model/propertyRoles.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import type { Statement } from '../../model/sourceDigest.ts';
import { listFields } from '../../model/treeWalks.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { isDefaultIndexName } from '../../modelling/entities/indexes.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getTypeSizes } from '../../modelling/typeMapping/sizes.ts';
import { hasKnownType, isGuess } from './compareTypes.ts';
import { getFieldKey } from './findPartners.ts';
import { note, placeOf } from '../reading/objectNotes.ts';
import { findNameKeyword, getRowName, isRow, isRows, type Row } from './pairIds.ts';
import { toPlainExpression, toServerExpression } from './plainExpression.ts';

// Models store digests of what is described here. In other words, even with another blank, all of it would be news for the
// next import, and take people's edits back. Messages print it in words of their own (`printType`).

type Values = Readonly<Record<string, unknown>>;

/** The places of an item and its fields, by id, as their source names them: ids are new each time it is read. */
export type Places = ReadonlyMap<Id, string>;

export const listPlaces = memoize((item: TreeItem): Places => {
  const places = new Map<Id, string>();
  const add = (below: TreeItem, place: string): void => {
    places.set(below.id, place);
    const counts = new Map<string, number>();
    for (const field of below.properties ?? []) {
      const key = getPlaceKey(field);
      const count = counts.get(key) ?? 0;
      counts.set(key, count + 1);
      add(field, `${place}/${key}${count > 0 ? ` ${count}` : ''}`);
    }
    if (below.definitions) add(below.definitions, `${place}#`);
  };
  add(item, '');
  return places;
});

/** What a field adds to the place of what it stands in. */
export const getPlaceKey = (field: Field): string => getFieldKey(field, 'technical').toLowerCase();

/** The same place before a document there became one of several types. */
export const withoutAlternatives = (place: string): string => place.replaceAll(/\/alternative [^/]*/g, '');

/** What is needed to describe a row: its target knows the name and the notes, its source the fields. */
export interface Terms {
  readonly target: TargetConfigs;
  readonly places: Places;
}

/** Where the statements on an item are placed. */
export interface Listing extends Terms {
  /** Rows are noted under the ids that the model has for them. */
  readonly idOf?: (id: Id) => Id;
  /** Whether the model has the row. If a person has removed it, only its name and its subject are noted. */
  readonly isHeld?: (id: Id) => boolean;
  /** Whether the item is the model's, and its rows may have come from any source. */
  readonly isOfModel?: boolean;
  /** Whether it comes from documents. A field that is null in all of them may have any type. */
  readonly isSampled?: boolean;
}

/** All that a source says of an object and its fields. */
export const listStatements = (
  target: TargetConfigs,
  item: TreeItem,
  { places = listPlaces(item), ...listing }: Partial<Listing> = {},
): readonly Statement[] => [
  note('primary key', describeKey(item, places)),
  ...listFieldStatements(target, item, { places, ...listing }),
];

/** The same without the key, which is one statement on the whole object. */
export const listFieldStatements = (
  target: TargetConfigs,
  item: TreeItem,
  { places, isSampled = false, ...listing }: Omit<Listing, 'target'>,
): readonly Statement[] => {
  const list = (below: TreeItem): readonly Statement[] => {
    const place = places.get(below.id) ?? '';
    const isUnknown = isGuess(below) || (isSampled && !hasKnownType(below));
    const isTyped = below.type !== 'definitions' && !isUnknown;
    const ofType = isTyped ? getTypeKeywords(target, below) : [];
    return [
      ...(isTyped ? [stateType(target, below, place)] : []),
      ...listOwnStatements(omit<TreeItem>(below, ofType), { target, places, ...listing }, place),
      ...(isSampled ? state(joinPlace(place, 'format'), 'format', getFormat(below)) : []),
      ...(below.properties ?? []).flatMap(list),
      ...(below.definitions ? list(below.definitions) : []),
    ];
  };
  return list(item);
};

/** The format of texts, which may be one of several types. */
export const getFormat = ({ multipleTypes = [], format }: TreeItem): unknown =>
  [format, ...multipleTypes.map((each) => each.format)].find(Boolean);

/** What is said in the members of a record, and in the rows of its lists. */
export const listOwnStatements = (record: object, listing: Listing, place = ''): readonly Statement[] =>
  Object.entries(record).flatMap(([keyword, value]): readonly Statement[] => {
    if (!isStated(keyword, record)) return [];
    const at = joinPlace(place, keyword);
    if (isRows(value)) return value.flatMap((row) => listRowStatements(row, at, listing));
    const whole = state(at, keyword, withoutIds(value, listing.places));
    // Such as the options of a primary key.
    return isRow(value) ? [...whole, ...listRowStatements(value, at, listing)] : whole;
  });

/** A column that isn't required any more takes back that it was. */
const state = (place: string, keyword: string, value: unknown): readonly Statement[] => {
  if (isBlank(value)) return [];
  return [{ place, value: isSilent(keyword, value) ? undefined : value }];
};

/** A row's values are noted by its id in the model, which lasts, whatever a source or a person calls it. */
const listRowStatements = (
  row: Row,
  list: string,
  { idOf = String, isHeld = () => true, isOfModel = false, ...terms }: Listing,
): readonly Statement[] => {
  const place = joinPlace(list, idOf(row.id));
  const values = isHeld(row.id) ? Object.entries(omit(withoutGeneratedName(terms.target, row), ['id'])) : [];
  return [
    ...listRowMarks(row, terms).map((mark) => existence(joinPlace(list, mark))),
    ...values.flatMap(([keyword, value]) => {
      const at = joinPlace(place, keyword);
      return isOfModel ? existence(at) : state(at, keyword, describeRowValue(keyword, value, terms.places));
    }),
  ];
};

/** Says that there is something in this place, such as a row of a list. */
export const existence = (place: string): Statement => ({ place, value: place });

/** The name of an object in its source. */
export const describeName = (item: TreeItem): Statement => note('name', getObjectName(item, 'technical'));

/**
 * What a foreign key joins. The given function names its parent, and the fields at both ends.
 * @param isEarlier whether it is to be described as earlier versions have done
 */
export const describeEnds = (
  { parentCollection = '', childCollection = '', parentField, childField }: RelationshipRecord,
  nameOf: (owner: Id, field?: Id) => string,
  { isEarlier = false } = {},
): Statement => {
  const ends = [
    { owner: parentCollection, end: parentField },
    { owner: childCollection, end: childField },
  ].map(({ owner, end }) => getFieldPaths(end).map((path) => nameOf(owner, path.at(-1))));
  return existence(
    placeOf(`foreign key ${JSON.stringify([nameOf(parentCollection), ...(isEarlier ? [ends] : ends)])}`),
  );
};

export const joinPlace = (place: string, keyword: string): string => `${place} ${keyword}`;

/**
 * What tells that a source has a row: its name and its subject, or the subject alone. The two subjects differ, since
 * there may be two indexes of the same columns.
 */
const listRowMarks = (row: Row, terms: Terms): readonly string[] => {
  const name = getGivenName(terms.target, row);
  const subject = printSubject(row, terms);
  return name === undefined ? [subject] : [name, markOfNamed(subject)];
};

export const markOfNamed = (subject: string): string => `/ ${subject}`;

export const printSubject = (row: Row, terms: Terms): string => JSON.stringify(describeSubject(row, terms));

/** The same, however a server writes the expression. */
export const printPlainSubject = (row: Row, terms: Terms): string =>
  JSON.stringify(
    mapValues(describeSubject(row, terms), (value) => (typeof value === 'string' ? toServerExpression(value) : value)),
  );

/**
 * What a row is about: the fields of a key or an index, the expression of a check. People add options to a row, such as a
 * fill factor, by which it doesn't become another one.
 */
export const describeSubject = (row: Row, { target, places }: Terms): Values => {
  const { notes } = getTextKeywords(target);
  const ofName = findNameKeyword(target, row);
  const values = Object.entries(row).filter(
    ([keyword, value]) => keyword !== 'id' && keyword !== ofName && !isBlank(value) && typeof value !== 'boolean',
  );
  const ofSubject = values.filter(([keyword]) => /(?:key|expr|expression|clause)$/i.test(keyword));
  const withoutNotes = values.filter(([keyword]) => !notes.has(keyword));
  // A plugin may let people write an expression where others have notes. It comes before what they note on it.
  const described = [ofSubject, withoutNotes].find(({ length }) => length > 0) ?? values.slice(0, 1);
  return Object.fromEntries(described.map(([keyword, value]) => [keyword, describeRowValue(keyword, value, places)]));
};

export const describeRowValue = (keyword: string, value: unknown, places: Places): unknown =>
  typeof value === 'string' && /expression/i.test(keyword) ? toPlainExpression(value) : withoutIds(value, places);

/** The name of a row in its source. An index without one has got a name when it was read. */
export const getGivenName = (target: TargetConfigs, row: Row): string | undefined => {
  const name = getRowName(target, row);
  return name !== undefined && isDefaultIndexName(name) ? undefined : name;
};

export const withoutGeneratedName = (target: TargetConfigs, row: Row): Row =>
  getGivenName(target, row) === undefined ? (omit<Row>(row, [findNameKeyword(target, row) ?? '']) as Row) : row;

/** The value with fields named by their places, and without the ids of rows. */
export const withoutIds = (value: unknown, places: Places): unknown => {
  if (typeof value === 'string') return places.get(value) ?? value;
  if (Array.isArray(value)) return value.map((entry) => withoutIds(entry, places));
  if (!isRecord(value)) return value;
  // A source that names a field by a text says no more than that. Which field it is, the model knows.
  const linkKeys = typeof value['name'] === 'string' ? ['id', 'keyId', 'path'] : ['id'];
  return Object.fromEntries(
    Object.entries(omit<Values>(value, linkKeys)).map(([key, member]) => [key, withoutIds(member, places)]),
  );
};

/** The type with all that belongs to it: `VARCHAR(20)` is one statement. */
export const describeType = (target: TargetConfigs, item: TreeItem): unknown => {
  if (isReference(item)) return item.$ref ?? item.refType;
  // What a source doesn't say is the size of any new field.
  const stated = item._hasNoSize ? { ...item, ...getTypeSizes(target, typeOf(item)) } : item;
  const values = Object.entries(pick(stated, getTypeKeywords(target, item)));
  const alternatives = item.multipleTypes?.map((each) => describeType(target, each));
  return Object.fromEntries([
    ...values.filter(([keyword, value]) => keyword !== 'multipleTypes' && !isSilent(keyword, value)),
    ...(alternatives ? [['multipleTypes', alternatives]] : []),
  ]);
};

/** What a source says of the type of an item that it has in this place. */
export const stateType = (target: TargetConfigs, item: TreeItem, place: string): Statement => ({
  place: joinPlace(place, 'type'),
  value: describeType(target, item),
});

/** That documents have given a field its kind of number. People may have chosen the same before. */
export const noteOfGiven = (place: string, { mode }: TreeItem): Statement => ({
  place: joinPlace(place, 'given mode'),
  value: mode,
});

export const getTypeKeywords = (target: TargetConfigs, item: TreeItem): readonly string[] => [
  ...typeKeys,
  'multipleTypes',
  ...(isReference(item) ? shownThroughKeys : Object.keys(getTypeSizes(target, typeOf(item)))),
];

/** The fields of a primary key are one statement, too. */
export const describeKey = (item: TreeItem, places: Places): readonly string[] =>
  listFields(item).flatMap(({ id, primaryKey }) => (primaryKey ? (places.get(id) ?? id) : []));

export const keyMarks: ReadonlySet<string> = new Set(['primaryKey', 'compositePrimaryKey']);

/** An empty value, and one that everything has that is read, says nothing. */
export const isSilent = (keyword: string, value: unknown): boolean =>
  isBlank(value) || value === keysOfDefault.has(keyword);

/** Everything that is read is activated and open by default. */
export const keysOfDefault: ReadonlySet<string> = new Set(['isActivated', 'additionalProperties']);

/** Whether the property is one that a source says something of, and not a part of the item's shape, name or type. */
export const isStated = (keyword: string, record: object): boolean =>
  !unstated.has(keyword) && !(keyMarks.has(keyword) && !Array.isArray(ownValue(record as Values, keyword)));

const unstated: ReadonlySet<string> = new Set([
  ...'id name collectionName modelName code properties definitions sources quorvelanMeta error compositeKey sample examples'.split(
    ' ',
  ),
  ...'arrayItem subschema choice conditional isPatternField multipleParentType collectionIds viewOn'.split(' '),
  ...'normalizationSourceFieldId _fallbackType _hasNoSize multipleTypes definitionRefs displayName parentField childField'.split(
    ' ',
  ),
  ...typeKeys,
  ...shownThroughKeys,
  ...placeKeys,
  ...relationshipLinkKeys,
]);
