import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isRows, type Row } from '../../formats/importing/pairIds.ts';
import {
  describeKey,
  describeName,
  describeRowValue,
  getPlaceKey,
  getTypeKeywords,
  isSilent,
  isStated,
  joinPlace,
  keyMarks,
  listOwnStatements,
  stateType,
  withoutIds,
  type Places,
} from '../../formats/importing/statements.ts';
import { note } from '../../formats/reading/objectNotes.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { getProperty, isBlank, listRows, pick } from '../../model/objects.ts';
import { contentKeys, nameKeys } from '../../model/propertyRoles.ts';
import type { Statement } from '../../model/sourceDigest.ts';
import { findFieldById } from '../../modelling/fieldIndex.ts';
import { isLostPart } from '../../modelling/keys/lostParts.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { isDefaultRelationshipName } from '../../modelling/relationships/relationshipName.ts';
import type { PlaceInSource } from './placesInSource.ts';
import type { ReadByBoth, Told } from './readByBoth.ts';

/** What is needed to restore an object, and what is in it. */
export interface Restoring {
  readonly target: TargetConfigs;
  readonly read: ReadByBoth;
  readonly told: Told;
  /** The object as each side has it, or nothing where it was deleted. */
  readonly objects: readonly (TreeItem | undefined)[];
  readonly places: ReadonlyMap<Id, PlaceInSource>;
  readonly names: Places;
}

/** An object or a field, as the common version has it, and as each side has it that hasn't deleted it. */
interface Item {
  readonly id: Id;
  readonly known: TreeItem | undefined;
  readonly now: readonly TreeItem[];
}

/** All that an item has beside its content, as the source has it. */
export const restoreValues = (restoring: Restoring, item: Item): Readonly<Record<string, unknown>> => {
  const { id, known, now } = item;
  const { places, names } = restoring;
  const { path = '' } = places.get(id) ?? {};
  const { groups, usual, typed } = chooseGroups(restoring, item);
  const restore = (keyword: string): unknown => {
    const group = groups.find(({ keywords }) => keywords.includes(keyword));
    if (group) return getProperty(group.version, keyword);
    const [before, ...values] = [known, ...now].map((version) => getProperty(version, keyword));
    // Each side may have read other documents, and nobody has written their values.
    const isSampled = keyword === 'sample' && values.every((value) => value !== undefined && value !== before);
    if (isSampled) return getProperty(typed, keyword);
    // A source says nothing of these.
    if (keyword !== noteOnReference && usual && !isStated(keyword, usual)) return getProperty(usual, keyword);

    const versions = { isKnown: known !== undefined, before, now: values };
    if ([before, ...values].some(isRows)) return restoreRows(restoring, versions, { path, keyword });
    const describe = (value: unknown) => ({ place: joinPlace(path, keyword), value: withoutIds(value, names) });
    return restoreValue(restoring, versions, { keyword, describe });
  };
  return restoreAll([...(known ? [known] : []), ...now], restore);
};

interface Group {
  readonly keywords: readonly string[];
  /** The version that has these as the source does. */
  readonly version: TreeItem | undefined;
}

/** A source tells some properties together, such as a type with its length. So all of them come from one version. */
const chooseGroups = (
  restoring: Restoring,
  { id, known, now }: Item,
): {
  readonly groups: readonly Group[];
  readonly usual: TreeItem | undefined;
  readonly typed: TreeItem | undefined;
} => {
  const { target, places, names, objects } = restoring;
  const field = places.get(id);
  const path = field?.path ?? '';
  const chooseBy = (keywords: readonly string[], isTold: (version: TreeItem, hasSaid: Told['hasSaid']) => boolean) =>
    choose(restoring, { isKnown: known !== undefined, before: known, now }, isTold, (version) =>
      pick(version, keywords),
    );

  const named = chooseBy(nameKeys, (version, hasSaid) =>
    field
      ? field.isNoted && path.endsWith(`/${getPlaceKey(version as Field)}`)
      : hasSaid(describeName(version)) || (!known && isDefaultRelationshipName(version.name ?? '')),
  );
  const ofType = [...(known ? [known] : []), ...now]
    .flatMap((version) => getTypeKeywords(target, version))
    .filter((keyword) => keyword !== noteOnReference);
  const typed = chooseBy(ofType, (version, hasSaid) => hasSaid(stateType(target, version, path)));
  const placed = chooseBy(['bucketId'], (version, hasSaid) => hasSaid(describeContainer(restoring, version)));
  const usual = known ?? named ?? typed ?? now[0];
  // The fields of a primary key are one statement on the whole object.
  const hasKey = (object: TreeItem | undefined, version: TreeItem, hasSaid: Told['hasSaid']): boolean =>
    object !== undefined &&
    findFieldById(object, id) === version &&
    hasSaid(note('primary key', describeKey(object, names)));
  const keyed = chooseBy([...keyMarks], (version, hasSaid) =>
    objects.some((object) => hasKey(object, version, hasSaid)),
  );
  const groups = [
    { keywords: nameKeys, version: named ?? (field && ({ id, name: nameUnknown(id) } as TreeItem)) },
    { keywords: ofType, version: typed },
    { keywords: ['bucketId'], version: placed },
    { keywords: field ? [...keyMarks] : [], version: keyed ?? usual },
    { keywords: contentKeys, version: undefined },
  ];
  return { groups, usual, typed };
};

interface Versions<Value> {
  /** Whether the common version has the item that this is about. Then only what is said anew changes it. */
  readonly isKnown: boolean;
  readonly before: Value | undefined;
  /** As each side has it that still has the item. */
  readonly now: readonly Value[];
}

/**
 * The version that nobody has edited: what both have alike, or else what the source has told both. Without any, each has
 * edited it, and nothing is common.
 */
const choose = <Value>(
  { told }: Restoring,
  { isKnown, before, now }: Versions<Value>,
  isTold: (value: Value, hasSaid: Told['hasSaid']) => boolean,
  getValue: (value: Value) => unknown = (value) => value,
): Value | undefined => {
  const [first, second] = now.map(getValue);
  if (now.length > 1 && isEqual(first, second)) return now[0];
  return now.find((value) => isTold(value, isKnown ? told.hasSaidAnew : told.hasSaid)) ?? before;
};

/** If each side has renamed or deleted a field, nobody knows its name. Queries still need one. */
const nameUnknown = (id: Id): string => `n${id.replaceAll('-', '')}`;

/** No source says this of a reference, although it belongs to its type. */
const noteOnReference = 'refDescription';

const restoreAll = (
  versions: readonly object[],
  restore: (keyword: string) => unknown,
): Readonly<Record<string, unknown>> =>
  Object.fromEntries(
    [...new Set(versions.flatMap((version) => Object.keys(version)))].flatMap((keyword) => {
      const value = restore(keyword);
      return value === undefined ? [] : [[keyword, value]];
    }),
  );

const describeContainer = ({ read: { base, sides } }: Restoring, { bucketId = '' }: TreeItem): Statement => {
  const [container] = [base, ...sides].flatMap(({ buckets }) => indexById(buckets).get(bucketId) ?? []);
  return note('schema', container ? getObjectName(container, 'technical') : '');
};

/** A value that a source can give. Where it says nothing, the side has left it alone that has nothing either. */
const restoreValue = (
  restoring: Restoring,
  versions: Versions<unknown>,
  { keyword, describe }: { readonly keyword: string; readonly describe: (value: unknown) => Statement },
): unknown =>
  choose(restoring, versions, (value, hasSaid) => !isBlank(value) && hasSaid(describe(value))) ??
  (versions.isKnown ? undefined : versions.now.find((value) => value !== undefined && isSilent(keyword, value)));

/** The rows of a list, such as indexes and checks. */
const restoreRows = (
  restoring: Restoring,
  { before, now }: Versions<unknown>,
  { path, keyword }: { readonly path: string; readonly keyword: string },
): readonly Row[] | undefined => {
  const { target, told, names, read } = restoring;
  const [known = [], ...lists] = [before, ...now].map((list) => listRows(list) as readonly Row[]);
  const describe = (id: Id, member: string, value: unknown): Statement => ({
    place: joinPlace(joinPlace(joinPlace(path, keyword), id), member),
    value: describeRowValue(member, value, names),
  });
  // Where a person has deleted it, its name and what it is about are still noted. A person's own row may be about the same.
  const isDeleted = (row: Row): boolean =>
    listOwnStatements({ [keyword]: [row] }, { target, places: names, isHeld: () => false }, path).some(({ place }) =>
      told.hasToldOf(place),
    ) && Object.entries(row).some(([member, value]) => told.isNoted(describe(row.id, member, value)));
  const rows = [...new Set([...known, ...lists.flat()].map(({ id }) => id))].flatMap((id): readonly Row[] => {
    const own = indexById(known).get(id);
    const versions = lists.flatMap((list) => indexById(list).get(id) ?? []);
    if (!own && versions.length < read.sides.length && !versions.some(isDeleted)) return [];
    const restore = (member: string): unknown => {
      const values = versions.map((row) => row[member]);
      return restoreValue(
        restoring,
        { isKnown: own !== undefined, before: own?.[member], now: [...values, ...withoutLosses(values)] },
        { keyword: member, describe: (value) => describe(id, member, value) },
      );
    };
    return [{ ...restoreAll([...(own ? [own] : []), ...versions], restore), id }];
  });
  return rows.length > 0 ? rows : undefined;
};

/** Each side may have deleted another column of an index. */
const withoutLosses = ([list, others]: readonly unknown[]): readonly unknown[] =>
  Array.isArray(list) && Array.isArray(others)
    ? [list.map((part: unknown, index) => (isLostPart(part) && (others[index] as unknown)) || part)]
    : [];
