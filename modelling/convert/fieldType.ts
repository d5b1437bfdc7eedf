import type { DependencyContext } from '../../config/descriptors/checkDependency.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { isRecord, pick } from '../../model/objects.ts';
import { isArray, isDocument, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getArrayItem, getFieldByType, getSubschema } from '../items/newFields.ts';
import { relationshipLinkKeys } from '../items/relationshipLinks.ts';
import { getCompositeKeywords } from '../keys/fieldKeys.ts';
import { definitionOnlyKeys } from '../references/referenceKeys.ts';
import { getHeldType } from '../typeMapping/findType.ts';
import { getContainerKeyMarks } from './containerKeys.ts';

export interface TypeChange {
  readonly target: TargetConfigs;
  readonly field: Field;
  readonly type: string;
  readonly context?: DependencyContext;
}

/** The field as one of another type. It keeps who it is, and every property that both types have. */
export const changeFieldType = (change: TypeChange): Field => {
  const { target, field, type } = change;
  const created = createInRole(change);
  // The precision of a decimal is none of a time.
  const outOfRange = getDescriptors(target, type).filter((descriptor) => isOutOfRange(descriptor, field));
  const lasting = getLastingKeywords(target, typeOf(field), type).filter((keyword) =>
    outOfRange.every(({ fieldKeyword }) => fieldKeyword !== keyword),
  );
  const keptKeywords = [...keptKeys, ...getContainerKeyMarks(target, field), ...lasting];
  const errors = pick(field.error ?? {}, keptKeywords);
  const composite = getCompositeKeywords(field);

  return {
    ...created,
    ...pick(field, keptKeywords),
    ...(Object.keys(errors).length > 0 && { error: errors }),
    ...pick(field, composite.length > 0 ? ['compositeKey', ...composite] : []),
    // Children go on when the new type has children, too.
    ...(field.properties && canKeepChildren(change) && { properties: field.properties }),
  };
};

const isOutOfRange = (
  { fieldKeyword = '', minValue = -Infinity, maxValue = Infinity }: PropertyDescriptor,
  field: Field,
): boolean => {
  const value = field[fieldKeyword];
  return typeof value === 'number' && (value < minValue || value > maxValue);
};

/** What both types have, beside the properties that say which type it is: of those, the new type brings its own. */
export const getLastingKeywords = (target: TargetConfigs, oldType: string, newType: string): readonly string[] =>
  getIntersectionPropertiesOfTwoTypes({ target, oldType, newType }).filter((keyword) => !typeKeys.includes(keyword));

export const typeKeys = ['type', 'childType', 'mode', 'subtype'];

/** The keywords of the properties that a field may keep when its type changes, in the old type's order. */
const getIntersectionPropertiesOfTwoTypes = ({
  target,
  oldType,
  newType,
  field,
}: {
  readonly target: TargetConfigs;
  readonly oldType: string;
  readonly newType: string;
  /** With it, properties whose value the new type doesn't offer are left out. */
  readonly field?: Field;
}): readonly string[] => {
  const ofNewType = getDescriptors(target, newType);
  const offered = new Set(ofNewType.flatMap(({ fieldKeyword }) => fieldKeyword ?? []));
  const shared = getDescriptors(target, oldType)
    .flatMap(({ fieldKeyword }) => fieldKeyword ?? [])
    .filter((keyword) => offered.has(keyword));
  const keywords = [...new Set(shared)];
  if (!field) return keywords;

  const lost = new Set(
    ofNewType.filter((descriptor) => !offersValue(descriptor, field)).map((one) => one.fieldKeyword),
  );
  return keywords.filter((keyword) => keyword !== 'childType' && !lost.has(keyword));
};

const offersValue = ({ fieldKeyword = '', options = [] }: PropertyDescriptor, field: Field): boolean => {
  const value = field[fieldKeyword];
  if (options.length === 0 || value === undefined) return true;

  return options.some((option) => (isRecord(option) ? option['value'] : option) === value);
};

const getDescriptors = (target: TargetConfigs, type: string): readonly PropertyDescriptor[] =>
  getConfigStructureByItemAndCategory({ target, item: { type }, category: 'field', includeSystemTabs: false });

const createInRole = ({ target, field, type, context }: TypeChange): Field => {
  const { id } = field;
  if (field.arrayItem) return getArrayItem({ target, type, id, context });
  if (field.subschema) return getSubschema({ target, type, id });

  return { id, ...getFieldByType({ target, type, context }), ...(field.isPatternField && { isPatternField: true }) };
};

/** Items of an array have no names, and those of a document need one. */
const canKeepChildren = ({ target, field, type }: TypeChange): boolean =>
  [isDocument, isArray].some((isKind) => isKind(target, type) && isKind(target, getHeldType(target, field)));

const keptKeys = [
  'primaryKey',
  'name',
  'code',
  'quorvelanMeta',
  'required',
  'description',
  'comments',
  'id',
  'schemaId',
  'sources',
  ...definitionOnlyKeys,
  ...relationshipLinkKeys,
];
