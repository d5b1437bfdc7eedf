import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdMap, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, isRecord, omit, ownValue, pick, setOrRemove, textOrEmpty } from '../../model/objects.ts';
import { isNameKey, placeKeys, relationshipLinkKeys } from '../../model/propertyRoles.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getTypeSizes } from '../../modelling/typeMapping/sizes.ts';
import type { ModelParts } from '../reading/reader.ts';
import { sqlDialects } from '../sql/dialectNames.ts';
import { getShownContent } from './derivedEntities.ts';
import { getRelationshipKey } from './joinRelationships.ts';
import { asModel } from './openReferences.ts';
import { isRows, type Row } from './pairIds.ts';
import { startPairing } from './pairRows.ts';
import type { PartnerSearch } from './partnersInPlace.ts';
import { isSameText } from './plainExpression.ts';
import {
  describeKey,
  describeType,
  getGivenName,
  getTypeKeywords,
  isSilent,
  keyMarks,
  listPlaces,
  printPlainSubject,
  withoutIds,
} from './statements.ts';
import { listUnshared, pairWithTold } from './toldFields.ts';

// A script can't say everything, and says much in other words: `NUMBER(38,0)` for `int`, `([Points]>=(0))`, no sort keys.
// So it is compared with what the model itself says in that dialect. Where both are the same, what was read takes over
// the model's own values, and the merge only meets what is new.

/** The model's record, what the model itself says of it in the words of the file, and what the file says. */
interface Versions<Own, Read> {
  readonly own: Own;
  readonly told: Own;
  readonly read: Read;
}

interface Comparison {
  readonly target: TargetConfigs;
  /** The places of everything that was read or told, by id. */
  readonly places: Map<Id, string>;
  /** The model's ids for read ones. */
  readonly idMap: Record<Id, Id>;
  /** What the model has and the dialect can't say. */
  readonly untoldIds: Set<Id>;
}

/** The ids of the model's definitions that those of the file are merged with. */
export interface Successors {
  readonly successors: ReadonlyMap<Id, Id | undefined>;
}

export interface ToldWords {
  /** The read field with the model's values where the model itself would say the same. */
  readonly takeOverField: (own: Field, read: Field) => Field;
  /** Whether the model itself says that there is such a field. */
  readonly isTold: (read: Field) => boolean;
  readonly lostNames: readonly string[];
}

export interface OwnWords {
  /** Whether a script of the model would have the read type, too, though the model has none like it. */
  readonly isTypeAdded: (type: Definition) => boolean;
  /**
   * The read object with the model's values where the model itself would say the same.
   * @param findPartners finds the model's field for each read one
   */
  readonly takeOver: <Item extends TreeItem>(
    own: TreeItem,
    read: Item,
    findPartners: () => ReadonlyMap<Id, Field>,
  ) => Item;
  /**
   * For files of nested fields: the references to schemas that the model doesn't share, or shares otherwise.
   * @param nameFields gives the read object with the model's names
   */
  readonly listUnshared: (
    own: TreeItem,
    nameFields: () => TreeItem,
    known: Successors & { readonly file: Model },
  ) => readonly IdPath[] | undefined;
  /** For such files: what the model itself would say of the fields, in its own places, and what the file has lost of that. */
  readonly listTold: (
    own: TreeItem,
    read: TreeItem,
    known: Successors & Pick<PartnerSearch, 'digest' | 'places' | 'movedFields'>,
  ) => ToldWords | undefined;
  /** The same for a relationship, with the ids of the model. */
  readonly takeOverKey: (own: RelationshipRecord, read: RelationshipRecord) => RelationshipRecord;
  /** Whether the model itself says that there is this key. */
  readonly isKeyTold: (key: RelationshipRecord) => boolean;
  /** Whether it says so although it has none like this. */
  readonly isKeyAdded: (key: RelationshipRecord) => boolean;
}

/** Compares what was read with what the model says in the same words. */
export const createOwnWords = (
  { target, model, ...noting }: ModelOfTarget & Pick<Comparison, 'idMap' | 'untoldIds'>,
  told: ModelParts,
  read: ModelParts,
): OwnWords => {
  const places = new Map([...listAllPlaces(told), ...listAllPlaces(read)]);
  const comparison: Comparison = { target, places, ...noting };
  const byPlace = new Map(listObjects(told).map(([kind, item]) => [`${kind} ${getPlaceOf(told, item)}`, item]));
  // They have no containers, and no words for much of a model, such as alternatives.
  const isOfSchemas = !told.buckets;
  const findTold = (kind: string, own: TreeItem): TreeItem | undefined => {
    const spellings = isOfSchemas
      ? [getConstantName(own)]
      : schemasOfNameless.map((schema) => schema + getPlaceOf(model, own));
    return spellings.flatMap((place) => byPlace.get(`${kind} ${place}`) ?? [])[0];
  };
  const toldItems = new Map<Id, TreeItem>();
  const toldIds: Record<Id, Id> = {};
  for (const [kind, own] of listObjects({ ...model, definitions: model.definitions?.properties })) {
    const item = findTold(kind, own);
    if (!item) {
      comparison.untoldIds.add(own.id);
      continue;
    }
    toldItems.set(own.id, item);
    toldIds[item.id] = own.id;
    const fields = new Map(
      [nameInSmallLetters, getNameInDatabase].flatMap(
        (nameOf) => item.properties?.map((field) => [nameOf(field), field] as const) ?? [],
      ),
    );
    for (const field of getShownContent(model, own).properties ?? []) {
      const same = fields.get(getNameInDatabase(field)) ?? fields.get(nameInSmallLetters(field));
      if (!same) comparison.untoldIds.add(field.id);
      else toldIds[same.id] = field.id;
      if (same) places.set(field.id, places.get(same.id) ?? '');
    }
  }
  const toldModel = asModel(model, told);
  const createSameCheck =
    ({ successors }: Successors) =>
    (one: TreeItem, other: TreeItem): boolean =>
      Object.hasOwn(toldIds, one.id) && successors.get(other.id) === toldIds[one.id];
  const toOwn = (id: unknown): string => toldIds[String(id)] ?? String(id);
  const ownKeys = new Set(model.relationships?.map((each) => getRelationshipKey(each)));
  const keys = new Map((told.relationships ?? []).map((each) => [getRelationshipKey(each, toOwn), each]));
  return {
    isTypeAdded: (type) => {
      const same = isOfSchemas ? undefined : byPlace.get(`type ${getPlaceOf(read, type)}`);
      return same !== undefined && !Object.hasOwn(toldIds, same.id) && isSame(comparison, same, type);
    },
    listUnshared: (own, nameFields, { file, ...known }) => {
      const item = toldItems.get(own.id);
      if (!item || !isOfSchemas) return undefined;
      const files = { told: { item, file: toldModel }, read: { item: nameFields(), file } };
      return listUnshared(files, createSameCheck(known));
    },
    takeOver: (own, item, findPartners) => {
      const toldItem = toldItems.get(own.id);
      if (!toldItem) return item;
      const versions = { own, told: toldItem, read: item };
      // Their fields are compared where the model has them.
      if (isOfSchemas) return takeOverValues(comparison, versions) as typeof item;
      const isType = indexById(model.definitions?.properties).has(own.id);
      return isType
        ? (takeOverField(comparison, versions as Versions<Field, Field>) as TreeItem as typeof item)
        : takeOverItem(comparison, versions, { toldIds, findPartners });
    },
    listTold: (own, named, known) => {
      const item = toldItems.get(own.id);
      if (!item || !isOfSchemas) return undefined;
      const files = { told: { item, file: toldModel }, read: { item: named, file: asModel(model, read) } };
      const { toldOf, lostNames } = pairWithTold(files, { ...known, isSame: createSameCheck(known) });
      const takeOver = (field: Field, readField: Field): Field => {
        const same = toldOf.get(readField.id);
        if (!same) return readField;
        const told = withoutFields(isReference(readField) ? same.reference : same.content);
        const taken = takeOverField(comparison, { own: field, told, read: withoutFields(readField) });
        return { ...taken, ...pick(readField, ['properties']) } as Field;
      };
      return { takeOverField: takeOver, isTold: ({ id }) => toldOf.has(id), lostNames };
    },
    takeOverKey: (own, key) => {
      const toldKey = keys.get(getRelationshipKey(own));
      return toldKey ? (takeOverValues(comparison, { own, told: toldKey, read: key }) as RelationshipRecord) : key;
    },
    isKeyTold: (key) => keys.has(getRelationshipKey(key)),
    isKeyAdded: (key) => keys.has(getRelationshipKey(key)) && !ownKeys.has(getRelationshipKey(key)),
  };
};

const withoutFields = <Item extends TreeItem>(item: Item): Item => omit<TreeItem>(item, ['properties']) as Item;

/** Scripts name the schema of what has none in the model, or their reader does. */
const schemasOfNameless = [
  '',
  ...sqlDialects.flatMap(({ defaultSchemaName: name }) => (name ? `${name.toLowerCase()}.` : [])),
];

/** A definition is a constant in a program. */
const getConstantName = (item: TreeItem): string => nameInSmallLetters(item).replace(/[^\p{ID_Continue}$]+/gu, '_');

const listObjects = ({ buckets = [], collections = [], views = [], definitions = [] }: Partial<ModelParts>) => [
  ...buckets.map((item) => ['schema', item as TreeItem] as const),
  ...[...collections, ...views].map((item) => ['table', item as TreeItem] as const),
  ...definitions.map((item) => ['type', item as TreeItem] as const),
];

const getPlaceOf = ({ buckets }: Pick<ModelParts, 'buckets'>, item: TreeItem): string => {
  const container = indexById(buckets).get(item.bucketId ?? '');
  return [...(container ? [container] : []), item].map(nameInSmallLetters).join('.');
};

const listAllPlaces = (parts: ModelParts): readonly (readonly [Id, string])[] =>
  listObjects(parts).flatMap(([kind, item]) => {
    const above = `${kind} ${getPlaceOf(parts, item)}`;
    return [...listPlaces(item)].map(([id, place]) => [id, above + place] as const);
  });

const takeOverItem = <Item extends TreeItem>(
  comparison: Comparison,
  { own, told, read }: Versions<TreeItem, Item>,
  {
    toldIds,
    findPartners,
  }: { readonly toldIds: Readonly<Record<Id, Id>>; readonly findPartners: () => ReadonlyMap<Id, Field> },
): Item => {
  const ofOwn = indexById(own.properties);
  const toOwn = ({ id }: Field): Field | undefined => ofOwn.get(toldIds[id] ?? '');
  const ofTold = new Map(told.properties?.map((field) => [toOwn(field), field]));
  // People exchange names, and the notes only know the old ones. What says the same as the model means its fields.
  const partners = isSame(comparison, told, read)
    ? new Map(read.properties?.map(({ id }, index) => [id, told.properties?.[index] && toOwn(told.properties[index])]))
    : findPartners();
  // A key is one statement, which several columns and lists repeat.
  const [key, keyRead] = [told, read].map((item) => describeKey(item, comparison.places));
  const untouched = isEqual(key, keyRead) ? [] : [...keyMarks, 'primaryKeyOptions'];
  // A view without fields in the model has those of its query in a script.
  const added = new Map(
    told.properties?.flatMap((field) => (toOwn(field) ? [] : [[nameInSmallLetters(field), field] as const])),
  );
  const properties = read.properties?.flatMap((field): readonly Field[] => {
    const partner = partners.get(field.id);
    const same = partner && ofTold.get(partner);
    if (!same) return !partner && isSame(comparison, added.get(nameInSmallLetters(field)), field) ? [] : [field];
    comparison.idMap[field.id] = partner.id;
    const taken = takeOverField(comparison, { own: partner, told: same, read: field });
    return [{ ...omit<Field>(taken, untouched), ...pick(field, untouched), id: partner.id } as Field];
  });
  const values = { ...omit(takeOverValues(comparison, { own, told, read }), untouched), ...pick(read, untouched) };
  const fieldIds = pick(comparison.idMap, read.properties?.map(({ id }) => id) ?? []) as IdMap;
  return { ...replaceIdsByMap(fieldIds, values), ...(properties && { properties }) } as Item;
};

const takeOverField = (comparison: Comparison, { own, told, read }: Versions<Field, Field>): Field => {
  const { target } = comparison;
  const values = takeOverValues(comparison, { own, told, read }) as Field;
  const [ofOwn = [], ofTold = [], ofRead = []] = [own, told, read].map((field) => getTypeKeywords(target, field));
  const { description } = read;
  // Columns of a shared definition have words of their own under another key.
  const isDescribed = isReference(own) && description && description !== told.description;
  const withOwnType = {
    ...omit<Field>(values, [...ofRead, '_hasNoSize', 'properties', ...(isDescribed ? ['description'] : [])]),
    ...pick(own, [...ofOwn, 'properties']),
    ...(isDescribed && { refDescription: description }),
  } as Field;
  const isContentSame = isSame(comparison, told.properties ?? [], read.properties ?? []);
  // A server tells the type that its expression gives a column.
  const isComputed = [told, read].every((field) => Object.keys(field).some((keyword) => /expression/i.test(keyword)));
  // Columns of views are described by names, which people change.
  const [shown, shownNow] = [own, read].map(({ refIdPath }) => refIdPath?.at(-1) ?? '');
  const isShownSame = Boolean(shown) && ownValue(comparison.idMap, shownNow ?? '') === shown;
  const isTypeSame = isComputed || isShownSame || isEqual(describeType(target, told), describeType(target, read));
  if (isContentSame && isTypeSame) return withOwnType;

  // `NVARCHAR(20)` is `VARCHAR(20)` elsewhere, and gets a new length without becoming a VARCHAR.
  const isNew = (keyword: string): boolean =>
    !isSame(comparison, getProperty(told, keyword), getProperty(read, keyword));
  const changed = [...new Set([...ofTold, ...ofRead])].filter(isNew);
  const sizes = getTypeSizes(target, typeOf(own));
  const isSized = !isReference(own) && !own.properties && changed.every((keyword) => keyword in sizes);
  return (isSized ? { ...omit<Field>(withOwnType, changed), ...pick(read, changed) } : values) as Field;
};

/** The values of a record, without those of its type and what is below it. */
const takeOverValues = (comparison: Comparison, { own, told, read }: Versions<object, object>): object => {
  const taken: Record<string, unknown> = { ...read };
  const ofType = new Set([own, told, read].flatMap((item) => getTypeKeywords(comparison.target, item as TreeItem)));
  for (const keyword of Object.keys({ ...own, ...told, ...read })) {
    if (notCompared.has(keyword) || ofType.has(keyword)) continue;
    const [ofOwn, ofTold, ofRead] = [own, told, read].map((record) => getProperty(record, keyword));
    const isRepeated =
      (isSilent(keyword, ofTold) && isSilent(keyword, ofRead)) ||
      (isNameKey(keyword) && textOrEmpty(ofTold).toLowerCase() === textOrEmpty(ofRead).toLowerCase()) ||
      isSameText(keyword, ofTold, ofRead) ||
      (isBlank(ofTold) && (isSpelledOut(keyword, ofRead) || isBlank(withoutSpelledOut(ofRead)))) ||
      isSame(comparison, ofTold, ofRead);
    if (isRepeated && isBlank(ofTold)) setOrRemove(taken, keyword, ofOwn);
    else if (isRows(ofRead)) {
      const [ownRows, toldRows] = [ofOwn, ofTold].map((rows) => (isRows(rows) ? rows : []));
      const rows = takeOverRows(comparison, { own: ownRows ?? [], told: toldRows ?? [], read: ofRead });
      setOrRemove(taken, keyword, rows.length > 0 ? rows : ofOwn);
    } else if (isRepeated) setOrRemove(taken, keyword, ofOwn);
  }
  return taken;
};

const notCompared: ReadonlySet<string> = new Set([
  ...'id properties definitions sources error definitionRefs collectionIds parentField childField'.split(' '),
  ...placeKeys,
  ...relationshipLinkKeys,
]);

const isSame = ({ places }: Comparison, one: unknown, other: unknown): boolean =>
  isEqual(withoutIds(one, places), withoutIds(other, places));

/** What a server adds to its scripts, though nobody has chosen it. */
const isSpelledOut = (keyword: string, value: unknown): boolean =>
  keyword === 'clustered' || keyword === 'ifNotExist' || (keyword === 'DISTSTYLE' && value === 'AUTO');

const withoutSpelledOut = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(withoutSpelledOut).filter((each) => !isBlank(each));
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).filter(([key, member]) => key !== 'id' && !isSpelledOut(key, member)),
  );
};

/** Rows that the dialect says in addition are none of the model. */
const takeOverRows = (
  comparison: Comparison,
  { own, told, read }: Versions<readonly Row[], readonly Row[]>,
): readonly Row[] => {
  const ofTold = matchRows(comparison, own, told);
  const ofRead = matchRows(comparison, told, read);
  const known = new Set(ofTold.values());
  for (const row of own) if (!known.has(row)) comparison.untoldIds.add(row.id);
  return read.flatMap((row): readonly Row[] => {
    const same = ofRead.get(row.id);
    const partner = same && ofTold.get(same.id);
    if (!partner) return same && isSame(comparison, same, row) ? [] : [row];
    comparison.idMap[row.id] = partner.id;
    return [{ ...takeOverValues(comparison, { own: partner, told: same, read: row }), id: partner.id }];
  });
};

/** Pairs rows by their names, or else by what they are about. */
const matchRows = (comparison: Comparison, own: readonly Row[], read: readonly Row[]): ReadonlyMap<Id, Row> => {
  const { partners, match } = startPairing(own, read);
  const nameOf = (row: Row): string | undefined => getGivenName(comparison.target, row)?.toLowerCase();
  const subjectOf = (row: Row): string => printPlainSubject(row, comparison);
  match(nameOf);
  // Two constraints about the same have different names.
  match(subjectOf, subjectOf, (one, other) => !nameOf(one) || !nameOf(other));
  return partners;
};
