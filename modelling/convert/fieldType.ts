import { memoize } from '../../common/memoize.ts';
import type { DependencyContext } from '../../config/descriptors/checkDependency.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getOptionValue } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { getProperty, isBlank, omit, ownValue, pick } from '../../model/objects.ts';
import {
  lineageKeys,
  definitionOnlyKeys,
  nameKeys,
  noteKeys,
  relationshipLinkKeys,
  typeKeys,
} from '../../model/propertyRoles.ts';
import { getEditorType, isArray, isDocument, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getArrayItem, getFieldByType, getSubschema } from '../items/newFields.ts';
import { getCompositeKeywords } from '../keys/fieldKeys.ts';
import { systemKeysOf } from '../pane/systemKeys.ts';
import { getHeldType } from '../typeMapping/findType.ts';
import { getContainerKeyMarks, getContainerLevelKeyConfig } from './containerKeys.ts';
import { withValuesOfType } from './valuesOfType.ts';

export interface TypeChange {
  readonly target: TargetConfigs;
  readonly field: Field;
  readonly type: string;
  readonly context?: DependencyContext | undefined;
}

/** The field with another type. It keeps its id, and every property that both types have. */
export const changeFieldType = (given: TypeChange): Field => {
  const change = { ...given, field: withValuesOfType(given.target, given.field, given.type) };
  const { field } = change;
  const created = createInRole(change);
  const keptKeywords = getKeptKeywords(change);
  const errors = pick(field.error ?? {}, keptKeywords);
  const composite = getCompositeKeywords(field);
  const { untoldType, untoldMode } = field.quorvelanMeta ?? {};

  return {
    ...created,
    ...pick(field, keptKeywords),
    ...((untoldType ?? untoldMode) && { quorvelanMeta: omit(field.quorvelanMeta ?? {}, ['untoldType', 'untoldMode']) }),
    ...(Object.keys(errors).length > 0 && { error: errors }),
    ...pick(field, composite.length > 0 ? ['compositeKey', ...composite] : []),
    // Children are kept when the new type has children, too.
    ...(field.properties && canKeepChildren(change) && { properties: field.properties }),
  };
};

/** The keywords of what a field keeps when it gets another type. */
export const getKeptKeywords = ({ target, field, type }: TypeChange): readonly string[] => {
  const ofNewType = getDescriptors(target, type).map((descriptor) => withOptionsOfType(target, type, descriptor));
  const lasting = getLastingKeywords(target, typeOf(field), type).filter((keyword) =>
    ofNewType.some(
      (descriptor) => descriptor.fieldKeyword === keyword && takesValue(descriptor, getProperty(field, keyword)),
    ),
  );
  return [...keptKeys, ...getContainerKeyMarks(target, field), ...lasting, ...listUndeclaredKeywords(target, field)];
};

/** The keywords of a field that a team has added, such as a steward. */
export const listTeamKeywords = (target: TargetConfigs, field: Field): readonly string[] => {
  const descriptors = getConfigStructureByItemAndCategory({ target, item: field, category: 'field' });
  return [
    ...descriptors.flatMap(({ isCustom, fieldKeyword }) => (isCustom && fieldKeyword ? fieldKeyword : [])),
    ...listUndeclaredKeywords(target, field),
  ];
};

/**
 * The keywords of a field that no type declares. Most belong to properties that a team has added, on a computer that
 * lacks their files. So nobody knows which types have them.
 */
const listUndeclaredKeywords = (target: TargetConfigs, field: Field): readonly string[] =>
  Object.keys(field).filter((keyword) => !getDeclaredKeywords(target).has(keyword));

const getDeclaredKeywords = memoize((target: TargetConfigs): ReadonlySet<string | undefined> => {
  const { modelConfigJSON, fieldConfiguration } = target;
  const ofTypes = Object.keys(fieldConfiguration.structure).flatMap((type) => [
    ...Object.keys(fieldConfiguration.defaultsValue[type] ?? {}),
    ...getConfigStructureByItemAndCategory({ target, item: { type }, category: 'field' }).map(
      ({ fieldKeyword }) => fieldKeyword,
    ),
  ]);
  return new Set([
    ...systemKeysOf('field'),
    ...Object.keys({ ...modelConfigJSON.field, ...modelConfigJSON.arrayItem }),
    ...getContainerLevelKeyConfig(target).map(({ fieldKeyword }) => fieldKeyword),
    ...ofTypes,
  ]);
});

/**
 * The values that the new type offers for a default or a constant: a boolean field, for example, only has true and
 * false.
 */
const withOptionsOfType = (target: TargetConfigs, type: string, descriptor: PropertyDescriptor): PropertyDescriptor => {
  const editor = ownValue(target.fieldConfiguration.defaults, getEditorType(target, type));
  return descriptor.fieldType === 'dynamicField' && editor?.item === 'select'
    ? { ...descriptor, fieldType: 'select', options: editor.options ?? [] }
    : descriptor;
};

/**
 * Whether a property of the new type accepts the old value. A decimal's precision is none of a time, and types may
 * offer other options for the same property.
 */
const takesValue = (descriptor: PropertyDescriptor, value: unknown): boolean => {
  const { fieldType, typeable, options = [], minValue = -Infinity, maxValue = Infinity } = descriptor;
  if (typeof value === 'number' && (value < minValue || value > maxValue)) return false;
  if (fieldType !== 'select' || typeable || options.length === 0 || isBlank(value)) return true;

  return options.some((option) => String(getOptionValue(option)) === String(value));
};

/**
 * The keywords of the properties that both types have, in the old type's order, except those that identify the type.
 */
export const getLastingKeywords = (target: TargetConfigs, oldType: string, newType: string): readonly string[] => {
  const offered = new Set(getDescriptors(target, newType).map(({ fieldKeyword }) => fieldKeyword));
  const shared = getDescriptors(target, oldType).flatMap(({ fieldKeyword }) => fieldKeyword ?? []);

  return [...new Set(shared)].filter((keyword) => offered.has(keyword) && !typeKeys.includes(keyword));
};

/** The properties that only the first type has. */
export const getPeculiarKeywords = (target: TargetConfigs, type: string, otherType: string): readonly string[] => {
  const shared = new Set(getLastingKeywords(target, type, otherType));
  return getLastingKeywords(target, type, type).filter((keyword) => !shared.has(keyword));
};

const getDescriptors = (target: TargetConfigs, type: string): readonly PropertyDescriptor[] =>
  getConfigStructureByItemAndCategory({ target, item: { type }, category: 'field', includeSystemTabs: false });

const createInRole = ({ target, field, type, context }: TypeChange): Field => {
  const { id } = field;
  if (field.arrayItem) return getArrayItem({ target, type, id, context });
  if (field.subschema) return getSubschema({ target, type, id });

  return { id, ...getFieldByType({ target, type, context }), ...(field.isPatternField && { isPatternField: true }) };
};

/** Items of an array have no names, and the fields of a document need one. */
const canKeepChildren = ({ target, field, type }: TypeChange): boolean =>
  [isDocument, isArray].some((isKind) => isKind(target, type) && isKind(target, getHeldType(target, field)));

/** What a field keeps whatever its type is. */
export const keptKeys: readonly string[] = [
  'primaryKey',
  ...nameKeys,
  ...noteKeys,
  'quorvelanMeta',
  'required',
  'id',
  'schemaId',
  ...lineageKeys,
  ...definitionOnlyKeys,
  ...relationshipLinkKeys,
];
