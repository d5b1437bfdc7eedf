import type { TargetConfigs } from '../../config/target.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { Field } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { changeById } from '../../model/lists.ts';
import { omit, pick } from '../../model/objects.ts';
import { fieldRoleKeys, nameKeys, noteKeys, relationshipLinkKeys } from '../../model/propertyRoles.ts';
import { isMultipleStructureField, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getMultipleDefaultValue } from '../fieldTypes/multipleTypes.ts';
import { getEntityModelConfig } from '../items/defaults.ts';
import { getArrayItem, getFieldByType } from '../items/newFields.ts';
import { getCompositeKeywords } from '../keys/fieldKeys.ts';
import { listUndeclaredOfField } from '../pane/undeclaredProperties.ts';
import { getContainerKeyMarks } from './containerKeys.ts';
import { getLastingKeywords } from './fieldType.ts';
import { withValuesOfType } from './valuesOfType.ts';

/** Adds a type to a field. With its second type it becomes a field of several types. */
export const addFieldToMultiple = (target: TargetConfigs, field: Field, type: string): Field => {
  if ([field, ...(field.multipleTypes ?? [])].some((each) => typeOf(each) === type)) return field;

  // What nobody declares here may be a property of the field as a whole.
  const shared = [...getMultipleShredProperties(target, field), ...listUndeclaredOfField(target, field)];
  const added = createAlternative({ target, field, type, shared });
  if (field.type === 'multiple') return { ...field, multipleTypes: [...(field.multipleTypes ?? []), added] };

  return {
    ...getEntityModelConfig(target, 'multipleField'),
    ...pick(field, shared),
    id: field.id,
    type: 'multiple',
    multipleTypes: [{ ...omit(field, shared), id: getNewGuid() }, added],
  };
};

/** Removes one of a field's types. When only one is left, it becomes an ordinary field. */
export const removeFieldFromMultiple = (field: Field, id: Id): Field => {
  const multipleTypes = (field.multipleTypes ?? []).filter((alternative) => alternative.id !== id);
  const remaining = withFittingDefault({ ...field, multipleTypes });

  return multipleTypes.length > 1 ? remaining : convertMultipleToSingle(remaining);
};

const convertMultipleToSingle = (field: Field): Field => {
  const [alternative] = field.multipleTypes ?? [];
  if (!alternative) return field;

  return { ...omit(field, ['multipleTypes']), ...alternative, id: field.id };
};

/** A field of several types as an ordinary field of one of them, with the children that belong to that type. */
export const convertMultipleToRegularField = (field: Field, alternative: Field | undefined): Field => {
  if (!alternative) return field;

  const children = field.properties ? listChildrenOfType(field, alternative) : alternative.properties;
  return {
    ...omit(convertMultipleToSingle({ ...field, multipleTypes: [alternative] }), ['properties']),
    ...(children && { properties: children }),
  };
};

/** Each structure has its own part, or they share the field's list. Choices beside that say something of each type. */
const listChildrenOfType = ({ properties = [], multipleTypes }: Field, alternative: Field): Field['properties'] => {
  const kind = structures.get(alternative.type);
  const parts = properties.filter(isMultipleStructureField);
  const part = parts.find(
    (each) => (kind && structures.get(typeOf(each)) === kind) || each.multipleParentType === typeOf(alternative),
  );
  const shared = properties.filter((each) => !isMultipleStructureField(each));
  if (shared.length === 0) return part?.properties;
  // A target may have a type of its own for any structure.
  const isOther = !kind && (part || !multipleTypes?.some(({ type }) => structures.has(type)));
  if (isOther) return [...(part?.properties ?? []), ...shared];
  if (!kind) return undefined;

  const asKind = (each: Field): readonly Field[] => {
    const type = each.multipleTypes?.find((one) => structures.get(one.type) === kind);
    if (type) return [convertMultipleToRegularField(each, type)];
    if (each.choice) return each.choice === 'not' ? [] : (each.properties ?? []).flatMap(asKind);
    return openTypes.has(each.type) || structures.get(each.type) === kind ? [each] : [];
  };
  const own = shared.flatMap((child): readonly Field[] => {
    if (!child.choice)
      return child.type === 'conditional' || Boolean(child.arrayItem) === (kind === 'array') ? [child] : [];
    const fitting = child.properties?.flatMap(asKind);
    const [only, ...others] = fitting ?? [];
    return only?.properties && others.length === 0 && child.choice !== 'not'
      ? only.properties
      : only
        ? [{ ...child, properties: fitting }]
        : [];
  });
  return [...(part?.properties ?? []), ...own];
};

/** Inside of a JSON text, and as parts of a field, documents and arrays have types of their own. */
const structures: ReadonlyMap<string, 'document' | 'array'> = new Map([
  ...['document', 'object', 'jsonObject', 'multipleDocument'].map((type) => [type, 'document'] as const),
  ...['array', 'jsonArray', 'multipleArray'].map((type) => [type, 'array'] as const),
]);

/** Alternatives of these types may stand for any. */
const openTypes: ReadonlySet<string> = new Set(['any', 'reference', '']);

/** Changes one of a field's types. The properties of the field as a whole stay. */
export const changeFieldTypeAndDefaultValueInMultiple = ({
  target,
  field,
  id,
  type,
}: {
  readonly target: TargetConfigs;
  readonly field: Field;
  /** The id of the alternative. */
  readonly id: Id;
  readonly type: string;
}): Field => {
  const multipleTypes = changeById(field.multipleTypes ?? [], id, (given) => {
    const alternative = withValuesOfType(target, given, type);
    const keywords = getLastingKeywords(target, typeOf(alternative), type);
    const shared = getMultipleShredProperties(target, field);

    return { ...createAlternative({ target, field, type, shared }), ...omit(pick(alternative, keywords), shared), id };
  });

  return withFittingDefault({ ...field, multipleTypes });
};

/** The keywords of the properties that belong to a field of several types as a whole. */
export const getMultipleShredProperties = (target: TargetConfigs, field: Field): readonly string[] => {
  const ofMultiple = getConfigStructureByItemAndCategory({ target, item: { type: 'multiple' }, category: 'field' });
  const keywords = ofMultiple.flatMap(({ fieldKeyword }) => fieldKeyword ?? []);

  return [
    ...new Set([...sharedKeys, ...keywords, ...getCompositeKeywords(field), ...getContainerKeyMarks(target, field)]),
  ].filter((keyword) => !['type', 'childType', 'multipleTypes'].includes(keyword));
};

const createAlternative = ({
  target,
  field,
  type,
  shared,
}: {
  readonly target: TargetConfigs;
  readonly field: Field;
  readonly type: string;
  readonly shared: readonly string[];
}): Field => {
  const id = getNewGuid();
  const created = field.arrayItem ? getArrayItem({ target, type, id }) : { ...getFieldByType({ target, type }), id };

  return omit(created, shared);
};

const withFittingDefault = (field: Field): Field => {
  const { default: value, multipleTypes = [] } = field;
  if (value === undefined) return field;

  return { ...field, default: getMultipleDefaultValue({ value, multipleTypes, isClearedOnMismatch: true }) };
};

const sharedKeys = [
  ...nameKeys,
  ...noteKeys,
  'refDescription',
  ...relationshipLinkKeys,
  ...fieldRoleKeys,
  'quorvelanMeta',
  'primaryKey',
  'required',
  'compositeKey',
  'properties',
  'dependencies',
  'default',
  'compositeAttributes',
  'definitionRefs',
  'error',
];
