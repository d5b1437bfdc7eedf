import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { omit, pick } from '../../model/objects.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { getDefaultType, getParentType, isTechnicalType, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getFieldByType } from '../items/newFields.ts';
import { findItemTypeByDescriptor } from './typeDescriptors.ts';

export interface TargetChange {
  readonly from: TargetConfigs;
  readonly to: TargetConfigs;
  /** Whether the new target may use a type for a field. */
  readonly checkTypeAllowed?: (field: Field, path: IdPath, type: string) => boolean;
}

/** Fields of one target as another one has them, at every depth. */
export const convertFieldTypes = (
  change: TargetChange,
  fields: readonly Field[] | undefined,
  path: IdPath = [],
): readonly Field[] => mapProperties(fields, (field, place) => convertFieldType(change, field, place.path), { path });

/** One field with a type of the other target, and the properties that this type has there. Its children stay. */
export const convertFieldType = (change: TargetChange, field: Field, path: IdPath = []): Field => {
  const { to } = change;
  const type = typeOf(field);
  if (isTechnicalType(type) || isTechnicalType(field.type)) return field;

  const found = findType(change, field, path);
  const created = getFieldByType({ target: to, type: found.type });
  const properties = getConfigStructureByItemAndCategory({ target: to, item: created, category: 'field' });
  const keywords = properties.flatMap(({ fieldKeyword }) => fieldKeyword ?? []);
  const converted: Field = {
    ...omit(created, ['name']),
    ...omit(pick(field, [...keywords, ...keptKeys]), typeKeys),
    ...found.values,
    type: created.type,
    id: field.id,
  };

  return withSubtype(
    to,
    withMode({ target: to, field: converted, mode: found.mode ?? field.mode, oldType: type }),
    field,
  );
};

interface FoundType {
  readonly type: string;
  readonly mode?: string;
  readonly values?: Readonly<Record<string, unknown>>;
}

/** By the names that the field's type has, then by what both targets say about it, then by its family. */
const findType = (change: TargetChange, field: Field, path: IdPath): FoundType => {
  const { from, to, checkTypeAllowed = () => true } = change;
  const isAllowed = (type: string): boolean =>
    Object.hasOwn(to.fieldConfiguration.options, type) && checkTypeAllowed(field, path, type);
  const names = [field.mode, field.subtype, field['synonym'], field.childType];
  for (const name of names) {
    const found = typeof name === 'string' && name ? findTypeByName(to, name, isAllowed) : undefined;
    if (found) return found;
  }

  const described = findItemTypeByDescriptor({ from: from.fieldConfiguration, to: to.fieldConfiguration, item: field });
  const describedType = described?.['childType'] ?? described?.['type'];
  if (typeof describedType === 'string' && isAllowed(describedType)) {
    return { type: describedType, values: omit(described ?? {}, ['type', 'childType']) };
  }

  const family = getParentType(from, typeOf(field));
  const { defaults, parentTo } = to.fieldConfiguration.parentChildMap;
  const relatives = [typeOf(field), defaults[family], family, ...(parentTo[family] ?? []), getParentType(to, family)];
  return { type: relatives.find((type) => type !== undefined && isAllowed(type)) ?? getDefaultType(to) };
};

/** A type of this name, or one that has it as a mode. */
const findTypeByName = (
  { fieldConfiguration }: TargetConfigs,
  name: string,
  isAllowed: (type: string) => boolean,
): FoundType | undefined => {
  const modeMap = Object.entries(fieldConfiguration.parentChildMap.modeMap);
  const hasMode = (mode: string) => modeMap.find(([type, modes]) => Object.hasOwn(modes, mode) && isAllowed(type));
  for (const candidate of [name, convertSynonym(name)]) {
    if (isAllowed(candidate)) return { type: candidate };
    const found = hasMode(candidate);
    if (found) return { type: found[0], mode: candidate };
  }
  return undefined;
};

const convertSynonym = (name: string): string =>
  Object.entries(synonyms).find(([, names]) => names.includes(name))?.[0] ?? name;

const synonyms: Readonly<Record<string, readonly string[]>> = {
  decimal: ['dec', 'decimal128'],
  integer: ['int'],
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

/** A mode that the new type has: the same one, one called after the old type, the type's own default, or its first. */
const withMode = ({
  target,
  field,
  mode,
  oldType,
}: {
  readonly target: TargetConfigs;
  readonly field: Field;
  readonly mode: string | undefined;
  readonly oldType: string;
}): Field => {
  const { parentChildMap, defaultsValue } = target.fieldConfiguration;
  const modes = Object.keys(parentChildMap.modeMap[typeOf(field)] ?? {});
  if (modes.length === 0) return omit(field, ['mode']);
  if (mode && modes.includes(mode)) return { ...field, mode };

  const preset = defaultsValue[typeOf(field)]?.['mode'];
  const chosen = modes.find((name) => name.startsWith(oldType)) ?? (typeof preset === 'string' ? preset : modes[0]);
  return { ...field, mode: chosen };
};

const withSubtype = (target: TargetConfigs, field: Field, { subtype }: Field): Field => {
  const subtypes = Object.keys(target.fieldConfiguration.parentChildMap.subtypes[typeOf(field)] ?? {});
  if (subtypes.length === 0 || !subtype) return omit(field, ['subtype']);
  if (subtypes.includes(subtype)) return { ...field, subtype };

  const [first] = subtypes;
  return first === typeOf(field) ? omit(field, ['subtype']) : { ...field, subtype: first };
};

const typeKeys = ['type', 'childType', 'mode', 'subtype', 'synonym'];

/** Who the field is and where it stands, which no target declares. */
const keptKeys = [
  'name',
  'code',
  'properties',
  'quorvelanMeta',
  'arrayItem',
  'subschema',
  'isPatternField',
  'sampleName',
  'displayName',
  'definitionRefs',
  'foreignCollection',
  'foreignField',
  'parentRelationship',
  'childRelationships',
  'relationshipType',
  'sources',
  'multipleTypes',
];
