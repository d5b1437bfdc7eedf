import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { listKeywords } from '../../config/levels/listKeywords.ts';
import { memoize, memoizeWith } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { IdPath } from '../../model/ids.ts';
import { isRecord } from '../../model/objects.ts';
import type { Holder } from './fieldRows.ts';

/** A kind of group whose fields are marked in diagrams: indexes, or the parts of a structured key. */
interface IndexAbbreviation {
  readonly abbr: string;
  readonly fieldKeyword: string;
  /** Whether all groups are numbered together, without separate numbers for each. */
  readonly erdIndexSimple: boolean;
}

/** The position of a field in an index: "I1.2" is the second key of the first one. */
export interface IndexMark {
  readonly text: string;
  /** Where the entity has the field, if it isn't the first use of a definition that has that. */
  readonly path?: IdPath;
}

/** Returns the positions of each field in the entity's indexes. */
export const getIndexMarks = memoizeWith(
  (entity: Holder, target: TargetConfigs): ReadonlyMap<unknown, readonly IndexMark[]> =>
    Map.groupBy(
      getIndexAbbreviations(target).flatMap((abbreviation) => markKeys(entity, abbreviation)),
      ({ keyId }) => keyId,
    ),
);

const getIndexAbbreviations = memoize((target: TargetConfigs): readonly IndexAbbreviation[] => {
  const ofEntities = target.collectionLevelConfigJSON.find(({ structure }) => structure[0]?.erdIndexAbbr)?.structure;
  const all = [...(ofEntities ?? []), ...Object.values(target.fieldConfiguration.structure).flat()].flatMap(readMark);
  const known = new Map(all.map((abbreviation) => [abbreviation.fieldKeyword, abbreviation]));

  // A plugin may leave out the marks for its indexes.
  return known.size > 0
    ? [...known.values()]
    : listKeywords.indexes.map((fieldKeyword) => ({ abbr: 'I', fieldKeyword, erdIndexSimple: false }));
});

const readMark = ({
  erdIndexAbbr,
  fieldKeyword,
  erdIndexSimple = false,
}: PropertyDescriptor): readonly IndexAbbreviation[] =>
  erdIndexAbbr && fieldKeyword ? [{ abbr: erdIndexAbbr, fieldKeyword, erdIndexSimple }] : [];

interface Key {
  readonly keyId?: unknown;
  readonly path?: IdPath;
}

const markKeys = (
  entity: Holder,
  { abbr, fieldKeyword, erdIndexSimple }: IndexAbbreviation,
): readonly (Key & IndexMark)[] => {
  const groups = getGroups(entity, fieldKeyword).map(getKeys);
  if (erdIndexSimple) return groups.flat().map((key, index) => ({ ...key, text: `${abbr}${index + 1}` }));

  return groups.flatMap((keys, group) =>
    keys.map((key, index) => ({
      ...key,
      text: keys.length > 1 ? `${abbr}${group + 1}.${index + 1}` : `${abbr}${group + 1}`,
    })),
  );
};

/** The structure of a key is stored in the field that is the key. */
const getGroups = (entity: Holder, fieldKeyword: string): readonly object[] => {
  const holder = [entity, ...(entity.properties ?? [])].find((item) =>
    Array.isArray((item as Readonly<Record<string, unknown>>)[fieldKeyword]),
  );
  const groups = (holder as Readonly<Record<string, unknown>> | undefined)?.[fieldKeyword];
  return Array.isArray(groups) ? groups.filter(isRecord) : [];
};

/** Some indexes have separate lists of keys for different purposes. */
const kinds = ['partitionKey', 'sortKey', 'nonKeyAttributes'];

const getKeys = (group: object): readonly Key[] =>
  Object.entries(group)
    .toSorted(([one], [other]) => kinds.indexOf(one) - kinds.indexOf(other))
    .flatMap(([, keys]): readonly unknown[] => (Array.isArray(keys) ? keys : []))
    .filter((key): key is Key => isRecord(key) && typeof key['keyId'] === 'string');
