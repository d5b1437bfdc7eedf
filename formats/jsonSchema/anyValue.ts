import { memoize } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { isBlank, omit } from '../../model/objects.ts';
import { isMultipleStructureField, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isJsonType } from '../../modelling/fieldTypes/jsonTypes.ts';
import { getProperKeysBySpec } from './keywords.ts';

/** In a target without the type "any", a field that may hold every value has all of these. */
export const listAllTypes = memoize((target: TargetConfigs): readonly string[] =>
  Object.keys(target.fieldConfiguration.options).filter((type) => !type.startsWith('___') && !isJsonType(target, type)),
);

/** The field as one of the type "any", if neither its types nor its children narrow what it holds. */
export const asAnyValue = (target: TargetConfigs, field: Field): Field | undefined => {
  const { type, multipleTypes = [], properties = [] } = field;
  if (type !== 'any' && type !== 'multiple') return undefined;
  if (properties.some((child) => !isMultipleStructureField(child) || child.properties?.length)) return undefined;
  if (type === 'any') return field;

  const open = new Set(multipleTypes.filter((each) => !isNarrowed(target, each)).map(typeOf));
  const hasAll = listAllTypes(target).every((name) => open.has(name));
  return hasAll ? { ...omit(field, ['multipleTypes', 'properties']), type: 'any' } : undefined;
};

/** Whether a subschema takes every value that its owner may have. */
export const takesEveryValue = (target: TargetConfigs, subschema: Field, owner: TreeItem): boolean =>
  !subschema.properties?.length &&
  !subschema.multipleTypes &&
  ['any', typeOf(owner)].includes(typeOf(subschema)) &&
  !isNarrowed(target, subschema);

/** A set's entries must differ because of its type. That doesn't count as a limit of the field. */
const isNarrowed = ({ fieldConfiguration }: TargetConfigs, alternative: Field): boolean => {
  const ofType = fieldConfiguration.defaultsValue[typeOf(alternative)];

  return Object.entries(omit(alternative, ['id', 'type'])).some(([key, value]) => {
    if (key === 'additionalProperties' || key === 'additionalItems') return value === false;
    return getProperKeysBySpec('2020-12').has(key) && !isBlank(value) && value !== ofType?.[key];
  });
};
