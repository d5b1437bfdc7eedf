import { memoize } from '../../common/memoize.ts';
import { listOptionValues } from '../../config/descriptors/search.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { omit, ownValue } from '../../model/objects.ts';
import { getDefaultType, getParentType, isArray, isComplexType, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getJsonTypeName, isJsonRootType, type JsonKind } from '../fieldTypes/jsonTypes.ts';
import { typesWithTimeZone } from './timeZones.ts';
import { findItemTypeByDescriptor } from './typeDescriptors.ts';

export interface FoundType {
  readonly type: string;
  readonly mode?: string;
  readonly subtype?: string;
  /** Further properties that belong to the type: the format of a text, for example. */
  readonly values?: Readonly<Record<string, unknown>>;
}

export interface TypeMapping {
  readonly from: TargetConfigs;
  readonly to: TargetConfigs;
  /**
   * Whether documents and arrays become entities afterwards. They then keep their types, even if the target has none
   * for them.
   */
  readonly normalization?: boolean;
  /** For each family, whether its fields get the family's own type where the target has that beside a default one. */
  readonly keepParentTypeConfig?: Readonly<Record<string, boolean>>;
}

interface TypeSearch extends TypeMapping {
  readonly field: Field;
  /** Whether the new target may use a type for the field. */
  readonly isUsable: (type: string) => boolean;
}

/**
 * Finds the type of a field in another target: by its names, by the descriptions that both targets have of their types,
 * or by its family.
 */
export const findType = (search: TypeSearch): FoundType => {
  const { from, to, field, isUsable, normalization } = search;
  const isAllowed = (type: string): boolean => Object.hasOwn(to.fieldConfiguration.options, type) && isUsable(type);
  const findByFirstName = (names: readonly unknown[]): FoundType | undefined =>
    names.reduce<FoundType | undefined>(
      (found, name) => found ?? (typeof name === 'string' && name ? findTypeByName(to, name, isAllowed) : undefined),
      undefined,
    );
  // A text that holds JSON gets the type of its content, unless the other target has such texts, too.
  const held = getHeldType(from, field);
  const isText = held === typeOf(field) || getHeldType(to, field) === held;
  // Texts with UUIDs are recognised by their format.
  const uuid = field.format === 'uuid' && 'uuid';
  const names = isText ? [uuid, field.mode, field.subtype, field.synonym, field.childType] : [];
  // Under its other names, the type has no time zone.
  const withTimeZone = field.hasTimeZone === true ? typesWithTimeZone : [];
  const [zoned] = withTimeZone.flatMap((name) => findNamesake(to, name, isAllowed) ?? []);
  const named = zoned ?? findByFirstName(names);
  if (named && (named.mode || getModes(to, named.type).length === 0)) return named;

  // The description is more precise where a name fits a type with very different modes: "numeric" says nothing about
  // decimals.
  const levels = { from: from.fieldConfiguration, to: to.fieldConfiguration };
  const described = isText ? findItemTypeByDescriptor({ ...levels, item: field }) : undefined;
  const describedType = described?.['childType'] ?? described?.['type'];
  const saysMore = !named || (describedType === named.type && !getModes(to, named.type).includes(field.mode ?? ''));
  if (saysMore && typeof describedType === 'string' && isAllowed(describedType)) {
    return { type: describedType, values: omit(described ?? {}, ['type', 'childType']) };
  }
  // A decimal would otherwise get any mode of its family, even one for whole numbers, where the target only has a rarer
  // name for it.
  const otherNames = isText ? (ownValue(synonyms, field.mode ?? '') ?? []) : [];
  const namesake = named ?? findByFirstName(otherNames);
  if (namesake) return namesake;

  const relative = findRelatives(search, held).find(isAllowed);
  if (!isComplexType(from, held) || (relative && !isJsonRootType(to, relative))) {
    const type = relative ?? getDefaultType(to);
    // The fixed mode would only hold one byte if there is no length.
    const mode = field.length ? undefined : getModes(to, type).find((name) => name === `var${held}`);
    return { type, ...(mode && { mode }) };
  }
  const isList = isArray(from, held);
  if (normalization) return { type: isList ? 'array' : 'document' };
  return findJsonHolder(to, isList ? 'array' : 'object', isAllowed) ?? { type: getDefaultType(to) };
};

/** A target without documents or arrays may keep them as JSON. */
const findJsonHolder = (
  to: TargetConfigs,
  kind: JsonKind,
  isAllowed: (type: string) => boolean,
): FoundType | undefined => {
  const { jsonTypes, subtypes } = to.fieldConfiguration.parentChildMap;
  const type = jsonTypes.jsonRootTypes.find(isAllowed);
  const fitting = Object.entries(subtypes[type ?? ''] ?? {}).find(
    ([, { parentType = '' }]) => getJsonTypeName(to, parentType) === kind,
  );
  return type === undefined ? undefined : { type, subtype: fitting?.[0] };
};

/** The modes of a type: those that it implies, and those that can be chosen. */
export const getModes = ({ fieldConfiguration }: TargetConfigs, type: string): readonly string[] =>
  generateTypeToModeHashMap(fieldConfiguration).get(type) ?? [];

const generateTypeToModeHashMap = memoize(
  ({ parentChildMap, structure }: TargetConfigs['fieldConfiguration']): ReadonlyMap<string, readonly string[]> => {
    const types = new Set([...Object.keys(structure), ...Object.keys(parentChildMap.modeMap)]);
    const modesOf = (type: string): readonly string[] => {
      const offered = listOptionValues(structure[type]?.find(({ fieldKeyword }) => fieldKeyword === 'mode'));
      return [...new Set([...Object.keys(parentChildMap.modeMap[type] ?? {}), ...offered])].filter(Boolean);
    };

    return new Map([...types].map((type) => [type, modesOf(type)]));
  },
);

/** The type with this name, or the one that has it as a mode. */
export const findTypeByName = (
  to: TargetConfigs,
  name: string,
  isAllowed: (type: string) => boolean,
): FoundType | undefined => {
  for (const candidate of [name, ...listSynonyms(name)]) {
    const found = findNamesake(to, candidate, isAllowed);
    if (found) return found;
  }
  return undefined;
};

const findNamesake = (to: TargetConfigs, name: string, isAllowed: (type: string) => boolean): FoundType | undefined => {
  if (isAllowed(name)) return { type: name };
  const modes = [...generateTypeToModeHashMap(to.fieldConfiguration)];
  const found = modes.find(([type, names]) => names.includes(name) && isAllowed(type));
  return found && { type: found[0], mode: name };
};

const listSynonyms = (name: string): readonly string[] =>
  Object.keys(synonyms).filter((synonym) => synonyms[synonym]?.includes(name));

const synonyms: Readonly<Record<string, readonly string[]>> = {
  decimal: ['dec', 'decimal128'],
  integer: ['int'],
  varbinary: ['blob', 'longblob'],
  binary: ['blob', 'longblob', 'varbinary'],
  uuid: ['uniqueidentifier'],
  uniqueidentifier: ['uuid'],
  geopoint: ['point'],
  point: ['geopoint'],
  geometry: ['geopoint', 'geoshape'],
  timestamp: [
    'ts',
    'timestamp_ntz',
    'timestamp_ltz',
    'timestamp_tz',
    'timestampntz',
    'timestampltz',
    'timestamptz',
    'timestamp without time zone',
    'timestamp with time zone',
    'timestamp with local time zone',
  ],
};

/** The type of a field's content: the subtype may say that a text holds JSON, and of which type. */
export const getHeldType = ({ fieldConfiguration }: TargetConfigs, field: TreeItem | undefined): string => {
  const type = typeOf(field);
  const subtype = field?.subtype;
  const subtypes = fieldConfiguration.parentChildMap.subtypes[type];

  return (typeof subtype === 'string' ? subtypes?.[subtype]?.parentType : undefined) ?? type;
};

/** The same type, its family's type in the other target, and other types of that family. */
const findRelatives = ({ from, to, field, keepParentTypeConfig = {} }: TypeSearch, type: string): readonly string[] => {
  const name = getJsonTypeName(from, type);
  const family = families[name] ?? getParentType(from, name);
  const { defaults, parentTo } = to.fieldConfiguration.parentChildMap;
  const listTypes = (each: string) => {
    const ofFamily = keepParentTypeConfig[each] ? [each, defaults[each]] : [defaults[each], each];
    return [...ofFamily, ...(parentTo[each] ?? [])];
  };
  // The other target may have a name of its own for what these names stand for: bytes, for a blob.
  const related = listSynonyms(field.mode ?? name).map((synonym) => getParentType(from, synonym));

  return [
    name === family ? undefined : name,
    ...related.flatMap(listTypes),
    ...listTypes(family),
    // With a mode, the synonyms may be wrong: a blob may hold characters.
    ...(field.mode ? [] : listSynonyms(name)),
    getParentType(to, family),
  ].filter((relative) => relative !== undefined);
};

/** The names that targets have for the families of JSON's types. */
const families: Readonly<Record<string, string>> = { object: 'document', number: 'numeric', integer: 'numeric' };
