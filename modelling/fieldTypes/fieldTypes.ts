import type { FieldSubtype } from '../../config/descriptors/fieldLevelConfig.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { jsonTextTypeNames } from '../../config/types/jsonText/jsonTextTypes.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { ownValue } from '../../model/objects.ts';

/** All that questions about types need of a target, so that a worker can ask with the field level alone. */
export type FieldTypes = Pick<TargetConfigs, 'fieldConfiguration' | 'featuresConfigJSON'>;

/** The type that an item's properties and rules go by: the target's own type, where there is one. */
export const typeOf = (item: TreeItem | undefined): string => {
  const childType = item?.childType;

  return (typeof childType === 'string' && childType) || item?.type || '';
};

/** All that a field can be. */
export const listTypes = (field: Field): readonly string[] =>
  field.type === 'multiple' ? (field.multipleTypes ?? []).map(typeOf) : [typeOf(field)];

/** The target's own type for a common one: "object" for "document". Nothing when the target has none. */
export const getChildType = ({ fieldConfiguration }: FieldTypes, type: string): string | undefined => {
  const { defaults, parentTo } = fieldConfiguration.parentChildMap;

  return ownValue(defaults, type) ?? ownValue(parentTo, type)?.find((child) => !multipleParts.has(child));
};

/** The common type that a type of the target belongs to: "document" for "object". */
export const getParentType = ({ fieldConfiguration }: FieldTypes, type: string): string =>
  ownValue(fieldConfiguration.parentChildMap.childOf, type) ?? type;

/** Whose editor enters the values of a type: its own, or that of the family which it belongs to. */
export const getEditorType = (target: FieldTypes, type: string): string =>
  Object.hasOwn(target.fieldConfiguration.defaults, type) ? type : getParentType(target, type);

/** The type of a field that nothing else is known of. */
export const getDefaultType = (target: FieldTypes): string => {
  // Plugins put headings among their types.
  const types = Object.keys(target.fieldConfiguration.options).filter((type) => !type.startsWith('___'));
  const text = getChildType(target, 'string') ?? 'string';

  return types.includes(text) ? text : (types[0] ?? text);
};

export const isExistingType = ({ fieldConfiguration }: FieldTypes, type: string): boolean =>
  Object.hasOwn(fieldConfiguration.structure, type) || Object.hasOwn(fieldConfiguration.options, type);

/** The type of this name, in whatever letters somebody has typed it. */
export const findTypeByName = ({ fieldConfiguration }: FieldTypes, name: string): string | undefined => {
  const { options, structure } = fieldConfiguration;
  const types = [...Object.keys(options), ...Object.keys(structure)];
  return types.find((type) => type === name) ?? types.find((type) => type.toLowerCase() === name.toLowerCase());
};

export const isDocument = (target: FieldTypes, type: string): boolean =>
  type === 'object' || type === jsonTextTypeNames.object || getParentType(target, type) === 'document';

export const isArray = (target: FieldTypes, type: string): boolean =>
  type === jsonTextTypeNames.array || getParentType(target, type) === 'array';

export const isComplexType = (target: FieldTypes, type: string): boolean =>
  isDocument(target, type) || isArray(target, type);

export const isChoice = (item: TreeItem | undefined): boolean => item?.type === 'choice';

export const isSubschema = (item: TreeItem | undefined): boolean =>
  item?.subschema === true || item?.type === 'subschema';

/** Structures don't hold data: they give definitions of a kind their place, as an API description does. */
export const isStructureType = (item: TreeItem | undefined): boolean => Boolean(item?.structureType);

/** What holds the children that a field of several types has as one of them. */
export const isMultipleStructureField = (item: TreeItem | undefined): boolean => multipleParts.has(typeOf(item));

/** Types that stand for a construct of the schema, not for data. */
export const isTechnicalType = (type: string, alsoTechnical: readonly string[] = []): boolean =>
  technicalTypes.has(type) || alsoTechnical.includes(type);

export const checkIsTypeScalar = (target: FieldTypes, type: string): boolean =>
  !isComplexType(target, type) && !isTechnicalType(type);

/** The types that a new child may take, its default first. Empty when the parent says nothing about them. */
export const getChildValueTypes = (target: FieldTypes, type: string, subtype?: string): readonly string[] =>
  getSubtypeConfigByType(target, type, subtype)?.childValueType ??
  ownValue(target.fieldConfiguration.parentChildMap.contain, type) ??
  [];

/** What a new child starts with because of its parent's subtype. */
export const getFieldDefaultValuesByParentType = (
  target: FieldTypes,
  type: string,
  subtype?: string,
): Readonly<Record<string, string>> => {
  const config = getSubtypeConfigByType(target, type, subtype);
  const [mode] = config?.childValueMode ?? [];
  const [synonym] = config?.childValueSynonym ?? [];

  return { ...(mode && { mode }), ...(synonym && { synonym }) };
};

export const getSubtypeConfigByType = (
  { fieldConfiguration }: FieldTypes,
  type: string,
  subtype: string | undefined,
): FieldSubtype | undefined =>
  subtype === undefined
    ? undefined
    : ownValue(ownValue(fieldConfiguration.parentChildMap.subtypes, type) ?? {}, subtype);

export const getFieldSubtype = ({ subtype }: Field): string => subtype ?? '';
export const getFieldMode = ({ mode }: Field): string => mode ?? '';

export const canHaveMode = ({ fieldConfiguration }: FieldTypes, type: string): boolean =>
  ownValue(fieldConfiguration.structure, type)?.some(({ fieldKeyword }) => fieldKeyword === 'mode') ?? false;

/** The type of the part that holds the children which a field of several types has as this one. */
export const getMultipleStructureType = (target: FieldTypes, type: string): string | undefined => {
  if (isDocument(target, type)) return 'multipleDocument';

  return isArray(target, type) ? 'multipleArray' : undefined;
};

const multipleParts: ReadonlySet<string> = new Set(['multipleDocument', 'multipleArray']);

const technicalTypes: ReadonlySet<string> = new Set([
  'choice',
  'conditional',
  'conditionalItem',
  'definitions',
  'multiple',
  'reference',
  'subschema',
  ...multipleParts,
]);
