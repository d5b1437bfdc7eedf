import type { FieldSubtype } from '../../config/descriptors/fieldLevelConfig.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { jsonTextTypeNames } from '../../config/types/jsonText/jsonTextTypes.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { ownValue } from '../../model/objects.ts';

/** The parts of a target that functions about types need, so that a worker can call them with these alone. */
export type FieldTypes = Pick<TargetConfigs, 'fieldConfiguration' | 'featuresConfigJSON'>;

/** The type that decides an item's properties and rules: the target's own type, if there is one. */
export const typeOf = (item: TreeItem | undefined): string => {
  const childType = item?.childType;

  return (typeof childType === 'string' && childType) || item?.type || '';
};

/** All types that a field has. */
export const listTypes = (field: Field): readonly string[] =>
  field.type === 'multiple' ? (field.multipleTypes ?? []).map(typeOf) : [typeOf(field)];

/** The target's own type for a common one: "object" for "document". Undefined when the target has none. */
export const getChildType = ({ fieldConfiguration }: FieldTypes, type: string): string | undefined => {
  const { defaults, parentTo } = fieldConfiguration.parentChildMap;

  return ownValue(defaults, type) ?? ownValue(parentTo, type)?.find((child) => !multipleParts.has(child));
};

/** The common type that a type of the target belongs to: "document" for "object". */
export const getParentType = ({ fieldConfiguration }: FieldTypes, type: string): string =>
  ownValue(fieldConfiguration.parentChildMap.childOf, type) ?? type;

/** The type whose editor is used for values of a type: the type itself, or its family. */
export const getEditorType = (target: FieldTypes, type: string): string =>
  Object.hasOwn(target.fieldConfiguration.defaults, type) ? type : getParentType(target, type);

/** The type of a field of which nothing else is known. */
export const getDefaultType = (target: FieldTypes): string => {
  // Some plugins have headings among their types.
  const types = Object.keys(target.fieldConfiguration.options).filter((type) => !type.startsWith('___'));
  const text = getChildType(target, 'string') ?? 'string';

  return types.includes(text) ? text : (types[0] ?? text);
};

export const isExistingType = ({ fieldConfiguration }: FieldTypes, type: string): boolean =>
  Object.hasOwn(fieldConfiguration.structure, type) || Object.hasOwn(fieldConfiguration.options, type);

/** The type with this name, regardless of upper and lower case. */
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

/**
 * Whether a definition is a structure: it has no data itself, but groups definitions of one kind, as API descriptions
 * do.
 */
export const isStructureType = (item: TreeItem | undefined): boolean => Boolean(item?.structureType);

/** Whether an item is the part of a field of several types that holds the children of one of them. */
export const isMultipleStructureField = (item: TreeItem | undefined): boolean => multipleParts.has(typeOf(item));

/** Whether a type is a construct of the schema and not of the data. */
export const isTechnicalType = (type: string, alsoTechnical: readonly string[] = []): boolean =>
  technicalTypes.has(type) || alsoTechnical.includes(type);

export const checkIsTypeScalar = (target: FieldTypes, type: string): boolean =>
  !isComplexType(target, type) && !isTechnicalType(type);

/** The types that a new child may have, the default first. Empty when the parent has no rules for them. */
export const getChildValueTypes = (target: FieldTypes, type: string, subtype?: string): readonly string[] =>
  getSubtypeConfigByType(target, type, subtype)?.childValueType ??
  ownValue(target.fieldConfiguration.parentChildMap.contain, type) ??
  [];

/** Values of a new child that depend on its parent's subtype. */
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

/** The type of the part in which a field of several types holds the children of this one. */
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
